#include "level/ui/select_vehicle_panel.h"

#include <stdexcept>

#include "app/data_transfer.h"
#include "engine/text/localization.h"
#include "level/music/radio.h"
#include "level/ui/gameplay_ui_events.h"
#include "level/ui/ui_manager.h"

namespace Drav::Gameplay::UI {

DESCRIBE(SelectVehiclePanel) {
  FIELDS(ButtonClose, ButtonNext, ButtonPrevious, ButtonSelect, m_CarCounterText, _formatCarCounter, _hideEdgeButtons);
  METHOD(Back);
}
DESCRIBE(RadioPanel) {
  FIELDS(m_ButtonToggle, m_ButtonMute, m_ButtonNext, m_ButtonPrevious, m_Content, m_CloseContentAnimator);
}
DESCRIBE(HowToPlayPanel) {
  FIELDS(m_ContentSingleplayer, m_ContentMultiplayer, m_AnimatorClose);
  METHOD(CloseWithAnimation);
}

// ---- Cars ----

void SelectVehiclePanel::OnCreate() {
  ButtonNext->OnClick.Add(this, [this] { OnNext(); });
  ButtonPrevious->OnClick.Add(this, [this] { OnPrevious(); });
  ButtonSelect->OnClick.Add(this, [this] { OnSelect(); });
}
void SelectVehiclePanel::SetupVehicleManager(VehicleManagment::LevelVehicleManager& levelVehicleManager) {
  m_LevelVehicleManager = &levelVehicleManager;
  auto update = [this](int) { UpdateCarCounter(), UpdateButtons(); };
  levelVehicleManager.OnChangeVehicleIndex.Add(this, update);
  update(0);
}

void SelectVehiclePanel::UpdateCarCounter() {
  if (!m_LevelVehicleManager) return;
  const engine::FormatValue position[] = {m_LevelVehicleManager->CurrentVehicleIndex() + 1,
                                          m_LevelVehicleManager->QuantityVehicle()};
  m_CarCounterText->Show(_formatCarCounter.FormatWithArgs(position));
}

void SelectVehiclePanel::UpdateButtons() {
  if (!_hideEdgeButtons || !m_LevelVehicleManager) return;
  int index = m_LevelVehicleManager->CurrentVehicleIndex();
  ButtonPrevious->Object().SetActive(index > 0);
  ButtonNext->Object().SetActive(index + 1 < m_LevelVehicleManager->QuantityVehicle());
}
BasePanel& SelectVehiclePanel::Open() {
  if (IsOpen()) return *this;
  if (auto* hud = EntryPoint::Get<UiManager>()) hud->CloseInputUi();
  BasePanel::Open();
  OnPanelOpened();
  return *this;
}
void SelectVehiclePanel::Close() {
  if (!IsOpen()) return;
  if (auto* hud = EntryPoint::Get<UiManager>()) hud->OpenInputUi();
  BasePanel::Close();
  OnPanelClosed();
}

// ---- Radio ----

void RadioPanel::OnStart() {
  m_Content->SetActive(false);
  m_Radio = EntryPoint::Get<RadioSystem::Radio>();
  Object().SetActive(bool(m_Radio));
  m_ButtonToggle->OnClick.Add(this, &RadioPanel::Toggle);
  m_ButtonMute->OnClick.Add(this, [this] {
    m_Radio->IsMute() ? m_Radio->Unmute() : m_Radio->Mute();
    UpdateView();
  });
  m_ButtonNext->OnClick.Add(this, [this] { m_Radio->Next(); });
  m_ButtonPrevious->OnClick.Add(this, [this] { m_Radio->Previous(); });
  GameplayUiEvents::OnUnpauseEvent.Add(this, [this] { m_Content->SetActive(false); });
}
void RadioPanel::Toggle() {
  if (!m_Content->ActiveSelf()) {
    m_Content->SetActive(true);
    UpdateView();
  } else {
    m_CloseContentAnimator->Play({}, {}, [this] { m_Content->SetActive(false); });
  }
}
void RadioPanel::UpdateView() { m_ButtonMute->SetText(m_Radio->IsMute() ? "<icon=silent>" : "<icon=sound>"); }

// ---- How to play ----

void HowToPlayPanel::SetContentWithMode(SceneMode mode) {
  m_ContentSingleplayer->SetActive(mode == SceneMode::Single);
  m_ContentMultiplayer->SetActive(mode == SceneMode::Multiplayer);
  if (mode != SceneMode::Single && mode != SceneMode::Multiplayer)
    throw std::out_of_range("mode: nobody plays in the garage");
}
BasePanel& HowToPlayPanel::Open() {
  SetContentWithMode(DataTransfer::CurrentMode() == SceneMode::Multiplayer ? SceneMode::Multiplayer
                                                                           : SceneMode::Single);
  return BasePanel::Open();
}

void HowToPlayPanel::CloseWithAnimation() {
  m_AnimatorClose->Play({}, {}, [this] { Close(); });
}

}  // namespace Drav::Gameplay::UI
