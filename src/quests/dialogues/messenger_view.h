#pragma once
// Plays a conversation as a chat: bubbles one after another, and buttons where the player answers. Whoever shows it
// hands it a session and starts that.
#include <deque>

#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/view_states.h"
#include "quests/dialogues/messenger_message.h"

namespace Kelto::DialogueSystem {

class DialogueViewStateController : public Kelto::ViewState::ViewStateController<DialogueResponseViewType> {
  CLASS(DialogueViewStateController, engine::Component)
 public:
  void Apply(DialogueResponseViewType type) override;

 private:
  engine::States<DialogueResponseViewType> m_Look;
};

class DialogueMessengerResponseButton : public engine::Component {
  CLASS(DialogueMessengerResponseButton, engine::Component)
 public:
  std::function<void(DialogueResponseConfig&)> OnClick;
  void Setup(DialogueResponseConfig& response);

 protected:
  void OnCreate() override;

 private:
  engine::Ref<engine::ui::Text> _textResponse;
  engine::Ref<DialogueViewStateController> _view;
  engine::Ref<DialogueResponseConfig> _currentResponse;
};

class DialogueMessengerView : public engine::Component {
  CLASS(DialogueMessengerView, engine::Component)
 public:
  engine::Event<DialoguePhraseConfig&> OnPhraseAdvanced;  // shown live, not from the history

  void Init();
  void SetupDialogueSession(std::shared_ptr<DialogueSession> session);  // none clears the view
  void OverrideDefaultMessagesHeight(float height);                     // of the bubbles while no answer is wanted
  void StopAsyncDelayContinue() { m_CtsDelayContinue.Cancel(); }
  void ShowMessages(const DialogueSession* session);
  void ShowMessage(DialoguePhraseConfig& phrase, bool instantAnimation, bool autoContinue, bool autoSetupMessageType);
  bool ShowResponses(const DialoguePhraseConfig* phrase, bool instantAnimation);
  void HideMessages();
  void HideResponseButtons();
  void AutoSetupMessageType();

  const std::vector<engine::Ref<DialogueMessengerMessage>>& Messages() const { return m_Messages; }

 protected:
  void OnCreate() override { Init(); }
  void OnEnable() override;
  void OnUpdate() override;

 private:
  void OnSessionPhraseAdvanced(DialoguePhraseConfig& phrase);
  engine::Task<void> ContinueSoon(engine::CancelToken token);
  void AnimateResponsesPanel(bool isShowed, int count, bool instant, std::function<void()> onEnd);
  DialogueMessengerMessage& TakeMessage(bool ofPlayer);
  DialogueMessengerResponseButton& TakeResponseButton();

  bool m_UseNameOnlyTopMessage = false;    // not in each bubble of the same speaker
  bool m_UseFastSendingIfDisable = false;  // what comes while it isn't seen is shown at once instead of later
  engine::Ref<DialogueMessengerMessage> m_MessageProtoform, m_PlayerMessageProtoform;
  engine::Ref<engine::SceneObject> m_ParentMessages;
  engine::Ref<engine::ui::ScrollView> m_Scroll;  // around them; stays at the newest
  engine::Ref<DialogueMessengerResponseButton> m_ResponseButtonProtoform;
  engine::Ref<engine::SceneObject> m_ParentResponses;
  float m_ResponseButtonHeight = 80, m_MinHeightPanelResponses = 150;
  float m_DurationDelayShowResponses = 0.5f, m_DurationDelayHideResponses = 0;
  float m_DurationShowResponses = 0.2f, m_DurationHideResponses = 0.1f;
  float m_DurationShowCanvasGroupResponses = 0.2f, m_DurationHideCanvasGroupResponses = 0.1f;
  engine::Ref<engine::ui::RectTransform> m_PanelMessages, m_PanelResponses;
  engine::Ref<engine::ui::CanvasGroup> m_ResponsesCanvasGroup;

  bool m_ForceAnimateResponsesPanel = true;
  float m_WantedResponsesHeight = 0;  // 0: closed
  float m_Above = 0;                  // units of the talk that the window has no room for
  engine::CancelSource m_CtsDelayContinue;
  std::shared_ptr<DialogueSession> m_CurrentSession;
  engine::Connections m_SessionListener;
  float m_DefaultMessagesHeight = 0, m_MessagesHeight = 0, m_ResponsesHeight = 0;
  std::vector<engine::Ref<DialogueMessengerMessage>> m_Messages;
  std::deque<engine::Ref<DialogueMessengerMessage>> m_CachedPlayerMessages, m_CachedNpcMessages;
  std::vector<engine::Ref<DialogueMessengerResponseButton>> m_ResponseButtons;
  std::deque<engine::Ref<DialogueMessengerResponseButton>> m_CachedResponseButtons;
  std::deque<engine::Ref<DialoguePhraseConfig>> m_DelayedPhrases;
  engine::Tween m_Panels;
};

}  // namespace Kelto::DialogueSystem
