#pragma once
// Tells the player what his car lacks: a wreck and an empty tank as long as they last, nitro once.
#include "engine/scene/scene.h"

namespace Drav::VehicleManagment {
class Vehicle;
struct ILevelOfVehicles;
}  // namespace Drav::VehicleManagment

namespace Drav::Gameplay::VehicleManagment {

class VehicleBridgeNotifier : public engine::Component {  // removes itself from cars that the player doesn't drive
  CLASS(VehicleBridgeNotifier, engine::Component)
 protected:
  void OnStart() override;
  void OnEnable() override;
  void OnDisable() override { m_Listeners.Clear(); }

 private:
  void Refresh();
  void TryAlertBroken();
  void TryAlertEngineEmpty();
  void AlertNitroEmpty();
  engine::Ref<Drav::VehicleManagment::Vehicle> m_Vehicle;
  engine::Connections m_Listeners;
};

}  // namespace Drav::Gameplay::VehicleManagment
