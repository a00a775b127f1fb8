#include <doctest/doctest.h>

#include "level/world/traffic.h"
#include "recipes/layout.h"

namespace {

using namespace Drav::Gameplay;
using namespace Drav::Gameplay::Environment;
using engine::Vec2;
using engine::Vec3;

struct Streets {
  engine::recipes::TownPlan Plan{engine::recipes::Recipe::Load("towns/port-merrow")};
  engine::recipes::Ground Ground{Plan};
  Navigation::RoadNetwork Roads{Plan, [this](const Vec2& p) { return Ground.Height(p); }};
  double Time = 0;
  Streets() {
    auto layout = engine::recipes::TownLayout::Read(engine::recipes::Recipe::Load("towns/port-merrow.layout"));
    for (const engine::recipes::Standing& thing : layout.Things)
      if (thing.Kind == "traffic light") Roads.AddSignal(thing.At, thing.Yaw);
  }
  Traffic::Light Light(int group) const {
    if (std::fmod(Time, 10) < 1.5) return Traffic::Light::Yellow;
    return (std::fmod(Time, 20) < 10) == (group == 0) ? Traffic::Light::Green : Traffic::Light::Red;
  }
  void Play(Traffic& traffic, double seconds) {
    for (double end = Time + seconds; Time < end; Time += 1 / 30.0) traffic.Step(1 / 30.f);
  }
  int LaneNear(const Vec3& place) const {  // along a road
    int best = -1;
    float closest = 1e9f;
    for (size_t i = 0; i < Roads.Lanes().size(); ++i) {
      const Navigation::Lane& lane = Roads.Lanes()[i];
      float distance = Distance(lane.At(lane.Closest(place)), place);
      if (lane.Road >= 0 && distance < closest) closest = distance, best = int(i);
    }
    return best;
  }
};

}  // namespace

TEST_CASE("traffic flows: cars don't touch each other, mind the lights, and nobody waits for ever") {
  Streets streets;
  Traffic traffic(streets.Roads);
  traffic.Lights = [&](int group) { return streets.Light(group); };
  traffic.Cars.resize(90);
  engine::Random random(3);
  for (size_t i = 0; i < traffic.Cars.size(); ++i) {
    traffic.Cars[i].Parked = true;
    for (int attempt = 0; attempt < 300 && traffic.Cars[i].Parked; ++attempt) {
      int lane = random.Range(0, int(streets.Roads.Lanes().size()));
      traffic.Place(i, lane, random.Value() * streets.Roads.Lanes()[size_t(lane)].Length());
    }
    REQUIRE(!traffic.Cars[i].Parked);
  }
  int touches = 0, ranRed = 0;
  float longest = 0;
  double driven = 0;
  for (int second = 0; second < 900; ++second) {
    std::vector<int> before;
    for (const TrafficCar& car : traffic.Cars) {
      const Navigation::Lane& lane = streets.Roads.Lanes()[size_t(car.Lane)];
      bool behindLine = car.Way + car.Length / 2 < lane.Length();
      before.push_back(behindLine && lane.Signal >= 0 ? car.Lane : -1);
    }
    bool red = std::fmod(streets.Time, 10) > 4 && std::fmod(streets.Time, 10) < 8;
    streets.Play(traffic, 1);
    std::vector<Vec3> places;
    for (size_t i = 0; i < traffic.Cars.size(); ++i) {
      const TrafficCar& car = traffic.Cars[i];
      places.push_back(traffic.PoseOf(car).Position);
      longest = std::max(longest, car.Stuck);
      driven += car.Speed;
      if (red && before[i] >= 0 && car.Lane != before[i])
        ranRed += streets.Light(streets.Roads.Lanes()[size_t(before[i])].Signal) == Traffic::Light::Red;
    }
    for (size_t i = 0; i < places.size(); ++i)
      for (size_t k = i + 1; k < places.size(); ++k) touches += Distance(places[i], places[k]) < 1.7f;
  }
  CHECK(touches <= 2);
  CHECK(ranRed == 0);
  CHECK(longest < 100);
  CHECK(driven / 900 / 90 > 6);  // metres a second
}

TEST_CASE("a driver stops for who stands in his way, passes where there is another lane, and drives on") {
  Streets streets;
  Traffic traffic(streets.Roads);
  traffic.Cars.resize(1);
  // A street with one lane in each direction.
  int lane = streets.LaneNear({353, 0, 250});
  REQUIRE(traffic.Place(0, lane, 5));
  const Navigation::Lane& road = streets.Roads.Lanes()[size_t(lane)];
  traffic.Obstacles = {{road.At(50), road.Direction(50), {}}};
  streets.Play(traffic, 15);
  CHECK(traffic.Cars[0].Lane == lane);
  CHECK(traffic.Cars[0].Speed < 0.1f);
  CHECK(traffic.Cars[0].Way + traffic.Cars[0].Length / 2 < 48);
  CHECK(traffic.Cars[0].Waited > 3);
  traffic.Obstacles.clear();
  streets.Play(traffic, 4);
  CHECK(traffic.Cars[0].Speed > 4);
  // The avenue has three.
  lane = streets.LaneNear({480, 0, 586});
  REQUIRE(traffic.Place(0, lane, 10));
  traffic.Obstacles = {{streets.Roads.Lanes()[size_t(lane)].At(60), {1, 0, 0}, {}}};
  streets.Play(traffic, 14);
  CHECK((traffic.Cars[0].Lane != lane || traffic.Cars[0].Way > 64));
  CHECK(traffic.Cars[0].Speed > 4);
}

TEST_CASE("nobody drives into a car that stands in the street, however it stands") {
  Streets streets;
  Traffic traffic(streets.Roads);
  traffic.Lights = [&](int group) { return streets.Light(group); };
  traffic.Cars.resize(60);
  engine::Random random(9);
  const auto& lanes = streets.Roads.Lanes();
  for (int i = 0; i < 14; ++i) {
    const Navigation::Lane& lane = lanes[size_t(random.Range(0, int(lanes.size())))];
    float way = lane.Length() * random.Range(0.2f, 0.8f), yaw = random.Value() * 360;
    Vec3 aside{random.Range(-1.6f, 1.6f), 0, random.Range(-1.6f, 1.6f)};
    traffic.Obstacles.push_back({lane.At(way) + aside, engine::Quat::Euler(0, yaw, 0) * Vec3::Forward, {}});
  }
  for (size_t i = 0; i < traffic.Cars.size(); ++i) {
    traffic.Cars[i].Parked = true;
    for (int attempt = 0; attempt < 300 && traffic.Cars[i].Parked; ++attempt) {
      int lane = random.Range(0, int(lanes.size()));
      traffic.Place(i, lane, random.Value() * lanes[size_t(lane)].Length());
    }
  }
  int hits = 0;
  for (int step = 0; step < 3000; ++step) {
    streets.Play(traffic, 0.1);
    for (const TrafficCar& car : traffic.Cars) {
      if (car.Parked || car.Speed < 0.5f) continue;
      engine::Pose pose = traffic.PoseOf(car);
      for (const TrafficObstacle& obstacle : traffic.Obstacles)
        for (int a = -2; a <= 2; ++a)
          for (int b = -2; b <= 2; ++b) {
            Vec3 mine = pose.Position + pose.Rotation * Vec3{0, 0, float(a) * 0.6f};
            Vec3 other = obstacle.At + obstacle.Forward * (float(b) * 0.6f);
            hits += Distance(mine, other) < 1.75f;
          }
    }
  }
  CHECK(hits == 0);
}
