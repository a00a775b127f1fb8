#include "records/save_records.h"

#include <fmt/format.h>

#include "engine/text/unicode.h"

namespace Network::Common::Data {

DESCRIBE(SaveRequest) {
  FIELD(PlatformId).As("platformId");
  FIELD(PlatformIndex).As("platformIndex");
  FIELD(Token).As("token");
}
DESCRIBE(StoreQuestion) { FIELDS(Question); }
DESCRIBE(StoreAnswer) { FIELDS(Answer); }
DESCRIBE(GetSaveRequest) {}
DESCRIBE(SetSaveRequest) {
  FIELD(InternalId);
  FIELD(SaveData).As("saveData");
  FIELDS(Number, Writer);
}
DESCRIBE(SetSaveAnswer) {
  FIELD(IsStored).As("ok");
  FIELD(Number);
}

IdentityPlatform SaveRequest::GetPlatform() const {
  IdentityPlatform platform;
  return IdentityPlatformHandler::TryGetPlatform(PlatformIndex, platform) ? platform : IdentityPlatform::none;
}
bool SaveRequest::IsValid() const {
  return PlatformId && !engine::IsBlank(*PlatformId) && IdentityPlatformHandler::IsValid(GetPlatform());
}
bool SetSaveRequest::IsValid() const {
  constexpr int64_t most = int64_t(1) << 62;  // leaves room for the numbers of later saves
  return SaveRequest::IsValid() && SaveData && Number >= 0 && Number < most;
}

// An id opens a player's save on some platforms, so logs show only its beginning.
static std::string Masked(const std::optional<std::string>& id) {
  return !id ? "none" : std::string(engine::FirstCharacters(*id, 4)) + "...";
}
static size_t CountOf(const auto& map) { return map ? map->size() : 0; }

std::string GetSaveRequest::ToDebugString() const {
  return fmt::format("PlatformId: {}, Platform: {}", Masked(PlatformId), Data::ToDebugString(GetPlatform()));
}
std::string SetSaveRequest::ToDebugString() const {
  return fmt::format("PlatformId: {}, Platform: {}, SaveData: {} items", Masked(PlatformId),
                     Data::ToDebugString(GetPlatform()), CountOf(SaveData));
}

}  // namespace Network::Common::Data

namespace Network::Client::Data {

DESCRIBE(NetworkSaveUserData) { FIELDS(InternalId, EditorId, YandexId, GoogleId, SaveData, Number, Writer); }

std::string NetworkSaveUserData::ToDebugString() const {
  using Common::Data::Masked;
  return fmt::format("InternalId: {}, EditorId: {}, YandexId: {}, GoogleId: {}, SaveData: {} items", Masked(InternalId),
                     Masked(EditorId), Masked(YandexId), Masked(GoogleId), Common::Data::CountOf(SaveData));
}

}  // namespace Network::Client::Data
