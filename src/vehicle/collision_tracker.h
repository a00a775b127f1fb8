#pragma once
// Tells whether the player's car struck something or was struck.

#include "vehicle/vehicle.h"

namespace engine {
class Collider;
struct Collision;
}  // namespace engine

namespace Drav::VehicleManagment {

class VehicleCollisionTracker : public engine::Component {
  CLASS(VehicleCollisionTracker, engine::Component)
 public:
  engine::Event<engine::Collider*> OnCollisionInitiated;
  engine::Event<engine::Collider*> OnCollisionReceived;  // also a touch while it hardly moves
  void Init(Vehicle* vehicle);                           // follows this car from now on

 private:
  void CollisionEnter(const engine::Collision& collision);
  engine::Ref<Vehicle> m_Vehicle;
  engine::Connections m_Listener;
};

}  // namespace Drav::VehicleManagment
