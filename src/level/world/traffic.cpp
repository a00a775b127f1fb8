#include "level/world/traffic.h"

#include <algorithm>

namespace Drav::Gameplay::Environment {

using engine::Vec3;
using Navigation::Lane;

namespace {

constexpr float Push = 2.2f, Brake = 2.6f;  // metres a second squared that drivers like
constexpr float Patience = 5;               // seconds until a driver insists on his turn

// How a driver changes his speed: toward the one he wants, and away from what is ahead.
float Acceleration(float speed, float wanted, float gap, float aheadSpeed) {
  float ratio = speed / std::max(0.5f, wanted);
  float free = ratio <= 1 ? Push * (1 - ratio * ratio * ratio * ratio) : std::max(-Brake, (wanted - speed) * 1.5f);
  float distance = 1.8f + std::max(0.f, speed * 1.1f + speed * (speed - aheadSpeed) / (2 * std::sqrt(Push * Brake)));
  float closeness = distance / std::max(0.2f, gap);
  return std::clamp(free - Push * closeness * closeness, -9.f, Push);
}

float Across(const Vec3& a, const Vec3& b) { return std::hypot(a.x - b.x, a.z - b.z); }

}  // namespace

Traffic::Traffic(const Navigation::RoadNetwork& roads)
    : m_Roads(roads), m_OnLane(roads.Lanes().size()), m_Holding(roads.Lanes().size()) {}

bool Traffic::Place(size_t index, int number, float way, float room) {
  const Lane& lane = m_Roads.Lanes()[size_t(number)];
  if (lane.Road < 0 || lane.Next.empty()) return false;
  for (int other : m_OnLane[size_t(number)])
    if (other != int(index) && std::abs(Cars[size_t(other)].Way - way) < room) return false;
  Vec3 place = lane.At(way);
  for (const TrafficObstacle& obstacle : Obstacles)
    if (Distance(obstacle.At, place) < 18) return false;
  Remove(index);
  TrafficCar& car = Cars[index];
  car.Lane = number;
  car.Next = ChooseNext(number);
  car.Way = way;
  car.Speed = lane.SpeedAt(way) * 0.7f;
  car.Aside = car.Waited = car.Stuck = car.Acceleration = 0;
  car.Parked = false;
  m_OnLane[size_t(number)].push_back(int(index));
  return true;
}

void Traffic::Remove(size_t index) {
  TrafficCar& car = Cars[index];
  for (int turn : std::vector(car.Held)) Release(car, turn);
  if (car.Lane >= 0) std::erase(m_OnLane[size_t(car.Lane)], int(index));
  car.Lane = car.Next = -1;
  car.Parked = true;
}

void Traffic::Release(TrafficCar& car, int turn) {
  std::erase(m_Holding[size_t(turn)], int(&car - Cars.data()));
  std::erase(car.Held, turn);
}

int Traffic::ChooseNext(int lane) {
  const std::vector<int>& next = m_Roads.Lanes()[size_t(lane)].Next;
  return next.empty() ? -1 : next[size_t(m_Random.Range(0, int(next.size())))];
}

void Traffic::Step(float seconds) {
  for (size_t i = 0; i < Cars.size(); ++i)
    if (!Cars[i].Parked) Drive(i, seconds);
}

Vec3 Traffic::PlaceAhead(const TrafficCar& car, float distance) const {
  const std::vector<Lane>& lanes = m_Roads.Lanes();
  const Lane* lane = &lanes[size_t(car.Lane)];
  float way = car.Way + distance;
  for (int next = car.Next; way > lane->Length() && next >= 0;) {
    way -= lane->Length();
    lane = &lanes[size_t(next)];
    next = lane->Road < 0 && !lane->Next.empty() ? lane->Next[0] : -1;
  }
  Vec3 place = lane->At(way);
  if (car.Aside == 0) return place;
  Vec3 along = lane->Direction(way);
  float aside = car.Aside * engine::Clamp01(1 - distance / 20);
  return place + Vec3{along.z, 0, -along.x} * aside;
}

engine::Pose Traffic::PoseOf(const TrafficCar& car, float wheelBase) const {
  Vec3 front = PlaceAhead(car, wheelBase / 2), rear = PlaceAhead(car, -wheelBase / 2);
  return {(front + rear) * 0.5f, engine::Quat::Look(front - rear)};
}

float Traffic::Bend(const TrafficCar& car) const {
  const Lane& lane = m_Roads.Lanes()[size_t(car.Lane)];
  if (lane.Road < 0) return lane.Bend;
  return car.Next >= 0 && lane.Length() - car.Way < 35 ? m_Roads.Lanes()[size_t(car.Next)].Bend : 0;
}

void Traffic::LookForCars(const TrafficCar& car, size_t index, Ahead& ahead) const {
  const std::vector<Lane>& lanes = m_Roads.Lanes();
  int number = car.Lane, next = car.Next;
  for (float before = -car.Way; number >= 0 && before < 60;) {
    for (int other : m_OnLane[size_t(number)]) {
      const TrafficCar& leader = Cars[size_t(other)];
      float gap = before + leader.Way;
      if (other == int(index) || gap < 0 || (gap == 0 && other > int(index))) continue;
      ahead.Take(gap - (leader.Length + car.Length) / 2, leader.Speed);
    }
    if (lanes[size_t(number)].Road < 0)  // whoever turns off from the same lane is in the way at first
      for (int beside : lanes[size_t(lanes[size_t(number)].From)].Next)
        for (int other : m_OnLane[size_t(beside)]) {
          const TrafficCar& leader = Cars[size_t(other)];
          float gap = before + leader.Way;
          if (beside != number && gap > 0 && leader.Way - leader.Length / 2 < 5)
            ahead.Take(gap - (leader.Length + car.Length) / 2, leader.Speed);
        }
    before += lanes[size_t(number)].Length();
    number = next;
    next = number >= 0 && lanes[size_t(number)].Road < 0 ? lanes[size_t(number)].Next[0] : -1;
  }
}

// Follows the car's own way with the eyes, and stops at the first thing that stands or soon will stand in it.
bool Traffic::LookForObstacles(const TrafficCar& car, Ahead& ahead) const {
  float reach = std::min(45.f, car.Speed * car.Speed / (2 * Brake) + 12);
  Vec3 here = PlaceAhead(car, 0);
  bool found = false;
  for (const TrafficObstacle& obstacle : Obstacles) {
    if (Distance(obstacle.At, here) > reach + 12) continue;
    float wide = 0.95f + obstacle.HalfWidth + 0.3f;
    float speed = Length(obstacle.Velocity);
    for (float distance = car.Length / 2; distance < reach; distance += 1.6f) {
      Vec3 place = PlaceAhead(car, distance);
      if (std::abs(place.y - obstacle.At.y) > 3) continue;
      bool blocked = false;
      for (float part : {-0.8f, 0.f, 0.8f})
        blocked |= Across(place, obstacle.At + obstacle.Forward * (part * obstacle.HalfLength)) < wide;
      for (float soon : {0.35f, 0.7f})
        blocked |= speed > 2 && Across(place, obstacle.At + obstacle.Velocity * soon) < wide;
      if (!blocked) continue;
      Vec3 along = Normalized(PlaceAhead(car, distance + 1) - place);
      float gap = distance - car.Length / 2 - 0.8f;
      if (gap < ahead.Gap) found = !obstacle.IsBarrier;
      ahead.Take(gap, std::max(0.f, Dot(obstacle.Velocity, along)));
      break;
    }
  }
  return found;
}

// A car that stops behind the junction must not stand in it.
bool Traffic::HasRoomBehind(const TrafficCar& car) const {
  const std::vector<Lane>& lanes = m_Roads.Lanes();
  int beyond = lanes[size_t(car.Next)].Next[0];
  float room = lanes[size_t(beyond)].Length();
  for (int other : m_OnLane[size_t(beyond)]) {
    const TrafficCar& last = Cars[size_t(other)];
    if (last.Way - last.Length / 2 < car.Length + 3 && last.Speed < 3) return false;
    room -= last.Length + 2;
  }
  if (lanes[size_t(beyond)].Length() > 60) return true;
  for (int turn : m_Roads.Junctions()[size_t(lanes[size_t(car.Next)].Junction)].Turns)  // others are on their way there
    if (lanes[size_t(turn)].Next == lanes[size_t(car.Next)].Next)
      for (int other : m_Holding[size_t(turn)])
        if (Cars[size_t(other)].Lane != beyond) room -= Cars[size_t(other)].Length + 2;
  // A roundabout stays in motion as long as nobody fills its last gap from outside.
  auto isRing = [&](int lane) { return m_Roads.Roads()[size_t(lanes[size_t(lane)].Road)].OneWay; };
  return room == lanes[size_t(beyond)].Length() || room > car.Length + (isRing(beyond) && !isRing(car.Lane) ? 6 : 0);
}

bool Traffic::MayCross(size_t index, float toLine) {
  TrafficCar& car = Cars[index];
  const std::vector<Lane>& lanes = m_Roads.Lanes();
  const Lane &lane = lanes[size_t(car.Lane)], &turn = lanes[size_t(car.Next)];
  float stopping = car.Speed * car.Speed / (2 * Brake);
  if (toLine > stopping + 9) return true;  // time enough
  bool green = lane.Signal < 0 || !Lights || Lights(lane.Signal) == Light::Green;
  bool held = std::find(car.Held.begin(), car.Held.end(), car.Next) != car.Held.end();
  if (held) {
    if (green || toLine < -1.5f || (car.Speed > 3 && toLine < car.Speed * car.Speed / 9)) return true;
    Release(car, car.Next);
    return false;
  }
  if (!green || !HasRoomBehind(car)) return false;
  for (int other : m_OnLane[size_t(car.Lane)])
    if (Cars[size_t(other)].Way > car.Way && Cars[size_t(other)].Held.empty()) return false;  // one by one
  for (int other : turn.Crossing)
    if (!m_Holding[size_t(other)].empty()) return false;
  // Somebody who has waited long at the line of another road goes first.
  for (int other : turn.Crossing)
    for (int rival : m_OnLane[size_t(other)])
      if (!Cars[size_t(rival)].Parked) return false;
  if (car.Stuck < Patience)
    for (const TrafficCar& rival : Cars)
      if (!rival.Parked && rival.Stuck > Patience && rival.Next >= 0 &&
          lanes[size_t(rival.Next)].Junction == turn.Junction && lanes[size_t(rival.Lane)].Length() - rival.Way < 6 &&
          (lanes[size_t(rival.Lane)].Signal < 0 || !Lights ||
           Lights(lanes[size_t(rival.Lane)].Signal) == Light::Green) &&
          std::find(turn.Crossing.begin(), turn.Crossing.end(), rival.Next) != turn.Crossing.end())
        return false;
  car.Held.push_back(car.Next);
  m_Holding[size_t(car.Next)].push_back(int(index));
  return true;
}

// Passes what stands in the way on the lane beside.
bool Traffic::TryChangeLane(size_t index) {
  TrafficCar& car = Cars[index];
  const std::vector<Lane>& lanes = m_Roads.Lanes();
  const Lane& lane = lanes[size_t(car.Lane)];
  if (lane.Road < 0 || lane.Length() - car.Way < 18 || std::abs(car.Aside) > 0.5f) return false;
  for (int beside : {lane.Left, lane.Right}) {
    if (beside < 0 || lanes[size_t(beside)].Next.empty()) continue;
    const Lane& other = lanes[size_t(beside)];
    float way = other.Closest(lane.At(car.Way));
    bool free = true;
    for (int neighbour : m_OnLane[size_t(beside)]) {
      const TrafficCar& there = Cars[size_t(neighbour)];
      float gap = there.Way - way;
      free &= gap > 9 || gap < -9 - there.Speed * 1.5f;
    }
    for (const TrafficObstacle& obstacle : Obstacles)
      for (float distance : {0.f, 5.f, 10.f}) free &= Across(other.At(way + distance), obstacle.At) > 2.8f;
    if (!free) continue;
    Vec3 along = other.Direction(way), shift = lane.At(car.Way) - other.At(way);
    if (!car.Held.empty()) Release(car, car.Held[0]);
    std::erase(m_OnLane[size_t(car.Lane)], int(index));
    m_OnLane[size_t(beside)].push_back(int(index));
    car.Lane = beside;
    car.Way = way;
    car.Next = ChooseNext(beside);
    car.Aside = Dot(shift, Vec3{along.z, 0, -along.x});
    return true;
  }
  return false;
}

void Traffic::Drive(size_t index, float seconds) {
  TrafficCar& car = Cars[index];
  const std::vector<Lane>& lanes = m_Roads.Lanes();
  const Lane& lane = lanes[size_t(car.Lane)];
  float toEnd = lane.Length() - car.Way;
  float wanted = lane.SpeedAt(car.Way);
  if (car.Next >= 0) {
    float then = lanes[size_t(car.Next)].Speed[0];
    wanted = std::min(wanted, std::sqrt(then * then + 2 * 2 * std::max(0.f, toEnd)));
  }
  wanted *= car.Haste;

  Ahead ahead;
  LookForCars(car, index, ahead);
  Ahead inTheWay;
  bool blocked = LookForObstacles(car, inTheWay) && inTheWay.Gap < ahead.Gap;  // by somebody
  ahead.Take(inTheWay.Gap, inTheWay.Speed);
  float toLine = toEnd - car.Length / 2;
  if (lane.Road >= 0 && (car.Next < 0 || !MayCross(index, toLine))) ahead.Take(toLine + 1.2f, 0);
  // Junctions can be so close that the next light has to be minded before the first one is behind.
  int turn = lane.Road < 0 ? car.Lane : car.Next;
  const Lane& beyond = lanes[size_t(turn >= 0 ? lanes[size_t(turn)].Next[0] : car.Lane)];
  if (turn >= 0 && beyond.Length() < 50 && beyond.Signal >= 0 && Lights && Lights(beyond.Signal) != Light::Green)
    ahead.Take(toLine + (turn == car.Lane ? 0 : lanes[size_t(turn)].Length()) + beyond.Length() + 1.2f, 0);

  car.Acceleration = Acceleration(car.Speed, wanted, ahead.Gap, ahead.Speed);
  car.Speed = std::max(0.f, car.Speed + car.Acceleration * seconds);
  car.Way += car.Speed * seconds;
  bool rests = car.Speed < 0.3f;
  car.Stuck = rests ? car.Stuck + seconds : 0;
  car.Waited = rests && blocked ? car.Waited + seconds : 0;
  float back = (0.1f + car.Speed * 0.16f) * seconds;
  car.Aside = std::abs(car.Aside) < back ? 0 : car.Aside - std::copysign(back, car.Aside);
  if (blocked && ahead.Speed < 1.5f && ahead.Gap > 5 && ahead.Gap < 30) TryChangeLane(index);
  Advance(index);
}

void Traffic::Advance(size_t index) {
  TrafficCar& car = Cars[index];
  const std::vector<Lane>& lanes = m_Roads.Lanes();
  while (car.Next >= 0 && car.Way > lanes[size_t(car.Lane)].Length()) {
    car.Way -= lanes[size_t(car.Lane)].Length();
    std::erase(m_OnLane[size_t(car.Lane)], int(index));
    car.Lane = car.Next;
    car.Next = ChooseNext(car.Lane);
    m_OnLane[size_t(car.Lane)].push_back(int(index));
  }
  if (lanes[size_t(car.Lane)].Road >= 0 && car.Way > car.Length / 2 + 0.5f)
    for (int turn : std::vector(car.Held))
      if (turn != car.Next) Release(car, turn);
}

}  // namespace Drav::Gameplay::Environment
