/*
 * Shows a message dialog whose buttons come from an object pool. InformationHandler builds the
 * dialog's canvas when a message is wanted and destroys it when the panel reports that it has
 * closed. OpenWith fills in the texts and takes one pooled button per entry; Close gives them
 * back. A press closes the panel first and runs the entry's action afterwards.
 */
#include "foundation/ui/information_panel.h"

#include "engine/core/log.h"
#include "engine/text/localization.h"
#include "engine/ui/theme.h"
#include "foundation/object_pool_system.h"
#include "foundation/utility.h"

namespace Multiplayer::Common {

using Drav::ObjectPoolSystem;
using Drav::Utility;

DESCRIBE(InformationPanelButton) { FIELDS(m_Text, m_Button); }
DESCRIBE(InformationPanel) {
  FIELDS(m_TextTitle, m_TextDescription, m_ContentButtons, m_ProtoformButton);
  METHOD(Back);
}

void InformationPanelButton::OnStart() {
  m_Button->OnClick.Add(this, [this] {
    // Called through a copy, because the press closes the panel and gives this button back to the
    // pool. OnDisable then clears m_OnClick, which would destroy the function while it is running.
    if (auto onClick = m_OnClick) onClick();
  });
}
void InformationPanelButton::InitWith(const std::string& text, std::function<void()> onClick,
                                      engine::ui::Tint textColor, engine::ui::Tint colorBackground,
                                      engine::ui::FaceStyle background) {
  auto* plate = m_Button->Get<engine::ui::Plate>();
  // A pooled button comes through here many times. Its own face is read only the first time,
  // before SetFace can replace it, and serves whenever an entry names no face.
  if (!std::exchange(m_KnowsDefault, true)) m_DefaultBackground = plate->FaceId();
  m_Text->Show(text);
  m_Text->SetColor(textColor);
  m_OnClick = std::move(onClick);
  plate->SetFace(background.Id ? background : m_DefaultBackground);
  plate->SetFill(colorBackground);
}

void InformationPanel::OpenWith(const std::string& textDescription, const std::string& textTitle,
                                const std::vector<Button>& buttons) {
  m_TextDescription->Show(Utility::BrToN(textDescription));
  m_TextTitle->Show(textTitle.empty() ? engine::Translate("key_information") : Utility::BrToN(textTitle));
  for (const Button& entry : buttons) {
    auto& button =
        *ObjectPoolSystem::Instantiate(*m_ProtoformButton, m_ContentButtons.get()).Get<InformationPanelButton>();
    // Captures a Ref and a copy of the action, not the entry, since the caller's list may be gone
    // by the time of the press. The action runs even if the panel no longer exists.
    auto press = [panel = engine::Ref<InformationPanel>(this), action = entry.Action] {
      if (panel) panel->Close();
      if (action) action();
    };
    engine::ui::FaceStyle face =
        entry.Background.empty() ? engine::ui::FaceStyle() : engine::ui::theme.Face(entry.Background);
    button.InitWith(Utility::BrToN(entry.Text), press, entry.TextColor, entry.BackgroundColor, face);
    // The count before this button is added is its place: the first gets 0, the second 1. This
    // keeps the order of the list whatever order the pool hands objects out in.
    button.Object().SetSiblingIndex(int(m_ButtonInstances.size()));
    m_ButtonInstances.emplace_back(button);
  }
  Open();
}
void InformationPanel::Back() {
  // With several buttons there is a choice to make, so going back does nothing; with none there is
  // nothing to press.
  if (m_ButtonInstances.size() == 1) m_ButtonInstances[0]->Press();
}
void InformationPanel::Close() {
  if (auto* area = Get<engine::ui::RectTransform>(); area && IsOpen())
    if (auto* canvas = area->Canvas()) canvas->FadeAway(*area);  // while it still has its buttons
  for (auto& button : m_ButtonInstances) ObjectPoolSystem::Disable(button.get());
  // Has to be empty before the next OpenWith, which takes sibling positions from its size.
  m_ButtonInstances.clear();
  BasePanel::Close();
}

}  // namespace Multiplayer::Common

namespace Drav::UI {

using Multiplayer::Common::InformationPanel;

bool InformationHandler::IsShown() { return m_InformationPanel && m_InformationPanel->IsOpen(); }

void InformationHandler::ShowInformation(const std::string& textDescription, const std::vector<Button>& buttons) {
  if (!m_InformationPanel) {
    // A canvas of its own above all others, which survives a change of scenes.
    engine::SceneObject* canvas = engine::content.New("InformationPanel/InformationPanel_Canvas"_inContent);
    if (!canvas) return;
    m_InformationPanel = canvas->GetInChildren<InformationPanel>();
    canvas->Persist();
  }
  if (!m_InformationPanel || m_InformationPanel->IsOpen()) return;
  m_InformationPanel->OpenWith(textDescription, {}, buttons);
  // Closing throws away the whole canvas, so the next message builds a new one.
  m_InformationPanel->OnClose.Add(m_InformationPanel.get(), [] { Dispose(); });
}
// Text and buttons are taken by value, because the coroutine still needs them after the delay,
// when the caller's own may be gone.
engine::Task<void> InformationHandler::ShowInformation(std::string textDescription, float delay,
                                                       engine::CancelToken token, std::vector<Button> buttons) {
  co_await engine::Delay(delay, engine::Clock::Real, token);
  if (!token.Cancelled()) ShowInformation(textDescription, buttons);
}
void InformationHandler::Dispose() {
  if (!m_InformationPanel) return;
  engine::SceneObject& canvas = m_InformationPanel->Object().Root();
  // Cleared before the destruction, so IsShown is already false and a nested Dispose returns at
  // once. The root has to be fetched before this.
  m_InformationPanel = nullptr;
  engine::world.Destroy(&canvas);
}

}  // namespace Drav::UI
