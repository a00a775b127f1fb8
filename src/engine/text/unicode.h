#pragma once
// Text as people see it. All texts are UTF-8. Limits for what players write count 16-bit units, as peers and the
// chat do.
#include <array>
#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

constexpr char32_t DamagedCharacter = 0xFFFD;

// Takes the first character off the text; DamagedCharacter for each byte that belongs to none.
char32_t TakeCharacter(std::string_view& text);
void AppendCharacter(std::string& text, char32_t character);
std::u32string Characters(std::string_view text);
std::string FromCharacters(std::u32string_view characters);

bool ValidText(std::string_view text);
std::string CleanText(std::string_view text);  // damaged bytes replaced
size_t CharacterCount(std::string_view text);
size_t UnitCount(std::string_view text);                          // in 16-bit units
std::string_view FirstUnits(std::string_view text, size_t most);  // never cuts a character in two
std::string_view FirstCharacters(std::string_view text, size_t most);

bool IsLetter(char32_t character);
bool IsDigit(char32_t character);
bool IsSpace(char32_t character);
std::string_view Trim(std::string_view text);
bool IsBlank(std::string_view text);

// In the manner of no particular language; Capitalized changes only the first letter.
std::string ToLower(std::string_view text);
std::string ToUpper(std::string_view text);
std::string Capitalized(std::string_view text);
bool EqualsIgnoringCase(std::string_view a, std::string_view b);
bool ContainsIgnoringCase(std::string_view text, std::string_view part);

// Two texts that people may take for each other have one of these in common, in spite of other alphabets, spaces and
// invisible characters. The first ignores large and small letters; in the second a large I looks like a small l.
std::array<std::string, 2> LooksOf(std::string_view text);

// The order in which people look for names, in the current culture: negative, 0 or positive.
int CompareNames(std::string_view a, std::string_view b);

// A regular expression. Cyrillic letters are word characters like Latin ones.
class Pattern {
 public:
  struct Match {
    size_t Begin, End;  // bytes
  };
  Pattern() = default;
  explicit Pattern(std::string_view expression, bool ignoreCase = false);
  bool Valid() const { return m_Expression != nullptr; }  // an invalid pattern matches nothing

  bool Matches(std::string_view text) const;  // anywhere in the text
  std::vector<Match> Find(std::string_view text) const;
  std::string Replace(std::string_view text, std::string_view with) const;  // $1 inserts a group

 private:
  std::shared_ptr<void> m_Expression;
};

}  // namespace engine
