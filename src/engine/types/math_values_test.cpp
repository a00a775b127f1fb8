/*
 * Loads a described struct from JSON text, saves it and loads the result into a second one, then
 * checks that damaged curves are refused and leave the earlier value in place.
 */
#include <doctest/doctest.h>

#include "engine/core/log.h"
#include "engine/math/curve.h"
#include "engine/math/easing.h"
#include "engine/types/document.h"

using namespace engine;

namespace {
struct Motion {
  CLASS(Motion, void)
  Curve Speed;
  Gradient Tint;
  engine::Ease Ease = engine::Ease::Linear;
};
DESCRIBE(Motion) { FIELDS(Speed, Tint, Ease); }
}  // namespace

TEST_CASE("curves, gradients and eases in documents") {
  Motion motion;
  REQUIRE(Load(motion, R"({"Speed": [[0, 1], [2, 5]], "Tint": [[0, [1, 0, 0, 1]], [1, [0, 0, 1, 1]]], "Ease": 4})"));
  // Time 1 is halfway from [0, 1] to [2, 5], so the value is halfway from 1 to 5.
  CHECK(motion.Speed(1) == doctest::Approx(3));
  CHECK(motion.Tint(0.5f) == Color{0.5f, 0, 0.5f, 1});
  CHECK(motion.Ease == Ease::EaseOutCubic);
  CHECK(EnumText(motion.Ease) == "EaseOutCubic");
  Motion copy;
  REQUIRE(Load(copy, Save(motion)));
  CHECK(copy.Speed == motion.Speed);
  CHECK(copy.Tint == motion.Tint);
  LogCapture log;
  CHECK_FALSE(Load(copy, R"({"Speed": [[0, 1], [1, 2, 3, 4]]})"));
  CHECK_FALSE(Load(copy, R"({"Speed": [[0]]})"));
  CHECK_FALSE(Load(copy, R"({"Speed": 5})"));
  CHECK(copy.Speed == motion.Speed);
}
