#pragma once
// For tests: drives the player's car with pedals and wheel along the line that the radar shows, and around what
// stands in the way.
#include <queue>
#include <unordered_map>

#include "level/map/routes.h"
#include "level/ui/testing.h"
#include "level/world/traffic_manager.h"
#include "recipes/town.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::Testing {

// For a car that is put on a street, where another may just come along.
inline void StopTraffic() {
  auto& traffic = *engine::world.FindFirst<Gameplay::Environment::TrafficManager>();
  traffic.SetEnabled(false);
  for (engine::SceneObject* other : traffic.Object().Children())
    if (other->Name == "traffic car") other->SetActive(false);
}

class Driver : public engine::Component, public Kiv::ICarControl {
  CLASS(Driver, engine::Component)
 public:
  using Vec3 = engine::Vec3;
  using Line = std::vector<Vec3>;
  using Done = std::function<bool()>;
  float Gas = 0, Brake = 0, Wheel = 0;
  bool Hand = false, Nitro = false;
  float Metres = 0, Strayed = 0;  // driven in all; the furthest from a route that it had to go

  static Driver& TakeOver(Kiv::CarController& car) {
    Driver& driver = engine::world.Create("driver").Add<Driver>();
    driver.m_Car = car;
    car.CarControl = &driver;
    return driver;
  }
  float Acceleration() const override { return Gas; }
  float BrakeReverse() const override { return Brake; }
  float Horizontal() const override { return Wheel; }
  bool HandBrake() const override { return Hand; }
  void SetHandBrake(bool) override {}
  bool Boost() const override { return Nitro; }

  Vec3 Place() const { return m_Car->Object().Position(); }
  float Speed() const { return Dot(m_Car->RB->Velocity(), m_Car->Object().Forward()); }
  void Frame() {
    engine::world.Frame(0.02);
    Metres += m_Car->CurrentSpeed * 0.02f;
  }
  void Stop() {
    for (int frame = 0; frame < 500 && m_Car->CurrentSpeed > 0.5f; ++frame) {
      Set(0, Speed() > 1.5f, 0, Speed() <= 1.5f);
      Frame();
    }
    Set(0, 0, 0, true);
  }

  // Along the route of this name until `done`, or to its end. False when the car doesn't get there.
  bool FollowRoute(const std::string& name, const Done& done) {
    auto& routes = *EntryPoint::Get<Gameplay::Minimap::Navigation::MinimapNavigationControler>();
    for (int attempt = 0; attempt < 20; ++attempt) {
      for (int frame = 0; frame < 10 || (frame < 150 && !routes.HasDestination(name)); ++frame) Frame();
      if (done && done()) return true;
      auto shown = routes.RemainingPath(name);
      if (shown.empty()) return !done;
      const Vec3 start = Place();
      if (Follow(FindWay({shown.begin(), shown.end()}), 22, done)) return true;
      if (Across(start, Place()) < 6) Wriggle();
    }
    return false;
  }
  // As after a double click on the map.
  bool DriveTo(const Vec3& place, const Done& done = {}) {
    auto& routes = *EntryPoint::Get<Gameplay::Minimap::Navigation::MinimapNavigationControler>();
    routes.SetDestination("test", place);
    bool arrived = FollowRoute("test", done);
    routes.ClearDestination("test");
    return arrived;
  }

  // Straight over whatever is light and stands there.
  bool RunOver(const Vec3& place, const Done& done) {
    Line way = FindWay({Place(), place});
    for (float beyond : {0.f, 1.5f, 3.f})
      if (way.size() > 2) way.push_back(place + Normalized(Flat(place - way[way.size() / 2])) * beyond);
    return Follow(way, 9, done, false);
  }
  // Sideways round and round, to the right; the car needs its drift handling.
  bool DriftAround(const Vec3& middle, float seconds, const Done& done) {
    for (float passed = 0; passed < seconds && !done(); passed += 0.02f) {
      Vec3 velocity = Flat(m_Car->RB->Velocity());
      float speed = Length(velocity),
            slip = speed > 2 ? SignedAngle(velocity, Flat(m_Car->Object().Forward()), Vec3::Up) : 0;
      constexpr float wanted = 35, entry = 11;  // degrees; metres a second
      float wheel = speed > entry - 1 || slip > 15 ? std::clamp((wanted - slip) / 30, -1.f, 1.f)
                                                   : std::clamp(AngleTo(middle) / 40 - 0.7f, -0.5f, 0.5f);
      bool pulls = speed > entry && slip < 15;
      Set(pulls ? 0.5f : slip > 55 ? 0.2f : 1, 0, wheel, pulls);
      Frame();
    }
    return done();
  }

  // False when the car has lost the line or is stuck on it, or has come to its end without `done`.
  bool Follow(const Line& line, float highest, const Done& done, bool stopsAtEnd = true) {
    constexpr float sideways = 3.5f, braking = 4;  // metres a second squared
    if (line.size() < 2) return false;
    std::vector<float> speeds(line.size(), highest);
    if (stopsAtEnd) speeds.back() = 1.5f;
    for (size_t i = line.size() - 1; i-- > 0;) {
      Vec3 before = line[i] - line[i > 3 ? i - 4 : 0], after = line[std::min(i + 4, line.size() - 1)] - line[i];
      float bend = i ? std::abs(SignedAngle(Flat(before), Flat(after), Vec3::Up)) * engine::DegToRad : 0;
      float inBend = std::sqrt(sideways * (stopsAtEnd ? 1 : 3) * Length(after) / std::max(bend, 1e-4f));
      float inTime = std::sqrt(speeds[i + 1] * speeds[i + 1] + 2 * braking * Distance(line[i], line[i + 1]));
      speeds[i] = std::min({highest, std::max(3.f, inBend), inTime});
    }
    size_t at = 0;
    for (int slow = 0, backings = 0; backings < 8;) {
      if (done && done()) return true;
      while (at + 1 < line.size() && Across(line[at + 1], Place()) <= Across(line[at], Place())) ++at;
      if (Across(line.back(), Place()) < 1.5f || at + 1 == line.size()) return !done;
      if (Across(line[at], Place()) > 20) return false;
      size_t aim = at;
      while (aim + 1 < line.size() && Across(line[aim], Place()) < 3.5f + std::abs(Speed()) * 0.45f) ++aim;
      float angle = AngleTo(line[aim]);
      float wanted = std::abs(angle) > 35 ? 3 : speeds[std::min(at + 2, aim)];
      Set(engine::Clamp01((wanted - Speed()) * 0.5f + 0.1f),
          Speed() > wanted + 1 ? engine::Clamp01((Speed() - wanted) * 0.3f) : 0, std::clamp(angle / 18, -1.f, 1.f),
          false);
      Frame();
      slow = std::abs(Speed()) < 0.4f ? slow + 1 : 0;
      if (slow < 100 && (std::abs(angle) < 35 || Speed() > 5 || !IsSomethingAt(3.2f))) continue;
      bool isStuck = slow >= 100;
      if (isStuck) m_Snags.push_back(m_Car->Object().ToWorld({0, 0, 2.5f}));
      BackUp(line[aim]);
      if (isStuck) return false;
      slow = 0;
      ++backings;
    }
    return false;
  }

  void BackUp(const Vec3& aim) {
    Stop();
    float wheel = AngleTo(aim) > 0 ? -1 : 1;
    for (int frame = 0; frame < 150 && !IsSomethingAt(-2.8f) && (frame < 70 || std::abs(AngleTo(aim)) > 20); ++frame) {
      Set(0, Speed() > -2.5f ? 0.8f : 0.1f, wheel, false);
      Frame();
    }
    Stop();
  }
  // Out of a corner: each time another way.
  void Wriggle() {
    const int way = m_Wriggles++;
    for (int frame = 0; frame < 150; ++frame) {
      Set(1, way % 2 ? 1 : 0, float((way / 2 + 1) % 3 - 1), false);
      Frame();
    }
    Stop();
  }
  float AngleTo(const Vec3& aim) const {
    return SignedAngle(Flat(m_Car->Object().Forward()), Flat(aim - Place()), Vec3::Up);
  }
  void Set(float gas, float brake, float wheel, bool hand) {
    Gas = brake > 0 ? 0 : gas;
    Brake = brake;
    Wheel = wheel;
    Hand = hand;
  }

 private:
  static constexpr float Cell = 1.5f;
  static Vec3 Flat(const Vec3& v) { return {v.x, 0, v.z}; }
  static float Across(const Vec3& a, const Vec3& b) { return Length(Flat(a - b)); }

  bool IsTaken(const engine::Pose& pose, const Vec3& size) const {
    engine::Collider* found[12];
    size_t count = engine::physics.OverlapBox(pose, size, found, {.Ignored = m_Car->RB.get()});
    return std::any_of(found, found + count, [](auto* thing) { return !thing->Body() || thing->Body()->Mass() > 60; });
  }
  bool IsSomethingAt(float ahead) const {
    return IsTaken({m_Car->Object().ToWorld({0, 0.9f, ahead}), m_Car->Object().Rotation()}, {1.8f, 0.8f, 1});
  }

  // The shortest way over a grid that keeps close to the route and clear of things.
  Line FindWay(const Line& route) {
    struct Step {
      Vec3 At;
      float Cost = 0, Toll = 0, Off = 0;
      int From = -1;
      bool IsDone = false;
    };
    std::vector<float> rest(route.size());
    for (size_t i = route.size() - 1; i-- > 0;) rest[i] = rest[i + 1] + Across(route[i], route[i + 1]);
    auto measure = [&](const Vec3& place) {  // how far from the route, and how far along it to its end
      std::pair<float, float> best{1e9f, 0};
      for (size_t i = 0; i + 1 < route.size(); ++i) {
        Vec3 on = Gameplay::Navigation::ClosestOnLine(Flat(route[i]), Flat(route[i + 1]), Flat(place));
        best = std::min(best, {Across(on, place), Across(on, route[i + 1]) + rest[i + 1]});
      }
      return best;
    };
    auto keyOf = [](const Vec3& p) { return engine::RoundToInt(p.x / Cell) * 1000 + engine::RoundToInt(p.z / Cell); };
    Vec3 start{std::round(Place().x / Cell) * Cell, Place().y, std::round(Place().z / Cell) * Cell};
    std::unordered_map<int, Step> steps{{keyOf(start), {start}}};
    std::priority_queue<std::pair<float, int>, std::vector<std::pair<float, int>>, std::greater<>> open;
    for (open.push({0, keyOf(start)}); !open.empty();) {
      int key = open.top().second;
      open.pop();
      if (std::exchange(steps[key].IsDone, true)) continue;
      const Step here = steps[key];
      if (Across(here.At, route.back()) < 2.2f) {
        Line way;
        for (; key >= 0; key = steps[key].From) {
          way.push_back(steps[key].At);
          Strayed = std::max(Strayed, steps[key].Off);
        }
        std::ranges::reverse(way);
        for (int turn = 0; turn < 5; ++turn)
          for (size_t i = 1; i + 1 < way.size(); ++i) way[i] = (way[i - 1] + way[i] * 2 + way[i + 1]) / 4;
        return way;
      }
      for (float x : {-Cell, 0.f, Cell})
        for (float z : {-Cell, 0.f, Cell}) {
          Vec3 place = here.At + Vec3{x, 0, z};
          auto [next, isNew] = steps.try_emplace(keyOf(place));
          Step& step = next->second;
          if (step.IsDone) continue;
          auto [off, left] = measure(place);
          if (isNew) {
            engine::RayHit ground;
            bool stands = engine::physics.Raycast(place + Vec3{0, 0.6f, 0}, -Vec3::Up, 1.2f, ground,
                                                  {.Ignored = m_Car->RB.get()});
            auto isTaken = [&](float side) {
              return IsTaken({ground.Point + Vec3{0, 1.2f, 0}, {}}, {side, 1.1f, side});
            };
            step = {ground.Point, 1e9f, 1 + off * 0.04f, off};
            step.IsDone = off > 45 || !stands || isTaken(Across(place, start) < 3 ? 1.2f : 2.4f);
            if (step.IsDone) continue;
            for (float side : {4.4f, 6.5f}) step.Toll += isTaken(side) ? 2 : 0;
            for (const Vec3& snag : m_Snags) step.Toll += Across(snag, place) < 3.5f ? 10 : 0;
          }
          float cost = here.Cost + std::hypot(x, z) * step.Toll;
          if (cost >= step.Cost) continue;
          step.Cost = cost;
          step.From = key;
          open.push({cost + left * 1.1f + off, keyOf(place)});
        }
    }
    return {};
  }

  engine::Ref<Kiv::CarController> m_Car;
  int m_Wriggles = 0;
  Line m_Snags;  // where it got stuck
};

}  // namespace Drav::Testing
