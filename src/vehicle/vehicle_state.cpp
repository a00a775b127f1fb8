#include "vehicle/vehicle_state.h"

#include "vehicle/fuel.h"
#include "vehicle/vehicle.h"

namespace Drav::VehicleManagment {

DESCRIBE(VehicleState) {}

void VehicleState::Initialize() { Data = Data::PlayerData::GetVehicleData(*Vehicle->Cofiguraton); }

void VehicleState::AddListeners() {
  m_Listeners.Clear();
  for (Fuel::AbstractFuel* tank : {Vehicle->EngineFuel.get(), Vehicle->NitroFuel.get()})
    m_Listeners += tank->OnFuelChanged.Add(this, [this](float) { SetData(); });
}

void VehicleState::SetData() {
  Data.EngineFuel = Vehicle->EngineFuel->Fuel;
  Data.NitroFuel = Vehicle->NitroFuel->Fuel;
  Data::PlayerData::SetVehicleData(Vehicle->Id(), Data);
}

}  // namespace Drav::VehicleManagment
