/*
 * Keeps two sums of the same values: one is compared with the target, the other holds units for
 * the whole-number callback. Reaching the target triggers both callbacks, the float one first.
 */
#include "foundation/threshold_counter.h"

#include "engine/core/log.h"
#include "engine/math/scalar.h"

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

void ThresholdCounter::Add(float value) {
  _accumulated += value;
  _accumulatedForInt += value;
  if (_accumulated < _targetValue) return;
  if (_onThresholdReached) _onThresholdReached(_fixedValueMode ? _targetValue : _accumulated);
  PayWholeUnits();
  // Lowered only after the callbacks, which still see the full sum. With target 10 in fixed mode,
  // adding 35 reports 10 once and keeps 25.
  _accumulated = _fixedValueMode ? _accumulated - _targetValue : 0;
}
void ThresholdCounter::PayWholeUnits() {
  int whole = engine::FloorToInt(_accumulatedForInt);
  if (!_onThresholdReachedInt || whole <= 0) return;
  _accumulatedForInt -= float(whole);
  _onThresholdReachedInt(whole);
}
void ThresholdCounter::FlushRemainingValues() {
  // Clears the fraction only if units were due: 2.7 pays 2 and drops 0.7, but 0.7 alone stays.
  bool any = _accumulatedForInt >= 1;
  PayWholeUnits();
  if (any && _onThresholdReachedInt) _accumulatedForInt = 0;
}

}  // namespace Kelto::Utils
