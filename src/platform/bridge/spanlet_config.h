#pragma once
// How the bridge to outside services is set up for this build: content/platform/services.json. Also the language codes
// and the waits that its modules share.
#include <cmath>
#include <functional>
#include <map>
#include <string>

#include "engine/loop/task.h"
#include "engine/types/json.h"

namespace Spanlet {

class SpanletConfig {
 public:
  // {"config": {"AdlumeBannerUnitId": ...}, "flags": {"Inter_Delay": "120"}}. A file that is missing or damaged is
  // logged; everything then has its default.
  static void LoadConfig(const std::string& path);
  static void Use(engine::JsonValue services) { s_Services = std::move(services); }  // for tests

  static std::string GetConfigValue(const std::string& key, const char* defaultValue);
  static bool GetConfigValue(const std::string& key, bool defaultValue);
  // The remote settings that this build knows, with the values they have until others are fetched. Lower-case keys.
  static std::map<std::string, std::string> Flags();

 private:
  static inline engine::JsonValue s_Services;
};

// Waits for the condition; throws std::runtime_error when `timeoutSeconds` of game time pass first.
engine::Task<void> WaitUntil(std::function<bool()> condition, float timeoutSeconds = INFINITY);

struct Localization {
  static std::string ToIsoCode(std::string_view systemLanguage);  // "ChineseSimplified" is "zh-CN"; "en" for others
  static std::string FromIsoCode(std::string_view isoCode);       // "Unknown" for others
};

// Runs a module's start-up: an error in one is logged and stops no other.
void StartModule(const char* name, engine::Task<void> start);

}  // namespace Spanlet
