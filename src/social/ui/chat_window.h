#pragma once
// The chat on the screen: a window with its conversations, the last lines beside the play, and the mark of what waits.
#include "engine/scene/states.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/helpers.h"
#include "foundation/ui/base_panel.h"
#include "social/chat/chat_module.h"
#include "social/chat/people_modules.h"

namespace TesselChat::Modules::Chat::UI {

// A line of a conversation: a player's words, or a notice of the server.
class MessageItemController : public engine::Component {
  CLASS(MessageItemController, engine::Component)
 public:
  void SetMessage(const ChatEntry& message);
  void ShowMenu();  // what can be done with its writer
  static std::string TextOf(const SystemMessage& notice);

 private:
  std::string TextOf(const UserMessage& message) const;
  engine::Ref<engine::ui::Text> m_Content;
  std::string m_UserColor = "#2456C4", m_OutUserColor = "#1B7F4A";  // of names
  ChatEntry m_Message;
  bool _isMenuEnabled = false;
};

class ChatNavigationItemController : public engine::Component {
  CLASS(ChatNavigationItemController, engine::Component)
 public:
  void SetBadgeCounter(int count);
  engine::ui::Button* Button() const { return Get<engine::ui::Button>(); }

 private:
  engine::Ref<engine::SceneObject> m_Badge;
  engine::Ref<engine::ui::Text> m_BadgeCounter;
  int m_BadgeLimit = 9;
};

// The tabs above a conversation.
class ChatNavigationController : public engine::Component {
  CLASS(ChatNavigationController, engine::Component)
 public:
  enum class Navigation { GlobalChat, LocalChat, PrivateChat, ClanChat };
  void SelectChat(Navigation navigation);

 protected:
  void OnEnable() override;
  void OnDisable() override { m_WhileEnabled.Clear(); }

 private:
  ChatRoom RoomOf(Navigation navigation) const;
  void FollowChat(const ChatRoom& room);
  void UpdateBadges();
  void CheckClanUI();

  engine::Ref<ChatNavigationItemController> m_GlobalChat, m_LocalChat, m_PrivateChat, m_ClanChat;
  ChatRoom _privateChatRoom = ChatRoom::Private("", "");
  engine::Connections m_WhileEnabled;
  bool m_Bound = false;
};

// One conversation, and what the player writes into it.
class ChatController : public engine::Component {
  CLASS(ChatController, engine::Component)
 public:
  void SendMessage(std::string text);
  void Send() { SendMessage(m_MessageInput->Value()); }
  void FocusInput();
  bool IsTyping() const { return m_MessageInput->IsTyping(); }

 protected:
  void OnEnable() override;
  void OnDisable() override { m_WhileEnabled.Clear(); }

 private:
  engine::Task<void> Deliver(ChatRoom room, std::string text);
  int SecondsToWait() const;  // until the player may write again
  void ShowChat();
  void LoadHistory();

  engine::Ref<engine::ui::List> m_Messages;
  engine::Ref<engine::ui::InputField> m_MessageInput;
  engine::Ref<engine::ui::Text> m_ChatTitle;
  engine::Ref<engine::SceneObject> m_MessageInputLayout, m_NoDialogSelected, m_ConnectionDialog;
  std::vector<ChatEntry> m_Shown;
  engine::Connections m_WhileEnabled;
};

enum class ChatSize { Minimized, Maximized };
ENUM(ChatSize, Minimized, Maximized)

class ChatPanel : public Drav::UI::BasePanel {
  CLASS(ChatPanel, BasePanel)
 public:
  Drav::UI::BasePanel& Open() override;
  void SetMinimized(bool isMinimized);
  void Maximize() { SetMinimized(false); }
  void Minimize() { SetMinimized(true); }

 private:
  engine::Ref<ChatController> m_ChatController;
  engine::States<ChatSize> m_Size;  // what differs
};

// The number on the button that opens the chat: what waits, the most personal first.
class ChatNotification : public engine::Component {
  CLASS(ChatNotification, engine::Component)
 protected:
  void OnStart() override;

 private:
  void Refresh();
  engine::Ref<engine::SceneObject> m_Badge;
  engine::Ref<engine::ui::Text> m_BadgeCounter;
  int _numberLimit = 9;
  engine::ui::Tint _colorFriendshipRequest, _colorPrivateChat, _colorClanChat, _colorGlobalChat;
  engine::Connections m_Listening;
};

// The last lines of the room, beside the play.
class ChatLogController : public engine::Component {
  CLASS(ChatLogController, engine::Component)
 public:
  void OpenChat();

 protected:
  void OnStart() override;
  void OnUpdate() override;

 private:
  void Add(const ChatRoom& room, const ChatEntry& message);
  bool IsWanted() const;  // nothing else covers its place
  engine::Ref<engine::SceneObject> m_View;
  engine::Ref<MessageItemController> m_LogItem;
  engine::Ref<engine::SceneObject> m_LogContainer;
  Drav::RowList<MessageItemController> m_Rows;
  std::vector<std::pair<double, ChatEntry>> m_Lines;  // with the time when they came
  int m_MostLines = 4;
  float m_Seconds = 12;  // that a line is seen
  engine::Connections m_Listening;
};

}  // namespace TesselChat::Modules::Chat::UI
