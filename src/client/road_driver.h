#pragma once
// Drives the player's car with pedals and wheel: along the line that the radar shows, and around what stands in the
// way. For scripted players and tests. Its tasks advance with the physics steps, and end with it.
#include "engine/loop/task.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::Scripted {

class RoadDriver : public engine::Component, public Kiv::ICarControl {
  CLASS(RoadDriver, engine::Component)
 public:
  using Vec3 = engine::Vec3;
  using Line = std::vector<Vec3>;
  using Done = std::function<bool()>;
  static constexpr const char* Route = "driver";  // the one that DriveTo shows
  float Gas = 0, Brake = 0, Wheel = 0;
  bool Hand = false, Nitro = false;
  float Metres = 0;  // driven in all

  static RoadDriver& TakeOver(Kiv::CarController& car);  // until this is destroyed, or the car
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

  // Along the route of this name until `done`, or to its end. False when the car doesn't get there.
  engine::Task<bool> FollowRoute(std::string name, Done done);
  engine::Task<bool> DriveTo(Vec3 place, Done done = {});  // as after a double click on the map
  // False when the car has lost the line or is stuck on it, or has come to its end without `done`.
  engine::Task<bool> Follow(Line line, float highest, Done done, bool stopsAtEnd = true);
  engine::Task<bool> RunOver(Vec3 place, Done done);  // straight over whatever is light and stands there
  // Sideways round and round, to the right; the car needs its drift handling.
  engine::Task<bool> DriftAround(Vec3 middle, float seconds, Done done);
  engine::Task<void> Stop();
  engine::Task<void> BackUp(Vec3 aim);
  engine::Task<void> Wriggle();  // out of a corner: each time another way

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
  Line m_Snags;  // where it got stuck
};

}  // namespace Drav::Scripted
