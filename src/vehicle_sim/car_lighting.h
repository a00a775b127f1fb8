#pragma once
// Lamps of the vehicle package: brake and reversing lamps that follow the car, turn signals, and a trailer's lamps that
// repeat them. The game's cars use only its reversing lamps, and have their other lights elsewhere.
#include "vehicle_sim/damageable_object.h"

namespace Kiv {

class CarController;

enum class CarLightType : int32_t { Main = 0, Brake = 1, TurnLeft = 2, TurnRight = 3, Reverse = 4, Alarm = 5 };
ENUM(CarLightType, Main, Brake, TurnLeft, TurnRight, Reverse, Alarm)
enum class TurnsStates : int32_t { Off = 0, Left = 1, Right = 2, Alarm = 3 };
ENUM(TurnsStates, Off, Left, Right, Alarm)

class LightObject : public GlassDO {
  CLASS(LightObject, GlassDO)
 public:
  Kiv::CarLightType CarLightType = CarLightType::Main;
  engine::Ref<engine::SceneObject> LightGO;  // shown while it is lit
  engine::Shared<engine::Material> OnLightMaterial;
  bool IsSoftSwitch = false;                     // fades instead of swapping the glass
  float OnSwitchSpeed = 10, OffSwitchSpeed = 2;  // 1 / seconds
  float Intensity = 2;
  bool EnableOnStart = false;
  bool LightIsOn = false;

  void Switch(bool value, bool forceSwitch);
  void Switch() { Switch(!LightIsOn, true); }
  void TryInitSoftSwitch();
  void InitDamageObject() override;
  void RestoreObject() override;

 protected:
  void OnStart() override;
  void DoDeath() override;

 private:
  void HardSwitch();
  engine::Routine SoftSwitch(bool value, bool forceSwitch);
  void Emit(float strength, float alpha);

  std::string m_OnLight;  // the material's name in content
  engine::PropertyBlock MaterialBlock;
  engine::Shared<engine::Material> MaterialForSoftSwitch;
  engine::RoutineHandle m_SoftSwitch;
};

class CarLighting : public engine::Component {
  CLASS(CarLighting, engine::Component)
 public:
  float TurnsSwitchHalfRepeatTime = 0.5f;
  std::vector<engine::Ref<LightObject>> MainLights, LeftTurnLights, RightTurnLights, BrakeLights, ReverseLights;
  engine::Event<CarLightType, bool> OnSetActiveLight;
  engine::Ref<CarLighting> AdditionalLighting;  // repeats every switch
  TurnsStates CurrentTurnsState = TurnsStates::Off;

  void SetActiveMainLights(bool value) { SwitchGroup(&CarLighting::MainLights, CarLightType::Main, value); }
  void SetActiveBrake(bool value) { SwitchGroup(&CarLighting::BrakeLights, CarLightType::Brake, value); }
  void SetActiveReverse(bool value) { SwitchGroup(&CarLighting::ReverseLights, CarLightType::Reverse, value); }
  void TurnsEnable(TurnsStates state);  // the same state again switches it off
  void TurnsDisable();
  void SetLights(CarLightType type, bool value);
  void SwitchMainLights();
  void SwithOffAllLights();
  void SetCar(CarController* car);

 protected:
  void OnStart() override;
  void OnUpdate() override;

 private:
  using Lights = std::vector<engine::Ref<LightObject>>;
  static void InitSoftSwitches(const Lights& lights);
  void SwitchGroup(Lights CarLighting::* group, CarLightType type, bool value);
  void OnChangeGear(int gear) { SetActiveReverse(gear < 0); }
  engine::Routine DoTurnsEnable(TurnsStates state);

  engine::Ref<CarController> Car;
  engine::Connections m_FromCar;
  bool InBrake = false, MainLightsIsOn = false;
  engine::RoutineHandle TurnsCotoutine;
  Lights ActiveTurns;
};

}  // namespace Kiv
