#pragma once
// The tank levels of one car as they were last known.
#include "data/player_data.h"
#include "engine/scene/scene.h"

namespace Drav::VehicleManagment {

class Vehicle;

class VehicleState : public engine::Component {
  CLASS(VehicleState, engine::Component)
 public:
  engine::Ref<VehicleManagment::Vehicle> Vehicle;
  Data::VehicleData Data;

  void Initialize();    // from the player's save
  void AddListeners();  // follows both tanks from now on
  void SetData();

 private:
  engine::Connections m_Listeners;
};

}  // namespace Drav::VehicleManagment
