/*
 * Answers typed reads of settings by looking a lower-case key up among the fetched values first
 * and among this build's defaults second. XRemoteConfig holds one provider and a flag in static
 * state: Init makes the provider, waits for analytics, hands over the defaults and then fetches.
 * Text is converted anew at each typed read, and before Init has made a provider callers get their
 * own defaults back.
 */
#include "platform/bridge/remote_config_module.h"

#include "engine/core/log.h"
#include "engine/core/reset.h"
#include "engine/text/format.h"
#include "engine/text/unicode.h"
#include "platform/bridge/analytics.h"
#include "platform/bridge/spanlet_config.h"

namespace Spanlet::Modules::RemoteConfig {

static const engine::AtReset s_AtReset{&XRemoteConfig::Reset};

// Only the two words count: " TRUE " is true, but "1" gives no value, so XRemoteConfig::Get
// returns the caller's default for it.
std::optional<bool> ParseFlagBool(std::string_view text) {
  text = engine::Trim(text);
  if (engine::EqualsIgnoringCase(text, "true")) return true;
  if (engine::EqualsIgnoringCase(text, "false")) return false;
  return {};
}
std::optional<int> ParseFlagInt(std::string_view text) {
  auto number = engine::ParseInteger(text, INT32_MIN, INT32_MAX);
  return number ? std::optional<int>(int(*number)) : std::nullopt;
}

engine::Task<void> BlazeonRemoteConfigProvider::Init() {
  co_await WaitUntil([] { return Analytics::BlazeonInit::IsInitialized(); });
  // Taken after the wait, so a service that is put in place while analytics still starts is the
  // one used.
  remoteConfig = Sdk::services.RemoteConfig;
}
engine::Task<void> BlazeonRemoteConfigProvider::Fetch() {
  // The local shared_ptr keeps the service alive while the fetch is suspended, even if Reset drops
  // the provider meanwhile.
  if (auto source = remoteConfig) co_await source->Fetch();
}
void BlazeonRemoteConfigProvider::SetDefaults(Sdk::TextMap defaults) {
  m_Defaults.clear();
  for (auto& [key, value] : defaults) m_Defaults[key] = std::move(value);
}
const std::string* BlazeonRemoteConfigProvider::Find(std::string_view lowerCaseKey) const {
  // A fetched value wins even when it is an empty text, since only nullptr leads on to the
  // defaults.
  if (const std::string* fetched = remoteConfig ? remoteConfig->Find(lowerCaseKey) : nullptr) return fetched;
  auto found = m_Defaults.find(lowerCaseKey);
  return found == m_Defaults.end() ? nullptr : &found->second;
}

engine::Task<void> XRemoteConfig::Init() {
  _configProvider = std::make_unique<BlazeonRemoteConfigProvider>();
  // Without remote values the game plays by the defaults: it never waits for what doesn't come.
  try {
    co_await _configProvider->Init();
    // Set before the fetch, so that a fetch that throws leaves them in place.
    _configProvider->SetDefaults(SpanletConfig::Flags());
    co_await Fetch();
  } catch (const std::exception& error) {
    engine::LogWarning("[XRemoteConfig] Remote settings can't be had, the defaults hold: {}", error.what());
  }
  s_IsInitialized = true;
}
engine::Task<void> XRemoteConfig::Fetch() {
  if (_configProvider) co_await _configProvider->Fetch();
}
std::string XRemoteConfig::Get(std::string_view lowerCaseKey, std::string_view defaultValue) {
  const std::string* value = Find(lowerCaseKey);
  return value ? *value : std::string(defaultValue);
}
bool XRemoteConfig::Get(std::string_view lowerCaseKey, bool defaultValue) {
  const std::string* value = Find(lowerCaseKey);
  return value ? ParseFlagBool(*value).value_or(defaultValue) : defaultValue;
}
int XRemoteConfig::Get(std::string_view lowerCaseKey, int defaultValue) {
  // The cast selects the int64_t overload; without it this would call itself forever. 4294967301,
  // which is 2^32 + 5, comes out as 5.
  return int(Get(lowerCaseKey, int64_t(defaultValue)));  // of a larger number the low 32 bits, as the service does it
}
int64_t XRemoteConfig::Get(std::string_view lowerCaseKey, int64_t defaultValue) {
  const std::string* value = Find(lowerCaseKey);
  return value ? engine::ParseInteger(*value).value_or(defaultValue) : defaultValue;
}
double XRemoteConfig::Get(std::string_view lowerCaseKey, double defaultValue) {
  const std::string* value = Find(lowerCaseKey);
  return value ? engine::ParseNumber(*value).value_or(defaultValue) : defaultValue;
}
void XRemoteConfig::Reset() {
  _configProvider = nullptr;
  s_IsInitialized = false;
}

}  // namespace Spanlet::Modules::RemoteConfig
