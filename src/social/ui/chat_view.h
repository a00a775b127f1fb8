#pragma once
// What the chat's windows share: they wait for its modules, and tell the player when something fails.
#include "engine/ui/widgets.h"
#include "foundation/ui/popup_controller.h"
#include "social/chat/chat_module.h"
#include "social/chat/people_modules.h"

namespace TesselChat::UI {

// What went wrong, in the player's words.
std::string FailureText(const std::exception& error);
std::string TextOfRefusedName(const ChatException& refusal);
void ShowToast(const std::string& text);  // plain text

// Waits for a request to the chat server, and tells the player when it is refused.
engine::Task<void> TellFailure(engine::Task<void> request);
// The same, and tells him `done` when it went through: for what changes nothing that he sees.
engine::Task<void> TellOutcome(engine::Task<void> request, std::string done);
std::string TextAbout(const char* term, const std::string& playerName);
void AskAbout(const char* term, const std::string& playerName, std::function<void()> action);  // before it is done

// Without the chat nobody is either.
bool IsFriend(const std::string& extId);
bool IsIgnored(const std::string& extId);

// As everybody sees it: with the clan's tag and the marks of premium players. Rich text.
std::string DecoratedName(const std::string& extId, const std::string& name,
                          const std::map<std::string, std::string>& attributes);

// The actions beside a player's name. They run only while the component that offered them is there.
class PlayerMenu {
 public:
  using Action = std::function<void()>;
  explicit PlayerMenu(engine::Component& owner) : m_Owner(owner) {}
  void AddText(std::string title, Action action, bool isActive = true);
  void Add(const char* term, Action action);
  void AddNegative(const char* term, Action action);
  void AddIgnoring(const std::string& extId, Action ignore, Action listenAgain);  // the one that changes something
  Drav::UI::PopupController* Show(const engine::SceneObject& target, Action onClose = {}) const;

 private:
  engine::Component& m_Owner;
  std::vector<Drav::UI::PopupController::PopupButton> m_Actions;
};

class ChatView : public engine::Component {
  CLASS(ChatView, engine::Component)
 protected:
  void OnCreate() override;
  virtual void OnChatInitialized() = 0;  // again after each start of the chat, which may bring other modules
  template <class T> T* NeedModule() {   // without it the view switches itself off
    T* module = ChatClient::TryGetModule<T>();
    if (!module) Object().SetActive(false);
    return module;
  }
  engine::Connections m_Listening;  // to the modules
};

// The chat's short messages. A new one takes the place of the one that is seen.
class ToastController : public ChatView {
  CLASS(ToastController, ChatView)
 public:
  void Show(const std::string& message);

 protected:
  void OnCreate() override;
  void OnChatInitialized() override;

 private:
  engine::Task<void> Fade(float from, float to, engine::CancelToken showing);
  engine::Task<void> ShowForAWhile(engine::CancelToken showing);

  engine::CancelSource m_Showing;
  engine::Ref<engine::ui::CanvasGroup> container;
  engine::Ref<engine::ui::Text> title;
  float fadeDuration = 0.5f;
  int toastDuration = 3;  // seconds
};

class ConnectionController : public ChatView {  // says so while the chat is away
  CLASS(ConnectionController, ChatView)
 protected:
  void OnChatInitialized() override;

 private:
  engine::Ref<engine::SceneObject> connectionDialog;
};

}  // namespace TesselChat::UI
