#pragma once
// Names a conversation: a room of the chat server, a private one with another player, or none.
#include <string>

namespace TesselChat::Modules::Chat {

enum class ChatType { NONE, PRIVATE, ROOM };

class ChatRoom {
 public:
  ChatRoom() = default;
  ChatRoom(ChatType type, std::string id, std::string name, int maxPlayers)
      : Type(type), ID(std::move(id)), Name(std::move(name)), MaxPlayers(maxPlayers) {}
  static ChatRoom Room(std::string id, std::string name, int maxPlayers) {
    return {ChatType::ROOM, std::move(id), std::move(name), maxPlayers};
  }
  static ChatRoom Private(std::string extId, std::string name) {
    return {ChatType::PRIVATE, std::move(extId), std::move(name), 10};
  }
  static ChatRoom None() { return {}; }
  static ChatRoom GlobalRoom();  // the room that the chat named at the login

  ChatType Type = ChatType::NONE;
  std::string ID, Name;
  int MaxPlayers = 10;

  bool IsNone() const { return Type == ChatType::NONE; }
  std::string ToString() const;
  // Rooms are compared by type and id only; the name and capacity may change.
  friend bool operator==(const ChatRoom& a, const ChatRoom& b) { return a.Type == b.Type && a.ID == b.ID; }
  friend auto operator<=>(const ChatRoom& a, const ChatRoom& b) {
    auto byType = a.Type <=> b.Type;
    return byType != 0 ? byType : a.ID <=> b.ID;
  }
};

}  // namespace TesselChat::Modules::Chat

namespace TesselChat {
using Modules::Chat::ChatRoom;
using Modules::Chat::ChatType;
}  // namespace TesselChat
