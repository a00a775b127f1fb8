// Draws cars as the game has them, with lights and tuning, without a display:
//   car_preview [day|evening|night|garage]
//   [head|left|warn|stop|police|seat|back|tuned|stickers|livery=N|wheel=N|spoiler=N|neon=N]... NAME... [picture.png]
#include <cstdio>
#include <thread>

#include "data/game_data.h"
#include "data/text_save_provider.h"
#include "engine/render/renderer.h"
#include "engine/render/testing.h"
#include "engine/scene/content.h"
#include "engine/text/localization.h"
#include "engine/ui/interface.h"
#include "recipes/car_model.h"
#include "recipes/materials.h"
#include "vehicle/livery_target.h"
#include "vehicle/plates/number_plate_manager.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_lights.h"
#include "vehicle/vehicle_tuning.h"
#include "vehicle_sim/car_controller.h"

using namespace engine;
using Drav::VehicleManagment::Vehicle;

int main(int count, char** arguments) {
  std::vector<std::string> words(arguments + 1, arguments + count);
  std::string out = "build/pictures/cars.png", light = "day";
  if (!words.empty() && words.back().ends_with(".png")) out = words.back(), words.pop_back();
  auto take = [&](const char* word) { return std::erase(words, word) > 0; };
  for (const char* name : {"day", "evening", "night", "garage"})
    if (take(name)) light = name;
  bool head = take("head"), left = take("left"), warn = take("warn"), stop = take("stop"), police = take("police");
  bool seat = take("seat"), back = take("back"), tuned = take("tuned"), stickers = take("stickers");
  int livery = -1, wheel = -1, spoiler = -1, neon = -1;
  for (auto [word, index] :
       {std::pair("livery=", &livery), {"wheel=", &wheel}, {"spoiler=", &spoiler}, {"neon=", &neon}})
    std::erase_if(words, [&](const std::string& w) {
      if (!w.starts_with(word)) return false;
      *index = std::atoi(w.c_str() + std::string_view(word).size());
      return true;
    });
  if (words.empty()) words = {"marlin"};

  if (!StartOffscreen(2560, 1440)) return 1;
  recipes::LoadLooks();
  localization.Load("content/texts");
  ui::StartInterface("content");
  Loading loading = content.Initialize("content");
  while (!loading.Done()) {
    world.Frame(0.001);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  Drav::Data::GameData::UseForTests(std::make_shared<Drav::Data::MemorySaveProvider>());
  content.New("world/" + light);
  SceneObject& ground = world.Create("ground");
  ground.Add<BoxCollider>([](BoxCollider& box) { box.Center = {0, -0.5f, 0}, box.Size = {400, 1, 400}; });
  if (light != "garage") {
    ground.SetLocalScale({400, 1, 400});
    ground.Add<MeshRenderer>([](MeshRenderer& plane) { plane.SetMesh(FindMesh("plane")); });
  }
  world.Create("plates").Add<Kelto::NumberPlateSystem::NumberPlateManager>();
  content.New("livery/painters");
  world.Create("entry").Add<Drav::EntryPoint>();
  Vehicle* first = nullptr;
  for (size_t i = 0; i < words.size(); ++i) {
    Vehicle* car = content.New<Vehicle>("vehicles/" + words[i]);
    if (!car) return std::fprintf(stderr, "there is no car %s\n", words[i].c_str()), 1;
    float x = (float(i) - float(words.size() - 1) / 2) * 3.4f;
    car->ResetVehicleTo({x, 0.15f, 0}, Quat::Euler(0, back ? 30.f : 212.f, 0));
    car->Initialize(false, false, false);
    if (tuned) car->Tuning->RandomTuning(false, true, false);
    if (stickers) {  // a start number on both doors, and some more
      auto stick = [](int id, float u, float v, float scale, uint8_t r, uint8_t g, uint8_t b) {
        return Kelto::LiveryCreatorSystem::DecalData{
            .decalID = id, .uvPosX = u, .uvPosY = 1 - v, .scale = scale, .r = r, .g = g, .b = b, .a = 255};
      };
      car->Get<Kelto::LiveryCreatorSystem::LiveryTarget>()->SetDecals(
          {stick(52, 0.5f, 0.145f, 1.5f, 255, 255, 255), stick(8, 0.5f, 0.145f, 1.1f, 27, 35, 66),
           stick(52, 0.5f, 0.395f, 1.5f, 255, 255, 255), stick(8, 0.5f, 0.395f, 1.1f, 27, 35, 66),
           stick(60, 0.76f, 0.13f, 0.8f, 255, 140, 20), stick(48, 0.82f, 0.65f, 1.1f, 255, 255, 255),
           stick(124, 0.2f, 0.11f, 1, 255, 255, 255)},
          false);
    }
    Drav::VehicleManagment::VehicleTuningData look = car->Tuning->Data;
    int shift = int(i);  // each car wears the next one
    if (livery >= 0) look.LiveryIndex = livery + shift;
    if (wheel >= 0) look.WheelIndex = wheel + shift;
    if (spoiler >= 0) look.SpoilerIndex = spoiler + shift;
    if (neon >= 0) look.ColorNeonIndex = neon + shift;
    if (livery + wheel + spoiler + neon > -4) car->Tuning->SetDataAsync(look, {}).Detach();
    if (head) car->Lights->HeadOn(true);
    if (left) car->Lights->LeftOn(true);
    if (warn) car->Lights->WarnOn(true);
    if (police) car->Lights->PoliceFlashingLightsOn();
    car->CarController->ParkingBrake = stop;
    if (!first) first = car;
  }
  Camera& camera = world.Create("camera").Add<Camera>();
  camera.Object().Tag = "MainCamera";
  for (int i = 0; i < 70; ++i) world.Frame(0.02);  // it sinks into its springs
  if (seat) {
    SceneObject& eyes = *first->CarController->FirstPersonCameraPos;
    camera.Object().SetPose(eyes.Position(), eyes.Rotation());
    camera.FieldOfView = 70;
  } else {
    float away = 5.2f + 2.6f * float(words.size());
    camera.Object().SetPose({0, 1.6f, -away}, Quat::Look(Vec3{0, 0.65f, 0} - Vec3{0, 1.6f, -away}));
    camera.FieldOfView = 38;
  }
  for (int i = 0; i < 3; ++i) world.Frame(0.02);
  renderer.FollowDisplay = false;
  renderer.Quality = RenderQuality::Level(3);
  renderer.DrawFrame();
  Image large = device.Screen().Read(), small(large.Width / 2, large.Height / 2);
  for (int y = 0; y < small.Height; ++y)
    for (int x = 0; x < small.Width; ++x)
      for (int c = 0; c < 4; ++c)
        small.At(x, y)[c] = uint8_t((large.At(x * 2, y * 2)[c] + large.At(x * 2 + 1, y * 2)[c] +
                                     large.At(x * 2, y * 2 + 1)[c] + large.At(x * 2 + 1, y * 2 + 1)[c]) /
                                    4);
  device.Present();
  bool written = SavePng(out, small);
  std::printf("%s\n", out.c_str());
  world.Quit();
  renderer.Reset();
  return written ? 0 : 1;
}
