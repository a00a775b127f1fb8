#pragma once
// The root component of every car that the game shows: the player's, the one on the turntable, and copies of other
// players' cars. It drives nothing itself; it binds the car's parts together and sets them up in a fixed order.
#include "vehicle/vehicle_configuration.h"
#include "vehicle_sim/game_vehicle.h"

namespace Kiv {
class CarController;
class CarControllerInput;
class VehicleDamageController;
class CarVFX;
}  // namespace Kiv

namespace Drav::Gameplay::VehicleManagment {
class VehicleDamageTracker;
}

namespace Drav::VehicleManagment {

namespace Fuel {
class AbstractFuel;
}
namespace Light {
class VehicleLights;
}
namespace Sound {
class VehicleAudio;
}
namespace Drift::CloseDrift {
class VehicleCloseDriftHolder;
}
class Vehicle;
class VehicleState;
class VehicleTuning;
class VehicleUpgrade;

// The level, as far as a car cares.
struct ILevelOfVehicles {
  virtual ~ILevelOfVehicles() = default;
  virtual void RegVehicle(Vehicle& vehicle) = 0;
  virtual void UnregVehicle(Vehicle& vehicle) = 0;
  virtual bool IsPlayerVehicle(const Vehicle& vehicle) const = 0;
};

// The car's view in a room.
struct IMultiplayerVehicleView {
  virtual ~IMultiplayerVehicleView() = default;
  virtual bool IsMine() const = 0;
  virtual const std::string& OwnerUserId() const = 0;
};

class Vehicle : public engine::Component, public Kiv::IGameVehicle {
  CLASS(Vehicle, engine::Component)
 public:
  bool CanControl = true;
  engine::Ref<IMultiplayerVehicleView> MpView;  // in a room
  engine::Ref<VehicleCofiguraton> Cofiguraton;
  // Parts, found on the car when it is created.
  engine::Ref<Kiv::CarController> CarController;
  engine::Ref<Kiv::VehicleDamageController> DamageController;
  engine::Ref<Gameplay::VehicleManagment::VehicleDamageTracker> DamageTracker;
  engine::Ref<VehicleTuning> Tuning;
  engine::Ref<Light::VehicleLights> Lights;
  engine::Ref<Sound::VehicleAudio> Audio;
  engine::Ref<Kiv::CarVFX> VFX;
  engine::Ref<Fuel::AbstractFuel> EngineFuel, NitroFuel;
  engine::Ref<VehicleManagment::VehicleState> VehicleState;
  engine::Ref<VehicleManagment::VehicleUpgrade> VehicleUpgrade;
  engine::Ref<Drift::CloseDrift::VehicleCloseDriftHolder> VehicleHolderCloseDrift;
  engine::Event<> OnEnabled, OnDisabled;
  engine::Event<bool> OnDead;                                       // false: revived
  std::vector<engine::Ref<engine::Collider>> VehicleBaseColliders;  // of the body
  std::vector<engine::Ref<engine::Collider>> VehicleAllColliders;   // every solid one

  bool IsPurchased() const;
  const std::string& Id() const;  // of the configuration
  bool EqualsById(const Vehicle* other) const { return other && other->Id() == Id(); }
  void SetMpView(IMultiplayerVehicleView* view) { MpView = view; }

  // Sets up a freshly placed car.
  void Initialize(bool audio, bool engine, bool insertCarDetectionTrigger);
  void SetCanControl(bool canControl, bool enableHandbrake);  // no effect on cars that the player doesn't drive
  void ResetVehicleTo(const engine::Vec3& position, const engine::Quat& rotation);  // at rest there
  void MarkAsDead() override;
  void MarkAsAlive();
  bool IsMyColliderBase(const engine::Collider* collider) const;
  bool IsMyColliderAll(const engine::Collider* collider) const;

  const Physics::VehiclePhysics* GetPhysicsDefault() const override;
  const Physics::VehiclePhysics* GetPhysicsDrift() const override;
  Kiv::IFuelTank* GetEngineTank() const override;
  Kiv::IFuelTank* GetNitroTank() const override;
  Kiv::IVehicleLights* GetLights() const override;
  bool IsPoliceVehicle() const override;
  bool IsAlwaysVisible() const override;
  AudioClipPointer GetClipBeep() const override;

 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  void FindColliders();
  engine::Ref<Kiv::CarControllerInput> m_CarControllerInput;
  engine::Ref<ILevelOfVehicles> m_Level;
};

}  // namespace Drav::VehicleManagment
