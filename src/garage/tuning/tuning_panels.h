#pragma once
// What the tuning shop shows: the kinds of tuning, the elements of one kind, and the sliders that set some of them.
// TuningManager fills it and decides everything.
#include "customisation/tuning_constants.h"
#include "customisation/tuning_types.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "garage/garage_panels.h"

namespace Drav::VehicleManagment {
class Vehicle;
struct VehicleTuningData;
namespace Tuning {
class TuningManager;
}
}  // namespace Drav::VehicleManagment

namespace Drav::VehicleManagment::Tuning::UI {

struct ButtonData {  // one element
  int index = -1;    // in the car's list; -1: to have none
  bool IsPurchased = false;
  std::string IconPath;  // a picture; colours have none
  int Price = 0, ClanLevelRequirement = 0;
  TuningUnlockType UnlockType{};
  Tuning::TuningType TuningType{};  // None for that one, and for the ways to set the suspension
  bool ShowUserIndex = false;       // a number instead of a picture
  int SiblingIndex = 0;
  engine::Color Color{0, 0, 0, 0};
  TuningConstants::ESuspensionType Suspension{};

  bool IsOwned() const;  // of a gang's elements: while the gang has the level
};

class TuningMenuButton : public engine::Component {  // a kind of tuning
  CLASS(TuningMenuButton, engine::Component)
 public:
  Tuning::TuningType Type{};
  void Initialize(Tuning::TuningType type);

 private:
  engine::Ref<engine::ui::Text> m_Icon, m_TextDesc;
};

class TuningSetButton : public engine::Component {  // an element
  CLASS(TuningSetButton, engine::Component)
 public:
  void Init(const TuningManager& manager, const ButtonData& data);

 private:
  engine::Ref<engine::ui::Button> m_Button;
  engine::Ref<engine::ui::Plate> m_Background, m_ImageFrame;
  engine::Ref<engine::SceneObject> m_InstalledPanel;
  engine::Ref<engine::ui::Image> m_Icon;
  engine::Ref<engine::ui::Text> m_Text, m_DescText, m_CostText;
};

// Sliders that change the car at once. What they show is taken over when the element is fitted.
class TuningConfigurator : public Drav::UI::BasePanel {
  CLASS(TuningConfigurator, Drav::UI::BasePanel)
 public:
  using ESuspensionType = TuningConstants::ESuspensionType;
  engine::Ref<engine::ui::Slider> TintingSlider, SetupSizeSlider, SetupAngleSlider, SetupHeightSlider;
  ESuspensionType SuspensionType = ESuspensionType::Reset;
  engine::Event<> OnTint, OnSize, OnAngle, OnHeight;  // the player moved one

  void OpenTinting(Vehicle& vehicle);
  void OpenSetup(Vehicle& vehicle, ESuspensionType suspensionType);  // Reset has nothing to set
  void Close() override;
  void InitilizeConfigurator(const VehicleTuningData& data);  // without telling anybody

 private:
  engine::Ref<engine::SceneObject> m_Tinting, m_Setup;
  engine::Ref<Vehicle> m_CurrentVehicle;
  engine::Connections m_Sliders;
};

class TuningSetPanel : public engine::Component {  // the board with the lists
  CLASS(TuningSetPanel, engine::Component)
 public:
  engine::Ref<engine::ui::List> Types, Content;
  engine::Ref<engine::ui::Button> ButtonApply;
  engine::Ref<TuningConfigurator> Configurator;

  void ShowTypes();  // instead of the elements of one
  void ShowElements(const std::string& header);
  void SetTextDesc(const std::string& desc) { m_TextDesc->Show(desc); }
  void RebuildButtonApply(bool isInstalled, int price, TuningUnlockType unlockType);

 private:
  engine::Ref<engine::ui::Text> m_TextHeader, m_TextDesc;
};

class TuningPanel : public Garage::UI::NavigationPanel {
  CLASS(TuningPanel, Garage::UI::NavigationPanel)
 public:
  engine::Ref<TuningSetPanel> SetPanel;
  engine::Ref<engine::ui::Button> BackButton;

  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;
  void SetTextButtonApply(const std::string& text) { BackButton->SetText("<icon=back>  " + text); }  // where it leads
};

// A screen of its own for one kind of tuning. It is opened from the shop, and leads back there.
class TuningScreen : public Drav::UI::BasePanel {
  CLASS(TuningScreen, Drav::UI::BasePanel)
 public:
  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;

 protected:
  static Vehicle* Car();  // on the stand

 private:
  bool m_OpenedFromTuning = false;
};

}  // namespace Drav::VehicleManagment::Tuning::UI
