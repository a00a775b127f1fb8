#include "net/service/word_filter.h"

#include <algorithm>
#include <set>
#include <sstream>

#include "engine/core/in_content.h"
#include "engine/core/log.h"
#include "engine/platform/files.h"
#include "engine/platform/options.h"

namespace CleanSpeak {

std::string CleanSpeakFilter::GetNameFileFilterByLanguage(const std::string& language) {
  std::string name = engine::ToLower(language);
  return name == "russian" || name == "russia" ? "filter_russian"_inContent : "filter_english"_inContent;
}

std::string CleanSpeakFilter::RemoveNonLetterCharacters(const std::string& inputText) {
  static const engine::Pattern others("[^a-zA-Zа-яёА-ЯЁ\\s]+", true);
  return others.Replace(inputText, "");
}

std::vector<engine::Pattern> CleanSpeakFilter::GetBadWordPatterns() {
  std::vector<engine::Pattern> patterns;
  std::set<std::string> known;
  for (const char* language : {"English", "Russian"}) {
    std::string file = engine::options.Text("content") + "/social/" + GetNameFileFilterByLanguage(language) + ".txt";
    std::string words;
    engine::ReadFile(file, words);
    std::istringstream lines(words);
    for (std::string line; std::getline(lines, line);) {
      std::string word(engine::Trim(line));
      // A blank entry would match everything.
      if (word.empty() || !known.insert(word).second) continue;
      engine::Pattern pattern("\\b" + word + "\\b", true);
      if (pattern.Valid())
        patterns.push_back(pattern);
      else
        engine::LogError("{}: not a regular expression: {}", file, word);
    }
  }
  return patterns;
}

bool CleanSpeakFilter::Prepare(const std::string& inputText, std::string& letters) {
  if (engine::IsBlank(inputText)) return false;
  if (BadWordPatterns.empty()) BadWordPatterns = GetBadWordPatterns();
  letters = RemoveNonLetterCharacters(inputText);
  return true;
}

bool CleanSpeakFilter::IsContainsBadWord(const std::string& inputText) {
  std::string letters;
  return Prepare(inputText, letters) &&
         std::ranges::any_of(BadWordPatterns, [&](const engine::Pattern& pattern) { return pattern.Matches(letters); });
}
bool CleanSpeakFilter::HidesBadWord(const std::string& inputText) {
  std::u32string apart = engine::Characters(inputText);
  std::ranges::replace_if(apart, [](char32_t c) { return !engine::IsLetter(c); }, U' ');
  const std::string words = engine::FromCharacters(apart);
  return IsContainsBadWord(inputText) || (words != inputText && IsContainsBadWord(words));
}
int CleanSpeakFilter::GetCountBadWord(const std::string& inputText) {
  std::string letters;
  size_t count = 0;
  if (!Prepare(inputText, letters)) return 0;
  for (const engine::Pattern& pattern : BadWordPatterns) count += pattern.Find(letters).size();
  return int(count);
}
std::string CleanSpeakFilter::FilterBadWords(const std::string& inputText, const std::string& badWordSymbol) {
  std::string text;
  if (!Prepare(inputText, text)) return inputText;
  for (const engine::Pattern& pattern : BadWordPatterns) {
    std::vector<engine::Pattern::Match> matches = pattern.Find(text);
    for (auto match = matches.rbegin(); match != matches.rend(); ++match) {  // from the end, since lengths may change
      std::string mask;
      size_t length = match->End - match->Begin;
      for (size_t i = engine::UnitCount(std::string_view(text).substr(match->Begin, length)); i > 0; --i)
        mask += badWordSymbol;
      text.replace(match->Begin, length, mask);
    }
  }
  return text;
}

}  // namespace CleanSpeak
