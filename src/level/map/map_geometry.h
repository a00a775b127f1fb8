#pragma once
// Converts between the ground of the world and rectangles of the interface. Maps look from above: height is ignored.
#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/math/vector.h"

namespace Drav::Gameplay::Minimap {

struct Vector3Ex {
  static engine::Vec3 ToXZVector(const engine::Vec2& v) { return {v.x, 0, v.y}; }
  static engine::Vec3 ToXYVector(const engine::Vec2& v) { return {v.x, v.y, 0}; }
  static engine::Vec2 FromXZ(const engine::Vec3& v) { return {v.x, v.z}; }
  static engine::Vec3 SetY(const engine::Vec3& v, float y) { return {v.x, y, v.z}; }
};

struct MapUtils {
  static float Remap(float min1, float max1, float min2, float max2, float value) {
    return (max2 - min2) * (value - min1) / (max1 - min1) + min2;
  }
  static engine::Vec2 GetRemappedRectPosition(const engine::Rect& from, const engine::Rect& to,
                                              const engine::Vec2& position) {
    return {Remap(from.x, from.x + from.width, to.x, to.x + to.width, position.x),
            Remap(from.y, from.y + from.height, to.y, to.y + to.height, position.y)};
  }
  static engine::Rect CalculateBorders(const engine::Vec3& start, const engine::Vec3& end) {
    return {std::min(start.x, end.x), std::min(start.z, end.z), std::abs(start.x - end.x), std::abs(start.z - end.z)};
  }
  // Column by column.
  static std::vector<engine::Rect> CalculateSubRects(int subdivideCount, const engine::Rect& borders) {
    std::vector<engine::Rect> tiles;
    float width = borders.width / float(subdivideCount), height = borders.height / float(subdivideCount);
    for (int i = 0; i < subdivideCount; ++i)
      for (int j = 0; j < subdivideCount; ++j)
        tiles.push_back({borders.x + width * float(i), borders.y + height * float(j), width, height});
    return tiles;
  }
};

}  // namespace Drav::Gameplay::Minimap
