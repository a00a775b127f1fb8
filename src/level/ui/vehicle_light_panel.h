#pragma once
// Buttons for the car's lights, horn and camera. They show what is on, whoever switched it.
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::VehicleManagment {
class Vehicle;
}

namespace Drav::Gameplay::UI {

using Drav::UI::BasePanel;

class VehicleLightPanel : public BasePanel {
  CLASS(VehicleLightPanel, BasePanel)
 public:
  using Vehicle = Drav::VehicleManagment::Vehicle;
  engine::Ref<engine::ui::Button> ButtonChangeCam;
  bool IsPoliseActive = false;

  void Init(Vehicle* vehicle);
  void ToggleHead();
  void ToggleLeft();
  void ToggleRight();
  void ToggleWarn();
  void TogglePoliceFlashLights();
  void TogglePlayBeep();

  void OnHead(bool isOn) { m_ButtonHead->SetSelected(isOn); }
  void OnLeft(bool isOn) { m_ButtonTurnLeft->SetSelected(isOn); }
  void OnRight(bool isOn) { m_ButtonTurnRight->SetSelected(isOn); }
  void OnWarn(bool isOn) { m_ButtonWarn->SetSelected(isOn); }
  void OnPoliceFlashLights(bool isOn) { m_ButtonPoliceFlashLights->SetSelected(isOn); }
  void SetDrift(bool isOn) { m_ButtonDrift->SetSelected(isOn); }
  void CameraIndexChangeHandler(int activeIndex);
  void CameraChangeControlHandler(bool isControl) { ButtonChangeCam->SetInteractable(isControl); }
  void ResetPanel();

 protected:
  void OnStart() override;

 private:
  engine::Task<void> WaitForVehicle();
  engine::Task<void> InitAsync(engine::Ref<Vehicle> vehicle, engine::CancelToken token);
  template <class F> void WithLights(F action);
  engine::Ref<engine::ui::Button> m_ButtonHead, m_ButtonTurnLeft, m_ButtonTurnRight, m_ButtonWarn,
      m_ButtonPoliceFlashLights, m_ButtonHorn, m_ButtonDrift;
  engine::Ref<engine::ui::Text> m_CameraIndexText;
  engine::Ref<Vehicle> m_Vehicle;
  engine::Connections m_FromLights;
  engine::CancelSource m_Init;
};

}  // namespace Drav::Gameplay::UI
