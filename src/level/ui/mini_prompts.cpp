/*
 * Ties a small prompt to the collider that opened it and runs the action handed in with it on a
 * key press or a button click. The derived panels fill in their texts and then call OpenFor.
 * Leaving goes through ReleaseFrom, which drops the action at once and lets the closing animation
 * end in Close. A pause closes an open prompt but keeps its place and action, so that unpausing
 * can show it again.
 */
#include "level/ui/mini_prompts.h"

#include "engine/physics/collider.h"
#include "foundation/controls/controls.h"
#include "foundation/game_settings.h"
#include "level/ui/gameplay_ui_events.h"
#include "vehicle/fuel.h"

namespace Drav::Gameplay::UI {

DESCRIBE(MiniPrompt) { FIELDS(m_AnimatorClose, m_TooltipPC); }

void MiniPrompt::OnStart() {
  m_TooltipPC->SetActive(!Kiv::GameSettings::IsMobilePlatform());
  GameplayUiEvents::OnPauseEvent.Add(this, [this] {
    m_IsMiniPanelOpenPause = IsOpen();
    Close();
  });
  GameplayUiEvents::OnUnpauseEvent.Add(this, [this] {
    // The flag is cleared as it is read, so one pause reopens the prompt at most once.
    if (!std::exchange(m_IsMiniPanelOpenPause, false)) return;
    Open();
    Group().SetInteractable(true);
  });
}
void MiniPrompt::OnUpdate() {
  if (engine::input.Pressed(KeyOf(Control::Action))) Act();
}
void MiniPrompt::Act() {
  // Runs a copy, because the action may lead to Forget or OpenFor, which replace m_Action while it
  // is still executing. An empty action, as an unsupported station has, does nothing.
  if (auto action = m_Action) action();
}
void MiniPrompt::OpenFor(engine::Collider& place, std::function<void()> action) {
  m_Place = place;
  m_Action = std::move(action);
  if (m_IsClosing) Close();  // or the end of its animation would close the new prompt
  Open();
  Group().SetInteractable(true);
}
void MiniPrompt::ReleaseFrom(const engine::Collider& place) {
  if (m_Place != &place) return;
  m_Place = nullptr;
  // Comes before the animation, so the key finds no action while the prompt is still closing.
  Forget();
  CloseWithAnimation();
}
void MiniPrompt::CloseWithAnimation() {
  if (!IsOpen() || m_IsClosing) return;
  m_IsMiniPanelOpenPause = false;
  if (!Group().Interactable()) return Close();
  Group().SetInteractable(false);
  m_IsClosing = true;
  m_AnimatorClose->Play({}, {}, [this] { Close(); });
}
void MiniPrompt::Close() {
  // The end of the animation, a pause and OpenFor all come through here. If the flag stayed set,
  // the next CloseWithAnimation would return early.
  m_IsClosing = false;
  Group().SetInteractable(false);
  BasePanel::Close();
}

namespace Markers {

DESCRIBE(MiniMarkerPanel) { FIELDS(m_TextTitle, m_TextDescription, m_Button, m_AnimatorOpen); }
DESCRIBE(MarkerPanel) { FIELDS(PanelMini); }

void MiniMarkerPanel::OnCreate() {
  m_Button->OnClick.Add(this, [this] { Act(); });
}
void MiniMarkerPanel::OpenWith(engine::Collider& colliderMarker, const std::string& title,
                               const std::string& description, const std::string& buttonText,
                               std::function<void()> onClick) {
  m_TextTitle->Show(title);
  m_TextDescription->Show(description);
  m_Button->SetText(buttonText);
  OpenFor(colliderMarker, std::move(onClick));
}

void MiniMarkerPanel::CloseWithAnimation() {
  m_AnimatorOpen->Stop();
  MiniPrompt::CloseWithAnimation();
}

}  // namespace Markers

namespace FuelStations {

DESCRIBE(MiniFuelRefillPanel) {
  FIELDS(m_SupportedPanel, m_UnsupportedPanel, m_TextTitle, m_TextDescription, m_ProgressBar, m_ButtonRefill);
  FIELDS(m_ColorButtonRefillEnoughMoney, m_ColorButtonRefillNotEnoughMoney);
}
DESCRIBE(FuelStationPanel) { FIELDS(MiniRefillPanel); }

void MiniFuelRefillPanel::OnCreate() {
  m_ButtonRefill->OnClick.Add(this, [this] { Act(); });
}
void MiniFuelRefillPanel::OpenWith(AbstractFuel& fuel, engine::Collider& colliderStation, const std::string& title,
                                   engine::ui::Tint color, bool isEnoughMoney, std::function<void()> refillCallback) {
  // Has to come before OpenFor, since it clears the action, and before Fuel is set, since it
  // clears that, too.
  Forget();
  m_SupportedPanel->SetActive(true);
  m_UnsupportedPanel->SetActive(false);
  Fuel = fuel;
  m_TextTitle->Show(title);
  m_ProgressBar->SetColor(color);
  m_ButtonRefill->SetText(fuel.GetTextButtonRefill());
  m_ButtonRefill->Get<engine::ui::Plate>()->SetFill(isEnoughMoney ? m_ColorButtonRefillEnoughMoney
                                                                  : m_ColorButtonRefillNotEnoughMoney);
  // Fills the bar and the description now, without waiting for the tank's first change.
  UpdateProgressBar(0);
  m_FuelChanged = fuel.OnFuelChanged.Add(this, &MiniFuelRefillPanel::UpdateProgressBar);
  OpenFor(colliderStation, std::move(refillCallback));
}
void MiniFuelRefillPanel::OpenAsUnsupported(const std::string& title, engine::Collider& colliderStation) {
  Forget();
  m_SupportedPanel->SetActive(false);
  m_UnsupportedPanel->SetActive(true);
  m_TextTitle->Show(title);
  OpenFor(colliderStation, {});
}
// The parameter only fits the signal; the level is read from Fuel, which must not be null here.
void MiniFuelRefillPanel::UpdateProgressBar(float) {
  m_ProgressBar->Set(Fuel->FuelPercent());
  m_TextDescription->Show(Fuel->GetTextStationDescription());
}
void MiniFuelRefillPanel::Forget() {
  // Disconnected before Fuel becomes null, as UpdateProgressBar would use it.
  m_FuelChanged.Disconnect();
  Fuel = nullptr;
  MiniPrompt::Forget();
}

}  // namespace FuelStations

}  // namespace Drav::Gameplay::UI
