#pragma once
// The catalogue of cars: for each id its template, configuration and icon, with what has been loaded of them.
#include "engine/loop/task.h"
#include "engine/scene/address.h"
#include "vehicle/vehicle_configuration.h"

namespace Drav::VehicleManagment {

class Vehicle;

struct VehicleResource {
  CLASS(VehicleResource, void)
 public:
  Vehicles key{};
  std::string id;        // the configuration's Id
  engine::Address Path;  // the template whose root is a Vehicle
  engine::Ref<VehicleCofiguraton> Cofiguraton;
  std::string Icon;  // address of a picture
};

class VehicleResourceContainer : public engine::Asset {
  CLASS(VehicleResourceContainer, engine::Asset)
 public:
  std::vector<VehicleResource> Vehicles;  // in the order in which they are shown
  static inline bool IsCachedProtoformVehicles = false;

  static engine::Task<VehicleResourceContainer*> GetContainerAsync();

  // Loads all templates one after another, so that nobody waits for one later. Begins when the player opens the
  // selection of cars or leaves the scene.
  engine::Task<void> CachingProtoformVehiclesAsync(std::function<bool()> selectionIsOpen, engine::CancelToken token);
  bool IsHasInCacheProtoformVehicle(const std::string& id) const;

  // These throw std::invalid_argument for an empty id and give none for an unknown one.
  engine::Task<Vehicle*> GetVehicleProtoformByIdAsync(std::string id, engine::CancelToken token = {});
  engine::Task<VehicleCofiguraton*> GetVehicleConfigByIdAsync(std::string id, engine::CancelToken token = {});
  engine::Task<std::string> GetVehicleIconByIdAsync(std::string id, engine::CancelToken token = {});

  int GetQuantityPurchasedVehicles() const { return int(GetPurchasedVehicles().size()); }
  bool IsPurchased(const std::string& vehicleId) const;
  std::vector<const VehicleResource*> GetPurchasedVehicles() const;
  std::vector<VehicleCofiguraton*> GetPurchasedVehicleConfigs() const;
  const VehicleResource* GetVehicleByType(VehicleManagment::Vehicles key) const;
  const VehicleResource* GetVehicleById(const std::string& id) const;
  std::string GetVehicleIdByType(VehicleManagment::Vehicles key) const;  // "" when there is none

 private:
  Vehicle* LoadAndCacheProtoformVehicleAsync(const VehicleResource& entry);
  std::map<std::string, engine::Ref<Vehicle>> m_CachedProtoforms;
};

}  // namespace Drav::VehicleManagment
