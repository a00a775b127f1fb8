/*
 * Turns saved upgrade levels into tank sizes and engine health. The service loads the levels when
 * it is built and applies them at once, so the car's tanks and controller must exist before
 * Initialize is called. Later changes come through SetData or Upgrade, and both end in Apply,
 * which works all three values out again from Data.
 */
#include "vehicle/vehicle_upgrade.h"

#include <stdexcept>

#include "data/player_data.h"
#include "vehicle/engine_damageable_object.h"
#include "vehicle/fuel.h"
#include "vehicle/vehicle.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::VehicleManagment {

DESCRIBE(VehicleUpgrade) {}

void VehicleUpgrade::Initialize() {
  // A second call keeps the service, and with it the levels it holds.
  if (!Service) Service = std::make_unique<ServiceUpgrade>(*Vehicle);
}

ServiceUpgrade::ServiceUpgrade(Vehicle& vehicle) : m_Vehicle(vehicle) {
  SetData(Data::PlayerData::GetUpgradeData(vehicle.Id()));
}

void ServiceUpgrade::SetData(const VehicleUpgradeData& data) {
  Data = data;
  Apply();
}

VehicleUpgradeDataElement& ServiceUpgrade::Element(UpgradeType type) {
  switch (type) {
    case UpgradeType::EngineNitro: return Data.EngineNitro;
    case UpgradeType::EngineFuel: return Data.EngineFuel;
    case UpgradeType::Health: return Data.Helth;
  }
  throw std::out_of_range(fmt::format("[ServiceUpgrade] Upgrade type {} not found", int(type)));
}

float ServiceUpgrade::Value(UpgradeType type) const {
  // A ladder may have become shorter since the level was saved.
  const Data::UpgradeConfig& ladder = *m_Vehicle->Cofiguraton->UpdateConfig;
  return ladder.GetValue(type, ladder.ClampIndex(type, GetIndexLevel(type)));
}

static void Fill(Fuel::AbstractFuel& tank, float capacity) {
  // The new limit goes in first, then the tank is filled up to it.
  tank.SetMaxFuel(capacity, false);
  tank.SetFuel(capacity);
}

// Every pass refills both tanks and hands the engine its health anew, even when only one level
// changed.
void ServiceUpgrade::Apply() {
  Health = Value(UpgradeType::Health);
  EngineFuel = Value(UpgradeType::EngineFuel);
  EngineNitro = Value(UpgradeType::EngineNitro);
  Fill(*m_Vehicle->EngineFuel, EngineFuel);
  Fill(*m_Vehicle->NitroFuel, EngineNitro);
  // Skipped for a controller whose engine part is missing or of another type.
  if (auto* part =
          dynamic_cast<Health::EngineDamageableObject*>(m_Vehicle->CarController->EngineDamageableObject.get()))
    part->SetInitHealth(Health);
}

bool ServiceUpgrade::IsMaxLevel(UpgradeType type) const {
  return m_Vehicle->Cofiguraton->UpdateConfig->IsMax(type, GetIndexLevel(type));
}

void ServiceUpgrade::Upgrade(UpgradeType type) {
  // Fetched before the level is checked, so an unknown type throws before anything changes.
  VehicleUpgradeDataElement& element = Element(type);
  if (IsMaxLevel(type)) return;
  ++element.Index;
  element.IsUpdating = false;
  Apply();
  Data::PlayerData::SetUpgradeData(m_Vehicle->Id(), Data);
}

}  // namespace Drav::VehicleManagment
