#pragma once
// How the game starts on a games portal, and in which language.

#include "foundation/singletons.h"

namespace Vandor::Yandex {

class YandexSetup : public Drav::SingletoneBase<YandexSetup> {
  CLASS(YandexSetup, engine::Component)
 protected:
  void OnCreate() override {
    if (!RemoveIfSurplus()) SetDontDestroyOnLoad();
  }
};

// Applies the saved settings again once the platform's language is known.
class YandexLanguageInit : public Drav::SingletoneBase<YandexLanguageInit> {
  CLASS(YandexLanguageInit, engine::Component)
 protected:
  void OnCreate() override;

 private:
  void Apply();
};

struct YandexUtility {  // would write to the browser's console, but does nothing
  static void ConsoleLog(const std::string&) {}
  static void ConsoleLogError(const std::string&) {}
};

}  // namespace Vandor::Yandex

namespace Drav {

using Vandor::Yandex::YandexUtility;

}  // namespace Drav
