#pragma once
// For tests and tools: the catalogue's cars as a new player gets them, on flat ground. Include it in one source of a
// program.
#include "data/game_data.h"
#include "data/text_save_provider.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_resource_container.h"
#include "vehicle_sim/damageable_object.h"
#include "vehicle_sim/testing.h"

namespace Drav::VehicleManagment {

struct TestYard {
  std::shared_ptr<Data::MemorySaveProvider> Saves = std::make_shared<Data::MemorySaveProvider>();
  VehicleResourceContainer* Catalogue = nullptr;

  TestYard() {
    GameData::UseForTests(Saves);
    engine::recipes::LoadLooks();
    for (const char* file : {"world/words", "vehicles/physics", "vehicles/panels", "vehicles/simulation",
                             "vehicles/car", "vehicles/sounds", "vehicles/tuning", "vehicles/catalogue"}) {
      std::ifstream stream(std::string("content/") + file + ".json");
      engine::content.AddFile(file, std::string(std::istreambuf_iterator<char>(stream), {}));
    }
    Block("ground", {0, -0.5f, 0}, {40000, 1, 40000});
    Catalogue = engine::content.FindAll<VehicleResourceContainer>().at(0);
  }
  ~TestYard() {
    engine::world.Quit();
    engine::content.Clear();
    GameData::UseForTests(nullptr);
  }

  // With its engine running. `path` is a model's address, such as "vehicles/marlin".
  static Vehicle& Park(const std::string& path, const engine::Pose& pose = {}) {
    Vehicle* car = engine::content.New<Vehicle>(path);
    if (!car) throw std::invalid_argument("There is no car " + path);
    car->ResetVehicleTo(pose.Position, pose.Rotation);
    car->Initialize(false, true, false);
    Wait(1);
    return *car;
  }
  Vehicle& Park(int model, const engine::Pose& pose = {}) {
    return Park(Catalogue->Vehicles[size_t(model)].Path, pose);
  }

  static Kiv::FourKeys& KeysOf(Vehicle& car) {
    Kiv::FourKeys& keys = car.Object().GetOrAdd<Kiv::FourKeys>();
    car.CarController->CarControl = keys;
    return keys;
  }
  static void Launch(Vehicle& car, float kilometresPerHour) {  // rolling straight ahead
    float speed = kilometresPerHour / 3.6f;
    car.CarController->RB->SetVelocity(car.Object().Forward() * speed);
    for (auto& wheel : car.CarController->Wheels) wheel->Rollcore->SetRpm(speed / wheel->Radius() * 30 / engine::Pi);
  }
  static float HealthLost(const Vehicle& car) {
    const Kiv::DamageableObject& part = *car.CarController->EngineDamageableObject;
    return part.InitHealth - part.Health;
  }
  static engine::SceneObject& Block(const char* name, const engine::Vec3& middle, const engine::Vec3& size) {
    engine::SceneObject& block = engine::world.Create(name);
    block.SetPosition(middle);
    block.Add<engine::BoxCollider>([&](engine::BoxCollider& box) { box.Size = size; });
    return block;
  }
  static void Wait(float seconds, double frame = 0.02) {
    for (double passed = 0; passed < double(seconds) - 1e-6; passed += frame) engine::world.Frame(frame);
  }
};

}  // namespace Drav::VehicleManagment
