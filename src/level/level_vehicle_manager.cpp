#include "level/level_vehicle_manager.h"

#include "data/game_data.h"
#include "foundation/ui/loading_resources_panel.h"
#include "level/level_manager.h"
#include "vehicle/vehicle_resource_container.h"
#include "vehicle/vehicle_tuning.h"

namespace Drav::Gameplay::VehicleManagment {

using Drav::UI::Common::LoadingResourcesPanel;

DESCRIBE(ChangeVehicleManager) {}

LevelVehicleManager::LevelVehicleManager(Drav::VehicleManagment::VehicleResourceContainer& container,
                                         const Vehicle& driven, bool onlyPurchasedVehicles)
    : m_Container(container), m_Pose(driven.Object().Pose()) {
  for (const auto& entry : container.Vehicles) {
    if (onlyPurchasedVehicles && !container.IsPurchased(entry.id)) continue;
    if (entry.id == driven.Id()) m_CurrentVehicleIndex = QuantityVehicle();
    m_VehicleResources.push_back(&entry);
  }
  UpdateCurrentVehicleAsync().Detach();
}

LevelVehicleManager::~LevelVehicleManager() {
  LoadingResourcesPanel::Hide(m_SwitchVehicle.Token());
  m_SwitchVehicle.Cancel();
  auto* level = EntryPoint::Get<LevelManager>();
  if (CurrentVehicle && !(level && level->IsPlayerVehicle(*CurrentVehicle)))
    engine::world.Destroy(&CurrentVehicle->Object());
  EndLife();
}

const std::string& LevelVehicleManager::CurrentName() const {
  static const std::string none;
  if (m_VehicleResources.empty()) return none;
  return m_VehicleResources[size_t(m_CurrentVehicleIndex)]->Cofiguraton->Name;
}

engine::Task<void> LevelVehicleManager::Step(int by) {
  int count = QuantityVehicle();
  if (count == 0) co_return;
  m_CurrentVehicleIndex = (m_CurrentVehicleIndex + by + count) % count;
  co_await UpdateCurrentVehicleAsync();
  OnChangeVehicle(CurrentVehicle.get());
  OnChangeVehicleIndex(m_CurrentVehicleIndex);
}

void LevelVehicleManager::Select() {
  SelectedVehicle = CurrentVehicle;
  SelectedVehicleIndex = m_CurrentVehicleIndex;
  if (CurrentVehicle) GameData::Current().SetString("SELECTED_VEHICLE_ID", CurrentVehicle->Id());
  OnVehicleSelect(CurrentVehicle.get());
  OnVehicleSelectIndex(m_CurrentVehicleIndex);
}

engine::Task<void> LevelVehicleManager::UpdateCurrentVehicleAsync() {
  engine::CancelToken token = m_SwitchVehicle.Restart(LifeToken());
  if (m_VehicleResources.empty()) co_return;
  std::string id = m_VehicleResources[size_t(m_CurrentVehicleIndex)]->id;
  if (!m_Container->IsHasInCacheProtoformVehicle(id)) {
    co_await LoadingResourcesPanel::ShowAsync(token);
    co_await engine::Frames(2, token);  // it has to be drawn before building the car holds everything up
  }
  Vehicle* protoform = co_await m_Container->GetVehicleProtoformByIdAsync(id, token);
  LoadingResourcesPanel::Hide(token);
  if (!protoform || token.Cancelled()) co_return;
  if (CurrentVehicle) engine::world.Destroy(&CurrentVehicle->Object());  // it stayed while the next one was made
  engine::Pose pose = SelectedVehicle ? SelectedVehicle->Object().Pose() : m_Pose;
  CurrentVehicle = engine::world.Instantiate(protoform->Object(), pose.Position, pose.Rotation).Get<Vehicle>();
  CurrentVehicle->Tuning->Initialize();
}

void ChangeVehicleManager::Initialize() {
  m_LevelManager = EntryPoint::Get<LevelManager>();
  m_Panel = engine::world.FindFirst<ISelectVehiclePanel>();
  if (!m_Panel) return;
  m_Panel->OnPanelOpened.Add(this, [this] { Init([this](Vehicle* vehicle) { OnSelectVehicleHandler(vehicle); }); });
  m_Panel->OnPanelClosed.Add(this, &ChangeVehicleManager::Release);
  m_Panel->OnSelect.Add(this, &ChangeVehicleManager::Select);
  m_Panel->OnNext.Add(this, &ChangeVehicleManager::Next);
  m_Panel->OnPrevious.Add(this, &ChangeVehicleManager::Previous);
  m_Panel->SetActiveSelectButton(true);
}

void ChangeVehicleManager::Init(std::function<void(Vehicle*)> onSelectVehicle) {
  if (!m_LevelManager || !m_LevelManager->SelectedVehicle) return;
  m_OldVehicle = m_LevelManager->SelectedVehicle;
  m_OldVehicle->Object().SetActive(false);
  m_LevelVehicleManager = std::make_unique<LevelVehicleManager>(*m_LevelManager->VehicleContainer, *m_OldVehicle, true);
  m_LevelVehicleManager->OnVehicleSelect.Add(this, std::move(onSelectVehicle));
  if (m_Panel) m_Panel->SetupVehicleManager(*m_LevelVehicleManager);
}

void ChangeVehicleManager::OnSelectVehicleHandler(Vehicle* vehicle) {
  if (vehicle) m_LevelManager->SetNewVehicle(*vehicle);
}

void ChangeVehicleManager::Next() {
  if (m_LevelVehicleManager) m_LevelVehicleManager->Next();
}
void ChangeVehicleManager::Previous() {
  if (m_LevelVehicleManager) m_LevelVehicleManager->Previous();
}

void ChangeVehicleManager::Select() {
  if (!m_LevelVehicleManager) return;
  const Vehicle* shown = m_LevelVehicleManager->CurrentVehicle.get();  // none while it is loading
  if (shown && m_OldVehicle && !m_OldVehicle->EqualsById(shown)) m_LevelVehicleManager->Select();
  if (m_Panel) m_Panel->Back();
}

void ChangeVehicleManager::Release() {
  if (m_OldVehicle) {
    if (m_LevelManager->IsPlayerVehicle(*m_OldVehicle))
      m_OldVehicle->Object().SetActive(true);
    else
      engine::world.Destroy(&m_OldVehicle->Object());
  }
  m_OldVehicle = nullptr;
  Dispose();
}

}  // namespace Drav::Gameplay::VehicleManagment
