#pragma once
// The skin of a car before anything is cut: an outline that rises in rows and is closed by a vaulted lid. Rows from 0
// to 1 are the wall, 1 to 1.3 the rounded rim, up to 2 the lid.
#include "recipes/recipe.h"

namespace engine::recipes {

class Shell {
 public:
  static constexpr float Rim = 1.3f, Middle = 2;

  Shell(const Recipe& recipe, int columns, const Shell* under);

  Vec3 At(Vec2 outline, float row) const;
  Vec3 Wall(Vec2 outline, float height, float inset = 0, float lift = 0) const;
  // Rows of the grid, moved onto the crisp lines of the section.
  std::vector<float> Rows(std::vector<float> wall, std::vector<float> lid) const;
  bool IsCrisp(float row) const;

  std::vector<Vec2> Plan;  // x and z, from the nose to the tail
  Profile Bottom, Top, Edge, Crown, Side, Nose, Tail, Lid;
  float HalfWidth = 0, Front = 0, Rear = 0;

 private:
  const Shell* m_Under;  // whose top this one stands on
};

}  // namespace engine::recipes
