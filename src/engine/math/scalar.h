#pragma once
// Functions on single numbers. Angles are in degrees.
#include <algorithm>
#include <cmath>
#include <numbers>

namespace engine {

constexpr float Pi = std::numbers::pi_v<float>;
constexpr float DegToRad = Pi / 180, RadToDeg = 180 / Pi;

constexpr float Clamp01(float value) { return value < 0 ? 0 : value > 1 ? 1 : value; }
constexpr float Lerp(float a, float b, float t) { return a + (b - a) * Clamp01(t); }
constexpr float LerpUnclamped(float a, float b, float t) { return a + (b - a) * t; }
constexpr float InverseLerp(float a, float b, float value) { return a == b ? 0 : Clamp01((value - a) / (b - a)); }
constexpr float Remap(float value, float fromLow, float fromHigh, float toLow, float toHigh) {
  return Lerp(toLow, toHigh, InverseLerp(fromLow, fromHigh, value));
}
constexpr float Sign(float value) { return value < 0 ? -1.f : 1.f; }  // 1 for zero

// By at most `step` toward the target.
constexpr float MoveTowards(float value, float target, float step) {
  float distance = target - value;
  return distance > step ? value + step : distance < -step ? value - step : target;
}
inline float Repeat(float value, float length) {
  return std::clamp(value - std::floor(value / length) * length, 0.f, length);
}
inline float PingPong(float value, float length) { return length - std::abs(Repeat(value, length * 2) - length); }

// The shortest way from one angle to another, -180 to 180.
inline float DeltaAngle(float from, float to) {
  float delta = Repeat(to - from, 360);
  return delta > 180 ? delta - 360 : delta;
}
inline float LerpAngle(float a, float b, float t) { return a + DeltaAngle(a, b) * Clamp01(t); }
inline float MoveTowardsAngle(float angle, float target, float step) {
  float delta = DeltaAngle(angle, target);
  return std::abs(delta) <= step ? target : angle + Sign(delta) * step;
}

// Equal up to rounding: a millionth of the larger value, or a few of the smallest steps there are.
inline bool Approximately(float a, float b) {
  return std::abs(a - b) < std::max(1e-6f * std::max(std::abs(a), std::abs(b)), 8 * 1.401298e-45f);
}
// Halves go to the even neighbour.
inline int RoundToInt(float value) { return int(std::nearbyint(value)); }
inline int FloorToInt(float value) { return int(std::floor(value)); }

// Follows a target like a critically damped spring that takes about `time` seconds. A step of 0 changes nothing.
float SmoothDamp(float value, float target, float& velocity, float time, float deltaTime, float maxSpeed = INFINITY);
float SmoothDampAngle(float angle, float target, float& velocity, float time, float deltaTime,
                      float maxSpeed = INFINITY);

}  // namespace engine
