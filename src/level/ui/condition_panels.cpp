#include "level/ui/condition_panels.h"

#include "engine/text/localization.h"
#include "engine/ui/theme.h"
#include "foundation/controls/controls.h"
#include "foundation/game_settings.h"
#include "foundation/ui/toast.h"
#include "level/clear_road.h"
#include "level/interaction.h"
#include "level/level_manager.h"
#include "level/ui/fitting_panels.h"
#include "level/ui/ui_manager.h"
#include "records/content_addresses.h"
#include "vehicle/fuel.h"
#include "vehicle/gameplay_events.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/damageable_object.h"
#include "vehicle_sim/vehicle_damage_controller.h"

namespace Drav::Gameplay::UI {

using Events::GameplayEvents;
using VehicleManagment::LevelManager;

DESCRIBE(Speedometr) { FIELDS(m_SpeedText, m_EnduranceText, m_IconEndurance, m_UpdateRate); }
DESCRIBE(VehicleDashboardUI) { FIELDS(m_FuelBarSlider, m_NitroBarSlider, m_FuelBar, m_NitroBar, m_HintsForPc); }
DESCRIBE(VehicleConditionPanel) {
  FIELDS(ButtonDriftMode, ImageButtonDriftMode, m_PhysicsDriftSprite, m_PhysicsDefaultSprite, m_Speedometr,
         m_VehicleDashboardUI);
}
DESCRIBE(VehicleDestroyedPanel) {
  FIELDS(m_TextDescription, m_Help, m_HelpKey, m_AdditionalElements);
  METHOD(OfferHelp);
}

static double Now() { return engine::loop.Time.Unscaled; }

void OfferSchedule::Want(double now) {
  if (m_OnScreen || m_At >= 0 || m_Declines > 1 || now < m_BlockedUntil) return;
  m_At = now + double(m_Declines == 1 ? DelayAfterDecline : FirstDelay);
}
bool OfferSchedule::IsDue(double now) {
  if (m_At < 0 || now < m_At) return false;
  m_At = -1;
  return true;
}
bool OfferSchedule::Declined(double now) {
  m_At = ++m_Declines == 1 ? now + double(DelayAfterDecline) : -1;
  return m_Declines == 1;
}
void OfferSchedule::Helped(double now) {
  Reset();
  m_OnScreen = false;
  m_BlockedUntil = now + double(BlockAfterHelp);
}

namespace {
struct OfferKind {
  const char *Template, *LogMissing, *LogAgain, *LogNoMore, *LogHelped;
};
constexpr OfferKind s_Repair{GameConstants::RESOURCES_NAME_FITTING_REPAIR, "❌ Не удалось загрузить FittingRepair!",
                             "⚠ Повторное окно ремонта", "⛔ Превышено количество отказов от ремонта.", nullptr};
constexpr OfferKind s_Refill{GameConstants::RESOURCES_NAME_FITTING_FUEL,
                             " Не удалось загрузить FittingRepair (топливо)!", " Повторное окно дозаправки.",
                             " Превышено количество отказов от заправки.", " Топливо пополнено — сбрасываем флаги."};
}  // namespace

template <class Panel, class Owner>
static void ShowOffer(const OfferKind& kind, Owner& owner, OfferSchedule& offer, Vehicle& vehicle) {
  if (offer.IsOnScreen() || vehicle.DamageController->IsBeingRestored()) return;
  if (!engine::content.Has(kind.Template)) return engine::LogError("{}", kind.LogMissing);
  Panel& panel = Drav::UI::Panels::New<Panel>();
  panel.Initialize(vehicle);
  offer.Shown();
  panel.OnClosePanel = [owner = engine::Ref(&owner), &offer, shown = engine::Ref(&panel)] {
    if (owner) offer.Closed();
    if (shown) engine::world.Destroy(&shown->Object());
  };
  panel.OnSkipPanel = [owner = engine::Ref(&owner), &offer, &kind] {
    if (owner) engine::LogInfo("{}", offer.Declined(Now()) ? kind.LogAgain : kind.LogNoMore);
  };
  panel.OnFuelRepaired = [owner = engine::Ref(&owner), &offer, &kind] {
    if (kind.LogHelped) engine::LogInfo("{}", kind.LogHelped);
    if (owner) offer.Helped(Now());
  };
  panel.Open();
}

void Speedometr::Init(Vehicle* vehicle) { m_Vehicle = vehicle; }
void Speedometr::Invoke() {
  if (engine::loop.Time.Frame % uint64_t(std::max(1, m_UpdateRate)) == 0) {
    m_SpeedText->Show(fmt::format("{:03}", int(m_Vehicle->CarController->CurrentSpeed * 3.6f)));
    ShowEndurance();
  }
  if (ClearRoad::IsFree() && m_Offer.IsDue(Now()) && m_Procent < 1) TryShowRepairPanelAsync();
}
void Speedometr::ShowEndurance() {
  const auto& engine = m_Vehicle->CarController->EngineDamageableObject;
  m_Procent = engine->InitHealth > 0 ? std::max(0, int(engine->Health / engine->InitHealth * 100)) : 0;
  m_EnduranceText->Show(engine::FormatText("{0}%", m_Procent));
  const engine::Color white{1, 1, 1, 1}, orange{1, 0.647f, 0, 1}, red{1, 0, 0, 1};
  const engine::ui::Tint color = m_Procent < 20 ? red : m_Procent < 60 ? orange : white;
  m_EnduranceText->SetColor(color);
  m_IconEndurance->SetColor(color);
  if (m_Procent >= 60) m_Offer.Reset();
  if (m_Procent < 1) m_Offer.Want(Now());
}
void Speedometr::TryShowRepairPanelAsync() { ShowOffer<FittingRepair>(s_Repair, *this, m_Offer, *m_Vehicle); }

void VehicleDashboardUI::Init(Vehicle* vehicle, bool isMobile) {
  m_Vehicle = vehicle;
  m_FuelBar->SetActive(bool(vehicle->EngineFuel));
  m_NitroBar->SetActive(bool(vehicle->NitroFuel));
  if (isMobile)
    HidePcHints();
  else
    ShowPcHints();
}
void VehicleDashboardUI::SetHints(bool shown) {
  for (auto& hint : m_HintsForPc) hint->SetActive(shown);
}
void VehicleDashboardUI::Invoke() {
  if (m_Vehicle->NitroFuel) m_NitroBarSlider->Set(engine::Clamp01(m_Vehicle->NitroFuel->FuelPercent()));
  if (!m_Vehicle->EngineFuel) return;
  const float level = engine::Clamp01(m_Vehicle->EngineFuel->FuelPercent());
  m_FuelBarSlider->Set(level);
  WarnOfLowFuel(level);
  const bool empty = m_Vehicle->EngineFuel->IsEmpty;
  if (empty)
    m_Offer.Want(Now());
  else
    m_Offer.Reset();
  if (empty && ClearRoad::IsFree() && m_Offer.IsDue(Now())) TryShowFuelEmptyPanelAsync();
}
// A toast warns the player once. The bar stays red until the tank is fuller.
void VehicleDashboardUI::WarnOfLowFuel(float level) {
  constexpr float low = 0.25f;
  const engine::Color red{1, 0.35f, 0.3f, 1};
  m_FuelBarSlider->SetColor(level < low ? engine::ui::Tint(red) : engine::ui::theme.Color("main"));
  const bool warns = level < low && !m_Vehicle->EngineFuel->IsEmpty;
  if (!std::exchange(m_IsWarned, warns) && warns) Toast::Show(m_Vehicle->EngineFuel->GetTextLow(), 4.f);
}
void VehicleDashboardUI::TryShowFuelEmptyPanelAsync() { ShowOffer<FittingFuel>(s_Refill, *this, m_Offer, *m_Vehicle); }

void VehicleConditionPanel::OnStart() { WaitForVehicle().Detach(); }
engine::Task<void> VehicleConditionPanel::WaitForVehicle() {
  m_LevelManager = EntryPoint::Get<LevelManager>();
  co_await engine::Until([this] { return bool(m_LevelManager->SelectedVehicle); }, LifeToken());
  InitVehicle(*m_LevelManager->SelectedVehicle);
  GameplayEvents::OnSetNewVehicle.Add(this, &VehicleConditionPanel::InitVehicle);
}
void VehicleConditionPanel::InitVehicle(Vehicle&) {
  m_Vehicle = m_LevelManager->SelectedVehicle;
  bool isMobile = Kiv::GameSettings::IsMobilePlatform();
  m_Speedometr->Init(m_Vehicle.get());
  m_VehicleDashboardUI->Init(m_Vehicle.get(), isMobile);
  if (isMobile) return;
  ButtonDriftMode->Object().SetActive(m_Vehicle->CarController->CanUsePhysicsDrift());
  UpdateButtonDriftMode();
}
void VehicleConditionPanel::UpdateButtonDriftMode() {
  if (!m_Vehicle) return;  // his car is still being made
  bool drifts = m_Vehicle->CarController->IsUsedPhysicsDrift();
  ImageButtonDriftMode->Show(drifts ? m_PhysicsDefaultSprite : m_PhysicsDriftSprite);
  ButtonDriftMode->SetFace(drifts ? "lit" : "floating");
}
void VehicleConditionPanel::OnUpdate() {
  if (!m_Vehicle) return;
  m_Speedometr->Invoke();
  m_VehicleDashboardUI->Invoke();
}

void VehicleDestroyedPanel::OnCreate() {
  SetElements(false);
  Start().Detach();
}
engine::Task<void> VehicleDestroyedPanel::Start() {
  m_LevelManager = EntryPoint::Get<LevelManager>();
  co_await engine::Until([this] { return bool(m_LevelManager->SelectedVehicle); }, LifeToken());
  GameplayEvents::OnVehicleDestroyed.Add(this, &VehicleDestroyedPanel::VehicleDestroyed);
  GameplayEvents::OnVehicleFuelEmpty.Add(this, &VehicleDestroyedPanel::VehicleEngineFuelEmpty);
  GameplayEvents::OnVehicleRepair.Add(this, &VehicleDestroyedPanel::VehicleRepair);
  GameplayEvents::OnSetNewVehicle.Add(this, &VehicleDestroyedPanel::SetNewVehicle);
  SetNewVehicle(*m_LevelManager->SelectedVehicle);
}
bool VehicleDestroyedPanel::Concerns(Vehicle& vehicle) const {
  return !IsOpen() && m_LevelManager->SelectedVehicle == &vehicle;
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
  if (!Concerns(vehicle)) return;
  Show(vehicle, vehicle.EngineFuel->GetTextNotEnoughFuel());
  // A dry car isn't dead, so no repair is announced when it is filled up.
  m_Refuelling = vehicle.EngineFuel->OnFuelChanged.Add(this, [this](float) {
    if (m_CurrentVehicle && m_CurrentVehicle->EngineFuel->Fuel > 0) {
      Vehicle& filled = *m_CurrentVehicle;
      Close();
      if (filled.IsDead) VehicleDestroyed(filled);
    }
  });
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
// Offers the player the repair or fuel that he has declined before, also while a phone or card is open.
void VehicleDestroyedPanel::OfferHelp() {
  if (!m_CurrentVehicle) return;
  engine::Ref(EntryPoint::Get<UiManager>())->GamePhone->Close();
  if (m_CurrentVehicle->IsDead)
    engine::Ref(engine::world.FindFirst<Speedometr>())->TryShowRepairPanelAsync();
  else
    engine::Ref(engine::world.FindFirst<VehicleDashboardUI>())->TryShowFuelEmptyPanelAsync();
}
void VehicleDestroyedPanel::OnUpdate() {
  const bool isKeyFree = engine::Ref(EntryPoint::Get<Kelto::InteractionSystem::InteractionController>())->IsKeyFree();
  const bool isDriving = engine::Ref(EntryPoint::Get<UiManager>())->MainPanel->IsOpen();  // not at the map, for example
  m_Help->SetActive(isDriving);
  m_HelpKey->SetActive(isKeyFree && !engine::content.Phone);
  if (isDriving && isKeyFree && engine::input.Pressed(KeyOf(Control::Action))) OfferHelp();
}
void VehicleDestroyedPanel::SetElements(bool shown) {
  for (auto& element : m_AdditionalElements) element->SetActive(shown);
}
BasePanel& VehicleDestroyedPanel::Open() {
  BasePanel::Open();
  SetElements(true);
  return *this;
}
void VehicleDestroyedPanel::Close() {
  m_CurrentVehicle = nullptr;
  m_Refuelling.Disconnect();
  SetElements(false);
  BasePanel::Close();
}

}  // namespace Drav::Gameplay::UI
