#pragma once
// A record that a system keeps under one key of the player's saved data.
//
//   SavedDocument<ShopSaves> m_Saved{SAVE_KEY, "Shop Saves"};
//   m_Saved.Load(m_Data);      // false: there was none, or it was damaged; m_Data is as it was
//   m_Saved.Save(m_Data);      // false, too, when the player has chosen another save since it was read
#include <optional>

#include "data/game_data.h"
#include "engine/core/log.h"
#include "engine/types/document.h"

namespace Drav::Data {

template <class T> class SavedDocument {
 public:
  // The name stands in messages: "Error Load Data - Shop Saves!!! Error: ...".
  SavedDocument(std::string key, std::string name, engine::Format format = engine::SharedFormat)
      : m_Key(std::move(key)), m_Name(std::move(name)), m_Format(format) {}

  bool Load(T& data) const {
    m_Store = GameData::ChosenStore();
    std::string text = GameData::HasCurrent() ? GameData::Current().GetString(m_Key, "") : "";
    return !text.empty() && Read(data, text);
  }
  bool Save(const T& data) const {
    if (!GameData::HasCurrent()) {
      engine::LogError("Error Save Data - {}!!! Error: there is no store", m_Name);
      return false;
    }
    if (m_Store.value_or(GameData::ChosenStore()) != GameData::ChosenStore()) return false;
    GameData::Current().SetString(m_Key, engine::Save(data, m_Format));
    return true;
  }

 private:
  bool Read(T& data, const std::string& text) const {
    engine::Problem problem;
    engine::FieldReader reader(m_Name, m_Format);
    T fresh{};
    auto json = engine::ParseJson(text, &problem);
    if (json && json->IsNull()) return false;
    if (json && reader.Read(fresh, *json)) {
      data = std::move(fresh);
      return true;
    }
    if (json) problem = reader.Problems.front();
    engine::LogError("Error Load Data - {}!!! Error: {}", m_Name, problem.What);
    // The next save replaces the damaged text, so a copy is kept that may still be repaired.
    GameData::Current().SetString(m_Key + "_damaged", text);
    return false;
  }

  std::string m_Key, m_Name;
  engine::Format m_Format;
  mutable std::optional<int> m_Store;  // the store that it was read from
};

}  // namespace Drav::Data
