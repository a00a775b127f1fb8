/*
 * Builds the phone's pages on demand and turns presses on them into commands. Showing a page makes
 * its panel and binds its buttons to keys; a press then arrives in ClickButton, which sends a
 * command to the UiManager, works the radio, or opens and closes pages. Initialize has to come
 * first, because ClickButton uses m_UiManager and m_Radio without a check. The home page has to be
 * shown before the garage and music pages, whose parent is the frame made with it.
 */
#include "level/ui/phone_menu.h"

#include "app/data_transfer.h"
#include "data/player_data.h"
#include "engine/scene/content.h"
#include "level/map/minimap_panels.h"
#include "level/music/radio.h"
#include "level/ui/ui_controller_input.h"
#include "level/ui/ui_manager.h"

namespace Drav::Gameplay::UI {

DESCRIBE(PhonePage) {}
DESCRIBE(ButtonPanel) {}
DESCRIBE(PhonePanel) { FIELDS(ButtonTachPhone, RectTransform); }
DESCRIBE(PhoneHomePanel) {
  FIELDS(ButtonLowrider, ButtonJob, ButtonMusic, ButtonTeleportToStart, ButtonRepeirCar, ButtonChangeCar, ButtonGarage);
  FIELDS(m_TextPlayerName);
}
DESCRIBE(PhoneGaragePanel) { FIELDS(ButtonYes, ButtonNo, ButtonTach); }
DESCRIBE(PhoneMusicPanel) { FIELDS(ButtonPreviousMusic, ButtonPausePlayMusic, ButtonNextMusic, ButtonTach); }

}  // namespace Drav::Gameplay::UI

namespace Drav::Gameplay::Phone {

// A scene may go without the map, so the code checks m_MinimapPanel before using it.
DESCRIBE(PhoneController) { FIELD(m_MinimapPanel).Optional(); }

void PhoneController::Initialize() {
  CurrentMode = DataTransfer::CurrentMode();
  m_UiManager = EntryPoint::Get<UI::UiManager>();
  m_Radio = EntryPoint::Get<RadioSystem::Radio>();
  // Only the map's set-up may follow this return, since without a map the rest is skipped.
  if (!m_MinimapPanel) return;
  m_MinimapPanel->Close();
  Bind(m_MinimapPanel->ButtonExit, ButtonKey::ExitMap);
}

void PhoneController::Bind(const engine::Ref<engine::ui::Button>& button, ButtonKey key) {
  // The key is captured by value, as the handler runs after Bind has returned.
  button->OnClick.Add(this, [this, key] { ClickButton(key); });
}

engine::Task<void> PhoneController::ShowPhoneHomeAsync() {
  // Tests and sets the flag in one go, so a second call while the phone is open ends here and no
  // second frame is made. Close clears it.
  if (std::exchange(IsOpen, true)) co_return;
  m_PhonePanel = engine::content.New<UI::PhonePanel>("phone_menu/frame"_inContent, &Object());
  m_HomePanelInstance =
      engine::content.New<UI::PhoneHomePanel>("phone_menu/home"_inContent, m_PhonePanel->RectTransform.get());
  m_PhonePanel->HomePanel = m_HomePanelInstance;
  m_HomePanelInstance->SetPlayerName(PlayerData::GetNickName());
  const UI::PhoneHomePanel& home = *m_HomePanelInstance;
  Bind(home.ButtonLowrider, ButtonKey::Lowrider);
  Bind(home.ButtonJob, ButtonKey::Job);
  Bind(home.ButtonMusic, ButtonKey::Music);
  Bind(home.ButtonRepeirCar, ButtonKey::RepairCar);
  Bind(home.ButtonTeleportToStart, ButtonKey::TeleportToStart);
  Bind(home.ButtonGarage, ButtonKey::Garage);
  Bind(home.ButtonChangeCar, ButtonKey::ChangeCar);
  Bind(m_PhonePanel->ButtonTachPhone, ButtonKey::ButtonTachPhone);
}
engine::Task<void> PhoneController::ShowGaragePanelAsync() {
  m_PhoneGaragePanel =
      engine::content.New<UI::PhoneGaragePanel>("phone_menu/garage"_inContent, m_PhonePanel->RectTransform.get());
  m_PhonePanel->GaragePanel = m_PhoneGaragePanel;
  Bind(m_PhoneGaragePanel->ButtonYes, ButtonKey::Yes);
  Bind(m_PhoneGaragePanel->ButtonNo, ButtonKey::No);
  Bind(m_PhoneGaragePanel->ButtonTach, ButtonKey::ButtonTachGarage);
  co_return;
}
engine::Task<void> PhoneController::ShowMusicPanelAsync() {
  m_PhoneMusicPanel =
      engine::content.New<UI::PhoneMusicPanel>("phone_menu/music"_inContent, m_PhonePanel->RectTransform.get());
  m_PhonePanel->MusicPanel = m_PhoneMusicPanel;
  Bind(m_PhoneMusicPanel->ButtonPreviousMusic, ButtonKey::PreviousMusic);
  Bind(m_PhoneMusicPanel->ButtonPausePlayMusic, ButtonKey::PausePlayMusic);
  Bind(m_PhoneMusicPanel->ButtonNextMusic, ButtonKey::NextMusic);
  Bind(m_PhoneMusicPanel->ButtonTach, ButtonKey::ButtonTachMusic);
  co_return;
}

// The check covers a call before a phone was ever shown. Clearing IsOpen lets ShowPhoneHomeAsync
// make a new one.
void PhoneController::Close() {
  if (m_PhonePanel) m_PhonePanel->DestroyPanel();  // and the pages in it
  IsOpen = false;
}
// Just this page goes: the frame and the home page stay, and IsOpen remains as it was.
void PhoneController::CloseMusicPanel() {
  if (m_PhoneMusicPanel) m_PhoneMusicPanel->DestroyPanel();
}

void PhoneController::ClickButton(ButtonKey key) {
  using Hud = UI::ButtonKey;
  // The phone's keys and the interface's keys are two enums of the same name. Hud stands for the
  // interface's, and as both are enum classes, a phone key can't be passed here by mistake.
  auto command = [this](Hud hudKey) { m_UiManager->Click(hudKey); };
  switch (key) {
    case ButtonKey::Lowrider:
      command(Hud::Unpause);
      if (auto* game = UI::UiManager::Lowrider()) game->StartGame();
      break;
    case ButtonKey::Music: ShowMusicPanelAsync().Detach(); break;
    case ButtonKey::Info:
      command(Hud::HowToPlayInPause);
      Close();
      break;
    case ButtonKey::RepairCar:
      command(Hud::Unpause);
      command(Hud::Repair);
      break;
    case ButtonKey::TeleportToStart:
      Close();
      command(Hud::TeleportToStart);
      break;
    case ButtonKey::Map:
      if (m_MinimapPanel) m_MinimapPanel->Open();
      Close();
      break;
    case ButtonKey::Setting:
      command(Hud::Settings);
      Close();
      break;
    case ButtonKey::Garage: ShowGaragePanelAsync().Detach(); break;
    case ButtonKey::Yes:
      Close();
      command(Hud::Garage);
      break;
    case ButtonKey::No:
    // Both ways of refusing take away just the question; the phone stays open behind it.
    case ButtonKey::ButtonTachGarage:
      if (m_PhoneGaragePanel) m_PhoneGaragePanel->DestroyPanel();
      break;
    case ButtonKey::PreviousMusic: m_Radio->Previous(); break;
    case ButtonKey::PausePlayMusic:
      // Asks the radio itself instead of keeping a flag, as RadioPanel can mute it too.
      if (m_Radio->IsMute())
        m_Radio->Unmute();
      else
        m_Radio->Mute();
      break;
    case ButtonKey::NextMusic: m_Radio->Next(); break;
    case ButtonKey::ButtonTachMusic: CloseMusicPanel(); break;
    case ButtonKey::ButtonTachPhone:
      command(Hud::Unpause);
      Close();
      // Of the cases here, this one alone stops forcing the cursor to be visible.
      m_UiManager->UiControllerInput->m_IsCursorForcedVisible = false;
      break;
    case ButtonKey::ExitMap: command(Hud::Unpause); break;
    case ButtonKey::ChangeCar: command(Hud::ChangeCar); break;
    case ButtonKey::Job:
    case ButtonKey::Chat: break;
  }
}

}  // namespace Drav::Gameplay::Phone
