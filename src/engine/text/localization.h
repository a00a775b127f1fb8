#pragma once
// Translated texts. content/texts holds a folder a language; in it, language.json names the language and its font, and
// each subsystem has a file of terms and texts.
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/core/event.h"
#include "engine/types/json.h"

namespace engine {

struct Language {
  std::string Code;        // "ru", or with a region "pt-BR"
  std::string Name;        // in English
  std::string NativeName;  // as its speakers call it
  std::string Font;        // address; empty: the one of each label
};

class Localization {
 public:
  Event<> OnLanguageChanged;

  // Loads all that is sound and returns what isn't.
  std::vector<Problem> Load(const std::string& folder);
  void AddLanguage(Language language);
  // Terms and texts as JSON; `file` is only named in messages.
  std::vector<Problem> AddTexts(std::string_view languageCode, std::string_view json, std::string_view file);

  const std::vector<Language>& Languages() const { return m_Languages; }  // in the order of their codes, English first
  const Language& Current() const;
  bool SetLanguage(std::string_view code);  // false: there is no such language; the current one stays

  // In English when the current language lacks the term, and "" when English does, too.
  const std::string& Translate(std::string_view term) const;
  bool Has(std::string_view term) const { return Find(term) != nullptr; }

  // Terms that some languages have and others lack, and translations that want other values than English does.
  std::vector<Problem> FindGaps() const;

 private:
  struct TermHash : std::hash<std::string_view> {
    using is_transparent = void;
  };
  using Table = std::unordered_map<std::string, std::string, TermHash, std::equal_to<>>;
  const std::string* Find(std::string_view term) const;

  std::vector<Language> m_Languages;
  std::map<std::string, Table, std::less<>> m_Texts;  // by language code
  const Table* m_Table = nullptr;
  size_t m_Current = 0;
};
extern Localization localization;

inline const std::string& Translate(std::string_view term) { return localization.Translate(term); }

// A field of content that names a text: one that the language files lack is a fault there.
struct Term : std::string {
  using std::string::string;
  static const CustomValue& Custom();
};
std::string FaultOfTerm(std::string_view term);  // "" when there is such a text

}  // namespace engine
