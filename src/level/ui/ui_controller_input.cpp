#include "level/ui/ui_controller_input.h"

#include <algorithm>

#include "app/panels/settings_panel.h"
#include "app/session.h"
#include "engine/ui/events.h"
#include "foundation/game_settings.h"
#include "level/level_manager.h"
#include "level/ui/select_vehicle_panel.h"
#include "level/ui/ui_manager.h"
#include "social/ui/chat_window.h"

namespace Drav::Gameplay::UI {

DESCRIBE(UiControllerInput) {
  FIELDS(m_MapKey, m_PhoneKey, m_LeaderbordKey, m_SettingKey, m_ShowCursorKey, m_HoldKeyToShowCursor);
}

bool UiControllerInput::ChatIsOpen() { return TesselChat::Modules::Chat::UI::ChatPanel::IsChatOpen(); }

void UiControllerInput::Initialize() {
  m_UiManager = EntryPoint::Get<UiManager>();
  m_IsMobile = Kiv::GameSettings::IsMobilePlatform();
  m_IsCursorForcedVisible = true;
  ApplyCursor();
}

bool UiControllerInput::IsAnyPanelOpen() const {
  return engine::ui::events.Owner() || std::ranges::any_of(OtherPanels, [](auto& isOpen) { return isOpen(); });
}

void UiControllerInput::OnUpdate() {
  // It runs for some frames before the level's managers are brought up.
  if (!m_UiManager) return;
  if (m_IsMobile) {  // a phone's back button opens the pause
    const auto& pause = m_UiManager->MainPanel->ButtonPause;
    if (engine::input.Pressed(m_SettingKey) && pause->Running()) m_UiManager->Click(ButtonKey::Pause);
    return;
  }
  if (CanReciveKeyInput) ReadShortcuts();
  bool needed = IsAnyPanelOpen() || !Session::Instance().InGameplay();
  ReadCursorKey(needed);
  m_IsCursorForcedVisible = needed;
  ApplyCursor();
}

void UiControllerInput::ReadShortcuts() {
  if (engine::Ref(EntryPoint::Get<VehicleManagment::LevelManager>())->IsKeyboardInputUnBlockUI()) return;
  if (engine::input.Pressed(m_MapKey))
    ToggleMap();
  else if (engine::input.Pressed(m_PhoneKey))
    OpenPhone();
  else if (engine::input.Pressed(m_LeaderbordKey))
    OpenLiderbord();
  else if (engine::input.Pressed(m_SettingKey))
    OpenSetting();
}
void UiControllerInput::ReadCursorKey(bool needed) {
  if (needed)
    m_IsCursorShownByKey = false;
  else if (CanReciveKeyInput && m_HoldKeyToShowCursor)
    m_IsCursorShownByKey = engine::input.Held(m_ShowCursorKey);
  else if (CanReciveKeyInput && engine::input.Pressed(m_ShowCursorKey))
    m_IsCursorShownByKey = !m_IsCursorShownByKey;
}
void UiControllerInput::ApplyCursor() {
  bool shown = m_IsCursorForcedVisible || m_IsCursorShownByKey;
  engine::input.CursorVisible = shown;
  engine::input.CursorLocked = !shown;
}
void UiControllerInput::OnDisable() {
  m_IsCursorForcedVisible = true;
  ApplyCursor();
}

void UiControllerInput::ToggleMap() {
  UiManager& hud = *m_UiManager;
  if (hud.GamePhone->IsOpen() || hud.SettingPanel->IsOpen() || hud.SelectVehiclePanel->IsOpen() ||
      UiManager::IsLowriderPlaying() || ChatIsOpen())
    return;
  hud.Click(hud.MinimapPanel->IsOpen() ? ButtonKey::back : ButtonKey::Map);
}
void UiControllerInput::OpenPhone() { m_UiManager->Click(ButtonKey::ButtonPhone); }
void UiControllerInput::OpenLiderbord() {
  if (!m_UiManager->MinimapPanel->IsOpen()) m_UiManager->Click(ButtonKey::PlayerBoard);
}
void UiControllerInput::OpenSetting() {
  if (m_UiManager->MinimapPanel->IsOpen())
    ToggleMap();
  else if (m_UiManager->PlayerRoomBoard->IsOpen())
    m_UiManager->PlayerRoomBoard->Close();
  else
    m_UiManager->Click(ButtonKey::Settings);
}

}  // namespace Drav::Gameplay::UI
