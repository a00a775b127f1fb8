#pragma once
// The panels of the tuning shop: the kinds of tuning, the elements of one kind, and the sliders that set some of them.
// TuningManager fills them and decides everything.
#include "engine/ui/input_field.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "garage/choice_panels.h"
#include "records/tuning_constants.h"
#include "records/tuning_types.h"

namespace Drav::VehicleManagment {
class Vehicle;
struct VehicleTuningData;
enum class EPlateType : uint8_t;
}  // namespace Drav::VehicleManagment

namespace Drav::VehicleManagment::Tuning::UI {

// Sliders that change the car at once. What they show is taken over when the element is fitted.
class TuningConfigurator : public Drav::UI::BasePanel {
  CLASS(TuningConfigurator, Drav::UI::BasePanel)
 public:
  using ESuspensionType = TuningConstants::ESuspensionType;
  engine::Ref<engine::SceneObject> Tinting, Plate, Setup;  // one of them is shown
  engine::Ref<engine::ui::Slider> TintingSlider, SetupSizeSlider, SetupAngleSlider, SetupHeightSlider;
  engine::Ref<engine::ui::InputField> NumberInput, AreaInput;
  ESuspensionType SuspensionType = ESuspensionType::Reset;
  engine::Event<> OnTint, OnSize, OnAngle, OnHeight;  // the player moved one

  void OpenTinting(Vehicle& vehicle);
  void OpenPlate(EPlateType plateType);  // the shop has no use for it while plates come from the case
  void OpenSetup(Vehicle& vehicle, ESuspensionType suspensionType);  // Reset has nothing to set
  void Close() override;
  void SetInteractive(bool interactable);                     // the plate's texts and the tint, until it is closed
  void InitilizeConfigurator(const VehicleTuningData& data);  // without telling anybody

 private:
  engine::Ref<engine::SceneObject> m_Area;
  engine::Ref<Vehicle> m_CurrentVehicle;
  engine::Connections m_Sliders;
};

class TuningSetPanel : public engine::Component {  // the board with the lists
  CLASS(TuningSetPanel, engine::Component)
 public:
  engine::Ref<engine::ui::List> Types;
  engine::Ref<engine::SceneObject> Content;  // of the elements' buttons
  engine::Ref<engine::ui::Button> ButtonApply;
  engine::Ref<TuningConfigurator> Configurator;

  void ShowTypes();     // instead of one kind's elements
  void ShowElements();  // from the first on
  void SetTextDesc(const std::string& desc) { m_TextDesc->Show(desc); }
  void SetTextHeader(const std::string& header) { m_TextHeader->Show(header); }
  void SetActiveButtonApply(bool isActive) { ButtonApply->Object().SetActive(isActive); }
  void RebuildButtonApply(bool isInstalled, int price, TuningUnlockType unlockType);

 private:
  engine::Ref<engine::ui::ScrollView> m_Elements;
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
  void SetHeaderActive(bool isActive);  // windows that lie over the shop bring their own

 private:
  std::vector<engine::Ref<engine::SceneObject>> m_HeaderScenodes;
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
  bool _tuningHasBeenOpened = false;
};

}  // namespace Drav::VehicleManagment::Tuning::UI
