#pragma once
// The bridge's small key-value document for needs of its own, kept as a saved game of the player's account, with a copy
// on the device for guests.
#include "engine/types/json.h"
#include "platform/bridge/sdk.h"

namespace Spanlet::Modules::Storage {

using engine::JsonValue;

class IStorageProvider {
 public:
  virtual ~IStorageProvider() = default;
  virtual engine::Task<void> Init() = 0;
  virtual bool Has(const std::string& key) const = 0;
  virtual void Delete(const std::string& key) = 0;
  virtual void Set(const std::string& key, JsonValue value) = 0;
  virtual JsonValue Get(const std::string& key) const = 0;  // null when it is missing
  virtual engine::Task<void> Save() = 0;
  virtual engine::Task<void> Clear() = 0;
};

// Before it is initialized every operation throws std::logic_error.
class XStorage {
 public:
  static engine::Task<void> Init();
  static bool IsInitialized() { return s_IsInitialized; }
  static bool Has(const std::string& key) { return Provider().Has(key); }
  static void Set(const std::string& key, JsonValue value);
  static void Delete(const std::string& key) { Provider().Delete(key); }
  static bool Get(const std::string& key, bool defaultValue);
  static int Get(const std::string& key, int defaultValue);
  static std::string Get(const std::string& key, const char* defaultValue);
  static engine::Task<void> Save();
  static engine::Task<void> Clear() { return Provider().Clear(); }
  static void Reset();  // for tests

 private:
  static IStorageProvider& Provider();
  static inline std::unique_ptr<IStorageProvider> _storageProvider;
  static inline bool s_IsInitialized = false, _isUpdated = false;
};

class ArcadionStorage final : public IStorageProvider {
 public:
  static constexpr const char *Filename = "main", *KeyLastSaving = "gpg_last_saved", *KeyLocalData = "gpg_local_data";
  engine::Task<void> Init() override;
  bool Has(const std::string& key) const override { return _data.Find(key); }
  void Delete(const std::string& key) override { _data.Remove(key); }
  void Set(const std::string& key, JsonValue value) override;
  JsonValue Get(const std::string& key) const override { return _data[key]; }
  engine::Task<void> Save() override;
  engine::Task<void> Clear() override;

 private:
  void InitData();
  JsonValue GetLocalData() const;
  JsonValue LoadData() const;

  bool _isAuthorized = false, _isUpdated = false;
  JsonValue _data = JsonValue::Record();
};

// Each key as one preference of this device.
class MobileStorageProvider final : public IStorageProvider {
 public:
  engine::Task<void> Init() override { co_return; }
  bool Has(const std::string& key) const override;
  void Delete(const std::string& key) override;
  void Set(const std::string& key, JsonValue value) override;
  JsonValue Get(const std::string& key) const override;
  engine::Task<void> Save() override;
  engine::Task<void> Clear() override;  // only what this provider wrote

 private:
  static constexpr const char* KeyWrittenKeys = "storage_keys";
  static JsonValue WrittenKeys();  // a record, also of earlier runs
};

}  // namespace Spanlet::Modules::Storage
