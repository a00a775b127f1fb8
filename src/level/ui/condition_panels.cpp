#include "level/ui/condition_panels.h"

#include "engine/text/localization.h"
#include "foundation/game_settings.h"
#include "level/level_manager.h"
#include "level/ui/fitting_panels.h"
#include "vehicle/fuel.h"
#include "vehicle/gameplay_events.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/damageable_object.h"

namespace Drav::Gameplay::UI {

using Events::GameplayEvents;
using VehicleManagment::LevelManager;

DESCRIBE(Speedometr) { FIELDS(m_SpeedText, m_EnduranceText, m_UpdateRate); }
DESCRIBE(VehicleDashboardUI) { FIELDS(m_FuelBarSlider, m_NitroBarSlider, m_FuelBar, m_NitroBar, m_HintsForPc); }
DESCRIBE(VehicleConditionPanel) { FIELDS(ButtonDriftMode, m_Speedometr, m_VehicleDashboardUI); }
DESCRIBE(VehicleDestroyedPanel) { FIELDS(m_TextDescription, m_AdditionalElements); }

static double Now() { return engine::loop.Time.Unscaled; }

// ---- Offers of help ----

void OfferSchedule::Want(double now) {
  if (m_OnScreen || m_At >= 0 || m_Declines > 1 || now < m_BlockedUntil) return;
  m_At = now + double(m_Declines == 1 ? DelayAfterDecline : FirstDelay);
}
bool OfferSchedule::IsDue(double now) {
  if (m_At < 0 || now < m_At) return false;
  m_At = -1;
  return true;
}
void OfferSchedule::Declined(double now) {
  if (++m_Declines == 1) m_At = now + double(DelayAfterDecline);
}
void OfferSchedule::Helped(double now) {
  Reset();
  m_OnScreen = false;
  m_BlockedUntil = now + double(BlockAfterHelp);
}

// Both offers are the same but for their panel.
template <class Panel, class Owner> static void ShowOffer(Owner& owner, OfferSchedule& offer, Vehicle& vehicle) {
  if (offer.IsOnScreen()) return;
  Panel& panel = Drav::UI::Panels::New<Panel>();
  panel.Initialize(vehicle);
  offer.Shown();
  panel.OnClosePanel = [owner = engine::Ref(&owner), &offer, shown = engine::Ref(&panel)] {
    if (owner) offer.Closed();
    if (shown) engine::world.Destroy(&shown->Object());
  };
  panel.OnSkipPanel = [owner = engine::Ref(&owner), &offer] {
    if (owner) offer.Declined(Now());
  };
  panel.OnRepaired = [owner = engine::Ref(&owner), &offer] {
    if (owner) offer.Helped(Now());
  };
  panel.Open();
}

// ---- Speed and endurance ----

void Speedometr::Init(Vehicle* vehicle) {
  m_Vehicle = vehicle;
  m_Frames = 0;
  auto* engine = vehicle && vehicle->CarController ? vehicle->CarController->EngineDamageableObject.get() : nullptr;
  m_MaxEndurance = m_CurrentEndurance = engine ? engine->Health : 0;
}
void Speedometr::Invoke() {
  if (!m_Vehicle || !m_Vehicle->CarController) return;
  if (m_Frames++ % std::max(1, m_UpdateRate) == 0) {
    m_SpeedText->Show(std::to_string(int(m_Vehicle->CarController->CurrentSpeed * 3.6f)));
    ShowEndurance();
  }
  if (m_Offer.IsDue(Now()) && m_Procent < 1) TryShowRepairPanelAsync();
}
void Speedometr::ShowEndurance() {
  auto* engine = m_Vehicle->CarController->EngineDamageableObject.get();
  if (!engine || m_MaxEndurance <= 0) return;
  m_CurrentEndurance = engine->Health;
  m_Procent = std::max(0, int(m_CurrentEndurance / m_MaxEndurance * 100));
  m_EnduranceText->Show(engine::FormatText("{0}%", m_Procent));
  auto color = [](uint32_t value) { return engine::ui::Tint(value); };
  m_EnduranceText->SetColor(m_Procent >= 60   ? engine::ui::White
                            : m_Procent >= 20 ? color(0xFF2EC5FFu)
                                              : color(0xFF7F8EFFu));
  if (m_Procent >= 60) m_Offer.Reset();
  if (m_Procent < 1) m_Offer.Want(Now());
}
void Speedometr::TryShowRepairPanelAsync() {
  if (m_Vehicle) ShowOffer<FittingRepair>(*this, m_Offer, *m_Vehicle);
}

// ---- Tanks ----

void VehicleDashboardUI::Init(Vehicle* vehicle, bool isMobile) {
  m_Vehicle = vehicle;
  m_FuelBar->SetActive(vehicle && vehicle->EngineFuel);
  m_NitroBar->SetActive(vehicle && vehicle->NitroFuel);
  ShowPcHints(!isMobile);
}
void VehicleDashboardUI::ShowPcHints(bool shown) {
  for (auto& hint : m_HintsForPc)
    if (hint) hint->SetActive(shown);
}
void VehicleDashboardUI::Invoke() {
  if (!m_Vehicle) return;
  if (m_Vehicle->NitroFuel) m_NitroBarSlider->Set(engine::Clamp01(m_Vehicle->NitroFuel->FuelPercent()));
  if (!m_Vehicle->EngineFuel) return;
  float fuel = engine::Clamp01(m_Vehicle->EngineFuel->FuelPercent());
  m_FuelBarSlider->Set(fuel);
  if (fuel == 0) m_Offer.Want(Now());
  if (m_Offer.IsDue(Now()) && fuel == 0) TryShowFuelEmptyPanelAsync();
}
void VehicleDashboardUI::TryShowFuelEmptyPanelAsync() {
  if (m_Vehicle) ShowOffer<FittingFuel>(*this, m_Offer, *m_Vehicle);
}

// ---- The panel around both ----

void VehicleConditionPanel::OnStart() { WaitForVehicle().Detach(); }
engine::Task<void> VehicleConditionPanel::WaitForVehicle() {
  m_LevelManager = EntryPoint::Get<LevelManager>();
  if (!m_LevelManager) co_return;
  co_await engine::Until([this] { return m_LevelManager && m_LevelManager->SelectedVehicle; }, LifeToken());
  InitVehicle(*m_LevelManager->SelectedVehicle);
  GameplayEvents::OnSetNewVehicle.Add(this, &VehicleConditionPanel::InitVehicle);
}
void VehicleConditionPanel::InitVehicle(Vehicle&) {
  m_Vehicle = m_LevelManager->SelectedVehicle;
  bool isMobile = Kiv::GameSettings::IsMobilePlatform();
  m_Speedometr->Init(m_Vehicle.get());
  m_VehicleDashboardUI->Init(m_Vehicle.get(), isMobile);
  if (isMobile || !m_Vehicle) return;
  ButtonDriftMode->Object().SetActive(m_Vehicle->CarController && m_Vehicle->CarController->CanUsePhysicsDrift());
  UpdateButtonDriftMode();
}
void VehicleConditionPanel::UpdateButtonDriftMode() {
  if (m_Vehicle && m_Vehicle->CarController)
    ButtonDriftMode->SetSelected(m_Vehicle->CarController->IsUsedPhysicsDrift());
}
void VehicleConditionPanel::OnUpdate() {
  if (!m_Vehicle) return;
  m_Speedometr->Invoke();
  m_VehicleDashboardUI->Invoke();
}

// ---- Out of order ----

void VehicleDestroyedPanel::OnCreate() {
  SetElements(false);
  Start().Detach();
}
engine::Task<void> VehicleDestroyedPanel::Start() {
  m_LevelManager = EntryPoint::Get<LevelManager>();
  if (!m_LevelManager) co_return;
  co_await engine::Until([this] { return m_LevelManager && m_LevelManager->SelectedVehicle; }, LifeToken());
  GameplayEvents::OnVehicleDestroyed.Add(this, &VehicleDestroyedPanel::VehicleDestroyed);
  GameplayEvents::OnVehicleFuelEmpty.Add(this, &VehicleDestroyedPanel::VehicleEngineFuelEmpty);
  GameplayEvents::OnVehicleRepair.Add(this, &VehicleDestroyedPanel::VehicleRepair);
  GameplayEvents::OnSetNewVehicle.Add(this, &VehicleDestroyedPanel::SetNewVehicle);
  SetNewVehicle(*m_LevelManager->SelectedVehicle);
}
bool VehicleDestroyedPanel::Concerns(Vehicle& vehicle) const {
  return !IsOpen() && m_LevelManager && m_LevelManager->SelectedVehicle == &vehicle;
}
void VehicleDestroyedPanel::Show(Vehicle& vehicle, const std::string& description) {
  m_TextDescription->Show(description);
  m_CurrentVehicle = vehicle;
  Open();
}
void VehicleDestroyedPanel::VehicleDestroyed(Vehicle& vehicle) {
  if (Concerns(vehicle)) Show(vehicle, engine::Translate("key_your_vehicle_is_out_of_order"));
}
void VehicleDestroyedPanel::VehicleEngineFuelEmpty(Vehicle& vehicle) {
  if (Concerns(vehicle) && vehicle.EngineFuel) Show(vehicle, vehicle.EngineFuel->GetTextNotEnoughFuel());
}
void VehicleDestroyedPanel::VehicleRepair(Vehicle& vehicle) {
  if (m_CurrentVehicle == &vehicle) Close();
}
void VehicleDestroyedPanel::SetNewVehicle(Vehicle& vehicle) {
  if (IsOpen()) Close();
  if (vehicle.EngineFuel && vehicle.EngineFuel->IsEmpty)
    VehicleEngineFuelEmpty(vehicle);
  else if (vehicle.IsDead)
    VehicleDestroyed(vehicle);
}
void VehicleDestroyedPanel::SetElements(bool shown) {
  for (auto& element : m_AdditionalElements)
    if (element) element->SetActive(shown);
}
BasePanel& VehicleDestroyedPanel::Open() {
  BasePanel::Open();
  SetElements(true);
  return *this;
}
void VehicleDestroyedPanel::Close() {
  m_CurrentVehicle = nullptr;
  SetElements(false);
  BasePanel::Close();
}

}  // namespace Drav::Gameplay::UI
