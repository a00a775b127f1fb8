/*
 * Answers settings by key from a map of merged flags and, where the service uses it, the bridge's
 * live values. RemoteConfig::Get checks that all is ready, lowers the key and asks the current
 * flag service; until then, or for an empty key, the caller's default comes back. Fetch hands the
 * local flags to the service as defaults, and SetFlags lays whatever arrives over them.
 * RemoteConfigCallbacks takes flags as JSON text into the same map. All this state is static and
 * lasts until Reset.
 */
#include "platform/bridge/remote_config.h"

#include <array>

#include "engine/core/reset.h"
#include "engine/text/unicode.h"
#include "engine/types/document.h"
#include "platform/bridge/flag_service.h"
#include "platform/bridge/remote_config_module.h"
#include "platform/bridge/spanlet_config.h"

namespace Vandor::Yandex::RemoteConfiguration {

using Spanlet::Modules::RemoteConfig::ParseFlagBool;
using Spanlet::Modules::RemoteConfig::ParseFlagInt;
using Spanlet::Modules::RemoteConfig::XRemoteConfig;
using State = RemoteConfigState;

static const engine::AtReset s_AtReset{&RemoteConfigState::Reset};

DESCRIBE(ClientFeature) { FIELDS(name, value); }
DESCRIBE(FlagsParams) { FIELDS(defaultFlags, clientFeatures); }
DESCRIBE(RemoteConfigCallbacks) { METHOD(ReciveFlags); }

namespace {

// Frame code reads settings too: a key that is in lower case already costs no memory.
class LowerKey {
 public:
  // Lowers the key in m_Buffer as long as it is ASCII and no longer than 96 bytes, so "Speed"
  // becomes "speed" without an allocation. A longer key, or the first byte from 128 up, ends the
  // loop and leaves the work to engine::ToLower.
  explicit LowerKey(std::string_view key) : m_Key(key) {
    bool plain = key.size() <= m_Buffer.size();
    for (size_t i = 0; plain && i < key.size(); ++i) {
      // The cast matters where char is signed: such a byte would be negative there and pass for
      // less than 128.
      plain = uint8_t(key[i]) < 128;
      m_Buffer[i] = key[i] >= 'A' && key[i] <= 'Z' ? char(key[i] + 32) : key[i];
    }
    if (plain)
      m_Key = {m_Buffer.data(), key.size()};
    else
      m_Key = m_Long = engine::ToLower(key);
  }
  // The view points into this object. A temporary LowerKey in a call lives until the whole
  // expression ends, which is long enough for the service's Get.
  operator std::string_view() const { return m_Key; }

 private:
  // This may point at the object's own buffer, so a copy of the object would still refer to the
  // original.
  std::string_view m_Key;
  std::array<char, 96> m_Buffer;
  std::string m_Long;
};

// Expects a lower-case key, as SetFlags stores them. Null means either that no flags have been set
// yet or that the key isn't among them. The pointer holds only while the map keeps that entry.
const std::string* FindMerged(std::string_view key) {
  if (!State::Merged) return nullptr;
  auto found = State::Merged->find(key);
  return found == State::Merged->end() ? nullptr : &found->second;
}

template <class T> bool CanAsk(std::string_view key, const T& defaultValue) {
  bool ready = RemoteConfig::IsInitialized();
  if (ready && !key.empty()) return true;
  // State::Log would drop the message anyway, but leaving here also saves building the text at
  // every read.
  if (!State::Logging) return false;
  if (ready)
    State::Log(
        fmt::format("RemoteConfig Get: Flag: {} is Null or empty. Return default (Int)value: {} ", key, defaultValue));
  else
    State::Log(fmt::format("RemoteConfig, Get: Is not initialized. Return default (Int)value: {}", defaultValue));
  return false;
}

}  // namespace

bool RemoteConfig::IsInitialized() { return State::Merged && State::Service && State::Service->IsInitialized(); }
std::string RemoteConfig::Get(std::string_view key, const char* defaultValue) {
  // The string_view picks the text overload. A bare const char* would turn into a bool, since that
  // built-in conversion ranks before a constructor.
  return CanAsk(key, defaultValue) ? State::Service->Get(LowerKey(key), std::string_view(defaultValue)) : defaultValue;
}
bool RemoteConfig::Get(std::string_view key, bool defaultValue) {
  return CanAsk(key, defaultValue) ? State::Service->Get(LowerKey(key), defaultValue) : defaultValue;
}
int RemoteConfig::Get(std::string_view key, int defaultValue) {
  return CanAsk(key, defaultValue) ? State::Service->Get(LowerKey(key), defaultValue) : defaultValue;
}
void RemoteConfig::AutoFetch() {
  if (Spanlet::SpanletConfig::GetConfigValue("FetchOnStart", true)) Fetch();
}
void RemoteConfig::Fetch() { State::Fetch(); }

void RemoteConfigState::Fetch(std::vector<ClientFeature> features) {
  // A service that was put in beforehand is kept, and then no callbacks object is made here
  // either.
  if (!Service) {
    engine::world.Create("RemoteConfigCallbacks").Add<RemoteConfigCallbacks>();
    Service = std::make_shared<SpanletFlagService>();
  }
  // The configuration is read once and kept until Reset, so later fetches start from the same
  // defaults.
  if (!m_LocalFlags) {
    m_LocalFlags.emplace();
    for (auto& [key, value] : Spanlet::SpanletConfig::Flags()) m_LocalFlags->emplace(key, value);
  }
  FlagsParams parameters;
  // Copied, not moved: SetFlags still needs m_LocalFlags as the base of the merged map.
  parameters.defaultFlags = {m_LocalFlags->begin(), m_LocalFlags->end()};
  parameters.clientFeatures = std::move(features);
  Service->GetFlags(std::move(parameters));
}
// The first call starts from the local flags, and later ones only add or overwrite. With a=1 and
// b=2 at hand, receiving B=3 leaves a=1 and b=3. A key that isn't received keeps its value.
void RemoteConfigState::SetFlags(const std::map<std::string, std::string>& received) {
  if (!Merged) Merged = m_LocalFlags ? *m_LocalFlags : Flags();
  for (const auto& [key, value] : received) (*Merged)[engine::ToLower(key)] = value;
}
// `force` is for messages that must show even while logging is off, such as flags that can't be
// parsed.
void RemoteConfigState::Log(const std::string& message, bool force) {
  if (Logging || force) engine::LogInfo("{}", message);
}
// Afterwards IsInitialized is false, reads give their defaults, and the next Fetch makes a new
// service and reads the local flags again.
void RemoteConfigState::Reset() {
  Service = nullptr;
  Merged = m_LocalFlags = std::nullopt;
  Logging = false;
}

// The bridge's present value counts if it differs from the caller's default. Otherwise the merged value does.
bool SpanletFlagService::IsInitialized() const { return XRemoteConfig::IsInitialized() && _fetched; }
std::string SpanletFlagService::Get(std::string_view key, std::string_view defaultValue) const {
  const std::string* live = XRemoteConfig::Find(key);
  // With a default of "5", a live "7" is returned, while a live "5" gives way to the merged value
  // if there is one.
  if (live && *live != defaultValue) return *live;
  const std::string* merged = FindMerged(key);
  return merged ? *merged : std::string(defaultValue);
}
bool SpanletFlagService::Get(std::string_view key, bool defaultValue) const {
  // Get returns the default for a missing key too, so an equal value may mean "not set". Both
  // cases go on to the merged map.
  if (bool live = XRemoteConfig::Get(key, defaultValue); live != defaultValue) return live;
  const std::string* merged = FindMerged(key);
  // A merged text that can't be parsed as the wanted type gives the caller's default.
  return merged ? ParseFlagBool(*merged).value_or(defaultValue) : defaultValue;
}
int SpanletFlagService::Get(std::string_view key, int defaultValue) const {
  if (int live = XRemoteConfig::Get(key, defaultValue); live != defaultValue) return live;
  const std::string* merged = FindMerged(key);
  return merged ? ParseFlagInt(*merged).value_or(defaultValue) : defaultValue;
}
void SpanletFlagService::GetFlags(FlagsParams parameters) { FetchFlags(std::move(parameters)).Detach(); }

engine::Task<void> SpanletFlagService::FetchFlags(FlagsParams parameters) {
  auto self = State::Service;  // it may be replaced while this waits
  // Done before the waits, so the merged map already holds the local flags while the fetch runs.
  // IsInitialized still stays false until the end.
  State::SetFlags(parameters.defaultFlags);
  co_await engine::Until([] { return XRemoteConfig::IsInitialized(); });
  // A failed fetch doesn't end the task: the values the bridge has are merged all the same, so a
  // game without a connection becomes ready too.
  try {
    co_await XRemoteConfig::Fetch();
  } catch (const std::exception& error) {
    engine::LogWarning("[RemoteConfig] The fetch failed, the values at hand stay: {}", error.what());
  }
  std::map<std::string, std::string> fetched;
  // Only keys with a local default are merged. A remote setting without one is still found by the
  // live lookup in Get.
  for (const auto& [key, value] : parameters.defaultFlags)
    fetched[key] = XRemoteConfig::Get(key, std::string_view(value));
  State::SetFlags(fetched);
  // Set last, so that nobody sees the service as ready before the fetched values are merged.
  _fetched = true;
}

std::string EditorFlagService::Get(std::string_view key, std::string_view defaultValue) const {
  const std::string* merged = FindMerged(key);
  return merged ? *merged : std::string(defaultValue);
}
bool EditorFlagService::Get(std::string_view key, bool defaultValue) const {
  const std::string* merged = FindMerged(key);
  return merged ? ParseFlagBool(*merged).value_or(defaultValue) : defaultValue;
}
int EditorFlagService::Get(std::string_view key, int defaultValue) const {
  const std::string* merged = FindMerged(key);
  return merged ? ParseFlagInt(*merged).value_or(defaultValue) : defaultValue;
}
// The defaults are all this service ever gets, so they are merged at once and nothing is awaited.
void EditorFlagService::GetFlags(FlagsParams parameters) { State::SetFlags(parameters.defaultFlags); }

// Nobody can look into a portal's page, so its service tells every step while logging is on.
template <class... A> static void LogStep(fmt::format_string<A...> format, A&&... arguments) {
  // The check comes before the formatting, so a read builds no text while logging is off.
  if (State::Logging) State::Log("RemoteConfig is initialized. " + fmt::format(format, std::forward<A>(arguments)...));
}
// Shared by the bool and int reads; `parse` decides what counts as a valid text. A missing flag
// and one that can't be parsed both give the default, and the log tells them apart.
template <class T>
static T ReadStepByStep(std::string_view key, T defaultValue, std::optional<T> (*parse)(std::string_view)) {
  constexpr bool isFlag = std::is_same_v<T, bool>;
  // `end` is only the trailing space that the int messages have and the bool ones lack. It has no
  // effect on the value.
  const char *type = isFlag ? "bool" : "int", *end = isFlag ? "" : " ";
  LogStep("Try get flag: {}, in flags", key);
  const std::string* text = FindMerged(key);
  if (!text) {
    LogStep("Flag: {} not found. Return default value: {}{}", key, defaultValue, end);
    return defaultValue;
  }
  LogStep("Try parse value: {} to {}", *text, type);
  std::optional<T> value = parse(*text);
  if (value)
    LogStep("Parsed to {} successfully. Return value: {} ", type, *value);
  else
    LogStep("Parsed value: {} to {} failed. Return default value: {}{}", *text, type, defaultValue, end);
  return value.value_or(defaultValue);
}
std::string YandexFlagService::Get(std::string_view key, std::string_view defaultValue) const {
  LogStep("Try get flag: {}, in flags", key);
  if (const std::string* text = FindMerged(key)) {
    LogStep("Return value: {} ", *text);
    return *text;
  }
  LogStep("Flag: {} not found. Return default value: {}", key, defaultValue);
  return std::string(defaultValue);
}
bool YandexFlagService::Get(std::string_view key, bool defaultValue) const {
  return ReadStepByStep(key, defaultValue, ParseFlagBool);
}
int YandexFlagService::Get(std::string_view key, int defaultValue) const {
  return ReadStepByStep(key, defaultValue, ParseFlagInt);
}
void YandexFlagService::GetFlags(FlagsParams parameters) {
  State::Log("YandexFlagService: Try get flags");
  State::Log("YandexFlagService: Get flags json: " + engine::Save(parameters, engine::PlainFormat));
}

void RemoteConfigCallbacks::ReciveFlags(std::string json) {
  State::Log("ReciveFlags: " + json + ", Try parse json to Flags");
  engine::Problem problem;
  auto received = engine::ParseJson(json, &problem);
  if (!received || !received->IsRecord()) {
    // Forced into the log, because the flags at hand then stay as they were and nothing else would
    // show why.
    State::Log(fmt::format("ReciveFlags: {}, Parse json to Flags failed. Exception: {}", json,
                           received ? "it is no record" : problem.What),
               true);
    return;
  }
  State::Log("ReciveFlags: " + json + ", Parse json to Flags successfully");
  std::map<std::string, std::string> flags;
  // Strings are taken without quotes and other values as JSON text, so 5 and "5" both end up as
  // the text 5, which the int read can parse.
  for (const engine::JsonValue& flag : received->Items())
    flags[flag.Key] = flag.IsString() ? flag.AsString() : engine::WriteJson(flag);
  // An empty record must not reach SetFlags: that would create the merged map, which counts as
  // flags having arrived.
  if (!flags.empty()) State::SetFlags(flags);
}

bool RemoteConfigExtensions::TryGetParts(std::string_view key, const char* defaultValue, char separator,
                                         std::vector<std::string>& parts) {
  // Emptied before the checks, so after a false the caller holds no parts from an earlier call.
  parts.clear();
  if (engine::IsBlank(key)) {
    State::Log("[TryGetParts]: argument rckey, is empty");
    return false;
  }
  std::string value = RemoteConfig::Get(key, defaultValue);
  if (engine::IsBlank(value)) {
    State::Log("[TryGetParts]: value by key valuekey, is empty");
    return false;
  }
  // The last part ends at the end of the text, since find gives npos there and min cuts it to the
  // size. With <= a trailing separator yields one more, empty part: "1,2," has size 4, and the
  // starts 0, 2 and 4 give "1", "2" and "".
  for (size_t from = 0, to; from <= value.size(); from = to + 1) {
    to = std::min(value.find(separator, from), value.size());
    parts.emplace_back(engine::Trim(std::string_view(value).substr(from, to - from)));
  }
  return true;
}
// All or nothing: "1, 2,3" gives 1, 2 and 3, as the parts are trimmed, but one part that
// ParseFlagInt refuses also drops the numbers before it and returns false.
bool RemoteConfigExtensions::TryGetMultiValues(std::string_view key, std::vector<int>& values, const char* defaultValue,
                                               char separator) {
  values.clear();
  std::vector<std::string> parts;
  if (!TryGetParts(key, defaultValue, separator, parts)) return false;
  for (size_t i = 0; i < parts.size(); ++i) {
    if (auto number = ParseFlagInt(parts[i])) {
      values.push_back(*number);
      continue;
    }
    State::Log(fmt::format("[TryGetMultiValues]: Error parsing value, index: {} value: {}, key: {}", i, parts[i], key));
    values.clear();
    return false;
  }
  return true;
}

}  // namespace Vandor::Yandex::RemoteConfiguration
