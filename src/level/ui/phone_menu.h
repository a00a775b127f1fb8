/*
 * Declares the phone's pages and the controller that makes them, listens to their buttons and
 * takes them away. PhonePanel is the frame: the other pages are put under its RectTransform and
 * share the base class PhonePage for their removal. PhoneController gives a bound button its
 * ButtonKey, and ClickButton decides what the key does.
 */
#pragma once
// A small phone whose buttons are commands of the level's interface. Its pages are made when they are shown.
#include "app/entry_point.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "records/scene_mode.h"

namespace Drav::Gameplay::Minimap {
class MinimapPanel;
}
namespace Drav::Gameplay::RadioSystem {
class Radio;
}
namespace Drav::Gameplay::UI {
class UiManager;

using Drav::UI::BasePanel;

class PhonePage : public BasePanel {
  CLASS(PhonePage, BasePanel)
 public:
  // Destroys the whole scene object with its children, not just this component.
  void DestroyPanel() { engine::world.Destroy(&Object()); }
};
class ButtonPanel : public engine::Component {  // marks a group of buttons
  CLASS(ButtonPanel, engine::Component)
};
class PhoneHomePanel;
class PhoneGaragePanel;
class PhoneMusicPanel;
class PhonePanel : public PhonePage {  // the frame around the others
  CLASS(PhonePanel, PhonePage)
 public:
  engine::Ref<engine::ui::Button> ButtonTachPhone;
  // A scene object in spite of its name: the parent under which the controller makes the pages.
  engine::Ref<engine::SceneObject> RectTransform;
  engine::Ref<PhoneHomePanel> HomePanel;  // the pages that are shown in it
  engine::Ref<PhoneGaragePanel> GaragePanel;
  engine::Ref<PhoneMusicPanel> MusicPanel;
  void SetActivePanel() { Object().SetActive(true); }
};
class PhoneHomePanel : public PhonePage {
  CLASS(PhoneHomePanel, PhonePage)
 public:
  engine::Ref<engine::ui::Button> ButtonLowrider, ButtonJob, ButtonMusic, ButtonTeleportToStart, ButtonRepeirCar,
      ButtonChangeCar, ButtonGarage;
  void SetPlayerName(const std::string& name) { m_TextPlayerName->ShowPlain(name); }

 private:
  engine::Ref<engine::ui::Text> m_TextPlayerName;
};
class PhoneGaragePanel : public PhonePage {
  CLASS(PhoneGaragePanel, PhonePage)
 public:
  engine::Ref<engine::ui::Button> ButtonYes, ButtonNo, ButtonTach;
};
class PhoneMusicPanel : public PhonePage {
  CLASS(PhoneMusicPanel, PhonePage)
 public:
  engine::Ref<engine::ui::Button> ButtonPreviousMusic, ButtonPausePlayMusic, ButtonNextMusic, ButtonTach;
};

}  // namespace Drav::Gameplay::UI

namespace Drav::Gameplay::Phone {

// Counts on from 1, so 0 is no button and ChangeCar is 20. A key put in between would renumber
// those after it.
enum class ButtonKey : uint8_t {
  Lowrider = 1,
  Job,
  Music,
  Info,
  RepairCar,
  Chat,
  TeleportToStart,
  Map,
  Setting,
  Garage,
  Yes,
  No,
  PreviousMusic,
  PausePlayMusic,
  NextMusic,
  ButtonTachMusic,
  ButtonTachPhone,
  ExitMap,
  ButtonTachGarage,
  ChangeCar,
};

// Ready, but no scene has it yet.
class PhoneController : public engine::Component, public IInitializable {
  CLASS(PhoneController, engine::Component)
 public:
  // Holds Single until Initialize copies the mode from DataTransfer.
  SceneMode CurrentMode = SceneMode::Single;
  bool IsOpen = false;
  void Initialize() override;
  // True even before Initialize has run, so it doesn't tell whether the controller has its
  // UiManager and Radio.
  bool IsInitialized() const override { return true; }
  engine::Task<void> ShowPhoneHomeAsync();
  engine::Task<void> ShowGaragePanelAsync();
  engine::Task<void> ShowMusicPanelAsync();
  void ClickButton(ButtonKey key);
  void Close();
  void CloseMusicPanel();

 private:
  void Bind(const engine::Ref<engine::ui::Button>& button, ButtonKey key);
  engine::Ref<Minimap::MinimapPanel> m_MinimapPanel;
  engine::Ref<UI::UiManager> m_UiManager;
  engine::Ref<RadioSystem::Radio> m_Radio;
  // Made by ShowPhoneHomeAsync; the garage and music pages need it as their parent.
  engine::Ref<UI::PhonePanel> m_PhonePanel;
  engine::Ref<UI::PhoneHomePanel> m_HomePanelInstance;
  // Set anew whenever the page is shown, and null until the first time.
  engine::Ref<UI::PhoneGaragePanel> m_PhoneGaragePanel;
  engine::Ref<UI::PhoneMusicPanel> m_PhoneMusicPanel;
};

}  // namespace Drav::Gameplay::Phone
