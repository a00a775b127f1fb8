#include "vehicle_sim/car_lighting.h"

#include "records/shader_names.h"
#include "vehicle_sim/car_controller.h"

namespace Kiv {

using namespace engine;

DESCRIBE(LightObject) {
  d.Order(10);  // after CarLighting, which prepares the lamps that fade
  FIELDS(CarLightType, m_OnLight, IsSoftSwitch, OnSwitchSpeed, OffSwitchSpeed, Intensity, EnableOnStart);
  FIELD(LightGO).Optional();
}
DESCRIBE(CarLighting) { FIELD(TurnsSwitchHalfRepeatTime); }

void LightObject::InitDamageObject() {
  if (IsInited) return;
  GlassDO::InitDamageObject();
  if (!OnLightMaterial && !m_OnLight.empty()) OnLightMaterial = FindMaterial(m_OnLight);
}

void LightObject::OnStart() {
  LightIsOn = !EnableOnStart;
  Switch(EnableOnStart, true);
}

void LightObject::TryInitSoftSwitch() {
  if (!IsSoftSwitch) return;
  InitDamageObject();
  if (!Renderer) return;
  MaterialForSoftSwitch = OnLightMaterial;
  SetGlassMaterial(OnLightMaterial);
}

void LightObject::Switch(bool value, bool forceSwitch) {
  value &= !IsDead();
  if (value == LightIsOn) return;
  LightIsOn = value;
  if (!Renderer) return;
  if (IsSoftSwitch) {
    m_SoftSwitch.Stop();
    if (MaterialForSoftSwitch) m_SoftSwitch = StartRoutine(SoftSwitch(value, forceSwitch));
  } else if (!IsDead()) {
    HardSwitch();
  }
}

void LightObject::HardSwitch() {
  SetGlassMaterial(LightIsOn ? OnLightMaterial : DefaultGlassMaterial);
  if (LightGO) LightGO->SetActive(LightIsOn);
}

void LightObject::Emit(float strength, float alpha) {
  MaterialBlock.Set(Drav::GameConstants::SHADER_PROPERTIES_COLOR_EMMISION, Color{strength, strength, strength, alpha});
  if (Renderer) Renderer->SetPropertyBlock(MaterialBlock);
}

Routine LightObject::SoftSwitch(bool value, bool forceSwitch) {
  float from = value ? 0 : 1, to = value ? Intensity : 0;
  float fromAlpha = value ? Intensity : 1, toAlpha = value ? Intensity : 1;
  if (!value && LightGO) LightGO->SetActive(false);
  for (float t = 0; t < 1 && !forceSwitch; t += (value ? OnSwitchSpeed : OffSwitchSpeed) * loop.Time.Delta) {
    Emit(Lerp(from, to, t), Lerp(fromAlpha, toAlpha, t));
    co_await NextFrame();
  }
  if (value && LightGO) LightGO->SetActive(true);
  Emit(to, toAlpha);
}

void LightObject::DoDeath() {
  m_SoftSwitch.Stop();
  GlassDO::DoDeath();
  if (LightGO) LightGO->SetActive(false);
}

void LightObject::RestoreObject() {
  GlassDO::RestoreObject();
  if (MaterialForSoftSwitch) SetGlassMaterial(MaterialForSoftSwitch);
  if (LightGO) LightGO->SetActive(LightIsOn);
}

void CarLighting::OnStart() {
  for (LightObject* light : Object().GetAllInChildren<LightObject>(false)) switch (light->CarLightType) {
      case CarLightType::Main: MainLights.push_back(light); break;
      case CarLightType::Brake: BrakeLights.push_back(light); break;
      case CarLightType::TurnLeft: LeftTurnLights.push_back(light); break;
      case CarLightType::TurnRight: RightTurnLights.push_back(light); break;
      case CarLightType::Reverse: ReverseLights.push_back(light); break;
      case CarLightType::Alarm: break;
    }
  SetCar(Get<CarController>());
  for (auto* group : {&MainLights, &ReverseLights, &BrakeLights, &LeftTurnLights, &RightTurnLights})
    InitSoftSwitches(*group);
}

void CarLighting::InitSoftSwitches(const Lights& lights) {
  for (auto& light : lights) light->TryInitSoftSwitch();
}

void CarLighting::SetCar(CarController* car) {
  if (Car) {
    m_FromCar.Clear();
    SetActiveReverse(false);
  }
  Car = car;
  if (car) m_FromCar += car->OnChangeGearAction.Add(this, &CarLighting::OnChangeGear);
}

void CarLighting::OnUpdate() {
  bool brakes = Car && Car->CurrentBrake > 0;
  if (brakes == InBrake) return;
  InBrake = brakes;
  SetActiveBrake(brakes);
}

void CarLighting::SwitchGroup(Lights CarLighting::* group, CarLightType type, bool value) {
  for (CarLighting* lighting = this; lighting; lighting = lighting->AdditionalLighting.get()) {
    for (auto& light : lighting->*group)
      if (light) light->Switch(value, false);
    lighting->OnSetActiveLight(type, value);
  }
}

static CarLightType TypeOfTurn(TurnsStates state) {
  return state == TurnsStates::Left    ? CarLightType::TurnLeft
         : state == TurnsStates::Right ? CarLightType::TurnRight
                                       : CarLightType::Alarm;
}

void CarLighting::TurnsDisable() {
  TurnsCotoutine.Stop();
  for (auto& light : ActiveTurns)
    if (light) light->Switch(false, false);
}

void CarLighting::TurnsEnable(TurnsStates state) {
  for (CarLighting* lighting = this; lighting; lighting = lighting->AdditionalLighting.get()) {
    lighting->TurnsDisable();
    if (state == lighting->CurrentTurnsState) {
      if (state != TurnsStates::Off) lighting->OnSetActiveLight(TypeOfTurn(state), false);
      lighting->CurrentTurnsState = TurnsStates::Off;
    } else {
      lighting->CurrentTurnsState = state;
      lighting->TurnsCotoutine = lighting->StartRoutine(lighting->DoTurnsEnable(state));
    }
  }
}

Routine CarLighting::DoTurnsEnable(TurnsStates state) {
  ActiveTurns.clear();
  if (state == TurnsStates::Off) co_return;
  if (state != TurnsStates::Right) ActiveTurns = LeftTurnLights;
  if (state != TurnsStates::Left) ActiveTurns.insert(ActiveTurns.end(), RightTurnLights.begin(), RightTurnLights.end());
  OnSetActiveLight(TypeOfTurn(state), true);
  for (bool lit = true;; lit = !lit) {
    for (auto& light : ActiveTurns)
      if (light) light->Switch(lit, false);
    co_await Delay(TurnsSwitchHalfRepeatTime);
  }
}

void CarLighting::SetLights(CarLightType type, bool value) {
  switch (type) {
    case CarLightType::Main: return SetActiveMainLights(value);
    case CarLightType::Brake: return SetActiveBrake(value);
    case CarLightType::Reverse: return SetActiveReverse(value);
    case CarLightType::TurnLeft: return TurnsEnable(value ? TurnsStates::Left : TurnsStates::Off);
    case CarLightType::TurnRight: return TurnsEnable(value ? TurnsStates::Right : TurnsStates::Off);
    case CarLightType::Alarm: return TurnsEnable(value ? TurnsStates::Alarm : TurnsStates::Off);
  }
}

void CarLighting::SwitchMainLights() {
  if (MainLights.empty()) return;
  MainLightsIsOn = !MainLightsIsOn;
  SetActiveMainLights(MainLightsIsOn);
}

void CarLighting::SwithOffAllLights() {
  SetActiveMainLights(false);
  SetActiveBrake(false);
  SetActiveReverse(false);
  TurnsEnable(TurnsStates::Off);
}

}  // namespace Kiv
