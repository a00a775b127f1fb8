// Draws cars as the game has them, with lights and tuning, without a display:
//   car_preview [day|evening|night|garage]
//   [head|left|warn|stop|reverse|police|seat|back|side|open|nitro|tuned|stickers]...
//               [livery=N|wheel=N|spoiler=N|neon=N]... NAME... [picture.png]
// With "sheet" each car gets a row of three: from the front, from the rear with its blinkers on, and from the driver's
// seat; without names, all cars of the catalogue.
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
#include "vehicle/vehicle_resource_container.h"
#include "vehicle/vehicle_tuning.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/vehicle_vfx.h"

using namespace engine;
using Drav::VehicleManagment::Vehicle;

namespace {

// The flags below are filled by their initialisers, in the order of declaration. Each takes its
// word out of Words, so Words has to be declared first, and a new option needs a member here or
// its word would be taken for a car.
struct Wishes {
  std::vector<std::string> Words;  // in the end only the names of cars are left
  bool Take(const char* word) { return std::erase(Words, word) > 0; }
  // Answers -1 if the word isn't there, so 0 can be asked for. "wheel=3" gives 3, and "wheel="
  // without digits gives 0. Only the first match is taken; a second one would stay among the cars.
  int Number(std::string_view word) {
    auto found = std::ranges::find_if(Words, [&](const std::string& w) { return w.starts_with(word); });
    if (found == Words.end()) return -1;
    int number = std::atoi(found->c_str() + word.size());
    Words.erase(found);
    return number;
  }

  bool Head = Take("head"), Left = Take("left"), Warn = Take("warn"), Stop = Take("stop"), Reverse = Take("reverse");
  bool Police = Take("police"), Seat = Take("seat"), Back = Take("back"), Tuned = Take("tuned");
  bool Stickers = Take("stickers"), Sheet = Take("sheet"), Side = Take("side"), Open = Take("open"),
       Nitro = Take("nitro");
  int Livery = Number("livery="), Wheel = Number("wheel="), Spoiler = Number("spoiler="), Neon = Number("neon=");
};

// A frame is 0.02 s of the world's time, however long it takes to compute: Pass(70) is 1.4 s.
void Pass(int frames) {
  for (int i = 0; i < frames; ++i) world.Frame(0.02);
}

void SetStage(const std::string& light) {
  recipes::LoadLooks();
  localization.Load("content/texts");
  ui::StartInterface("content");
  Loading loading = content.Initialize("content");
  // Frames have to go on while the content loads. They are short, so that little time passes in
  // the world meanwhile.
  while (!loading.Done()) {
    world.Frame(0.001);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  Drav::Data::GameData::UseForTests(std::make_shared<Drav::Data::MemorySaveProvider>());
  content.New("world/" + light);
  SceneObject& ground = world.Create("ground");
  // The box is 1 high with its middle at -0.5, so its top lies at height 0, where the cars stand.
  ground.Add<BoxCollider>([](BoxCollider& box) {
    box.Center = {0, -0.5f, 0};
    box.Size = {400, 1, 400};
  });
  // In the garage the ground only carries the cars and no plane is drawn for it.
  if (light != "garage") {
    ground.SetLocalScale({400, 1, 400});
    ground.Add<MeshRenderer>([](MeshRenderer& plane) { plane.SetMesh(FindMesh("plane")); });
  }
  world.Create("plates").Add<Kelto::NumberPlateSystem::NumberPlateManager>();
  content.New("livery/painters");
  world.Create("entry").Add<Drav::EntryPoint>();
  renderer.FollowDisplay = false;
  renderer.Quality = RenderQuality::Level(3);
}

// Puts a start number on both doors, and a few more stickers.
void Stick(Vehicle& car) {
  // Positions are given with v counted from the opposite edge: 0.145 becomes 0.855. The start
  // number is a white sticker 52 with a smaller dark 8 at the same place, once for each door.
  auto stick = [](int id, float u, float v, float scale, uint8_t r, uint8_t g, uint8_t b) {
    return Kelto::LiveryCreatorSystem::DecalData{
        .decalID = id, .uvPosX = u, .uvPosY = 1 - v, .scale = scale, .r = r, .g = g, .b = b, .a = 255};
  };
  car.Get<Kelto::LiveryCreatorSystem::LiveryTarget>()->SetDecals(
      {stick(52, 0.5f, 0.145f, 1.5f, 255, 255, 255), stick(8, 0.5f, 0.145f, 1.1f, 27, 35, 66),
       stick(52, 0.5f, 0.395f, 1.5f, 255, 255, 255), stick(8, 0.5f, 0.395f, 1.1f, 27, 35, 66),
       stick(60, 0.76f, 0.13f, 0.8f, 255, 140, 20), stick(48, 0.82f, 0.65f, 1.1f, 255, 255, 255),
       stick(124, 0.2f, 0.11f, 1, 255, 255, 255)},
      false);
}

// Opens the doors, as if their locks had broken. Each turns about its front edge.
void OpenDoors(Vehicle& car) {
  for (MeshRenderer* panel : car.Object().GetInChildren<CarModel>()->Panels()) {
    const Bounds door = panel->Mesh()->Bounds();
    if (!panel->Object().Name.ends_with("door left") && !panel->Object().Name.ends_with("door right")) continue;
    // The sign of the door's middle tells its side: 1 for positive x, which turns by -55 degrees,
    // and -1 for negative x, which turns by 55. So both swing outwards.
    const float side = std::copysign(1.f, door.Center().x);
    const Vec3 hinge{side > 0 ? door.Max.x : door.Min.x, 0, door.Max.z};
    const Quat turn = Quat::Euler(0, -side * 55, 0);
    // A turn alone would go about the panel's origin. Moving it by this difference puts the hinge
    // back where it was, as turn * hinge + (hinge - turn * hinge) = hinge. The hinge's height can
    // be 0, since a turn about the vertical axis doesn't change it.
    panel->Object().SetLocalPosition(hinge - turn * hinge);
    panel->Object().SetLocalRotation(turn);
  }
}

// Shows a car with the tuning that was asked for. With "livery=3" the first car gets livery 3, the next one 4.
Vehicle& Show(const Wishes& wishes, int number, const Pose& pose) {
  const std::string& name = wishes.Words[size_t(number)];
  Vehicle* car = content.New<Vehicle>("vehicles/" + name);
  if (!car) {
    std::fprintf(stderr, "there is no car %s\n", name.c_str());
    // Leaves without running destructors or exit handlers, so the half-built stage isn't taken
    // apart.
    std::_Exit(1);
  }
  car->ResetVehicleTo(pose.Position, pose.Rotation);
  car->Initialize(false, false, false);
  if (wishes.Tuned) car->Tuning->RandomTuning(false, true, false);
  if (wishes.Stickers) Stick(*car);
  if (wishes.Open) OpenDoors(*car);
  // This copy is made after the random tuning, so the numbers asked for replace single parts of it
  // and the rest stays.
  Drav::VehicleManagment::VehicleTuningData look = car->Tuning->Data;
  if (wishes.Livery >= 0) look.LiveryIndex = wishes.Livery + number;
  if (wishes.Wheel >= 0) look.WheelIndex = wishes.Wheel + number;
  if (wishes.Spoiler >= 0) look.SpoilerIndex = wishes.Spoiler + number;
  if (wishes.Neon >= 0) look.ColorNeonIndex = wishes.Neon + number;
  // Each number that wasn't asked for is -1, so the sum is -4 only when none was. "livery=0" alone
  // makes it -3, and the tuning is applied.
  if (wishes.Livery + wishes.Wheel + wishes.Spoiler + wishes.Neon > -4) car->Tuning->SetDataAsync(look, {}).Detach();
  Pass(1);
  if (wishes.Head) car->Lights->HeadOn(true);
  if (wishes.Left) car->Lights->LeftOn(true);
  if (wishes.Warn) car->Lights->WarnOn(true);
  if (wishes.Police) car->Lights->PoliceFlashingLightsOn();
  if (wishes.Reverse) {
    car->CarController->IsLocalVehicle = false;  // or its gearbox would go back to neutral
    car->CarController->SetCurrentGear(-1);
  }
  // The word "stop" works through the parking brake, not through the lights as the others do. It
  // is set for each car, so without the word the brake is off.
  car->CarController->ParkingBrake = wishes.Stop;
  return *car;
}

void LookAt(Camera& camera, const Vec3& from, const Vec3& to, float fieldOfView) {
  camera.Object().SetPose(from, Quat::Look(to - from));
  camera.FieldOfView = fieldOfView;
}
// The camera takes the seat's pose once and doesn't follow the car, so this comes after the car
// has settled. The near plane moves closer, or parts of the cabin right before the eyes would be
// cut away.
void SitDown(Camera& camera, const Vehicle& car) {
  camera.Object().SetPose(car.CarController->FirstPersonCameraPos->Pose());
  camera.FieldOfView = 62;
  camera.Near = 0.05f;
}

// Starts the flames directly, with the component that holds them switched off, and gives them 30
// frames, or 0.6 s, to grow.
void Burn(const Vehicle& car) {
  car.CarController->IsLocalVehicle = false;
  car.VFX->SetEnabled(false);
  for (const auto& flame : car.VFX->BoostParticles) flame->Play();
  Pass(30);
}

// Draws the camera's view into the picture, at half its size.
void Shoot(Image& picture, int left, int top) {
  // Each pixel is the mean of a square of four, which smooths the edges: 10, 20, 30 and 40 give
  // 25. The sums are made as int, so they can't overflow a byte. The picture needs room for half
  // the screen's width and height from left and top on.
  Pass(3);
  renderer.DrawFrame();
  Image large = device.Screen().Read();
  for (int y = 0; y < large.Height / 2; ++y)
    for (int x = 0; x < large.Width / 2; ++x)
      for (int c = 0; c < 4; ++c)
        picture.At(left + x, top + y)[c] = uint8_t((large.At(x * 2, y * 2)[c] + large.At(x * 2 + 1, y * 2)[c] +
                                                    large.At(x * 2, y * 2 + 1)[c] + large.At(x * 2 + 1, y * 2 + 1)[c]) /
                                                   4);
  device.Present();
}

constexpr int CellWidth = 560, CellHeight = 300;

Image DrawSheet(const Wishes& wishes, Camera& camera) {
  // Three cells wide and a row for each car: two cars make 1680 by 600 pixels.
  Image sheet(CellWidth * 3, CellHeight * int(wishes.Words.size()));
  for (int row = 0; row < int(wishes.Words.size()); ++row) {
    Vehicle& car = Show(wishes, row, {{0, 0.15f, 0}, Quat::Euler(0, wishes.Side ? 270.f : 212.f, 0)});
    Pass(70);  // it sinks into its springs
    const Kiv::CarController& body = *car.CarController;
    Vec3 middle = car.Object().ToWorld(body.Bounds.Center());
    // The distance grows with the car, so that small and large ones fill their cells alike. A Size
    // of 4 and a Height of 1.4 give 1.2 + 3 + 2.1 = 6.3, so the camera stands 6.3 before the
    // middle and 1.26 above it.
    Vec3 tripod = middle + Vec3{0, 0.2f, -1} * (1.2f + 0.75f * body.Size + 1.5f * body.Height);
    // SitDown made this smaller for the row before.
    camera.Near = 0.3f;
    LookAt(camera, tripod, middle, 26);
    Shoot(sheet, 0, row * CellHeight);
    // The car turns where it stands, and the camera stays for the view from the rear.
    car.ResetVehicleTo(car.Object().Position(), Quat::Euler(0, 30, 0));
    car.Lights->WarnOn(true);
    // With the three frames in Shoot this makes 0.3 s from switching on to the picture. Another
    // number could catch the blinkers while they are dark.
    Pass(12);
    Shoot(sheet, CellWidth, row * CellHeight);
    SitDown(camera, car);
    Shoot(sheet, CellWidth * 2, row * CellHeight);
    // The next car is set down at the same place, so this one must be gone first.
    world.Destroy(&car.Object());
  }
  return sheet;
}

Image DrawRow(const Wishes& wishes, Camera& camera) {
  const int count = int(wishes.Words.size());
  std::vector<Vehicle*> cars;
  // The cars stand 3.4 apart with their middle at 0: two at -1.7 and 1.7, three at -3.4, 0 and
  // 3.4.
  for (int i = 0; i < count; ++i)
    cars.push_back(
        &Show(wishes, i,
              {{(float(i) - float(count - 1) / 2) * 3.4f, 0.15f, 0}, Quat::Euler(0, wishes.Back ? 30.f : 212.f, 0)}));
  Pass(70);
  // "seat" goes before "nitro", and both look at the first car only. Otherwise the camera moves
  // back as the row grows: 7.8 for one car, 13 for three.
  if (wishes.Seat)
    SitDown(camera, *cars[0]);
  else if (wishes.Nitro)  // as the driver sees it
    LookAt(camera, cars[0]->Object().ToWorld({0, 2.2f, -6.5f}), cars[0]->Object().ToWorld({0, 0.9f, 0}), 45);
  else
    LookAt(camera, {0, 1.6f, -5.2f - 2.6f * float(count)}, {0, 0.65f, 0}, 38);
  if (wishes.Nitro) Burn(*cars[0]);
  Image picture(1280, 720);
  Shoot(picture, 0, 0);
  return picture;
}

}  // namespace

int main(int count, char** arguments) {
  // The flags are taken out right here; what follows only has to remove the picture's name and the
  // light.
  Wishes wishes{{arguments + 1, arguments + count}};
  std::string out = "build/pictures/cars.png", light = "day";
  if (!wishes.Words.empty() && wishes.Words.back().ends_with(".png")) {
    out = wishes.Words.back();
    wishes.Words.pop_back();
  }
  // If several are given, the last in this list wins, whatever their order on the command line.
  for (const char* name : {"day", "evening", "night", "garage"})
    if (wishes.Take(name)) light = name;
  // Twice the size of a cell or of the picture in each direction, because Shoot halves it.
  if (!(wishes.Sheet ? StartOffscreen(CellWidth * 2, CellHeight * 2) : StartOffscreen(2560, 1440))) return 1;
  SetStage(light);
  // This needs the catalogue, so it comes after SetStage has loaded the content. The folder is cut
  // off the path, as Show puts "vehicles/" before each name.
  if (wishes.Words.empty() && wishes.Sheet)
    for (const auto& model : content.FindAll<Drav::VehicleManagment::VehicleResourceContainer>().at(0)->Vehicles)
      wishes.Words.push_back(model.Path.substr(model.Path.find('/') + 1));
  if (wishes.Words.empty()) wishes.Words = {"marlin"};

  Camera& camera = world.Create("camera").Add<Camera>();
  camera.Object().Tag = "MainCamera";
  bool written = SavePng(out, wishes.Sheet ? DrawSheet(wishes, camera) : DrawRow(wishes, camera));
  std::printf("%s\n", out.c_str());
  world.Quit();
  renderer.Reset();
  return written ? 0 : 1;
}
