// What a changed save of 100 KB costs the game while it plays; the file and the network follow beside it. Each round is
// a second of play: a change, a frame in which everything that is due runs, and a change while the writer is at work.
#include <fmt/core.h>
#include <unistd.h>

#include <algorithm>
#include <ctime>
#include <filesystem>

#include "data/game_data.h"
#include "data/local_file_data_provider.h"
#include "data/local_user_identity.h"
#include "data/network_save_system.h"
#include "engine/core/log.h"
#include "engine/platform/files.h"
#include "engine/scene/scene.h"

using namespace Drav::Data;
using Network::Client::Data::NetworkSaveSystem;

namespace {

double Milliseconds() {
  timespec now;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) * 1e3 + double(now.tv_nsec) * 1e-6;
}

void Measure(const char* name, ISaveProvider& saves) {
  for (int i = 0; i < 1000; ++i) saves.SetString("key" + std::to_string(i), std::string(90, 'a') + std::to_string(i));
  std::vector<double> changes, frames, changesMeanwhile;
  for (int round = 0; round < 200; ++round) {
    usleep(20000);  // the workers finish what the round before began
    engine::loop.Time.Real += 1.1;
    double start = Milliseconds();
    saves.SetInt("player_money", round);
    double changed = Milliseconds();
    engine::world.Frame(0.016);
    double turned = Milliseconds();
    saves.SetInt("player_crystals", round);
    changes.push_back(changed - start);
    frames.push_back(turned - changed);
    changesMeanwhile.push_back(Milliseconds() - turned);
  }
  fmt::print("{:6}", name);
  for (auto* times : {&changes, &frames, &changesMeanwhile}) {
    std::sort(times->begin(), times->end());
    fmt::print("  {:6.3f} {:6.3f} {:6.3f}", (*times)[100], (*times)[190], times->back());
  }
  fmt::print("\n");
}

}  // namespace

int main() {
  std::string folder = std::filesystem::temp_directory_path() / ("bench_saves" + std::to_string(getpid()));
  std::filesystem::create_directories(folder);
  engine::SetDataFolder(folder);
  engine::LogCapture quiet;
  fmt::print(
      "ms of processor time: median, 95 %, worst\n        a change               a frame                a change "
      "during a write\n");
  {
    LocalFileDataProvider saves;
    Measure("local", saves);
  }
  Network::Client::Data::LocalUserIdentity::Use(Network::Common::Data::IdentityPlatform::Google, "somebody");
  NetworkSaveSystem::intervalSaves = 1;
  NetworkSaveSystem::Post = [](std::string, std::string) -> engine::Task<std::optional<std::string>> {
    co_await engine::NextFrame();
    co_return "{\"ok\":true,\"SaveData\":{}}";
  };
  bool ready = false;
  GameData::Initialize(false, [&] { ready = true; }, {});
  while (!ready) engine::world.Frame(0.016);
  Measure("cloud", GameData::Current());
  engine::world.Quit();
  std::filesystem::remove_all(folder);
}
