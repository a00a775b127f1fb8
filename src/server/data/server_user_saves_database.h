#pragma once
// One document a player: the ids by which platforms know the player, and the cloud save. Any thread may call.
//
// A player is found by the id of the platform that he signed in with. The internal id is only noted: whoever knows it
// gets nothing for it.
#include <functional>
#include <map>
#include <optional>

#include "engine/store/move.h"
#include "records/identity_platform.h"
#include "records/text_form.h"
#include "server/data/server_database.h"

namespace Network::Server::Data {

using Common::Data::IdentityPlatform;
using SaveMap = std::map<std::string, std::string>;

// The number of a save, and the run of the game that sent it. SetSaveRequest explains them.
struct SaveMark {
  int64_t Number = 0;
  std::string Writer;
};

struct ServerUserSaveData {
  std::string Id;
  std::optional<std::string> InternalId, EditorId, YandexGamesId, GoogleId;
  engine::JsonValue SaveData = engine::JsonValue::Record();  // save key to number, truth value or text
  SaveMark Mark;

  static ServerUserSaveData FromDocument(engine::JsonValue document);
  engine::JsonValue ToDocument() const;
};

class ServerUserSavesDatabase {
 public:
  static bool IsConnected() { return s_UsersCollection != nullptr; }
  static bool IsInitialized() { return s_IsInitialized; }
  static void InitializeDatabase();  // once
  static engine::KeptCollections Kept();
  static engine::StoreStatus Open() { return s_UsersCollection->Open(); }
  static void Dispose();

  // With `createIfMissing`, a new player gets an empty save, so nothing means that the database failed. His document is
  // stored only with his first upload.
  static std::optional<ServerUserSaveData> GetSavesByPlatformId(const std::string& id, IdentityPlatform platform,
                                                                bool createIfMissing);
  enum class SetResult : uint8_t { Stored, IsOvertaken, Failed };
  // The upload replaces the stored save, unless that one is newer than the save that `mark` names. After a success,
  // `mark` has the upload's own number. Before anything is stored, `charge` gets the bytes by which the document grows,
  // and throws if they are too many.
  static SetResult SetSavesByPlatformId(const std::string& internalId, const std::string& id, IdentityPlatform platform,
                                        const SaveMap& saveData, SaveMark& mark,
                                        const std::function<void(size_t bytes)>& charge);

  // Numbers and truth values are stored as such, but only where they give back the same text: "007" stays a text.
  static engine::JsonValue ConvertToTypedValue(const std::string& text);
  static std::string ToText(const engine::JsonValue& value);  // back again

  static std::optional<SaveMap> ExtractUserData(const std::string& platformId, IdentityPlatform platform);
  template <class T>
  static T ExtractValueByUserData(const std::optional<SaveMap>& data, const std::string& key, const T& defaultValue) {
    const std::string* text = FindValue(data, key);
    return text ? Common::Data::TypeMapper::FromString<T>(*text, defaultValue) : defaultValue;
  }
  static bool HasKeyByUserData(const std::optional<SaveMap>& data, const std::string& key);

  static int32_t GetIntAsync(const std::string& platformId, IdentityPlatform platform, const std::string& key,
                             int32_t defaultValue);
  static int64_t GetLongAsync(const std::string& platformId, IdentityPlatform platform, const std::string& key,
                              int64_t defaultValue);
  static float GetFloatAsync(const std::string& platformId, IdentityPlatform platform, const std::string& key,
                             float defaultValue);
  static std::string GetStringAsync(const std::string& platformId, IdentityPlatform platform, const std::string& key,
                                    const std::string& defaultValue);
  static bool GetBoolAsync(const std::string& platformId, IdentityPlatform platform, const std::string& key,
                           bool defaultValue);
  static bool HasKeyAsync(const std::string& platformId, IdentityPlatform platform, const std::string& key);

 private:
  static const std::string* FindValue(const std::optional<SaveMap>& data, const std::string& key);
  static inline std::unique_ptr<Collection> s_UsersCollection;
  static inline bool s_IsInitialized = false;
};

}  // namespace Network::Server::Data
