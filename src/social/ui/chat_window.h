#pragma once
// The chat's window: one conversation, the tabs that choose it, and the panel around both.
#include "engine/scene/states.h"
#include "engine/ui/input_field.h"
#include "engine/ui/scroll.h"
#include "foundation/controls/controls.h"
#include "foundation/ui/base_panel.h"
#include "social/ui/chat_messages.h"

namespace TesselChat::Modules::Chat::UI {

int CountUnreadOfFriends();                     // counts only private lines of friends
std::string BadgeNumber(int count, int limit);  // "9+"

class FocusTracker : public engine::Component {  // tells whether the player types into the field on its object
  CLASS(FocusTracker, engine::Component)
 public:
  bool HasFocused = false;
  engine::Event<bool> OnFocusChanged;

 protected:
  void OnUpdate() override;
};

// One conversation, and what the player writes into it.
class ChatController : public TesselChat::UI::ChatView {
  CLASS(ChatController, ChatView)
 public:
  static constexpr engine::Key ChatFocusKey = KeyOf(Drav::Control::Chat);
  static constexpr double SecondsToNotice = 2;  // until a typing player sees that the conversation has changed

  engine::ReplayEvent<bool> OnMinimized;
  engine::Event<> OnRequestClose;
  bool IsMinimized() const { return m_IsMinimized; }
  void SetMinimized(bool isMinimized);
  void RequestClose() { OnRequestClose(); }

  void FocusInput();
  void ClearFocusInput() { messageInput->Deactivate(); }
  void Interrupt();  // the conversation changed while he was writing
  void LayAside();   // keeps his unfinished line until he comes back to this conversation
  void TakeBack();   // puts that line back, with the lines that couldn't be sent
  void Send() { SendMessage(messageInput->Value()); }
  void SendMessage(const std::string& text);

  void LoadHistory();
  void ClearChat();
  void AppendMessage(const ChatEntry& chatMessage);
  void ScrollDown() { m_AtEnd = true; }

 protected:
  void OnCreate() override;
  void OnChatInitialized() override;
  void OnEnable() override { ShowChat(); }  // catches up, because it follows nothing while it is hidden
  void OnUpdate() override;
  void OnLateUpdate() override;
  void OnDestroy() override;

 private:
  void ShowChat();
  void ShowPartner();
  void RemoveMessage(const ChatRemoveMessage& removal);
  void UpdateInputHint();
  std::optional<int> SecondsToWait() const;  // until the player may write again
  bool IsInterrupted() const;

  engine::Ref<engine::ui::ScrollView> scrollRect;
  engine::Ref<MessageItemController> messageProtoform;
  engine::Ref<SystemMessageItemController> systemProtoform;
  engine::Ref<engine::ui::InputField> messageInput;
  engine::Ref<engine::ui::Text> chatTitle, chatPartner, messageInputPlaceholder;
  engine::Ref<engine::SceneObject> messageInputLayout, noDialogSelected, noMessages, scrollDownButton,
      mobileInputOverlay;
  engine::Ref<engine::SceneObject> maximizedActions, minimizedActions;
  std::vector<engine::ui::Tint> containersColors{engine::ui::White};  // of the rows, in turn
  int scrollDownButtonOffset = 60;

  engine::Ref<FocusTracker> InputFocusTracker;
  ChatRoom m_Shown;
  size_t msgIndex = 0;
  double m_InterruptedAt = -SecondsToNotice;
  bool m_IsMinimized = true;
  bool m_AtEnd = true;  // scrolls along with new lines until the player scrolls away
  float m_LastOffset = 0;
};

// A frame for a conversation that is always on the screen, small or large.
// Ready, but no scene has it yet.
class ChatWindowController : public TesselChat::UI::ChatView {
  CLASS(ChatWindowController, ChatView)
 public:
  void ToggleChat() { chatController->SetMinimized(!chatController->IsMinimized()); }

 protected:
  void OnCreate() override;
  void OnChatInitialized() override;
  void OnUpdate() override;

 private:
  engine::Ref<ChatController> chatController;
  engine::Ref<engine::SceneObject> chatHeader, maximizeButtonTip;
  engine::Ref<engine::ui::Button> maximizeButton;
  engine::Vec2 anchorPositionMobile, anchorPositionPC;
  engine::Key ChatEnterKey = KeyOf(Drav::Control::Chat);
};

class ChatNavigationItemController : public engine::Component {
  CLASS(ChatNavigationItemController, engine::Component)
 public:
  engine::ui::Button* Button() const { return Get<engine::ui::Button>(); }
  void SetBadgeCounter(int count);

 private:
  engine::Ref<engine::SceneObject> badge;
  engine::Ref<engine::ui::Text> badgeCounter;
  int badgeLimit = 9;
};

// The tabs above a conversation.
class ChatNavigationController : public TesselChat::UI::ChatView {
  CLASS(ChatNavigationController, ChatView)
 public:
  enum class Navigation { GlobalChat, LocalChat, PrivateChat, ClanChat };
  void SelectChat(Navigation navigation);
  void UpdateSelection(Navigation navigation);
  void CheckClanUI();

 protected:
  void OnChatInitialized() override;
  void OnEnable() override { CheckClanUI(); }

 private:
  std::array<ChatNavigationItemController*, 4> Items() const;  // in the order of Navigation
  ChatRoom RoomOf(Navigation navigation) const;
  void FollowChat(const ChatRoom& room);
  void ShowTab(Navigation navigation, bool shown);
  void ToEverybody();
  void UpdateBadges();

  engine::Ref<ChatNavigationItemController> globalChat, localChat, privateChat, clanChat;
  engine::Ref<ChatNavigationItemController> tabRequests;  // the tab for requests, in the list beside the conversation
  ChatRoom _privateChatRoom = ChatRoom::Private("", "");
  Navigation _selected = Navigation::GlobalChat;
};

enum class ChatSize { Minimized, Maximized };
ENUM(ChatSize, Minimized, Maximized)

class ChatPanel : public Drav::UI::BasePanel {
  CLASS(ChatPanel, BasePanel)
 public:
  static bool IsChatOpen();    // in this scene
  BasePanel& Open() override;  // always small
  void ShowPeople(int page);

 protected:
  void OnCreate() override;

 private:
  engine::Ref<ChatController> m_ChatController;
  engine::States<ChatSize> m_Size;  // its place, and what is seen beside the conversation
  std::vector<engine::Ref<engine::SceneObject>> m_PeoplePages;
};

}  // namespace TesselChat::Modules::Chat::UI
