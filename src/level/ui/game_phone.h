/*
 * The parts of the phone meet in its controller, which opens and closes it and leads back to the
 * main page. A button reaches the level and the confirmation page through that controller, so
 * buttons need not know one another. A new app is a subclass that says what a press does or, if it
 * asks first, supplies two texts and handles the answer. The music page stands apart and talks to
 * the music player directly.
 */
#pragma once
// The phone that the player pulls up while driving. Each page is a WindowsGroup in the phone's template, and an app
// button leads to it.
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
enum class ButtonKey : uint8_t;
}

namespace Kelto::GamePhoneSystem {

using Drav::Gameplay::VehicleManagment::LevelManager;
using WindowSystem::WindowsController;

// Asks a yes-or-no question on a page of its own. Whatever ends it otherwise counts as no.
class GamePhoneConfirmationController : public engine::Component {
  CLASS(GamePhoneConfirmationController, engine::Component)
 public:
  // The callback is run at most once. Asking again while a question waits answers the earlier one
  // with false.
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
  // Empty while no question waits, which is how a second press or a later page change is ignored.
  std::function<void(bool)> _callbackPending;
};

class GamePhoneController : public Drav::UI::BasePanel {
  CLASS(GamePhoneController, BasePanel)
 public:
  WindowsController* PhoneWindowsController() const { return _phoneWindowsController.get(); }
  GamePhoneConfirmationController* ConfirmationController() const { return _confirmationController.get(); }
  // Empty until OnStart has run.
  GamePhoneSystem::LevelManager* LevelManager() const { return _levelManager.get(); }

  // Derived from the current page, so there is no flag to fall out of step: "Music" counts as
  // open. The name has to match _windowsGroupClosedPhoneType, or a phone that was put away would
  // still count as open.
  bool IsOpen() const override { return _phoneWindowsController->CurrentWindowsGroup() != "None"; }
  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;
  // This and CloseGamePhone change the page without testing IsOpen and without calling OnOpen or
  // OnClose. Callers who need those go through Open and Close.
  void OpenGamePhone();
  void CloseGamePhone();
  void ReturnToMainMenu();

 protected:
  void OnCreate() override;
  void OnStart() override;

 private:
  engine::Ref<WindowsController> _phoneWindowsController;
  std::string _windowsGroupClosedPhoneType = "None", _windowsGroupOpenedPhoneType = "MainMenu";
  engine::Ref<GamePhoneConfirmationController> _confirmationController;
  engine::Ref<GamePhoneSystem::LevelManager> _levelManager;
};

// An app on the phone: what a press does is up to the class.
class ButtonGamePhone : public engine::Component {
  CLASS(ButtonGamePhone, engine::Component)
 public:
  // Returns false when there is no controller. An override has to call this one as well, or no
  // press will reach OnButtonClick.
  virtual bool Init();
  virtual void OnButtonClick() = 0;

 protected:
  void OnStart() override { Init(); }
  // Uses _controller without a test, so it may be called only after Init has succeeded.
  GamePhoneSystem::LevelManager* LevelManager() const { return _controller->LevelManager(); }
  void StatwellSendEventSuccessClick() const;
  void Command(Drav::Gameplay::UI::ButtonKey key) const;
  engine::Ref<GamePhoneController> _controller;
  // Left empty, it sends nothing.
  std::string _statwellEventNameSuccessClick;
};
// An app that asks before it acts.
class ButtonConfirmationGamePhone : public ButtonGamePhone {
  CLASS(ButtonConfirmationGamePhone, ButtonGamePhone)
 public:
  void OnButtonClick() override;
  // Called for both answers. A no may also come from leaving the page, so an override cannot count
  // on the question still being in sight.
  virtual void OnConfirmationCallback(bool result) = 0;
  virtual std::string GetConfirmationMainText() const = 0;
  // May return an empty text, for which the page hides its second line.
  virtual std::string GetConfirmationAdditionalText() const = 0;
};

// Only passes the command on: putting the phone away is left to the HUD.
class ButtonGamePhoneChangeCar : public ButtonGamePhone {
  CLASS(ButtonGamePhoneChangeCar, ButtonGamePhone)
 public:
  void OnButtonClick() override;
};
// Serves two navigation buttons, told apart by _typeAction.
class ButtonGamePhoneControl : public ButtonGamePhone {
  CLASS(ButtonGamePhoneControl, ButtonGamePhone)
 public:
  enum class TypeAction { CloseGamePhone, ReturnToMainMenu };
  void OnButtonClick() override;

 private:
  TypeAction _typeAction = TypeAction::CloseGamePhone;
};
ENUM(ButtonGamePhoneControl::TypeAction, CloseGamePhone, ReturnToMainMenu)
class ButtonGamePhoneGarage : public ButtonConfirmationGamePhone {
  CLASS(ButtonGamePhoneGarage, ButtonConfirmationGamePhone)
 public:
  void OnConfirmationCallback(bool result) override;
  std::string GetConfirmationMainText() const override { return _confirmationMainText.ToString(); }
  std::string GetConfirmationAdditionalText() const override;

 private:
  Utils::UniversalString _confirmationMainText;
};
class ButtonGamePhoneLowrider : public ButtonGamePhone {  // hidden in a level without the game
  CLASS(ButtonGamePhoneLowrider, ButtonGamePhone)
 public:
  bool Init() override;
  void OnButtonClick() override;
};
// The phone closes in the callback of the advert's repair, not at the press.
class ButtonGamePhoneRepairCar : public ButtonGamePhone {
  CLASS(ButtonGamePhoneRepairCar, ButtonGamePhone)
 public:
  void OnButtonClick() override;
};
// Does not use the confirmation page: the phone is closed first, and the level's AskToLeave
// handles the rest.
class ButtonGamePhoneTeleportToStart : public ButtonGamePhone {
  CLASS(ButtonGamePhoneTeleportToStart, ButtonGamePhone)
 public:
  void OnButtonClick() override;
};

class GamePhoneMusicPlayerPanel : public engine::Component, public WindowSystem::IWindow {
  CLASS(GamePhoneMusicPlayerPanel, engine::Component)
 public:
  bool IsOpened() const override { return _isOpened; }
  void OnOpen() override;
  void OnClose() override { _isOpened = false; }
  // The updates may be called before OnStart has found the player, and then change nothing.
  void UpdateFullView();
  void UpdateCurrentTrack();
  void UpdateButtonPlayOrStop();

 protected:
  void OnStart() override;

 private:
  void Skip(int tracks);
  engine::Ref<engine::ui::Image> _iconTrack;
  engine::Ref<engine::ui::Text> _textTrackName;
  engine::Ref<engine::ui::Button> _buttonPlayOrStop, _buttonNext, _buttonPrev;
  engine::Ref<Drav::MusicPlayer> _musicPlayer;
  bool _isOpened = false;
};

}  // namespace Kelto::GamePhoneSystem
