#include "client/road_driver.h"

#include <queue>
#include <unordered_map>

#include "level/map/routes.h"

namespace Drav::Scripted {

using namespace engine;
using Gameplay::Minimap::Navigation::MinimapNavigationControler;

DESCRIBE(RoadDriver) {}

namespace {

constexpr float Cell = 1.5f;  // metres: a cell of the grid for finding a way
constexpr int SmoothingTurns = 40;
constexpr float Highest = 24;                  // metres a second
constexpr float Sideways = 6.5f, Braking = 6;  // metres a second squared
constexpr int Second = 50;                     // physics steps

Vec3 Flat(const Vec3& v) { return {v.x, 0, v.z}; }
float Across(const Vec3& a, const Vec3& b) { return Length(Flat(a - b)); }

}  // namespace

RoadDriver& RoadDriver::TakeOver(Kiv::CarController& car) {
  auto& driver = car.Object().Add<RoadDriver>();
  driver.m_Car = car;
  driver.m_Before = car.CarControl;
  car.CarControl = &driver;
  return driver;
}
void RoadDriver::OnDestroy() {
  if (m_Car && m_Car->CarControl.get() == static_cast<Kiv::ICarControl*>(this)) m_Car->CarControl = m_Before;
}
void RoadDriver::OnPhysicsStep() {
  if (m_Car) Metres += m_Car->CurrentSpeed * loop.Time.FixedStep;
}

float RoadDriver::AngleTo(const Vec3& aim) const {
  return SignedAngle(Flat(m_Car->Object().Forward()), Flat(aim - Place()), Vec3::Up);
}
void RoadDriver::Set(float gas, float brake, float wheel, bool hand) {
  Gas = brake > 0 ? 0 : gas;
  Brake = brake;
  Wheel = wheel;
  Hand = hand;
}

Task<bool> RoadDriver::FollowRoute(std::string name, Done done) {
  auto& routes = *EntryPoint::Get<MinimapNavigationControler>();
  for (int attempt = 0, still = 0; attempt < 300; ++attempt) {
    for (int step = 0; step < 3 * Second && (step < 10 || !routes.HasDestination(name)); ++step) co_await PhysicsStep();
    if (done && done()) co_return true;
    auto shown = routes.RemainingPath(name);
    if (shown.empty()) co_return !done;
    const Vec3 start = Place();
    if (co_await Follow(FindWay({shown.begin(), shown.end()}), Highest, done)) co_return true;
    if (m_Car->Object().Up().y < 0.5f) m_Car->ResetVehicle();  // puts the car back on its wheels
    still = Across(start, Place()) < 2 ? still + 1 : 0;
    if (still > 2) co_await Wriggle();
  }
  co_return false;
}
Task<bool> RoadDriver::DriveTo(Vec3 place, Done done) {
  auto& routes = *EntryPoint::Get<MinimapNavigationControler>();
  routes.SetDestination(Route, place);
  bool arrived = co_await FollowRoute(Route, done);
  routes.ClearDestination(Route);
  co_return arrived;
}

Task<bool> RoadDriver::RunOver(Vec3 place, Done done) {
  Line way = FindWay({Place(), place});
  for (float beyond : {0.f, 1.5f, 3.f})
    if (way.size() > 2) way.push_back(place + Normalized(Flat(place - way[way.size() / 2])) * beyond);
  co_return co_await Follow(way, 9, done, false);
}
Task<bool> RoadDriver::DriftAround(Vec3 middle, float seconds, Done done) {
  for (int step = 0; step < int(seconds * Second) && !done(); ++step) {
    Vec3 velocity = Flat(m_Car->RB->Velocity());
    float speed = Length(velocity),
          slip = speed > 2 ? SignedAngle(velocity, Flat(m_Car->Object().Forward()), Vec3::Up) : 0;
    constexpr float wanted = 35, entry = 11;  // degrees; metres a second
    float wheel = speed > entry - 1 || slip > 15 ? std::clamp((wanted - slip) / 30, -1.f, 1.f)
                                                 : std::clamp(AngleTo(middle) / 40 - 0.7f, -0.5f, 0.5f);
    bool pulls = speed > entry && slip < 15;
    Set(pulls ? 0.5f : slip > 55 ? 0.2f : 1, 0, wheel, pulls);
    co_await PhysicsStep();
  }
  co_return done();
}

Task<bool> RoadDriver::Follow(Line line, float highest, Done done, bool stopsAtEnd) {
  if (line.size() < 2) co_return false;
  std::vector<float> speeds(line.size(), highest);
  if (stopsAtEnd) speeds.back() = 1.5f;
  for (size_t i = line.size() - 1; i-- > 0;) {
    Vec3 before = line[i] - line[i > 9 ? i - 10 : 0], after = line[std::min(i + 10, line.size() - 1)] - line[i];
    float bend = i ? std::abs(SignedAngle(Flat(before), Flat(after), Vec3::Up)) * DegToRad : 0;
    float inBend = std::sqrt(Sideways * (stopsAtEnd ? 1 : 3) * Length(after) / std::max(bend, 1e-4f));
    float inTime = std::sqrt(speeds[i + 1] * speeds[i + 1] + 2 * Braking * Distance(line[i], line[i + 1]));
    speeds[i] = std::min({highest, std::max(3.f, inBend), inTime});
  }
  size_t at = 0;
  for (int slow = 0, waited = 0, backings = 0; backings < 8;) {
    if (done && done()) co_return true;
    while (at + 1 < line.size() && Across(line[at + 1], Place()) <= Across(line[at], Place())) ++at;
    if (Across(line.back(), Place()) < 1.5f || at + 1 == line.size()) co_return !done;
    if (Across(line[at], Place()) > 20) co_return false;
    size_t aim = at;
    while (aim + 1 < line.size() && Across(line[aim], Place()) < 3.5f + std::abs(Speed()) * 0.45f) ++aim;
    const float angle = AngleTo(line[aim]);
    const float free = std::abs(angle) > 35 ? 3 : speeds[std::min(at + 2, aim)];
    const float wanted = stopsAtEnd ? SpeedForTraffic(free) : free;
    waited = wanted < free && Speed() < 5 ? waited + 1 : 0;
    if (waited > Second / 2 && !IsSomethingAt(3.4f)) co_return false;  // the caller then looks for a way around
    Set(Clamp01((wanted - Speed()) * 0.5f + 0.1f), Speed() > wanted + 1 ? Clamp01((Speed() - wanted) * 0.3f) : 0,
        std::clamp(angle / 18, -1.f, 1.f), false);
    co_await PhysicsStep();
    slow = std::abs(Speed()) < 0.4f ? slow + 1 : 0;
    const bool isStuck = slow >= (waited ? 4 : 2) * Second;
    if (!isStuck && (std::abs(angle) < 35 || Speed() > 5 || !IsSomethingAt(3.2f))) continue;
    if (isStuck) m_Snags.push_back(m_Car->Object().ToWorld({0, 0, 2.5f}));
    co_await BackUp(line[aim]);
    if (isStuck) co_return false;
    slow = 0;
    ++backings;
  }
  co_return false;
}
// The speed at which the car can still stop behind the one ahead.
float RoadDriver::SpeedForTraffic(float wanted) const {
  constexpr float gap = 7;
  for (float ahead = 5; wanted > 2 && ahead < gap + Speed() * Speed() / 14; ahead += 2)
    if (IsTaken({m_Car->Object().ToWorld({0, 0.9f, ahead}), m_Car->Object().Rotation()}, {1, 0.6f, 1}, true))
      return std::min(wanted, std::sqrt(14 * std::max(0.f, ahead - gap)));
  return wanted;
}

Task<void> RoadDriver::Stop() {
  for (int step = 0; step < 10 * Second && m_Car->CurrentSpeed > 0.5f; ++step) {
    Set(0, Speed() > 1.5f, 0, Speed() <= 1.5f);
    co_await PhysicsStep();
  }
  Set(0, 0, 0, true);
}
Task<void> RoadDriver::BackUp(Vec3 aim) {
  co_await Stop();
  const float wheel = AngleTo(aim) > 0 ? -1 : 1;
  for (int step = 0; step < 3 * Second && !IsSomethingAt(-2.8f) && (step < 70 || std::abs(AngleTo(aim)) > 20); ++step) {
    Set(0, Speed() > -2.5f ? 0.8f : 0.1f, wheel, false);
    co_await PhysicsStep();
  }
  co_await Stop();
}
Task<void> RoadDriver::Wriggle() {
  const int way = m_Wriggles++;
  for (int step = 0; step < 3 * Second; ++step) {
    Set(1, way % 2 ? 1 : 0, float((way / 2 + 1) % 3 - 1), false);
    co_await PhysicsStep();
  }
  co_await Stop();
}

bool RoadDriver::IsTaken(const Pose& pose, const Vec3& size, bool onlyCars) const {
  Collider* found[12];
  size_t count = physics.OverlapBox(pose, size, found, {.Ignored = m_Car->RB.get()});
  return std::any_of(found, found + count,
                     [onlyCars](Collider* thing) { return thing->Body() ? thing->Body()->Mass() > 60 : !onlyCars; });
}
bool RoadDriver::IsSomethingAt(float ahead) const {
  return IsTaken({m_Car->Object().ToWorld({0, 0.9f, ahead}), m_Car->Object().Rotation()}, {1.8f, 0.8f, 1});
}

// Finds the shortest way over a grid, close to the route and around obstacles.
RoadDriver::Line RoadDriver::FindWay(const Line& route) {
  struct Step {
    Vec3 At;
    float Cost = 0, Toll = 0, Off = 0;
    int From = -1;
    bool IsDone = false;
  };
  std::vector<float> rest(route.size());
  for (size_t i = route.size() - 1; i-- > 0;) rest[i] = rest[i + 1] + Across(route[i], route[i + 1]);
  auto measure = [&](const Vec3& place) {  // the distance to the route, and from there to its end
    std::pair<float, float> best{1e9f, 0};
    for (size_t i = 0; i + 1 < route.size(); ++i) {
      Vec3 on = Gameplay::Navigation::ClosestOnLine(Flat(route[i]), Flat(route[i + 1]), Flat(place));
      best = std::min(best, {Across(on, place), Across(on, route[i + 1]) + rest[i + 1]});
    }
    return best;
  };
  auto keyOf = [](const Vec3& p) { return RoundToInt(p.x / Cell) * 1000 + RoundToInt(p.z / Cell); };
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
      for (; key >= 0; key = steps[key].From) way.push_back(steps[key].At);
      std::ranges::reverse(way);
      for (int turn = 0; turn < SmoothingTurns; ++turn)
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
          RayHit ground;
          bool stands =
              physics.Raycast(place + Vec3{0, 0.6f, 0}, -Vec3::Up, 1.2f, ground, {.Ignored = m_Car->RB.get()});
          auto isTaken = [&](float side) { return IsTaken({ground.Point + Vec3{0, 1.2f, 0}, {}}, {side, 1.1f, side}); };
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

}  // namespace Drav::Scripted
