#include "garage/vehicle_manager.h"

#include "app/data_transfer.h"
#include "app/loader.h"
#include "data/game_data.h"
#include "data/player_data.h"
#include "economy/universal_reward.h"
#include "engine/physics/rigid_body.h"
#include "foundation/ui/loading_resources_panel.h"
#include "garage/car_photos.h"
#include "garage/garage_events.h"
#include "garage/prices.h"
#include "garage/ui_garage_controller.h"
#include "platform/statwell.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_resource_container.h"
#include "vehicle/vehicle_tuning.h"

namespace Drav::Garage::VehicleManagment {

using Drav::UI::Common::LoadingResourcesPanel;
using UnlockType = Drav::VehicleManagment::UnlockType;
using CatalogueOfVehicles = Drav::VehicleManagment::VehicleResourceContainer;

DESCRIBE_AS(VehicleManager, "GarageVehicleManager") {
  METHOD(Next);
  METHOD(Previous);
}

void VehicleManager::Initialize() { Start().Detach(); }

engine::Task<void> VehicleManager::Start() {
  auto loading = CatalogueOfVehicles::GetContainerAsync();
  const engine::Ref container = co_await loading;
  VehicleResourceContainer = container;
  StartCarPhotos();
  for (auto& vehicle : container->Vehicles) VehicleIds.push_back(vehicle.id);
  VehicleConfigs.resize(VehicleIds.size());

  SelectedVehicleID = GetSavedSelectedVehicleID();
  const auto& visit = DataTransfer::CurrentCarRepairShopData();
  auto saved = std::ranges::find(VehicleIds, visit.isCarRepairShop ? visit.vehicleId : SelectedVehicleID);
  if (saved != VehicleIds.end()) SelectedVehicleIndex = int(saved - VehicleIds.begin());
  CurrentVehicleIndex = SelectedVehicleIndex;

  auto current = InitializeVehicle(CurrentVehicleIndex, true);
  co_await current;
  GarageEvents::InvokeUserVehicleInitialized();
  std::vector<engine::Task<void>> others;
  for (int i = 0; i < int(VehicleIds.size()); ++i)
    if (i != CurrentVehicleIndex) others.push_back(InitializeVehicle(i, false));
  auto rest = engine::WhenAll(std::move(others));
  co_await rest;

  m_IsInitialized = true;
  GarageEvents::SendVehicleManagerInitialized();
  UniversalReward::OnGiveOutReward.Add(this, [this] {  // the car on the stand may have been won just now
    if (CurrentVehicle && CurrentVehicle->IsPurchased() && SelectedVehicleIndex != CurrentVehicleIndex)
      Select(false, false);
  });
  auto allAreWanted = [] {
    auto* garage = EntryPoint::Get<UI::UiGarageController>();
    return Loader::Instance().IsLoading() || (garage && garage->VehicleSelectionPanel->IsOpen());
  };
  container->CachingProtoformVehiclesAsync(allAreWanted, LifeToken()).Detach();
}

engine::Task<void> VehicleManager::InitializeVehicle(int index, bool waitForInitializationTuning) {
  std::string id = VehicleIds[size_t(index)];
  auto loading = VehicleResourceContainer->GetVehicleConfigByIdAsync(id, LifeToken());
  const engine::Ref config = co_await loading;
  VehicleConfigs[size_t(index)] = config;
  const bool given = config->UnlockType == UnlockType::Free ||
                     (config->UnlockType != UnlockType::InDailyReward && index < unlockedVehicles);
  if (given && !PlayerData::IsPurchasedVehicle(id)) PurchaseVehicle(id, index, false, false);
  if (index != CurrentVehicleIndex) co_return;
  auto shown = ShowVehicle(index, true, false, waitForInitializationTuning);
  if (waitForInitializationTuning) co_await shown;
}

engine::Task<void> VehicleManager::ShowVehicle(int index, bool forceSelect, bool showLoading,
                                               bool waitForInitializationTuning) {
  m_WantedIndex = index;
  m_IsChanging = true;
  engine::CancelToken token = m_SwitchVehicleCts.Restart(LifeToken());
  auto loading = LoadVehicle(VehicleIds[size_t(index)], showLoading, token);
  Vehicle* protoform = co_await loading;
  if (token.Cancelled()) co_return;
  m_IsChanging = false;
  if (!protoform) {
    m_WantedIndex = CurrentVehicleIndex;
    m_OnceItStands = nullptr;
    co_return;
  }

  if (index != CurrentVehicleIndex) PreviousVehicleIndex = std::exchange(CurrentVehicleIndex, index);
  if (CurrentVehicle) engine::world.Destroy(&CurrentVehicle->Object());
  constexpr engine::Vec3 place{0.2f, 0.2f, 0.2f};
  engine::SceneObject& object = engine::world.Instantiate(protoform->Object(), place, {}, &Object());
  CurrentVehicle = object.Get<Vehicle>();
  object.Get<engine::RigidBody>()->SetFrozen(true, false, true);  // it may only settle
  if (CurrentVehicle->IsPurchased() || forceSelect) Select(forceSelect, false);
  CurrentVehicle->Initialize(false, false, false);
  GarageEvents::SendChangeVehicle(CurrentVehicle.get());
  OnChangeVehicle(CurrentVehicle.get());
  if (auto then = std::exchange(m_OnceItStands, nullptr)) then();
  if (waitForInitializationTuning)
    co_await engine::Until([vehicle = CurrentVehicle] { return !vehicle || vehicle->Tuning->IsInitialized; }, token);
}

engine::Task<Vehicle*> VehicleManager::LoadVehicle(std::string id, bool showLoading, engine::CancelToken token) {
  LoadingResourcesPanel::HideAtEnd overlay{token};
  if (showLoading && !VehicleResourceContainer->IsHasInCacheProtoformVehicle(id)) {
    auto shown = LoadingResourcesPanel::ShowAsync(token);
    co_await shown;
  }
  auto loading = VehicleResourceContainer->GetVehicleProtoformByIdAsync(id, token);
  co_return co_await loading;
}

void VehicleManager::OnceItStands(std::function<void()> then) {
  m_OnceItStands = std::move(then);
  if (m_IsChanging || !m_OnceItStands) return;
  std::exchange(m_OnceItStands, nullptr)();
}

void VehicleManager::Browse(int index) {
  if (index == m_WantedIndex) return;
  m_OnceItStands = nullptr;
  ShowVehicle(index, false, true, false).Detach();
}
void VehicleManager::Next() {
  if (m_IsInitialized) Browse((m_WantedIndex + 1) % int(VehicleIds.size()));
}
void VehicleManager::Previous() {
  if (m_IsInitialized) Browse((m_WantedIndex + int(VehicleIds.size()) - 1) % int(VehicleIds.size()));
}
void VehicleManager::SelectVehicleBy(int index) {
  if (m_IsInitialized) Browse(std::clamp(index, 0, int(VehicleIds.size()) - 1));
}
void VehicleManager::SelectVehicleBy(const VehicleCofiguraton* config) {
  int index = GetVehicleIndexBy(config);
  if (m_IsInitialized && index >= 0) Browse(index);
}

VehicleCofiguraton* VehicleManager::CurrentConfig() const {
  return size_t(CurrentVehicleIndex) < VehicleConfigs.size() ? VehicleConfigs[size_t(CurrentVehicleIndex)].get()
                                                             : nullptr;
}
int VehicleManager::GetVehicleIndexBy(const VehicleCofiguraton* config) const {
  for (size_t i = 0; config && i < VehicleConfigs.size(); ++i)
    if (VehicleConfigs[i] == config) return int(i);
  return -1;
}
VehicleCofiguraton* VehicleManager::GetVehicleConfigByID(const std::string& id) const {
  for (auto& config : VehicleConfigs)
    if (config && !id.empty() && config->Id == id) return config.get();
  return nullptr;
}

void VehicleManager::Select(bool force, bool save) {
  if (!m_IsInitialized && !force) return;
  SelectedVehicleIndex = CurrentVehicleIndex;
  GarageEvents::SendSelectVehicle(CurrentVehicle.get(), SelectedVehicleIndex);
  OnSelectVehicle(CurrentVehicle.get(), SelectedVehicleIndex);
  DataTransfer::SetSelectedVehicleId(VehicleIds[size_t(SelectedVehicleIndex)]);
  if (save) SaveSelectedVehicleID();
}
void VehicleManager::SaveSelectedVehicleID() {
  if (CurrentVehicle) SaveSelectedVehicleID(CurrentVehicle->Id());
}
void VehicleManager::SaveSelectedVehicleID(const std::string& id) {
  GameData::Current().SetString(SAVE_KEY_SELECTED_VEHICLE_ID, id);
}
std::string VehicleManager::GetSavedSelectedVehicleID() {
  return GameData::Current().GetString(SAVE_KEY_SELECTED_VEHICLE_ID, "");
}

bool VehicleManager::TryBuyCurrentVehicle(const std::function<void()>& onNotEnoughMoney) {
  return TryBuyVehicleBy(CurrentConfig(), onNotEnoughMoney);
}
bool VehicleManager::TryBuyVehicleBy(int index, const std::function<void()>& onNotEnoughMoney) {
  return index >= 0 && index < int(VehicleConfigs.size()) &&
         TryBuyVehicleBy(VehicleConfigs[size_t(index)].get(), onNotEnoughMoney);
}
bool VehicleManager::TryBuyVehicleBy(VehicleCofiguraton* config, const std::function<void()>& onNotEnoughMoney) {
  if (!config || config->IsPurchased()) return false;
  if (!Price{config->Price(), config->TypeCurrency}.TryPay()) {
    if (onNotEnoughMoney) onNotEnoughMoney();
    return false;
  }
  PurchaseVehicle(config->Id, GetVehicleIndexBy(config), true, true);
  Select(false, true);
  return true;
}
void VehicleManager::PurchaseVehicle(const std::string& vehicleId, int indexForEvent, bool sendEvent,
                                     bool sendStatwellEvent) {
  PlayerData::PurchaseVehicle(vehicleId);
  if (sendStatwellEvent) StatwellSender::SendEvent("car_buy");
  if (sendEvent) GarageEvents::SendBuyVehicle(vehicleId, indexForEvent);
}
bool VehicleManager::TryUnlockVehicle(const std::string& vehicleId) {
  if (vehicleId.empty() || PlayerData::IsPurchasedVehicle(vehicleId)) return false;
  PurchaseVehicle(vehicleId, -1, false, true);
  if (CurrentVehicle && CurrentVehicle->Id() == vehicleId) Select(false, false);
  return true;
}

std::vector<int> VehicleManager::GetPoliceLiveryIndexes(const std::string& vehicleId) const {
  std::vector<int> indexes;
  VehicleCofiguraton* config = GetVehicleConfigByID(vehicleId);
  if (!config) return indexes;
  const auto& liveries = config->TuningConfig->Liveries;
  for (size_t i = 0; i < liveries.size(); ++i)
    if (liveries[i].IsPolice) indexes.push_back(int(i));
  return indexes;
}
std::vector<std::string> VehicleManager::GetPoliceVehicleId(bool includePurchased) const {
  std::vector<std::string> ids;
  for (auto& config : VehicleConfigs)
    if (config && (includePurchased || !config->IsPurchased()) && !GetPoliceLiveryIndexes(config->Id).empty())
      ids.push_back(config->Id);
  return ids;
}

}  // namespace Drav::Garage::VehicleManagment
