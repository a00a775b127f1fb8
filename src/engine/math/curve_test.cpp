/*
 * Checks easing shapes, curves, gradients, splines and noise against values that can be worked out
 * by hand, and against properties such as rising, staying in range or even spacing. Degenerate
 * input has its own checks: NaN, no points, a single point and points that coincide.
 */
#include "engine/math/curve.h"

#include <doctest/doctest.h>

#include "engine/math/easing.h"
#include "engine/math/rotation.h"
#include "engine/math/spline.h"

using namespace engine;

TEST_CASE("every ease starts at 0, ends at 1 and moves as its name says") {
  for (int i = 0; i < 32; ++i) {
    CAPTURE(i);
    // The tolerance is needed by the exponential shapes, which begin at 2 to the power of -10,
    // about 0.00098, and not at 0.
    CHECK(Apply(Ease(i), 0) == doctest::Approx(0).epsilon(0.002));
    CHECK(Apply(Ease(i), 1) == doctest::Approx(1).epsilon(0.002));
  }
  struct Case {
    Ease Shape;
    float At, Gives;
  } cases[] = {{Ease::Linear, 0.25f, 0.25f},
               {Ease::EaseInQuad, 0.5f, 0.25f},
               {Ease::EaseOutQuad, 0.5f, 0.75f},
               {Ease::EaseInOutCubic, 0.25f, 0.0625f},
               {Ease::EaseInSine, 0.5f, 0.29289f},
               {Ease::EaseInCirc, 0.6f, 0.2f},
               {Ease::EaseInExpo, 0, 0.0009766f},
               {Ease::EaseOutBounce, 0.5f, 0.765625f},
               {Ease::EaseInBack, 0.5f, -0.0876975f},
               {Ease::EaseOutElastic, 0.5f, 1.015625f},
               {Ease::Spring, 1.5f, 1}};
  for (auto& c : cases) {
    CAPTURE(int(c.Shape));
    CHECK(Apply(c.Shape, c.At) == doctest::Approx(c.Gives).epsilon(0.0001));
  }
  // 32 is the first number after the last shape.
  CHECK(!FindEase(Ease(32)));
}

TEST_CASE("curves go through their keys and not past them") {
  // The level stretch and the uneven spacing are where a careless smoothing would swing past a
  // point; the small allowance below is for rounding.
  Curve curve{{0, 0}, {1, 1}, {2, 1}, {4, 5}};
  for (auto& key : curve.Keys()) CHECK(curve(key.Time) == doctest::Approx(key.Value));
  for (float t = 0, last = 0; t < 4; t += 0.01f) {
    CHECK(curve(t) >= last - 1e-5f);  // rising points give a rising curve
    last = curve(t);
  }
  CHECK(curve(-1) == 0);
  CHECK(curve(9) == 5);
  CHECK(curve(NAN) == 0);
  CHECK(Curve::Straight({{0, 0}, {2, 4}})(0.5f) == doctest::Approx(1));
  Curve flat({{0, 0, 0, 0}, {1, 1, 0, 0}});
  CHECK(flat(0.5f) == doctest::Approx(0.5));
  // 3 * 0.0625 - 2 * 0.015625 = 0.15625, where a straight line would give 0.25.
  CHECK(flat(0.25f) == doctest::Approx(0.15625));
  // The infinite slope holds 3 right up to the next key, whose own value counts from its exact
  // time on.
  Curve steps({{0, 3, 0, INFINITY}, {1, 7, 0, 0}});
  CHECK(steps(0.99f) == 3);
  CHECK(steps(1) == 7);
  CHECK(Curve()(1) == 0);

  Gradient gradient({{0, {0, 0, 0, 1}}, {1, {1, 0.5f, 0, 0}}});
  CHECK(gradient(0.5f) == Color{0.5f, 0.25f, 0, 0.5f});
  CHECK(gradient(2) == Color{1, 0.5f, 0, 0});
}

TEST_CASE("even steps along a spline are even distances") {
  // Position takes a share of the length: 0.3 of 10 is x = 3, in the second stretch. Counted by
  // points, 0.3 would still lie in the first one.
  Spline line({{0, 0, 0}, {1, 0, 0}, {10, 0, 0}});  // unevenly spaced points
  CHECK(line.Length() == doctest::Approx(10));
  CHECK(line.Position(0.3f).x == doctest::Approx(3).epsilon(0.01));
  CHECK(line.Tangent(0.3f).x == doctest::Approx(1));
  CHECK(line.Position(2).x == doctest::Approx(10));
  CHECK(line.Closest({7, 5, 0}) == doctest::Approx(0.7).epsilon(0.001));

  std::vector<Vec3> corners;
  for (int i = 0; i < 12; ++i) corners.push_back(Quat::Euler(0, float(i) * 30, 0) * Vec3{0, 0, 5});
  // Twelve corners 30 degrees apart on a radius of 5. The spline is closed, so 0 and 1 are the
  // same place.
  Spline circle(corners, true);
  CHECK(circle.Length() == doctest::Approx(2 * Pi * 5).epsilon(0.01));
  for (float t = 0; t < 1; t += 0.07f) CHECK(Length(circle.Position(t)) == doctest::Approx(5).epsilon(0.01));
  CHECK(Distance(circle.Position(0), circle.Position(1)) < 1e-4f);

  // The doubled point makes a stretch without length, which must not disturb the distances: half
  // of 4 is 2.
  Spline pause({{0, 0, 0}, {0, 0, 0}, {0, 0, 4}});
  CHECK(pause.Position(0.5f).z == doctest::Approx(2).epsilon(0.1));
  CHECK(Spline().Position(0.5f) == Vec3{});
  CHECK(Spline({{1, 2, 3}}).Position(0.5f) == Vec3{1, 2, 3});
  // Without a direction the tangent is zero, not NaN.
  CHECK(Spline({{1, 2, 3}, {1, 2, 3}}).Tangent(0.5f) == Vec3{});
}

TEST_CASE("noise is smooth, spread and repeatable") {
  float low = 1, high = 0;
  // The steps don't divide 1 evenly, so the samples fall on many different places within the
  // cells.
  for (float x = -20; x < 20; x += 0.13f)
    for (float y = -20; y < 20; y += 0.17f) {
      float value = PerlinNoise(x, y);
      low = std::min(low, value), high = std::max(high, value);
      CHECK_FALSE(std::abs(value - PerlinNoise(x + 0.001f, y)) > 0.01f);
    }
  CHECK(low < 0.15f);
  CHECK(high > 0.85f);
  CHECK(PerlinNoise(3, -4) == 0.5f);
}
