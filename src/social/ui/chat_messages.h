#pragma once
// The lines of a conversation: a player's words with the menu for their writer, and notices of the server.
#include "social/ui/chat_view.h"

namespace TesselChat::Modules::Chat::UI {

inline const UserMessage* WordsOf(const ChatEntry& entry) {  // none for a notice
  return dynamic_cast<const UserMessage*>(entry.Content.get());
}
bool IsFromIgnored(const ChatEntry& entry);  // false for private lines, which are always shown

class ChatLine : public engine::Component {
  CLASS(ChatLine, engine::Component)
 protected:
  void Write(bool isAdmin, const std::string& userName, const UserMessage& message);

 private:
  std::string placeholder = "{0} <color=#{1}><size=12>{2}:</size></color> {3}";  // mark, colour, name, words
  std::string adminIndicator = "<size=14><sprite=0></size>";
  engine::ui::Tint UserColor, OutUserColor;  // of names
  engine::Ref<engine::ui::Text> content;
};

class ChatLogItemController : public ChatLine {  // on the screen while the window is closed
  CLASS(ChatLogItemController, ChatLine)
 public:
  std::string From;  // the writer's external id
  void SetMessage(bool isAdmin, const std::string& userName, const UserMessage& messageContent) {
    Write(isAdmin, userName, messageContent);
  }
};

class MessageItemController : public ChatLine {  // in the window
  CLASS(MessageItemController, ChatLine)
 public:
  void SetMessage(const ChatEntry& chatMessage, engine::ui::Tint containerColor);
  const ChatEntry& ChatMessage() const { return _message; }

  void ShowMenu();
  void AddFriend();
  void AddBlacklist();
  void RemoveBlacklist();
  void Report();
  void KickUser();
  void ExcludeClanMember();

 private:
  engine::Ref<engine::SceneObject> menuTarget, selectionOutline;
  ChatEntry _message;
  bool _isMenuEnabled = false;
};

class SystemMessageItemController : public engine::Component {
  CLASS(SystemMessageItemController, engine::Component)
 public:
  void SetMessage(const ChatEntry& chatMessage);

 private:
  engine::Ref<engine::ui::Text> content;
};

// Gives each player a bright colour, and different ones as long as there are enough.
struct UsersColors {
  static constexpr float ColorStep = 0.1f, MinColorValue = 0.7f;
  static inline std::map<std::string, engine::Color> UserColors;  // by external id

  static engine::Color GetUserColor(const std::string& extId);
  static bool IsColorTooSimilar(const engine::Color& color);
  static bool IsColorTooDark(const engine::Color& color);
};

}  // namespace TesselChat::Modules::Chat::UI
