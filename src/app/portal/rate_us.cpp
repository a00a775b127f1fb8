/*
 * Takes the page's answers about rating as text, turns them into flags and passes the result on as
 * an event. YandexRateUs works apart from these flags: its Rate opens no dialog and reports
 * success at once.
 */
#include "app/portal/rate_us.h"

#include "app/portal/game_sdk.h"
#include "platform/bridge/remote_config_module.h"

namespace Vandor::Yandex {

DESCRIBE(RateUsCallbacks) { METHOD(SetCanRate), METHOD(SetRateResult); }

void RateUsCallbacks::SetCanRate(std::string text) {
  if (auto value = Spanlet::Modules::RemoteConfig::ParseFlagBool(text))
    IsCanRate = *value;
  else
    engine::LogInfo("RateUsCallbacks: Can't parse {} to bool", text);
  IsInitialized = true;
}
void RateUsCallbacks::SetRateResult(std::string text) {
  if (auto value = Spanlet::Modules::RemoteConfig::ParseFlagBool(text))
    ReteResult = *value;
  else
    engine::LogInfo("SetRateResult: Can't parse {} to bool", text);
  // Set even when the text can't be parsed; the event then carries the earlier value, which is
  // false at first.
  IsReceivedRateResult = true;
  Drav::YandexSDKEvents::OnRateDialogResult(ReteResult);
}
engine::Task<bool> YandexRateUs::Rate() {
  engine::LogInfo("YandexRateUs: Rate called in editor");
  co_return true;
}
void YandexRateUs::Log(const std::string& message) {
  if (Logging) engine::LogInfo("[YandexRateUs] {}", message);
}

}  // namespace Vandor::Yandex
