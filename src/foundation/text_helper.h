#pragma once
// Texts for players: rich-text tags, the game's recurring notices, and texts that designers set either as they are or
// as a term to translate.
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/math/vector.h"
#include "engine/text/format.h"
#include "engine/types/type.h"

namespace Kelto::Utils {

struct TextHelper {  // the Markup functions don't escape their text
  static std::string GetSpriteText(std::string_view name);
  static std::string GetSpriteText(int index);
  // The length of the mark at the start of the text, if players' names may have it: an opaque colour, the end of a
  // colour, or the sign of premium players. Otherwise 0.
  static size_t NameMark(std::string_view text);
  // Returns another player's decorated name without any marks that don't belong to names.
  static std::string SafeName(std::string_view richName);
  static std::string MarkupBoldText(std::string_view text);
  static std::string MarkupItalicText(std::string_view text);
  static std::string MarkupSizePercentText(std::string_view text, float percent);
  static std::string MarkupSizeText(std::string_view text, float fontSize);
  static std::string ColorToHtmlStringRGBA(const engine::Color& color);  // "#RRGGBBAA"
  static std::string MarkupColorText(std::string_view text, std::string_view color);
  static std::string MarkupColorText(std::string_view text, const engine::Color& color);
  static std::string MarkupGradientText(std::string_view text, std::string_view gradientPreset);
  static std::string MarkupStrikethroughText(std::string_view text);
  // The line takes the colour, the text keeps its own.
  static std::string MarkupStrikethroughText(std::string_view text, std::string_view color);
  static std::string MarkupStrikethroughText(std::string_view text, const engine::Color& color);
  static std::string MarkupStrikethroughAndColorText(std::string_view text, std::string_view colorText,
                                                     std::string_view colorStrikethrough);
  static std::string MarkupStrikethroughAndColorText(std::string_view text, const engine::Color& colorText,
                                                     const engine::Color& colorStrikethrough);
};

struct TextLocalizePresets {
  static std::string GetCurrencyValueText(int cost, std::string_view currency, bool leftIcon = true);
  static std::string GetCurrencyValueTextWithoutSpace(int cost, std::string_view currency, bool leftIcon = true);
  static std::string GetSpentCurrencyText(int cost, std::string_view currency);   // red
  static std::string GetEarnedCurrencyText(int cost, std::string_view currency);  // green
  static std::string GetPaymentRequirementText(std::string_view target, int cost, std::string_view currency);
  static std::string GetPaymentRequirementText(std::string_view target, std::string_view cost);
  static std::string GetInsufficientFundsText(const engine::Color& color = {});
  static std::string GetGasolineEmptyText();
  static std::string GetNitroEmptyText();
  static std::string GetElectroEmptyText();
  static std::string GetFinePaidText();
  static std::string GetFineAlreadyText();
  static std::string GetFineExemptText();
  static std::string GetFineRetryText(int64_t seconds);
  static std::string GetFineAmountText(int fine, std::string_view currency = "Soft");
  static std::string GetRaceStartText();
  static std::string GetRaceCountdownText(int countdown);
  static std::string GetRaceReadyToStartText();
  static std::string GetRaceBeforeText();
  static std::string GetRaceNotEnoughPlayersText();
  static std::string GetRaceJoinText();
  static std::string GetRaceGoText();
};

// In patterns: {0:k} shows thousands, {0:k2} with up to two decimals; rounded down.
class KiloFormatter final : public engine::CustomFormatter {
 public:
  std::string Format(std::string_view format, const engine::FormatValue& value) const override;
};

// In content, "quest_first" is a term to translate, and "=First quest" is plain text. Content may also set the fields.
class UniversalString {
  CLASS(UniversalString, void)
 public:
  static const engine::CustomValue& Custom();
  enum class StringType : int32_t { Default = 0, Localized = 1 };
  UniversalString() = default;
  explicit UniversalString(std::string text) : _defaultString(std::move(text)) {}
  static UniversalString Term(std::string term);

  std::string ToString() const;
  // When the values don't fit the pattern, that is logged and the pattern comes back as it is.
  std::string FormatWithArgs(std::span<const engine::FormatValue> arguments,
                             const engine::CustomFormatter* provider = nullptr) const;
  std::string Format(const engine::FormatValue& argument) const { return FormatWithArgs({&argument, 1}); }
  bool Empty() const { return _defaultString.empty() && _localizedString.empty(); }

 private:
  StringType _type = StringType::Default;
  std::string _defaultString, _localizedString;
};
ENUM(UniversalString::StringType, Default, Localized)

class UniversalStringFormat {  // a text together with the values that it shows
  CLASS(UniversalStringFormat, void)
 public:
  static const engine::CustomValue& Custom();
  UniversalStringFormat() = default;
  explicit UniversalStringFormat(UniversalString text) : _universalString(std::move(text)) {}
  std::string ToString(const engine::CustomFormatter* provider = nullptr) const;
  std::string FormatWithArgs(std::span<const engine::FormatValue> arguments,
                             const engine::CustomFormatter* provider = nullptr) const;

 private:
  std::optional<UniversalString> _universalString;
  std::vector<UniversalString> _arguments;
};

struct LanguageHelper {
  static std::string ToLanguageCode(std::string_view languageName);  // "en" for an unknown one
  static bool IsCisLanguage(std::string_view languageCode);
};

}  // namespace Kelto::Utils

namespace Drav {
using Kelto::Utils::KiloFormatter;
using Kelto::Utils::LanguageHelper;
using Kelto::Utils::TextHelper;
using Kelto::Utils::TextLocalizePresets;
using Kelto::Utils::UniversalString;
using Kelto::Utils::UniversalStringFormat;
}  // namespace Drav
