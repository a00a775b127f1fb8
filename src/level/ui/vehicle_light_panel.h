/*
 * Declares a panel whose buttons act on one car at a time. The Toggle methods pass a press on to
 * the car, and the On... methods are the way back, painting what the car's lights report. Init
 * moves the panel to another car and may be called again at any time after the fields are set.
 */
#pragma once
// Buttons for the car's lights, horn and camera. They show the present state, also when a key has changed it.
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::VehicleManagment {
// Not the same namespace as Drav::Gameplay::VehicleManagment, which holds LevelManager. The alias
// in the class spells out the whole path so that lookup can't stop at the inner one.
class Vehicle;
}

namespace Drav::Gameplay::UI {

using Drav::UI::BasePanel;

class VehicleLightPanel : public BasePanel {
  CLASS(VehicleLightPanel, BasePanel)
 public:
  using Vehicle = Drav::VehicleManagment::Vehicle;
  engine::Ref<engine::ui::Button> ButtonChangeCam;
  // Tells whether the car is a police car, not whether its flasher is on. InitAsync sets it once
  // the car's tuning is ready.
  bool IsPoliseActive = false;

  void Init(Vehicle* vehicle);
  void ToggleHead();
  void ToggleLeft();
  void ToggleRight();
  void ToggleWarn();
  void TogglePoliceFlashLights();
  void TogglePlayBeep();
  void Repair();  // on phones its button lies in the drawer, among the lamps

  // Paints only. Calling it doesn't switch the lamp, so it can't set off a loop of events.
  void OnHead(bool isOn);
  void OnLeft(bool isOn) { ChangeBackgroundColor(isOn, {m_ButtonTurnLeft}); }
  void OnRight(bool isOn) { ChangeBackgroundColor(isOn, {m_ButtonTurnRight}); }
  void OnWarn(bool isOn) { ChangeBackgroundColor(isOn, {m_ButtonWarn}); }
  void OnPoliceFlashLights(bool isOn);
  void SetDrift(bool isOn);
  // This and the next give the two physics events, which carry no state, the flag that SetDrift
  // needs.
  void SetDriftPhysics() { SetDrift(true); }
  void SetDefaultPhysics() { SetDrift(false); }
  void ChangeBackgroundColor(bool isOn, std::initializer_list<engine::Ref<engine::ui::Button>> buttons);
  void ResetBackgroundColor();
  void CameraIndexChangeHandler(int activeIndex);
  void CameraChangeControlHandler(bool isControl) { ButtonChangeCam->SetInteractable(isControl); }
  void ResetPanel();

 protected:
  void OnStart() override;

 private:
  engine::Task<void> WaitForVehicle();
  engine::Task<void> InitAsync(engine::Ref<Vehicle> vehicle, engine::CancelToken token);
  // Its body is in the source file, so it can be used only there.
  template <class F> void WithLights(F action);
  engine::Ref<engine::SceneObject> m_Content;
  engine::Ref<engine::ui::Button> m_ButtonHead, m_ButtonTurnLeft, m_ButtonTurnRight, m_ButtonWarn,
      m_ButtonPoliceFlashLights, m_ButtonHorn, m_ButtonDrift;
  engine::Ref<engine::ui::Image> m_DriftImage, m_PoliceFlashImage, m_HeadLightImage;
  engine::ui::Picture m_SpriteDriftOn, m_SpriteDriftOff, m_EnabledPoliceFlashSprite, m_DisabledPoliceFlashSprite,
      m_EnabledHeadLightSprite, m_DisabledHeadLightSprite;
  engine::ui::Tint m_NormalColor, m_ActiveColor;  // by default the face's own
  engine::Ref<engine::ui::Text> m_CameraIndexText;
  engine::Ref<Vehicle> m_Vehicle;
  engine::Connections m_FromLights;
  // Belongs to the InitAsync now running; each Init restarts it.
  engine::CancelSource m_Init;
};

}  // namespace Drav::Gameplay::UI
