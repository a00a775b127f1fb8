#pragma once
// For tests, benchmarks and pictures: a car's owner object without a game, a test ground, and a driver who has four
// keys. Only one compiled file of a program may include it; the tests of a folder are compiled as one.
#include <fstream>

#include "engine/core/random.h"
#include "recipes/materials.h"
#include "vehicle_sim/car_assembly.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/ground_detection.h"
#include "vehicle_sim/vehicle_damage_controller.h"
#include "vehicle_sim/wheel.h"

namespace Kiv {

class PlainVehicle : public engine::Component, public IGameVehicle {
  CLASS(PlainVehicle, engine::Component)
 public:
  struct Tank : IFuelTank {
    float Fuel = 10;
    void RemoveFuel(float fuel) override { Fuel = std::max(Fuel - fuel, 0.f); }
    bool IsEmptyTank() const override { return Fuel <= 0; }
  };
  engine::Ref<VehiclePhysics> PhysicsDefault, PhysicsDrift;
  mutable Tank Nitro;
  bool AlwaysVisible = false;
  const VehiclePhysics* GetPhysicsDefault() const override { return PhysicsDefault.get(); }
  const VehiclePhysics* GetPhysicsDrift() const override { return PhysicsDrift.get(); }
  IFuelTank* GetNitroTank() const override { return &Nitro; }
  bool IsAlwaysVisible() const override { return AlwaysVisible; }
};
DESCRIBE(PlainVehicle) {
  d.Order(-300);
  FIELD(PhysicsDefault);
  FIELD(PhysicsDrift).Optional();
}

// A driver with four keys, who presses each fully or not at all.
class FourKeys : public engine::Component, public ICarControl {
  CLASS(FourKeys, engine::Component)
 public:
  float Steer = 0;  // -1 to 1; in between he taps the key
  bool Up = false, Down = false, Space = false, Nitro = false;
  float Acceleration() const override { return m_Up; }
  float BrakeReverse() const override { return m_Down; }
  float Horizontal() const override { return m_Horizontal; }
  bool HandBrake() const override { return Space; }
  void SetHandBrake(bool value) override { Space = value; }
  bool Boost() const override { return Nitro; }

 private:
  void OnPhysicsStep() override {  // the pedals and wheel follow as slowly as with the player's keyboard
    float step = engine::loop.Time.FixedStep;
    m_Up = engine::MoveTowards(m_Up, Up ? 1 : 0, 3 * step);
    m_Down = engine::MoveTowards(m_Down, Down ? 1 : 0, 3 * step);
    m_Axis = Steer * m_Axis < 0 ? 0 : engine::MoveTowards(m_Axis, Steer, 3 * step);
    m_Horizontal = engine::MoveTowards(m_Horizontal, m_Axis, 10 * step);
  }
  float m_Up = 0, m_Down = 0, m_Axis = 0, m_Horizontal = 0;
};
DESCRIBE(FourKeys) { d.Order(-120); }

inline void Pass(float seconds) {
  for (float time = 0; time < seconds; time += 0.02f) engine::world.Frame(0.02);
}

// Reads the vehicles' content once.
inline void OpenVehicleContent() {
  if (engine::content.Has("physics/saloon")) return;
  engine::recipes::LoadLooks();
  for (const char* file :
       {"physics.json", "panels.json", "simulation.json", "player.json", "grounds.json", "ai.json"}) {
    std::ifstream stream(std::string("content/vehicles/") + file);
    engine::content.AddFile(file, std::string(std::istreambuf_iterator<char>(stream), {}));
  }
}

inline void MakeTestGround(float size = 4000) {
  engine::SceneObject& ground = engine::world.Create("ground");
  ground.SetPosition({0, -0.5f, 0});
  ground.Add<engine::BoxCollider>([&](engine::BoxCollider& box) { box.Size = {size, 1, size}; });
  OpenVehicleContent();
  engine::content.New("vehicles/grounds");
}

struct TestCar {
  engine::SceneObject& Object;
  CarController* Car;
  FourKeys* Keys;
};
inline TestCar MakeTestCar(const std::string& recipe, const std::string& physics, const engine::Pose& pose = {}) {
  OpenVehicleContent();
  std::string name = "test/" + recipe + " " + physics;
  if (!engine::content.Has(name))
    engine::content.AddFile(
        name, fmt::format(R"({{ "{}": {{ "vehicles/simulated": null, "recipe": "{}", "startEngineInAwake": true,
      "PlainVehicle": {{ "physicsDefault": "physics/{}", "physicsDrift": "physics/drift" }}, "FourKeys": {{}} }} }})",
                          name, recipe, physics));
  engine::SceneObject& object = *engine::content.New(name);
  object.SetPose(pose);
  return {object, object.Get<CarController>(), object.Get<FourKeys>()};
}

}  // namespace Kiv
