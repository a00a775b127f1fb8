#pragma once
// For tests: the application as it is before its start, in a world that answers at once and shows nothing.
#include <ctime>

#include "app/services.h"
#include "engine/core/reset.h"

namespace Drav::Testing {

inline AppServices QuietServices() {
  AppServices quiet;
  quiet.IsPlatformReady = [] { return true; };
  quiet.IsAuthorized = quiet.IsNetworkConnected = quiet.IsOutdated = [] { return false; };
  quiet.PlatformLanguage = [] { return std::string(); };
  quiet.InitializePlatform = quiet.InitializeRateUs = quiet.RemoveBootScreen = [] {};
  quiet.MarkGameReady = quiet.MarkGameplayStart = quiet.MarkGameplayStop = [] {};
  quiet.AuthorizeUser = quiet.InitializeIdentity = quiet.PrepareTexts = [] { return engine::Task<void>(); };
  quiet.ShowInterstitial = [](std::string) { return engine::Task<void>(); };
  quiet.Ping = [](std::string, int) -> engine::Task<bool> { co_return true; };
  quiet.AskServerTime = []() -> engine::Task<std::optional<int64_t>> { co_return std::time(nullptr); };
  quiet.ShowInformation = [](std::string, std::string, std::function<void()>) {};
  quiet.ShowToast = [](std::string, float) {};
  return quiet;
}

// Tests above the application call FreshGame (client/testing.h), which includes this.
inline void FreshApplication() {
  services = QuietServices();
  engine::AtReset::CallAll();
}

}  // namespace Drav::Testing
