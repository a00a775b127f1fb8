#pragma once
// The one interface of every store that keeps a player's values.
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace Drav::Data {

class ISaveProvider {
 public:
  virtual ~ISaveProvider() = default;
  virtual bool IsEmpty() const = 0;  // holds no player data
  virtual int GetInt(const std::string& key, int defaultValue) const = 0;
  virtual void SetInt(const std::string& key, int value) = 0;
  virtual int64_t GetLong(const std::string& key, int64_t defaultValue) const = 0;
  virtual void SetLong(const std::string& key, int64_t value) = 0;
  virtual float GetFloat(const std::string& key, float defaultValue) const = 0;
  virtual void SetFloat(const std::string& key, float value) = 0;
  virtual std::string GetString(const std::string& key, const std::string& defaultValue) const = 0;
  virtual void SetString(const std::string& key, const std::string& value) = 0;
  virtual bool GetBool(const std::string& key, bool defaultValue) const = 0;
  virtual void SetBool(const std::string& key, bool value) = 0;
  virtual bool HasKey(const std::string& key) const = 0;
  virtual void DeleteKey(const std::string& key) = 0;
  virtual void ForceSave() = 0;  // write or send pending changes now
  virtual void ClearAllSaves() = 0;
  virtual void DisposeProvider() = 0;  // ends background work; later calls are harmless and do nothing

  // Every key as the game knows it; nothing from a store that can't list them.
  virtual std::optional<std::vector<std::string>> Keys() const { return {}; }
};

}  // namespace Drav::Data
