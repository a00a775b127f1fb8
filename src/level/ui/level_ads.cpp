#include "level/ui/level_ads.h"

#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "level/level_manager.h"
#include "level/ui/select_vehicle_panel.h"
#include "level/ui/ui_manager.h"
#include "platform/ads_manager.h"
#include "platform/bridge/remote_config.h"
#include "records/remote_settings.h"

namespace Drav::Gameplay::Ad {

DESCRIBE(FullScreenAdPanel) { FIELDS(m_TextTitle, m_ButtonClose); }

void FullScreenAdPanel::EnableButtonCloseWithText(const std::string& text, std::function<void()> onClick) {
  SetTextButton(text);
  m_Click.Disconnect();
  m_Click = m_ButtonClose->OnClick.Add(this, std::move(onClick));
  m_ButtonClose->Object().SetActive(true);
}

}  // namespace Drav::Gameplay::Ad

namespace Drav::Gameplay::Advertisements {

using engine::Translate;
using VehicleManagment::DriverHold;

DESCRIBE(LevelAdManager) {}

void RepairForAdvert(LevelManager& level, RepairAdvert kind, const std::string& placement, std::function<void()> then) {
  const engine::Ref ads = AdsManager::Instance();
  auto repair = [level = engine::Ref(&level), then] {
    if (level) level->Repair(true, false, true, true);
    if (then) then();
  };
  if (kind == RepairAdvert::Interstitial)
    ads->Interstitial.Show(placement, repair, repair);
  else
    ads->Rewarded.Show(placement, {}, then, repair, then);
}

void LevelAdManager::Initialize() {
  HoldCarDuringAdverts();
  if (TryInitFullScreenAd()) StartRoutine(RunFullScreenAd());
}

void LevelAdManager::HoldCarDuringAdverts() {
  const engine::Ref ads = AdsManager::Instance();
  for (auto* opened : {&ads->Interstitial.OnOpen, &ads->Rewarded.OnOpen})
    opened->Add(this, [this] { m_Hold = EntryPoint::Get<LevelManager>()->Take(DriverHold::Road); });
  for (auto* closed : {&ads->Interstitial.OnClose, &ads->Interstitial.OnError, &ads->Rewarded.OnRewarded,
                       &ads->Rewarded.OnClose, &ads->Rewarded.OnError})
    closed->Add(this, [this] { m_Hold = {}; });
}

bool LevelAdManager::TryInitFullScreenAd() {
  std::vector<std::string> names;
  try {
    m_FullScreenAdInterval =
        RemoteConfig::Get(GameConstants::RC_NAME_GAMEPLAY_FULL_SCREEN_AD_INTERVAL, m_FullScreenAdInterval);
    RemoteConfigExtensions::TryGetParts(GameConstants::RC_NAME_GAMEPLAY_FULL_SCREEN_AD_MODES,
                                        GameConstants::RC_DEFAULT_GAMEPLAY_FULL_SCREEN_AD_MODES,
                                        GameConstants::RC_SEPARATOR, names);
  } catch (const std::exception& error) {
    engine::LogInfo("LevelAdManager: TryInitFullScreenAd exception {}", error.what());
    return false;
  }
  for (SceneMode mode : {SceneMode::Single, SceneMode::Multiplayer})
    if (std::ranges::any_of(names,
                            [&](auto& name) { return engine::EqualsIgnoringCase(name, engine::EnumText(mode)); }))
      m_FullScreenAdModes.push_back(mode);
  return m_FullScreenAdInterval > 0 &&
         std::ranges::count(m_FullScreenAdModes, EntryPoint::Get<LevelManager>()->CurrentMode) > 0;
}

bool LevelAdManager::MayInterrupt() const {
  const engine::Ref hud = EntryPoint::Get<UI::UiManager>();
  const engine::Ref ads = AdsManager::Instance();
  return !hud->PausePanel->IsOpen() && !hud->SelectVehiclePanel->IsOpen() && !ads->IsAdOnScreen() &&
         ads->Interstitial.IsReady() && !AdsManager::IsAllAdsRemoved() && !AdsManager::IsInterstitialAdsRemoved();
}

engine::Routine LevelAdManager::RunFullScreenAd() {
  while (true) {
    co_await engine::Delay(m_FullScreenAdInterval);
    if (!MayInterrupt()) continue;
    auto& level = *EntryPoint::Get<LevelManager>();
    auto hold = level.Take(DriverHold::Driving | DriverHold::Shortcuts | DriverHold::Time);

    auto& panel = Drav::UI::Panels::Open<Ad::FullScreenAdPanel>();
    panel.DisableButtonClose();
    for (int seconds : {2, 1}) {
      panel.SetTextTitle(engine::FormatText(Translate("key_ad_in_{0}"), seconds));
      co_await engine::Delay(1, engine::Clock::Real);
    }
    panel.EnableButtonCloseWithText(Translate("key_loading_advertisement"), [&panel] { panel.Close(); });
    AdsManager::Instance()->Interstitial.Show("level_ad");
    panel.SetTextTitle(Translate("key_pause"));
    panel.SetTextButton(Translate("key_tap_to_continue"));
    co_await engine::Until([&panel] { return !panel.IsOpen(); });
    hold = {};
  }
}

}  // namespace Drav::Gameplay::Advertisements
