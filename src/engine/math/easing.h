#pragma once
// The shapes of eased movement.
#include <cstdint>
#include <span>

namespace engine {

enum class Ease : int32_t {  // the numbers stand in saved documents
  EaseInQuad,
  EaseOutQuad,
  EaseInOutQuad,
  EaseInCubic,
  EaseOutCubic,
  EaseInOutCubic,
  EaseInQuart,
  EaseOutQuart,
  EaseInOutQuart,
  EaseInQuint,
  EaseOutQuint,
  EaseInOutQuint,
  EaseInSine,
  EaseOutSine,
  EaseInOutSine,
  EaseInExpo,
  EaseOutExpo,
  EaseInOutExpo,
  EaseInCirc,
  EaseOutCirc,
  EaseInOutCirc,
  Linear,
  Spring,
  EaseInBounce,
  EaseOutBounce,
  EaseInOutBounce,
  EaseInBack,
  EaseOutBack,
  EaseInOutBack,
  EaseInElastic,
  EaseOutElastic,
  EaseInOutElastic,
};

struct EnumName;
std::span<const EnumName> EnumNames(Ease*);  // for the field registry

using EaseFunction = float (*)(float t);
EaseFunction FindEase(Ease ease);  // nullptr for an unknown number

// How far the movement has come (0 to 1, some shapes swing past) when the part `t` of its time is over. Linear for an
// unknown number.
float Apply(Ease ease, float t);

}  // namespace engine
