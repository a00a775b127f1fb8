/*
 * Fills the static state of GameSDK, first the platform and then the player, and raises an event
 * after each. The platform should come first, because IsFromRussia reads its language and is false
 * until then. The callbacks at the end turn text answers into events that carry a bool.
 */
#include "app/portal/game_sdk.h"

#include <stdexcept>

#include "data/local_user_identity.h"
#include "platform/bridge/device.h"

namespace Vandor::YandexGames {

DESCRIBE(PlatformInfo) { FIELDS(IsDesktop, IsMobile, IsTablet, IsTV, Lang); }
DESCRIBE(User) { FIELDS(UniqueID, Name, PhotoUrl, IsLite, PlayingStatus); }
DESCRIBE(YandexSDKCallbacks) { METHOD(CanShowShortcutDialogResult), METHOD(ShowShortcutDialogResult); }

static const char* YesNo(bool value) { return value ? "True" : "False"; }
std::string PlatformInfo::ToString() const {
  return fmt::format("IsDesktop: {}, IsMobile: {}, IsTablet: {}, IsTV: {}, Lang: {}", YesNo(IsDesktop), YesNo(IsMobile),
                     YesNo(IsTablet), YesNo(IsTV), Lang);
}
std::string User::ToString() const {
  return fmt::format("IsLite: {}, Name: {}, PhotoUrl: {}, PlayingStatus: {}, IsFromRussia: {}", YesNo(IsLite), Name,
                     PhotoUrl, engine::EnumText(PlayingStatus), YesNo(GameSDK::IsFromRussia()));
}

void GameSDK::Log(const std::string& message) {
  if (Logging) engine::LogInfo("[GameSDK] {}", message);
}

void GameSDK::InitializePlatform() {
  // A second call finds the existing object and adds no other. It persists so that calls by its
  // name still reach it after a change of scene.
  if (!engine::world.FindFirst<YandexSDKCallbacks>()) {
    engine::SceneObject& object = engine::world.Create(YandexSDKConstants::SDK_CALLBACKS_OBJECT_NAME);
    object.Add<YandexSDKCallbacks>();
    object.Persist();
  }
  Log("InitializePlatform");
  PlatformInfo info;
  info.Lang = Drav::XPlatform::GetLanguageIsoCode();
  info.IsMobile = true;
  // Stored before the event is raised, so that handlers can already read it.
  CurrentPlatform = info;
  YandexSDKEvents::OnPlatformInitialized();
  Log("InitializePlatform, parsed successfully, platform: " + info.ToString());
}

engine::Task<void> GameSDK::AuthorizeUser() {
  Log("AuthorizeUser");
  std::string failure;
  try {
    using Identity = Network::Client::Data::GoogleLocalUserIdentity;
    bool signedIn = co_await Identity::AuthenticateAsync();
    User user;
    // A refused sign-in is no error: the user becomes a guest with an empty id, and OnAuth is
    // still raised.
    user.IsLite = !signedIn;
    if (signedIn) user.UniqueID = co_await Identity::GetGoogleId();
    CurrentUser = user;
    IsAuthorized = signedIn;
    YandexSDKEvents::OnAuth();
    Log(fmt::format("AuthorizeUser, parsed successfully, user authorized: {}, user: {}", YesNo(IsAuthorized),
                    user.ToString()));
  } catch (const std::exception& error) {
    // This also catches what an OnAuth handler throws, and by then CurrentUser and IsAuthorized
    // are already set.
    failure = error.what();
  }
  if (!failure.empty()) throw std::runtime_error("AuthorizeUser, error: " + failure);
}

void YandexSDKCallbacks::CanShowShortcutDialogResult(std::string canShow) {
  GameSDK::Log("YandexSDKCallbacks, CanShowShortcutDialogResult, canShow: " + canShow);
  // Only the exact text "true" counts as yes; "True" or "1" gives false.
  YandexSDKEvents::OnCanShowShortcutDialogResult(canShow == "true");
}
void YandexSDKCallbacks::ShowShortcutDialogResult(std::string outcome) {
  GameSDK::Log("YandexSDKCallbacks, ShowShortcutDialogResult, outcome: " + outcome);
  YandexSDKEvents::OnShowShortcutDialogResult(outcome == "true");
}

}  // namespace Vandor::YandexGames
