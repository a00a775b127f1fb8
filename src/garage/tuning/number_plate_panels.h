#pragma once
// The plates of a car: the player picks one of his, has it taken off, or opens a case with a new one for some cards.
#include "engine/ui/compound_widgets.h"
#include "engine/ui/skeleton.h"
#include "foundation/text_helper.h"
#include "garage/tuning/tuning_panels.h"
#include "records/vehicle_tuning_data.h"
#include "vehicle/plates/number_plate_manager.h"
#include "vehicle/plates/number_plate_ui.h"

namespace Kelto::NumberPlateSystem {

class NumberPlateOptionUI : public engine::Component {  // on a button
  CLASS(NumberPlateOptionUI, engine::Component)
 public:
  void Display(const NumberPlateData& plate);
  void UpdateInstalled(const NumberPlateData& plateOnVehicle);
  void IsSelected(bool selected) { Get<engine::ui::Button>()->SetSelected(selected); }
  bool IsInstalled() const { return _isInstalled; }
  const NumberPlateData& DisplayedPlateData() const { return _displayedPlateData; }

 private:
  engine::Ref<NumberPlateUI> _numberPlateUI;
  std::vector<engine::Ref<engine::SceneObject>> _isInstalledScenodes, _isUnInstalledScenodes;
  NumberPlateData _displayedPlateData;
  bool _isInstalled = false;
};

class NumberPlateTuningUI : public Drav::VehicleManagment::Tuning::UI::TuningScreen {
  CLASS(NumberPlateTuningUI, TuningScreen)
 public:
  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;
  void Leave() { Close(); }  // for the arrow in its title: "Close" would close only the title, which is a panel, too
  void Select(int option);   // tries it on the car
  void Perform();            // fits what is selected, or takes off what is fitted
  void OpenCase();

 protected:
  void OnCreate() override;

 private:
  void Display();
  void Refresh();
  void Apply(const Drav::VehicleManagment::VehicleTuningData& data);
  NumberPlateData InstalledPlate() const;

  engine::Ref<engine::ui::List> _options;
  engine::Ref<engine::ui::Button> _buttonPerform;
  engine::Ref<engine::ui::Text> _textCount;
  Drav::UniversalString _stringInstall, _stringRemove;  // the second one with its price
  std::vector<NumberPlateData> _plates;
  int _selected = -1;
};

class NumberPlateCaseUIAnimator : public engine::Component {
  CLASS(NumberPlateCaseUIAnimator, engine::Component)
 public:
  static constexpr const char* ANIMATION_NAME = "animation";
  engine::Event<> OnAnimationEnd;

  void SetNumberPlate(const NumberPlateData& plate) { _numberPlateUI->Display(plate); }
  void PlayOpeningAnimation();
  void PlayOpenedAnimation() { PoseAt(1); }
  void PlayClosedAnimation() { PoseAt(0); }
  bool IsAnimating() const { return _isAnimating; }

 private:
  void OnCreate() override;
  void PoseAt(float progress);
  void SetProgress(float progress);

  engine::Ref<engine::ui::SkeletonGraphic> _skeletonCase;
  engine::Ref<engine::SceneObject> _glow, _numberPlateContainer;
  engine::Ref<NumberPlateUI> _numberPlateUI;
  float _glowActivateProgress = 0.5f, _numberPlateActivateProgress = 0.6f;  // from where on they are seen
  float _currentProgress = 0;
  bool _isAnimating = false;
};

class NumberPlateCaseUI : public Drav::UI::BasePanel {
  CLASS(NumberPlateCaseUI, Drav::UI::BasePanel)
 public:
  using BasePanel::Open;
  BasePanel& Open() override;
  void TryClose();  // not while a plate is on its way
  void TryOpenCase();
  bool IsOpening() const { return _animator->IsAnimating() || !_showingReward.Done(); }

 protected:
  void OnCreate() override;

 private:
  void UpdateButtonOpenCase();
  engine::Task<void> ShowReward(std::string vehicleId, NumberPlateData plate);

  NumberPlateType _allowedTypes = NumberPlateType::All;
  int _costOpenCase = 10;                     // cards
  Drav::UniversalString _stringTextOpenCase;  // with that price
  engine::ui::Tint _colorTextCanOpen = engine::ui::White, _colorTextCantOpen = engine::Color{1, 0, 0};
  float _delayBeforeShowReward = 1;
  engine::Ref<engine::ui::Button> _buttonOpenCase;
  engine::Ref<engine::ui::Counter> _cards;
  engine::Ref<NumberPlateCaseUIAnimator> _animator;
  std::string _vehicleId;
  NumberPlateData _generatedPlateData;
  engine::Task<void> _showingReward;
};

}  // namespace Kelto::NumberPlateSystem
