/*
 * Gathers stateless helpers for geometry, clamped arithmetic, easing and random numbers. Most of
 * them guard a case that would otherwise divide by zero, overflow or spread a NaN, and give a
 * plain value instead. The search along a line of points builds on the one for a single segment.
 * An easing function is looked up first and then called with a start, an end and a progress value.
 */
#pragma once
// Nearest points on lines, headings, sums that stop at the limits; and eases as functions of (start, end, value).
#include <limits>
#include <span>

#include "engine/core/random.h"
#include "engine/math/easing.h"
#include "engine/math/vector.h"

namespace Drav {

struct MathE {
  static bool CheckIfProvidedFloatsAreEqual(float a, float b) { return std::abs(a - b) <= 0.00001f; }
  static float InverseLerp(float a, float b, float t) {
    // Nearly equal ends would divide by almost zero, so they give 0. The ends may also run
    // downward: a = 20, b = 10, t = 15 gives -5 / -10 = 0.5.
    return CheckIfProvidedFloatsAreEqual(a, b) ? 0 : engine::Clamp01((t - a) / (b - a));
  }
  static float LerpAngle(float a, float b, float t) { return engine::LerpAngle(a, b, t); }

  template <engine::VectorType V> static V ClosestPoint(const V& lineStart, const V& lineEnd, const V& point) {
    V way = lineEnd - lineStart;
    float square = LengthSquared(way);
    // Projects the point onto the segment and clamps the share to its ends. From (0,0) to (10,0),
    // the point (12,3) gives 120 / 100 = 1.2, clamped to 1, so (10,0). A segment without length
    // gives its start.
    return square > 0 ? lineStart + way * engine::Clamp01(Dot(point - lineStart, way) / square) : lineStart;
  }
  // The nearest point on a line of points, on the first of equally near segments. Zero for fewer than two points.
  template <engine::VectorType V>
  static V GetClosePointAndSegmentIndex(std::span<const V> segmentPoints, const V& position, int& closestSegmentIndex) {
    V closest{};
    closestSegmentIndex = 0;
    float nearest = std::numeric_limits<float>::infinity();
    // Written as i + 1 < size, because size() - 1 would wrap round to a huge number for an empty
    // span.
    for (size_t i = 0; i + 1 < segmentPoints.size(); ++i) {
      V point = ClosestPoint(segmentPoints[i], segmentPoints[i + 1], position);
      float distance = LengthSquared(point - position);
      // Squared distances order the same way as real ones and save the root. With >= a later
      // segment that is equally near doesn't replace the first, which matters at a shared corner.
      if (distance >= nearest) continue;
      nearest = distance;
      closest = point;
      closestSegmentIndex = int(i);
    }
    return closest;
  }
  static engine::Vec2 GetClosePoint(std::span<const engine::Vec2> segmentPoints, const engine::Vec2& position) {
    int ignored;
    return GetClosePointAndSegmentIndex(segmentPoints, position, ignored);
  }

  static float GetAngleUp(const engine::Vec3& to, const engine::Vec3& from) {  // 0 toward +z, 90 toward +x
    // x goes first, so that the angle is measured from +z toward +x. A target straight toward -x
    // gives -90, which becomes 270 below.
    float angle = std::atan2(to.x - from.x, to.z - from.z) * engine::RadToDeg;
    return angle < 0 ? angle + 360 : angle;
  }
  // Added in 64 bits, where two ints can't overflow: 2147483647 + 1 stays at 2147483647.
  static int IntSummClamp(int a, int b) { return int(std::clamp<int64_t>(int64_t(a) + b, INT32_MIN, INT32_MAX)); }
  static engine::Vec3 ClampPointInCube(const engine::Vec3& cubeCenter, const engine::Vec3& cubeVolume,
                                       const engine::Vec3& point) {
    return engine::Bounds::Around(cubeCenter, cubeVolume).Closest(point);
  }
  static bool IsPointInsideCube(const engine::Vec3& center, const engine::Vec3& size, const engine::Vec3& point) {
    return engine::Bounds::Around(center, size).Contains(point);
  }
};

struct EasingFunction {
  using Ease = engine::Ease;
  class Function {
   public:
    explicit Function(engine::EaseFunction shape = nullptr) : m_Shape(shape) {}
    // Needs a shape, so test the object first when the kind of ease may be unknown. With start 10,
    // end 20 and a shape value of 0.5 the result is 15.
    float operator()(float start, float end, float value) const { return start + (end - start) * m_Shape(value); }
    explicit operator bool() const { return m_Shape; }

   private:
    engine::EaseFunction m_Shape;
  };
  static Function GetEasingFunction(Ease ease) { return Function(engine::FindEase(ease)); }  // none for unknown kinds
};

}  // namespace Drav

namespace Kelto::Utils {

struct MathHelper {
  static void CheckAndFixIsFinite(float& value) {
    if (!std::isfinite(value)) value = 0;
  }
  static int64_t RandomLong(int64_t min, int64_t max) {  // max is never drawn
    // The span is taken unsigned, because max - min can exceed the signed range. For -5 and 5 the
    // span is 10, the remainder is 0 to 9, and the result is -5 to 4. An empty or reversed range
    // gives min, which also avoids a remainder by zero.
    return max > min ? int64_t(uint64_t(min) + engine::random.Next() % (uint64_t(max) - uint64_t(min))) : min;
  }
};

}  // namespace Kelto::Utils
