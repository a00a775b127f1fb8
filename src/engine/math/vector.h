/*
 * Small value types and the free functions on them, mostly constexpr and all without side effects
 * beyond the object they are called on or assign to. The arithmetic works component by component,
 * and the length functions are templates built upon the Dot of each vector type. Cases without a
 * direction give zero vectors instead of NaN, which callers can test for. Rect leaves out its far
 * edges while Bounds includes them, so touching counts differently in the two.
 */
#pragma once
// Vectors, colours, rectangles and boxes. The world is left-handed: x right, y up, z forward.
// All functions are found through their arguments: Dot(a, b), Length(v), Lerp(a, b, t).
#include "engine/math/scalar.h"

namespace engine {

struct Vec2 {
  static constexpr int FloatCount = 2;
  float x = 0, y = 0;
  friend constexpr bool operator==(const Vec2&, const Vec2&) = default;
};
struct Vec3 {
  static constexpr int FloatCount = 3;
  float x = 0, y = 0, z = 0;
  friend constexpr bool operator==(const Vec3&, const Vec3&) = default;
  // Only declared here, because Vec3 is incomplete inside its own body; the constexpr definitions
  // follow below the structs.
  static const Vec3 Zero, One, Up, Forward, Right;
};
struct Vec4 {
  static constexpr int FloatCount = 4;
  float x = 0, y = 0, z = 0, w = 0;
  friend constexpr bool operator==(const Vec4&, const Vec4&) = default;
};
inline constexpr Vec3 Vec3::Zero{0, 0, 0}, Vec3::One{1, 1, 1}, Vec3::Up{0, 1, 0}, Vec3::Forward{0, 0, 1},
    Vec3::Right{1, 0, 0};

constexpr Vec2 operator+(Vec2 a, Vec2 b) { return {a.x + b.x, a.y + b.y}; }
constexpr Vec2 operator-(Vec2 a, Vec2 b) { return {a.x - b.x, a.y - b.y}; }
constexpr Vec2 operator-(Vec2 a) { return {-a.x, -a.y}; }
// Component by component; for the scalar product use Dot.
constexpr Vec2 operator*(Vec2 a, Vec2 b) { return {a.x * b.x, a.y * b.y}; }
constexpr Vec2 operator*(Vec2 a, float s) { return {a.x * s, a.y * s}; }
constexpr Vec2 operator*(float s, Vec2 a) { return a * s; }
constexpr Vec2 operator/(Vec2 a, Vec2 b) { return {a.x / b.x, a.y / b.y}; }
constexpr Vec2 operator/(Vec2 a, float s) { return {a.x / s, a.y / s}; }
constexpr Vec2& operator+=(Vec2& a, Vec2 b) { return a = a + b; }
constexpr Vec2& operator-=(Vec2& a, Vec2 b) { return a = a - b; }
constexpr Vec2& operator*=(Vec2& a, float s) { return a = a * s; }
constexpr float Dot(Vec2 a, Vec2 b) { return a.x * b.x + a.y * b.y; }

constexpr Vec3 operator+(const Vec3& a, const Vec3& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr Vec3 operator-(const Vec3& a, const Vec3& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr Vec3 operator-(const Vec3& a) { return {-a.x, -a.y, -a.z}; }
constexpr Vec3 operator*(const Vec3& a, const Vec3& b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
constexpr Vec3 operator*(const Vec3& a, float s) { return {a.x * s, a.y * s, a.z * s}; }
constexpr Vec3 operator*(float s, const Vec3& a) { return a * s; }
constexpr Vec3 operator/(const Vec3& a, float s) { return {a.x / s, a.y / s, a.z / s}; }
constexpr Vec3& operator+=(Vec3& a, const Vec3& b) { return a = a + b; }
constexpr Vec3& operator-=(Vec3& a, const Vec3& b) { return a = a - b; }
constexpr Vec3& operator*=(Vec3& a, float s) { return a = a * s; }
constexpr float Dot(const Vec3& a, const Vec3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
// Swapping the arguments flips the sign. Up with Forward gives Right, which fixes the handedness
// that the rotations build on.
constexpr Vec3 Cross(const Vec3& a, const Vec3& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

constexpr Vec4 operator+(const Vec4& a, const Vec4& b) { return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w}; }
constexpr Vec4 operator-(const Vec4& a, const Vec4& b) { return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w}; }
constexpr Vec4 operator*(const Vec4& a, float s) { return {a.x * s, a.y * s, a.z * s, a.w * s}; }
constexpr float Dot(const Vec4& a, const Vec4& b) { return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w; }

// Holds the templates below to these three types, so Color and Quat don't get a Length by accident
// and bring their own Lerp.
template <class V>
concept VectorType = std::is_same_v<V, Vec2> || std::is_same_v<V, Vec3> || std::is_same_v<V, Vec4>;

template <VectorType V> constexpr float LengthSquared(const V& v) { return Dot(v, v); }
template <VectorType V> float Length(const V& v) { return std::sqrt(Dot(v, v)); }
template <VectorType V> float Distance(const V& a, const V& b) { return Length(b - a); }
// Anything up to a length of 0.00001 counts as zero. Quat::Look compares the result with a zero
// vector to notice a missing or parallel direction.
template <VectorType V> V Normalized(const V& v) {  // zero stays zero
  float length = Length(v);
  return length > 1e-5f ? v * (1 / length) : V{};
}
template <VectorType V> constexpr V Lerp(const V& a, const V& b, float t) { return a + (b - a) * Clamp01(t); }
template <VectorType V> V MoveTowards(const V& value, const V& target, float step) {  // by at most `step`
  V way = target - value;
  float distance = Length(way);
  // From zero toward (3, 4, 0) with a step of 1 the distance is 5 and the result (0.6, 0.8, 0).
  // The test for 0 matters when `step` is negative, which moves away from the target: at the
  // target itself it would divide by zero.
  return distance <= step || distance == 0 ? target : value + way * (step / distance);
}
template <VectorType V> V ClampLength(const V& v, float longest) {
  float length = Length(v);
  // Shorter vectors come back unchanged, so a zero vector is not divided by its length as long as
  // `longest` isn't negative.
  return length > longest ? v * (longest / length) : v;
}
inline Vec3 Project(const Vec3& v, const Vec3& onto) {
  float square = Dot(onto, onto);
  // Dividing by the squared length spares `onto` from having to be of unit length. If it is nearly
  // zero the projection is zero, and ProjectOnPlane then returns v as it was.
  return square > 1e-12f ? onto * (Dot(v, onto) / square) : Vec3{};
}
inline Vec3 ProjectOnPlane(const Vec3& v, const Vec3& normal) { return v - Project(v, normal); }
float Angle(const Vec3& from, const Vec3& to);                          // 0 to 180
float SignedAngle(const Vec3& from, const Vec3& to, const Vec3& axis);  // positive: clockwise seen along -axis
Vec3 SmoothDamp(const Vec3& value, const Vec3& target, Vec3& velocity, float time, float deltaTime,
                float maxSpeed = INFINITY);

struct Color {  // as painted (sRGB), 0 to 1, not premultiplied
  static constexpr int FloatCount = 4;
  float r = 1, g = 1, b = 1, a = 1;
  friend constexpr bool operator==(const Color&, const Color&) = default;
  static Color FromHsv(float hue, float saturation, float value);  // each 0 to 1
  void ToHsv(float& hue, float& saturation, float& value) const;
};
// The default colour, opaque white, leaves the other factor unchanged.
constexpr Color operator*(const Color& a, const Color& b) { return {a.r * b.r, a.g * b.g, a.b * b.b, a.a * b.a}; }
// Alpha is blended like the other channels, without weighting the colours by it.
constexpr Color Lerp(const Color& a, const Color& b, float t) {
  t = Clamp01(t);
  return {a.r + (b.r - a.r) * t, a.g + (b.g - a.g) * t, a.b + (b.b - a.b) * t, a.a + (b.a - a.a) * t};
}
// Works on its own copy; the caller's colour stays as it was.
constexpr Color WithAlpha(Color color, float alpha) {
  color.a = alpha;
  return color;
}

struct Rect {
  static constexpr int FloatCount = 4;
  float x = 0, y = 0, width = 0, height = 0;
  friend constexpr bool operator==(const Rect&, const Rect&) = default;
  constexpr Vec2 Min() const { return {x, y}; }
  constexpr Vec2 Max() const { return {x + width, y + height}; }
  constexpr Vec2 Center() const { return {x + width / 2, y + height / 2}; }
  constexpr Vec2 Size() const { return {width, height}; }
  // The near edges belong to the rectangle, the far ones don't. Of two rectangles side by side,
  // from 0 to 10 and from 10 to 20, only the second contains x = 10.
  constexpr bool Contains(Vec2 p) const { return p.x >= x && p.y >= y && p.x < x + width && p.y < y + height; }
  constexpr bool Overlaps(const Rect& o) const {
    // Strict comparisons, so rectangles that merely share an edge don't overlap.
    return x < o.x + o.width && o.x < x + width && y < o.y + o.height && o.y < y + height;
  }
};

struct Bounds {  // a box along the axes; empty until something is added
  static constexpr int FloatCount = 6;
  // Inverted infinities let the first Add need no special case: min and max both take the point
  // itself, giving a box of size zero that is no longer empty.
  Vec3 Min{INFINITY, INFINITY, INFINITY}, Max{-INFINITY, -INFINITY, -INFINITY};
  static constexpr Bounds Around(const Vec3& center, const Vec3& size) {
    return {center - size * 0.5f, center + size * 0.5f};
  }
  // One axis is enough, as adding a point sets all three.
  constexpr bool Empty() const { return Min.x > Max.x; }
  // Ask Empty first: for an empty box this adds infinities of opposite sign and gives NaN.
  constexpr Vec3 Center() const { return (Min + Max) * 0.5f; }
  constexpr Vec3 Size() const { return Max - Min; }
  constexpr void Add(const Vec3& p) {
    Min = {std::min(Min.x, p.x), std::min(Min.y, p.y), std::min(Min.z, p.z)};
    Max = {std::max(Max.x, p.x), std::max(Max.y, p.y), std::max(Max.z, p.z)};
  }
  constexpr void Add(const Bounds& other) {
    // The corners of an empty box are infinite and would stretch this one without end.
    if (!other.Empty()) Add(other.Min), Add(other.Max);
  }
  constexpr bool Contains(const Vec3& p) const {
    // All faces belong to the box, so a box around a single point contains that point.
    return p.x >= Min.x && p.y >= Min.y && p.z >= Min.z && p.x <= Max.x && p.y <= Max.y && p.z <= Max.z;
  }
  constexpr bool Overlaps(const Bounds& o) const {
    return Min.x <= o.Max.x && o.Min.x <= Max.x && Min.y <= o.Max.y && o.Min.y <= Max.y && Min.z <= o.Max.z &&
           o.Min.z <= Max.z;
  }
  constexpr Vec3 Closest(const Vec3& p) const {
    // A point inside comes back unchanged. The box must not be empty, because std::clamp requires
    // its lower limit not to exceed the upper.
    return {std::clamp(p.x, Min.x, Max.x), std::clamp(p.y, Min.y, Max.y), std::clamp(p.z, Min.z, Max.z)};
  }
  // Whether a line that goes `reach` times `way` meets the box, with so much room on all sides.
  constexpr bool Meets(const Vec3& from, const Vec3& way, float reach, float room) const {
    // `enters` and `reach` bound the part of the line inside all axis ranges so far, in multiples
    // of `way`. Starting at 0 leaves out boxes behind the start. Along x from 0 with a `way` of 1,
    // a box from 4 to 6 and room 1 give 3 to 7: a reach of 10 meets it, a reach of 2 doesn't.
    float enters = 0;
    for (float Vec3::* axis : {&Vec3::x, &Vec3::y, &Vec3::z}) {
      const float low = Min.*axis - room - from.*axis, high = Max.*axis + room - from.*axis;
      // A line parallel to these faces never crosses them, and dividing by 0 would be useless; it
      // only matters whether the start lies between them.
      if (way.*axis == 0) {
        if (low > 0 || high < 0) return false;
        continue;
      }
      // With a negative direction the high face is met first, so min and max put the two in order.
      enters = std::max(enters, std::min(low / way.*axis, high / way.*axis));
      reach = std::min(reach, std::max(low / way.*axis, high / way.*axis));
    }
    return enters <= reach;
  }
};

}  // namespace engine
