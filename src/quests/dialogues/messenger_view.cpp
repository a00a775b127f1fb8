#include "quests/dialogues/messenger_view.h"

#include "engine/ui/events.h"

namespace Kelto::DialogueSystem {

using engine::Ease;
using engine::Ref;

DESCRIBE(DialogueViewStateController) {
  DescribeStates(d);
  FIELD(m_Look);
}
DESCRIBE(DialogueMessengerResponseButton) { FIELDS(_textResponse, _view); }
DESCRIBE(DialogueMessengerView) {
  FIELDS(m_UseNameOnlyTopMessage, m_UseFastSendingIfDisable, m_MessageProtoform, m_PlayerMessageProtoform,
         m_ParentMessages, m_Scroll);
  FIELDS(m_ResponseButtonProtoform, m_ParentResponses, m_ResponseButtonHeight, m_MinHeightPanelResponses,
         m_DurationDelayShowResponses, m_DurationDelayHideResponses, m_DurationShowResponses, m_DurationHideResponses,
         m_DurationShowCanvasGroupResponses, m_DurationHideCanvasGroupResponses, m_PanelMessages, m_PanelResponses,
         m_ResponsesCanvasGroup);
}

void DialogueViewStateController::Apply(DialogueResponseViewType type) {
  ViewStateController::Apply(type);
  m_Look = type;
}

void DialogueMessengerResponseButton::OnCreate() {
  engine::Ref(Get<engine::ui::Button>())->OnClick.Add(this, [this] { OnClick(*_currentResponse); });
}
void DialogueMessengerResponseButton::Setup(DialogueResponseConfig& response) {
  _currentResponse = response;
  _textResponse->Show(response.ResponseLabel());
  _view->Apply(response.ViewType());
}

void DialogueMessengerView::Init() {
  m_DefaultMessagesHeight = m_PanelMessages->Height();
  m_ForceAnimateResponsesPanel = true;
}
void DialogueMessengerView::OnEnable() {
  m_Above = 0;
  for (const auto& phrase : std::exchange(m_DelayedPhrases, {}))
    if (phrase) OnSessionPhraseAdvanced(*phrase);
}
void DialogueMessengerView::OverrideDefaultMessagesHeight(float height) {
  m_DefaultMessagesHeight = height;
  m_ForceAnimateResponsesPanel = true;
}

void DialogueMessengerView::SetupDialogueSession(std::shared_ptr<DialogueSession> session) {
  StopAsyncDelayContinue();
  m_DelayedPhrases.clear();
  ShowResponses(nullptr, true);
  ShowMessages(session.get());
  m_SessionListener.Clear();
  m_CurrentSession = std::move(session);
  if (m_CurrentSession)
    m_SessionListener += m_CurrentSession->OnPhraseAdvanced.Add(this, &DialogueMessengerView::OnSessionPhraseAdvanced);
}

void DialogueMessengerView::ShowMessages(const DialogueSession* session) {
  StopAsyncDelayContinue();
  HideMessages();
  HideResponseButtons();
  if (!session || session->GetHistory().empty()) return;
  for (const auto& phrase : session->GetHistory())
    if (phrase) ShowMessage(*phrase, true, false, false);
  AutoSetupMessageType();
  ShowResponses(session->GetHistory().back().get(), true);
}

void DialogueMessengerView::OnSessionPhraseAdvanced(DialoguePhraseConfig& phrase) {
  bool seen = Object().Active();
  if (!m_UseFastSendingIfDisable && !seen) {
    m_DelayedPhrases.push_back(phrase);
    return;
  }
  ShowMessage(phrase, !seen, true, true);
  if (seen && !phrase.IsPlayer()) engine::ui::events.OnSound("interface/message"_inContent);
  ShowResponses(&phrase, !seen);
  OnPhraseAdvanced(phrase);
}

engine::Task<void> DialogueMessengerView::ContinueSoon(engine::CancelToken token) {
  co_await engine::Delay(0.1, engine::Clock::Unscaled, token);
  if (auto session = m_CurrentSession) session->Continue();
}

DialogueMessengerMessage& DialogueMessengerView::TakeMessage(bool ofPlayer) {
  auto& cached = ofPlayer ? m_CachedPlayerMessages : m_CachedNpcMessages;
  while (!cached.empty()) {
    Ref<DialogueMessengerMessage> message = cached.front();
    cached.pop_front();
    if (!message) continue;
    message->Object().SetActive(true);
    return *message;
  }
  const auto& protoform = ofPlayer ? m_PlayerMessageProtoform : m_MessageProtoform;
  auto& message = engine::world.Instantiate(*protoform, m_ParentMessages.get());
  message.Object().SetActive(true);
  return message;
}

void DialogueMessengerView::ShowMessage(DialoguePhraseConfig& phrase, bool instantAnimation, bool autoContinue,
                                        bool autoSetupMessageType) {
  DialogueActorConfig* actor = phrase.Actor();
  DialogueMessengerMessage& message = TakeMessage(actor && actor->IsPlayer());
  message.Object().SetSiblingIndex(m_ParentMessages->ChildCount() - 1);
  DialoguePhraseConfig* last = m_Messages.empty() || !m_Messages.back() ? nullptr : m_Messages.back()->CurrentConfig();
  bool needName = !m_UseNameOnlyTopMessage || !last || last->Actor() != actor;
  m_Messages.push_back(message);
  message.Setup(phrase, needName, instantAnimation, [this, autoContinue] {
    if (autoContinue) ContinueSoon(m_CtsDelayContinue.Restart()).Detach();
  });
  if (autoSetupMessageType) AutoSetupMessageType();
}

void DialogueMessengerView::OnUpdate() {
  const float above = m_Scroll->Range().y;
  if (std::exchange(m_Above, above) != above) m_Scroll->SetVerticalPosition(0);
}

void DialogueMessengerView::AutoSetupMessageType() {
  using enum DialogueMessengerMessageType;
  auto actor = [this](size_t i) -> const DialogueActorConfig* {
    return i < m_Messages.size() && m_Messages[i] && m_Messages[i]->CurrentConfig()
               ? m_Messages[i]->CurrentConfig()->Actor()
               : nullptr;
  };
  for (size_t i = 0; i < m_Messages.size(); ++i) {
    if (!m_Messages[i]) continue;
    bool asBefore = i > 0 && actor(i) == actor(i - 1);
    bool asNext = i + 1 < m_Messages.size() && actor(i) == actor(i + 1);
    m_Messages[i]->SetupType(asBefore && asNext ? Middle : asBefore ? Bottom : asNext ? Top : Single);
  }
}

void DialogueMessengerView::HideMessages() {
  for (const auto& message : std::exchange(m_Messages, {})) {
    if (!message) continue;
    message->KillTweens();
    message->Object().SetActive(false);
    DialoguePhraseConfig* phrase = message->CurrentConfig();
    bool ofPlayer = phrase && phrase->Actor() && phrase->Actor()->IsPlayer();
    (ofPlayer ? m_CachedPlayerMessages : m_CachedNpcMessages).push_back(message);
  }
}

DialogueMessengerResponseButton& DialogueMessengerView::TakeResponseButton() {
  while (!m_CachedResponseButtons.empty()) {
    Ref<DialogueMessengerResponseButton> button = m_CachedResponseButtons.front();
    m_CachedResponseButtons.pop_front();
    if (!button) continue;
    button->Object().SetActive(true);
    return *button;
  }
  auto& button = engine::world.Instantiate(*m_ResponseButtonProtoform, m_ParentResponses.get());
  button.Object().SetActive(true);
  return button;
}

void DialogueMessengerView::HideResponseButtons() {
  for (const auto& button : std::exchange(m_ResponseButtons, {})) {
    if (!button) continue;
    button->Object().SetActive(false);
    m_CachedResponseButtons.push_back(button);
  }
}

bool DialogueMessengerView::ShowResponses(const DialoguePhraseConfig* phrase, bool instantAnimation) {
  m_Panels.Stop();
  if (!phrase || phrase->Type() != DialoguePhraseType::ShowResponses || phrase->Responses().empty()) {
    AnimateResponsesPanel(false, 0, instantAnimation, [this] { HideResponseButtons(); });
    return false;
  }
  HideResponseButtons();  // those of the answer that led here
  for (const auto& response : phrase->Responses()) {
    if (!response) continue;
    DialogueMessengerResponseButton& button = TakeResponseButton();
    button.Object().SetSiblingIndex(m_ParentResponses->ChildCount() - 1);
    button.Setup(*response);
    button.OnClick = [this](DialogueResponseConfig& chosen) {
      if (auto session = m_CurrentSession) session->SelectResponse(chosen);
    };
    m_ResponseButtons.push_back(button);
  }
  AnimateResponsesPanel(true, int(m_ResponseButtons.size()), instantAnimation, {});
  return true;
}

void DialogueMessengerView::AnimateResponsesPanel(bool isShowed, int count, bool instant, std::function<void()> onEnd) {
  const float responses = isShowed ? std::max(m_ResponseButtonHeight * float(count), m_MinHeightPanelResponses) : 0;
  if (responses == m_WantedResponsesHeight && !m_ForceAnimateResponsesPanel) {
    if (onEnd) onEnd();
    return;
  }
  m_WantedResponsesHeight = responses;
  m_ForceAnimateResponsesPanel = false;
  if (m_DefaultMessagesHeight <= 0) Init();

  float messages = m_DefaultMessagesHeight - responses;
  m_Panels.Stop();
  auto resize = [this](engine::Vec2 heights) {
    m_MessagesHeight = heights.x;
    m_ResponsesHeight = heights.y;
    m_PanelMessages->SetSize(0, std::max(heights.x, 1.f));
    m_PanelResponses->SetSize(0, std::max(heights.y, 1.f));
  };
  if (instant) {
    resize({messages, responses});
    m_ResponsesCanvasGroup->SetAlpha(isShowed ? 1 : 0);
    m_ResponsesCanvasGroup->SetBlocksRaycasts(true);
    if (onEnd) onEnd();
    return;
  }
  m_ResponsesCanvasGroup->SetBlocksRaycasts(false);
  engine::Vec2 from{m_MessagesHeight > 0 ? m_MessagesHeight : m_DefaultMessagesHeight, m_ResponsesHeight};
  auto fade = [this](float alpha) { m_ResponsesCanvasGroup->SetAlpha(alpha); };
  auto end = [this, onEnd] {
    m_ResponsesCanvasGroup->SetBlocksRaycasts(true);
    if (onEnd) onEnd();
  };
  m_Panels = engine::Tween(this);
  if (isShowed)
    m_Panels.Wait(m_DurationDelayShowResponses)
        .Then(m_DurationShowResponses, Ease::EaseOutCubic, from, engine::Vec2{messages, responses}, resize)
        .Then(m_DurationShowCanvasGroupResponses, Ease::EaseOutQuad, m_ResponsesCanvasGroup->Alpha(), 1.f, fade);
  else
    m_Panels.Then(m_DurationHideCanvasGroupResponses, Ease::EaseOutQuad, m_ResponsesCanvasGroup->Alpha(), 0.f, fade)
        .Wait(m_DurationDelayHideResponses)
        .Then(m_DurationHideResponses, Ease::EaseInCubic, from, engine::Vec2{messages, responses}, resize);
  m_Panels.Call(end).Play();
}

}  // namespace Kelto::DialogueSystem
