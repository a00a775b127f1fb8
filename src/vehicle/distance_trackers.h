#pragma once
// How far a car went, and how far all cars are from the camera.
#include <unordered_map>

#include "foundation/singletons.h"
#include "vehicle/vehicle.h"

namespace engine {

class Camera;
struct Collision;

}  // namespace engine

namespace Drav::VehicleManagment::Telemetry {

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

}  // namespace Drav::VehicleManagment::Telemetry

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

}  // namespace Drav::Gameplay
