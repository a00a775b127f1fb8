/*
 * Checks the conventions of the math headers, then round trips, then single numbers. The first
 * case pins down handedness and signs, which the others take for granted. Random rotations are
 * turned into another form and back, and compared as rotations rather than by their components.
 */
#include <doctest/doctest.h>

#include "engine/core/random.h"
#include "engine/math/rotation.h"

using namespace engine;

static bool Near(const Vec3& a, const Vec3& b) { return Distance(a, b) < 1e-4f; }

TEST_CASE("the world is left-handed and yaw turns right") {
  CHECK(Near(Cross(Vec3::Up, Vec3::Forward), Vec3::Right));
  CHECK(Near(Quat::Euler(0, 90, 0) * Vec3::Forward, Vec3::Right));
  CHECK(Near(Quat::Euler(90, 0, 0) * Vec3::Forward, -Vec3::Up));
  CHECK(SignedAngle(Vec3::Forward, Vec3::Right, Vec3::Up) == doctest::Approx(90));
  // A point ahead of the camera lands in the middle of the picture, one on its right on the right.
  Mat4 seen = Mat4::Perspective(60, 1, 0.1f, 100) * Mat4::View({0, 0, -5}, {});
  Vec4 right = seen * Vec4{1, 0, 5, 1};
  // After the view, w is the distance ahead: from -5 to 5 makes 10.
  CHECK(right.w == doctest::Approx(10));
  CHECK(right.x > 0);
}

TEST_CASE("rotations survive as Euler angles, directions and matrices") {
  Random random(7);
  for (int i = 0; i < 200; ++i) {
    // Pitch stops at 89 because from about 89.7 degrees EulerAngles sets roll to 0.
    Quat q = Quat::Euler(random.Range(-89.f, 89.f), random.Range(0.f, 360.f), random.Range(-179.f, 179.f));
    // Angles can't be compared directly, as -30 comes back as 330.
    CHECK(Angle(q, Quat::Euler(EulerAngles(q))) < 0.1f);
    CHECK(Angle(q, Quat::Look(q * Vec3::Forward, q * Vec3::Up)) < 0.1f);
    Vec3 to{random.Range(-1.f, 1.f), random.Range(-1.f, 1.f), random.Range(-1.f, 1.f)};
    CHECK(Near(Quat::FromTo(Vec3::Forward, to) * Vec3::Forward, Normalized(to)));
    Mat4 m = Mat4::Transform(to, q, {1, 2, 3});
    CHECK(Near(Inverse(m).Point(m.Point({4, 5, 6})), {4, 5, 6}));
  }
  // Forward is parallel to the default up here, so Look must choose another side axis.
  CHECK(Near(Quat::Look(Vec3::Up) * Vec3::Forward, Vec3::Up));
  CHECK(Angle(Slerp({}, Quat::Euler(0, 90, 0), 0.5f), Quat::Euler(0, 45, 0)) < 0.1f);
}

TEST_CASE("numbers") {
  CHECK(DeltaAngle(350, 10) == doctest::Approx(20));
  CHECK(MoveTowardsAngle(350, 10, 5) == doctest::Approx(355));
  CHECK(RoundToInt(2.5f) == 2);
  CHECK(RoundToInt(3.5f) == 4);
  float velocity = 0, value = 0;
  CHECK(SmoothDamp(value, 1, velocity, 0.3f, 0) == 0);
  // 100 steps of 0.02 are 2 seconds, over six times `time`.
  for (int i = 0; i < 100; ++i) value = SmoothDamp(value, 1, velocity, 0.3f, 0.02f);
  CHECK(value == doctest::Approx(1).epsilon(0.001));
  float h, s, v;
  Color{0.2f, 0.4f, 0.6f}.ToHsv(h, s, v);
  Color back = Color::FromHsv(h, s, v);
  CHECK(back.r == doctest::Approx(0.2f));
  CHECK(back.g == doctest::Approx(0.4f));
  CHECK(back.b == doctest::Approx(0.6f));
}
