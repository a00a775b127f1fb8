/*
 * Holds the formula of each easing shape and finds it by its number. Most shapes are written once
 * as an "in" form; the templates Out and InOut derive the others by mirroring it, and the table
 * Shapes puts them in the order of the enum. Apply looks a shape up there and evaluates it.
 */
#include "engine/math/easing.h"

#include "engine/math/scalar.h"

namespace engine {
namespace {

// Four pieces of one parabola, each later one lower in its bounce. Strength * Step * Step is 1, so
// the first reaches 1 exactly at Step. At 0.5 the second gives 7.5625 * 0.04545 squared + 0.75 =
// 0.765625.
float Bounced(float t) {
  constexpr float Strength = 7.5625f, Step = 1 / 2.75f;
  auto arc = [](float t, float middle, float height) { return Strength * (t - middle) * (t - middle) + height; };
  if (t < Step) return Strength * t * t;
  if (t < 2 * Step) return arc(t, 1.5f * Step, 0.75f);
  if (t < 2.5f * Step) return arc(t, 2.25f * Step, 0.9375f);
  return arc(t, 2.625f * Step, 0.984375f);
}
// Negative until t reaches overshoot / (overshoot + 1), about 0.63 for the usual Overshoot.
float PulledBack(float t, float overshoot) { return t * t * ((overshoot + 1) * t - overshoot); }
constexpr float Overshoot = 1.70158f;

// A sine with period 0.3 that is -1 at 0, so ElasticOut starts from -1 + 1 = 0.
float Swing(float t) { return std::sin((t - 0.075f) * 2 * Pi / 0.3f); }

template <int Power> float Raised(float t) {
  float result = t;
  for (int i = 1; i < Power; ++i) result *= t;
  return result;
}
float SineIn(float t) { return 1 - std::cos(t * Pi / 2); }
float ExpoIn(float t) { return std::exp2(10 * (t - 1)); }
// The maximum keeps the root from turning into NaN when t lies beyond 1.
float CircIn(float t) { return 1 - std::sqrt(std::max(0.f, 1 - t * t)); }
float BounceIn(float t) { return 1 - Bounced(1 - t); }
float BackIn(float t) { return PulledBack(t, Overshoot); }
// Dips to about -0.2 instead of -0.1, because InOut halves it again.
float BackInWide(float t) { return PulledBack(t, Overshoot * 1.525f); }
float ElasticIn(float t) { return t <= 0 ? 0 : t >= 1 ? 1 : -std::exp2(10 * (t - 1)) * Swing(t - 1); }

using Shape = float (*)(float);
template <Shape In> float Out(float t) { return 1 - In(1 - t); }
// Two half-sized copies, the second turned around. Cubic at 0.25 gives 0.5 cubed / 2 = 0.0625.
template <Shape In> float InOut(float t) { return t < 0.5f ? In(2 * t) / 2 : 1 - In(2 - 2 * t) / 2; }

float ElasticOut(float t) { return t <= 0 ? 0 : t >= 1 ? 1 : std::exp2(-10 * t) * Swing(t) + 1; }
float ElasticInOut(float t) {  // both halves swing with the same period
  if (t <= 0 || t >= 1) return t <= 0 ? 0 : 1;
  float late = 2 * t - 1;
  return late < 0 ? -0.5f * std::exp2(10 * late) * Swing(late) : 0.5f * std::exp2(-10 * late) * Swing(late) + 1;
}
float Straight(float t) { return t; }
float Sprung(float t) {
  // Beyond 1 the power below would have a negative base and give NaN.
  t = Clamp01(t);
  return (std::sin(t * Pi * (0.2f + 2.5f * t * t * t)) * std::pow(1 - t, 2.2f) + t) * (1 + 1.2f * (1 - t));
}

// Indexed by the value of Ease, so the order must match the enum exactly.
constexpr EaseFunction Shapes[] = {
    Raised<2>, Out<Raised<2>>, InOut<Raised<2>>, Raised<3>, Out<Raised<3>>, InOut<Raised<3>>,   //
    Raised<4>, Out<Raised<4>>, InOut<Raised<4>>, Raised<5>, Out<Raised<5>>, InOut<Raised<5>>,   //
    SineIn,    Out<SineIn>,    InOut<SineIn>,    ExpoIn,    Out<ExpoIn>,    InOut<ExpoIn>,      //
    CircIn,    Out<CircIn>,    InOut<CircIn>,    Straight,  Sprung,                             //
    BounceIn,  Bounced,        InOut<BounceIn>,  BackIn,    Out<BackIn>,    InOut<BackInWide>,  //
    ElasticIn, ElasticOut,     ElasticInOut};

}  // namespace

// As unsigned, a negative number becomes a huge one, and the one comparison rejects both kinds.
EaseFunction FindEase(Ease ease) { return uint32_t(ease) < std::size(Shapes) ? Shapes[int(ease)] : nullptr; }

float Apply(Ease ease, float t) {
  EaseFunction shape = FindEase(ease);
  return shape ? shape(t) : t;
}

}  // namespace engine
