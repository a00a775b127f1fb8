#include "server/chat/names.h"

#include "foundation/text_helper.h"

namespace ChatHost {

static size_t PlaceOfAdmin(const std::string& text) {
  size_t place = text.npos;
  for (const std::string& look : engine::LooksOf(text))
    for (const char* word : {"admin", "ADMIN"})  // ADMIN may be written with a small L
      for (const std::string& lookOfWord : engine::LooksOf(word)) place = std::min(place, look.find(lookOfWord));
  return place;
}

bool LooksLikeAdmin(const std::string& name) {
  // Badminton hides the word in these spellings, but bADMINton shows it.
  static const engine::Pattern harmless("badminton|Badminton|BADMINTON");
  if (PlaceOfAdmin(harmless.Replace(name, " ")) != name.npos) return true;
  // Other signs may stand between the letters, as in A.d-m 1 i n. Then the first letter has to begin a word, so that
  // Mad Mini is allowed.
  std::string letters;
  const std::u32string characters = engine::Characters(name);
  for (size_t i = characters.size(); i-- > 0;) {
    if (!engine::IsLetter(characters[i])) continue;
    letters.insert(0, engine::FromCharacters({&characters[i], 1}));
    const bool isFirst = i == 0 || !engine::IsLetter(characters[i - 1]);
    if (isFirst && PlaceOfAdmin(letters) == 0) return true;
  }
  return false;
}

std::string ShownName(const std::string& name, const std::string& gangTag, const std::string& decorated) {
  constexpr std::pair<std::string_view, char> escaped[] = {{"&lt;", '<'}, {"&gt;", '>'}, {"&amp;", '&'}};
  std::string plain;
  for (std::string_view rest = decorated; !rest.empty();) {
    if (const size_t mark = Drav::TextHelper::NameMark(rest)) {
      rest.remove_prefix(mark);
      continue;
    }
    const auto sign = std::ranges::find_if(escaped, [&](auto& entry) { return rest.starts_with(entry.first); });
    plain += sign == std::end(escaped) ? rest.front() : sign->second;
    rest.remove_prefix(sign == std::end(escaped) ? 1 : sign->first.size());
  }
  std::string_view called = engine::Trim(plain);
  const std::string tag = gangTag.empty() ? "" : "[" + gangTag + "]";
  if (called.starts_with(tag)) called = engine::Trim(called.substr(tag.size()));
  constexpr size_t blanks = 2;  // more of them would push the name out of sight
  return called == name && plain.size() <= tag.size() + name.size() + blanks ? decorated : name;
}

}  // namespace ChatHost
