#include "social/chat/chat_history.h"

#include "engine/core/log.h"
#include "engine/platform/preferences.h"

namespace TesselChat::Modules::Chat {

static bool IsKept(ChatType type, const std::string& id) {
  if (type != ChatType::ROOM) return true;
  std::string clan = ChatModule::PlayersClanId();
  return id == ChatRoom::GlobalRoom().ID || (!clan.empty() && id == clan);
}

// The content's class comes first in it.
static void WriteEntry(std::string& to, const ChatEntry& entry) {
  const ChatMessage& message = *entry.Content;
  const engine::TypeInfo& type = *engine::TypeOf(typeid(message));
  to += "{\"ID\":";
  entry.ID ? engine::WriteJsonString(to, *entry.ID) : void(to += "null");
  to += ",\"From\":";
  engine::WriteJsonString(to, entry.From);
  to += ",\"To\":";
  engine::WriteJsonString(to, entry.To);
  to += ",\"Content\":{\"$type\":";
  engine::WriteJsonString(to, engine::StoredTypeName(type));
  std::string content;
  if (auto* user = dynamic_cast<const UserMessage*>(&message))
    content = engine::Save(*user, WireFormat);
  else
    content = engine::Save(static_cast<const SystemMessage&>(message), WireFormat);
  to += "," + content.substr(1) + fmt::format(",\"Type\":{},\"RequestId\":", int(entry.Type));
  engine::WriteJsonString(to, entry.RequestId);
  to += fmt::format(",\"SendTime\":{}}}", entry.SendTime);
}

static std::shared_ptr<ChatMessage> ReadStoredContent(const engine::JsonValue& content) {
  const engine::TypeInfo* type = engine::FindStoredType(content["$type"].AsString());
  if (type == &UserMessage::StaticType()) return std::make_shared<UserMessage>(ReadContent<UserMessage>(content));
  if (type == &SystemMessage::StaticType()) return std::make_shared<SystemMessage>(ReadContent<SystemMessage>(content));
  throw std::runtime_error("no such message: " + content["$type"].AsString());
}

void ChatHistoryManager::SaveChatHistory(const ChatHistoryMap& chatHistory) {
  std::string history = "{";
  engine::JsonValue rooms = engine::JsonValue::List();
  for (auto& [room, messages] : chatHistory) {
    if (!IsKept(room.Type, room.ID)) continue;
    if (history.size() > 1) history += ",";
    engine::WriteJsonString(history, room.ID);
    history += ":[";
    for (size_t i = 0; i < messages.size(); ++i) {
      if (i > 0) history += ",";
      WriteEntry(history, messages[i]);
    }
    history += "]";
    rooms.Add(
        Content({{"Type", int(room.Type)}, {"Name", room.Name}, {"ID", room.ID}, {"MaxPlayers", room.MaxPlayers}}));
  }
  engine::preferences.SetString("chat_history", history + "}");
  engine::preferences.SetString("chat_rooms", engine::WriteJson(rooms));
}

ChatHistoryMap ChatHistoryManager::LoadChatHistory() {
  if (!engine::preferences.Has("chat_history") || !engine::preferences.Has("chat_rooms")) return {};
  ChatHistoryMap history;
  try {
    engine::Problem problem;
    auto messages = engine::ParseJson(engine::preferences.GetString("chat_history"), &problem);
    auto rooms = engine::ParseJson(engine::preferences.GetString("chat_rooms"), &problem);
    if (!messages || !rooms) throw std::runtime_error(problem.What);
    for (const engine::JsonValue& conversation : messages->Items()) {
      for (const engine::JsonValue& stored : rooms->Items()) {
        if (stored["ID"].AsString() != conversation.Key) continue;
        auto type = ChatType(stored["Type"].AsInteger());
        if (!IsKept(type, conversation.Key)) break;
        std::vector<ChatEntry>& entries = history[ChatRoom(type, conversation.Key, stored["Name"].AsString(), 10)];
        entries.clear();
        for (const engine::JsonValue& entry : conversation.Items()) {
          const engine::JsonValue& id = entry["ID"];
          entries.push_back({id.IsString() ? std::optional(id.AsString()) : std::nullopt, entry["From"].AsString(),
                             entry["To"].AsString(), ReadStoredContent(entry["Content"]),
                             TypeMessage(entry["Type"].AsInteger()), entry["RequestId"].AsString(),
                             entry["SendTime"].AsInteger()});
        }
        break;
      }
    }
    return history;
  } catch (const std::exception& error) {
    engine::LogError("Failed to deserialize chat history: {}", error.what());
    return {};
  }
}

void ChatHistoryManager::SaveChatUsers(const ChatUsersMap& chatUsers) {
  engine::preferences.SetString("chat_users", engine::Save(chatUsers, WireFormat));
}
ChatUsersMap ChatHistoryManager::LoadChatUsers() {
  if (!engine::preferences.Has("chat_users")) return {};
  engine::Problem problem;
  auto stored = engine::ParseJson(engine::preferences.GetString("chat_users"), &problem);
  try {
    if (stored) return ReadContent<ChatUsersMap>(*stored);
  } catch (const std::exception& error) {
    problem.What = error.what();
  }
  engine::LogError("Failed to deserialize chat users: {}", problem.What);
  return {};
}

}  // namespace TesselChat::Modules::Chat
