/*
 * Works out springs, angles, colours, quaternions and matrices for the declarations in the three
 * headers. Functions that take a direction or an axis normalize it first, so any usable length
 * will do, while the quaternion functions count on unit quaternions. Matrices are kept as columns,
 * and in a product the right factor acts first, so a projection times a view takes a point through
 * the view and then the projection. Nothing is stored between calls: the caller owns the spring's
 * velocity.
 */
#include "engine/math/rotation.h"

namespace engine {

// `velocity` is the spring's memory, so pass the same variable at each step. From 0 toward 1 with
// a `time` of 0.3 and a step of 0.02, omega is 6.67 and decay 0.875: the first call returns about
// 0.008 and leaves a velocity of about 0.78.
float SmoothDamp(float value, float target, float& velocity, float time, float deltaTime, float maxSpeed) {
  if (deltaTime <= 0) return value;
  // Keeps omega finite, and keeps an infinite `maxSpeed` from becoming NaN when multiplied by 0.
  time = std::max(0.0001f, time);
  float omega = 2 / time, x = omega * deltaTime;
  // Close to exp(-x), and between 0 and 1 however long the step is, so a slow frame can't make the
  // spring explode.
  float decay = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);
  float longest = maxSpeed * time;
  // Speed is limited by shortening the pull: the spring chases `aim`, which is the target itself
  // unless that lies further off than `longest`.
  float change = std::clamp(value - target, -longest, longest);
  float aim = value - change;
  float temp = (velocity + omega * change) * deltaTime;
  velocity = (velocity - omega * temp) * decay;
  float result = aim + (change + temp) * decay;
  if ((target - value > 0) == (result > target)) {  // no overshoot
    result = target;
    velocity = 0;
  }
  return result;
}

float SmoothDampAngle(float angle, float target, float& velocity, float time, float deltaTime, float maxSpeed) {
  // From 350 toward 10 the spring aims at 370, so the result may leave the range 0 to 360.
  return SmoothDamp(angle, angle + DeltaAngle(angle, target), velocity, time, deltaTime, maxSpeed);
}

Vec3 SmoothDamp(const Vec3& value, const Vec3& target, Vec3& velocity, float time, float deltaTime, float maxSpeed) {
  // Each axis has a spring of its own, and `maxSpeed` limits each alone.
  return {SmoothDamp(value.x, target.x, velocity.x, time, deltaTime, maxSpeed),
          SmoothDamp(value.y, target.y, velocity.y, time, deltaTime, maxSpeed),
          SmoothDamp(value.z, target.z, velocity.z, time, deltaTime, maxSpeed)};
}

float Angle(const Vec3& from, const Vec3& to) {
  float lengths = std::sqrt(LengthSquared(from) * LengthSquared(to));
  // Rounding can push the cosine just past 1, where acos gives NaN. Vectors without length count
  // as 0 degrees apart.
  return lengths < 1e-15f ? 0 : std::acos(std::clamp(Dot(from, to) / lengths, -1.f, 1.f)) * RadToDeg;
}

float SignedAngle(const Vec3& from, const Vec3& to, const Vec3& axis) {
  // For parallel or opposite vectors the cross product is zero and Sign gives 1, so a half turn
  // comes out as +180.
  return Angle(from, to) * Sign(Dot(axis, Cross(from, to)));
}

Color Color::FromHsv(float hue, float saturation, float value) {
  // A channel dips below `value` while k is between 0 and 4, and is lowest from 1 to 3. At hue 0
  // red has k = 5 and stays full; green has 3 and blue 1, so both are lowest.
  auto channel = [&](float n) {
    float k = std::fmod(n + hue * 6, 6.f);
    return value - value * saturation * std::max(0.f, std::min({k, 4 - k, 1.f}));
  };
  return {channel(5), channel(3), channel(1), 1};
}

void Color::ToHsv(float& hue, float& saturation, float& value) const {
  value = std::max({r, g, b});
  float range = value - std::min({r, g, b});
  saturation = value > 0 ? range / value : 0;
  if (range <= 0)
    hue = 0;
  else if (value == r)
    hue = (g - b) / range / 6;
  else if (value == g)
    hue = (2 + (b - r) / range) / 6;
  else
    hue = (4 + (r - g) / range) / 6;
  // Reds that lean to blue come out negative: (1, 0, 0.5) gives -0.083, which becomes 0.917.
  if (hue < 0) hue += 1;
}

Quat Quat::AngleAxis(float degrees, const Vec3& axis) {
  Vec3 unit = Normalized(axis);
  float half = degrees * DegToRad / 2, s = std::sin(half);
  return {unit.x * s, unit.y * s, unit.z * s, std::cos(half)};
}

Quat Quat::Euler(float x, float y, float z) {
  // EulerAngles takes this exact order apart again, so the two must change together.
  return AngleAxis(y, Vec3::Up) * AngleAxis(x, Vec3::Right) * AngleAxis(z, Vec3::Forward);
}

// The axes must be unit length, perpendicular, and satisfy Cross(right, up) = forward. Each branch
// divides by four times the component it finds by the root, so the branches pick one that is well
// away from zero. A half turn about up has a trace of -1, where the first branch would divide by
// zero; the `up.y` branch gets s = 4 and y = 1.
static Quat FromAxes(const Vec3& right, const Vec3& up, const Vec3& forward) {
  float trace = right.x + up.y + forward.z;
  if (trace > 0) {
    float s = std::sqrt(trace + 1) * 2;
    return {(up.z - forward.y) / s, (forward.x - right.z) / s, (right.y - up.x) / s, s / 4};
  }
  if (right.x > up.y && right.x > forward.z) {
    float s = std::sqrt(1 + right.x - up.y - forward.z) * 2;
    return {s / 4, (up.x + right.y) / s, (forward.x + right.z) / s, (up.z - forward.y) / s};
  }
  if (up.y > forward.z) {
    float s = std::sqrt(1 + up.y - right.x - forward.z) * 2;
    return {(up.x + right.y) / s, s / 4, (forward.y + up.z) / s, (forward.x - right.z) / s};
  }
  float s = std::sqrt(1 + forward.z - right.x - up.y) * 2;
  return {(forward.x + right.z) / s, (forward.y + up.z) / s, s / 4, (right.y - up.x) / s};
}

Quat Quat::Look(const Vec3& forward, const Vec3& up) {
  Vec3 z = Normalized(forward);
  if (z == Vec3{}) return {};
  Vec3 x = Normalized(Cross(up, z));
  // Cross with an axis that z is not close to, or x would be zero again.
  if (x == Vec3{}) x = Normalized(Cross(std::abs(z.x) < 0.9f ? Vec3::Right : Vec3::Forward, z));  // straight up or down
  return FromAxes(x, Cross(z, x), z);
}

Quat Quat::FromTo(const Vec3& from, const Vec3& to) {
  Vec3 a = Normalized(from), b = Normalized(to);
  float cosine = Dot(a, b);
  if (cosine < -0.99999f) {  // opposite: any axis across will do
    Vec3 axis = Cross(a, std::abs(a.x) < 0.9f ? Vec3::Right : Vec3::Up);
    return AngleAxis(180, axis);
  }
  Vec3 axis = Cross(a, b);
  // The cross product has length sin and w is 1 + cos, which after normalizing are the sine and
  // cosine of half the angle. At 90 degrees both are 1 and become 0.707. Opposite vectors would
  // make all four zero, hence the branch above.
  return Normalized(Quat{axis.x, axis.y, axis.z, 1 + cosine});
}

Quat Normalized(const Quat& q) {
  float length = std::sqrt(Dot(q, q));
  return length > 1e-12f ? Quat{q.x / length, q.y / length, q.z / length, q.w / length} : Quat{};
}

Quat Lerp(const Quat& a, const Quat& b, float t) {
  t = Clamp01(t);
  // q and -q are the same rotation, so a negative dot product means that b's other sign is nearer.
  float s = Dot(a, b) < 0 ? -t : t, r = 1 - t;  // the short way round
  return Normalized(Quat{a.x * r + b.x * s, a.y * r + b.y * s, a.z * r + b.z * s, a.w * r + b.w * s});
}

Quat Slerp(const Quat& a, const Quat& b, float t) {
  float cosine = std::abs(Dot(a, b));
  // Below about 3.6 degrees between the rotations the sine gets too small to divide by. This also
  // catches a cosine that rounding has lifted above 1.
  if (cosine > 0.9995f) return Lerp(a, b, t);
  t = Clamp01(t);
  float angle = std::acos(cosine), sine = std::sin(angle);
  float r = std::sin((1 - t) * angle) / sine, s = std::sin(t * angle) / sine * (Dot(a, b) < 0 ? -1.f : 1.f);
  return {a.x * r + b.x * s, a.y * r + b.y * s, a.z * r + b.z * s, a.w * r + b.w * s};
}

// The dot product is the cosine of half the angle, hence the 2; its absolute value keeps the
// result within 180.
float Angle(const Quat& a, const Quat& b) { return 2 * std::acos(std::min(std::abs(Dot(a, b)), 1.f)) * RadToDeg; }

Vec3 EulerAngles(const Quat& q) {
  Vec3 forward = q * Vec3::Forward, up = q * Vec3::Up, right = q * Vec3::Right;
  float pitch = std::asin(std::clamp(-forward.y, -1.f, 1.f)), yaw, roll;
  // Here cos(pitch) is positive and scales both arguments of each atan2 alike, so it cancels out.
  if (std::abs(forward.y) < 0.99999f) {
    yaw = std::atan2(forward.x, forward.z);
    roll = std::atan2(right.y, up.y);
  } else {  // looking straight up or down, yaw and roll are one turn
    yaw = std::atan2(-right.z, right.x);
    roll = 0;
  }
  return {Repeat(pitch * RadToDeg, 360), Repeat(yaw * RadToDeg, 360), Repeat(roll * RadToDeg, 360)};
}

Mat4 Mat4::Transform(const Vec3& position, const Quat& rotation, const Vec3& scale) {
  // Scale acts first, then rotation, then translation.
  Vec3 x = rotation * Vec3{scale.x, 0, 0}, y = rotation * Vec3{0, scale.y, 0}, z = rotation * Vec3{0, 0, scale.z};
  return {{{x.x, x.y, x.z, 0}, {y.x, y.y, y.z, 0}, {z.x, z.y, z.z, 0}, {position.x, position.y, position.z, 1}}};
}

Mat4 Mat4::Perspective(float verticalDegrees, float aspect, float near, float far) {
  // The third column copies z into w for the later division. At z = near the depth is -near / near
  // = -1, at z = far it is 1.
  float scale = 1 / std::tan(verticalDegrees * DegToRad / 2), depth = far - near;
  return {{{scale / aspect, 0, 0, 0},
           {0, scale, 0, 0},
           {0, 0, (far + near) / depth, 1},
           {0, 0, -2 * far * near / depth, 0}}};
}

Mat4 Mat4::Orthographic(float width, float height, float near, float far) {
  float depth = far - near;
  return {{{2 / width, 0, 0, 0}, {0, 2 / height, 0, 0}, {0, 0, 2 / depth, 0}, {0, 0, -(far + near) / depth, 1}}};
}

Mat4 Mat4::View(const Vec3& eye, const Quat& rotation) {
  Quat back = Inverse(rotation);
  // The inverse of the camera's pose: the eye itself lands on the origin.
  return Transform(back * -eye, back);
}

Vec4 operator*(const Mat4& m, const Vec4& v) {
  return m.Columns[0] * v.x + m.Columns[1] * v.y + m.Columns[2] * v.z + m.Columns[3] * v.w;
}

Vec3 Mat4::Point(const Vec3& p) const {
  Vec4 r = *this * Vec4{p.x, p.y, p.z, 1};
  return {r.x, r.y, r.z};
}

Vec3 Mat4::Direction(const Vec3& d) const {
  Vec4 r = *this * Vec4{d.x, d.y, d.z, 0};
  return {r.x, r.y, r.z};
}

Mat4 operator*(const Mat4& a, const Mat4& b) {
  // Each column of b is taken through a, so b acts first.
  return {{a * b.Columns[0], a * b.Columns[1], a * b.Columns[2], a * b.Columns[3]}};
}

Mat4 Inverse(const Mat4& m) {
  // Gauss-Jordan with pivots: short, and exact enough for cameras.
  float rows[4][8];
  for (int c = 0; c < 4; ++c) {
    const Vec4& column = m.Columns[c];
    // Columns become rows here, with the unit matrix to their right. Once the left half has been
    // reduced to the unit matrix, the right half is the inverse.
    rows[0][c] = column.x, rows[1][c] = column.y, rows[2][c] = column.z, rows[3][c] = column.w;
    for (int r = 0; r < 4; ++r) rows[r][4 + c] = r == c;
  }
  for (int c = 0; c < 4; ++c) {
    int pivot = c;
    for (int r = c + 1; r < 4; ++r)
      if (std::abs(rows[r][c]) > std::abs(rows[pivot][c])) pivot = r;
    if (rows[pivot][c] == 0) return {};
    // Without the swap a zero on the diagonal, as in a quarter turn, would be divided by.
    for (int i = 0; i < 8; ++i) std::swap(rows[c][i], rows[pivot][i]);
    float scale = 1 / rows[c][c];
    for (float& value : rows[c]) value *= scale;
    for (int r = 0; r < 4; ++r) {
      if (r == c) continue;
      // Must be a copy, since the loop overwrites `rows[r][c]` on its way.
      float factor = rows[r][c];
      for (int i = 0; i < 8; ++i) rows[r][i] -= factor * rows[c][i];
    }
  }
  Mat4 result;
  for (int c = 0; c < 4; ++c) result.Columns[c] = {rows[0][4 + c], rows[1][4 + c], rows[2][4 + c], rows[3][4 + c]};
  return result;
}

}  // namespace engine
