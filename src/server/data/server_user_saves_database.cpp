#include "server/data/server_user_saves_database.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <chrono>
#include <mutex>

#include "engine/core/log.h"
#include "net/service/network_config.h"
#include "net/wire/network_logger.h"

namespace Network::Server::Data {

using Common::Data::TypeMapper;
using Drav::Multiplayer::Common::NetworkLogger;
using engine::JsonValue;
using engine::StoreStatus;

namespace {

template <class... A> void LogSaves(fmt::format_string<A...> format, A&&... arguments) {
  NetworkLogger::LogError("[ServerUserSaveData" + fmt::format(format, std::forward<A>(arguments)...));
}

using IdMember = std::optional<std::string> ServerUserSaveData::*;
struct PlatformRow {
  IdentityPlatform Platform;
  const char* Element;
  IdMember Member;
};
// The player's id on each platform has an element of its own in the document, by which he is found.
constexpr PlatformRow s_Platforms[] = {
    {IdentityPlatform::Editor, "EditorID", &ServerUserSaveData::EditorId},
    {IdentityPlatform::YandexGames, "YandexGamesID", &ServerUserSaveData::YandexGamesId},
    {IdentityPlatform::Google, "GoogleID", &ServerUserSaveData::GoogleId},
};
const PlatformRow* FindPlatform(IdentityPlatform platform) {
  for (const PlatformRow& row : s_Platforms)
    if (row.Platform == platform) return &row;
  return nullptr;
}

// Ids open a player's save on some platforms, so logs show only their beginning.
std::string Masked(const std::string& id) { return id.substr(0, 4) + "..."; }

StoreStatus GetUserData(const std::string& id, const PlatformRow& row, bool createIfMissing, Collection& collection,
                        ServerUserSaveData& data) {
  JsonValue document;
  StoreStatus status = collection.Find(row.Element, id, document);
  if (status == StoreStatus::NotFound && createIfMissing) {  // without an Id, as nothing is stored yet
    data.*row.Member = id;
    return StoreStatus::Ok;
  }
  if (status == StoreStatus::Ok)
    data = ServerUserSaveData::FromDocument(std::move(document));
  else if (status == StoreStatus::NotFound)
    LogSaves(", GetUserData] user with id: {} not found in database, return null", Masked(id));
  else
    LogSaves(", GetUserData] Failed to load user, return null, error: {}",
             status == StoreStatus::Unavailable ? "the database doesn't answer" : "the database refused");
  return status;
}

}  // namespace

static std::optional<std::string> OptionalText(const JsonValue& value) {
  return value.IsString() ? std::optional(value.AsString()) : std::nullopt;
}

ServerUserSaveData ServerUserSaveData::FromDocument(JsonValue document) {
  ServerUserSaveData data;
  data.Id = document["_id"].AsString();
  data.InternalId = OptionalText(document["InternalID"]);
  for (const PlatformRow& row : s_Platforms) data.*row.Member = OptionalText(document[row.Element]);
  data.Mark = {document["Number"].AsInteger(), document["Writer"].AsString()};
  for (JsonValue& member : document.Items())
    if (member.Key == "SaveData" && member.IsRecord()) data.SaveData = std::move(member);
  return data;
}

JsonValue ServerUserSaveData::ToDocument() const {
  JsonValue document = JsonValue::Record();
  auto text = [](const std::optional<std::string>& value) { return value ? JsonValue(*value) : JsonValue(); };
  if (!Id.empty()) document.Set("_id", Id);
  document.Set("InternalID", text(InternalId));
  for (const PlatformRow& row : s_Platforms) document.Set(row.Element, text(this->*row.Member));
  document.Set("SaveData", SaveData);
  document.Set("Number", Mark.Number);
  document.Set("Writer", Mark.Writer);
  return document;
}

engine::KeptCollections ServerUserSavesDatabase::Kept() {
  engine::KeptCollection saves{Drav::NetwotkConfig::Current().GetDbCollectionNameUserSaves()};
  for (const PlatformRow& row : s_Platforms) saves.Keys.push_back(row.Element);
  return {saves};
}

void ServerUserSavesDatabase::InitializeDatabase() {
  if (s_IsInitialized) return;
  s_IsInitialized = true;
  const engine::KeptCollection saves = Kept().front();
  s_UsersCollection = ServerDatabase::GetCollection(saves.Name, saves.Keys);
}
void ServerUserSavesDatabase::Dispose() {
  s_UsersCollection.reset();
  s_IsInitialized = false;
}

std::optional<ServerUserSaveData> ServerUserSavesDatabase::GetSavesByPlatformId(const std::string& id,
                                                                                IdentityPlatform platform,
                                                                                bool createIfMissing) {
  if (!IsConnected()) {
    LogSaves(", GetSavesByPlatform] failed, not connected to database");
    return {};
  }
  const PlatformRow* row = FindPlatform(platform);
  if (!row) {
    LogSaves(", GetUnsupportedUserData] dummy method, unsupported platform");
    return {};
  }
  ServerUserSaveData data;
  if (GetUserData(id, *row, createIfMissing, *s_UsersCollection, data) != StoreStatus::Ok) return {};
  return data;
}

ServerUserSavesDatabase::SetResult ServerUserSavesDatabase::SetSavesByPlatformId(
    const std::string& internalId, const std::string& id, IdentityPlatform platform, const SaveMap& saveData,
    SaveMark& mark, const std::function<void(size_t bytes)>& charge) {
  if (!IsConnected()) {
    LogSaves(", SetSavesByPlatform] failed, not connected to database");
    return SetResult::Failed;
  }
  const PlatformRow* row = FindPlatform(platform);
  if (!row) {
    LogSaves(", SetUnsupportedUserData] dummy method, unsupported platform");
    return SetResult::Failed;
  }
  // Two devices may save at the same moment. Then the second one has to see what the first one has stored.
  static std::array<std::mutex, 64> locks;
  std::lock_guard lock(locks[std::hash<std::string>()(id) % locks.size()]);
  ServerUserSaveData data;
  if (GetUserData(id, *row, true, *s_UsersCollection, data) != StoreStatus::Ok)  // which has said why
    return SetResult::Failed;
  if (!mark.Writer.empty() && mark.Number < data.Mark.Number) return SetResult::IsOvertaken;
  // The numbers keep up with the clock, in milliseconds. So they stay above those that devices know from before, also
  // when the operator has put back an old copy of the database, or has used a server that stored no numbers.
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  const int64_t time = std::chrono::duration_cast<std::chrono::milliseconds>(now).count();
  mark.Number = std::max({mark.Number + 1, data.Mark.Number + 1, time});
  const bool isNew = data.Id.empty();
  const size_t before = isNew ? 0 : engine::WriteJson(data.ToDocument()).size();
  if (!internalId.empty()) data.InternalId = internalId;
  std::vector<JsonValue> values;
  values.reserve(saveData.size());
  for (auto& [key, text] : saveData) values.emplace_back(ConvertToTypedValue(text)).Key = key;
  data.SaveData = JsonValue::Record();
  data.SaveData.Items() = std::move(values);
  data.Mark = mark;
  JsonValue document = data.ToDocument(), first;
  constexpr size_t entries = 256;  // bytes that a new document takes in the database's indexes
  charge(std::max(engine::WriteJson(document).size() + (isNew ? entries : 0), before) - before);
  if (isNew && s_UsersCollection->FindOrInsert(row->Element, id, document, first) == StoreStatus::Ok)
    document.Set("_id", first["_id"].AsString());  // another device may have been first
  if (s_UsersCollection->Replace(row->Element, id, document) == StoreStatus::Ok) return SetResult::Stored;
  LogSaves(", SetUserData] Failed to update user, return false, error: the database didn't store it");
  return SetResult::Failed;
}

JsonValue ServerUserSavesDatabase::ConvertToTypedValue(const std::string& text) {
  const char *begin = text.data(), *end = begin + text.size();
  auto sameText = [&](const JsonValue& value) { return ToText(value) == text; };
  int64_t whole;
  if (auto [at, error] = std::from_chars(begin, end, whole); error == std::errc() && at == end && sameText(whole))
    return whole;
  float fraction;
  if (auto [at, error] = std::from_chars(begin, end, fraction);
      error == std::errc() && at == end && std::isfinite(fraction) && sameText(double(fraction)))
    return double(fraction);
  if (text == "True" || text == "False") return text == "True";
  return text;
}

std::string ServerUserSavesDatabase::ToText(const JsonValue& value) {
  if (value.IsBool()) return value.AsBool() ? "True" : "False";
  if (value.IsInteger()) return std::to_string(value.AsInteger());
  if (!value.IsNumber()) return value.AsString();
  double number = value.AsDouble();
  if (double(float(number)) == number) return TypeMapper::ToString(float(number));
  char digits[32];
  return std::string(digits, std::to_chars(digits, digits + sizeof digits, number).ptr);
}

std::optional<SaveMap> ServerUserSavesDatabase::ExtractUserData(const std::string& platformId,
                                                                IdentityPlatform platform) {
  std::optional<ServerUserSaveData> data = GetSavesByPlatformId(platformId, platform, false);
  if (!data) {
    LogSaves(", ExtractUserData] failed, user with platformId: {} not found in database", Masked(platformId));
    return {};
  }
  SaveMap texts;
  for (const JsonValue& value : data->SaveData.Items()) texts.emplace(value.Key, ToText(value));
  if (!texts.empty()) return texts;
  LogSaves(", ExtractUserData] failed, user with platformId: {} has no data in database", Masked(platformId));
  return {};
}

const std::string* ServerUserSavesDatabase::FindValue(const std::optional<SaveMap>& data, const std::string& key) {
  if (!data) {
    LogSaves(", ExtractValue] failed, data is null");
    return nullptr;
  }
  auto found = data->find(key);
  if (found != data->end()) return &found->second;
  LogSaves(", ExtractValue] failed, key: {} not found in data", key);
  return nullptr;
}
bool ServerUserSavesDatabase::HasKeyByUserData(const std::optional<SaveMap>& data, const std::string& key) {
  if (data) return data->contains(key);
  LogSaves(", ExtractValue] failed, data is null");
  return false;
}

template <class T>
static T ReadSavedValue(std::string_view step, const std::string& platformId, IdentityPlatform platform,
                        const std::string& key, const T& defaultValue) {
  if (!ServerUserSavesDatabase::IsConnected()) {
    LogSaves(", {}] failed, not connected to database", step);
    return defaultValue;
  }
  return ServerUserSavesDatabase::ExtractValueByUserData<T>(
      ServerUserSavesDatabase::ExtractUserData(platformId, platform), key, defaultValue);
}
int32_t ServerUserSavesDatabase::GetIntAsync(const std::string& platformId, IdentityPlatform platform,
                                             const std::string& key, int32_t defaultValue) {
  return ReadSavedValue("GetInt", platformId, platform, key, defaultValue);
}
int64_t ServerUserSavesDatabase::GetLongAsync(const std::string& platformId, IdentityPlatform platform,
                                              const std::string& key, int64_t defaultValue) {
  return ReadSavedValue("GetLong", platformId, platform, key, defaultValue);
}
float ServerUserSavesDatabase::GetFloatAsync(const std::string& platformId, IdentityPlatform platform,
                                             const std::string& key, float defaultValue) {
  return ReadSavedValue("GetFloat", platformId, platform, key, defaultValue);
}
std::string ServerUserSavesDatabase::GetStringAsync(const std::string& platformId, IdentityPlatform platform,
                                                    const std::string& key, const std::string& defaultValue) {
  return ReadSavedValue("GetString", platformId, platform, key, defaultValue);
}
bool ServerUserSavesDatabase::GetBoolAsync(const std::string& platformId, IdentityPlatform platform,
                                           const std::string& key, bool defaultValue) {
  return ReadSavedValue("GetBool", platformId, platform, key, defaultValue);
}
bool ServerUserSavesDatabase::HasKeyAsync(const std::string& platformId, IdentityPlatform platform,
                                          const std::string& key) {
  if (IsConnected()) return HasKeyByUserData(ExtractUserData(platformId, platform), key);
  LogSaves(", HasKey] failed, not connected to database");
  return false;
}

}  // namespace Network::Server::Data
