#pragma once
// The lights of one car: head lamps, turn signals and the hazard mode, stop lamps that follow the brakes, and a police
// flasher for cars that wear such a livery. Each switch raises an event, also each phase of a blinking lamp.
#include "vehicle/light_groups.h"
#include "vehicle_sim/game_vehicle.h"

namespace Drav::VehicleManagment {
class Vehicle;
}

namespace Drav::VehicleManagment::Light {

class VehiclePoliceFlashingLight;

class VehicleLights : public engine::Component, public Kiv::IVehicleLights {
  CLASS(VehicleLights, engine::Component)
 public:
  engine::Ref<VehicleManagment::Vehicle> Vehicle;
  engine::Ease EaseActivateLights = engine::Ease::Linear, EaseDeactivateLights = engine::Ease::Linear;
  float DurationActivateLights = 0.5f, DurationDeactivateLights = 1;  // seconds
  VehicleLightObject HeadLightObject, TurnLightLeftObject, TurnLightRightObject, StopLightObject;
  engine::Ref<engine::SceneObject> PoliceFlashingLightParent;  // without it there is no flasher
  engine::Event<bool> OnHeadLight, OnLeftLight, OnRightLight, OnStopLight, OnWarnLight, OnPoliceFlashingLights;
  engine::Ref<VehiclePoliceFlashingLight> PoliceFlashingLightInstance;
  bool InBrake = false, IsWarnLightOn = false;

  bool IsHeadLightOn() const { return HeadLightObject.IsActive; }
  void ToggleHeadLights() override;
  void HeadOn(bool force) { HeadLightObject.On(force); }
  void HeadOff(bool force) { HeadLightObject.Off(force); }
  void ToggleLeftLights() override { ToggleTurn(TurnLightLeftObject, TurnLightRightObject); }
  void LeftOn(bool force) { TurnOn(TurnLightLeftObject, TurnLightRightObject, force); }
  void LeftOff(bool force) { TurnLightLeftObject.Off(force); }
  void ToggleRightLight() override { ToggleTurn(TurnLightRightObject, TurnLightLeftObject); }
  void RightOn(bool force) { TurnOn(TurnLightRightObject, TurnLightLeftObject, force); }
  void RightOff(bool force) { TurnLightRightObject.Off(force); }
  void ToggleWarnLights() override;
  void WarnOn(bool force);
  void WarnOff(bool force);

  void InitializePoliceFlashingLights(bool enableLights);
  void TogglePoliceFlashingLights() override;
  void PoliceFlashingLightsOn();
  void PoliceFlashingLightsOff();
  void DisposePoliceFlashingLights();

 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnPhysicsStep() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  void ToggleTurn(VehicleLightObject& turn, VehicleLightObject& other);
  void TurnOn(VehicleLightObject& turn, VehicleLightObject& other, bool force);
  VehiclePoliceFlashingLight& GetOrLoadPoliceFlashingLight();
};

// Lamps that blink each on its own schedule, and a siren, on the roof of a police car.
class VehiclePoliceFlashingLight : public engine::Component {
  CLASS(VehiclePoliceFlashingLight, engine::Component)
 public:
  bool IsActive = false;
  void Initialize(Vehicle& vehicle);  // hangs it on the car
  void On(bool force);
  void Off(bool force);
  virtual void Dispose();  // back to the pool

 protected:
  void OnDisable() override { Off(true); }

 private:
  engine::Ref<AudioSourceWrapper> m_AudioSource;
  std::vector<VehiclePoliceLightObject> m_LightObjects;
  engine::Ref<Vehicle> m_Vehicle;
  engine::Ref<engine::SceneObject> m_DefaultParent;
  bool m_IsCanAudio = false;  // only the driver hears the siren, and not in the garage
};

}  // namespace Drav::VehicleManagment::Light
