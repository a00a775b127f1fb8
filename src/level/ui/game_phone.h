#pragma once
// The phone that the player pulls up while driving. Its pages are window groups; a page of another subsystem joins by
// a WindowsGroup and an app button in its template.
#include <functional>

#include "engine/ui/widgets.h"
#include "foundation/text_helper.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/window_groups.h"
#include "level/music/music_player.h"

namespace Drav::Gameplay::VehicleManagment {
class LevelManager;
}
namespace Drav::Gameplay::UI {
class UiManager;
}

namespace Kelto::GamePhoneSystem {

using Drav::Gameplay::VehicleManagment::LevelManager;
using WindowSystem::WindowsController;

// Asks a yes-or-no question on a page of its own. Whatever ends it otherwise counts as no.
class GamePhoneConfirmationController : public engine::Component {
  CLASS(GamePhoneConfirmationController, engine::Component)
 public:
  void DisplayConfirmation(const std::string& mainText, const std::string& additionalText,
                           std::function<void(bool)> callback);

 protected:
  void OnStart() override;

 private:
  void Answer(bool yes);
  engine::Ref<WindowsController> _phoneWindowsController;
  std::string _windowsGroupType = "Confirmation";
  engine::Ref<engine::ui::Text> _textMain, _textAdditional;
  engine::Ref<engine::ui::Button> _buttonAccept, _buttonDecline;
  std::function<void(bool)> _callbackPending;
};

class GamePhoneController : public Drav::UI::BasePanel {
  CLASS(GamePhoneController, BasePanel)
 public:
  WindowsController* PhoneWindowsController() const { return _phoneWindowsController.get(); }
  GamePhoneConfirmationController* ConfirmationController() const { return _confirmationController.get(); }
  GamePhoneSystem::LevelManager* LevelManager() const { return _levelManager.get(); }

  bool IsOpen() const override { return _phoneWindowsController->CurrentWindowsGroup() != "None"; }
  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;
  void ReturnToMainMenu();

 protected:
  void OnCreate() override;
  void OnStart() override;

 private:
  void SetCameraInput(bool receives);
  engine::Ref<WindowsController> _phoneWindowsController;
  std::string _windowsGroupClosedPhoneType = "None", _windowsGroupOpenedPhoneType = "MainMenu";
  engine::Ref<GamePhoneConfirmationController> _confirmationController;
  engine::Ref<GamePhoneSystem::LevelManager> _levelManager;
};

// An app on the phone: what a press does is up to the class.
class ButtonGamePhone : public engine::Component {
  CLASS(ButtonGamePhone, engine::Component)
 public:
  virtual bool Init();
  virtual void OnButtonClick() {}

 protected:
  void OnStart() override { Init(); }
  GamePhoneSystem::LevelManager* LevelManager() const { return _controller->LevelManager(); }
  void Report() const;
  void Command(int key) const;  // of the level's interface
  engine::Ref<GamePhoneController> _controller;
  std::string _statwellEventNameSuccessClick;
};
class ButtonGamePhoneChangeCar : public ButtonGamePhone {
  CLASS(ButtonGamePhoneChangeCar, ButtonGamePhone)
 public:
  void OnButtonClick() override;
};
class ButtonGamePhoneControl : public ButtonGamePhone {
  CLASS(ButtonGamePhoneControl, ButtonGamePhone)
 public:
  enum class TypeAction { CloseGamePhone, ReturnToMainMenu };
  void OnButtonClick() override;

 private:
  TypeAction _typeAction = TypeAction::CloseGamePhone;
};
ENUM(ButtonGamePhoneControl::TypeAction, CloseGamePhone, ReturnToMainMenu)
class ButtonGamePhoneGarage : public ButtonGamePhone {
  CLASS(ButtonGamePhoneGarage, ButtonGamePhone)
 public:
  void OnButtonClick() override;

 private:
  std::string _confirmationMainText;  // a term
};
class ButtonGamePhoneLowrider : public ButtonGamePhone {  // hidden where nobody plays it
  CLASS(ButtonGamePhoneLowrider, ButtonGamePhone)
 public:
  bool Init() override;
  void OnButtonClick() override;
};
class ButtonGamePhoneRepairCar : public ButtonGamePhone {
  CLASS(ButtonGamePhoneRepairCar, ButtonGamePhone)
 public:
  void OnButtonClick() override;
};
class ButtonGamePhoneTeleportToStart : public ButtonGamePhone {
  CLASS(ButtonGamePhoneTeleportToStart, ButtonGamePhone)
 public:
  void OnButtonClick() override;
};

class GamePhoneMusicPlayerPanel : public engine::Component, public WindowSystem::IWindow {
  CLASS(GamePhoneMusicPlayerPanel, engine::Component)
 public:
  bool IsOpened() const override { return m_IsOpened; }
  void OnOpen() override;
  void OnClose() override { m_IsOpened = false; }
  void UpdateFullView();

 protected:
  void OnStart() override;

 private:
  void Skip(int tracks);
  engine::Ref<engine::ui::Image> _iconTrack;
  engine::Ref<engine::ui::Text> _textTrackName;
  engine::Ref<engine::ui::Button> _buttonPlayOrStop, _buttonNext, _buttonPrev;
  engine::Ref<Drav::MusicPlayer> _musicPlayer;
  bool m_IsOpened = false;
};

}  // namespace Kelto::GamePhoneSystem
