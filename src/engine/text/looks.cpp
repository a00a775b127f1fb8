// Only servers compare looks. In a file of its own this code keeps ICU's tables for it out of the page.
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/uspoof.h>

#include <memory>

#include "engine/text/unicode.h"

namespace engine {

// Returns the visible part of a text: one space for any number of blanks, and no invisible characters.
static icu::UnicodeString Seen(std::string_view text) {
  constexpr UChar32 emptyBraille = 0x2800;
  icu::UnicodeString seen;
  bool isAfterSpace = true;
  for (char32_t character : Characters(text)) {
    const UChar32 c = UChar32(character);
    if (u_hasBinaryProperty(c, UCHAR_DEFAULT_IGNORABLE_CODE_POINT)) continue;
    const bool isSpace = u_isUWhiteSpace(c) || c == emptyBraille;
    if (isSpace && isAfterSpace) continue;
    seen.append(isSpace ? UChar32(' ') : c);
    isAfterSpace = isSpace;
  }
  return seen.trim();
}

std::array<std::string, 2> LooksOf(std::string_view text) {
  static const std::unique_ptr<USpoofChecker, decltype(&uspoof_close)> checker = [] {
    UErrorCode status = U_ZERO_ERROR;
    return std::unique_ptr<USpoofChecker, decltype(&uspoof_close)>(uspoof_open(&status), &uspoof_close);
  }();
  auto skeleton = [](const icu::UnicodeString& of) {
    UErrorCode status = U_ZERO_ERROR;
    icu::UnicodeString result;
    uspoof_getSkeletonUnicodeString(checker.get(), 0, of, result, &status);
    return U_SUCCESS(status) ? result : of;
  };
  UErrorCode status = U_ZERO_ERROR;
  const icu::UnicodeString seen = Seen(text);
  const icu::Normalizer2* folding = icu::Normalizer2::getNFKCCasefoldInstance(status);
  std::array<std::string, 2> looks;
  skeleton(U_SUCCESS(status) ? folding->normalize(seen, status) : seen).toUTF8String(looks[0]);
  skeleton(seen).foldCase().toUTF8String(looks[1]);
  return looks;
}

}  // namespace engine
