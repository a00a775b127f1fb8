#pragma once
// Plays a conversation as a chat: bubbles one after another, and buttons for the player's answers. Other code passes
// it a session, then starts the session.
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
  engine::Event<DialoguePhraseConfig&> OnPhraseAdvanced;  // only for phrases that are played, not for the history

  void Init();
  void SetupDialogueSession(std::shared_ptr<DialogueSession> session);  // none clears the view
  void OverrideDefaultMessagesHeight(float height);                     // the bubbles have it while no answer is wanted
  void StopAsyncDelayContinue() { _ctsDelayContinue.Cancel(); }
  void ShowMessages(const DialogueSession* session);
  void ShowMessage(DialoguePhraseConfig& phrase, bool instantAnimation, bool autoContinue, bool autoSetupMessageType);
  bool ShowResponses(const DialoguePhraseConfig* phrase, bool instantAnimation);
  void HideMessages();
  void HideResponseButtons();
  void AutoSetupMessageType();

  const std::vector<engine::Ref<DialogueMessengerMessage>>& Messages() const { return _messages; }

 protected:
  void OnCreate() override {
    if (_defaultMessagesHeight <= 0) Init();  // the phone may have set it before the view was first shown
  }
  void OnEnable() override;
  void OnUpdate() override;

 private:
  void OnSessionPhraseAdvanced(DialoguePhraseConfig& phrase);
  engine::Task<void> ContinueSoon(engine::CancelToken token);
  void AnimateResponsesPanel(bool isShowed, int count, bool instant, std::function<void()> onEnd);
  DialogueMessengerMessage& TakeMessage(bool ofPlayer);
  DialogueMessengerResponseButton& TakeResponseButton();

  bool _useNameOnlyTopMessage = false;    // true: only the first bubble of a speaker has his name
  bool _useFastSendingIfDisable = false;  // true: phrases that come while it is hidden aren't played later
  engine::Ref<DialogueMessengerMessage> _messageProtoform, _playerMessageProtoform;
  engine::Ref<engine::SceneObject> _parentMessages;
  engine::Ref<engine::ui::ScrollView> _scroll;  // around them; stays at the newest
  engine::Ref<DialogueMessengerResponseButton> _responseButtonProtoform;
  engine::Ref<engine::SceneObject> _parentResponses;
  float _responseButtonHeight = 80, _minHeightPanelResponses = 150;
  float _durationDelayShowResponses = 0.5f, _durationDelayHideResponses = 0;
  float _durationShowResponses = 0.2f, _durationHideResponses = 0.1f;
  float _durationShowCanvasGroupResponses = 0.2f, _durationHideCanvasGroupResponses = 0.1f;
  engine::Ref<engine::ui::RectTransform> _panelMessages, _panelResponses;
  engine::Ref<engine::ui::CanvasGroup> _responsesCanvasGroup;

  bool _forceAnimateResponsesPanel = true;
  float _wantedResponsesHeight = 0;  // 0: closed
  float _above = 0;                  // the height of the conversation that doesn't fit into the window
  engine::CancelSource _ctsDelayContinue;
  std::shared_ptr<DialogueSession> _currentSession;
  engine::Connections _sessionListener;
  float _defaultMessagesHeight = 0, _messagesHeight = 0, _responsesHeight = 0;
  std::vector<engine::Ref<DialogueMessengerMessage>> _messages;
  std::deque<engine::Ref<DialogueMessengerMessage>> _cachedPlayerMessages, _cachedNpcMessages;
  std::vector<engine::Ref<DialogueMessengerResponseButton>> _responseButtons;
  std::deque<engine::Ref<DialogueMessengerResponseButton>> _cachedResponseButtons;
  std::deque<engine::Ref<DialoguePhraseConfig>> _delayedPhrases;
  engine::Tween _panels;
};

}  // namespace Kelto::DialogueSystem
