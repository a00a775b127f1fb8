#pragma once
// Tells the player that the nitro is used up. A dry car and a wreck have their note on the HUD.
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
  void OnDisable() override { m_Empty.Disconnect(); }

 private:
  void AlertNitroEmpty();
  engine::Ref<Drav::VehicleManagment::Vehicle> m_Vehicle;
  engine::Connection m_Empty;
};

}  // namespace Drav::Gameplay::VehicleManagment
