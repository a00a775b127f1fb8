/*
 * Restores the game's settings once the platform is there, either at once or when its
 * initialization is announced, provided the platform names a language.
 */
#include "app/portal/portal_setup.h"

#include "app/portal/game_sdk.h"
#include "platform/game_control.h"

namespace Vandor::Yandex {

DESCRIBE(YandexSetup) {}
DESCRIBE(YandexLanguageInit) {}

void YandexLanguageInit::OnCreate() {
  if (RemoveIfSurplus()) return;
  SetDontDestroyOnLoad();
  if (Drav::GameSDK::CurrentPlatform)
    Apply();
  else
    Drav::YandexSDKEvents::OnPlatformInitialized.Add(this, &YandexLanguageInit::Apply);
}
void YandexLanguageInit::Apply() {
  // Unsubscribed first, so a later announcement doesn't restore the settings again.
  Drav::YandexSDKEvents::OnPlatformInitialized.Remove(this, &YandexLanguageInit::Apply);
  if (!Drav::GameSDK::CurrentPlatform->Lang.empty()) Drav::GameControl::RestoreSettings();
}

}  // namespace Vandor::Yandex
