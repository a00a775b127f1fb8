#include "vehicle/vehicle.h"

#include <doctest/doctest.h>

#include <fstream>

#include "data/game_data.h"
#include "data/player_data.h"
#include "data/text_save_provider.h"
#include "recipes/materials.h"
#include "vehicle/engine_damageable_object.h"
#include "vehicle/fuel.h"
#include "vehicle/gameplay_events.h"
#include "vehicle/passive_mode.h"
#include "vehicle/vehicle_lights.h"
#include "vehicle/vehicle_resource_container.h"
#include "vehicle/vehicle_tuning.h"
#include "vehicle/vehicle_upgrade.h"
#include "vehicle_sim/testing.h"
#include "vehicle_sim/vehicle_damage_controller.h"

using namespace engine;
using namespace Drav::VehicleManagment;
using Drav::UpgradeType;

namespace {

// The catalogue's cars on flat ground, with an empty save.
struct Garage {
  std::shared_ptr<Drav::Data::MemorySaveProvider> Saves = std::make_shared<Drav::Data::MemorySaveProvider>();
  VehicleResourceContainer* Catalogue = nullptr;

  Garage() {
    Drav::GameData::UseForTests(Saves);
    recipes::LoadLooks();
    for (const char* file : {"world/words", "vehicles/physics", "vehicles/panels", "vehicles/simulation",
                             "vehicles/car", "vehicles/tuning", "vehicles/catalogue"}) {
      std::ifstream stream(std::string("content/") + file + ".json");
      content.AddFile(file, std::string(std::istreambuf_iterator<char>(stream), {}));
    }
    SceneObject& ground = world.Create("ground");
    ground.SetPosition({0, -0.5f, 0});
    ground.Add<BoxCollider>([](BoxCollider& box) { box.Size = {40000, 1, 40000}; });
    Catalogue = content.FindAll<VehicleResourceContainer>().at(0);
  }
  ~Garage() {
    world.Quit();
    content.Clear();
    Drav::GameData::UseForTests(nullptr);
  }
  Vehicle& Park(int model) {
    Vehicle* car = content.New<Vehicle>(Catalogue->Vehicles[size_t(model)].Path);
    REQUIRE(car);
    car->Initialize(false, true, false);
    Wait(1);
    return *car;
  }
  static void Wait(float seconds) {
    for (float passed = 0; passed < seconds; passed += 0.02f) world.Frame(0.02);
  }
};

}  // namespace

TEST_CASE("every car of the catalogue stands, starts and has a price") {
  LogCapture log;
  Garage garage;
  for (size_t i = 0; i < garage.Catalogue->Vehicles.size(); ++i) {
    const VehicleResource& entry = garage.Catalogue->Vehicles[i];
    INFO(entry.Path);
    CHECK(entry.Cofiguraton->Id == entry.id);
    CHECK(entry.Cofiguraton->Vehicle == entry.key);
    CHECK(entry.Cofiguraton->Price() >= 0);
    Vehicle& car = garage.Park(int(i));
    CHECK(car.CarController->EngineIsOn);
    CHECK(car.CarController->VehicleIsGrounded);
    CHECK(car.Object().Up().y > 0.99f);
    CHECK(!car.VehicleBaseColliders.empty());
    world.Destroy(&car.Object());
  }
  CHECK(log.Count(LogLevel::Error) == 0);
  CHECK_THROWS(VehiclesExtensions::ToKey(Vehicles(16)));
  CHECK(VehiclesExtensions::ToPriceKey(Vehicles::vehicle_zaz) == "vehicle_zaz_price");
}

// What each model promises: seconds to 100 km/h and top speed.
TEST_CASE("every car drives away, keeps its promise, brakes and turns without rolling over") {
  struct {
    const char* Model;
    float Hundred, Top;
  } promises[] = {
      {"marlin", 9.6f, 172},    {"pip", 7.9f, 195},        {"ember", 6.1f, 238},      {"wren", 12.5f, 136},
      {"linden", 11.5f, 148},   {"tansy", 8.8f, 190},      {"magpie", 8.2f, 200},     {"badger", 11.8f, 146},
      {"sandpiper", 6.4f, 168}, {"vireo", 8.0f, 205},      {"pelican", 13.5f, 132},   {"duchess", 9.4f, 182},
      {"kestrel", 5.6f, 242},   {"merle", 6.8f, 228},      {"hollis", 5.6f, 262},     {"bison", 7.8f, 205},
      {"goshawk", 4.4f, 272},   {"starling", 5.4f, 280},   {"boar", 5.6f, 218},       {"osprey", 3.9f, 290},
      {"lumen", 4.9f, 198},     {"anvil", 4.2f, 205},      {"dromedary", 10.5f, 158}, {"goliath", 6.2f, 142},
      {"heron", 13.0f, 146},    {"albatross", 25.5f, 111}, {"shovelnose", 5.2f, 212}, {"aster", 3.3f, 325},
      {"nightjar", 3.2f, 335}};
  Garage garage;
  REQUIRE(std::size(promises) == garage.Catalogue->Vehicles.size());
  fmt::print("{:<12}{:>9}{:>10}{:>10}{:>12}\n", "car", "0-100 s", "top km/h", "100-0 m", "least upright");
  for (size_t i = 0; i < std::size(promises); ++i) {
    const auto& [name, promised, top] = promises[i];
    INFO(std::string(name));
    CHECK(garage.Catalogue->Vehicles[i].Path == std::string("vehicles/") + name);
    Vehicle& car = garage.Park(int(i));
    Kiv::CarController& control = *car.CarController;
    Kiv::FourKeys& keys = car.Object().Add<Kiv::FourKeys>();
    control.CarControl = keys;
    keys.Up = true;
    float hundred = 0, time = 0, fastest = 0, upright = 1;
    for (; time < 60 && (hundred == 0 || time < hundred * 4 + 12); time += 0.02f) {
      world.Frame(0.02);
      if (hundred == 0 && control.CurrentSpeed > 100 / 3.6f) hundred = time;
      fastest = std::max(fastest, control.CurrentSpeed * 3.6f);
    }
    keys.Up = false;
    keys.Down = true;
    Vec3 start;
    for (time = 0; control.CurrentSpeed > 1 && time < 30; time += 0.02f) {
      if (control.CurrentSpeed > 100 / 3.6f) start = car.Object().Position();
      world.Frame(0.02);
    }
    float way = Distance(start, car.Object().Position());
    keys.Down = false;
    for (time = 0; time < 16; time += 0.02f) {  // full lock one way, then the other
      keys.Up = control.CurrentSpeed < 20;
      keys.Steer = time < 6 ? 0 : time < 10 ? 1 : -1;
      world.Frame(0.02);
      upright = std::min(upright, car.Object().Up().y);
    }
    fmt::print("{:<12}{:>9.2f}{:>10.0f}{:>10.1f}{:>12.2f}\n", name, hundred, fastest, way, upright);
    CHECK(hundred == doctest::Approx(promised).epsilon(0.12));
    CHECK(fastest == doctest::Approx(top).epsilon(0.08));
    CHECK(way < 75);
    CHECK(upright > 0.85f);
    world.Destroy(&car.Object());
    garage.Wait(0.02f);
  }
}

TEST_CASE("tanks: levels, limits and who hears of them") {
  Garage garage;
  Vehicle& car = garage.Park(0);
  Fuel::AbstractFuel& tank = *car.EngineFuel;
  CHECK(tank.FuelPercent() > 0.99f);
  int empty = 0, full = 0, emptyOnHub = 0;
  tank.OnFuelEmpty.Add([&] { ++empty; });
  tank.OnFuelFull.Add([&] { ++full; });
  Connections hub;
  hub += Drav::Gameplay::Events::GameplayEvents::OnVehicleFuelEmpty.Add([&](Vehicle&) { ++emptyOnHub; });
  tank.AddFuel(-5);
  CHECK(full == 0);
  tank.SetFuel(-1);
  CHECK(tank.IsEmpty);
  CHECK(empty == 1);
  CHECK(emptyOnHub == 1);
  car.CarController->StopEngine();
  car.CarController->StartEngine();
  garage.Wait(1);
  CHECK(!car.CarController->EngineIsOn);
  tank.SetMaxFuel(0, false);
  tank.SetMaxFuel(20, false);
  tank.SetFuel(50);
  CHECK(tank.Fuel == 20);
  CHECK(full == 1);
}

TEST_CASE("another player's tuning is brought within what the model allows, and then locked") {
  LogCapture log;
  Garage garage;
  VehicleTuning& tuning = *garage.Park(0).Tuning;
  VehicleTuningData sent{.ColorBodyIndex = 9999, .PlateNumber = std::string(5000, 'A'), .PlateArea = "77"};
  sent.WheelSizeFront = 1e9f, sent.WheelAngleRear = NAN, sent.SuspensionHeightFront = -INFINITY;
  sent.Decals.assign(500, {.decalID = 1, .uvPosX = NAN, .scale = 1e30f});
  tuning.OverrideData(sent, true);
  tuning.OverrideData({}, false);
  const VehicleTuningData& worn = tuning.Data;
  CHECK(worn.ColorBodyIndex == tuning.Vehicle->Cofiguraton->TuningDeafaultConfig->DefaultBodyColorIndex);
  CHECK(worn.PlateNumber.size() == 12);
  CHECK(std::tuple(worn.WheelSizeFront, worn.WheelAngleRear, worn.SuspensionHeightFront) == std::tuple(1.3f, 0.f, 0.f));
  REQUIRE(worn.Decals.size() == 10);
  CHECK(std::pair(worn.Decals[0].uvPosX, worn.Decals[0].scale) == std::pair(0.f, 10.f));
}

TEST_CASE("tuned wheels keep their size when they fall off and are put back") {
  Garage garage;
  Vehicle& car = garage.Park(0);
  car.Tuning->SetupService.SetWheelSize(1.2f, TuningConstants::ESuspensionType::All, {0.1f, 0, 0});
  Kiv::Wheel& wheel = *car.CarController->Wheels[0];
  wheel.Kill();
  wheel.RestoreObject();
  CHECK(Distance(wheel.WheelView->FirstChild()->Scale(), {1.1f, 1.2f, 1.2f}) < 1e-4f);
}

TEST_CASE("a car whose save names no rims gets those that its model is drawn with") {
  Garage garage;
  for (int model = 0; model < int(garage.Catalogue->Vehicles.size()); model += 7) {
    Vehicle* car = content.New<Vehicle>(garage.Catalogue->Vehicles[size_t(model)].Path);
    const int own = std::exchange(car->Cofiguraton->TuningDeafaultConfig->DefaultWheelIndex, -1);
    car->Initialize(false, true, false);
    CHECK(Drav::Data::PlayerData::GetTuningData(*car->Cofiguraton).WheelIndex == own);
  }
}

TEST_CASE("a taxi's sign stays on in a bump, breaks off in a crash, and a repair puts it back") {
  for (float speed : {25.f, 110.f}) {
    CAPTURE(speed);
    Garage garage;
    Vehicle& car = garage.Park(0);
    VehicleTuningData taxi = car.Tuning->Data;
    taxi.LiveryIndex = 23;
    car.Tuning->OverrideData(taxi, false);
    Kiv::DetachableObject& sign = *car.Tuning->SetupService.ContainerLiveryObjects;
    const Vec3 roof = sign.Object().LocalPosition();
    SceneObject& wall = world.Create("wall");
    wall.SetPosition(car.Object().Position() + Vec3{0, 1, 9});
    wall.Add<BoxCollider>([](BoxCollider& box) { box.Size = {10, 6, 2}; });
    car.CarController->RB->SetVelocity({0, 0, speed / 3.6f});
    garage.Wait(4);
    CHECK(sign.IsDetached() == (speed > 100));
    CHECK(sign.Object().Position().y > -0.1f);
    car.Get<Kiv::VehicleDamageController>()->RestoreCar(false, false, false, false, {});
    garage.Wait(0.2f);
    CHECK(sign.Object().GetInParents<Vehicle>());
    CHECK(Distance(sign.Object().LocalPosition(), roof) < 1e-3f);
  }
}

TEST_CASE("upgrades raise tanks and health, are saved, and end at the top") {
  Garage garage;
  Vehicle& car = garage.Park(0);
  ServiceUpgrade& service = *car.VehicleUpgrade->Service;
  float before = car.EngineFuel->MaxFuel;
  service.Upgrade(UpgradeType::EngineFuel);
  CHECK(car.EngineFuel->MaxFuel > before);
  CHECK(Drav::PlayerData::GetUpgradeData(car.Id()).EngineFuel.Index == 1);
  car.Initialize(false, true, false);  // as when the player changes back to it
  CHECK(car.EngineFuel->MaxFuel > before);
  for (int i = 0; i < 9; ++i) service.Upgrade(UpgradeType::EngineFuel);
  CHECK(service.IsMaxLevel(UpgradeType::EngineFuel));
  CHECK(service.GetIndexLevel(UpgradeType::EngineFuel) == 3);
  CHECK_THROWS(service.Upgrade(UpgradeType(7)));
}

TEST_CASE("hits wear the engine down, at most one in a fifth of a second, until the car is dead") {
  Garage garage;
  Vehicle& car = garage.Park(0);
  auto* part = car.Object().GetInChildren<Health::EngineDamageableObject>();
  int dead = 0;
  Connections hub;
  hub += Drav::Gameplay::Events::GameplayEvents::OnVehicleDestroyed.Add([&](Vehicle&) { ++dead; });
  Kiv::DamageData hit;
  hit.DamageForce = {0, 0, 500};  // counts like the strongest that a car takes
  part->SetVehicleDamage(hit);
  float once = part->Health;
  part->SetVehicleDamage(hit);
  CHECK(part->Health == once);
  CHECK(once == part->InitHealth - part->MaxDamage);
  for (int i = 0; i < 10; ++i) {
    garage.Wait(0.25f);
    part->SetVehicleDamage(hit);
  }
  garage.Wait(0.1f);
  CHECK(car.IsDead);
  CHECK(dead == 1);
  car.MarkAsAlive();
  car.MarkAsAlive();
  CHECK(!car.IsDead);
}

TEST_CASE("a tree at 70 km/h costs the engine a good part of its health, a touch costs nothing") {
  for (auto [speed, least, most] : {std::tuple(70.f, 0.12f, 0.45f), {8.f, 0.f, 0.06f}}) {
    Garage garage;
    Vehicle& car = garage.Park(0);
    SceneObject& tree = world.Create("tree");
    tree.SetPosition(car.Object().Position() + Vec3{0.3f, 1, 12});
    tree.Add<BoxCollider>([](BoxCollider& trunk) { trunk.Size = {0.4f, 3, 0.4f}; });
    car.CarController->RB->SetVelocity({0, 0, speed / 3.6f});
    garage.Wait(3);
    auto* part = car.Object().GetInChildren<Health::EngineDamageableObject>();
    float lost = 1 - part->HealthPercent;
    INFO(speed << " km/h: " << lost);
    CHECK(lost >= least);
    CHECK(lost <= most);
  }
}

TEST_CASE(
    "lamps: a glow goes with its broken lamp; a police flasher's groups take turns, and it goes back to its pool") {
  Garage garage;
  Vehicle& car = garage.Park(0);
  Light::VehicleLights& lights = *car.Lights;
  auto glows = [](const SceneObject& below) {
    return std::ranges::count_if(below.GetAllInChildren<ParticleSystem>(false), &ParticleSystem::IsPlaying);
  };
  lights.StopLightObject.Off(true);
  const Light::LightObjectData& lamp = lights.StopLightObject.LightObjects.at(0);
  const SceneObject& panel = lamp.LightRenderer->Object();
  REQUIRE(lamp.DamageableObject);
  CHECK(glows(panel) == 0);
  lights.StopLightObject.On(true);
  const auto lit = glows(panel);
  CHECK(lit > 0);
  lamp.DamageableObject->Kill();
  CHECK(glows(panel) == 0);
  lamp.DamageableObject->RestoreObject();
  CHECK(glows(panel) == lit);

  if (!lights.PoliceFlashingLightParent) lights.PoliceFlashingLightParent = world.Create("roof", &car.Object());
  std::string told;
  lights.OnPoliceFlashingLights.Add([&](bool on) { told += on ? "P" : "p"; });
  lights.TogglePoliceFlashingLights();
  SceneObject& bar = lights.PoliceFlashingLightInstance->Object();
  auto blueAndRed = [&] { return std::pair(glows(*bar.FindChild("blue")) > 0, glows(*bar.FindChild("red")) > 0); };
  garage.Wait(0.06f);
  CHECK(blueAndRed() == std::pair(true, false));
  garage.Wait(0.18f);
  CHECK(blueAndRed() == std::pair(false, true));
  lights.TogglePoliceFlashingLights();
  CHECK(glows(bar) == 0);
  CHECK(told == "Pp");
  lights.DisposePoliceFlashingLights();
  CHECK(!bar.Active());
  CHECK(!bar.GetInParents<Vehicle>());
}

TEST_CASE("lamps: one turn signal at a time, both in hazard, stop lamps with the brake") {
  std::string told;  // outlives the car, whose lamps go out with it
  Garage garage;
  Vehicle& car = garage.Park(0);
  Light::VehicleLights& lights = *car.Lights;
  lights.OnLeftLight.Add([&](bool on) { told += on ? "L" : "l"; });
  lights.OnRightLight.Add([&](bool on) { told += on ? "R" : "r"; });
  lights.OnWarnLight.Add([&](bool on) { told += on ? "W" : "w"; });
  lights.OnStopLight.Add([&](bool on) { told += on ? "S" : "s"; });
  lights.ToggleLeftLights();
  lights.ToggleRightLight();
  CHECK(told == "LlR");
  told.clear();
  garage.Wait(0.8f);
  CHECK(told == "rR");
  lights.ToggleWarnLights();
  CHECK(told == "rRlrLRW");
  lights.ToggleLeftLights();
  CHECK(!lights.IsWarnLightOn);
  CHECK(lights.TurnLightLeftObject.IsActive);
  CHECK(!lights.TurnLightRightObject.IsActive);
  lights.ToggleLeftLights();
  told.clear();
  car.CarController->ParkingBrake = true;
  garage.Wait(0.1f);
  car.CarController->ParkingBrake = false;
  garage.Wait(0.1f);
  CHECK(told == "Ss");
}

TEST_CASE("a passive car meets only the world, and comes back when its time is over") {
  Garage garage;
  Vehicle& car = garage.Park(0);
  auto& passive = car.Object().Add<PassiveMode::VehiclePassiveMode>();
  passive.Init(car);
  int layer = car.Object().Layer;
  passive.On(true, false);
  CHECK(car.Object().Layer == 7);
  garage.Wait(0.1f);
  CHECK(car.Object().Get<PassiveMode::VehicleTransparentEffect>()->IsDithering);
  passive.Off(0.5f);
  passive.On(false, true);  // asks for more, so the end is off
  garage.Wait(0.7f);
  CHECK(passive.IsPassive);
  passive.Off(0.5f);
  garage.Wait(0.6f);
  CHECK(!passive.IsPassive);
  CHECK(car.Object().Layer == layer);
  CHECK(!car.Object().Get<PassiveMode::VehicleTransparentEffect>()->IsDithering);

  // The player changes cars meanwhile: the one that stays behind is solid again, the new one has its own effect.
  Vehicle& next = garage.Park(1);
  passive.On(true, false);
  passive.ReInitialize(next);
  passive.On(true, false);
  garage.Wait(0.1f);
  CHECK(car.Object().Layer == layer);
  CHECK(!car.Object().Get<PassiveMode::VehicleTransparentEffect>()->IsDithering);
  REQUIRE(next.Object().Get<PassiveMode::VehicleTransparentEffect>());
  CHECK(next.Object().Get<PassiveMode::VehicleTransparentEffect>()->IsDithering);
}
