/*
 * Runs an offer of help that is paid with crystals or an advert, or skipped. Both ways of paying
 * call OnFuelRepaired and then have the level repair the car, and the car's own restore event
 * closes the panel. Skipping and the end of an advert go to Finish directly, where only the first
 * ending counts.
 */
#include "level/ui/fitting_panels.h"

#include "data/player_data.h"
#include "economy/privileges.h"
#include "economy/shop/no_money_panel.h"
#include "foundation/text_helper.h"
#include "foundation/ui/toast.h"
#include "level/level_manager.h"
#include "platform/ads_manager.h"
#include "vehicle/fuel.h"
#include "vehicle/vehicle.h"
#include "vehicle_sim/vehicle_damage_controller.h"

namespace Drav::Gameplay::UI {

using Kelto::ShopSystem::NoMoneyPanel;
using VehicleManagment::LevelManager;

DESCRIBE(FittingPanel) { FIELDS(m_ButtonRepairAd, m_ButtonRepairCrystals, m_ButtonSkip); }
DESCRIBE(FittingFuel) { FIELD(m_Title); }
DESCRIBE(FittingRepair) {}

static void RepairCar(bool restoreNitroFuel) {  // an advert may outlast the level
  if (auto* level = EntryPoint::Get<LevelManager>()) level->Repair(true, false, true, restoreNitroFuel);
}

void FittingPanel::Initialize(Drav::VehicleManagment::Vehicle& vehicle) {
  // The panel closes after any repair, also one that was paid elsewhere.
  vehicle.DamageController->OnRestore.Add(this, [this](bool, bool, bool, bool) { Finish(); });
  m_ButtonSkip->Object().SetActive(false);
  m_ButtonRepairCrystals->SetText(TextLocalizePresets::GetCurrencyValueText(Price, "Hard"));
  m_ButtonRepairAd->OnClick.Add(this, &FittingPanel::ShowAd);
  m_ButtonRepairCrystals->OnClick.Add(this, &FittingPanel::Repair);
  m_ButtonSkip->OnClick.Add(this, &FittingPanel::Skip);
}
void FittingFuel::Initialize(Drav::VehicleManagment::Vehicle& vehicle) {
  FittingPanel::Initialize(vehicle);
  m_Title->Show(vehicle.EngineFuel->GetTextDry());
}
BasePanel& FittingPanel::Open() {
  BasePanel::Open();
  StartRoutine(ShowSkipLater());
  return *this;
}
engine::Routine FittingPanel::ShowSkipLater() {
  co_await engine::Delay(3);
  m_ButtonSkip->Object().SetActive(true);
}
void FittingPanel::Finish() {
  if (std::exchange(m_Finished, true)) return;
  // The callback is copied and the panel held by a Ref, because the callback may destroy the panel
  // together with the function that is running. Close is reached only if the panel has survived.
  engine::Ref<FittingPanel> panel = this;
  if (auto closed = OnClosePanel) closed();  // may destroy it
  if (panel) panel->Close();
}
void FittingPanel::Skip() {
  if (OnSkipPanel) OnSkipPanel();
  Finish();
}
void FittingPanel::Repair() {
  // The price is taken first: with too few crystals nothing is repaired and the offer stays open.
  if (!PlayerData::Crystals().TrySpend(Price)) {
    NoMoneyPanel::Display(NoMoneyPanel::TypePanel::Hard);
    return;
  }
  if (OnFuelRepaired) OnFuelRepaired();
  RepairCar(true);
}
void FittingPanel::ShowAd() {
  const engine::Ref ads = AdsManager::Instance();
  if (!ads->Rewarded.IsReady()) return;
  engine::Ref<FittingPanel> panel = this;
  // An advert may outlast the panel, so the callbacks test a Ref instead of using this. The repair
  // does not depend on the panel.
  auto finish = [panel] {
    if (panel) panel->Finish();
  };
  auto rewarded = [panel] {
    if (panel && panel->OnFuelRepaired) panel->OnFuelRepaired();
    RepairCar(false);
  };
  ads->Rewarded.Show(Placement(), {}, finish, rewarded, finish);
}

}  // namespace Drav::Gameplay::UI
