#pragma once
// What client and server exchange about a player's saved values.
#include <map>
#include <optional>

#include "engine/types/type.h"
#include "records/identity_platform.h"

namespace Network::Common::Data {

// Who asks, and the proof: the token names the same id and platform.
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

  bool IsValid() const { return SaveRequest::IsValid() && SaveData; }
  std::string ToDebugString() const;
};

}  // namespace Network::Common::Data

namespace Network::Client::Data {

struct NetworkSaveUserData {  // the answer
  CLASS(NetworkSaveUserData, void)
  std::optional<std::string> InternalId, EditorId, YandexId, GoogleId;
  std::optional<std::map<std::string, std::string>> SaveData;
  std::string ToDebugString() const;
};

}  // namespace Network::Client::Data
