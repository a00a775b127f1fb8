#pragma once
// How the player's car is doing, and the offers of help when it is wrecked or dry.
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::VehicleManagment {
class Vehicle;
}
namespace Drav::Gameplay::VehicleManagment {
class LevelManager;
}

namespace Drav::Gameplay::UI {

using Drav::UI::BasePanel;
using Drav::VehicleManagment::Vehicle;

// When to offer help: some seconds after it is needed, once more three minutes after the player declined, then no more
// until the car was well again. Unscaled seconds.
class OfferSchedule {
 public:
  static constexpr float FirstDelay = 3, DelayAfterDecline = 180, BlockAfterHelp = 5;
  void Want(double now);   // help is needed; may be called in each frame
  bool IsDue(double now);  // true once
  void Shown() { m_OnScreen = true; }
  void Closed() { m_OnScreen = false; }
  bool Declined(double now);  // false: that was the last offer
  void Helped(double now);    // forgets the declines; quiet for a moment
  void Reset() { m_Declines = 0, m_At = -1; }
  bool IsOnScreen() const { return m_OnScreen; }

 private:
  int m_Declines = 0;
  double m_At = -1, m_BlockedUntil = -1;
  bool m_OnScreen = false;
};

class Speedometr : public engine::Component {
  CLASS(Speedometr, engine::Component)
 public:
  void Init(Vehicle* vehicle);
  void Invoke();  // each frame
  void TryShowRepairPanelAsync();
  int Endurance() const { return m_Procent; }
  const OfferSchedule& Offer() const { return m_Offer; }

 private:
  void ShowEndurance();
  engine::Ref<engine::ui::Text> m_SpeedText, m_EnduranceText;
  engine::Ref<engine::ui::Graphic> m_IconEndurance;
  int m_UpdateRate = 10;  // frames between two readings
  engine::Ref<Vehicle> m_Vehicle;
  int m_Procent = 100;
  OfferSchedule m_Offer;
};

class VehicleDashboardUI : public engine::Component {
  CLASS(VehicleDashboardUI, engine::Component)
 public:
  void Init(Vehicle* vehicle, bool isMobile);
  void Invoke();  // each frame
  void TryShowFuelEmptyPanelAsync();
  void ShowPcHints() { SetHints(true); }
  void HidePcHints() { SetHints(false); }
  const OfferSchedule& Offer() const { return m_Offer; }

 private:
  void SetHints(bool shown);
  void WarnOfLowFuel(float level);

  engine::Ref<engine::ui::Progress> m_FuelBarSlider, m_NitroBarSlider;
  engine::Ref<engine::SceneObject> m_FuelBar, m_NitroBar;
  std::vector<engine::Ref<engine::SceneObject>> m_HintsForPc;
  engine::Ref<Vehicle> m_Vehicle;
  OfferSchedule m_Offer;
  bool m_IsWarned = false;  // that his tank is low
};

class VehicleConditionPanel : public BasePanel {
  CLASS(VehicleConditionPanel, BasePanel)
 public:
  engine::Ref<engine::ui::Button> ButtonDriftMode;
  void InitVehicle(Vehicle& vehicle);
  void UpdateButtonDriftMode();  // it is lit while the mode is on

 protected:
  void OnStart() override;
  void OnUpdate() override;

 private:
  engine::Task<void> WaitForVehicle();
  engine::Ref<engine::ui::Image> ImageButtonDriftMode;
  engine::ui::Picture m_PhysicsDriftSprite, m_PhysicsDefaultSprite;
  engine::Ref<Speedometr> m_Speedometr;
  engine::Ref<VehicleDashboardUI> m_VehicleDashboardUI;
  engine::Ref<VehicleManagment::LevelManager> m_LevelManager;
  engine::Ref<Vehicle> m_Vehicle;
};

// Says that the car is out of order, or dry, until that is mended, and offers help again.
class VehicleDestroyedPanel : public BasePanel {
  CLASS(VehicleDestroyedPanel, BasePanel)
 public:
  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;
  void VehicleDestroyed(Vehicle& vehicle);
  void VehicleEngineFuelEmpty(Vehicle& vehicle);
  void VehicleRepair(Vehicle& vehicle);
  void SetNewVehicle(Vehicle& vehicle);
  void OfferHelp();

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  engine::Task<void> Start();
  bool Concerns(Vehicle& vehicle) const;
  void Show(Vehicle& vehicle, const std::string& description);
  void SetElements(bool shown);
  engine::Ref<engine::ui::Text> m_TextDescription;
  engine::Ref<engine::SceneObject> m_Help, m_HelpKey;
  std::vector<engine::Ref<engine::SceneObject>> m_AdditionalElements;
  engine::Ref<VehicleManagment::LevelManager> m_LevelManager;
  engine::Ref<Vehicle> m_CurrentVehicle;
  engine::Connection m_Refuelling;
};

}  // namespace Drav::Gameplay::UI
