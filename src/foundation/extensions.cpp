#include "foundation/extensions.h"

#include "engine/text/format.h"
#include "engine/text/unicode.h"
#include "records/text_formats.h"

namespace Drav {

std::string IntExtensions::ToNumberString(int64_t value) {
  return engine::FormatNumber(value, GameConstants::STRING_FORMAT_NUMBER, GameConstants::STRING_NUMBER_FORMAT_INFO);
}
std::string FloatExtensions::ToShortString(float value) {
  return engine::FormatNumber(value, "0.##", GameConstants::STRING_NUMBER_FORMAT_INFO);
}

bool StringExtension::IsMatching(std::string_view a, std::string_view b, MatchingMode mode, bool ignoreCase) {
  if (ignoreCase) return IsMatching(engine::ToLower(a), engine::ToLower(b), mode, false);
  switch (mode) {
    case MatchingMode::Exact: return a == b;
    case MatchingMode::Contain: return a.find(b) != std::string_view::npos;
    case MatchingMode::StartWith: return a.starts_with(b);
    case MatchingMode::EndWith: return a.ends_with(b);
  }
  return false;
}

bool StringExtension::IsMatching(std::string_view a, const std::vector<std::string>& b, MatchingMode mode,
                                 int* indexMatching, bool ignoreCase) {
  int found = -1;
  for (size_t i = 0; i < b.size() && found < 0; ++i)
    if (IsMatching(a, b[i], mode, ignoreCase)) found = int(i);
  if (indexMatching) *indexMatching = found;
  return found >= 0;
}

std::string StringExtension::Replace(std::string s, const std::vector<std::string>& variants, std::string_view on) {
  if (std::find(variants.begin(), variants.end(), s) == variants.end()) return s;
  for (const std::string& variant : variants) {
    if (variant.empty()) continue;
    for (size_t at = s.find(variant); at != std::string::npos; at = s.find(variant, at + on.size()))
      s.replace(at, variant.size(), on);
  }
  return s;
}

bool StringExtension::ContainsDigits(std::string_view input) {
  while (!input.empty())
    if (engine::IsDigit(engine::TakeCharacter(input))) return true;
  return false;
}

}  // namespace Drav
