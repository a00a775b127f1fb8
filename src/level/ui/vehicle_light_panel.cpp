/*
 * Ties the light, horn, drift and camera buttons to the selected car. OnStart subscribes to the
 * game's events and starts WaitForVehicle, which calls Init once a car and a player controller
 * exist; InitAsync then connects to that car's lights. A press on a lamp button only asks the
 * lights to switch, and the On... handlers repaint when the lights report back. ResetPanel cuts
 * the link to the old car before a new one is taken.
 */
#include "level/ui/vehicle_light_panel.h"

#include <stdexcept>

#include "driver/camera_controller.h"
#include "driver/player_controller.h"
#include "foundation/game_settings.h"
#include "level/level_manager.h"
#include "level/ui/ui_manager.h"
#include "vehicle/gameplay_events.h"
#include "vehicle/vehicle_lights.h"
#include "vehicle/vehicle_tuning.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::Gameplay::UI {

using Events::GameplayEvents;
using VehicleManagment::LevelManager;

DESCRIBE(VehicleLightPanel) {
  FIELDS(ButtonChangeCam, m_ButtonHead, m_ButtonTurnLeft, m_ButtonTurnRight, m_ButtonWarn, m_ButtonPoliceFlashLights);
  FIELDS(m_Content, m_ButtonHorn, m_ButtonDrift, m_CameraIndexText, m_NormalColor, m_ActiveColor);
  FIELDS(m_DriftImage, m_SpriteDriftOn, m_SpriteDriftOff);
  FIELDS(m_PoliceFlashImage, m_EnabledPoliceFlashSprite, m_DisabledPoliceFlashSprite);
  FIELDS(m_HeadLightImage, m_EnabledHeadLightSprite, m_DisabledHeadLightSprite);
  METHOD(ToggleHead);
  METHOD(ToggleLeft);
  METHOD(ToggleRight);
  METHOD(ToggleWarn);
  METHOD(TogglePoliceFlashLights);
  METHOD(TogglePlayBeep);
  METHOD(Repair);
}

void VehicleLightPanel::OnStart() {
  bool isMobile = Kiv::GameSettings::IsMobilePlatform();
  m_ButtonDrift->SetInteractable(isMobile);  // with keys, the condition panel has it
  ResetPanel();
  // The drift events are followed here only on mobile; elsewhere this file sets the drift picture
  // just once per car, in InitAsync.
  if (isMobile) {
    GameplayEvents::OnSetVehicleDefaultPhysics.Add(this, &VehicleLightPanel::SetDefaultPhysics);
    GameplayEvents::OnSetVehicleDriftPhysics.Add(this, &VehicleLightPanel::SetDriftPhysics);
    // The press only sends the key. The picture follows when one of the two physics events
    // arrives, so a change that doesn't happen isn't shown.
    m_ButtonDrift->OnClick.Add(this, [] { EntryPoint::Get<UiManager>()->Click(ButtonKey::ToggleDriftMode); });
  }
  GameplayEvents::OnChangeCameraIndex.Add(this, &VehicleLightPanel::CameraIndexChangeHandler);
  GameplayEvents::OnChangeCameraControl.Add(this, &VehicleLightPanel::CameraChangeControlHandler);
  WaitForVehicle().Detach();
}
engine::Task<void> VehicleLightPanel::WaitForVehicle() {
  const engine::Ref level = EntryPoint::Get<LevelManager>();
  // Both are needed: the next line reads the car, and the one after it reads the controller's
  // camera.
  co_await engine::Until([level] { return level->SelectedVehicle && level->PlayerController; }, LifeToken());
  Init(level->SelectedVehicle.get());
  // The event tells only of changes, so the number of the camera already in use is shown by hand.
  CameraIndexChangeHandler(level->PlayerController->Camera->ActivePresetIndex);
  // Connected after the first Init, so the first car isn't set up twice from here. A new car
  // chosen while m_Content is hidden is passed over.
  GameplayEvents::OnSetNewVehicle.Add(this, [this, level](Vehicle&) {
    if (m_Content->ActiveSelf()) Init(level->SelectedVehicle.get());
  });
}

// A null car leaves the panel as it was. Restart hands out a fresh token, so that an earlier
// InitAsync still waiting for its car gives way to this one.
void VehicleLightPanel::Init(Vehicle* vehicle) {
  if (vehicle) InitAsync(vehicle, m_Init.Restart(LifeToken())).Detach();
}
// The car is passed by value because the coroutine outlives the call, and a reference to the
// caller's variable could dangle after the wait.
engine::Task<void> VehicleLightPanel::InitAsync(engine::Ref<Vehicle> vehicle, engine::CancelToken token) {
  // Must come before m_Vehicle is set, since it clears that field. It also drops the old car's
  // connections before the wait, so that car can't repaint the buttons meanwhile.
  ResetPanel();
  m_Vehicle = vehicle;
  // A car that vanishes also ends the wait; otherwise it would go on for a car that can no longer
  // become ready. The next line then leaves.
  co_await engine::Until([vehicle] { return !vehicle || vehicle->Tuning->IsInitialized; }, token);
  if (!vehicle) co_return;
  IsPoliseActive = vehicle->IsPoliceVehicle();
  // ResetPanel hid this button. It comes back for each car, but can be pressed only in a police
  // car.
  m_ButtonPoliceFlashLights->Object().SetActive(true);
  m_ButtonPoliceFlashLights->SetInteractable(IsPoliseActive);
  SetDrift(vehicle->CarController->IsUsedPhysicsDrift());
  const auto& lights = vehicle->Lights;
  // Gathered in m_FromLights so that ResetPanel can drop all five at once, while the subscriptions
  // to GameplayEvents stay.
  m_FromLights += lights->OnHeadLight.Add(this, &VehicleLightPanel::OnHead);
  m_FromLights += lights->OnLeftLight.Add(this, &VehicleLightPanel::OnLeft);
  m_FromLights += lights->OnRightLight.Add(this, &VehicleLightPanel::OnRight);
  m_FromLights += lights->OnWarnLight.Add(this, &VehicleLightPanel::OnWarn);
  m_FromLights += lights->OnPoliceFlashingLights.Add(this, &VehicleLightPanel::OnPoliceFlashLights);
  // The events tell only of later changes, so the present state is painted here, after connecting.
  OnWarn(lights->IsWarnLightOn);
  OnHead(lights->IsHeadLightOn());
  // The flasher of a police car is made a moment later, switched on.
  OnPoliceFlashLights(lights->PoliceFlashingLightInstance ? lights->PoliceFlashingLightInstance->IsActive
                                                          : IsPoliseActive);
}
// With m_Vehicle null the lamp buttons and the horn do nothing until InitAsync sets the next car.
void VehicleLightPanel::ResetPanel() {
  m_FromLights.Clear();
  ResetBackgroundColor();
  m_ButtonPoliceFlashLights->Object().SetActive(false);
  m_Vehicle = nullptr;
}

// Does nothing while m_Content is hidden. The pictures in SetDrift, OnHead and OnPoliceFlashLights
// are changed outside this check.
void VehicleLightPanel::ChangeBackgroundColor(bool isOn,
                                              std::initializer_list<engine::Ref<engine::ui::Button>> buttons) {
  if (!m_Content->ActiveSelf()) return;
  for (auto& button : buttons) button->Get<engine::ui::Plate>()->SetFill(isOn ? m_ActiveColor : m_NormalColor);
}

// Drift and police flasher are left out; InitAsync paints them from the state of the new car.
void VehicleLightPanel::ResetBackgroundColor() {
  ChangeBackgroundColor(false, {m_ButtonHead, m_ButtonTurnLeft, m_ButtonTurnRight, m_ButtonWarn});
}

void VehicleLightPanel::SetDrift(bool isOn) {
  ChangeBackgroundColor(isOn, {m_ButtonDrift});
  m_DriftImage->Show(isOn ? m_SpriteDriftOn : m_SpriteDriftOff);
}

void VehicleLightPanel::OnHead(bool isOn) {
  ChangeBackgroundColor(isOn, {m_ButtonHead});
  m_HeadLightImage->Show(isOn ? m_EnabledHeadLightSprite : m_DisabledHeadLightSprite);
}

void VehicleLightPanel::OnPoliceFlashLights(bool isOn) {
  ChangeBackgroundColor(isOn, {m_ButtonPoliceFlashLights});
  m_PoliceFlashImage->Show(isOn ? m_EnabledPoliceFlashSprite : m_DisabledPoliceFlashSprite);
}

// Presses without a car are ignored. No colour is changed here, as that is left to the events of
// the lights.
template <class F> void VehicleLightPanel::WithLights(F action) {
  if (m_Vehicle) action(*m_Vehicle->Lights);
}
void VehicleLightPanel::ToggleHead() {
  WithLights([](auto& lights) { lights.ToggleHeadLights(); });
}
void VehicleLightPanel::ToggleLeft() {
  WithLights([](auto& lights) { lights.ToggleLeftLights(); });
}
void VehicleLightPanel::ToggleRight() {
  WithLights([](auto& lights) { lights.ToggleRightLight(); });
}
void VehicleLightPanel::ToggleWarn() {
  WithLights([](auto& lights) { lights.ToggleWarnLights(); });
}
void VehicleLightPanel::TogglePoliceFlashLights() {
  WithLights([](auto& lights) { lights.TogglePoliceFlashingLights(); });
}
void VehicleLightPanel::TogglePlayBeep() {
  if (m_Vehicle) m_Vehicle->CarController->PlayBeep(true);
}

void VehicleLightPanel::Repair() { EntryPoint::Get<UiManager>()->Click(ButtonKey::Repair); }

// Index 0 shows "2", 1 shows "3" and 2 shows "1". The check comes before the array is read, so -1
// or 3 throws instead of reading past the table.
void VehicleLightPanel::CameraIndexChangeHandler(int activeIndex) {
  constexpr const char* numbers[] = {"2", "3", "1"};
  if (activeIndex < 0 || activeIndex > 2) throw std::out_of_range("activeIndex: there are three cameras");
  m_CameraIndexText->Show(numbers[activeIndex]);
}

}  // namespace Drav::Gameplay::UI
