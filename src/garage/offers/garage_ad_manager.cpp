/*
 * Runs the garage's advert timer as a routine that starts each time the component is enabled. It
 * waits for the rest of the interval, then until the player isn't busy, shows the advert and
 * begins anew. The start of the interval is static, so it outlives the component and a new visit
 * goes on with the old count.
 */
#include "garage/offers/garage_ad_manager.h"

#include "app/data_transfer.h"
#include "app/panels/settings_panel.h"
#include "economy/universal_reward.h"
#include "garage/ui_garage_controller.h"
#include "level/room/level_room_manager.h"
#include "platform/ads_manager.h"

namespace Drav::UI {

DESCRIBE(GarageAdManager) {}

bool GarageAdManager::IsPlayerBusy() {
  const engine::Ref garage = EntryPoint::Get<Garage::UI::UiGarageController>();
  if (!garage->OpenedOnlyMainPanel() || UniversalReward::IsActive()) return true;
  // Any of these may be null, which counts as not open.
  BasePanel* panels[] = {garage->LabelPanel.get(), garage->TelegramPanel.get(),
                         engine::world.FindFirst<GameSettings::SettingPanel>()};
  return std::ranges::any_of(panels, [](BasePanel* panel) { return panel && panel->IsOpen(); });
}
engine::Routine GarageAdManager::CountDown() {
  for (s_Since = s_Since.value_or(engine::loop.Time.Real);; s_Since = engine::loop.Time.Real) {
    // If the interval began at 250 seconds and it is now 400, 150 of the 300 seconds are left to
    // wait.
    co_await engine::Delay(double(AD_INTERVAL_SECONDS) - (engine::loop.Time.Real - *s_Since));
    if (::Multiplayer::Gameplay::BackgroundMultiplayerManager::Instance() || DataTransfer::IsCarRepairShop())
      co_return;  // the player is only here for a moment between drives
    co_await engine::Until([] { return !IsPlayerBusy(); });
    if (auto* ads = AdsManager::Instance()) ads->Interstitial.Show("garage_ad");
  }
}

}  // namespace Drav::UI
