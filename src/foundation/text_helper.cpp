/*
 * Builds the strings that players see: rich-text tags around a text, ready notices about money,
 * fuel, fines and races, and texts that come from configuration. The Markup methods only wrap what
 * they are given, so they can be nested. The notices translate a key, fill in values through
 * TranslateWith where there are some, and may colour the result. UniversalString holds a fixed
 * text or a key to translate, and UniversalStringFormat adds arguments to one; both are read and
 * written as JSON through the table in TextOrRecord. A pattern that can't be filled is logged and
 * shown raw.
 */
#include "foundation/text_helper.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/core/log.h"
#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "engine/types/document.h"
#include "foundation/extensions.h"
#include "foundation/time_formatter.h"

namespace Kelto::Utils {

using engine::FormatValue;
using engine::Translate;

std::string TextHelper::GetSpriteText(std::string_view name) { return fmt::format("<sprite name={}>", name); }
std::string TextHelper::GetSpriteText(int index) { return fmt::format("<sprite={}>", index); }
// Gives the length of the tag at the start of `text` if it is one that a name may contain,
// otherwise 0. Accepted are the Premium sprite, a closing colour tag and an opening one with six
// hex digits. "<color=#FF0000>Al" gives 15: 8 for the opening, 6 digits and the bracket.
size_t TextHelper::NameMark(std::string_view text) {
  for (std::string_view mark : {"<sprite name=Premium>", "</color>"})
    if (text.starts_with(mark)) return mark.size();
  constexpr std::string_view color = "<color=#";
  constexpr size_t digitsEnd = color.size() + 6;
  if (!text.starts_with(color) || text.size() <= digitsEnd ||
      text.find_first_not_of("0123456789ABCDEFabcdef", color.size()) < digitsEnd)
    return 0;
  // An alpha value is accepted only when it is FF in capitals, so a tag can't make a name
  // transparent. "<color=#FF0000FF>" gives 17, "<color=#FF000080>" gives 0.
  for (std::string_view end : {">", "FF>"})
    if (text.substr(digitsEnd).starts_with(end)) return digitsEnd + end.size();
  return 0;
}
// Copies the tags that NameMark accepts and disarms the rest by replacing their opening bracket:
// "<b>Al" becomes "&lt;b>Al". A line feed becomes a space, so the name stays on one line. Working
// byte by byte doesn't harm UTF-8, whose multi-byte characters contain neither of these two bytes.
std::string TextHelper::SafeName(std::string_view richName) {
  std::string safe;
  while (!richName.empty()) {
    const size_t mark = NameMark(richName);
    const char first = richName.front();
    if (mark)
      safe += richName.substr(0, mark);
    else if (first == '<')
      safe += "&lt;";
    else
      safe += first == '\n' ? ' ' : first;
    // At least one byte is consumed in each round, also when there is no mark, or the loop would
    // not end.
    richName.remove_prefix(std::max<size_t>(mark, 1));
  }
  return safe;
}
std::string TextHelper::MarkupBoldText(std::string_view text) { return fmt::format("<b>{}</b>", text); }
std::string TextHelper::MarkupItalicText(std::string_view text) { return fmt::format("<i>{}</i>", text); }
std::string TextHelper::MarkupSizePercentText(std::string_view text, float percent) {
  return fmt::format("<size={}%>{}</size>", engine::NumberText(percent), text);
}
std::string TextHelper::MarkupSizeText(std::string_view text, float fontSize) {
  return fmt::format("<size={}>{}</size>", engine::NumberText(fontSize), text);
}
std::string TextHelper::ColorToHtmlStringRGBA(const engine::Color& color) {
  // Clamping keeps each channel at two digits: a brightness of 2 gives FF, where 510 would print
  // as 1FE and shift the digits after it. A channel of 0.2 gives 51, printed as 33.
  auto byte = [](float channel) { return engine::RoundToInt(engine::Clamp01(channel) * 255); };
  return fmt::format("#{:02X}{:02X}{:02X}{:02X}", byte(color.r), byte(color.g), byte(color.b), byte(color.a));
}
std::string TextHelper::MarkupColorText(std::string_view text, std::string_view color) {
  return fmt::format("<color={}>{}</color>", color, text);
}
std::string TextHelper::MarkupColorText(std::string_view text, const engine::Color& color) {
  return MarkupColorText(text, ColorToHtmlStringRGBA(color));
}
std::string TextHelper::MarkupGradientText(std::string_view text, std::string_view gradientPreset) {
  return fmt::format("<gradient={}>{}</gradient>", gradientPreset, text);
}
std::string TextHelper::MarkupStrikethroughText(std::string_view text) { return fmt::format("<s>{}</s>", text); }
// The colour encloses only the opening strikethrough tag and is closed before the text begins, so
// the text keeps its own colour.
std::string TextHelper::MarkupStrikethroughText(std::string_view text, std::string_view color) {
  return fmt::format("<color={}><s></color>{}</s>", color, text);
}
std::string TextHelper::MarkupStrikethroughText(std::string_view text, const engine::Color& color) {
  return MarkupStrikethroughText(text, ColorToHtmlStringRGBA(color));
}
std::string TextHelper::MarkupStrikethroughAndColorText(std::string_view text, const engine::Color& colorText,
                                                        const engine::Color& colorStrikethrough) {
  return MarkupStrikethroughAndColorText(text, ColorToHtmlStringRGBA(colorText),
                                         ColorToHtmlStringRGBA(colorStrikethrough));
}
std::string TextHelper::MarkupStrikethroughAndColorText(std::string_view text, std::string_view colorText,
                                                        std::string_view colorStrikethrough) {
  // The text gets its colour first and the line is put around it, which keeps the two colour tags
  // side by side instead of nested.
  return MarkupStrikethroughText(MarkupColorText(text, colorText), colorStrikethrough);
}

// A translation may lack the values that the code passes, or want more: then its text is shown as it is.
template <class... A> static std::string TranslateWith(std::string_view term, const A&... values) {
  const std::string& pattern = Translate(term);
  try {
    return engine::FormatText(pattern, values...);
  } catch (const engine::FormatError& error) {
    // The log names the term, not only the error, so that the damaged translation can be found.
    // Exceptions of other types pass through to the caller.
    engine::LogError("The text of {} is damaged: {}", term, error.what());
    return pattern;
  }
}

// The currency's name is also the name of its sprite. A cost of 50 in "Gold" gives "<sprite
// name=Gold> 50" with the icon on the left and "50 <sprite name=Gold>" otherwise.
static std::string CurrencyValue(int cost, std::string_view currency, bool leftIcon, const char* space) {
  const std::string icon = TextHelper::GetSpriteText(currency), amount = std::to_string(cost);
  return leftIcon ? icon + space + amount : amount + space + icon;
}
std::string TextLocalizePresets::GetCurrencyValueText(int cost, std::string_view currency, bool leftIcon) {
  return CurrencyValue(cost, currency, leftIcon, " ");
}
std::string TextLocalizePresets::GetCurrencyValueTextWithoutSpace(int cost, std::string_view currency, bool leftIcon) {
  return CurrencyValue(cost, currency, leftIcon, "");
}
// The {0} in the key is part of its name and is looked up as it stands; the placeholder that gets
// filled is the one in the translation. The cost arrives there as finished text, icon included.
std::string TextLocalizePresets::GetSpentCurrencyText(int cost, std::string_view currency) {
  return TextHelper::MarkupColorText(
      TranslateWith("key_spent_currency_{0}_notify", GetCurrencyValueText(cost, currency)), engine::Color{1, 0, 0, 1});
}
std::string TextLocalizePresets::GetEarnedCurrencyText(int cost, std::string_view currency) {
  return TextHelper::MarkupColorText(
      TranslateWith("key_earned_currency_{0}_notify", GetCurrencyValueText(cost, currency)), engine::Color{0, 1, 0, 1});
}
std::string TextLocalizePresets::GetPaymentRequirementText(std::string_view target, int cost,
                                                           std::string_view currency) {
  return GetPaymentRequirementText(target, GetCurrencyValueText(cost, currency));
}
// Takes the cost as text, so that it can also be something other than an amount of currency. The
// overload above formats its amount and ends here.
std::string TextLocalizePresets::GetPaymentRequirementText(std::string_view target, std::string_view cost) {
  return TranslateWith("key_payment_requirement_{0}_{1}_notify", target, cost);
}
std::string TextLocalizePresets::GetInsufficientFundsText(const engine::Color& color) {
  return TextHelper::MarkupColorText(Translate("key_insufficient_funds"), color);
}
std::string TextLocalizePresets::GetGasolineEmptyText() { return Translate("key_fuel_empty_notify"); }
std::string TextLocalizePresets::GetNitroEmptyText() { return Translate("key_nitro_empty_notify"); }
std::string TextLocalizePresets::GetElectroEmptyText() { return Translate("key_battery_empty_notify"); }
std::string TextLocalizePresets::GetFinePaidText() { return Translate("key_fine_paid_notify"); }
std::string TextLocalizePresets::GetFineAlreadyText() { return Translate("key_fine_already_notify"); }
std::string TextLocalizePresets::GetFineExemptText() { return Translate("key_fine_exempt_notify"); }
// The duration is turned into text before it is filled in, so a translation can place it but not
// choose its units.
std::string TextLocalizePresets::GetFineRetryText(int64_t seconds) {
  return TranslateWith("key_fine_retry_notify", TimeFormatter::FormatTime(seconds));
}
std::string TextLocalizePresets::GetFineAmountText(int fine, std::string_view currency) {
  return TranslateWith("key_fine_amount_notify", GetCurrencyValueTextWithoutSpace(fine, currency, false));
}
std::string TextLocalizePresets::GetRaceStartText() { return Translate("key_race_start_notify"); }
std::string TextLocalizePresets::GetRaceCountdownText(int countdown) {
  return TranslateWith("key_race_countdown_notify", countdown);
}
std::string TextLocalizePresets::GetRaceReadyToStartText() { return Translate("key_race_ready_to_start_notify"); }
std::string TextLocalizePresets::GetRaceBeforeText() { return Translate("key_race_before_notify"); }
std::string TextLocalizePresets::GetRaceNotEnoughPlayersText() { return Translate("key_race_not_enough_notify"); }
std::string TextLocalizePresets::GetRaceJoinText() { return Translate("key_race_join_notify"); }
std::string TextLocalizePresets::GetRaceGoText() { return Translate("key_race_go_notify"); }

// Handles formats such as "k" or "k2", which show a number in thousands; others, and values that
// aren't numbers, go to the value's own formatting. No unit letter is added, so the surrounding
// text has to bring it.
std::string KiloFormatter::Format(std::string_view format, const FormatValue& value) const {
  bool kilo = !format.empty() && (format[0] == 'k' || format[0] == 'K');
  // The value is written in the invariant culture, so that reading it back doesn't depend on the
  // decimal mark of the player's language.
  auto number = kilo ? engine::ParseNumber(value.Text({}, engine::Culture::Invariant())) : std::nullopt;
  if (!number) return value.Text(format);
  // The digit after the k is the number of decimals, from 0 to 9; without a usable one it is 1.
  int decimals = int(engine::ParseInteger(format.substr(1), 0, 9).value_or(1));
  double scale = std::pow(10.0, decimals);
  // Rounds down, so that 999 with "k" shows 0.9 and not a full thousand. 1567 with "k2" becomes
  // 156.7, then 156, then 1.56. The # places leave out trailing zeros: 2000 shows as 2.
  return FormatValue(std::floor(*number * scale / 1000) / scale).Text("0." + std::string(size_t(decimals), '#'));
}

// The compare and write functions below walk these lists, so a member that is missing from them is
// neither compared nor written.
DESCRIBE(UniversalString) { FIELDS(_type, _defaultString, _localizedString); }
DESCRIBE(UniversalStringFormat) { FIELDS(_universalString, _arguments); }

// A record like any other, which may also be written as one text.
template <class T> static const engine::CustomValue& TextOrRecord() {
  // One table for each T, built at the first use. Its functions get untyped pointers and cast
  // them, so they may be used only on objects that really are a T.
  static const engine::CustomValue custom{
      "text", [](void* to, const void* from) { *static_cast<T*>(to) = *static_cast<const T*>(from); },
      [](const void* a, const void* b) {
        // Equal means that every described field is equal, each compared by its own type's rule at
        // its offset in the object.
        return std::ranges::all_of(T::StaticType().Fields, [=](const engine::Field& field) {
          return SameValue(static_cast<const char*>(a) + field.Offset, static_cast<const char*>(b) + field.Offset,
                           *field.Value);
        });
      },
      [](void* to, const engine::JsonValue& from, engine::FieldReader& reader) {
        if (from.IsRecord()) {
          // The term is checked before the record is read, so a bad one is reported while the
          // target still has its old value.
          const engine::JsonValue& term = from["localizedString"];
          if (std::string fault = engine::FaultOfTerm(term.AsString()); !fault.empty())
            return reader.Report(term, fault);
          return reader.ReadRecord(to, T::StaticType(), from);
        }
        if (!from.IsString()) return reader.Report(from, "wanted a term, or a text that begins with '='");
        // A leading '=' marks fixed text and is cut off; everything else is a term and must pass
        // the check. "=Go" shows Go as it is, "key_race_go_notify" is translated, and "==" gives a
        // single '='.
        const std::string& text = from.AsString();
        if (!text.starts_with('='))
          if (std::string fault = engine::FaultOfTerm(text); !fault.empty()) return reader.Report(from, fault);
        *static_cast<T*>(to) = T(text.starts_with('=') ? UniversalString(text.substr(1)) : UniversalString::Term(text));
        return true;
      },
      [](const void* from, std::string& to) {
        // The first field is preceded by the opening brace and the later ones by a comma, because
        // the exchange swaps the separator after its first use. The result is always a record,
        // even for a value that was read from the short text form.
        const char* separator = "{";
        for (const engine::Field& field : T::StaticType().Fields) {
          to += fmt::format("{}\"{}\":", std::exchange(separator, ","), field.ShortName);
          engine::WriteValue(to, static_cast<const char*>(from) + field.Offset, *field.Value, engine::PlainFormat);
        }
        to += '}';
      }};
  return custom;
}
const engine::CustomValue& UniversalString::Custom() { return TextOrRecord<UniversalString>(); }
const engine::CustomValue& UniversalStringFormat::Custom() { return TextOrRecord<UniversalStringFormat>(); }

// Only the term is stored. The translation is looked up at each ToString, so the text follows a
// change of language.
UniversalString UniversalString::Term(std::string term) {
  UniversalString text;
  text._type = StringType::Localized;
  text._localizedString = std::move(term);
  return text;
}
std::string UniversalString::ToString() const {
  if (_type == StringType::Default) return _defaultString;
  // A type that is neither of the two, for instance from damaged data, shows as ERROR instead of
  // failing.
  return _type == StringType::Localized ? Translate(_localizedString) : "ERROR";
}
std::string UniversalString::FormatWithArgs(std::span<const FormatValue> arguments,
                                            const engine::CustomFormatter* provider) const {
  std::string format = ToString();
  // An empty text has nothing to fill, so it returns before the formatter or the log is involved.
  if (format.empty()) return {};
  try {
    // The catch below takes every standard exception, which includes those thrown by a custom
    // provider. The player then sees the unfilled pattern.
    return engine::FormatValues(format, arguments, engine::Culture::Current(), provider);
  } catch (const std::exception&) {
    std::string message = fmt::format("Error Format Target!!! Text: \"{}\"; Args Count: {}", format, arguments.size());
    for (size_t i = 0; i < arguments.size(); ++i) {
      std::string text = arguments[i].Text();
      // An argument without text is listed as Null, since an empty place in the log would be easy
      // to overlook.
      message += fmt::format("\nArg ({}) - {}", i, text.empty() ? "Null" : text);
    }
    engine::LogError("{}", message);
    return format;
  }
}

// The stored arguments are resolved at each call and passed on as texts, even when they look like
// numbers. KiloFormatter can cope with that because it parses the number from the text.
std::string UniversalStringFormat::ToString(const engine::CustomFormatter* provider) const {
  std::vector<FormatValue> values;
  for (const UniversalString& argument : _arguments) values.emplace_back(argument.ToString());
  return FormatWithArgs(values, provider);
}
// Uses the caller's arguments in place of the stored ones. Without a text to fill, the result is
// ERROR.
std::string UniversalStringFormat::FormatWithArgs(std::span<const FormatValue> arguments,
                                                  const engine::CustomFormatter* provider) const {
  return _universalString ? _universalString->FormatWithArgs(arguments, provider) : "ERROR";
}

// Spaces around the name are ignored, and a name that the engine doesn't know counts as English.
std::string LanguageHelper::ToLanguageCode(std::string_view languageName) {
  std::string code = engine::FindLanguageCode(engine::Trim(languageName));
  return code.empty() ? "en" : code;
}
// The whole code is compared without regard to case: "RU" matches, but a code with a region such
// as "ru-RU" doesn't.
bool LanguageHelper::IsCisLanguage(std::string_view languageCode) {
  constexpr std::string_view cisLangs[] = {"ru", "uk", "be", "kk", "ky", "uz", "tt", "tk", "az", "hy", "ka"};
  return std::any_of(std::begin(cisLangs), std::end(cisLangs),
                     [&](std::string_view code) { return engine::EqualsIgnoringCase(code, languageCode); });
}

}  // namespace Kelto::Utils
