#pragma once
// What is measured of cars while they drive: who hit whom, how far they went, how far they are from the camera, and the
// points of their damage.
#include <unordered_map>

#include "foundation/singletons.h"
#include "records/damage_data.h"
#include "vehicle/vehicle.h"

namespace engine {
class Camera;
struct Collision;
}  // namespace engine

namespace Drav::VehicleManagment {

// Tells whether the player's car struck something or was struck.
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

namespace Telemetry {

class VehicleDistanceTracker : public engine::Component {
  CLASS(VehicleDistanceTracker, engine::Component)
 public:
  bool IsInitialized = false;
  engine::Ref<VehicleManagment::Vehicle> Vehicle;
  float DistanceTravelled = 0;             // metres, of all cars that it followed
  float MultiplayerDistance = 1;           // factor on every step
  engine::Event<float> OnDistanceChanged;  // the total, when at least a metre came to it
  void Init(VehicleManagment::Vehicle* vehicle);

 protected:
  void OnPhysicsStep() override;

 private:
  float m_PreviousDistance = 0;
  engine::Vec3 m_LastPosition;
};

}  // namespace Telemetry
}  // namespace Drav::VehicleManagment

namespace Drav::Gameplay {

struct DistanceTeckerInfo {
  float distanceFromMainCamera = 0;
  bool IsCameraNear = false;
};

// Measures all cars together a few times a second, so that everybody may ask. In scenes without one, cars count as far.
class VehiclesDistanceTracker : public SingletoneNulleble<VehiclesDistanceTracker> {
  CLASS(VehiclesDistanceTracker, engine::Component)
  using Vehicle = Drav::VehicleManagment::Vehicle;

 public:
  static engine::Camera* CameraMain();
  static void Registry(Vehicle& vehicle);
  static void Unregistry(Vehicle& vehicle);
  static float GetDistanceFromMainCamera(const Vehicle* vehicle);
  static bool IsCameraNear(const Vehicle* vehicle);
  static bool IsCameraNear(const Vehicle* vehicle, float maxDistance);

 protected:
  void OnUpdate() override;

 private:
  static const DistanceTeckerInfo* Find(const Vehicle* vehicle);
  DistanceTeckerInfo Measure(const engine::Component& vehicle) const;

  float m_UpdateRate = 0.2f, m_MaxDistance = 50;  // seconds, metres
  float m_Timer = 0;
  std::unordered_map<engine::Ref<Vehicle>, DistanceTeckerInfo> m_Players;
};

namespace VehicleManagment {

class VehicleDamageTracker : public engine::Component {
  CLASS(VehicleDamageTracker, engine::Component)
 public:
  int TotalDamage = 0;  // points
  engine::Event<int> OnDamageChanged;
  void OnDamage(const Kiv::DamageData& damageData);
  void ResetScore() { TotalDamage = 0; }

 protected:
  void OnStart() override;

 private:
  engine::Ref<Drav::VehicleManagment::Vehicle> m_Vehicle;
};

}  // namespace VehicleManagment
}  // namespace Drav::Gameplay
