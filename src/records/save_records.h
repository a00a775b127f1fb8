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
  bool IsValid() const;  // names somebody; says nothing of the token
};

// Before anybody says who he is, the server shows which database it has: it answers a question with its key.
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
  // The server counts a player's saves. It takes this one if no newer one than `Number` is there.
  int64_t Number = 0;
  // An id that the game made up. When an answer was lost, the game sees by it that the save there is its own. A game of
  // an earlier version sends none, and the server takes whatever it sends.
  std::string Writer;

  bool IsValid() const;
  std::string ToDebugString() const;
};

struct SetSaveAnswer {
  CLASS(SetSaveAnswer, void)
  bool IsStored = false;
  int64_t Number = 0;  // that the save has now; a server of an earlier version names none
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
