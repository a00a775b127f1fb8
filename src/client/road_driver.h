#pragma once
// Drives the player's car with pedals and wheel: along the line on the radar, and around obstacles. For scripted
// players and tests. Its tasks advance with the physics steps, and end when it is destroyed.
#include "engine/loop/task.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::Scripted {

class RoadDriver : public engine::Component, public Kiv::ICarControl {
  CLASS(RoadDriver, engine::Component)
 public:
  using Vec3 = engine::Vec3;
  using Line = std::vector<Vec3>;
  using Done = std::function<bool()>;
  static constexpr const char* Route = "driver";  // the name of the route that DriveTo shows
  float Gas = 0, Brake = 0, Wheel = 0;
  bool Hand = false, Nitro = false;
  float Metres = 0;  // the whole distance that it has driven

  static RoadDriver& TakeOver(Kiv::CarController& car);  // drives until this object or the car is destroyed
  float Acceleration() const override { return Gas; }
  float BrakeReverse() const override { return Brake; }
  float Horizontal() const override { return Wheel; }
  bool HandBrake() const override { return Hand; }
  void SetHandBrake(bool) override {}
  bool Boost() const override { return Nitro; }

  Vec3 Place() const { return m_Car->Object().Position(); }
  float Speed() const { return Dot(m_Car->RB->Velocity(), m_Car->Object().Forward()); }
  float AngleTo(const Vec3& aim) const;  // degrees, to the right
  void Set(float gas, float brake, float wheel, bool hand);

  // Follows the route of this name until `done`, or to its end. False if the car doesn't get there.
  engine::Task<bool> FollowRoute(std::string name, Done done);
  engine::Task<bool> DriveTo(Vec3 place, Done done = {});  // like a double click on the map
  // Follows a line. False if the car loses it, gets stuck, or comes to its end without `done`.
  engine::Task<bool> Follow(Line line, float highest, Done done, bool stopsAtEnd = true);
  engine::Task<bool> RunOver(Vec3 place, Done done);  // drives straight over light things at that place
  // Drifts in circles to the right. The car needs its drift handling.
  engine::Task<bool> DriftAround(Vec3 middle, float seconds, Done done);
  engine::Task<void> Stop();
  engine::Task<void> BackUp(Vec3 aim);
  engine::Task<void> Wriggle();  // gets the car out of a corner, each time in another way

 protected:
  void OnPhysicsStep() override;
  void OnDestroy() override;

 private:
  bool IsTaken(const engine::Pose& pose, const Vec3& size, bool onlyCars = false) const;
  bool IsSomethingAt(float ahead) const;
  float SpeedForTraffic(float wanted) const;
  Line FindWay(const Line& route);

  engine::Ref<Kiv::CarController> m_Car;
  engine::Ref<Kiv::ICarControl> m_Before;
  int m_Wriggles = 0;
  Line m_Snags;  // the places where the car got stuck
};

}  // namespace Drav::Scripted
