#pragma once
// The player's values in one enciphered file on this device. A guest has only this store. Values are changed in memory,
// and a worker writes the file within a second.
#include <memory>

#include "data/save_provider.h"
#include "data/stored_values.h"
#include "engine/core/event.h"
#include "engine/loop/task.h"
#include "engine/types/json.h"

namespace Drav::Data {

class OrderedFile;

class LocalFileDataProvider : public ISaveProvider {
 public:
  static constexpr const char* SAVE_FILE_NAME = "game_save_data.json";
  static constexpr float SAVE_INTERVAL = 1;  // seconds between two looks for changes

  LocalFileDataProvider();  // in the data folder
  explicit LocalFileDataProvider(const std::string& folder, const std::string& name = SAVE_FILE_NAME);
  static inline std::string Damaged;  // the path of a save that couldn't be read, until the player has been told
  // The save that was set aside last, or none.
  static std::shared_ptr<LocalFileDataProvider> LastAside();
  ~LocalFileDataProvider() override;

  bool IsEmpty() const override;  // nobody played yet: there is no money
  int GetInt(const std::string& key, int defaultValue) const override;
  void SetInt(const std::string& key, int value) override { Set(key, value); }
  int64_t GetLong(const std::string& key, int64_t defaultValue) const override;
  void SetLong(const std::string& key, int64_t value) override { Set(key, value); }
  float GetFloat(const std::string& key, float defaultValue) const override;
  void SetFloat(const std::string& key, float value) override { Set(key, value); }
  std::string GetString(const std::string& key, const std::string& defaultValue) const override;
  void SetString(const std::string& key, const std::string& value) override { Set(key, value); }
  bool GetBool(const std::string& key, bool defaultValue) const override;
  void SetBool(const std::string& key, bool value) override { Set(key, value); }
  bool HasKey(const std::string& key) const override { return _data.Find(key) != nullptr; }
  void DeleteKey(const std::string& key) override;
  void ForceSave() override;
  void ClearAllSaves() override;
  void DisposeProvider() override;  // without writing
  // Renames the file, because a server has its values now. The player can still take them to another server, where he
  // has no save yet.
  void SetAside();
  std::optional<std::vector<std::string>> Keys() const override;

  void MarkAsDirty();
  bool IsDirty() const;
  // Identifies what the file on disk holds; 0 when there is none.
  int64_t FileStamp() const;

 private:
  using Values = StoredValues<engine::JsonValue>;

  void Set(const std::string& key, engine::JsonValue value);
  void LoadData();
  static bool SaveData(OrderedFile& file, const Values::Snapshot& values, uint64_t change);
  engine::Task<void> SaveLoopAsync(engine::CancelToken token);

  static constexpr const char* s_Aside = "moved";  // the name of a file that was set aside ends with this and a number

  Values _data;
  std::shared_ptr<OrderedFile> _file;
  uint64_t _changes = 0;
  bool _isAside, _disposed = false;
  engine::CancelSource _ctsSaveLoop;
  engine::Connections _connections;
};

}  // namespace Drav::Data
