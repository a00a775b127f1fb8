/*
 * Writes values as enciphered text into the preferences and reads them back. The typed getters and
 * setters turn numbers, flags and dates into text and go through Save and Load, so the key checks
 * and the cipher sit in one place. A key must be set in XXTEA before the first use. Failures to
 * encipher or decipher show up as empty texts, which the callers here have to tell apart from
 * values.
 */
#include "foundation/local_storage.h"

#include <stdexcept>

#include "engine/core/log.h"
#include "engine/platform/preferences.h"
#include "engine/text/format.h"
#include "foundation/json_packer.h"

namespace Vandor::Data {

using Kelto::Utils::JsonPacker;

static void CheckKey(const std::string& key) {
  if (key.empty()) throw std::invalid_argument("Key can't be null or empty, key: " + key);
}

void LocalStorage::Save(const std::string& key, const std::string& value) {
  // An empty value is refused because an empty text is what Unpack gives for a damaged entry; the
  // two couldn't be told apart on loading.
  if (key.empty() || value.empty())
    throw std::invalid_argument("Key or value can't be null or empty, key: " + key + ", value: " + value);
  std::string packed = JsonPacker::Pack(value);
  if (packed.empty())
    engine::LogError("The value of {} isn't saved; the old one stays", key);
  else
    engine::preferences.SetString(key, packed);
}
std::string LocalStorage::Load(const std::string& key, const std::string& defaultValue) {
  CheckKey(key);
  // The default stands in for an absent key. An entry that is there but can't be unpacked gives an
  // empty text instead.
  return engine::preferences.Has(key) ? JsonPacker::Unpack(engine::preferences.GetString(key)) : defaultValue;
}
void LocalStorage::Remove(const std::string& key) {
  CheckKey(key);
  engine::preferences.Delete(key);
}
bool LocalStorage::HasKey(const std::string& key) {
  CheckKey(key);
  return engine::preferences.Has(key);
}

int64_t LocalStoragePrefvault::GetLong(const std::string& key, int64_t defaultValue) {
  // An absent key and a damaged entry both load as an empty text, which isn't a number, so both
  // end at the default.
  return engine::ParseInteger(LocalStorage::Load(key)).value_or(defaultValue);
}
void LocalStoragePrefvault::SetLong(const std::string& key, int64_t value) {
  LocalStorage::Save(key, std::to_string(value));
}
int LocalStoragePrefvault::GetInt(const std::string& key, int defaultValue) {
  // The limits make a number that was saved as a long, such as 5000000000, give the default
  // instead of being cut to 32 bits.
  return int(engine::ParseInteger(LocalStorage::Load(key), INT32_MIN, INT32_MAX).value_or(defaultValue));
}
void LocalStoragePrefvault::SetInt(const std::string& key, int value) { SetLong(key, value); }
float LocalStoragePrefvault::GetFloat(const std::string& key, float defaultValue) {
  return float(engine::ParseNumber(LocalStorage::Load(key)).value_or(defaultValue));
}
void LocalStoragePrefvault::SetFloat(const std::string& key, float value) {
  LocalStorage::Save(key, engine::FormatNumber(value, "G7", {}));
}
std::string LocalStoragePrefvault::GetString(const std::string& key, const std::string& defaultValue) {
  return LocalStorage::Load(key, defaultValue);
}
void LocalStoragePrefvault::SetString(const std::string& key, const std::string& value) {
  LocalStorage::Save(key, value);
}
bool LocalStoragePrefvault::GetBool(const std::string& key, bool defaultValue) {
  // The default is passed as text, so it counts for an absent key; a damaged entry loads as an
  // empty text and gives false even when the default is true.
  return LocalStorage::Load(key, defaultValue ? "1" : "0") == "1";
}
void LocalStoragePrefvault::SetBool(const std::string& key, bool value) { LocalStorage::Save(key, value ? "1" : "0"); }
engine::DateTime LocalStoragePrefvault::GetDateTime(const std::string& key, const engine::DateTime& defaultValue) {
  return engine::ParseDate(LocalStorage::Load(key), DATETIME_FORMAT).value_or(defaultValue);
}
void LocalStoragePrefvault::SetDateTime(const std::string& key, const engine::DateTime& value) {
  LocalStorage::Save(key, engine::FormatDate(value, DATETIME_FORMAT));
}

}  // namespace Vandor::Data
