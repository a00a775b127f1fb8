#include "engine/platform/preferences.h"

#include "engine/core/log.h"
#include "engine/platform/files.h"
#include "engine/scene/scene.h"

namespace engine {

Preferences preferences;

void Preferences::Open(std::string path) {
  Save();
  world.OnQuit.RemoveAll(this);
  world.OnQuit.Add(this, [this] { Save(); });
  m_Path = std::move(path);
  m_Values.clear();
  m_Unsaved = false;
  std::string text;
  if (ReadFile(m_Path, text) != FileState::Read) return;
  Problem problem{m_Path};
  std::optional<JsonValue> values = ParseJson(text, &problem);
  if (!values || !values->IsRecord()) {
    LogError("{}", problem.What.empty() ? m_Path + " holds no preferences" : problem.Text());
    SetFileAside(m_Path);
    return;
  }
  for (const JsonValue& value : values->Items()) m_Values.insert_or_assign(value.Key, value);
}

int Preferences::GetInt(std::string_view key, int otherwise) const {
  auto value = m_Values.find(key);
  return value == m_Values.end() ? otherwise : int(value->second.AsInteger(otherwise));
}
float Preferences::GetFloat(std::string_view key, float otherwise) const {
  auto value = m_Values.find(key);
  return value == m_Values.end() ? otherwise : float(value->second.AsDouble(double(otherwise)));
}
std::string Preferences::GetString(std::string_view key, std::string_view otherwise) const {
  auto value = m_Values.find(key);
  return value == m_Values.end() ? std::string(otherwise) : value->second.AsString(otherwise);
}
std::vector<std::string> Preferences::Keys(std::string_view prefix) const {
  std::vector<std::string> keys;
  for (auto value = m_Values.lower_bound(prefix); value != m_Values.end() && value->first.starts_with(prefix); ++value)
    keys.push_back(value->first);
  return keys;
}

void Preferences::Set(std::string_view key, JsonValue value) {
  auto old = m_Values.find(key);
  if (old != m_Values.end() && old->second == value) return;
  m_Values.insert_or_assign(std::string(key), std::move(value));
  Changed();
}
void Preferences::Delete(std::string_view key) {
  auto value = m_Values.find(key);
  if (value == m_Values.end()) return;
  m_Values.erase(value);
  Changed();
}
void Preferences::DeleteAll() {
  if (m_Values.empty()) return;
  m_Values.clear();
  Changed();
}

void Preferences::Changed() {
  m_Unsaved = true;
  if (m_Path.empty() || loop.Time.Real < m_SavesBy) return;
  m_SavesBy = loop.Time.Real + 1;
  SaveSoon().Detach();
}
Task<void> Preferences::SaveSoon() {
  co_await Delay(1, Clock::Real);  // a slider changes many times in a row
  Save();
}

bool Preferences::Save() {
  if (!m_Unsaved || m_Path.empty()) return true;
  JsonValue record = JsonValue::Record();
  for (auto& [key, value] : m_Values) record.Set(key, value);
  if (!WriteFile(m_Path, WriteJson(record, true) + "\n")) return false;
  m_Unsaved = false;
  return true;
}

}  // namespace engine
