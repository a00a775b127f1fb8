#pragma once
// Events of the garage. The hub outlives the scene; listeners end with their owners.
#include "engine/core/event.h"
#include "records/scene_mode.h"

namespace Drav::VehicleManagment {
class Vehicle;
}

namespace Drav::Garage::Events {

class GarageEvents {
 public:
  using Vehicle = VehicleManagment::Vehicle;
  static inline engine::Event<Vehicle*> OnChangeVehicle;       // another car stands there
  static inline engine::Event<Vehicle*, int> OnSelectVehicle;  // the player will drive it
  static inline engine::Event<const std::string&, int> OnBuyVehicle;
  static inline engine::Event<SceneMode> OnModeLoad;
  static inline engine::Event<> OnDailyRewardReceived, OnVehicleManagerInitialized, OnUserVehicleInitialized;
  static inline engine::Event<> OnRoomLost;  // the player has lost his room while he was in the garage

  static void SendChangeVehicle(Vehicle* vehicle) { OnChangeVehicle(vehicle); }
  static void SendSelectVehicle(Vehicle* vehicle, int index) { OnSelectVehicle(vehicle, index); }
  static void SendBuyVehicle(const std::string& vehicleId, int index) { OnBuyVehicle(vehicleId, index); }
  static void SendModeLoad(SceneMode mode) { OnModeLoad(mode); }
  static void SendDailyRewardReceived() { OnDailyRewardReceived(); }
  static void SendVehicleManagerInitialized() { OnVehicleManagerInitialized(); }
  static void InvokeUserVehicleInitialized() { OnUserVehicleInitialized(); }
};

}  // namespace Drav::Garage::Events

namespace Drav {
using Garage::Events::GarageEvents;
}
