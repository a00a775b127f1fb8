#pragma once
// The plates of a car: the player picks one of his, has it taken off, or opens a case with a new one for some cards.
#include "customisation/plates/number_plate_manager.h"
#include "customisation/vehicle_tuning_data.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "garage/tuning/tuning_panels.h"

namespace Kelto::NumberPlateSystem {

class NumberPlateUI : public engine::Component {  // the picture of a plate, as it hangs on cars
  CLASS(NumberPlateUI, engine::Component)
 public:
  void Display(const NumberPlateData& plate);
  void Hide() { Object().SetActive(false); }
};

class NumberPlateOptionUI : public engine::Component {
  CLASS(NumberPlateOptionUI, engine::Component)
 public:
  void Show(const NumberPlateData& plate, bool installed, bool selected);

 private:
  engine::Ref<NumberPlateUI> m_NumberPlateUI;
  engine::Ref<engine::SceneObject> m_IsInstalled;
};

class NumberPlateTuningUI : public Drav::VehicleManagment::Tuning::UI::TuningScreen {
  CLASS(NumberPlateTuningUI, TuningScreen)
 public:
  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;
  void Select(int option);  // tries it on the car
  void Perform();           // fits what is selected, or takes off what is fitted
  void OpenCase();

 protected:
  void OnCreate() override;

 private:
  void Display();
  void Refresh();
  void Apply(const Drav::VehicleManagment::VehicleTuningData& data);
  int InstalledOption() const;

  engine::Ref<engine::ui::List> m_Options;
  engine::Ref<engine::ui::Button> m_ButtonPerform, m_ButtonCase;
  engine::Ref<engine::ui::Text> m_TextCount;
  std::vector<NumberPlateData> m_Plates;
  int m_Selected = -1;
};

class NumberPlateCaseUI : public Drav::UI::BasePanel {
  CLASS(NumberPlateCaseUI, Drav::UI::BasePanel)
 public:
  engine::Event<> OnAnimationEnd;

  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;  // not while a plate is made
  void TryOpenCase();
  bool IsAnimating() const { return m_Opening.Running(); }

 protected:
  void OnCreate() override;

 private:
  void ShowPrice();
  engine::Routine PlayOpening(NumberPlateData plate, std::string vehicleId);

  NumberPlateType m_AllowedTypes = NumberPlateType::All;
  int m_CostOpenCase = 10;  // cards
  float m_Duration = 1.8f, m_DelayBeforeShowReward = 1;
  float m_GlowActivateProgress = 0.5f, m_NumberPlateActivateProgress = 0.6f;  // of the animation
  engine::Ref<engine::ui::Button> m_ButtonOpenCase;
  engine::Ref<engine::ui::Counter> m_Cards;
  engine::Ref<engine::SceneObject> m_Glow, m_NumberPlateContainer, m_Roll;
  engine::Ref<engine::ui::Text> m_TextRoll;
  engine::Ref<NumberPlateUI> m_NumberPlateUI;
  engine::RoutineHandle m_Opening;
};

}  // namespace Kelto::NumberPlateSystem
