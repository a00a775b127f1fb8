// What a driver does about something that stands in his way: he changes lanes, steers around it, takes another turn or
// drives off (traffic_manoeuvres.cpp). Outside his lane he first claims the way, and the others keep out of it.
#include <algorithm>
#include <utility>

#include "level/world/traffic.h"

namespace Drav::Gameplay::Environment {

using engine::Vec3;
using Navigation::Lane;

namespace {

constexpr float Behind = 4, FrontAxle = 1.5f;  // metres from a car's middle: what a new swerve takes over from the old

Swerve Continue(const TrafficCar& car, float shift) {
  Swerve swerve{car.Driven - Behind};
  for (float at = -Behind; at <= FrontAxle; at += Swerve::Step)
    swerve.Aside.push_back(car.Detour.At(car.Driven + at) + shift);
  return swerve;
}

float SwerveSpeed(float aside, float metres) {
  return std::max(2.5f, 0.8f * metres / std::sqrt(std::abs(aside) + 0.1f));
}

}  // namespace

float Swerve::At(float driven) const {
  float place = std::max(0.f, driven - From) / Step;
  size_t i = size_t(place);
  return i + 1 < Aside.size() ? engine::Lerp(Aside[i], Aside[i + 1], place - float(i)) : 0;
}

void Swerve::Add(float aside, float metres) {
  float from = Aside.back();
  int steps = std::max(1, int(metres / Step));
  for (int i = 1; i <= steps; ++i)
    Aside.push_back(engine::Lerp(from, aside, engine::recipes::SmoothStep(0, float(steps), float(i))));
}

// Until a driver whose way is closed turns round.
float Traffic::PatienceOf(const TrafficCar& car) const {
  const Lane& lane = LaneAt(car.Lane);
  if (m_AvoidedFor[size_t(car.Lane)] > 0) return Patience::TurnsRoundAfterOthers;
  if (lane.Signal >= 0 && ToLine(car) < 40) return Patience::TurnsRoundAtLights;
  return car.Now == Doing::Blocked ? Patience::TurnsRoundWhenBlocked : Patience::TurnsRoundInJam;
}

void Traffic::FindAnotherWay(TrafficCar& car, const Ahead& obstacle) {
  car.NextIdea = 0.4f;
  if (car.IsWishing()) car.Claim.clear();
  if (car.Now == Doing::Blocked && (TryChangeLane(car, obstacle.Gap) || TryPass(car, obstacle.Gap))) return;
  const Lane& lane = LaneAt(car.Lane);
  const bool isAtLine = lane.Road >= 0 && ToLine(car) < 3 && !std::ranges::count(car.Held, car.Next);
  const bool waitsForNothing = isAtLine && !car.IsAsking && IsGreen(lane);
  if (car.IsJammed() ? car.Stuck > PatienceOf(car) : waitsForNothing && car.Stuck > Patience::TurnsRoundForNothing) {
    if (car.IsJammed() && lane.Road >= 0) Avoid(car.Lane);
    if (TryDriveOff(car, PoseOf(car))) return;
    car.NextIdea = BetweenIdeas;
  }
  if (!waitsForNothing || !car.Detour.Aside.empty()) return;
  if (car.IsJammed() && car.Stuck > Patience::TakesOtherTurn / 2) return Avoid(car.Next);
  if (car.Stuck > Patience::TakesOtherTurn) car.Next = ChooseNext(car.Lane);
}

bool Traffic::IsClear(const Vec3& place, float margin) const {
  return std::ranges::all_of(
      Obstacles, [&](const TrafficObstacle& obstacle) { return obstacle.DistanceTo(place) > HalfWidth + margin; });
}

bool Traffic::Touches(const std::vector<Vec3>& way, const Vec3& place) {
  return std::ranges::any_of(way, [&](const Vec3& p) { return LengthSquared(p - place) < Abreast * Abreast; });
}

bool Traffic::IsClaimed(const TrafficCar& car, const std::vector<Vec3>& way) const {
  return std::ranges::any_of(m_Claiming, [&](int other) {
    auto isOnWay = [&](const Vec3& claimed) { return Touches(way, claimed); };
    const TrafficCar& claimer = Cars[size_t(other)];
    bool counts = other != IndexOf(car) && (!claimer.IsWishing() || claimer.Stuck > car.Stuck);
    return counts && std::ranges::any_of(claimer.Claim, isOnWay);
  });
}

void Traffic::Claim(TrafficCar& car, std::vector<Vec3> way) {
  car.Claim = std::move(way);
  if (!std::ranges::count(m_Claiming, IndexOf(car))) m_Claiming.push_back(IndexOf(car));
}

// A car that has waited long is let through. It gives that up now and then, or it would hold up the cars that it waits
// for.
bool Traffic::Wish(TrafficCar& car, std::vector<Vec3> way) {
  const bool givesWay = std::fmod(car.Stuck, Patience::GivesWay) < Patience::Wishes;
  if (!car.Claim.empty() || givesWay || IsClaimed(car, way)) return false;
  Claim(car, std::move(way));
  return true;
}

// Nobody is there, has claimed it, or is about to drive there.
bool Traffic::MayClaim(const TrafficCar& car, const std::vector<Vec3>& way) const {
  if (IsClaimed(car, way)) return false;
  Vec3 here = PlaceAhead(car, 0);
  for (const TrafficCar& other : Cars) {
    if (!other.IsOnRoad() || &other == &car || (other.Lane == car.Lane && other.Way < car.Way)) continue;
    if (Distance(PlaceAhead(other, 0), here) > 120) continue;
    float reach = other.Length / 2 + (other.Stuck > 1 ? 0 : Stopping(other) + 3);
    for (float distance = -other.Length / 2; distance < reach + 0.5f; distance += 1)
      if (Touches(way, PlaceAhead(other, distance))) return false;
  }
  return true;
}

bool Traffic::TryChangeLane(TrafficCar& car, float gap) {
  const Lane& lane = LaneAt(car.Lane);
  float metres = std::min({gap + 0.5f, 22.f, ToLine(car) - 2});
  if (lane.Road < 0 || metres < 4 || ToLine(car) < std::max(gap, Stopping(car) + 2) || !car.Detour.Aside.empty())
    return false;
  for (int beside : {lane.Left, lane.Right}) {
    if (beside < 0) continue;
    const Lane& other = LaneAt(beside);
    float way = other.Closest(lane.At(car.Way));
    Vec3 along = other.Direction(way);
    float shift = Dot(lane.At(car.Way) - other.At(way), Vec3{along.z, 0, -along.x});
    TrafficCar there = car;
    there.Lane = beside;
    there.Next = other.Next[0];
    there.Way = way;
    there.Detour = Continue(car, shift);
    there.Detour.Add(0, metres);
    there.Detour.Speed = SwerveSpeed(shift, metres);
    std::vector<Vec3> claim;
    for (float distance = 0; distance < there.Detour.End() - car.Driven; distance += 1)
      claim.push_back(PlaceAhead(there, distance));
    bool isFree = IsClear(PlaceAhead(there, gap + car.Length), 0.4f) &&
                  std::ranges::all_of(claim, [&](const Vec3& place) { return IsClear(place, 0.3f); });
    if (!isFree) continue;
    if (!MayClaim(car, claim)) {
      Wish(car, std::move(claim));
      continue;
    }
    Release(car, car.Next);
    MoveTo(car, beside, way);
    car.Detour = std::move(there.Detour);
    Claim(car, std::move(claim));
    return true;
  }
  return false;
}

// Out to `aside` before the obstacle, along it, and back behind it. None where that leaves the road or hits something.
std::optional<Swerve> Traffic::PlanSwerve(const TrafficCar& car, float gap, float aside) const {
  constexpr float margin = 0.4f, longest = 30;
  Swerve swerve = Continue(car, 0);
  float change = std::abs(aside - swerve.Aside.back()), room = gap + car.Length / 2 - FrontAxle;
  float out = std::min(room, 5 + change * 3.5f), back = 2.5f + std::abs(aside) * 1.5f;
  if (out < change * 1.3f) return {};
  if (room > out + 1) swerve.Add(swerve.Aside.back(), room - out);
  swerve.Add(aside, out);
  swerve.Speed = std::min(SwerveSpeed(change, out), 4 + SwerveSpeed(aside, back));
  for (float beside = 1; beside < longest; beside += 1) {
    swerve.Add(aside, 1);
    Swerve whole = swerve;
    whole.Add(0, back);
    float end = whole.End() - car.Driven;
    bool isFree = true;
    for (float distance = FrontAxle; isFree && distance < end + car.Length; distance += Swerve::Step) {
      const Lane& lane = *SpotAhead(car, distance).Lane;
      float here = whole.At(car.Driven + distance);
      float kept = distance < car.Length / 2 + 0.5f ? 0.1f : margin;
      isFree = here >= -lane.RoomLeft && here <= lane.RoomRight && IsClear(PlaceAhead(car, distance, whole), kept);
      if (!isFree && car.Driven + distance < swerve.End()) return {};  // staying out longer doesn't help
    }
    if (isFree) return whole;
  }
  return {};
}

bool Traffic::TryPass(TrafficCar& car, float gap) {
  for (float aside :
       {-0.4f, 0.4f, -0.8f, 0.8f, -1.3f, 1.3f, -1.8f, 1.8f, -2.3f, 2.3f, -2.9f, 2.9f, -3.5f, 3.5f, -4.2f}) {
    std::optional<Swerve> swerve = PlanSwerve(car, gap, aside);
    if (!swerve || car.Speed > swerve->Speed + 2) continue;
    float end = swerve->End() - car.Driven;
    // A car that would have to wait at the line in the middle of it takes its turn now, or stays where it is.
    swerve->TakesTurn = LaneAt(car.Lane).Road >= 0 && end > ToLine(car);
    if (swerve->TakesTurn && !std::ranges::count(car.Held, car.Next) &&
        !(IsGreen(LaneAt(car.Lane)) && HasRoomBehind(car) && IsTurnFree(car)))
      continue;
    std::vector<Vec3> claim;
    for (float distance = 0; distance < end; distance += 1) claim.push_back(PlaceAhead(car, distance, *swerve));
    if (!MayClaim(car, claim)) {
      Wish(car, std::move(claim));
      continue;
    }
    if (swerve->TakesTurn) Hold(car, car.Next);
    car.Detour = std::move(*swerve);
    Claim(car, std::move(claim));
    return true;
  }
  return false;
}

bool Traffic::MayBackUp(const TrafficCar& car) const {
  Vec3 behind = PlaceAhead(car, -car.Length / 2);
  if (car.Way < -2 || !IsClear(behind, 0) || IsClaimed(car, {behind})) return false;
  return std::ranges::none_of(Cars, [&](const TrafficCar& other) {
    return other.IsOnRoad() && &other != &car && Distance(PlaceAhead(other, other.Length / 2), behind) < 1.5f;
  });
}

}  // namespace Drav::Gameplay::Environment
