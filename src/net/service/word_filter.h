#pragma once
// Finds offensive words: the game in names before it asks, the chat server in all that players write. The lists stand
// in content/social, one expression a line.
#include <string>
#include <vector>

#include "engine/text/unicode.h"

namespace CleanSpeak {

class CleanSpeakFilter {
 public:
  static bool IsContainsBadWord(const std::string& inputText);
  static bool HidesBadWord(const std::string& inputText);  // also one between digits or marks, as in "a_word1"
  static int GetCountBadWord(const std::string& inputText);
  // Returns the text with letters and blanks only, and with each letter of a bad word replaced by the symbol.
  static std::string FilterBadWords(const std::string& inputText, const std::string& badWordSymbol);

  static inline std::vector<engine::Pattern> BadWordPatterns;  // read on first use
  static std::vector<engine::Pattern> GetBadWordPatterns();
  static std::string GetNameFileFilterByLanguage(const std::string& language);
  static std::string RemoveNonLetterCharacters(const std::string& inputText);

 private:
  static bool Prepare(const std::string& inputText, std::string& letters);  // false: there is nothing to look at
};

}  // namespace CleanSpeak
