#pragma once
// Saves conversations and the members of rooms on the device. It leaves out the conversations of game rooms, and of
// clans that the player has left.
#include "social/chat/chat_module.h"

namespace TesselChat::Modules::Chat {

class ChatHistoryManager {
 public:
  static void SaveChatHistory(const ChatHistoryMap& chatHistory);
  static ChatHistoryMap LoadChatHistory();
  static void SaveChatUsers(const ChatUsersMap& chatUsers);
  static ChatUsersMap LoadChatUsers();
};

}  // namespace TesselChat::Modules::Chat
