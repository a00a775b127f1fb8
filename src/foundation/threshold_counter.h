#pragma once
// Adds values up and tells when they reach the target, once for each Add.
#include <functional>

namespace Kelto::Utils {

class ThresholdCounter {
 public:
  // In fixed mode the callback gets the target value, and the rest is kept. Otherwise it gets the whole sum.
  // The whole-number callback gets the units that were added since it was last called.
  ThresholdCounter(float targetValue, bool fixedValueMode, std::function<void(float)> onThresholdReached,
                   std::function<void(int)> onThresholdReachedInt = {});
  static ThresholdCounter CreateWithFloatCallback(float targetValue, bool fixedValueMode,
                                                  std::function<void(float)> call) {
    return ThresholdCounter(targetValue, fixedValueMode, std::move(call));
  }
  static ThresholdCounter CreateWithIntCallback(float targetValue, bool fixedValueMode, std::function<void(int)> call) {
    return ThresholdCounter(targetValue, fixedValueMode, {}, std::move(call));
  }
  void Add(float value);
  void Reset() { _accumulated = _accumulatedForInt = 0; }
  void FlushRemainingValues();  // passes whole units that were not paid yet
  float Accumulated() const { return _accumulated; }

 private:
  void PayWholeUnits();
  float _targetValue;
  bool _fixedValueMode;
  std::function<void(float)> _onThresholdReached;
  std::function<void(int)> _onThresholdReachedInt;
  float _accumulated = 0, _accumulatedForInt = 0;
};

}  // namespace Kelto::Utils

namespace Drav {
using Kelto::Utils::ThresholdCounter;
}
