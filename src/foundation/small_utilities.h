#pragma once
// Counters that fire at a threshold, keyed lists of configuration assets, and the device's small services.
#include <functional>
#include <string>
#include <vector>

#include "engine/core/random.h"
#include "engine/scene/scene.h"

namespace Kelto::Utils {

struct AsyncTaskHelper {
  // Ends the running job; true when there was one. CancelSource::Restart ends it and gives the token of the next.
  static bool CancelDispose(engine::CancelSource& source) {
    bool active = source.Active();
    source.Cancel();
    return active;
  }
};

// Adds values up and tells when they reach the target, once for each Add.
class ThresholdCounter {
 public:
  // Fixed: each firing passes the target and keeps the rest. Otherwise it passes the whole sum and starts from 0.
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

// The elements of a configuration asset, found by their key. Subclasses say how an element compares with a key.
template <class T, class TKey> class ListDatacards {
 public:
  virtual ~ListDatacards() = default;
  const std::vector<engine::Ref<T>>& Objects() const { return _objects; }
  T* Find(const TKey& id, int* index = nullptr) const {
    if (index) *index = -1;
    for (size_t i = 0; i < _objects.size(); ++i) {
      if (!_objects[i] || !Compare(*_objects[i], id)) continue;
      if (index) *index = int(i);
      return _objects[i].get();
    }
    return nullptr;
  }
  template <class F> void ForEach(F action) const {
    for (size_t i = 0; i < _objects.size(); ++i) {
      if (_objects[i])
        action(*_objects[i]);
      else
        engine::LogError("Error ForEach List Datacards!!! Null Ref index ({}) - Name: {}", i, ListName());
    }
  }

 protected:
  virtual bool Compare(const T& obj, const TKey& key) const = 0;
  virtual std::string ListName() const { return typeid(*this).name(); }
  std::vector<engine::Ref<T>> _objects;
};

struct MathHelper {
  static void CheckAndFixIsFinite(float& value) {
    if (!std::isfinite(value)) value = 0;
  }
  static int64_t RandomLong(int64_t min, int64_t max);  // max is never drawn
};

struct ClipboardCopy {
  static void CopyToBuffer(const std::string& text);
};

// The device's tilt, while somebody has asked for it.
class AccelerationWebGL {
 public:
  static void Enable() { _enabled = true; }
  static void Disable() { _enabled = false; }
  static engine::Vec3 GetAcceleration();

 private:
  static inline bool _enabled = false;
};

// Sets the frame rate of its scene.
class FPSLocker : public engine::Component {
  CLASS(FPSLocker, engine::Component)
 protected:
  void OnStart() override;

 private:
  int _targetFPS = -1;  // -1: the platform's own
  bool _disableVSync = true;
};

}  // namespace Kelto::Utils

namespace Drav {
using Kelto::Utils::ListDatacards;
using Kelto::Utils::ThresholdCounter;
}  // namespace Drav
