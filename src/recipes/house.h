#pragma once
// Houses: walls of whole window bays, shops and doors at street level, cornices, balconies and roofs.
#include <string>

#include "engine/render/mesh.h"

namespace engine::recipes {

struct House {
  std::string Style = "town";  // old, town, tower, works
  Vec2 At;
  float Yaw = 0;                 // of the side that faces the street
  float Width = 12, Depth = 12;  // along the street, and away from it
  int Floors = 3;
  Color Wall{0.95f, 0.9f, 0.8f, 1};
  int Variant = 0;  // decides everything else

  float Height() const;               // up to the eaves
  Vec2 Front() const;                 // the way that it faces
  float Within(const Vec2& p) const;  // how far a place is inside its walls; negative outside
};

// The mesh lies around the middle of the house, with the street at +z. `low` makes a simpler one for a distance.
MeshData MakeHouse(const House& house, bool low);

}  // namespace engine::recipes
