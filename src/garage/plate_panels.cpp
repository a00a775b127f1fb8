/*
 * Shows the garage's notices about the current vehicle: one follows the event of a changed
 * vehicle, the other is decided whenever its object is enabled.
 */
#include "garage/plate_panels.h"

#include "app/entry_point.h"
#include "garage/garage_events.h"
#include "garage/vehicle_manager.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_tuning.h"

namespace Drav::Garage::UI {

using VehicleManagment::Vehicle;
using VehicleManagment::VehicleManager;
DESCRIBE(TrafficPolicePlate) { FIELDS(m_Text); }
DESCRIBE(VehiclePlatesPanel) { FIELDS(m_TrafficPolicePlate); }
DESCRIBE(NotYoursPlate) { FIELDS(m_Plate); }
void TrafficPolicePlate::Show(const std::string& localizationKey) {
  m_Text->ShowTerm(localizationKey);
  Open();
}
void VehiclePlatesPanel::OnCreate() {
  m_TrafficPolicePlate->Close();
  GarageEvents::OnChangeVehicle.Add(this, [this](Vehicle*) { VehicleChanged(); });
  // The event tells only of later changes, so the vehicle already there is handled here.
  VehicleChanged();
}
void VehiclePlatesPanel::VehicleChanged() {
  auto* manager = EntryPoint::Get<VehicleManager>();
  // Without a manager or a vehicle the plate is hidden, as for a vehicle that can't serve.
  Vehicle* vehicle = manager ? manager->CurrentVehicle.get() : nullptr;
  if (vehicle && vehicle->Tuning->IsCanBeTrafficPolice())
    m_TrafficPolicePlate->Show("key_can_serve_in_traffic_police");
  else
    m_TrafficPolicePlate->Hide();
}

void NotYoursPlate::OnEnable() {
  auto* manager = EntryPoint::Get<VehicleManager>();
  // With no current vehicle there is nothing to buy, so the plate stays off.
  m_Plate->SetActive(manager && manager->CurrentVehicle && !manager->CurrentVehicle->IsPurchased());
}

}  // namespace Drav::Garage::UI
