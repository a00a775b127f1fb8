#pragma once
// The player and his platform: its description, and the player that it signed in. Without a sign-in the player is a
// guest.
#include "engine/scene/scene.h"

namespace Vandor::YandexGames {

class PlatformInfo {
  CLASS(PlatformInfo, void)
 public:
  bool IsDesktop = false, IsMobile = false, IsTablet = false, IsTV = false;
  std::string Lang;  // two letters
  bool IsMobileOrTablet() const { return IsMobile || IsTablet; }
  std::string ToString() const;
};

enum class PlayingStatus : int32_t { unknown = 0, paying = 1, partially_paying = 2, not_paying = 3 };
ENUM(PlayingStatus, unknown, paying, partially_paying, not_paying)

class User {
  CLASS(User, void)
 public:
  std::string UniqueID, Name, PhotoUrl;
  bool IsLite = true;  // a guest
  YandexGames::PlayingStatus PlayingStatus = YandexGames::PlayingStatus::unknown;
  std::string ToString() const;  // without the id, which is as good as a password
};

struct YandexSDKEvents {
  static inline engine::Event<> OnAuth, OnPlatformInitialized;
  static inline engine::Event<bool> OnCanShowShortcutDialogResult, OnShowShortcutDialogResult, OnRateDialogResult;
};

struct YandexSDKConstants {
  static constexpr const char* SDK_CALLBACKS_OBJECT_NAME = "YandexSDKCallbacks";
  static constexpr const char *USER_PHOTO_SIZE_SMALL = "small", *USER_PHOTO_SIZE_MEDIUM = "medium",
                              *USER_PHOTO_SIZE_LARGE = "large";
  static constexpr const char* CODE_LANGUAGE_RUSSIA = "ru";
  static constexpr float OPERATION_TIMEOUT_IN_SEC = 10;
};

class GameSDK {
 public:
  static void InitializePlatform();
  static bool HasPlayer() { return true; }
  static engine::Task<void> AuthorizeUser();  // a refused sign-in gives a guest; throws std::runtime_error
  static engine::Task<bool> CanShowShortcutDialog() { co_return false; }
  static engine::Task<bool> ShowShortcutDialog() { co_return false; }
  static void Log(const std::string& message);
  static bool IsFromRussia() {
    return CurrentPlatform && CurrentPlatform->Lang == YandexSDKConstants::CODE_LANGUAGE_RUSSIA;
  }

  static inline bool IsAuthorized = false, IsGuest = false, Logging = true;
  static inline std::optional<User> CurrentUser;
  static inline std::optional<PlatformInfo> CurrentPlatform;
};

// A portal's page calls these functions by the object's name.
class YandexSDKCallbacks : public engine::Component {
  CLASS(YandexSDKCallbacks, engine::Component)
 public:
  void CanShowShortcutDialogResult(std::string canShow);
  void ShowShortcutDialogResult(std::string outcome);
};

}  // namespace Vandor::YandexGames

namespace Drav {
using Vandor::YandexGames::GameSDK;
using Vandor::YandexGames::YandexSDKEvents;
}  // namespace Drav
