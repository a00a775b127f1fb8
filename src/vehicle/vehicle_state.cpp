#include "vehicle/vehicle_state.h"

#include "vehicle/fuel.h"
#include "vehicle/vehicle.h"

namespace Drav::VehicleManagment {

DESCRIBE(VehicleState) {}

void VehicleState::Initialize() { Data = Data::PlayerData::GetVehicleData(*Vehicle->Cofiguraton); }

void VehicleState::AddListeners() {
  m_Listeners.Clear();
  for (Fuel::AbstractFuel* tank : {Vehicle->EngineFuel.get(), Vehicle->NitroFuel.get()})
    if (tank) m_Listeners += tank->OnFuelChanged.Add(this, [this](float) { SetData(); });
}

void VehicleState::SetData() {
  const VehicleCofiguraton& config = *Vehicle->Cofiguraton;
  Data.EngineFuel = Vehicle->EngineFuel ? Vehicle->EngineFuel->Fuel : config.EngineFuelTankCapacity;
  Data.NitroFuel = Vehicle->NitroFuel ? Vehicle->NitroFuel->Fuel : config.NitroFuelTankCapacity;
  Data::PlayerData::SetVehicleData(config.Id, Data);
}

}  // namespace Drav::VehicleManagment
