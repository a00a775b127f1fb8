#pragma once
// Rotations, poses and matrices. Euler angles are degrees, applied about z, then x, then y; a positive yaw turns
// forward to the right.
#include "engine/math/vector.h"

namespace engine {

struct Quat {
  static constexpr int FloatCount = 4;
  float x = 0, y = 0, z = 0, w = 1;
  friend constexpr bool operator==(const Quat&, const Quat&) = default;

  static Quat Euler(float x, float y, float z);
  static Quat Euler(const Vec3& degrees) { return Euler(degrees.x, degrees.y, degrees.z); }
  static Quat AngleAxis(float degrees, const Vec3& axis);
  static Quat Look(const Vec3& forward, const Vec3& up = Vec3::Up);  // no rotation for a zero vector
  static Quat FromTo(const Vec3& from, const Vec3& to);
};
constexpr Quat operator*(const Quat& a, const Quat& b) {  // first b, then a
  return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x,
          a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}
constexpr Vec3 operator*(const Quat& q, const Vec3& v) {
  Vec3 axis{q.x, q.y, q.z}, twice = Cross(axis, v) * 2;
  return v + twice * q.w + Cross(axis, twice);
}
constexpr Quat Inverse(const Quat& q) { return {-q.x, -q.y, -q.z, q.w}; }  // of a unit quaternion
constexpr float Dot(const Quat& a, const Quat& b) { return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w; }
Quat Normalized(const Quat& q);
Quat Slerp(const Quat& a, const Quat& b, float t);  // even angular speed
Quat Lerp(const Quat& a, const Quat& b, float t);   // cheaper, slightly uneven
float Angle(const Quat& a, const Quat& b);
Vec3 EulerAngles(const Quat& q);  // each 0 to 360

struct Pose {
  Vec3 Position;
  Quat Rotation;
  friend constexpr bool operator==(const Pose&, const Pose&) = default;
};
constexpr Vec3 operator*(const Pose& pose, const Vec3& point) { return pose.Position + pose.Rotation * point; }
constexpr Pose operator*(const Pose& a, const Pose& b) { return {a * b.Position, a.Rotation * b.Rotation}; }
constexpr Pose Inverse(const Pose& pose) {
  Quat back = Inverse(pose.Rotation);
  return {back * -pose.Position, back};
}

// Columns, as shaders want them: Columns[3] is the translation.
struct Mat4 {
  Vec4 Columns[4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
  static Mat4 Transform(const Vec3& position, const Quat& rotation, const Vec3& scale = Vec3::One);
  static Mat4 Perspective(float verticalDegrees, float aspect, float near, float far);  // depth -1 to 1
  static Mat4 Orthographic(float width, float height, float near, float far);
  static Mat4 View(const Vec3& eye, const Quat& rotation);
  Vec3 Point(const Vec3& p) const;      // with translation, without division
  Vec3 Direction(const Vec3& d) const;  // without translation
};
Mat4 operator*(const Mat4& a, const Mat4& b);
Vec4 operator*(const Mat4& m, const Vec4& v);
Mat4 Inverse(const Mat4& m);  // the unit matrix when there is none

}  // namespace engine
