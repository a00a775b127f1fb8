/*
 * Keeps the bridge's parsed settings document in one static JSON value and answers reads from its
 * "config" and "flags" sections. LoadConfig or Use has to fill it before the modules that read it
 * start. The rest serves those modules: a wait that checks a condition once a frame, a table
 * between language names and codes, and a wrapper that runs a start-up coroutine detached and logs
 * its failure.
 */
#include "platform/bridge/spanlet_config.h"

#include <cmath>

#include "engine/core/log.h"
#include "engine/platform/files.h"
#include "engine/text/unicode.h"

namespace Spanlet {

void SpanletConfig::LoadConfig(const std::string& path) {
  // Emptied first, so that a failed load leaves no settings of an earlier file in force.
  s_Services = {};
  std::string text;
  if (engine::ReadFile(path, text) != engine::FileState::Read) {
    engine::LogError("Config file not found: {}", path);
    return;
  }
  engine::Problem problem;
  if (auto services = engine::ParseJson(text, &problem)) {
    s_Services = std::move(*services);
  } else {
    // The parser sees only the text, so the path is added here for the log line.
    problem.File = path;
    engine::LogError("{}", problem.Text());
  }
}

static std::string PlainText(const engine::JsonValue& value) {
  // A string goes out without its JSON quotes, other values as JSON writes them: 60 becomes "60"
  // and true becomes "true".
  return value.IsString() ? value.AsString() : engine::WriteJson(value);
}

std::string SpanletConfig::GetConfigValue(const std::string& key, const char* defaultValue) {
  const engine::JsonValue* value = s_Services["config"].Find(key);
  if (!value) return defaultValue;
  // A key that is present but null means an empty text on purpose; only an absent key gives the
  // default.
  return value->IsNull() ? "" : PlainText(*value);
}
bool SpanletConfig::GetConfigValue(const std::string& key, bool defaultValue) {
  const engine::JsonValue* value = s_Services["config"].Find(key);
  if (!value) return defaultValue;
  if (value->IsBool()) return value->AsBool();
  // Numbers count as flags here, 0 for false and others for true, but the text "1" doesn't: it is
  // logged and gives the default.
  if (value->IsNumber()) return value->AsDouble() != 0;
  std::string text = engine::ToLower(engine::Trim(value->AsString()));
  if (text == "true" || text == "false") return text == "true";
  engine::LogWarning("Failed to convert value for key {} to type Boolean", key);
  return defaultValue;
}

std::map<std::string, std::string> SpanletConfig::Flags() {
  std::map<std::string, std::string> flags;
  // Lower-case keys are what the providers' Find expects. Of two flags that differ only in case,
  // the later one wins.
  for (const engine::JsonValue& flag : s_Services["flags"].Items()) flags[engine::ToLower(flag.Key)] = PlainText(flag);
  return flags;
}

engine::Task<void> WaitUntil(std::function<bool()> condition, float timeoutSeconds) {
  double start = engine::loop.Time.Game;
  // The condition is tested before the clock, so one that already holds returns without a frame's
  // wait, and one that comes true in the very frame of the timeout still succeeds. With a timeout
  // of 0 it is tested once.
  while (!condition()) {
    if (engine::loop.Time.Game - start >= timeoutSeconds) throw std::runtime_error("it took too long");
    co_await engine::NextFrame();
  }
}

struct LanguageRow {
  std::string_view Name, Code;
};
constexpr LanguageRow LanguageTable[] = {
    {"Afrikaans", "af"},
    {"Arabic", "ar"},
    {"Basque", "eu"},
    {"Belarusian", "be"},
    {"Bulgarian", "bg"},
    {"Catalan", "ca"},
    {"Chinese", "zh"},
    {"ChineseSimplified", "zh-CN"},
    {"ChineseTraditional", "zh-TW"},
    {"Czech", "cs"},
    {"Danish", "da"},
    {"Dutch", "nl"},
    {"English", "en"},
    {"Estonian", "et"},
    {"Faroese", "fo"},
    {"Finnish", "fi"},
    {"French", "fr"},
    {"German", "de"},
    {"Greek", "el"},
    {"Hebrew", "he"},
    {"Hungarian", "hu"},
    {"Icelandic", "is"},
    {"Indonesian", "id"},
    {"Italian", "it"},
    {"Japanese", "ja"},
    {"Korean", "ko"},
    {"Latvian", "lv"},
    {"Lithuanian", "lt"},
    {"Norwegian", "no"},
    {"Polish", "pl"},
    {"Portuguese", "pt"},
    {"Romanian", "ro"},
    {"Russian", "ru"},
    {"SerboCroatian", "sh"},
    {"Slovak", "sk"},
    {"Slovenian", "sl"},
    {"Spanish", "es"},
    {"Swedish", "sv"},
    {"Thai", "th"},
    {"Turkish", "tr"},
    {"Ukrainian", "uk"},
    {"Vietnamese", "vi"},
};
std::string Localization::ToIsoCode(std::string_view systemLanguage) {
  // Names are compared exactly, with regard to case, so "english" isn't found and gets "en" merely
  // as the fallback.
  for (const LanguageRow& row : LanguageTable)
    if (row.Name == systemLanguage) return std::string(row.Code);
  return "en";
}
std::string Localization::FromIsoCode(std::string_view isoCode) {
  for (const LanguageRow& row : LanguageTable)
    if (row.Code == isoCode) return std::string(row.Name);
  return "Unknown";
}

static engine::Task<void> WatchStart(const char* name, engine::Task<void> start) {
  try {
    // The task is a parameter by value, so this coroutine's frame owns it until it ends. The name
    // is only a pointer and has to live as long, as a literal does.
    co_await start;
  } catch (const std::exception& error) {
    engine::LogError("[{}] The start failed: {}", name, error.what());
  }
}
void StartModule(const char* name, engine::Task<void> start) { WatchStart(name, std::move(start)).Detach(); }

}  // namespace Spanlet
