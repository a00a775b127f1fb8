/*
 * Implements the threshold counter and thin wrappers over the engine's random numbers, clipboard,
 * tilt and display. Add feeds two sums, one measured against the target and one for whole units,
 * which are paid out separately.
 */
#include "foundation/small_utilities.h"

#include "engine/input/display.h"
#include "engine/input/input.h"

namespace Kelto::Utils {

ThresholdCounter::ThresholdCounter(float targetValue, bool fixedValueMode,
                                   std::function<void(float)> onThresholdReached,
                                   std::function<void(int)> onThresholdReachedInt)
    : _targetValue(targetValue),
      _fixedValueMode(fixedValueMode),
      _onThresholdReached(std::move(onThresholdReached)),
      _onThresholdReachedInt(std::move(onThresholdReachedInt)) {
  if (targetValue <= 0) engine::LogError("ThresholdCounter: targetValue must be greater than 0!!!");
}

// With target 10, adding 25 in fixed mode passes 10 and keeps 15, so the next Add fires again;
// otherwise it passes 25 and keeps 0.
void ThresholdCounter::Add(float value) {
  _accumulated += value;
  _accumulatedForInt += value;
  if (_accumulated < _targetValue) return;
  if (_onThresholdReached) _onThresholdReached(_fixedValueMode ? _targetValue : _accumulated);
  PayWholeUnits();
  _accumulated = _fixedValueMode ? _accumulated - _targetValue : 0;
}
void ThresholdCounter::PayWholeUnits() {
  int whole = engine::FloorToInt(_accumulatedForInt);
  if (!_onThresholdReachedInt || whole <= 0) return;
  // Subtracted before the call, so a callback that adds more can't be paid the same units twice.
  // 2.7 pays 2 and keeps 0.7.
  _accumulatedForInt -= float(whole);
  _onThresholdReachedInt(whole);
}
void ThresholdCounter::FlushRemainingValues() {
  // Read before paying, which lowers the sum. 2.7 pays 2 and drops the rest, while a lone 0.7
  // stays.
  bool any = _accumulatedForInt >= 1;
  PayWholeUnits();
  if (any && _onThresholdReachedInt) _accumulatedForInt = 0;
}

// The span is computed unsigned because max - min can overflow int64_t. An empty or reversed range
// gives min.
int64_t MathHelper::RandomLong(int64_t min, int64_t max) {
  return max > min ? int64_t(uint64_t(min) + engine::random.Next() % (uint64_t(max) - uint64_t(min))) : min;
}

void ClipboardCopy::CopyToBuffer(const std::string& text) { engine::input.SetClipboard(text); }

engine::Vec3 AccelerationWebGL::GetAcceleration() {
  return _enabled ? engine::input.Acceleration() : engine::Vec3::Zero;
}

DESCRIBE(FPSLocker) { FIELDS(_targetFPS, _disableVSync); }

void FPSLocker::OnStart() {
  if (_disableVSync) engine::display.VSyncCount = 0;
  engine::display.TargetFrameRate = _targetFPS;
}

}  // namespace Kelto::Utils
