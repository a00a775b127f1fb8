/*
 * Turns the typed getters and setters of a save provider into reads and writes of text, so a store
 * only has to supply ReadText, WriteText and the handling of keys. A setter formats its value and
 * hands the text to WriteText; a getter hands its default to ReadText as text and parses what
 * comes back. The type is not stored beside the text, so a key has to be read as a type that can
 * parse what was written. A store in memory, backed by a map, is included.
 */
#pragma once
// Base of the stores that keep every value as text.
#include <map>

#include "data/save_provider.h"
#include "records/text_form.h"

namespace Drav::Data {

class TextSaveProvider : public ISaveProvider {
 public:
  int GetInt(const std::string& key, int defaultValue) const override { return Get(key, defaultValue); }
  void SetInt(const std::string& key, int value) override { Set(key, value); }
  int64_t GetLong(const std::string& key, int64_t defaultValue) const override { return Get(key, defaultValue); }
  void SetLong(const std::string& key, int64_t value) override { Set(key, value); }
  float GetFloat(const std::string& key, float defaultValue) const override { return Get(key, defaultValue); }
  void SetFloat(const std::string& key, float value) override { Set(key, value); }
  std::string GetString(const std::string& key, const std::string& defaultValue) const override {
    return Get(key, defaultValue);
  }
  void SetString(const std::string& key, const std::string& value) override { Set(key, value); }
  bool GetBool(const std::string& key, bool defaultValue) const override { return Get(key, defaultValue); }
  void SetBool(const std::string& key, bool value) override { Set(key, value); }
  // Nothing is held back in this class, so there is nothing to flush; a store that buffers its
  // writes has to override this.
  void ForceSave() override {}
  void DisposeProvider() override {}

 protected:
  virtual std::string ReadText(const std::string& key, const std::string& defaultText) const = 0;
  virtual void WriteText(const std::string& key, const std::string& text) = 0;

 private:
  using Mapper = Network::Common::Data::TypeMapper;
  // The default travels twice: as text, for ReadText to return when the key is missing, and as a
  // value for FromString. A missing key thus still passes through ToString and FromString, so the
  // two must agree for each type used here.
  template <class T> T Get(const std::string& key, const T& defaultValue) const {
    return Mapper::FromString(ReadText(key, Mapper::ToString(defaultValue)), defaultValue);
  }
  template <class T> void Set(const std::string& key, const T& value) { WriteText(key, Mapper::ToString(value)); }
};

// Lasts as long as the program: for tests, and before a real store was chosen.
class MemorySaveProvider : public TextSaveProvider {
 public:
  std::map<std::string, std::string> Values;

  bool IsEmpty() const override { return Values.empty(); }
  bool HasKey(const std::string& key) const override { return Values.contains(key); }
  void DeleteKey(const std::string& key) override { Values.erase(key); }
  void ClearAllSaves() override { Values.clear(); }
  // The map is sorted, so keys come in string order and not in the order of writing. An empty
  // store gives an empty list, not nullopt.
  std::optional<std::vector<std::string>> Keys() const override {
    std::vector<std::string> keys;
    for (auto& [key, value] : Values) keys.push_back(key);
    return keys;
  }

 protected:
  // Only a missing key yields the default; a key that holds empty text returns that empty text.
  std::string ReadText(const std::string& key, const std::string& defaultText) const override {
    auto found = Values.find(key);
    return found == Values.end() ? defaultText : found->second;
  }
  void WriteText(const std::string& key, const std::string& text) override { Values[key] = text; }
};

}  // namespace Drav::Data
