/*
 * Puts questions to the player in dialogs and hands the answer to the awaiting caller.
 * DialogMessage finds or makes the canvas for a path, its DialogPanel takes a DialogSubPanel from
 * the object pool, and that fills itself with pooled buttons. A pressed button runs its action,
 * sets m_IsUsedButtonAction and closes the dialog, and Close completes m_Answer with that flag. So
 * a close without a button, for instance by the token, answers false.
 */
#include "app/panels/dialog_message.h"

#include "engine/text/localization.h"
#include "foundation/object_pool_system.h"

namespace Drav::DialogSystem {

using UI::DialogPanel;

ButtonAction DialogMessage::CreateAction(std::function<void()> onConfirm, std::string_view keyLocalzation,
                                         Style style) {
  return {keyLocalzation.empty() ? "" : engine::Translate(keyLocalzation), std::move(onConfirm), style};
}

DialogPanel* DialogMessage::GetPanel(const std::string& path) {
  // The map entry is filled in place. An entry whose panel is gone tests as empty and is made
  // anew, and a failed load leaves it empty, so the next call tries again.
  engine::Ref<DialogPanel>& panel = m_CachedPanels[path];
  if (panel) return panel.get();
  engine::SceneObject* canvas = engine::content.Has(path) ? engine::content.New(path) : nullptr;
  panel = canvas ? canvas->GetInChildren<DialogPanel>() : nullptr;
  if (!panel) engine::LogError("Dialog panel protoform is null. Path: {}", path);
  return panel.get();
}

engine::Task<bool> DialogMessage::ShowAsync(std::string pathPanel, std::string desc, engine::CancelToken token,
                                            Actions actions) {
  DialogPanel* panel = GetPanel(pathPanel.empty() ? DefaultPath : pathPanel);
  if (desc.empty()) {
    engine::LogError("Desc is empty, description can't be empty");
    co_return false;
  }
  if (!panel || token.Cancelled()) co_return false;
  co_return co_await panel->ShowAsync(std::move(desc), std::move(token), std::move(actions));
}

}  // namespace Drav::DialogSystem

namespace Drav::DialogSystem::UI {

DESCRIBE(DialogButton) { FIELD(m_Button); }
DESCRIBE(DialogSubPanel) {
  FIELDS(m_TextDesc, m_ContentButtons, m_ButtonProtoform, m_ButtonNeutralStyle, m_ButtonPositiveStyle,
         m_ButtonNegativeStyle);
  METHOD(Decline);
}
DESCRIBE(DialogPanel) { FIELDS(m_Container, m_ImageShadowBackground, m_DialogSubPanelProtoform); }

void DialogButton::OnCreate() {
  m_Button->OnClick.Add(this, [this] {
    // The action is taken out before it runs: it closes the dialog, which releases m_Action, and a
    // function must not be destroyed while it is running.
    ButtonAction action = std::exchange(m_Action, {});
    action.Invoke();
  });
}
void DialogButton::Setup(ButtonAction action, const std::string& face, int siblingIndex) {
  m_Button->SetText(action.Text);
  m_Button->SetFace(face);
  m_Action = std::move(action);
  Object().SetSiblingIndex(siblingIndex);
}

const std::string& DialogSubPanel::FaceOf(Style style) const {
  switch (style) {
    case Style::Neutral: return m_ButtonNeutralStyle;
    case Style::Positive: return m_ButtonPositiveStyle;
    case Style::Negative: return m_ButtonNegativeStyle;
  }
  engine::LogError("Unknown button style {}", int(style));
  return m_ButtonNeutralStyle;
}

void DialogSubPanel::BuildButtons(std::vector<ButtonAction> actions) {
  ReleaseButtons();
  // Held as a Ref because the chosen action may destroy the dialog, for instance by leaving the
  // scene; then there is nothing left to close.
  engine::Ref<DialogSubPanel> self = this;
  for (size_t i = 0; i < actions.size(); ++i) {
    ButtonAction& action = actions[i];
    action.Action = [self, chosen = std::move(action.Action)] {
      if (chosen) chosen();
      if (!self) return;
      self->m_IsUsedButtonAction = true;
      self->Close();
    };
    DialogButton& button = ObjectPoolSystem::Instantiate(*m_ButtonProtoform, m_ContentButtons.get());
    const std::string& face = FaceOf(action.Style);
    button.Setup(std::move(action), face, int(i));
    m_Buttons.push_back(button);
  }
  m_ContentButtons->SetActive(!actions.empty());
}
void DialogSubPanel::ReleaseButtons() {
  for (engine::Ref<DialogButton>& button : std::exchange(m_Buttons, {})) {
    if (!button) continue;
    ObjectPoolSystem::Disable(button.get());
    button->Release();
  }
}

engine::Task<bool> DialogSubPanel::ShowAsync(std::string desc, engine::CancelToken token,
                                             std::vector<ButtonAction> actions) {
  m_IsUsedButtonAction = false;
  m_TextDesc->Show(desc);
  if (!token.Cancelled()) BuildButtons(std::move(actions));
  if (token.Cancelled()) {
    Close();
    co_return false;
  }
  Open();
  engine::Task<bool> answer = (m_Answer = {}).Get();
  // The callback keeps the answer of its own question. If the token is cancelled late, when the
  // pooled dialog already shows another question, answer.Done() stops it from closing that one.
  token.OnCancel([self = engine::Ref(this), answer] {
    if (self && !answer.Done()) self->Close();
  });
  bool pressed = co_await answer;
  co_return pressed && !token.Cancelled();
}

void DialogSubPanel::Close() {
  BasePanel::Close();
  ReleaseButtons();
  m_Answer.Set(m_IsUsedButtonAction);
}

// With Cancel and Yes this presses Cancel. With Cancel, No and Yes two buttons qualify, and with
// Ok alone none does, so nothing is pressed.
void DialogSubPanel::Decline() {
  auto declines = [](auto& button) { return button && button->Style() != Style::Positive; };
  if (std::ranges::count_if(m_Buttons, declines) == 1) (*std::ranges::find_if(m_Buttons, declines))->Press();
}

engine::Task<bool> DialogPanel::ShowAsync(std::string desc, engine::CancelToken token,
                                          std::vector<ButtonAction> actions) {
  if (token.Cancelled()) co_return false;
  DialogSubPanel& dialog = ObjectPoolSystem::Instantiate(*m_DialogSubPanelProtoform, m_Container.get());
  dialog.Object().SetActive(false);  // until its ShowAsync opens it
  ++m_ActiveDialogsCount;
  m_ImageShadowBackground->SetActive(true);
  bool answer = false;
  try {
    answer = co_await dialog.ShowAsync(std::move(desc), std::move(token), std::move(actions));
  } catch (const std::exception& error) {
    engine::LogError("{}", error.what());
  }
  // Reached after an exception too, so the count stays in step. With two dialogs open the first to
  // end leaves 1 and the shadow stays; the second leaves 0 and hides it.
  m_ActiveDialogsCount = std::max(m_ActiveDialogsCount - 1, 0);
  if (m_ActiveDialogsCount == 0) m_ImageShadowBackground->SetActive(false);
  co_return answer;
}

}  // namespace Drav::DialogSystem::UI
