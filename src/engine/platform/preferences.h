#pragma once
// Small values that belong to this device rather than to the player's save, such as volumes and the language. They are
// written a moment after a change, and when the program ends.
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/loop/task.h"
#include "engine/types/json.h"

namespace engine {

class Preferences final : public Living {
 public:
  ~Preferences() override { EndLife(); }

  // Until then they are only kept in memory. A damaged file is set aside.
  void Open(std::string path);

  int GetInt(std::string_view key, int otherwise = 0) const;
  float GetFloat(std::string_view key, float otherwise = 0) const;
  std::string GetString(std::string_view key, std::string_view otherwise = "") const;
  void SetInt(std::string_view key, int value) { Set(key, value); }
  void SetFloat(std::string_view key, float value) { Set(key, value); }
  void SetString(std::string_view key, std::string_view value) { Set(key, value); }
  bool Has(std::string_view key) const { return m_Values.contains(key); }
  std::vector<std::string> Keys(std::string_view prefix) const;  // all that begin with it
  void Delete(std::string_view key);
  void DeleteAll();
  bool Save();  // now; false when it failed, and then the next save tries again

 private:
  void Set(std::string_view key, JsonValue value);
  void Changed();
  Task<void> SaveSoon();

  std::map<std::string, JsonValue, std::less<>> m_Values;
  std::string m_Path;
  bool m_Unsaved = false;
  double m_SavesBy = 0;  // a save is on its way until then
};
extern Preferences preferences;

}  // namespace engine
