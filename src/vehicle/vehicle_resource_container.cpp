#include "vehicle/vehicle_resource_container.h"

#include <algorithm>
#include <stdexcept>

#include "app/loader.h"
#include "data/player_data.h"
#include "foundation/game_events.h"
#include "recipes/car_model.h"
#include "records/content_addresses.h"
#include "vehicle/vehicle.h"
#include "vehicle_sim/car_assembly.h"

namespace Drav::VehicleManagment {

DESCRIBE(VehicleResource) { FIELDS(key, id, Path, Cofiguraton, Icon); }
DESCRIBE(VehicleResourceContainer) { FIELD(Vehicles); }

engine::Task<VehicleResourceContainer*> VehicleResourceContainer::GetContainerAsync() {
  co_return engine::content.Find<VehicleResourceContainer>(GameConstants::RESOURCES_NAME_CONTAINER_VEHICLES);
}

Vehicle* VehicleResourceContainer::LoadAndCacheProtoformVehicleAsync(const VehicleResource& entry) {
  engine::SceneObject* root = engine::content.FindTemplate(entry.Path);  // says what is wrong with it
  Vehicle* vehicle = root ? root->Get<Vehicle>() : nullptr;
  if (root && !vehicle)
    engine::LogError("Failed to cache vehicle {}: the root of {} is no Vehicle", entry.id, entry.Path);
  m_CachedProtoforms[entry.id] = vehicle;
  return vehicle;
}

engine::Task<void> VehicleResourceContainer::CachingProtoformVehiclesAsync(std::function<bool()> selectionIsOpen,
                                                                           engine::CancelToken token) {
  auto needed = [selectionIsOpen = std::move(selectionIsOpen)] {
    return SceneManagment::Loader::Instance().IsLoading() || selectionIsOpen();
  };
  co_await engine::Until(needed, token);
  for (const VehicleResource& entry : Vehicles) {
    if (entry.Path.empty() || IsHasInCacheProtoformVehicle(entry.id)) continue;
    LoadAndCacheProtoformVehicleAsync(entry);
    co_await engine::Frames(2, token);
  }
  IsCachedProtoformVehicles = true;
  Events::GameEvents::InvokeVehicleProtoformsLoaded();
}

bool VehicleResourceContainer::IsHasInCacheProtoformVehicle(const std::string& id) const {
  auto found = m_CachedProtoforms.find(id);
  return found != m_CachedProtoforms.end() && found->second;
}

static void RefuseEmpty(const std::string& id, const char* operation) {
  if (id.empty()) throw std::invalid_argument(fmt::format("[{}] id is null or empty", operation));
}

engine::Task<Vehicle*> VehicleResourceContainer::GetVehicleProtoformByIdAsync(std::string id,
                                                                              engine::CancelToken token) {
  RefuseEmpty(id, "GetVehicleProtoformByIdAsync");
  if (!IsHasInCacheProtoformVehicle(id)) {
    const VehicleResource* entry = GetVehicleById(id);
    if (!entry || entry->Path.empty()) {
      engine::LogError("[GetVehicleProtoformByIdAsync] Vehicle with id {} not found", id);
      co_return nullptr;
    }
    if (token.Cancelled() || !LoadAndCacheProtoformVehicleAsync(*entry)) co_return nullptr;
  }
  const engine::Ref<Vehicle> protoform = m_CachedProtoforms[id];
  if (auto* body = protoform->Get<Kiv::CarAssembly>()) co_await engine::CarModel::Prepare(body->Recipe());
  co_return protoform.get();
}

engine::Task<VehicleCofiguraton*> VehicleResourceContainer::GetVehicleConfigByIdAsync(std::string id,
                                                                                      engine::CancelToken token) {
  RefuseEmpty(id, "GetVehicleConfigByIdAsync");
  const VehicleResource* entry = GetVehicleById(id);
  co_return entry && !token.Cancelled() ? entry->Cofiguraton.get() : nullptr;
}

engine::Task<std::string> VehicleResourceContainer::GetVehicleIconByIdAsync(std::string id, engine::CancelToken token) {
  RefuseEmpty(id, "GetVehicleIconByIdAsync");
  const VehicleResource* entry = GetVehicleById(id);
  co_return entry && !token.Cancelled() ? entry->Icon : std::string();
}

bool VehicleResourceContainer::IsPurchased(const std::string& vehicleId) const {
  return Data::PlayerData::IsPurchasedVehicle(vehicleId);
}

std::vector<const VehicleResource*> VehicleResourceContainer::GetPurchasedVehicles() const {
  std::vector<const VehicleResource*> owned;
  for (const VehicleResource& entry : Vehicles)
    if (IsPurchased(entry.id)) owned.push_back(&entry);
  return owned;
}

std::vector<VehicleCofiguraton*> VehicleResourceContainer::GetPurchasedVehicleConfigs() const {
  std::vector<VehicleCofiguraton*> configs;
  for (const VehicleResource* entry : GetPurchasedVehicles()) configs.push_back(entry->Cofiguraton.get());
  return configs;
}

const VehicleResource* VehicleResourceContainer::GetVehicleByType(VehicleManagment::Vehicles key) const {
  auto found = std::ranges::find(Vehicles, key, &VehicleResource::key);
  return found == Vehicles.end() ? nullptr : &*found;
}
const VehicleResource* VehicleResourceContainer::GetVehicleById(const std::string& id) const {
  auto found = std::ranges::find(Vehicles, id, &VehicleResource::id);
  return found == Vehicles.end() ? nullptr : &*found;
}
std::string VehicleResourceContainer::GetVehicleIdByType(VehicleManagment::Vehicles key) const {
  const VehicleResource* entry = GetVehicleByType(key);
  return entry ? entry->id : std::string();
}

}  // namespace Drav::VehicleManagment
