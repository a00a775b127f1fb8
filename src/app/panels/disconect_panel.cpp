/*
 * Shows the message about a lost connection on a canvas that is made on demand and destroyed when
 * the message closes. ShowPanel makes or finds the panel, hooks Dispose to its OnClose and opens
 * it with a text, a pooled button and the callbacks. The button and Back both close the panel
 * first and only then run their callback.
 */
#include "app/panels/disconect_panel.h"

#include "engine/text/localization.h"
#include "foundation/object_pool_system.h"

namespace Drav::UI {

DESCRIBE(DisconectButton) { FIELD(m_Button); }
DESCRIBE(DisconectPanel) {
  FIELDS(m_TextDescription, m_ContentButtons, m_ButtonBack);
  METHOD(Back);
}

void DisconectButton::OnStart() {
  m_Button->OnClick.Add(this, [this] {
    // Called through a copy, because closing the panel disables this button, and OnDisable clears
    // m_OnClick in the middle of the call.
    if (auto action = m_OnClick) action();  // may destroy this button
  });
}
void DisconectButton::Init(const std::string& text, std::function<void()> onClick) {
  m_Button->SetText(text);
  m_OnClick = std::move(onClick);
}

void DisconectPanel::OpenWithAsync(const std::string& textDescription, const std::string& textButton,
                                   std::function<void()> action, std::function<void()> back) {
  OnPanelCreated(*this);
  m_ButtonBack->SetActive(bool(back));
  // Without a back callback the back button is hidden, and Back runs the main action instead.
  m_Back = back ? back : action;
  m_TextDescription->Show(textDescription);
  const engine::Ref protoform = engine::content.FindTemplate("ProtoformDisconectPanelButton"_inContent);
  m_ButtonInstance = ObjectPoolSystem::Instantiate(*protoform, m_ContentButtons.get()).Get<DisconectButton>();
  m_ButtonInstance->Init(textButton, [this, action] {
    // Closing comes before the action, so that an action which shows a new message is not dropped
    // by the IsOpen check in ShowPanel.
    auto next = action;
    Close();
    if (next) next();
  });
  Open();
}

void DisconectPanel::Back() {
  auto back = m_Back;
  Close();
  if (back) back();
}

void DisconectPanel::Close() {
  // The button goes back to the pool before BasePanel::Close, since the OnClose handler added by
  // ShowPanel destroys the whole canvas.
  if (m_ButtonInstance) ObjectPoolSystem::Disable(m_ButtonInstance.get());
  m_ButtonInstance = nullptr;
  BasePanel::Close();
}

std::string DisconectingHandler::Reason(Multiplayer::DisconnectCause cause) {
  using enum Multiplayer::DisconnectCause;
  return engine::Translate(cause == ConnectionAnotherDevice ? "key_login_from_another_device"
                           : cause == Banned                ? "chat_banned"
                                                            : "key_technical_issue");
}

void DisconectingHandler::ShowPanel(const std::string& textDescription, const std::string& textButton,
                                    std::function<void()> action, std::function<void()> back) {
  if (!m_DisconectPanel) {
    const engine::Ref canvas = engine::content.New("DisconectPanel_Canvas"_inContent);
    m_DisconectPanel = canvas->GetInChildren<DisconectPanel>();
    canvas->Persist();
  }
  if (m_DisconectPanel->IsOpen()) return;
  m_DisconectPanel->OnClose.Add(m_DisconectPanel.get(), [] { Dispose(); });
  m_DisconectPanel->OpenWithAsync(textDescription, textButton, std::move(action), std::move(back));
}
void DisconectingHandler::Dispose() {
  if (m_DisconectPanel) engine::world.Destroy(&m_DisconectPanel->Object().Root());
  m_DisconectPanel = nullptr;
}

}  // namespace Drav::UI
