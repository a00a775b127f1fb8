/*
 * Walks UTF-8 text a character at a time and passes case, sorting and regular expressions to ICU.
 * TakeCharacter is the base of the counting, cutting and trimming: it shortens the view it is
 * given by at least one byte, so loops that run until the view is empty come to an end. Functions
 * that return a view point into the caller's text. When ICU fails, case mapping and replacing give
 * the text back unchanged, and comparing names falls back to byte order if there is no collator.
 */
#include "engine/text/unicode.h"

#include <unicode/casemap.h>
#include <unicode/coll.h>
#include <unicode/regex.h>
#include <unicode/stringoptions.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/utf8.h>

#include <map>

#include "engine/core/log.h"
#include "engine/text/culture.h"

namespace engine {

char32_t TakeCharacter(std::string_view& text) {
  // A real zero character gives 0 as well, so callers test for an empty text, not for this result.
  if (text.empty()) return 0;
  // No character takes more than four bytes, and the limit also keeps long texts within ICU's
  // 32-bit length.
  int32_t used = 0, length = int32_t(std::min<size_t>(text.size(), 4));
  UChar32 character;
  U8_NEXT(reinterpret_cast<const uint8_t*>(text.data()), used, length, character);
  // ICU may step over several bytes of a cut-off sequence. Going back to one makes each damaged
  // byte count by itself.
  if (character < 0) used = 1;
  text.remove_prefix(size_t(used));
  return character < 0 ? DamagedCharacter : char32_t(character);
}

void AppendCharacter(std::string& text, char32_t character) {
  // Halves of surrogate pairs and values past the end of Unicode have no valid UTF-8, and the
  // macro below writes without checking.
  if (character > 0x10FFFF || (character >= 0xD800 && character < 0xE000)) character = DamagedCharacter;
  uint8_t bytes[4];
  int32_t used = 0;
  U8_APPEND_UNSAFE(bytes, used, UChar32(character));
  text.append(reinterpret_cast<char*>(bytes), size_t(used));
}

std::u32string Characters(std::string_view text) {
  std::u32string characters;
  // There are never more characters than bytes, so the string needn't grow in the loop.
  characters.reserve(text.size());
  while (!text.empty()) characters += TakeCharacter(text);
  return characters;
}

std::string FromCharacters(std::u32string_view characters) {
  std::string text;
  for (char32_t character : characters) AppendCharacter(text, character);
  return text;
}

bool ValidText(std::string_view text) {
  while (!text.empty()) {
    if (uint8_t(text[0]) < 0x80) {  // nearly all of most texts
      text.remove_prefix(1);
      continue;
    }
    // Has to be asked before TakeCharacter removes the bytes, because a written U+FFFD and a
    // damaged byte both come back as DamagedCharacter.
    bool said = text.starts_with("\xEF\xBF\xBD");  // the replacement character itself is fine
    if (TakeCharacter(text) == DamagedCharacter && !said) return false;
  }
  return true;
}

std::string CleanText(std::string_view text) {
  if (ValidText(text)) return std::string(text);
  return FromCharacters(Characters(text));
}

size_t CharacterCount(std::string_view text) {
  size_t count = 0;
  for (; !text.empty(); ++count) TakeCharacter(text);
  return count;
}

size_t UnitCount(std::string_view text) {
  // Characters above U+FFFF are a pair of units in UTF-16: "a😀b" gives 1 + 2 + 1 = 4.
  size_t count = 0;
  while (!text.empty()) count += TakeCharacter(text) > 0xFFFF ? 2 : 1;
  return count;
}

std::string_view FirstUnits(std::string_view text, size_t most) {
  std::string_view rest = text;
  for (size_t units = 0; !rest.empty();) {
    // Remembers where the character begins, so that one that passes the limit is dropped whole.
    // For "a😀b" and 2 units the count goes from 1 to 3, and the result ends before the emoji.
    std::string_view before = rest;
    units += TakeCharacter(rest) > 0xFFFF ? 2 : 1;
    if (units > most) return text.substr(0, text.size() - before.size());
  }
  return text;
}

std::string_view FirstCharacters(std::string_view text, size_t most) {
  std::string_view rest = text;
  for (; most > 0 && !rest.empty(); --most) TakeCharacter(rest);
  // What was taken off the front is the result; a text with fewer characters comes back whole.
  return text.substr(0, text.size() - rest.size());
}

bool IsLetter(char32_t character) { return u_isalpha(UChar32(character)); }
bool IsDigit(char32_t character) { return u_isdigit(UChar32(character)); }
bool IsSpace(char32_t character) { return u_isUWhiteSpace(UChar32(character)); }

std::string_view Trim(std::string_view text) {
  // `begin` is set once, at the first character that isn't blank, and `end` moves behind each
  // later one, so inner blanks stay: "  x y " gives 2 and 5. A text of blanks leaves both at 0 and
  // gives an empty view.
  size_t begin = 0, end = 0;
  bool blank = true;
  for (std::string_view rest = text; !rest.empty();) {
    size_t at = text.size() - rest.size();
    if (IsSpace(TakeCharacter(rest))) continue;
    if (blank) begin = at;
    blank = false;
    end = text.size() - rest.size();
  }
  return text.substr(begin, end - begin);
}
bool IsBlank(std::string_view text) {
  while (!text.empty())
    if (!IsSpace(TakeCharacter(text))) return false;
  // An empty text counts as blank, too.
  return true;
}

static icu::StringPiece Piece(std::string_view text) { return {text.data(), int32_t(text.size())}; }

// Runs one of ICU's UTF-8 case functions into a string. The result may be longer than the text, so
// the size given to the sink is only a hint.
template <class F> static std::string MapCase(F map, std::string_view text, uint32_t options = 0) {
  std::string result;
  icu::StringByteSink<std::string> sink(&result, int32_t(text.size()));
  UErrorCode error = U_ZERO_ERROR;
  map(options, Piece(text), sink, error);
  return U_SUCCESS(error) ? result : std::string(text);
}

std::string ToLower(std::string_view text) {
  return MapCase([](uint32_t options, icu::StringPiece from, icu::ByteSink& to,
                    UErrorCode& error) { icu::CaseMap::utf8ToLower("", options, from, to, nullptr, error); },
                 text);
}
std::string ToUpper(std::string_view text) {
  return MapCase([](uint32_t options, icu::StringPiece from, icu::ByteSink& to,
                    UErrorCode& error) { icu::CaseMap::utf8ToUpper("", options, from, to, nullptr, error); },
                 text);
}
std::string Capitalized(std::string_view text) {
  // Upper case may be several letters, so the first character is mapped by itself and the rest
  // appended untouched.
  std::string_view first = FirstCharacters(text, 1);
  return ToUpper(first).append(text.substr(first.size()));
}
// Folding is for comparing, not for showing: it makes "straße" equal to "STRASSE", which lower
// case would not.
static std::string Folded(std::string_view text) {
  return MapCase([](uint32_t options, icu::StringPiece from, icu::ByteSink& to,
                    UErrorCode& error) { icu::CaseMap::utf8Fold(options, from, to, nullptr, error); },
                 text);
}
bool EqualsIgnoringCase(std::string_view a, std::string_view b) { return a == b || Folded(a) == Folded(b); }
bool ContainsIgnoringCase(std::string_view text, std::string_view part) {
  // An empty part is found in every text.
  return Folded(text).find(Folded(part)) != std::string::npos;
}

int CompareNames(std::string_view a, std::string_view b) {
  static std::map<std::string, std::unique_ptr<icu::Collator>> collators;
  const std::string& code = Culture::Current().Code;
  // Creating a collator is costly, so each culture's is kept. The entry exists even when creation
  // fails, so the warning comes once for each code.
  auto [entry, isNew] = collators.try_emplace(code);
  if (isNew) {
    UErrorCode error = U_ZERO_ERROR;
    entry->second.reset(icu::Collator::createInstance(icu::Locale(code.c_str()), error));
    if (U_FAILURE(error)) LogWarning("No order of names for the language \"{}\": {}", code, u_errorName(error));
  }
  UErrorCode error = U_ZERO_ERROR;
  // Without a collator the order is that of the bytes.
  return entry->second ? entry->second->compareUTF8(Piece(a), Piece(b), error) : a.compare(b);
}

Pattern::Pattern(std::string_view expression, bool ignoreCase) {
  UErrorCode error = U_ZERO_ERROR;
  UParseError place{};
  auto* pattern = icu::RegexPattern::compile(icu::UnicodeString::fromUTF8(Piece(expression)),
                                             ignoreCase ? uint32_t(UREGEX_CASE_INSENSITIVE) : 0u, place, error);
  if (U_FAILURE(error)) {
    LogWarning("The pattern \"{}\" is wrong at character {}: {}", expression, place.offset, u_errorName(error));
    // The member stays null, which makes Valid false and has the other methods return early.
    delete pattern;
    return;
  }
  // The shared pointer is made with the real type first, so it still deletes a RegexPattern after
  // becoming a pointer to void. Copies of a Pattern share the compiled expression.
  m_Expression = std::shared_ptr<icu::RegexPattern>(pattern);
}

// Bounded, since some expressions take forever on some texts.
static std::unique_ptr<icu::RegexMatcher> StartMatching(const std::shared_ptr<void>& expression,
                                                        const icu::UnicodeString& text) {
  UErrorCode error = U_ZERO_ERROR;
  // The matcher refers to `text` without copying it, so callers keep the string in a local
  // variable for as long as they match.
  std::unique_ptr<icu::RegexMatcher> matcher(static_cast<icu::RegexPattern*>(expression.get())->matcher(text, error));
  if (U_FAILURE(error)) return nullptr;
  // The limit counts steps of ICU's engine, not exact milliseconds. Once it is passed, the running
  // search reports an error.
  matcher->setTimeLimit(1000, error);
  return matcher;
}

bool Pattern::Matches(std::string_view text) const {
  if (!m_Expression) return false;
  auto units = icu::UnicodeString::fromUTF8(Piece(text));
  auto matcher = StartMatching(m_Expression, units);
  UErrorCode error = U_ZERO_ERROR;
  // A search that runs out of time counts as no match.
  return matcher && matcher->find(error) && U_SUCCESS(error);
}

std::vector<Pattern::Match> Pattern::Find(std::string_view text) const {
  std::vector<Match> matches;
  if (!m_Expression) return matches;
  auto units = icu::UnicodeString::fromUTF8(Piece(text));
  auto matcher = StartMatching(m_Expression, units);
  if (!matcher) return matches;
  UErrorCode error = U_ZERO_ERROR;
  std::string_view rest = text;
  size_t unit = 0;
  // ICU gives positions in 16-bit units, callers want bytes. The walk only goes forward, so the
  // text is read once for all matches, but positions must be asked in rising order. In "😀 Кот"
  // unit 3 is byte 5.
  auto byteAt = [&](int32_t wanted) {
    while (unit < size_t(wanted) && !rest.empty()) unit += TakeCharacter(rest) > 0xFFFF ? 2 : 1;
    return text.size() - rest.size();
  };
  while (matcher->find(error) && U_SUCCESS(error)) {
    // The begin is fetched in a statement of its own, before the end moves the walk on.
    size_t begin = byteAt(matcher->start(error));
    matches.push_back({begin, byteAt(matcher->end(error))});
  }
  // After an error the matches found until then are still returned.
  return matches;
}

std::string Pattern::Replace(std::string_view text, std::string_view with) const {
  if (!m_Expression) return std::string(text);
  auto units = icu::UnicodeString::fromUTF8(Piece(text));
  auto matcher = StartMatching(m_Expression, units);
  if (!matcher) return std::string(text);
  UErrorCode error = U_ZERO_ERROR;
  std::string result;
  matcher->replaceAll(icu::UnicodeString::fromUTF8(Piece(with)), error).toUTF8String(result);
  // A replacement that fails midway is discarded, so callers get all of it or their own text.
  return U_SUCCESS(error) ? result : std::string(text);
}

}  // namespace engine
