#pragma once
// The messages by which a game loads a player's saves from the server and stores them there.
#include <map>
#include <optional>

#include "engine/types/type.h"
#include "records/identity_platform.h"

namespace Network::Common::Data {

// Names the player. The token proves that the request is his.
struct SaveRequest {
  CLASS(SaveRequest, void)
  std::optional<std::string> PlatformId;
  int32_t PlatformIndex = 0;
  std::optional<std::string> Token;

  IdentityPlatform GetPlatform() const;
  bool IsValid() const;  // true if it names a player; doesn't check the token
};

// Before a game sends its login, it asks the server a question. The answer proves which database the server has.
struct StoreQuestion {
  CLASS(StoreQuestion, void)
  std::string Question;
};
struct StoreAnswer {
  CLASS(StoreAnswer, void)
  std::string Answer;  // engine::WhoAnswered tells the database's id
};

struct GetSaveRequest : SaveRequest {
  CLASS(GetSaveRequest, SaveRequest)
  std::string ToDebugString() const;
};

struct SetSaveRequest : SaveRequest {
  CLASS(SetSaveRequest, SaveRequest)
  std::optional<std::string> InternalId;  // the chat's user, for the server's record only
  std::optional<std::map<std::string, std::string>> SaveData;
  // The number of the newest save that the game knows. The server refuses this one if it has a newer one by now.
  int64_t Number = 0;
  // An id that the game made up. If an answer gets lost, the game can still tell that the server's save is its own. A
  // game of an earlier version sends none, and the server takes all its saves.
  std::string Writer;

  bool IsValid() const;
  std::string ToDebugString() const;
};

struct SetSaveAnswer {
  CLASS(SetSaveAnswer, void)
  bool IsStored = false;
  int64_t Number = 0;  // the new save's number; 0 from a server of an earlier version
};

}  // namespace Network::Common::Data

namespace Network::Client::Data {

struct NetworkSaveUserData {  // the answer
  CLASS(NetworkSaveUserData, void)
  std::optional<std::string> InternalId, EditorId, YandexId, GoogleId;
  std::optional<std::map<std::string, std::string>> SaveData;
  int64_t Number = 0;  // 0: there is no save, or a server of an earlier version has stored it
  std::string Writer;
  std::string ToDebugString() const;
};

}  // namespace Network::Client::Data
