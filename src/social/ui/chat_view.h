#pragma once
// The base of the chat's windows: they wait for its modules, and tell the player when something fails.
#include "engine/ui/widgets.h"
#include "foundation/ui/popup_controller.h"
#include "social/chat/chat_module.h"
#include "social/chat/people_modules.h"

namespace TesselChat::UI {

// The text that tells the player about an error.
std::string FailureText(const std::exception& error);
std::string TextOfRefusedName(const ChatException& refusal);
void ShowToast(const std::string& text);  // plain text

// Waits for a request to the chat server, and tells the player when it is refused.
engine::Task<void> TellFailure(engine::Task<void> request);
// Does the same, and shows `done` after a success. This is for requests whose effect the player can't see.
engine::Task<void> TellOutcome(engine::Task<void> request, std::string done);
std::string TextAbout(const char* term, const std::string& playerName);
void AskAbout(const char* term, const std::string& playerName, std::function<void()> action);  // asks the player first

// Both are false while there is no chat.
bool IsFriend(const std::string& extId);
bool IsIgnored(const std::string& extId);

// The player's name as everybody sees it: with the clan's tag and the marks of premium players. Rich text.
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
  void AddIgnoring(const std::string& extId, Action ignore, Action listenAgain);  // adds the one that fits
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
  template <class T> T* NeedModule() {   // if the module is missing, the view switches itself off
    T* module = ChatClient::TryGetModule<T>();
    if (!module) Object().SetActive(false);
    return module;
  }
  engine::Connections m_Listening;  // to the modules
};

// Shows the chat's short messages. A new one replaces the one on the screen.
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

class ConnectionController : public ChatView {  // tells the player that the chat is away
  CLASS(ConnectionController, ChatView)
 protected:
  void OnChatInitialized() override;

 private:
  engine::Ref<engine::SceneObject> connectionDialog;
};

}  // namespace TesselChat::UI
