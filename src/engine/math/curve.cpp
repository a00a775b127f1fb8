/*
 * Evaluates keyed curves, colour gradients and gradient noise. Smooth and Straight only work out
 * slopes for their points; the Curve constructor turns keys with slopes into one cubic per
 * stretch, and operator() picks the stretch and evaluates it. Keys are sorted stably, so keys at
 * the same time keep their given order and form a jump.
 */
#include "engine/math/curve.h"

#include <cstdint>

namespace engine {

Curve::Curve(std::vector<Key> keys) : m_Keys(std::move(keys)) {
  std::stable_sort(m_Keys.begin(), m_Keys.end(), [](const Key& a, const Key& b) { return a.Time < b.Time; });
  for (size_t i = 0; i + 1 < m_Keys.size(); ++i) {
    const Key &from = m_Keys[i], &to = m_Keys[i + 1];
    float length = to.Time - from.Time;
    // A stretch without length or with an infinite slope at either end stays a constant.
    Stretch stretch{from.Time, from.Value, 0, 0, 0};
    if (length > 0 && std::isfinite(from.Out) && std::isfinite(to.In)) {
      float slope = (to.Value - from.Value) / length;
      stretch.Linear = from.Out;
      // The cubic that meets both values and both slopes. From (0, 0) to (1, 1) with flat ends,
      // Square is 3 and Cube is -2, which gives 0.5 at 0.5.
      stretch.Square = (3 * slope - 2 * from.Out - to.In) / length;
      stretch.Cube = (from.Out + to.In - 2 * slope) / (length * length);
    }
    m_Stretches.push_back(stretch);
  }
}

Curve Curve::Smooth(const std::vector<Vec2>& points) {
  std::vector<Key> keys;
  for (Vec2 point : points) keys.push_back({point.x, point.y});
  std::stable_sort(keys.begin(), keys.end(), [](const Key& a, const Key& b) { return a.Time < b.Time; });
  auto slope = [&](size_t i) {
    float length = keys[i + 1].Time - keys[i].Time;
    return length > 0 ? (keys[i + 1].Value - keys[i].Value) / length : 0;
  };
  for (size_t i = 0; i < keys.size(); ++i) {
    // Stays 0 where the slopes on both sides differ in sign or one is flat, so that a peak lies on
    // its point and not beside it.
    float tangent = 0;
    if (keys.size() == 1) {
      // a constant
    } else if (i == 0) {
      tangent = slope(0);
    } else if (i == keys.size() - 1) {
      tangent = slope(i - 1);
    } else if (float before = slope(i - 1), after = slope(i); before * after > 0) {
      // The harmonic mean, weighted by the neighbours' distances, keeps rising stretches rising.
      float left = keys[i].Time - keys[i - 1].Time, right = keys[i + 1].Time - keys[i].Time;
      // With equal distances and slopes 1 and 3 this gives 6 / (3 + 1) = 1.5, nearer to the
      // gentler slope.
      tangent = 3 * (left + right) / ((2 * right + left) / before + (right + 2 * left) / after);
    }
    keys[i].In = keys[i].Out = tangent;
  }
  return Curve(std::move(keys));
}

// Equal slopes at both ends of a stretch make its square and cubic terms vanish.
Curve Curve::Straight(const std::vector<Vec2>& points) {
  std::vector<Key> keys;
  for (Vec2 point : points) keys.push_back({point.x, point.y});
  std::stable_sort(keys.begin(), keys.end(), [](const Key& a, const Key& b) { return a.Time < b.Time; });
  for (size_t i = 0; i + 1 < keys.size(); ++i)
    if (float length = keys[i + 1].Time - keys[i].Time; length > 0)
      keys[i].Out = keys[i + 1].In = (keys[i + 1].Value - keys[i].Value) / length;
  return Curve(std::move(keys));
}

float Curve::operator()(float time) const {
  if (m_Keys.empty()) return 0;
  // Written as a negation so that NaN also ends here. Past this line and the next there are at
  // least two keys and time lies between them, so the search below finds a stretch.
  if (!(time > m_Keys.front().Time)) return m_Keys.front().Value;
  if (time >= m_Keys.back().Time) return m_Keys.back().Value;
  size_t at = m_Stretches.size() - 1;  // curves have few keys
  while (m_Stretches[at].Start > time) --at;
  const Stretch& s = m_Stretches[at];
  float t = time - s.Start;
  return s.Constant + t * (s.Linear + t * (s.Square + t * s.Cube));
}

Gradient::Gradient(std::vector<Key> keys) : m_Keys(std::move(keys)) {
  std::stable_sort(m_Keys.begin(), m_Keys.end(), [](const Key& a, const Key& b) { return a.Time < b.Time; });
}

// The first key later than time ends the stretch, so the two keys used never share a time and
// InverseLerp has a length to divide by.
Color Gradient::operator()(float time) const {
  if (m_Keys.empty()) return {};
  if (!(time > m_Keys.front().Time)) return m_Keys.front().Color;
  for (size_t i = 1; i < m_Keys.size(); ++i)
    if (time < m_Keys[i].Time)
      return Lerp(m_Keys[i - 1].Color, m_Keys[i].Color, InverseLerp(m_Keys[i - 1].Time, m_Keys[i].Time, time));
  return m_Keys.back().Color;
}

// Each corner of the grid has a plane that slopes in its own direction. Returns its height this far from the corner.
static float CornerSlope(int x, int y, float dx, float dy) {
  // Unsigned arithmetic wraps, so negative corners hash as well and give the same result
  // everywhere.
  uint32_t hash = uint32_t(x) * 0x9E3779B1u ^ uint32_t(y) * 0x85EBCA77u;
  hash = (hash ^ hash >> 15) * 0x2C1B3C6Du;
  hash = (hash ^ hash >> 12) * 0x297A2D39u;
  switch (hash >> 29) {  // eight directions
    case 0: return dx + dy;
    case 1: return dx - dy;
    case 2: return -dx + dy;
    case 3: return -dx - dy;
    // The factor is the square root of 2, which makes these slopes as steep as the diagonal ones.
    case 4: return dx * 1.4142136f;
    case 5: return -dx * 1.4142136f;
    case 6: return dy * 1.4142136f;
    default: return -dy * 1.4142136f;
  }
}

float PerlinNoise(float x, float y) {
  float left = std::floor(x), low = std::floor(y);
  float dx = x - left, dy = y - low;
  // Going through int64_t keeps the low 32 bits of a large cell number, where a direct conversion
  // from float would be undefined.
  int column = int(int64_t(left)), row = int(int64_t(low));
  // Flat at 0 and 1 in slope and curvature, so that neighbouring cells join without a crease.
  auto fade = [](float t) { return t * t * t * (t * (t * 6 - 15) + 10); };
  float across = fade(dx), up = fade(dy);
  float below = LerpUnclamped(CornerSlope(column, row, dx, dy), CornerSlope(column + 1, row, dx - 1, dy), across);
  float above =
      LerpUnclamped(CornerSlope(column, row + 1, dx, dy - 1), CornerSlope(column + 1, row + 1, dx - 1, dy - 1), across);
  // On a grid point only that corner has weight and its height is 0, which leaves 0.5. In the
  // middle of a cell whose four planes all rise towards it, each gives 1 and so does the result.
  return Clamp01(0.5f + 0.5f * LerpUnclamped(below, above, up));
}

}  // namespace engine
