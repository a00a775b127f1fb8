// How a car leaves a place from where it can't just drive on: it was hit, or the street is closed. It tries ways at
// random, some bends forward and back and then a curve into a lane, and takes the first that is free.
#include <algorithm>
#include <utility>

#include "level/world/traffic.h"

namespace Drav::Gameplay::Environment {

using engine::Pose;
using engine::Quat;
using engine::Vec3;
using Navigation::Lane;

namespace {

constexpr float Reach = 25;                  // metres; lanes that are further away aren't tried
constexpr float Radius = 3.6f, Pace = 2.8f;  // of a bend, in metres; metres a second
constexpr float HalfWidth = 0.9f;

Quat Heading(const Vec3& along) { return Quat::Look({along.x, 0, along.z}); }
int StepsFor(float metres) { return int(std::abs(metres) / Pace / Manoeuvre::Step) + 2; }

// The middles of the circles that cover a car.
std::array<Vec3, 5> Circles(const Pose& car, float length) {
  std::array<Vec3, 5> places;
  for (size_t i = 0; i < places.size(); ++i)
    places[i] = car * Vec3{0, 0, (float(i) / 4 - 0.5f) * (length - 2 * HalfWidth)};
  return places;
}
float Gap(const Pose& car, float length, const TrafficObstacle& thing) {
  float nearest = 1e9f;
  for (const Vec3& place : Circles(car, length)) nearest = std::min(nearest, thing.DistanceTo(place));
  return nearest - HalfWidth;
}

// How near the car may come to a thing. If it touched that at first, it may go on as long as the scratch gets no
// deeper.
float LeastGap(const Manoeuvre& plan, float length, const TrafficObstacle& thing) {
  return std::min(0.25f, Gap(plan.Poses[0], length, thing)) - plan.Scratch;
}
bool KeepsClear(const Manoeuvre& plan, float length, const std::vector<TrafficObstacle>& things) {
  return std::ranges::all_of(things, [&](const TrafficObstacle& thing) {
    const float least = LeastGap(plan, length, thing);
    return std::ranges::all_of(plan.Poses, [&](const Pose& pose) { return Gap(pose, length, thing) >= least; });
  });
}

}  // namespace

Pose Manoeuvre::Now(float later) const {
  const float place = std::clamp((Passed + later) / Step, 0.f, float(Poses.size() - 1));
  const size_t i = std::min(size_t(place), Poses.size() - 2);
  const float share = place - float(i);
  return {Lerp(Poses[i].Position, Poses[i + 1].Position, share),
          Slerp(Poses[i].Rotation, Poses[i + 1].Rotation, share)};
}

void Manoeuvre::AddBend(float turn, float metres) {
  const Pose start = Poses.back();
  const int steps = StepsFor(metres);
  for (int i = 1; i <= steps; ++i) {
    const float gone = metres * engine::recipes::SmoothStep(0, float(steps), float(i)), angle = turn * gone;
    Poses.push_back(start * Pose{Quat::Euler(0, angle / 2, 0) * Vec3{0, 0, gone}, Quat::Euler(0, angle, 0)});
  }
}

bool Manoeuvre::AddCurve(const Vec3& to, const Vec3& along, float way) {
  const Vec3 from = Poses.back().Position, forward = Poses.back().Rotation * Vec3::Forward;
  const float metres = Distance(from, to), handle = metres * 0.4f * way;
  const int steps = StepsFor(metres);
  for (int i = 1; i <= steps; ++i) {
    const float t = float(i * i) / float(steps * steps), u = 1 - t;
    const Vec3 place = from * (u * u * u) + (from + forward * handle) * (3 * u * u * t) +
                       (to - along * handle) * (3 * u * t * t) + to * (t * t * t);
    const Vec3 step = place - Poses.back().Position;
    const Quat heading = Heading(i == steps ? along : step * way);
    if (Angle(Poses.back().Rotation, heading) > 8 + Length(step) / Radius * engine::RadToDeg) return false;
    Poses.push_back({place, heading});
  }
  return true;
}

std::optional<Manoeuvre> Traffic::Imagine(const Pose& from, int number, int bends) {
  const Lane& lane = LaneAt(number);
  Manoeuvre plan{number};
  plan.Poses.push_back({from.Position, Heading(from.Rotation * Vec3::Forward)});
  // Whether forward or back, it turns the same way round.
  const float round = m_Random.Chance(0.5f) ? 1.f : -1.f;
  for (float way = m_Random.Chance(0.5f) ? 1.f : -1.f; bends > 0; --bends, way = -way) {
    const float turn = m_Random.Chance(0.2f) ? 0 : way * round / Radius * engine::RadToDeg;
    plan.AddBend(turn, way * m_Random.Range(1.f, 5.f));
  }
  const float way = m_Random.Chance(0.7f) ? 1.f : -1.f;  // the last curve may lead backwards as well
  plan.Way = lane.Closest(plan.Poses.back().Position) + way * m_Random.Range(2.f, 14.f);
  const bool isOnLane = plan.Way > 3 && plan.Way < lane.Length() - 3;
  if (!isOnLane || !plan.AddCurve(lane.At(plan.Way), lane.Direction(plan.Way), way)) return {};
  // The way follows the height of the street. If the car begins higher or lower than that, the difference fades away.
  const float raised = from.Position.y - lane.At(lane.Closest(from.Position)).y;
  for (size_t i = 0; i < plan.Poses.size(); ++i) {
    Pose& pose = plan.Poses[i];
    const float way = lane.Closest(pose.Position), left = 1 - float(i) / float(plan.Poses.size() - 1);
    const Vec3 street = lane.Direction(way), forward = pose.Rotation * Vec3::Forward;
    pose.Position.y = lane.At(way).y + raised * left;
    pose.Rotation = Quat::Look({forward.x, Dot(forward, street) * street.y, forward.z});
  }
  plan.Poses[0] = from;
  return plan;
}

// True if another car has come into its way since it began.
bool Traffic::IsHeldUp(const TrafficCar& car) const {
  const Pose now = car.Plan->Now(), soon = car.Plan->Now(0.6f);
  return std::ranges::any_of(Obstacles, [&](const TrafficObstacle& thing) {
    const float gap = Gap(soon, car.Length, thing);
    return gap < LeastGap(*car.Plan, car.Length, thing) - 0.05f && gap < Gap(now, car.Length, thing);
  });
}

// Returns the cars nearby that are jammed, or those that aren't. A moving car is also returned at the places that it
// passes before it can stop.
std::vector<TrafficObstacle> Traffic::CarsAround(const TrafficCar& car, const Vec3& place, bool jammed) const {
  std::vector<TrafficObstacle> around;
  for (const TrafficCar& other : Cars) {
    if (!other.IsOnRoad() || &other == &car || other.IsJammed() != jammed) continue;
    if (Distance(PlaceAhead(other, 0), place) > 2 * Reach + Stopping(other)) continue;
    const Pose pose = PoseOf(other);
    around.push_back({pose.Position, pose.Rotation * Vec3::Forward, {}, other.Length / 2});
    for (float ahead = 2; other.Speed > 0.5f && ahead < Stopping(other) + 3; ahead += 3)
      around.push_back({PlaceAhead(other, ahead), pose.Rotation * Vec3::Forward, {}, other.Length / 2});
  }
  return around;
}

bool Traffic::TryDriveOff(TrafficCar& car) {
  const Pose from = PoseOf(car);
  const bool standsOnWheels = (from.Rotation * Vec3::Up).y > 0.9f;
  if (!standsOnWheels) return false;
  constexpr int ideas = 7;   // at a time, or a frame would get long
  constexpr float open = 6;  // metres that have to be free in the lane where it ends
  std::vector<int> lanes;
  for (size_t i = 0; i < m_Roads.Lanes().size(); ++i) {
    const Lane& lane = m_Roads.Lanes()[i];
    const Vec3 nearest = lane.At(lane.Closest(from.Position));
    if (lane.Road >= 0 && Distance(nearest, from.Position) < Reach) lanes.push_back(int(i));
  }
  if (car.IsOnRoad() && car.Detour.Aside.empty()) std::erase(lanes, car.Lane);  // it waits there already
  std::vector<TrafficObstacle> things = Obstacles;
  std::erase_if(things, [&](const TrafficObstacle& thing) {
    const float distance = Distance(thing.At, from.Position);
    return distance < 0.5f || distance > 2 * Reach;  // the first is the car itself
  });
  for (const TrafficObstacle& jammed : CarsAround(car, from.Position, true)) things.push_back(jammed);
  const std::vector<TrafficObstacle> cars = CarsAround(car, from.Position, false);  // they can let it through
  auto leadsOn = [&](const Manoeuvre& plan) {
    const Lane& lane = LaneAt(plan.Lane);
    for (float ahead = 1; ahead < open; ahead += 1.5f)
      for (const TrafficObstacle& thing : things)
        if (thing.DistanceTo(lane.At(std::min(plan.Way + ahead, lane.Length()))) < HalfWidth + 0.3f) return false;
    return true;
  };
  // A car that was hit minds a scratch less and less.
  const bool wasHit = car.Now == Doing::Recovering;
  const float scratch = 0.05f + (wasHit ? std::clamp((car.Stuck - 10) * 0.03f, 0.f, 0.6f) : 0);
  for (int idea = 0; idea < ideas && !lanes.empty(); ++idea) {
    std::optional<Manoeuvre> plan;
    if (car.Now != Doing::DrivingOff) plan.swap(car.Plan);
    if (!plan || Distance(plan->Poses[0].Position, from.Position) > 0.1f)
      plan = Imagine(from, m_Random.Pick(lanes), m_Random.Range(0, 4));
    if (plan) plan->Scratch = scratch;
    if (!plan || !KeepsClear(*plan, car.Length, things) || !leadsOn(*plan)) continue;
    auto hasRoom = [&](const Pose& pose) { return !HasRoom || HasRoom(IndexOf(car), pose); };
    if (!std::ranges::all_of(plan->Poses, hasRoom)) continue;
    std::vector<Vec3> claim;
    for (const Pose& pose : plan->Poses) {
      const auto circles = Circles(pose, car.Length);
      claim.insert(claim.end(), {circles.front(), circles.back()});
    }
    if (!KeepsClear(*plan, car.Length, cars) || IsClaimed(car, claim)) {
      if (!(wasHit || car.IsJammed()) || !Wish(car, std::move(claim))) continue;
      if (m_Random.Chance(0.9f)) car.Plan = std::move(plan);  // otherwise it thinks again
      return false;
    }
    for (int held : std::vector(car.Held)) Release(car, held);
    MoveTo(car, plan->Lane, plan->Way);
    car.Now = Doing::DrivingOff;
    car.Plan = std::move(plan);
    car.Detour = {};
    car.Apart = {};
    Claim(car, std::move(claim));
    car.Speed = car.Stuck = 0;
    return true;
  }
  return false;
}

bool Traffic::TryReturn(size_t index, const Pose& from, float speed, float seconds) {
  TrafficCar& car = Cars[index];
  car.Thrown = from;
  car.Stuck = speed > 0.4f ? seconds : car.Stuck + seconds;
  car.NextIdea -= seconds;
  return FindAnotherWay(car);
}

}  // namespace Drav::Gameplay::Environment
