#pragma once
// The simulation calls the game around it through these interfaces: the car's owner object, its tanks, lamps, sounds
// and horn. It works without any of them.
#include "engine/math/vector.h"
#include "foundation/audio/audio_wrapper.h"

namespace Drav::VehicleManagment::Physics {
class VehiclePhysics;
}

namespace Kiv {

class CarController;
enum class GlassShardsType : int32_t;

// One unit of fuel lasts for a second.
class IFuelTank {
 public:
  virtual ~IFuelTank() = default;
  virtual void RemoveFuel(float fuel) = 0;
  virtual bool IsEmptyTank() const = 0;
};

class IVehicleLights {
 public:
  virtual ~IVehicleLights() = default;
  virtual void ToggleHeadLights() = 0;
  virtual void ToggleLeftLights() = 0;
  virtual void ToggleRightLight() = 0;
  virtual void ToggleWarnLights() = 0;
  virtual void TogglePoliceFlashingLights() = 0;
};

// The component on a car's root that binds it into the game.
class IGameVehicle {
 public:
  virtual ~IGameVehicle() = default;
  using VehiclePhysics = Drav::VehicleManagment::Physics::VehiclePhysics;
  virtual const VehiclePhysics* GetPhysicsDefault() const = 0;
  virtual const VehiclePhysics* GetPhysicsDrift() const { return nullptr; }
  virtual IFuelTank* GetEngineTank() const { return nullptr; }  // none: the car drives without fuel
  virtual IFuelTank* GetNitroTank() const { return nullptr; }   // none: the car has no boost
  virtual IVehicleLights* GetLights() const { return nullptr; }
  virtual bool IsPoliceVehicle() const { return false; }
  virtual bool IsAlwaysVisible() const { return false; }  // also when no camera sees it
  virtual Drav::AudioClipPointer GetClipBeep() const { return nullptr; }
  virtual void MarkAsDead() { IsDead = true; }

  bool IsDead = false;
  engine::Vec3 ServerCloneVelocity;  // of another player's car, turned to where its copy faces
};

// The sounds of a vehicle, apart from its engine.
class IVehicleSounds {
 public:
  virtual ~IVehicleSounds() = default;
  virtual void PlayGlassShards(GlassShardsType type, const engine::Vec3& position) = 0;
  virtual void AddStudioListiner() = 0;  // the player hears the world from here
  virtual void RemoveStudioListiner() = 0;
};

}  // namespace Kiv
