#pragma once
// Turns a car's upgrade levels into the size of its tanks and the health of its engine.
#include <memory>

#include "data/upgrade_config.h"
#include "engine/scene/scene.h"
#include "records/vehicle_upgrade_data.h"

namespace Drav::VehicleManagment {

class Vehicle;

class ServiceUpgrade {
 public:
  explicit ServiceUpgrade(Vehicle& vehicle);  // with the levels of the player's save

  VehicleUpgradeData Data;
  float Health = 0, EngineFuel = 0, EngineNitro = 0;  // at the current levels
  float MultiplierDrift = 1, MultiplierLowrider = 1;

  void SetData(const VehicleUpgradeData& data);
  // These throw std::out_of_range for an unknown type.
  int GetIndexLevel(UpgradeType type) const { return const_cast<ServiceUpgrade*>(this)->Element(type).Index; }
  bool IsMaxLevel(UpgradeType type) const;
  void Upgrade(UpgradeType type);  // by one level, when one is left; saved at once

 private:
  VehicleUpgradeDataElement& Element(UpgradeType type);
  float Value(UpgradeType type) const;
  void Apply();
  engine::Ref<Vehicle> m_Vehicle;
};

class VehicleUpgrade : public engine::Component {
  CLASS(VehicleUpgrade, engine::Component)
 public:
  engine::Ref<VehicleManagment::Vehicle> Vehicle;
  std::unique_ptr<ServiceUpgrade> Service;  // after Initialize
  void Initialize();
};

}  // namespace Drav::VehicleManagment
