#include "level/level_vehicle_manager.h"

#include "data/constants.h"
#include "data/game_data.h"
#include "foundation/ui/loading_resources_panel.h"
#include "level/level_manager.h"
#include "vehicle/vehicle_resource_container.h"
#include "vehicle/vehicle_tuning.h"

namespace Drav::Gameplay::VehicleManagment {

DESCRIBE(ChangeVehicleManager) {}

LevelVehicleManager::LevelVehicleManager(Drav::VehicleManagment::VehicleResourceContainer& container,
                                         const engine::Pose& pose, bool onlyPurchasedVehicles)
    : m_Container(container), m_Pose(pose) {
  for (const auto& entry : container.Vehicles)
    if (!onlyPurchasedVehicles || container.IsPurchased(entry.id)) m_VehicleResources.push_back(&entry);
  UpdateCurrentVehicleAsync().Detach();
}

LevelVehicleManager::~LevelVehicleManager() {
  m_SwitchVehicle.Cancel();
  auto* level = EntryPoint::Get<LevelManager>();
  if (CurrentVehicle && !(level && level->IsPlayerVehicle(*CurrentVehicle)))
    engine::world.Destroy(&CurrentVehicle->Object());
  EndLife();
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
  if (CurrentVehicle) engine::world.Destroy(&CurrentVehicle->Object());
  if (m_VehicleResources.empty()) co_return;
  std::string id = m_VehicleResources[size_t(m_CurrentVehicleIndex)]->id;
  Vehicle* protoform = co_await m_Container->GetVehicleProtoformByIdAsync(id, token);
  if (!protoform || token.Cancelled()) co_return;
  engine::Pose pose = SelectedVehicle ? SelectedVehicle->Object().Pose() : m_Pose;
  CurrentVehicle = engine::world.Instantiate(protoform->Object(), pose.Position, pose.Rotation).Get<Vehicle>();
  CurrentVehicle->Tuning->Initialize();
}

void ChangeVehicleManager::Initialize() {
  m_LevelManager = EntryPoint::Get<LevelManager>();
  m_Panel = engine::world.FindFirst<ISelectVehiclePanel>();
  if (!m_Panel) return;
  m_Panel->OnPanelOpened.Add(this, &ChangeVehicleManager::Init);
  m_Panel->OnPanelClosed.Add(this, &ChangeVehicleManager::Release);
  m_Panel->OnSelect.Add(this, &ChangeVehicleManager::Select);
  m_Panel->OnNext.Add(this, [this] {
    if (m_Cars) m_Cars->Next();
  });
  m_Panel->OnPrevious.Add(this, [this] {
    if (m_Cars) m_Cars->Previous();
  });
}

void ChangeVehicleManager::Init() {
  if (!m_LevelManager || !m_LevelManager->SelectedVehicle) return;
  m_OldVehicle = m_LevelManager->SelectedVehicle;
  m_Cars =
      std::make_unique<LevelVehicleManager>(*m_LevelManager->VehicleContainer, m_OldVehicle->Object().Pose(), true);
  m_Cars->OnVehicleSelect.Add(this, [this](Vehicle* vehicle) {
    if (vehicle) m_LevelManager->SetNewVehicle(*vehicle);
  });
  m_Cars->OnChangeVehicle.Add(this, &ChangeVehicleManager::UpdateView);
  m_OldVehicle->Object().SetActive(false);
  UpdateView(m_Cars->CurrentVehicle.get());
}

void ChangeVehicleManager::UpdateView(const Vehicle* vehicle) {
  m_IsSameVehicle = vehicle && m_LevelManager->SelectedVehicle && m_LevelManager->SelectedVehicle->EqualsById(vehicle);
  if (m_Panel) m_Panel->ShowPosition(m_Cars->CurrentVehicleIndex(), m_Cars->QuantityVehicle());
}

void ChangeVehicleManager::Select() {
  if (!m_Cars) return;
  if (!m_IsSameVehicle) {
    m_Cars->Select();
    UpdateView(m_Cars->SelectedVehicle.get());
  }
  if (m_Panel) m_Panel->GoBack();
}

void ChangeVehicleManager::Release() {
  if (m_OldVehicle) {
    if (m_LevelManager->IsPlayerVehicle(*m_OldVehicle))
      m_OldVehicle->Object().SetActive(true);
    else
      engine::world.Destroy(&m_OldVehicle->Object());
  }
  m_OldVehicle = nullptr;
  m_Cars.reset();  // takes the car on show along, unless it is the player's now
}

}  // namespace Drav::Gameplay::VehicleManagment
