#pragma once
// The streets of a town as a net that can be driven: junctions, the roads between them, and lanes with the turns that
// join them. Traffic follows the lanes, routes follow the roads. Vehicles keep to the right.
#include <functional>

#include "recipes/town_plan.h"

namespace Drav::Gameplay::Navigation {

struct Junction {
  engine::Vec2 At;
  std::vector<int> Roads;  // that begin or end here
  std::vector<int> Turns;  // the lanes that cross it
};

struct Road {
  int From = -1, To = -1;  // junctions
  std::vector<engine::Vec3> Line;
  std::vector<float> Inner, Outer;  // lanes lie between these distances from the line, on either side
  int Lanes = 1;                    // in each direction
  bool OneWay = false;
  bool Dead = false;  // leads nowhere else
  float Speed = 12;   // metres a second
  float Half = 4;     // of its surface, in metres
  float Length = 0;
  float CutFrom = 0, CutTo = 0;  // metres at its ends that belong to the junctions
};

struct Lane {
  std::vector<engine::Vec3> Line;
  std::vector<float> Way;     // metres from the start to each point
  std::vector<float> Speed;   // the highest safe one at each point, with the bends ahead
  std::vector<int> Next;      // lanes that continue it
  int Road = -1;              // that it runs along; -1: a turn inside a junction
  int Junction = -1;          // at its end, or that it crosses
  int Signal = -1;            // of a lane along a road: 0 or 1, the group of lights that stops it; -1: none
  int Left = -1, Right = -1;  // neighbours in the same direction
  int Opposite = -1;          // the neighbour in the other direction, where nothing parts them
  float RoomLeft = 3.5f, RoomRight = 1.3f;  // metres that a car may stray from it without leaving the carriageway
  int From = -1;                            // the lane that a turn begins at
  float Bend = 0;                           // degrees that a turn bends to the right
  struct Conflict {                         // another turn that crosses or joins this one
    int Turn;
    float Until;  // metres along that turn, after which a car on it is out of the way
  };
  std::vector<Conflict> Conflicts;

  float Length() const { return Way.back(); }
  engine::Vec3 At(float way) const;
  float SpeedAt(float way) const;
  engine::Vec3 Direction(float way) const;
  float Closest(const engine::Vec3& place) const;  // metres along it

 private:
  size_t Before(float way) const;
};

class RoadNetwork {
 public:
  using HeightOf = std::function<float(const engine::Vec2&)>;  // of the ground
  RoadNetwork(const engine::recipes::TownPlan& plan, const HeightOf& height);

  const std::vector<Junction>& Junctions() const { return m_Junctions; }
  const std::vector<Road>& Roads() const { return m_Roads; }
  const std::vector<Lane>& Lanes() const { return m_Lanes; }

  // A traffic light that stands beside a road and faces its traffic: finds the lanes that it stops, and tells its
  // group, or -1. Streets that cross each other are in different groups.
  int AddSignal(const engine::Vec2& place, float yaw);

 private:
  struct Meeting {  // of a street with a junction
    float Way;
    int Junction;
  };
  int JunctionAt(const engine::Vec2& place, float reach);
  void FindMeetings(const engine::recipes::TownPlan& plan);
  void AddRing(const engine::recipes::TownPlan& plan, const engine::recipes::Area& square, const HeightOf& height);
  void AddRoads(const engine::recipes::Street& street, std::vector<Meeting> meetings, const HeightOf& height);
  void AddRoad(Road road);
  void FindDeadEnds();
  void CutAtJunctions();
  void AddLanes();
  void AddTurns(int junction, const HeightOf& height);
  void AddTurn(int from, int to, const HeightOf& height);
  void FindCrossings(Junction& junction);

  std::vector<Junction> m_Junctions;
  std::vector<Road> m_Roads;
  std::vector<Lane> m_Lanes;
  std::vector<std::vector<Meeting>> m_Meetings;  // by street
};

}  // namespace Drav::Gameplay::Navigation
