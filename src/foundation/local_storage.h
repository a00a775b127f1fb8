#pragma once
// Small values of this device that nobody should edit: the preferences hold them enciphered, each under its own key.
#include <string>

#include "engine/text/date.h"
#include "records/text_formats.h"

namespace Vandor::Data {

class LocalStorage {
 public:
  // An empty key, and an empty value to save, throw std::invalid_argument; nothing is changed then.
  static void Save(const std::string& key, const std::string& value);
  static std::string Load(const std::string& key, const std::string& defaultValue = "");
  static void Remove(const std::string& key);
  static bool HasKey(const std::string& key);
  static void ClearAll() {}  // the store keeps no list of its keys
};

class LocalStoragePrefvault {
 public:
  static constexpr const char* DATETIME_FORMAT = Drav::GameConstants::GAME_DATE_FORMAT;

  // Numbers and dates that don't parse give the default. A bool is true only when its text is "1".
  static int64_t GetLong(const std::string& key, int64_t defaultValue = 0);
  static void SetLong(const std::string& key, int64_t value);
  static int GetInt(const std::string& key, int defaultValue = 0);
  static void SetInt(const std::string& key, int value);
  static float GetFloat(const std::string& key, float defaultValue = 0);
  static void SetFloat(const std::string& key, float value);  // seven digits
  static std::string GetString(const std::string& key, const std::string& defaultValue = "");
  static void SetString(const std::string& key, const std::string& value);
  static bool GetBool(const std::string& key, bool defaultValue = false);
  static void SetBool(const std::string& key, bool value);
  static engine::DateTime GetDateTime(const std::string& key, const engine::DateTime& defaultValue = {1});
  static void SetDateTime(const std::string& key, const engine::DateTime& value);
  static bool HasKey(const std::string& key) { return LocalStorage::HasKey(key); }
  static void DeleteKey(const std::string& key) { LocalStorage::Remove(key); }
  static void ClearAll() { LocalStorage::ClearAll(); }
};

}  // namespace Vandor::Data
