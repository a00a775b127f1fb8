#pragma once
// More stores: the device's preferences, plain or enciphered, and the cloud of a games portal. No player's values are
// in them, since GameData::Initialize never chooses them.
#include "data/save_provider.h"

namespace Vandor::Data {
class LocalStoragePrefvault;
}
namespace Vandor::Yandex::Data {
class YandexCloud;
}

namespace Drav::Data {

// Makes a save provider from a store that has the same functions, but static ones.
template <class Store> class StoreProvider : public ISaveProvider {
 public:
  bool IsEmpty() const override;
  int GetInt(const std::string& key, int defaultValue) const override;
  void SetInt(const std::string& key, int value) override;
  int64_t GetLong(const std::string& key, int64_t defaultValue) const override;
  void SetLong(const std::string& key, int64_t value) override;
  float GetFloat(const std::string& key, float defaultValue) const override;
  void SetFloat(const std::string& key, float value) override;
  std::string GetString(const std::string& key, const std::string& defaultValue) const override;
  void SetString(const std::string& key, const std::string& value) override;
  bool GetBool(const std::string& key, bool defaultValue) const override;
  void SetBool(const std::string& key, bool value) override;
  bool HasKey(const std::string& key) const override;
  void DeleteKey(const std::string& key) override;
  void ForceSave() override;
  void ClearAllSaves() override;
  void DisposeProvider() override {}
};

class PreferencesStore;
class LocalStorageDataProvider : public StoreProvider<Vandor::Data::LocalStoragePrefvault> {
 public:
  void SetString(const std::string& key, const std::string& value) override;  // an empty text deletes the key
};
class PrefvaultSaveProvider : public StoreProvider<PreferencesStore> {};
class YandexCloudSaveProvider : public StoreProvider<Vandor::Yandex::Data::YandexCloud> {
 public:
  std::optional<std::vector<std::string>> Keys() const override;
};

extern template class StoreProvider<Vandor::Data::LocalStoragePrefvault>;
extern template class StoreProvider<PreferencesStore>;
extern template class StoreProvider<Vandor::Yandex::Data::YandexCloud>;

}  // namespace Drav::Data
