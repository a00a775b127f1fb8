#pragma once
// A games portal's rating dialog.
#include "engine/scene/scene.h"

namespace Vandor::Yandex {

// Ready, but no scene has it yet.
class RateUsCallbacks : public engine::Component {  // called by the page
  CLASS(RateUsCallbacks, engine::Component)
 public:
  bool IsCanRate = false, ReteResult = false, IsReceivedRateResult = false, IsInitialized = false;
  void SetCanRate(std::string text);
  void SetRateResult(std::string text);

 protected:
  void OnCreate() override { Object().Persist(); }
};
struct YandexRateUs {
  static inline bool Logging = true;
  static void Initialize() {}
  static bool IsInitialized() { return false; }
  static bool IsCanRate() { return false; }
  static engine::Task<bool> Rate();
  static void Log(const std::string& message);
};

}  // namespace Vandor::Yandex

namespace Drav {

using Vandor::Yandex::YandexRateUs;

}  // namespace Drav
