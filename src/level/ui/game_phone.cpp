/*
 * Runs the phone by switching window groups: it counts as open while the current group is not
 * "None". Buttons attach themselves to the phone's controller at start, and a press gives the HUD
 * a command, acts on the level or first asks on the confirmation page. That page holds one pending
 * callback and answers it with no as soon as another group is shown. The music page listens to the
 * player's events, so it also follows changes made elsewhere.
 */
#include "level/ui/game_phone.h"

#include "engine/text/localization.h"
#include "foundation/game_settings.h"
#include "level/level_manager.h"
#include "level/ui/level_ads.h"
#include "level/ui/ui_manager.h"
#include "platform/statwell.h"

namespace Kelto::GamePhoneSystem {

using Drav::EntryPoint;
using Drav::Gameplay::UI::ButtonKey;
using Drav::Gameplay::UI::UiManager;

DESCRIBE(GamePhoneConfirmationController) {
  FIELD(_phoneWindowsController).Optional();
  FIELDS(_windowsGroupType, _textMain, _textAdditional, _buttonAccept, _buttonDecline);
}
DESCRIBE(GamePhoneController) {
  FIELD(_phoneWindowsController).Optional();  // these two usually stand beside it
  FIELD(_confirmationController).Optional();
  FIELDS(_windowsGroupClosedPhoneType, _windowsGroupOpenedPhoneType);
}
DESCRIBE(ButtonGamePhone) { FIELDS(_statwellEventNameSuccessClick); }
DESCRIBE(ButtonConfirmationGamePhone) {}
DESCRIBE(ButtonGamePhoneChangeCar) {}
DESCRIBE(ButtonGamePhoneControl) { FIELDS(_typeAction); }
DESCRIBE(ButtonGamePhoneGarage) { FIELDS(_confirmationMainText); }
DESCRIBE(ButtonGamePhoneLowrider) {}
DESCRIBE(ButtonGamePhoneRepairCar) {}
DESCRIBE(ButtonGamePhoneTeleportToStart) {}
DESCRIBE(GamePhoneMusicPlayerPanel) { FIELDS(_iconTrack, _textTrackName, _buttonPlayOrStop, _buttonNext, _buttonPrev); }

void GamePhoneController::OnCreate() {
  // A reference set in the template is kept, and only an empty one is filled from the same object.
  // IsOpen uses the windows controller without a test, so one of the two has to supply it.
  if (!_phoneWindowsController) _phoneWindowsController = Get<WindowsController>();
  if (!_confirmationController) _confirmationController = Get<GamePhoneConfirmationController>();
}
void GamePhoneController::OnStart() { _levelManager = EntryPoint::Get<GamePhoneSystem::LevelManager>(); }
Drav::UI::BasePanel& GamePhoneController::Open() {
  if (IsOpen()) return *this;
  OpenGamePhone();
  OnOpen();
  return *this;
}

void GamePhoneController::OpenGamePhone() {
  // Counted here and not in Open, so that a direct call is counted too.
  Drav::StatwellSender::SendEvent("phone_open");
  _phoneWindowsController->Display(_windowsGroupOpenedPhoneType);
}

void GamePhoneController::Close() {
  if (!IsOpen()) return;
  CloseGamePhone();
  OnClose();
}

void GamePhoneController::CloseGamePhone() { _phoneWindowsController->Display(_windowsGroupClosedPhoneType); }
void GamePhoneController::ReturnToMainMenu() {
  // A closed phone has to stay closed, so "None" is left alone just like the main page. From
  // "Music" the phone goes to "MainMenu", but a refusal that arrives while it is away does not
  // pull it up.
  const std::string& page = _phoneWindowsController->CurrentWindowsGroup();
  if (page != _windowsGroupOpenedPhoneType && page != _windowsGroupClosedPhoneType)
    _phoneWindowsController->Display(_windowsGroupOpenedPhoneType);
}

void GamePhoneConfirmationController::OnStart() {
  if (!_phoneWindowsController) _phoneWindowsController = Get<WindowsController>();
  // Leaving the page by any route refuses the question. The page's own name is excepted, since
  // otherwise showing the question would refuse it at once.
  _phoneWindowsController->OnChangeWindowsGroup.Add(this, [this](const std::string& type) {
    if (type != _windowsGroupType) Answer(false);
  });
  _buttonAccept->OnClick.Add(this, [this] { Answer(true); });
  _buttonDecline->OnClick.Add(this, [this] { Answer(false); });
}
void GamePhoneConfirmationController::Answer(bool yes) {
  // The field is emptied before the call, because the callback may change the page and lead back
  // here. Declining to leave for the garage displays "MainMenu", the page change calls
  // Answer(false) again, and this second call finds nothing to run.
  if (auto callback = std::exchange(_callbackPending, nullptr)) callback(yes);
}
void GamePhoneConfirmationController::DisplayConfirmation(const std::string& mainText,
                                                          const std::string& additionalText,
                                                          std::function<void(bool)> callback) {
  // A question that still waits is refused before the new one takes its place. After the
  // assignment, this call would refuse the new one instead.
  Answer(false);
  _callbackPending = std::move(callback);
  _textMain->Show(mainText);
  _textAdditional->Show(additionalText);
  // Set for each question, so a line hidden for an empty text comes back with the next one that
  // has any.
  _textAdditional->Object().SetActive(!additionalText.empty());
  _phoneWindowsController->Display(_windowsGroupType);
}

bool ButtonGamePhone::Init() {
  // A linked controller goes before one found among the parents. With neither, no handler is
  // attached, and a press does nothing.
  if (!_controller) _controller = Object().GetInParents<GamePhoneController>();
  if (!_controller) {
    engine::LogError("Error Init Button Game Phone!!! Controller is Null!!! Name: {}", Object().Name);
    return false;
  }
  Get<engine::ui::Button>()->OnClick.Add(this, &ButtonGamePhone::OnButtonClick);
  return true;
}
void ButtonGamePhone::StatwellSendEventSuccessClick() const {
  if (!_statwellEventNameSuccessClick.empty()) Drav::StatwellSender::SendEvent(_statwellEventNameSuccessClick);
}
void ButtonGamePhone::Command(ButtonKey key) const { engine::Ref(EntryPoint::Get<UiManager>())->Click(key); }

void ButtonGamePhoneChangeCar::OnButtonClick() {
  Command(ButtonKey::ChangeCar);
  StatwellSendEventSuccessClick();
}
void ButtonGamePhoneControl::OnButtonClick() {
  if (_typeAction == TypeAction::CloseGamePhone) return _controller->Close();
  _controller->ReturnToMainMenu();
}
void ButtonConfirmationGamePhone::OnButtonClick() {
  _controller->ConfirmationController()->DisplayConfirmation(GetConfirmationMainText(), GetConfirmationAdditionalText(),
                                                             [this](bool result) { OnConfirmationCallback(result); });
  // Sent when the question has been put, so it counts presses and not acceptances.
  StatwellSendEventSuccessClick();
}

std::string ButtonGamePhoneGarage::GetConfirmationAdditionalText() const {
  return LevelManager::LostByLeaving(Drav::Leaving::Room);
}
void ButtonGamePhoneGarage::OnConfirmationCallback(bool result) {
  if (!result) return _controller->ReturnToMainMenu();
  LevelManager()->LeaveLevel(true, false);
}
bool ButtonGamePhoneLowrider::Init() {
  Object().SetActive(UiManager::Lowrider() != nullptr);
  return ButtonGamePhone::Init();
}
void ButtonGamePhoneLowrider::OnButtonClick() {
  _controller->Close();
  Command(ButtonKey::LowriderGame);
  StatwellSendEventSuccessClick();
}
void ButtonGamePhoneRepairCar::OnButtonClick() {
  using namespace Drav::Gameplay::Advertisements;
  // The callback keeps its own Ref to the phone, which may be gone when it runs. Close does
  // nothing if the player has put the phone away meanwhile.
  RepairForAdvert(*LevelManager(), RepairAdvert::Rewarded, "phone_repair", [phone = _controller] {
    if (phone) phone->Close();
  });
  StatwellSendEventSuccessClick();
}
void ButtonGamePhoneTeleportToStart::OnButtonClick() {
  StatwellSendEventSuccessClick();
  _controller->Close();
  // The respawn is only handed over as a callback: AskToLeave, not this button, decides when it
  // runs.
  LevelManager()->AskToLeave(Drav::Leaving::Place, [level = LevelManager()] { level->Respawn(); }, "level_to_start");
}

void GamePhoneMusicPlayerPanel::OnStart() {
  _musicPlayer = EntryPoint::Get<Drav::MusicPlayer>();
  _musicPlayer->OnChangeCurrentTrackEmpty.Add(this, &GamePhoneMusicPlayerPanel::UpdateCurrentTrack);
  _musicPlayer->OnChangeIsStoppedEmpty.Add(this, &GamePhoneMusicPlayerPanel::UpdateButtonPlayOrStop);
  // The label is left to the stopped event, so it is also right when something other than this
  // button stops the music.
  _buttonPlayOrStop->OnClick.Add(
      this, [this] { _musicPlayer->IsStopped() ? _musicPlayer->UnPause(true) : _musicPlayer->Pause(true); });
  _buttonNext->OnClick.Add(this, [this] { Skip(1); });
  _buttonPrev->OnClick.Add(this, [this] { Skip(-1); });
  // The events report only later changes, so what the player is doing already is shown once here.
  UpdateFullView();
}
void GamePhoneMusicPlayerPanel::Skip(int tracks) {
  // The step is relative: from track 4, 1 asks for 5 and -1 for 3. Nothing is wrapped here, so a
  // step back from track 0 passes on -1.
  _musicPlayer->SetNewTrack(_musicPlayer->CurrentTrackIndex() + tracks, true, true);
}
void GamePhoneMusicPlayerPanel::OnOpen() {
  _isOpened = true;
  UpdateFullView();
}
void GamePhoneMusicPlayerPanel::UpdateFullView() {
  UpdateCurrentTrack();
  UpdateButtonPlayOrStop();
}

void GamePhoneMusicPlayerPanel::UpdateCurrentTrack() {
  if (!_musicPlayer || !_musicPlayer->CurrentTrack()) return;  // the page is opened before it starts
  _iconTrack->Show(_musicPlayer->CurrentTrack()->Icon());
  _textTrackName->Show(_musicPlayer->CurrentTrack()->Name());
}

void GamePhoneMusicPlayerPanel::UpdateButtonPlayOrStop() {
  // The icon tells what a press will do, not the present state: a stopped player shows the sign
  // for play.
  if (_musicPlayer) _buttonPlayOrStop->SetText(_musicPlayer->IsStopped() ? "<icon=play>" : "<icon=pause>");
}

}  // namespace Kelto::GamePhoneSystem
