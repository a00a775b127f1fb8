#include "level/ui/ui_controller_input.h"

#include <algorithm>

#include "app/panels/disconect_panel.h"
#include "app/panels/settings_panel.h"
#include "app/session.h"
#include "foundation/game_settings.h"
#include "level/level_manager.h"
#include "level/ui/fitting_panels.h"
#include "level/ui/level_ads.h"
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
  if (m_IsMobile) engine::input.CursorVisible = true, engine::input.CursorLocked = false;
}

static bool Opened(const BasePanel* panel) { return panel && panel->IsOpen(); }

bool UiControllerInput::IsAnyPanelOpen() const {
  const UiManager& hud = *m_UiManager;
  return ChatIsOpen() || Opened(hud.SelectVehiclePanel.get()) || Opened(hud.SettingPanel.get()) ||
         Opened(hud.GamePhone.get()) || UiManager::IsLowriderPlaying() || Opened(hud.MinimapPanel.get()) ||
         Opened(hud.PlayerRoomBoard.get()) || Opened(hud.PausePanel.get()) || Opened(hud.HowToPlayPanel.get()) ||
         Opened(FittingFuel::Instance()) || Opened(FittingRepair::Instance()) ||
         Opened(engine::world.FindFirst<Drav::UI::DisconectPanel>()) ||
         Opened(engine::world.FindFirst<Ad::FullScreenAdPanel>()) ||
         std::ranges::any_of(OtherPanels, [](auto& isOpen) { return isOpen(); });
}

void UiControllerInput::OnUpdate() {
  if (m_IsMobile || !m_UiManager) return;
  if (CanReciveKeyInput) ReadShortcuts();
  bool needed = IsAnyPanelOpen() || !Session::Instance().InGameplay();
  ReadCursorKey(needed);
  m_IsCursorForcedVisible = needed;
  ApplyCursor();
  m_WasNeeded = needed;
}

void UiControllerInput::ReadShortcuts() {
  auto* level = EntryPoint::Get<VehicleManagment::LevelManager>();
  if (ChatIsOpen() || (level && level->IsKeyboardInputUnBlockUI)) return;
  if (engine::input.Pressed(m_MapKey))
    ToggleMap();
  else if (engine::input.Pressed(m_PhoneKey))
    OpenPhone();
  else if (engine::input.Pressed(m_LeaderbordKey))
    OpenLiderbord();
  else if (engine::input.Pressed(m_SettingKey) && !(m_WasNeeded && m_SettingKey == engine::Key::Escape))
    OpenSetting();  // an open panel has taken the key already, as its way back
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
void UiControllerInput::OnDestroy() {
  m_IsCursorForcedVisible = true;
  engine::input.CursorVisible = true;
  engine::input.CursorLocked = false;
}

// ---- Commands ----

void UiControllerInput::ToggleMap() {
  UiManager& hud = *m_UiManager;
  if (!hud.MinimapPanel || Opened(hud.GamePhone.get()) || Opened(hud.SettingPanel.get()) ||
      Opened(hud.SelectVehiclePanel.get()) || UiManager::IsLowriderPlaying() || ChatIsOpen())
    return;
  hud.Click(hud.MinimapPanel->IsOpen() ? ButtonKey::back : ButtonKey::Map);
}
void UiControllerInput::OpenPhone() { m_UiManager->Click(ButtonKey::ButtonPhone); }
void UiControllerInput::OpenLiderbord() {
  if (!Opened(m_UiManager->MinimapPanel.get())) m_UiManager->Click(ButtonKey::PlayerBoard);
}
void UiControllerInput::OpenSetting() {
  if (Opened(m_UiManager->MinimapPanel.get()))
    ToggleMap();
  else if (Opened(m_UiManager->PlayerRoomBoard.get()))
    m_UiManager->PlayerRoomBoard->Close();
  else
    m_UiManager->Click(ButtonKey::Settings);
}

}  // namespace Drav::Gameplay::UI
