#include "data/other_save_providers.h"

#include "data/game_data.h"
#include "engine/platform/preferences.h"
#include "engine/text/format.h"
#include "foundation/local_storage.h"
#include "platform/yandex_cloud.h"
#include "records/save_keys.h"

namespace Drav::Data {

using Vandor::Data::LocalStoragePrefvault;
using Vandor::Yandex::Data::YandexCloud;

class PreferencesStore {
 public:
  using Key = const std::string&;
  static int GetInt(Key key, int value) { return engine::preferences.GetInt(key, value); }
  static void SetInt(Key key, int value) { engine::preferences.SetInt(key, value); }
  // Preferences hold no 64-bit numbers.
  static int64_t GetLong(Key key, int64_t value) {
    return engine::ParseInteger(engine::preferences.GetString(key)).value_or(value);
  }
  static void SetLong(Key key, int64_t value) { engine::preferences.SetString(key, std::to_string(value)); }
  static float GetFloat(Key key, float value) { return engine::preferences.GetFloat(key, value); }
  static void SetFloat(Key key, float value) { engine::preferences.SetFloat(key, value); }
  static std::string GetString(Key key, Key value) { return engine::preferences.GetString(key, value); }
  static void SetString(Key key, Key value) { engine::preferences.SetString(key, value); }
  static bool GetBool(Key key, bool value) { return GetInt(key, value) == 1; }
  static void SetBool(Key key, bool value) { SetInt(key, value); }
  static bool HasKey(Key key) { return engine::preferences.Has(key); }
  static void DeleteKey(Key key) { engine::preferences.Delete(key); }
  static void ForceSend() { engine::preferences.Save(); }
  static void ClearAll() { engine::preferences.DeleteAll(); }  // other settings of the device too
};

static std::string StoredKey(const std::string& key) { return GameData::ModifySaveKey(key); }

template <class Store> bool StoreProvider<Store>::IsEmpty() const {
  if constexpr (requires { Store::IsEmpty(); })
    return Store::IsEmpty();
  else
    return !HasKey(GameConstants::SAVE_KEY_MONEY);
}
template <class Store> int StoreProvider<Store>::GetInt(const std::string& key, int value) const {
  return Store::GetInt(StoredKey(key), value);
}
template <class Store> void StoreProvider<Store>::SetInt(const std::string& key, int value) {
  Store::SetInt(StoredKey(key), value);
}
template <class Store> int64_t StoreProvider<Store>::GetLong(const std::string& key, int64_t value) const {
  return Store::GetLong(StoredKey(key), value);
}
template <class Store> void StoreProvider<Store>::SetLong(const std::string& key, int64_t value) {
  Store::SetLong(StoredKey(key), value);
}
template <class Store> float StoreProvider<Store>::GetFloat(const std::string& key, float value) const {
  return Store::GetFloat(StoredKey(key), value);
}
template <class Store> void StoreProvider<Store>::SetFloat(const std::string& key, float value) {
  Store::SetFloat(StoredKey(key), value);
}
template <class Store>
std::string StoreProvider<Store>::GetString(const std::string& key, const std::string& value) const {
  return Store::GetString(StoredKey(key), value);
}
template <class Store> void StoreProvider<Store>::SetString(const std::string& key, const std::string& value) {
  Store::SetString(StoredKey(key), value);
}
template <class Store> bool StoreProvider<Store>::GetBool(const std::string& key, bool value) const {
  return Store::GetBool(StoredKey(key), value);
}
template <class Store> void StoreProvider<Store>::SetBool(const std::string& key, bool value) {
  Store::SetBool(StoredKey(key), value);
}
template <class Store> bool StoreProvider<Store>::HasKey(const std::string& key) const {
  return Store::HasKey(StoredKey(key));
}
template <class Store> void StoreProvider<Store>::DeleteKey(const std::string& key) {
  Store::DeleteKey(StoredKey(key));
}
template <class Store> void StoreProvider<Store>::ForceSave() {
  if constexpr (requires { Store::ForceSend(); }) Store::ForceSend();
}
template <class Store> void StoreProvider<Store>::ClearAllSaves() { Store::ClearAll(); }

template class StoreProvider<LocalStoragePrefvault>;
template class StoreProvider<PreferencesStore>;
template class StoreProvider<YandexCloud>;

void LocalStorageDataProvider::SetString(const std::string& key, const std::string& value) {
  if (value.empty())
    DeleteKey(key);
  else
    StoreProvider::SetString(key, value);
}

std::optional<std::vector<std::string>> YandexCloudSaveProvider::Keys() const {
  std::vector<std::string> keys = YandexCloud::Keys();
  for (std::string& key : keys) key = GameData::UnmodifySaveKey(key);
  return keys;
}

}  // namespace Drav::Data
