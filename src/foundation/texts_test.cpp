/*
 * Checks the text helpers of the foundation code by comparing their results with exact strings and
 * numbers: durations and clocks, sizes and prices, dates, rich text, translated terms and links.
 * The cases share one global localization, so those that need translated texts first call
 * UseEnglish, which fills it once and selects English. Expected unit names come from the small
 * tables given there, until the last case loads the real content texts. Failures that should be
 * reported are caught with a log capture and looked up by message.
 */
#include <doctest/doctest.h>

#include "engine/core/log.h"
#include "engine/text/localization.h"
#include "engine/types/document.h"
#include "foundation/text_helper.h"
#include "foundation/time_formatter.h"
#include "foundation/utility.h"

using namespace Drav;
using engine::LogCapture;

namespace {

// Can be called at the start of any case: the size check keeps the languages and texts from being
// added twice, while the language is selected on each call, whatever an earlier case left behind.
void UseEnglish() {
  if (engine::localization.Languages().size() < 2) {
    engine::localization.AddLanguage({"en", "English", "English", ""});
    engine::localization.AddLanguage({"ru", "Russian", "Русский", ""});
    // The full day forms read "day", "days2" and "days3" so that a check can tell which plural
    // form was chosen.
    engine::localization.AddTexts("en", R"({
      "key_time_formatter_short_day": "d", "key_time_formatter_short_hour": "h",
      "key_time_formatter_short_minute": "m", "key_time_formatter_short_second": "s",
      "key_time_formatter_full_day_1": "day", "key_time_formatter_full_day_2": "days2",
      "key_time_formatter_full_day_3": "days3", "key_symbol_second": "s", "key_symbol_minute_short": "m",
      "key_symbol_minute": "min", "key_symbol_hour": "h", "key_symbol_day": "d",
      "key_spent_currency_{0}_notify": "Spent {0}", "key_fine_retry_notify": "Again in {0}" })",
                                  "test");
    engine::localization.AddTexts("ru", R"({ "key_time_formatter_short_second": "с" })", "test");
  }
  engine::localization.SetLanguage("en");
}

}  // namespace

// Each row gives seconds and the expected text, then the compression, the units allowed and the
// units whose zeros may show. 86700 seconds are 1 day and 5 minutes, so the three levels treat the
// empty hours differently: two parts end at "<1h", three go on to "5m", and no compression drops
// the hours without a mark.
TEST_CASE("countdowns show the largest parts, and mark what they leave out") {
  UseEnglish();
  using F = TimeFormatter;
  using C = F::TimeComponents;
  struct Case {
    int64_t Seconds;
    const char* Text;
    F::CompressionLevel Compression = F::CompressionLevel::Strong;
    C Components = C::All, Zeros = C::None;
  };
  for (const Case& c : {
           // The first row names its type so that the list's type can be deduced; the other rows
           // may then be plain braces.
           Case{0, "0s"},
           {-5, "0s"},
           {300, "5m", F::CompressionLevel::Medium, C(int(C::Hours) | int(C::Minutes)), C::Hours},
           {0, "0h", F::CompressionLevel::Strong, C(int(C::Days) | int(C::Hours))},
           {59, "59s"},
           {90061, "1d 1h"},
           {86700, "1d <1h"},
           {86700, "1d <1h 5m", F::CompressionLevel::Medium},
           {86700, "1d 5m", F::CompressionLevel::None},
           {90061, "1d 1h 1m 1s", F::CompressionLevel::None},
           {3599, "60m", F::CompressionLevel::Strong, C(int(C::Hours) | int(C::Minutes))},
           {86400, "1d 0h", F::CompressionLevel::Strong, C::All, C::Hours},
           {7200, "120m", F::CompressionLevel::Strong, C::Minutes},
       }) {
    // One check serves the whole table, so a failure prints the seconds to show which row it was.
    CAPTURE(c.Seconds);
    CHECK(F::FormatTime(c.Seconds, F::Format::Short, c.Components, c.Zeros, c.Compression) == c.Text);
  }
  // 12 ends in 2 but takes the third form, because 11 to 19 are an exception; 23 takes the second
  // form by its last digit.
  for (auto [days, text] : {std::pair{21, "21 day"}, {12, "12 days3"}, {23, "23 days2"}, {25, "25 days3"}})
    CHECK(F::FormatTime(days * 86400, F::Format::Full) == text);
  // The English "s" is already cached by the rows above, so this also proves that a change of
  // language empties the cache. English is then set back, since the localization is shared.
  engine::localization.SetLanguage("ru");
  CHECK(F::FormatTime(5) == "5с");
  engine::localization.SetLanguage("en");
}

TEST_CASE("clocks, sizes and prices") {
  UseEnglish();
  CHECK(TimeHelper::ValueToTime(5) == "05");
  // 93785 seconds are 1 day, 2 hours, 3 minutes and 5 seconds. The next checks differ in what
  // happens to days: 90000 seconds lose theirs in a full-hour clock, while 93665 count on to 26
  // hours.
  CHECK(TimeHelper::ValueToTime(93785) == "01:02:03:05");
  CHECK(TimeHelper::ValueToTimeWithLeadingMinutes(5.9) == "00:05");
  CHECK(TimeHelper::ValueToTimeFullHour(90000) == "01:00:00");
  CHECK(TimeHelper::ValueToTimeSeparateFullHour(93665) == "26:01:05");
  CHECK(TimeHelper::ValueToTimeSeparateFullHourWithZero(0.5f) == ".5");
  CHECK(TimeHelper::ValueToApproxTime(90000) == "1d 1h");
  CHECK(TimeHelper::ValueToApproxTime(172800) == "2d");
  CHECK(DurationPreset(0, 1, 1, 0, 0, 0).TotalSeconds() == 31 * 86400);
  // 200 years are about 6.3 billion seconds, more than 32 bits hold, so the sum has to be made in
  // 64 bits.
  CHECK(DurationPreset(200, 0, 0, 0, 0, 0).TotalSeconds() == 200 * 31536000LL);
  CHECK(DurationPreset(int64_t(31536000 + 2592000 * 2 + 61)) == DurationPreset(1, 2, 0, 0, 1, 1));

  CHECK(Utility::FormatTimeCompact(59) == "59s");
  CHECK(Utility::FormatTimeCompact(3599) == "59m 59s");
  CHECK(Utility::FormatTimeCompact(86400) == "1d");
  CHECK(Utility::FormatTimeCompact(90000) == "1d 1h");
  // 5430 seconds are 1 hour, 30 minutes and 30 seconds: two parts remain, here without their unit
  // letters.
  CHECK(Utility::FormatTimeCompact(5430, false) == "1 30");
  CHECK(Utility::FormattingSeconds(0.25f) == "0.3 s");
  CHECK(Utility::FormattingSeconds(179) == "3 min");
  CHECK(Utility::ConvertMillisecondsToMiutesAndMillisecondsFormat(61005) == "01:01.005");
  CHECK(Utility::ConvertSecondsToHoursFormat(360000) == "100:00:00");
  CHECK(Utility::GetHumanReadableSize(1536) == "1.5 KB");
  CHECK(Utility::GetSizeUnits(1023) == "B");
  CHECK(Utility::SecondsToCrystals(0) == 1);
  CHECK(Utility::SecondsToCrystals(41) == 3);
  CHECK(IntExtensions::ToNumberString(-1234567) == "-1 234 567");
  CHECK(FloatExtensions::ToShortString(1234.5f) == "1234.5");
  CHECK(FloatExtensions::ToShortString(3.14159f) == "3.14");
}

TEST_CASE("next days and remaining times") {
  // 1 January 2024 is a Monday, day 1, and Sunday is day 0. At 10:00 the target of 9:00 has
  // passed: with false the same day still comes back, with true the Monday a week later.
  engine::DateTime monday{2024, 1, 1, 10, 0};
  CHECK(Utility::GetNextTargetDay(monday, 1, 9, 0, false) == engine::DateTime{2024, 1, 1, 9, 0});
  CHECK(Utility::GetNextTargetDay(monday, 1, 9, 0, true) == engine::DateTime{2024, 1, 8, 9, 0});
  CHECK(Utility::GetNextTargetDay(monday, 0, 9, 0, false) == engine::DateTime{2024, 1, 7, 9, 0});
  // The exact moment gives 0, and one second later the wait runs to the next day. The second
  // argument shifts the clock by hours: 14:30 at +3 is 11:30 here, 5400 seconds after 10:00.
  CHECK(Utility::GetTimeRemaining(monday.ToUnix(), 0, 10, 0) == 0);
  CHECK(Utility::GetTimeRemaining(monday.ToUnix() + 1, 0, 10, 0) == 86399);
  CHECK(Utility::GetTimeRemaining(monday.ToUnix(), 3, 14, 30) == 5400);
  // The first call passes and starts the wait for this key, so the second one right after it must
  // fail. The order matters.
  CHECK(Utility::IsCooldownPassed("test", 1, false));
  CHECK(!Utility::IsCooldownPassed("test", 1, false));
}

TEST_CASE("rich texts, terms and links") {
  CHECK(TextHelper::SafeName("[APEX] <sprite name=Premium> <color=#FF00AAFF>Ann</color>") ==
        "[APEX] <sprite name=Premium> <color=#FF00AAFF>Ann</color>");
  // Refused here are a size tag, a colour that isn't opaque, one with digits that aren't
  // hexadecimal, and one that is never closed. Only "<" is replaced, also where it stands alone.
  CHECK(TextHelper::SafeName("<size=900>A</size> 1 < 2 <color=#FF00AA00>A <color=#GG00AA> <color=#FF00AA") ==
        "&lt;size=900>A&lt;/size> 1 &lt; 2 &lt;color=#FF00AA00>A &lt;color=#GG00AA> &lt;color=#FF00AA");
  UseEnglish();
  // The line takes the colour in force where <s> opens, so that colour is closed again before the
  // text gets its own.
  CHECK(TextHelper::MarkupStrikethroughAndColorText("9", {1, 1, 1, 1}, {1, 0, 0, 1}) ==
        "<color=#FF0000FF><s></color><color=#FFFFFFFF>9</color></s>");
  CHECK(Utility::RichTextColorize("Hi", {1, 0, 0, 1}) == "<color=#FF0000>Hi</color>");
  CHECK(TextLocalizePresets::GetCurrencyValueTextWithoutSpace(1500, "coin", false) == "1500<sprite name=coin>");
  CHECK(TextLocalizePresets::GetSpentCurrencyText(5, "Soft") == "<color=#FF0000FF>Spent <sprite name=Soft> 5</color>");
  CHECK(TextLocalizePresets::GetFineRetryText(65) == "Again in 1m 5s");

  KiloFormatter kilo;
  auto thousands = [&](const char* pattern, double value) {
    const engine::FormatValue values[] = {value};
    return UniversalString(pattern).FormatWithArgs(values, &kilo);
  };
  CHECK(thousands("{0:k}k", 1234) == "1.2k");
  CHECK(thousands("{0:k2}", 1999) == "1.99");
  // 1.15 * 100 falls just under 115 in floating point, so plain rounding down would give 1.14.
  // Below zero, down means away from zero: -1.25 becomes -1.3.
  CHECK(thousands("{0:k2}", 1150) == "1.15");
  CHECK(thousands("{0:k}", 1000) == "1");
  CHECK(thousands("{0:k}", -1250) == "-1.3");

  // Has to exist before the calls whose messages are looked up, here and for the link without a
  // scheme below.
  LogCapture log;
  CHECK(thousands("{1} of {0}", 5) == "{1} of {0}");
  CHECK(log.Contains("Error Format Target!!! Text: \"{1} of {0}\"; Args Count: 1\nArg (0) - 5"));
  CHECK(UniversalStringFormat().ToString() == "ERROR");
  engine::localization.Load("content/texts");
  engine::FieldReader reader("jobs.json");
  UniversalString name;
  // A bare string is read as a term. Reading succeeds for one that the loaded texts have and fails
  // for an unknown one, in the short form and the object form alike.
  CHECK(reader.Read(name, *engine::ParseJson(R"("key_yes")")));
  CHECK_FALSE(reader.Read(name, *engine::ParseJson(R"("quest_forgotten")")));
  CHECK_FALSE(reader.Read(name, *engine::ParseJson(R"({"type": "Localized", "localizedString": "quest_forgotten"})")));
  CHECK(LanguageHelper::ToLanguageCode(" russian ") == "ru");
  CHECK(LanguageHelper::ToLanguageCode("Klingon?") == "en");
  CHECK(LanguageHelper::IsCisLanguage("KK"));
  CHECK(!LanguageHelper::IsCisLanguage("pl"));

  // Only the host decides, whatever its case, user part or port; the same name in a path doesn't
  // count.
  CHECK(Utility::GetPlatformFromUrl("https://T.me/club?x=1") == "Telegram");
  CHECK(Utility::GetPlatformFromUrl("https://user@discord.gg:443/abc") == "Discord");
  CHECK(Utility::GetPlatformFromUrl("https://example.org/t.me") == "");
  CHECK(Utility::GetPlatformFromUrl("t.me/club") == "");
  CHECK(log.Contains("[GetPlatformFromUrl] Invalid URL: t.me/club"));
  CHECK(StringExtension::IsMatching("Wheel_FL", "wheel", MatchingMode::StartWith));
  CHECK(!StringExtension::IsMatching("Wheel_FL", "wheel", MatchingMode::StartWith, false));
}
