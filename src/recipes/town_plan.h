#pragma once
// The plan of a town or test ground: streets as smooth lines, areas, water, hills, ramps and named places. Written by
// hand; everything else follows from it. Metres: x to the east, y to the north, which is z in the world.
#include <string>
#include <vector>

#include "recipes/recipe.h"

namespace engine::recipes {

struct Street {
  std::string Name, Houses, Surface;  // houses: none, old, town, tower, works; surface: asphalt, cobbles, gravel
  float Width = 8, Pavement = 2;
  int Lanes = 2;
  bool Tunnel = false, Median = false;
  std::vector<Vec2> Line;         // every 4 metres or so
  std::vector<float> Elevations;  // of the surface
  std::vector<float> Halves;      // half the width, which changes where streets of different widths flow together
  std::vector<bool> Covered;      // inside a tunnel
  float Length = 0;

  Vec2 Along(size_t i) const;  // direction at a point of the line
  bool IsWide() const { return Width >= 18; }
};

struct DriftRing {  // a painted circle to drift around
  Vec2 Middle;
  float Radius;
};

struct Area {
  std::string Name, Kind;     // square, parking, yard, promenade, park, pond
  std::vector<Vec2> Outline;  // of a promenade: begins with the side along the water
  std::vector<DriftRing> Rings;
  Rect Around() const;
};

struct ParkingBays {
  static constexpr float Width = 2.7f, Depth = 5;
  // Cars park in Middles, along two sides of the area. Inner bays, in its middle, are only painted.
  std::vector<Vec2> Middles, Inner;
  explicit ParkingBays(const Area& area);
};

std::vector<Vec2> ContainerBays(const Area& yard);

struct Place {  // ramps, stations, spawn points
  std::string Kind, Name;
  Vec2 At;
  float Yaw = 0;
};

struct Hill {
  Vec2 At, Radius{100, 100};
  float Height = 20;
  float Flat = 0.12f;  // share of the radius that the top takes
};

struct Standing {
  std::string Kind;  // a plant or a thing
  Vec2 At;
  float Yaw = 0, Size = 1;
  int Level = 0;  // things stacked on each other
};
std::vector<Standing> ReadStandings(const Recipe& list);  // [kind, x, y, heading, size, level]

struct TownPlan {
  std::string Name;
  float Size = 1000;
  std::vector<Vec2> Sea, Canal, Railway;
  float CanalWidth = 20;
  std::vector<Hill> Hills;
  std::vector<Street> Streets;
  std::vector<Area> Areas;
  std::vector<Place> Places;
  std::vector<Standing> Landmarks;  // single things that the generator doesn't place

  explicit TownPlan(const Recipe& recipe);
  float NaturalHeight(const Vec2& p) const;
  float RailDistance(const Vec2& p) const;                // to the middle of the track; large in a plan without one
  bool IsNearJunction(const Vec2& p, float reach) const;  // whether two streets come this close
  // Nothing is parked within so many metres of rails or of a junction.
  static constexpr float KeptClear = 10;
};

bool Inside(const std::vector<Vec2>& outline, const Vec2& p);
float EdgeDistance(const std::vector<Vec2>& outline, const Vec2& p);  // positive inside

}  // namespace engine::recipes
