/*
 * Replaces unusable floating-point values by harmless defaults, component by component for vectors
 * and as a whole for rotations. Sanitize picks the repair by type at compile time, and typed reads
 * pass their results through it. Within, Place and Rotation go further and also limit the size of
 * a value; callers use them directly.
 */
#pragma once
// Repairs floating-point values that came from the network: no NaN, no infinity and no empty rotation gets past a typed
// read.
#include <algorithm>
#include <cmath>

#include "engine/math/rotation.h"

namespace Drav::Multiplayer::Common {

class NetworkValidator {
 public:
  static float SanitizeFloat(float value) { return std::isfinite(value) ? value : 0; }
  static double SanitizeDouble(double value) { return std::isfinite(value) ? value : 0; }
  static engine::Vec2 SanitizeVector2(const engine::Vec2& v) { return {SanitizeFloat(v.x), SanitizeFloat(v.y)}; }
  static engine::Vec3 SanitizeVector3(const engine::Vec3& v) {
    return {SanitizeFloat(v.x), SanitizeFloat(v.y), SanitizeFloat(v.z)};
  }
  static engine::Vec4 SanitizeVector4(const engine::Vec4& v) {
    return {SanitizeFloat(v.x), SanitizeFloat(v.y), SanitizeFloat(v.z), SanitizeFloat(v.w)};
  }
  static engine::Rect SanitizeRect(const engine::Rect& r) {
    return {SanitizeFloat(r.x), SanitizeFloat(r.y), SanitizeFloat(r.width), SanitizeFloat(r.height)};
  }
  static engine::Quat SanitizeQuaternion(const engine::Quat& q) {  // doesn't normalise
    // The sum is the squared length, so a rotation shorter than about 0.01 is replaced: (0.005, 0,
    // 0, 0) gives 0.000025 and fails.
    float square = q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w;
    bool finite = std::isfinite(q.x) && std::isfinite(q.y) && std::isfinite(q.z) && std::isfinite(q.w);
    return finite && square > 0.0001f ? q : engine::Quat{};
  }
  static engine::Color SanitizeColor(const engine::Color& c) {
    // Alpha falls back to 1, not 0, so that a damaged colour stays opaque.
    return {SanitizeFloat(c.r), SanitizeFloat(c.g), SanitizeFloat(c.b), std::isfinite(c.a) ? c.a : 1};
  }

  // Finite numbers can still be too large to calculate with.
  static engine::Vec3 Within(const engine::Vec3& vector, float most) {
    // Must come before the clamping, which lets NaN through. Infinity becomes 0 rather than the
    // limit: Place turns (infinity, 200000, 5) into (0, 100000, 5).
    const engine::Vec3 v = SanitizeVector3(vector);
    return {std::clamp(v.x, -most, most), std::clamp(v.y, -most, most), std::clamp(v.z, -most, most)};
  }
  static engine::Vec3 Place(const engine::Vec3& position) { return Within(position, 100000); }
  static engine::Quat Rotation(const engine::Quat& rotation) {  // of length 1
    const engine::Quat q = SanitizeQuaternion(rotation);
    // Calculated in double, because large finite floats would overflow when squared. A q that
    // passed the check is longer than 0.01, so the division is sound: (0, 0, 3, 4) has length 5
    // and becomes (0, 0, 0.6, 0.8).
    const double length = std::hypot(std::hypot(double(q.x), double(q.y)), std::hypot(double(q.z), double(q.w)));
    return {float(q.x / length), float(q.y / length), float(q.z / length), float(q.w / length)};
  }

  // Values of other types pass unchanged.
  template <class T> static T Sanitize(const T& value) {
    // The type must match exactly; a structure that merely contains floats is returned as it is.
    if constexpr (std::is_same_v<T, float>)
      return SanitizeFloat(value);
    else if constexpr (std::is_same_v<T, double>)
      return SanitizeDouble(value);
    else if constexpr (std::is_same_v<T, engine::Vec2>)
      return SanitizeVector2(value);
    else if constexpr (std::is_same_v<T, engine::Vec3>)
      return SanitizeVector3(value);
    else if constexpr (std::is_same_v<T, engine::Vec4>)
      return SanitizeVector4(value);
    else if constexpr (std::is_same_v<T, engine::Rect>)
      return SanitizeRect(value);
    else if constexpr (std::is_same_v<T, engine::Quat>)
      return SanitizeQuaternion(value);
    else if constexpr (std::is_same_v<T, engine::Color>)
      return SanitizeColor(value);
    else
      return value;
  }
};

}  // namespace Drav::Multiplayer::Common
