/*
 * Lets the player page through the cars he owns while his own waits unseen, and puts him into the
 * one he picks. Opening the panel starts a session that refers to two cars, the one on show and
 * the player's; closing it ends the session. Paging builds a copy from a prototype at the stored
 * pose and destroys the copy shown before. Choosing must call Exchange, which makes the shown car
 * the session's old one, or the end of the session would destroy it.
 */
#include "level/level_vehicle_manager.h"

#include "data/game_data.h"
#include "engine/render/renderer.h"
#include "foundation/layers.h"
#include "foundation/ui/loading_resources_panel.h"
#include "level/level_manager.h"
#include "records/save_keys.h"
#include "vehicle/vehicle_resource_container.h"
#include "vehicle/vehicle_tuning.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/package_helpers.h"

namespace Drav::Gameplay::VehicleManagment {

using Drav::UI::Common::LoadingResourcesPanel;

DESCRIBE(ChangeVehicleManager) {}

LevelVehicleManager::LevelVehicleManager(Drav::VehicleManagment::VehicleResourceContainer& container, Vehicle& player)
    : CurrentVehicle(player), m_Container(container), m_OldVehicle(player), m_Pose(player.Object().Pose()) {
  // The list keeps pointers into the container's entries, so the container must outlive this
  // object and its entries must not move.
  for (const auto& entry : container.Vehicles)
    if (container.IsPurchased(entry.id)) m_VehicleResources.push_back(&entry);
  player.ResetVehicleTo(m_Pose.Position, m_Pose.Rotation);  // he may have been driving
  UpdateCurrentVehicleAsync().Detach();
}

// A car on show that wasn't chosen is destroyed here. After Exchange both references name the same
// car, so the chosen one stays.
LevelVehicleManager::~LevelVehicleManager() {
  LoadingResourcesPanel::Hide(m_SwitchVehicleCancellationTokenSource.Token());
  m_SwitchVehicleCancellationTokenSource.Cancel();
  if (CurrentVehicle != m_OldVehicle) PutAway();
  engine::renderer.Unseen = nullptr;
  EndLife();
}

static void SetLayer(const Vehicle& vehicle, int layer) {
  Kiv::OtherExtentions::SetLayerRecursively(vehicle.Object(), layer, {Layers::CarDetection});
}

void LevelVehicleManager::Show(Vehicle& vehicle) {
  // Runs before CurrentVehicle changes, because it acts on the car still on show: a copy is
  // destroyed, the player's own car only hidden.
  PutAway();
  CurrentVehicle = vehicle;
  if (m_OldVehicle == &vehicle) {
    engine::renderer.Unseen = nullptr;
    return;
  }
  SetLayer(vehicle, Layers::PassiveCar);  // it stands inside the player's hidden car
  vehicle.ResetVehicleTo(m_Pose.Position, m_Pose.Rotation);
  vehicle.CarController->ParkingBrake = true;
}

void LevelVehicleManager::PutAway() {
  if (!CurrentVehicle) return;
  if (CurrentVehicle == m_OldVehicle)
    engine::renderer.Unseen = m_OldVehicle->Object();
  else
    engine::world.Destroy(&CurrentVehicle->Object());
}

// Call it only while a copy is on show: with the player's own car it would deactivate the very car
// he keeps. The old car is switched off before the new one takes its spot and the normal car
// layer; destroying it is left to the caller.
void LevelVehicleManager::Exchange() {
  if (m_OldVehicle) {                                          // none if the room has closed
    const engine::Pose place = m_OldVehicle->Object().Pose();  // others may have pushed it, and stand in its old place
    m_OldVehicle->Object().SetActive(false);
    CurrentVehicle->ResetVehicleTo(place.Position, place.Rotation);
  }
  m_OldVehicle = CurrentVehicle;
  SetLayer(*m_OldVehicle, Layers::Car);
}

const std::string& LevelVehicleManager::CurrentName() const {
  static const std::string none;
  if (m_VehicleResources.empty()) return none;
  return m_VehicleResources[size_t(m_CurrentVehicleIndex)]->Cofiguraton->Name;
}

engine::Task<void> LevelVehicleManager::Step(int by) {
  int count = QuantityVehicle();
  if (count == 0) co_return;
  // Adding count keeps the index from going negative: with 3 cars, one step back from 0 gives (0 -
  // 1 + 3) % 3 = 2.
  m_CurrentVehicleIndex = (m_CurrentVehicleIndex + by + count) % count;
  co_await UpdateCurrentVehicleAsync();
  OnChangeVehicleIndex(m_CurrentVehicleIndex);
}

engine::Task<void> LevelVehicleManager::UpdateCurrentVehicleAsync() {
  // Each request takes a new token, so a slower, earlier load is dropped by the check after the
  // prototype arrives and can't replace a later choice.
  engine::CancelToken token = m_SwitchVehicleCancellationTokenSource.Restart(LifeToken());
  if (m_VehicleResources.empty()) co_return;
  std::string id = m_VehicleResources[size_t(m_CurrentVehicleIndex)]->id;
  if (m_OldVehicle && m_OldVehicle->Id() == id) {
    LoadingResourcesPanel::Hide(token);  // of one that was still loading
    co_return Show(*m_OldVehicle);
  }
  if (!m_Container->IsHasInCacheProtoformVehicle(id)) {
    co_await LoadingResourcesPanel::ShowAsync(token);
    co_await engine::Frames(2, token);  // the pressed button is drawn before building the car holds everything up
  }
  Vehicle* protoform = co_await m_Container->GetVehicleProtoformByIdAsync(id, token);
  // Hidden before the result is checked, so the panel also goes when no prototype came; the car
  // shown before then stays.
  LoadingResourcesPanel::Hide(token);
  if (!protoform || token.Cancelled()) co_return;
  // The one before stayed while this was made.
  Show(*engine::world.Instantiate(protoform->Object(), m_Pose.Position, m_Pose.Rotation).Get<Vehicle>());
  CurrentVehicle->Tuning->Initialize();
}

void ChangeVehicleManager::Initialize() {
  m_LevelManager = EntryPoint::Get<LevelManager>();
  m_Panel = engine::world.FindFirst<ISelectVehiclePanel>();
  // The buttons stay connected between sessions and do nothing while there is none.
  auto turn = [this](void (LevelVehicleManager::*page)()) {
    if (m_LevelVehicleManager) (*m_LevelVehicleManager.*page)();
  };
  m_Panel->OnPanelOpened.Add(this, &ChangeVehicleManager::Init);
  m_Panel->OnPanelClosed.Add(this, &ChangeVehicleManager::Release);
  m_Panel->OnSelect.Add(this, &ChangeVehicleManager::Select);
  m_Panel->OnNext.Add(this, [turn] { turn(&LevelVehicleManager::Next); });
  m_Panel->OnPrevious.Add(this, [turn] { turn(&LevelVehicleManager::Previous); });
  m_Panel->SetActiveSelectButton(true);
}

void ChangeVehicleManager::Init() {
  Vehicle* player = m_LevelManager->SelectedVehicle.get();
  if (!player) return;  // his car is still being made
  m_LevelVehicleManager = std::make_unique<LevelVehicleManager>(*m_LevelManager->VehicleContainer, *player);
  m_Panel->SetupVehicleManager(*m_LevelVehicleManager);
}

void ChangeVehicleManager::Select() {
  if (!m_LevelVehicleManager) return;
  engine::Ref<Vehicle> shown = m_LevelVehicleManager->CurrentVehicle;  // none if the room has closed
  if (shown && !m_LevelManager->IsPlayerVehicle(*shown)) {
    // Kept now because SetNewVehicle changes the selection, and the old car is destroyed only
    // after the new one has taken over.
    const engine::Ref<Vehicle> before = m_LevelManager->SelectedVehicle;
    GameData::Current().SetString(GameConstants::SAVE_KEY_SELECTED_VEHICLE, shown->Id());
    m_LevelVehicleManager->Exchange();
    m_LevelManager->SetNewVehicle(*shown);
    if (before) engine::world.Destroy(&before->Object());  // in a room it has gone already
  }
  m_Panel->Back();
}

void ChangeVehicleManager::Release() { m_LevelVehicleManager.reset(); }

}  // namespace Drav::Gameplay::VehicleManagment
