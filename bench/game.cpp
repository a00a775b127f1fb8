// What the game costs a phone, stage by stage: the real client at quality 1, with real servers and nine more players,
// each a program of its own. Times are processor time of the main thread without rasterising, unless they say "clock".
//   bench_game [garage] [alone] [room] [full]      all of them when none is named
//   bench_game slow ...                            also says when a frame was too long, for `perf report`
#include <unistd.h>

#include <ctime>
#include <list>
#include <thread>

#include "app/loader.h"
#include "app/settings.h"
#include "client/client.h"
#include "client/scripted_player.h"
#include "customisation/livery/livery_painter_manager.h"
#include "engine/input/display.h"
#include "engine/physics/physics.h"
#include "engine/platform/application.h"
#include "engine/platform/options.h"
#include "engine/render/renderer.h"
#include "engine/ui/pictures.h"
#include "foundation/ui/base_panel.h"
#include "gl_calls.h"
#include "heap.h"
#include "level/level_manager.h"
#include "testing/folder.h"
#include "testing/process.h"
#include "vehicle/vehicle_tuning.h"

using namespace engine;
using namespace Drav;
using VehicleManagment::Vehicle;

namespace {

double Seconds(clockid_t clock) {
  timespec now;
  clock_gettime(clock, &now);
  return double(now.tv_sec) + double(now.tv_nsec) * 1e-9;
}
// Processor time of the calling thread, less what the OpenGL wrappers booked as the card's work.
// Sleeping doesn't advance it. Only the difference between two calls made on the same thread means
// anything.
double Milliseconds() { return Seconds(CLOCK_THREAD_CPUTIME_ID) * 1e3 - glMillisecondsOfTheCard; }

// A car counts once it has an MpView that belongs to someone else and its tuning is initialised.
// UntilFull relies on this: a car that has arrived but isn't set up yet doesn't count.
std::vector<Vehicle*> OtherCars() {
  std::vector<Vehicle*> cars = world.FindAll<Vehicle>();
  std::erase_if(cars,
                [](Vehicle* car) { return !car->MpView || car->MpView->IsMine() || !car->Tuning->IsInitialized; });
  return cars;
}

// The most that a player can put on a car: a livery, and ten decals over it.
Task<void> DressOtherCars() {
  auto& decals = EntryPoint::Get<Kelto::LiveryCreatorSystem::LiveryPainterManager>()->DecalConfigs();
  int number = 0, id = 0;
  // The list is taken once, before the first wait, so cars that arrive later aren't dressed.
  for (Ref<Vehicle> car : OtherCars()) {
    auto data = car->Tuning->Data;
    // Liveries go round: with four of them the cars get 0, 1, 2, 3, 0 and so on. The max keeps the
    // remainder from dividing by zero when the configuration has none.
    data.LiveryIndex = number++ % int(std::max<size_t>(1, car->Cofiguraton->TuningConfig->Liveries.size()));
    while (data.Decals.size() < 10) {
      // `id` runs on from car to car and wraps from 999 to 0, so cars get different decals. Ids
      // without a configuration are passed over; at least one below 1000 must exist for the loop
      // to end. Decals already on the car count towards the ten.
      id = (id + 1) % 1000;
      if (decals.Find(id)) data.Decals.push_back({.decalID = id, .uvPosX = 0.5f, .uvPosY = 0.6f, .scale = 1, .a = 255});
    }
    // The change runs on by itself, and the half second after it spreads the cars' work over many
    // frames.
    car->Tuning->SetDataAsync(data, {}).Detach();
    co_await Delay(0.5);
  }
}

class Bench {
 public:
  // The servers start first and get a second to open their ports before any client wants them.
  Bench() {
    m_Programs.emplace_back("kerbside-chat", Settings("servers"));
    m_Programs.emplace_back("kerbside-server", Settings("servers"));
    sleep(1);
  }

  // The ports are the same for every program of a run, which is how clients and servers find each
  // other. Only the data folder differs, by `who`.
  std::vector<std::string> Settings(const std::string& who) const {
    auto port = [this](int i) { return std::to_string(m_FirstPort + i); };
    return {"--data",
            m_Folder.Path + "/" + who,
            "--local",
            "--service-key",
            "0123456789abcdef",
            "--port",
            port(0),
            "--http-port",
            port(1),
            "--chat-port",
            port(2),
            "--chat-events-port",
            port(4),
            "--offscreen",
            "--mute",
            "--language",
            "en"};
  }

  void Start() {
    std::vector<std::string> settings = Settings("measured");
    // Laid out as main gets it, with the program's name first. The pointers lead into the strings
    // of `settings`, which therefore must stay unchanged until they have been read.
    std::vector<char*> arguments{const_cast<char*>("bench_game")};
    for (std::string& word : settings) arguments.push_back(word.data());
    const double clock = Seconds(CLOCK_MONOTONIC), start = Milliseconds();
    std::string fault = options.Read(int(arguments.size()), arguments.data());
    // The client starts only if the options were read without a fault; a fault from either step
    // ends the run as an exception.
    if (fault.empty()) fault = m_Client.Start();
    if (!fault.empty()) throw std::runtime_error(fault);
    GameSettings::Settings::SetQualityLevel(1);
    auto tell = [&](const char* what) {
      fmt::print("start to {}: {:.0f} ms, clock {:.2f} s\n", what, Milliseconds() - start,
                 Seconds(CLOCK_MONOTONIC) - clock);
    };
    // Without a stage Watch prints no row. `tell` reports the time since the start instead, so the
    // second line includes the first.
    Play(nullptr, "until scenes/boot");
    tell("the loading screen");
    Play("start", "until scenes/garage 60; until buttonPlay");
    tell("the garage");
  }

  // Each player is a process with a data folder of its own, so its processor time never enters the
  // figures, which are those of this program's main thread.
  void Join(int players, const std::string& steps) {
    for (int i = 0; i < players; ++i) {
      std::vector<std::string> settings = Settings(fmt::format("player {}", i));
      settings.insert(settings.end(), {"--steps", steps});
      m_Programs.emplace_back("kerbside", settings);
    }
  }

  void Play(const char* stage, const std::string& steps) { Watch(stage, PlaySteps(steps, m_Folder.Path)); }

  // Turns frames until the task is done, and says what they cost.
  void Watch(const char* stage, const Task<void>& task) {
    // `longest` and `longestCovered` keep the worst frame in the open and behind a loading screen;
    // the other sums are divided by `frames` at the end.
    double logic = 0, picture = 0, longest = 0, longestCovered = 0, frames = 0, draws = 0;
    const double clock = Seconds(CLOCK_MONOTONIC);
    const long calls = glCalls;
    PlaySteps("wait 1000", "").Detach();  // while steps are played, the client leaves the picture to us
    constexpr std::chrono::microseconds frame{16667};
    auto due = std::chrono::steady_clock::now();
    // The body runs before the task is asked, so `frames` is at least 1 and the averages never
    // divide by zero.
    do {
      std::this_thread::sleep_until(due);
      // After a late frame the beat starts anew. If a frame begun at 0 takes 40 ms, the next one
      // follows at once and `due` becomes 40 instead of 33.3, so lost frames aren't made up in a
      // rush.
      due = std::max(due + frame, std::chrono::steady_clock::now());
      display.TargetFrameRate = 0;  // we wait, where it isn't measured
      // Asked before the frame runs, so a frame is judged by what hid it when it began.
      const bool covered = content.ActiveScene() == "scenes/boot" || Loader::Instance().IsLoading();
      const double start = Milliseconds(), began = Seconds(CLOCK_MONOTONIC);
      if (!m_Client.Frame()) throw std::runtime_error("the game has ended");
      // Splits the frame: up to here it is logic, from here to `end` it is picture.
      const double between = Milliseconds();
      renderer.DrawFrame();
      device.Present();
      const double end = Milliseconds();
      logic += between - start;
      picture += end - between;
      double& record = covered ? longestCovered : longest;
      record = std::max(record, end - start);
      // Behind a loading screen a frame may take 100 ms, otherwise 16, about one beat at 60 a
      // second. The times printed are in seconds of the monotonic clock.
      if (NamesSlowFrames && end - start > (covered ? 100 : 16))
        fmt::print("  {:.0f} ms: --time {:.4f},{:.4f}\n", end - start, began, Seconds(CLOCK_MONOTONIC));
      draws += device.LastFrame.Draws;
      ++frames;
    } while (!task.Done());
    if (!stage) return;
    if (NamesSlowFrames) fmt::print("  {}: --time {:.4f},{:.4f}\n", stage, clock, Seconds(CLOCK_MONOTONIC));
    const double passed = Seconds(CLOCK_MONOTONIC) - clock;
    // The widths must match those of the heading in Run. Draws and calls are averages per frame,
    // while pairs, heap and graphics memory are read once, at the end of the stage.
    fmt::print("{:<22}{:6.1f}{:5.0f}{:7.2f}{:8.2f}{:8.0f}{:8.0f}{:6.0f}{:6.0f}{:6}{:6.0f}{:9.0f}\n", stage, passed,
               frames / passed, logic / frames, picture / frames, longest, longestCovered, draws / frames,
               double(glCalls - calls) / frames, physics.NearPairs(), OwnHeap() / 1e6, double(device.Memory()) / 1e6);
  }

  bool NamesSlowFrames = false;

  // Quits the client while all members still exist. After that they go from the last to the first:
  // the client, the other programs, and the folder only when no program of ours is left to write
  // in it.
  ~Bench() { m_Client.Quit(); }

 private:
  TestFolder m_Folder;
  // Process 1234 gives 20000 + 9872 = 29872. Because 12000 is a multiple of 8, first ports lie at
  // least 8 apart, which leaves room for the offsets up to 4 in Settings, and all stay below
  // 32000.
  const int m_FirstPort = 20000 + getpid() * 8 % 12000;
  std::list<Process> m_Programs;
  Client m_Client;
};

// Waits for the loading to begin before waiting for its end. Otherwise the second wait could be
// over at once, before the click had any effect.
Task<void> UntilDrivable() {
  co_await Until([] { return Loader::Instance().IsLoading(); });
  co_await Until([] { return !Loader::Instance().IsLoading(); });
}
// Looks ten times a second for three seconds, since popups may open after others have been closed.
Task<void> ClosePopups() {
  for (int i = 0; i < 30; ++i) {
    co_await Delay(0.1);
    for (auto* popup : world.FindAll<Drav::UI::BasePopupPanel>())
      if (popup->IsOpen()) popup->Close();
  }
}
// Nine is the number of players that Run lets join.
Task<void> UntilFull() {
  co_await Until([] { return OtherCars().size() == 9; });
}
// The second gives the list time to ask for its pictures; before that there might be none
// outstanding and the wait would end at once.
Task<void> UntilPhotographed() {
  co_await Delay(1);
  co_await Until(ui::ArePicturesMade);
}

// Runs the stages in a fixed order, since each begins where the one before left the game. `wanted`
// is a copy because "slow" is taken out of it: what remains are stage names, and an empty set
// means all of them. So `slow` alone still runs everything.
void Run(std::set<std::string> wanted) {
  Bench bench;
  bench.NamesSlowFrames = wanted.erase("slow");
  auto wants = [&](const char* part) { return wanted.empty() || wanted.contains(part); };
  const std::string lobby = "click buttonPlay 90; click With others; until LobbyController 20;";
  // Along the avenue, then through narrow streets.
  const std::string drive = "go 300 583 90; wait 1; hold W 6; go 352 250 0; wait 1; hold W 6";
  fmt::print("{:<22}{:>6}{:>5}{:>7}{:>8}{:>8}{:>8}{:>6}{:>6}{:>6}{:>6}{:>9}\n", "", "clock", "fps", "logic", "picture",
             "longest", "covered", "draws", "calls", "pairs", "heap", "graphics");
  bench.Start();
  bench.Play(nullptr, "wait 1");
  if (wants("garage")) {
    bench.Play("garage", "wait 3");
    bench.Play("other cars",
               "click buttonNextVehicle; wait 1; click buttonNextVehicle; wait 1; click buttonNextVehicle; wait 1;"
               "click buttonPreviousVehicle; click buttonPreviousVehicle; click buttonPreviousVehicle; wait 1");
    bench.Play("car list opens", "click buttonVehicle; wait 0.5");
    bench.Watch("  its photographs", UntilPhotographed());
    bench.Play("shop", "hold Escape 0.1; click buttonShop; wait 2; hold Escape 0.1");
    bench.Play("tuning", "click buttonTuning; wait 0.2; gone LoadingResourcesPanel 60; wait 1; hold Escape 0.1");
  }
  if (wants("alone")) {
    bench.Play(nullptr, "click buttonPlay; click Alone in the city; click level_town");
    bench.Watch("into the town", UntilDrivable());
    bench.Play("town with traffic", drive);
    bench.Play("three rivals at hand", "go 890 415 90; wait 4; hold W+A 6; wait 4");
    bench.Play(nullptr, "click buttonPause; click buttonGarage");
    bench.Watch("back to the garage", UntilDrivable());
    bench.Watch(nullptr, ClosePopups());
  }
  // The full room is the one made here, so the stages of "room" also run when just "full" is
  // named.
  if (!wants("room") && !wants("full")) return;
  bench.Play(nullptr, lobby + "click createButton");
  bench.Watch("into a new room", UntilDrivable());
  bench.Play("alone in a room", drive);
  if (!wants("full")) return;
  std::string others = lobby + "wait 2; click buttonQuickPlay 60; until scenes/town 200; meet 200;";
  // A hundred turns of three holds of 2 make 600 for each player, so that the others are still
  // driving while the later stages are measured.
  for (int turn = 0; turn < 100; ++turn) others += "hold W 2; hold S+D 2; hold W+A 2;";
  bench.Join(9, others);
  bench.Watch("nine players arrive", UntilFull());
  bench.Watch("  their liveries", DressOtherCars());
  bench.Play("room of ten", "visit; hold W 2; hold S+D 2; visit; hold W+A 2; hold S 2; visit; hold W 2");
}

}  // namespace

int main(int count, char** arguments) {
  const LogCapture quiet;
  // Lines go out as they are finished, even into a file or a pipe, so a long run can be followed.
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  try {
    // The words after the program's name, as a set: their order and repeats don't matter. An
    // exception leaves Run first, so Bench has been torn down by the time the message is printed.
    Run({arguments + 1, arguments + count});
  } catch (const std::exception& error) {
    fmt::print(stderr, "bench_game: {}\n", error.what());
    return 1;
  }
}
