#pragma once
// The parts of the chat that stay on the screen while its window is closed: the badge on its button and the last lines.
#include "social/ui/chat_window.h"

namespace TesselChat::Modules::Chat::UI {

// The badge on the button that opens the chat. It counts friend requests first, then unread private lines, then the
// gang's, then the global room's.
class ChatNotification : public TesselChat::UI::ChatView {
  CLASS(ChatNotification, ChatView)
 protected:
  void OnCreate() override;
  void OnChatInitialized() override;

 private:
  void Refresh();
  engine::Ref<engine::ui::Plate> _badge;
  engine::Ref<engine::ui::Text> _badgeCounter;
  int _numberLimit = 9;
  engine::ui::Tint _colorGlobalChat{engine::Color{0, 0, 1, 1}}, _colorPrivateChat{engine::Color{0, 1, 0, 1}};
  engine::ui::Tint _colorClanChat = _colorPrivateChat, _colorFriendshipRequest = _colorPrivateChat;
};

// Shows the last lines of one conversation, as many as fit.
class ChatLogController : public TesselChat::UI::ChatView {
  CLASS(ChatLogController, ChatView)
 public:
  void OpenChat();

 protected:
  void OnChatInitialized() override;
  void OnUpdate() override;

 private:
  void OnMessage(const ChatRoom& room, const ChatEntry& message);
  void Trim();
  bool IsWanted() const;  // whether its place on the screen is free

  engine::Ref<engine::SceneObject> _view;
  engine::Ref<ChatLogItemController> logItem;
  engine::Ref<engine::ui::RectTransform> logContainer;  // its parent is as high as the lines may get
  engine::Key ChatEnterKey = KeyOf(Drav::Control::Chat);
  ChatRoom _chatToLog;
};

}  // namespace TesselChat::Modules::Chat::UI
