#pragma once
// How the traffic of a town drives: each car follows its lane, keeps its distance, waits at red lights and for whoever
// crosses its way, and lets nobody into a junction that can't leave it. Knows nothing of the scene.
#include <functional>
#include <span>

#include "engine/core/random.h"
#include "engine/math/rotation.h"
#include "level/navigation/road_network.h"

namespace Drav::Gameplay::Environment {

struct TrafficCar {
  int Lane = -1, Next = -1;  // Next: the turn or lane that it takes afterwards
  float Way = 0;             // of its middle along the lane
  float Speed = 0, Acceleration = 0;
  float Length = 4.2f, Haste = 1;  // Haste: its share of the speed that others drive
  float Aside = 0;                 // metres to the right of its lane, on the way back to it
  float Waited = 0;                // seconds at rest for somebody who isn't traffic
  float Stuck = 0;                 // seconds at rest at all
  bool Parked = false;             // takes no part: out of order, or not in use
  std::vector<int> Held;           // turns that are kept free for it
};

// What the traffic waits for: players' cars, cars that crashed.
struct TrafficObstacle {
  engine::Vec3 At, Forward, Velocity;
  float HalfLength = 2.2f, HalfWidth = 0.95f;
  bool IsBarrier = false;  // nobody loses patience with it, or drives around it
};

class Traffic {
 public:
  enum class Light { Green, Yellow, Red };
  std::function<Light(int group)> Lights;  // none: nobody minds them

  explicit Traffic(const Navigation::RoadNetwork& roads);

  std::vector<TrafficCar> Cars;
  std::vector<TrafficObstacle> Obstacles;

  void Step(float seconds);
  // Puts a car onto a lane along a road. False when there is no room.
  bool Place(size_t car, int lane, float way, float room = 14);
  void Remove(size_t car);

  engine::Pose PoseOf(const TrafficCar& car, float wheelBase = 2.5f) const;
  float Bend(const TrafficCar& car) const;  // degrees of the turn that it is in or waits for; 0 far from it
  const Navigation::RoadNetwork& Roads() const { return m_Roads; }

 private:
  struct Ahead {
    float Gap = 1e9f, Speed = 0;
    void Take(float gap, float speed) {
      if (gap < Gap) Gap = gap, Speed = speed;
    }
  };
  void Drive(size_t index, float seconds);
  void Advance(size_t index);
  void LookForCars(const TrafficCar& car, size_t index, Ahead& ahead) const;
  bool LookForObstacles(const TrafficCar& car, Ahead& ahead) const;
  bool MayCross(size_t index, float toLine);
  bool HasRoomBehind(const TrafficCar& car) const;
  bool TryChangeLane(size_t index);
  void Release(TrafficCar& car, int turn);
  int ChooseNext(int lane);
  engine::Vec3 PlaceAhead(const TrafficCar& car, float distance) const;

  const Navigation::RoadNetwork& m_Roads;
  std::vector<std::vector<int>> m_OnLane;   // cars by lane
  std::vector<std::vector<int>> m_Holding;  // cars by the turn that is kept free for them
  engine::Random m_Random{7};
};

}  // namespace Drav::Gameplay::Environment
