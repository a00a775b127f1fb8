#pragma once
// Measures a car of the catalogue with nothing but keys: for the test of all models, and for whoever tunes them.
#include "vehicle/testing.h"

namespace Drav::VehicleManagment {

// Speeds are km/h, times seconds, damage is what the engine loses of its 100 points.
struct DrivingFigures {
  float Hundred = 0, Top = 0;
  float NitroHundred = 0, NitroTop = 0;  // from rest, and from the top speed until the tank is empty
  float Stop = 0;                        // metres from 100, from the moment that the key goes down
  float Slide = 0;                       // degrees, at worst, with brake and full lock at 100 to 140
  float Lift = 0;                        // until it pulls again, at worst, after up to four seconds without throttle
  float Reverse = 0;
  float Lean = 0;     // degrees, at worst, with full lock one way and then the other at up to 140
  float Drift = 0;    // of 20 s spent sliding, with throttle and lock held after a pull at the hand brake
  float Runaway = 0;  // gained in five seconds after the mode was changed and the throttle let go
  float Corner = 0;   // fastest round a street corner
  float Blocks = 0;   // seconds for ten blocks of the town: a street of 160 m each, and a corner
};

struct CrashFigures {
  float Wall30 = 0, Wall50 = 0, Wall100 = 0;
  float Wall100Slow = 0, Wall100Fast = 0;  // at 30 and at 144 frames a second
  float Brush = 0;                         // a wall at 5 degrees and 80 km/h
  float Kerb = 0, Ramp = 0;                // 12 cm at 50 km/h; the town's ramp at 50 to 110
};

class ProvingGround {
 public:
  ProvingGround(std::string path, bool driftMode) : m_Path(std::move(path)), m_DriftMode(driftMode) {}
  ~ProvingGround() { Clear(); }

  DrivingFigures Drive() {
    DrivingFigures figures;
    Begin();
    figures.Hundred = Reach(100);
    figures.Top = FullThrottle();
    m_Keys->Nitro = true;
    Run(10, [&] { figures.NitroTop = std::max(figures.NitroTop, Speed()); });
    Begin();
    m_Keys->Nitro = true;
    figures.NitroHundred = Reach(100);
    figures.Stop = Stop();
    for (float speed : {100.f, 120.f, 140.f})
      if (speed < figures.Top - 5) figures.Slide = std::max(figures.Slide, BrakeInBend(speed));
    for (float speed : {60.f, 100.f, 140.f})
      for (float lift : {0.5f, 1.f, 4.f})
        if (speed < figures.Top - 15) figures.Lift = std::max(figures.Lift, PullAfterLift(speed, lift));
    Begin();
    m_Keys->Down = true;
    Run(15, [&] { figures.Reverse = std::max(figures.Reverse, Speed()); });
    for (float speed : {60.f, 100.f, 140.f})
      for (bool handBrake : {false, true}) figures.Lean = std::max(figures.Lean, Swerve(speed, handBrake));
    figures.Drift = HoldDrift();
    figures.Runaway = ChangeModeAndLetGo();
    figures.Corner = Corner();
    figures.Blocks = TenBlocks(figures.Corner / 3.6f, figures.Stop);
    return figures;
  }

  CrashFigures Crash() {
    return {Wall(30, 60),   Wall(50, 60), Wall(100, 60), Wall(100, 30),
            Wall(100, 144), Brush(),      Kerb(),        std::max({Ramp(50), Ramp(80), Ramp(110)})};
  }

 private:
  static constexpr float Step = 0.02f, CornerRadius = 12;
  static float Square(float value) { return value * value; }

  void Clear() {
    if (m_Car) engine::world.Destroy(&m_Car->Object());
    engine::world.Destroy(m_Obstacle.get());
  }
  void Begin(float heading = 0) {  // with a new car
    Clear();
    m_Car = TestYard::Park(m_Path, {{}, engine::Quat::Euler(0, heading, 0)});
    m_Keys = TestYard::KeysOf(*m_Car);
    if (m_DriftMode) Car().SetPhysicsDrift();
  }
  Kiv::CarController& Car() const { return *m_Car->CarController; }
  float Speed() const { return Car().CurrentSpeed * 3.6f; }
  template <class Look> void Run(float seconds, Look look) {
    for (float time = 0; time < seconds - Step / 2; time += Step) {
      engine::world.Frame(Step);
      look();
    }
  }

  float Reach(float speed) {
    m_Keys->Up = true;
    float time = 0;
    for (; Speed() < speed && time < 60; time += Step) engine::world.Frame(Step);
    return time;
  }
  float FullThrottle() {  // until it gains no more
    float before = 0;
    while (Speed() > before + 0.5f) {
      before = Speed();
      TestYard::Wait(2);
    }
    return std::max(before, Speed());
  }
  float Stop() {
    Begin();
    Reach(100);
    m_Keys->Up = false;
    m_Keys->Down = true;
    engine::Vec3 start = m_Car->Object().Position();
    for (float time = 0; Speed() > 3 && time < 20; time += Step) engine::world.Frame(Step);
    return Distance(start, m_Car->Object().Position());
  }
  float BrakeInBend(float speed) {
    Begin();
    Reach(speed);
    m_Keys->Up = false;
    m_Keys->Down = true;
    m_Keys->Steer = 1;
    float slide = 0;
    for (float time = 0; Speed() > 25 && time < 3; time += Step) {  // slower, full lock alone makes such an angle
      engine::world.Frame(Step);
      slide = std::max(slide, std::abs(Car().VelocityAngle));
    }
    return slide;
  }
  float PullAfterLift(float speed, float seconds) {
    Begin();
    Reach(speed);
    m_Keys->Up = false;
    TestYard::Wait(seconds);
    m_Keys->Up = true;
    float time = 0, slowest = Speed(), turn = 0;
    Run(2, [&] {
      time += Step;
      if (Speed() >= slowest) return;
      slowest = Speed();
      turn = time;
    });
    return turn;
  }
  float Swerve(float speed, bool handBrake) {
    Begin();
    TestYard::Launch(*m_Car, speed);
    float lean = 0;
    for (int steer : {1, -1}) {
      m_Keys->Steer = float(steer);
      m_Keys->Space = handBrake && steer > 0;
      Run(4, [&] {
        m_Keys->Up = Speed() < speed;
        lean = std::max(lean, Angle(m_Car->Object().Up(), engine::Vec3::Up));
      });
    }
    return lean;
  }
  // Round and round it, faster and faster, until the car leaves its lane or spins.
  float Corner() {
    Begin();
    const engine::Vec3 middle = m_Car->Object().Position() + engine::Vec3::Right * CornerRadius;
    for (float wanted = 20, held = 0;; wanted += 2 * Step) {
      engine::Vec3 out = m_Car->Object().Position() - middle;
      out.y = 0;
      const float off = Length(out) - CornerRadius, ahead = 3 + Car().CurrentSpeed * 0.3f;
      out = Normalized(out);
      const engine::Vec3 aim =
          engine::Vec3{out.z, 0, -out.x} * ahead - out * (off + ahead * ahead / (2 * CornerRadius));
      m_Keys->Steer = std::clamp(SignedAngle(m_Car->Object().Forward(), aim, engine::Vec3::Up) / 12, -1.f, 1.f);
      m_Keys->Up = Speed() < wanted;
      engine::world.Frame(Step);
      if (wanted < 26) continue;  // it finds its way in
      if (std::abs(off) > 2 || std::abs(Car().VelocityAngle) > 35 || Speed() < wanted - 15) return held;
      held = std::max(held, Speed());
    }
  }
  // Out of one corner with all that it has, and on the brakes in time for the next. `stop`: metres from 100.
  float TenBlocks(float corner, float stop) {
    const float brake = Square(100 / 3.6f) / (2 * stop);
    Begin();
    Reach(corner * 3.6f);
    const engine::Vec3 start = m_Car->Object().Position();
    auto left = [&] {  // until it has to brake
      return 160 - Distance(start, m_Car->Object().Position()) -
             (Square(Speed() / 3.6f) - Square(corner)) / (2 * brake);
    };
    float time = 0;
    for (; left() > 0; time += Step) engine::world.Frame(Step);
    return 10 * (time + (Speed() / 3.6f - corner) / brake + engine::Pi / 2 * CornerRadius / corner);
  }
  float HoldDrift() {
    Begin();
    Reach(60);
    m_Keys->Steer = 1;
    m_Keys->Space = true;
    TestYard::Wait(1);
    m_Keys->Space = false;
    float held = 0;
    Run(20, [&] {
      float angle = std::abs(Car().VelocityAngle);
      if (angle > 15 && angle < 90 && Speed() > 20) held += Step;
    });
    return held;
  }
  float ChangeModeAndLetGo() {
    Begin();
    Reach(40);
    if (m_DriftMode)
      Car().ResetPhysicsDrift();
    else
      Car().SetPhysicsDrift();
    m_Keys->Up = false;
    TestYard::Wait(0.5f);
    float before = Speed();
    TestYard::Wait(5);
    return Speed() - before;
  }

  float Roll(float speed, float seconds, double framesPerSecond = 60) {
    TestYard::Launch(*m_Car, speed);
    TestYard::Wait(seconds, 1 / framesPerSecond);
    return TestYard::HealthLost(*m_Car);
  }
  float Wall(float speed, double framesPerSecond) {
    Begin();
    m_Obstacle = TestYard::Block("wall", {0, 3, Car().Bounds.Max.z + 4}, {30, 6, 4});
    return Roll(speed, 3, framesPerSecond);
  }
  float Brush() {
    Begin(5);
    m_Obstacle = TestYard::Block("wall", {Car().Bounds.Max.x + 2.8f, 3, 80}, {4, 6, 200});
    return Roll(80, 4);
  }
  // Across the road, along an outline of distances and heights.
  void Extrude(const std::vector<engine::Vec2>& outline) {
    std::vector<engine::Vec3> points;
    std::vector<uint32_t> corners;
    for (engine::Vec2 at : outline)
      for (float x : {4.f, -4.f}) points.push_back({x, at.y, at.x});
    for (uint32_t i = 0; i + 2 < points.size(); i += 2)
      corners.insert(corners.end(), {i, i + 1, i + 2, i + 2, i + 1, i + 3});
    m_Obstacle = engine::world.Create("obstacle");
    m_Obstacle->Add<engine::MeshCollider>(
        [&](engine::MeshCollider& shape) { shape.SetMesh(std::make_shared<engine::CollisionMesh>(points, corners)); });
  }
  float Kerb() {
    Begin();
    Extrude({{10, 0}, {10.02f, 0.12f}, {60, 0.12f}});
    return Roll(50, 2.5f);
  }
  float Ramp(float speed) {
    Begin();
    Extrude({{10, 0}, {10.9f, 0.03f}, {11.8f, 0.12f}, {12.7f, 0.27f}, {13.6f, 0.48f}, {14.5f, 0.745f}, {19, 2.1f}});
    return Roll(speed, 5);
  }

  std::string m_Path;
  bool m_DriftMode;
  engine::Ref<Vehicle> m_Car;
  engine::Ref<Kiv::FourKeys> m_Keys;
  engine::Ref<engine::SceneObject> m_Obstacle;
};

}  // namespace Drav::VehicleManagment
