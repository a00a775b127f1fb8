// test_drive [ENGINE] [CAR] [PHYSICS] [--out FILE.wav]: drives a car for half a minute and records what its driver
// hears, with a spectrogram beside it. It helps to tune the sounds of cars.
#include <fmt/core.h>

#include <cmath>
#include <filesystem>
#include <thread>

#include "engine/audio/openal/openal_device.h"
#include "engine/render/camera.h"
#include "tools/sound_sheet.h"
#include "vehicle/vehicle_sfx.h"
#include "vehicle_sim/testing.h"

using namespace engine;

namespace {

// Until is a time since the start, not a length, so the entries must be in rising order: full
// throttle lasts from 2 to 13 s.
struct Moment {
  double Until;
  const char* What;
  bool Up = false, Down = false, Hand = false;
  int Steer = 0;
};
constexpr Moment Drive[] = {
    {2, "idles"},          {13, "full throttle", true},         {16, "coasts"},          {19, "brakes", false, true},
    {22, "revs up", true}, {25, "skids", true, false, true, 1}, {29, "drives on", true}, {33, "into the wall", true},
    {34, "stands"},
};

}  // namespace

int main(int count, char** arguments) {
  std::string words[] = {"v8", "coupe", "saloon"}, out = "build/sounds/drive.wav";
  // The option may stand anywhere among the words; the others fill engine, car and physics in
  // turn, and further ones are ignored.
  for (int i = 1, word = 0; i < count; ++i) {
    if (std::string_view(arguments[i]) == "--out" && i + 1 < count)
      out = arguments[++i];
    else if (word < 3)
      words[word++] = arguments[i];
  }
  std::filesystem::create_directories(std::filesystem::path(out).parent_path());

  audioClips.Open("content/sounds");
  // Frame(0) lets the tasks go on while the world's clock stands still. Music is not prepared, as
  // the drive does not need it.
  for (AudioClip* clip : audioClips.All())  // a test drive runs faster than clips are made
    if (!clip->Name().starts_with("music"))
      for (const Task<void> making = clip->Prepare(); !making.Done(); world.Frame(0))
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
  auto device = OpenLoopbackAudio();
  // The audio takes over the device below, so this plain pointer is kept for rendering from it.
  LoopbackAudio* ears = device.get();
  if (!ears) return 1;
  audio.UseDevice(std::move(device));

  Kiv::MakeTestGround();
  Kiv::TestCar car = Kiv::MakeTestCar(words[1], words[2]);
  std::ifstream file("content/vehicles/sounds.json");
  content.AddFile("sounds.json", std::string(std::istreambuf_iterator<char>(file), {}));
  // Prefers effects made for this engine and falls back to the common ones. The sounds file must
  // be added before Has is asked.
  const std::string own = "sounds/car_" + words[0];
  auto* effects = content.New<Kiv::CarSFX>(content.Has(own) ? own : "sounds/car", &car.Object);
  SceneObject* engineSound = content.New("sounds/" + words[0], &car.Object);
  if (!effects || !engineSound) return 1;
  SceneObject& head = world.Create("head", &car.Object);
  // The listener rides with the car, 2 above and 4.5 behind its origin.
  head.SetLocalPosition({0, 2, -4.5f});
  head.Add<Camera>();
  head.Add<AudioListener>();

  Sound heard{{{}, {}}};
  double time = 0;
  constexpr double step = 1 / 50.0;
  // The sound for one step of the world: at 48000 samples a second, 960. World and recording thus
  // advance together, however long the computing takes.
  constexpr int frames = int(Sound::Rate * step);
  for (const Moment& moment : Drive) {
    // Found by its text in the table, so both must change together. The wall is put 45 ahead of
    // wherever the car has got to by then.
    if (std::string_view(moment.What) == "into the wall") {
      SceneObject& wall = world.Create("wall");
      wall.SetPose({car.Object.Position() + car.Object.Forward() * 45 + Vec3{0, 2, 0}, car.Object.Rotation()});
      wall.Add<BoxCollider>([](BoxCollider& box) { box.Size = {60, 4, 2}; });
    }
    // Marks where this moment begins, so that loudness and peak are measured over it alone.
    size_t first = heard.Channels[0].size();
    car.Keys->Up = moment.Up, car.Keys->Down = moment.Down, car.Keys->Space = moment.Hand,
    car.Keys->Steer = moment.Steer;
    for (; time < moment.Until; time += step) {
      world.Frame(step);
      std::vector<float> samples = ears->Render(frames);
      // The samples alternate between left and right.
      for (size_t i = 0; i < samples.size(); ++i) heard.Channels[i % 2].push_back(samples[i]);
    }
    std::vector<Samples> part;
    for (const Samples& side : heard.Channels) part.emplace_back(side.begin() + long(first), side.end());
    fmt::print("{:5.0f} s  {:14} {:5.0f} km/h  gear {}  {:5.0f} revs  {:6.1f} dB  peak {:5.1f}\n", time, moment.What,
               car.Car->SpeedInHour(), car.Car->CurrentGear(), car.Car->EngineRPM, Loudness(part, Sound::Rate),
               PeakLevel(part));
  }
  WriteWav(out, heard);
  // The picture shows the left channel only.
  SaveSheet(std::filesystem::path(out).replace_extension(".png").string(), {{words[0], heard.Channels[0]}}, 1, 1400);
  world.Quit();
}
