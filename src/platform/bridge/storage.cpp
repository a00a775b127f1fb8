/*
 * Stores the game's values behind XStorage, a static front that refuses access until Init has
 * finished and passes calls on to an ArcadionStorage. That one keeps a whole JSON document in
 * memory: Init signs in and picks the newer of the local and the cloud document, Set changes the
 * memory, and Save stamps the time and writes the document to the cloud for a signed-in player or
 * to the preferences for a guest. MobileStorageProvider works differently, with a preference for
 * each key and a list of the keys it wrote.
 */
#include "platform/bridge/storage.h"

#include <fmt/format.h>

#include <stdexcept>

#include "engine/core/log.h"
#include "engine/core/reset.h"
#include "engine/platform/preferences.h"
#include "engine/text/format.h"

namespace Spanlet::Modules::Storage {

static const engine::AtReset s_AtReset{&XStorage::Reset};

engine::Task<void> XStorage::Init() {
  _storageProvider = std::make_unique<ArcadionStorage>();
  co_await _storageProvider->Init();
  // Set last: when the sign-in or the first load throws, the storage stays closed and Provider()
  // goes on throwing.
  s_IsInitialized = true;
}
IStorageProvider& XStorage::Provider() {
  if (!s_IsInitialized) throw std::logic_error("Storage is not initialized");
  return *_storageProvider;
}
void XStorage::Set(const std::string& key, JsonValue value) {
  Provider().Set(key, std::move(value));
  _isUpdated = true;
}
bool XStorage::Get(const std::string& key, bool defaultValue) {
  JsonValue value = Provider().Get(key);
  // An integer is true only when it is 1, which is how MobileStorageProvider writes true; 0 and 2
  // both read as false.
  return value.IsInteger() ? value.AsInteger() == 1 : value.AsBool(defaultValue);  // preferences have no booleans
}
int XStorage::Get(const std::string& key, int defaultValue) {
  JsonValue value = Provider().Get(key);
  // A number kept as text is read too, "12" as 12. Text that is no number, or one beyond 32 bits,
  // gives the default.
  if (value.IsString()) return int(engine::ParseInteger(value.AsString(), INT32_MIN, INT32_MAX).value_or(defaultValue));
  return int(value.AsInteger(defaultValue));
}
std::string XStorage::Get(const std::string& key, const char* defaultValue) {
  JsonValue value = Provider().Get(key);
  return value.IsNull() ? defaultValue : value.IsString() ? value.AsString() : engine::WriteJson(value);
}
engine::Task<void> XStorage::Save() {
  // Asked for before the check below, so that saving ahead of Init is an error even when nothing
  // has changed.
  IStorageProvider& provider = Provider();
  if (_isUpdated) co_await provider.Save();
}
void XStorage::Reset() {
  _storageProvider = nullptr;
  s_IsInitialized = _isUpdated = false;
}

// ---- saved games

// Local time with the offset: 2024-03-05T07:08:09.7500000+03:00
static std::string IsoNow() {
  engine::DateTime local = engine::DateTime::Now(), utc = engine::DateTime::UtcNow();
  // The two clock reads can fall on either side of a full second, so the difference is rounded to
  // the nearest minute: 10799 seconds plus 30, divided by 60, gives 180, which is +03:00. West of
  // UTC the 30 is subtracted, since the division cuts towards zero.
  int minutes = int((local.ToUnix() - utc.ToUnix() + (local >= utc ? 30 : -30)) / 60);
  // The four zeros bring the three digits of milliseconds up to seven. The sign is written
  // separately because hours and minutes are both taken from the absolute value: -210 becomes
  // -03:30.
  return engine::FormatDate(local, "yyyy-MM-dd'T'HH:mm:ss'.'fff", engine::Culture::Invariant()) +
         fmt::format("0000{}{:02}:{:02}", minutes < 0 ? '-' : '+', std::abs(minutes) / 60, std::abs(minutes) % 60);
}
static std::optional<int64_t> ParseIso(const std::string& text) {  // Unix seconds
  // The first 19 characters are date and time to the second; the fraction is ignored.
  auto date = engine::ParseDate(std::string_view(text).substr(0, 19), "yyyy-MM-dd'T'HH:mm:ss");
  if (!date) return {};
  int64_t offset = 0;
  // The dashes of the date are at 4 and 7, so only a sign after position 18 can begin an offset.
  // Without one the time counts as UTC.
  if (size_t at = text.find_last_of("+-"); at != std::string::npos && at > 18 && text.size() >= at + 6)
    offset = (engine::ParseInteger(text.substr(at + 1, 2)).value_or(0) * 60 +
              engine::ParseInteger(text.substr(at + 4, 2)).value_or(0)) *
             (text[at] == '-' ? -60 : 60);
  // Local time less its offset is UTC: 07:08:09+03:00 becomes 04:08:09.
  return date->ToUnix() - offset;
}
static const char* StatusName(Sdk::SavedGameStatus status) {
  // Indexed by the enum's value, so the names have to keep the order of SavedGameStatus and grow
  // with it.
  constexpr const char* names[] = {"Success", "TimeoutError", "InternalError", "AuthenticationError", "BadInputError"};
  return names[int(status)];
}
// A text that is no record counts as an empty document; the text itself stays until the next save.
static JsonValue ReadDocument(const std::string& text) {
  auto parsed = text.empty() ? std::nullopt : engine::ParseJson(text);
  if (parsed && parsed->IsRecord()) return *parsed;
  if (!text.empty()) engine::LogWarning("[ArcadionStorage] The stored document is damaged and counts as empty");
  return JsonValue::Record();
}

engine::Task<void> ArcadionStorage::Init() {
  _isAuthorized = co_await Sdk::services.Games->Authenticate();
  InitData();
}
JsonValue ArcadionStorage::GetLocalData() const {
  return ReadDocument(engine::preferences.GetString(KeyLocalData, "{}"));
}
JsonValue ArcadionStorage::LoadData() const {
  std::string text;
  Sdk::SavedGameStatus status = Sdk::services.Games->Read(Filename, text);
  // A failed read must not pass for an empty document: InitData would go on with local data, and
  // the next save would then replace what the cloud holds.
  if (status != Sdk::SavedGameStatus::Success)
    throw std::runtime_error(fmt::format("Load data status {}", StatusName(status)));
  return ReadDocument(text);
}
void ArcadionStorage::InitData() {
  _data = GetLocalData();
  if (!_isAuthorized) return;
  JsonValue cloud = LoadData();
  auto cloudTime = ParseIso(cloud[KeyLastSaving].AsString()), localTime = ParseIso(_data[KeyLastSaving].AsString());
  // Times are compared as UTC seconds: a cloud document of 07:00+03:00 is older than a local one
  // of 05:00+00:00. The cloud needs a readable time to win, and a tie keeps the local document.
  if (cloudTime && (!localTime || *cloudTime > *localTime)) _data = std::move(cloud);
}
void ArcadionStorage::Set(const std::string& key, JsonValue value) {
  // Writing the same value again doesn't count as a change, so it causes no save by itself.
  if (const JsonValue* old = _data.Find(key); old && *old == value) return;
  _data.Set(key, std::move(value));
  _isUpdated = true;
}
engine::Task<void> ArcadionStorage::Save() {
  if (!_isUpdated) co_return;
  // Read before the new stamp overwrites it, since the metadata below needs the time since the
  // previous save. Without an earlier stamp that comes to 0.
  auto previous = ParseIso(_data[KeyLastSaving].AsString());
  int64_t now = engine::DateTime::UtcNow().ToUnix();
  _data.Set(KeyLastSaving, IsoNow());
  std::string text = engine::WriteJson(_data);
  if (!_isAuthorized) {
    engine::preferences.SetString(KeyLocalData, text);
    co_return;
  }
  Sdk::GameServices::Metadata metadata;
  metadata.PlayedSeconds = double(now - previous.value_or(now));
  metadata.Description = "Saved game at " + engine::FormatDate(engine::DateTime::Now(), "G");
  Sdk::SavedGameStatus status = Sdk::services.Games->Commit(Filename, text, metadata);
  if (status != Sdk::SavedGameStatus::Success)
    throw std::runtime_error(fmt::format("Save data status {}", StatusName(status)));
  // Reached only after a successful commit; after a failed one the document still counts as
  // changed and the next Save tries again.
  _isUpdated = false;
}
engine::Task<void> ArcadionStorage::Clear() {
  if (_isAuthorized)
    Sdk::services.Games->Delete(Filename);
  else
    engine::preferences.Delete(KeyLocalData);
  // Has to follow the deletion, or the document just removed would be read back into memory. For a
  // guest this leaves an empty record.
  InitData();
  co_return;
}

// ---- preferences

static void CheckStorageKey(const std::string& key) {
  if (key.empty()) throw std::invalid_argument("Key cannot be null or empty");
}
JsonValue MobileStorageProvider::WrittenKeys() {
  // The names of the keys written through this class, as a JSON record. Clear goes by it and so
  // leaves other preferences alone; a list that can't be parsed counts as empty.
  return engine::ParseJson(engine::preferences.GetString(KeyWrittenKeys, "{}")).value_or(JsonValue::Record());
}
bool MobileStorageProvider::Has(const std::string& key) const { return engine::preferences.Has(key); }
void MobileStorageProvider::Delete(const std::string& key) { engine::preferences.Delete(key); }
void MobileStorageProvider::Set(const std::string& key, JsonValue value) {
  CheckStorageKey(key);
  // The type of the value decides how it is kept: true as 1, 5 as an int, 2.5 as a float.
  // 3000000000 doesn't survive the cast to 32 bits, and as an integer it is kept from the float
  // branch too, so it is written as text with all its digits.
  if (value.IsBool())
    engine::preferences.SetInt(key, value.AsBool() ? 1 : 0);
  else if (value.IsInteger() && value.AsInteger() == int32_t(value.AsInteger()))
    engine::preferences.SetInt(key, int(value.AsInteger()));
  else if (value.IsNumber() && !value.IsInteger())
    engine::preferences.SetFloat(key, float(value.AsDouble()));
  else
    engine::preferences.SetString(key, value.IsString() ? value.AsString() : engine::WriteJson(value));
  JsonValue keys = WrittenKeys();
  // Only the key matters here, and a record holds it once however often it is set.
  keys.Set(key, true);
  engine::preferences.SetString(KeyWrittenKeys, engine::WriteJson(keys));
}
JsonValue MobileStorageProvider::Get(const std::string& key) const {
  CheckStorageKey(key);
  if (!Has(key)) return {};
  // Only a preference that holds a text answers the same to both defaults.
  if (std::string text = engine::preferences.GetString(key, "a"); text == engine::preferences.GetString(key, "b"))
    return text;
  const float number = engine::preferences.GetFloat(key);
  const int whole = engine::preferences.GetInt(key);
  // When both reads agree, the whole number is returned. A float read of 0 also leaves the choice
  // to the int read, while 2.5 equals no whole number and comes back as a float.
  return float(whole) == number || number == 0 ? JsonValue(whole) : JsonValue(number);
}
engine::Task<void> MobileStorageProvider::Save() {
  // Set has already put the values into the preferences, so no values are gathered here.
  engine::preferences.Save();
  co_return;
}
engine::Task<void> MobileStorageProvider::Clear() {
  const JsonValue keys = WrittenKeys();
  for (const JsonValue& key : keys.Items()) Delete(key.Key);
  // The list goes as well, or it would go on naming keys that no longer exist.
  Delete(KeyWrittenKeys);
  co_return;
}

}  // namespace Spanlet::Modules::Storage
