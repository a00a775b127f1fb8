/*
 * Compares formatted numbers, dates, plural words, UTF-8 helpers, regular expressions and language
 * tables with literal results, so a changed expectation here is a changed rule for callers. Most
 * cases stand alone, but SetLanguage also moves the current culture, which the localization case
 * sets back at its end. Several cases read docs/texts.md and content/texts by relative path and so
 * need the project's root as working directory. They hold the documentation and the shipped texts
 * to the same rules as the code.
 */
#include <doctest/doctest.h>

#include <filesystem>
#include <fstream>

#include "engine/core/log.h"
#include "engine/text/format.h"
#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "testing/folder.h"

using namespace engine;

TEST_CASE("numbers in pictures and named formats") {
  // The first string is the decimal sign and the second stands between thousands, as 1234.5 with
  // N1 gives "1 234.5".
  const NumberStyle plain, spaced{".", " "};
  struct Case {
    double Value;
    std::string Format, Gives;
  } cases[] = {
      {5, "00", "05"},
      {123, "00", "123"},
      {0, "#,##0", "0"},
      {999, "#,##0", "999"},
      {1234567, "#,##0", "1 234 567"},
      {-1234, "#,##0", "-1 234"},
      {1000, "#,##0", "1 000"},
      {3.14159, "0.##", "3.14"},
      {2, "0.##", "2"},
      {0.5, ".#", ".5"},
      {0, ".#", ""},
      {2.5, "0", "3"},
      {-2.5, "0", "-3"},
      {2.675, "0.00", "2.68"},
      {0.996, "0.##", "1"},
      {-0.001, "0.##", "0"},
      {0.125, "F2", "0.13"},
      {0.5, "F0", "1"},
      {1.45, "F1", "1.5"},
      {99.96, "F1", "100.0"},
      {1234.5, "N1", "1 234.5"},
      {0.256, "P0", "26%"},
      {0.1234, "P3", "12.340%"},
      {0.25, "0%", "25%"},
      {12, "#.00;(0);none", "12.00"},
      {-12, "#.00;(0);none", "(12)"},
      {0, "#.00;(0);none", "none"},
      {1500000, "0,,.0\" M\"", "1.5 M"},
      {7, "Level \\00", "Level 07"},
      {1e21, "F0", "1000000000000000000000"},
      {0.1 + 0.2, "G7", "0.3"},
      {1e-7, "", "1E-07"},
      {0.0001, "", "0.0001"},
      {123456.789, "#,##0.0", "123 456.8"},
  };
  // Halves round away from zero, and by the decimal digits a person would write: 2.675 is stored
  // as slightly less, yet "0.00" must give 2.68. A negative number that rounds to nothing loses
  // its sign, so -0.001 gives "0".
  for (auto& c : cases) {
    CAPTURE(c.Value);
    CAPTURE(c.Format);
    CHECK(FormatNumber(c.Value, c.Format, spaced) == c.Gives);
  }
  CHECK(FormatNumber(int64_t(7), "D2", plain) == "07");
  // The width of D counts digits only; the minus comes on top of it.
  CHECK(FormatNumber(int64_t(-7), "D2", plain) == "-07");
  // The lowest 64-bit number has no positive counterpart, so code that negates first and then
  // writes digits would overflow here.
  CHECK(FormatNumber(INT64_MIN, "", plain) == "-9223372036854775808");
  CHECK(FormatNumber(int64_t(255), "X4", plain) == "00FF");
  // As a double this float is 0.10000000149..., so its text has to be found at the precision of a
  // float.
  CHECK(FormatNumber(0.1f, "", plain) == "0.1");
  CHECK(FormatNumber(16777216.f, "F0", plain) == "16777216");
  // D is for whole numbers, and an unknown letter with a precision is an error, too, not literal
  // text.
  CHECK_THROWS_AS(FormatNumber(1.5, "D2", plain), FormatError);
  CHECK_THROWS_AS(FormatNumber(1.5, "k1", plain), FormatError);
  // The text of a float must lead back to exactly the same float, for tiny, huge and endless
  // fractions alike.
  for (float value : {0.1f, 1e-30f, 123456789.f, 3.4e38f, -2.f / 3})
    CHECK(float(ParseNumber(NumberText(value)).value_or(0)) == value);
}

TEST_CASE("words take the form that their number asks for") {
  struct Case {
    FormatValue Number;
    const char *Russian, *English;
  };
  // With three forms 21 goes with 1 but 11 does not, and 112 follows 12. With two forms only 1
  // itself takes the first. Fractions take the second form, and a text with grouped digits still
  // counts as a number.
  for (const Case& c : {Case{0, "очков", "points"},
                        {1, "очко", "point"},
                        {2, "очка", "points"},
                        {5, "очков", "points"},
                        {11, "очков", "points"},
                        {14, "очков", "points"},
                        {21, "очко", "points"},
                        {101, "очко", "points"},
                        {112, "очков", "points"},
                        {1.5f, "очка", "points"},
                        {"1 001", "очко", "points"},
                        {"2 000", "очков", "points"}}) {
    CAPTURE(c.Number.Text());
    // Both calls run under the same culture, so the number of forms in the pattern decides which
    // rule applies: 21 gives the first of three here, but the second of two below.
    CHECK(FormatText("{0:очко|очка|очков}", c.Number) == c.Russian);
    CHECK(FormatText("{0:point|points}", c.Number) == c.English);
  }
  for (const char* language : {"en", "ru"}) CHECK(FormatText(Culture::Of(language), "{0:N0}", 20000) == "20 000");
}

TEST_CASE("patterns with values") {
  CHECK(FormatText("{0:00}:{1:00}.{2:000}", 1, 2, 3) == "01:02.003");
  // Doubled braces stand for one literal brace, so the three in a row are a literal one and the
  // start of a value.
  CHECK(FormatText("{{{0}}} {1}{0}", "a", true) == "{a} Truea");
  // A positive width pads on the left and a negative one on the right.
  CHECK(FormatText("[{0,5}|{0,-5}]", 42) == "[   42|42   ]");
  // This is the largest unsigned 64-bit value; passing through a signed integer or a double would
  // change it.
  CHECK(FormatText("{0}", uint64_t(18446744073709551615u)) == "18446744073709551615");
  CHECK(FormatText(Culture::Of("ru"), "{0:F1}", 2.5f) == "2,5");
  CHECK(FormatText("none: {0}", FormatValue()) == "none: ");
  // One value is passed, so {1} asks for one that isn't there; the others are broken braces or
  // lack a numeric index.
  for (const char* bad : {"{1}", "{", "}", "{x}", "{0", "{}"}) {
    CAPTURE(bad);
    CHECK_THROWS_AS(FormatText(bad, 1), FormatError);
  }
  // The custom formatter sees each value's format first and hands those it doesn't know back to
  // the value, which is why 00 still gives 05.
  struct Stars : CustomFormatter {
    std::string Format(std::string_view format, const FormatValue& value) const override {
      return format == "*" ? "***" : value.Text(format);
    }
  } stars;
  const FormatValue values[] = {5};
  CHECK(FormatValues("{0:*} {0:00}", values, Culture::Invariant(), &stars) == "*** 05");
}

TEST_CASE("patterns give what docs/texts.md promises") {
  std::ifstream page("docs/texts.md");
  int tried = 0;
  for (std::string line; std::getline(page, line);) {  // | `{0:F1}` `{0:N1}` | 1234.5, 1 234.5 | ...
    std::string written = line.substr(0, line.find(" | ")), given;
    // In a line without a separator `written` is the whole line, and the limit keeps substr from
    // throwing. `promised` is then empty, and its [0] is the terminating zero, which is no digit.
    const std::string promised = line.substr(std::min(line.size(), written.size() + 3));
    if (!written.starts_with("| `{0:") || !std::isdigit(uint8_t(promised[0]))) continue;  // the others are for words
    for (size_t at = 0; (at = written.find('`', at)) != written.npos; ++at) {
      // Each pair of backticks encloses one pattern; the results are joined by ", " as the page
      // lists them: 1234.5, 1 234.5.
      const size_t end = written.find('`', at + 1);
      given +=
          (given.empty() ? "" : ", ") + FormatText(Culture::Of("en"), written.substr(at + 1, end - at - 1), 1234.5);
      at = end;
    }
    // The page has plain spaces where the formatted number may have no-break ones, which take two
    // bytes in UTF-8.
    for (size_t blank; (blank = given.find("\u00a0")) != given.npos;) given.replace(blank, 2, " ");
    CHECK(given == promised.substr(0, promised.find(" |")));
    ++tried;
  }
  // Without this a missing page or a changed table layout would pass, as no row would be compared.
  CHECK(tried >= 5);
}

TEST_CASE("texts that are numbers") {
  // Blanks around the number and one leading plus are accepted, but nothing may follow the digits.
  CHECK(ParseInteger(" +12 ") == 12);
  CHECK(ParseInteger("-12") == -12);
  CHECK_FALSE(ParseInteger("12a"));
  CHECK_FALSE(ParseInteger(""));
  CHECK_FALSE(ParseInteger("+-1"));
  // The number fits 64 bits but exceeds the given upper bound of 2147483647; it is refused, not
  // clamped.
  CHECK_FALSE(ParseInteger("3000000000", INT32_MIN, INT32_MAX));
  CHECK(ParseNumber(" 1.5e3 ") == 1500);
  // The decimal sign belongs to the number style, so the same text is refused by default and read
  // as 1.5 in the Russian one.
  CHECK_FALSE(ParseNumber("1,5"));
  CHECK(ParseNumber("1,5", Culture::Of("ru").Numbers) == 1.5);
}

TEST_CASE("dates") {
  DateTime date{2024, 2, 29, 15, 4, 5, 60};
  // The last field, 60, is milliseconds, and Unix time counts whole seconds, so it leaves no trace
  // here.
  CHECK(date.ToUnix() == 1709219045);
  CHECK(DateTime::FromUnix(1709219045) == DateTime{2024, 2, 29, 15, 4, 5});
  // Times before 1970 must round down: one second earlier is the end of the previous day.
  CHECK(DateTime::FromUnix(-1) == DateTime{1969, 12, 31, 23, 59, 59});
  // 29 February 2024 is a Thursday, so Monday counts as 1.
  CHECK(date.DayOfWeek() == 4);
  // A day that the target month lacks becomes its last one: January 31 turns into February 29, and
  // two months back into November 30 of the year before.
  CHECK(DateTime{2024, 1, 31}.AddMonths(1) == DateTime{2024, 2, 29});
  CHECK(DateTime{2024, 1, 31}.AddMonths(-2) == DateTime{2023, 11, 30});
  CHECK(FormatDate(date, "yyyy-MM-dd HH:mm:ss") == "2024-02-29 15:04:05");
  // Quoted letters are copied, so the d in '(d)' isn't the day, and fff pads the 60 milliseconds
  // to 060.
  CHECK(FormatDate(date, "d MMM yy, h:mm tt '(d)' fff", Culture::Invariant()) == "29 Feb 24, 3:04 PM (d) 060");
  CHECK(FormatDate(date, "G", Culture::Invariant()) == "02/29/2024 15:04:05");
  CHECK(FormatDate(date, "d", Culture::Of("ru")) == "29.02.2024");
  CHECK(FormatDate(date, "dddd", Culture::Of("ru")) == "четверг");
  CHECK(FormatText("{0:dd.MM.yyyy}", date) == "29.02.2024");
  CHECK(ParseDate("2024-02-29 15:04:05", "yyyy-MM-dd HH:mm:ss") == DateTime{2024, 2, 29, 15, 4, 5});
  // Parsing is strict: no February 29 in a common year, no single digit for MM, no month 13, no
  // trailing blank and no empty text.
  for (const char* bad : {"2023-02-29", "2024-2-29", "2024-13-01", "2024-01-01 ", ""}) {
    CAPTURE(bad);
    CHECK_FALSE(ParseDate(bad, "yyyy-MM-dd"));
  }
}

TEST_CASE("cultures and languages") {
  CHECK(Culture::Of("en").ShortDate == "M/d/yyyy");
  CHECK(Culture::Of("en").ShortTime == "h:mm tt");
  CHECK(Culture::Of("ru").ShortTime == "HH:mm");
  // An unknown code gives a culture with an empty code instead of an error.
  CHECK(Culture::Of("nonsense").Code.empty());
  // A language is found by its English or its own name, in large or small letters and with blanks
  // around it, or by a code with a region.
  CHECK(FindLanguageCode(" Russian ") == "ru");
  CHECK(FindLanguageCode("РУССКИЙ") == "ru");
  CHECK(FindLanguageCode("English") == "en");
  CHECK(FindLanguageCode("en-US") == "en");
  CHECK(FindLanguageCode("Klingon") == "");
}

TEST_CASE("text as people see it") {
  std::string plate = "Б 042 ЮЖ", smile = "a😀b";
  CHECK(CharacterCount(plate) == 8);
  CHECK(CharacterCount(smile) == 3);
  // The emoji lies above U+FFFF and takes two 16-bit units, so three characters make four units.
  CHECK(UnitCount(smile) == 4);
  // One unit is left after the "a", too few for the emoji, so it is left out whole.
  CHECK(FirstUnits(smile, 2) == "a");
  CHECK(FirstUnits(smile, 3) == "a😀");
  CHECK(FirstCharacters(plate, 3) == "Б 0");
  // FF never begins a character and D0 lacks its second byte; each gets a replacement of its own.
  CHECK(CleanText("a\xFF\xD0") == "a\uFFFD\uFFFD");
  CHECK_FALSE(ValidText("\xED\xA0\x80"));  // half of a pair
  CHECK(ValidText("\uFFFD ok"));
  CHECK(FromCharacters(Characters(smile + plate)) == smile + plate);
  CHECK(Trim(" \u00A0 x y\n") == "x y");
  CHECK(IsBlank(" \t\u2003"));
  // The upper case can be longer than the text: one ß becomes two letters.
  CHECK(ToUpper("ёж straße") == "ЁЖ STRASSE");
  CHECK(Capitalized("ёжик ЁЖ") == "Ёжик ЁЖ");
  CHECK(EqualsIgnoringCase("ВОЛК", "волк"));
  CHECK(ContainsIgnoringCase("Серый ВОЛК", "волк"));
  CHECK(CompareNames("Ёлка", "Жук") < 0);
  // By bytes "Banana" would come first, since capital letters have lower codes than small ones.
  CHECK(CompareNames("apple", "Banana") < 0);
}

TEST_CASE("patterns") {
  Pattern word("\\bкот\\b", true);
  CHECK(word.Matches("Чёрный КОТ."));
  CHECK_FALSE(word.Matches("который"));
  CHECK(word.Replace("кот и котик", "***") == "*** и котик");
  auto found = word.Find("😀 Кот, кот");
  REQUIRE(found.size() == 2);
  // Positions are in bytes: four for the emoji and one for the space, then two for each of the
  // three Cyrillic letters.
  CHECK(found[0].Begin == 5);
  CHECK(found[0].End == 11);
  // The capture has to exist before the broken pattern, whose constructor writes the warning.
  LogCapture log;
  Pattern broken("(a");
  CHECK_FALSE(broken.Valid());
  CHECK_FALSE(broken.Matches("(a"));
  CHECK(log.Contains("(a"));
  CHECK_FALSE(Pattern("(a+)+$").Matches(std::string(5000, 'a') + "!"));  // ends, although it could try for ever
}

TEST_CASE("localization") {
  Localization texts;
  texts.AddLanguage({"ru", "Russian", "Русский", "ui/cyrillic"});
  texts.AddLanguage({"en", "English", "English"});
  // The first language added stays current although English is then sorted in before it.
  CHECK(texts.Current().Code == "ru");
  CHECK(texts.AddTexts("en", R"({"key_hi": "Hi {0}", "key_bye": "Bye"} // a comment)", "en/a.json").empty());
  CHECK(texts.AddTexts("ru", R"({"key_hi": "Привет"})", "ru/a.json").empty());
  CHECK(texts.Languages()[0].Code == "en");

  int changes = 0;
  texts.OnLanguageChanged.Add([&] { ++changes; });
  CHECK(texts.SetLanguage("en"));
  // Choosing the current language again succeeds but raises no event, so the count stays at 1.
  CHECK(texts.SetLanguage("en"));
  CHECK(changes == 1);
  CHECK(texts.Translate("key_bye") == "Bye");
  CHECK(texts.Translate("key_other") == "");
  {
    LogCapture log;
    CHECK_FALSE(texts.SetLanguage("xx"));
  }
  CHECK(texts.Current().Name == "English");
  CHECK(texts.SetLanguage("ru"));
  CHECK(texts.Translate("key_bye") == "Bye");  // has no Russian text yet
  CHECK(FormatText("{0:0.0}", 1.5) == "1,5");  // numbers follow
  // One gap is the missing Russian "key_bye"; the other is "key_hi", whose Russian text doesn't
  // use the {0} of the English one.
  CHECK(texts.FindGaps().size() == 2);

  // The colon is missing after "b", on the third line, and the message must name that line.
  auto problems = texts.AddTexts("en", "{\n\"a\": \"x\",\n\"b\" 5 }", "en/b.json");
  REQUIRE(problems.size() == 1);
  CHECK(problems[0].Text().starts_with("en/b.json:3:"));
  // One problem for each entry: "key_bye" already has an English text, and 5 isn't a text.
  CHECK(texts.AddTexts("en", R"({"key_bye": "Again", "n": 5})", "en/c.json").size() == 2);
  // The culture outlives this object, and Russian number signs would otherwise leak into later
  // cases.
  Culture::SetCurrent("");
}

TEST_CASE("players whose language has no texts have English, also beside one that comes before it") {
  const TestFolder folder;
  // The folders hold texts but no language.json. "de" comes before "en", so taking the first
  // folder as the default would give "Hallo".
  for (auto [code, text] : {std::pair("de", "Hallo"), {"en", "Hello"}}) {
    const std::string path = folder.Path + "/" + code;
    std::filesystem::create_directory(path);
    std::ofstream(path + "/app.json") << fmt::format(R"({{ "key_hello": "{}" }})", text);
  }
  Localization texts;
  texts.Load(folder.Path);
  const LogCapture log;
  CHECK_FALSE(texts.SetLanguage("fr"));
  CHECK(texts.Translate("key_hello") == "Hello");
}

TEST_CASE("the game's own texts are complete in every language") {
  Localization texts;
  auto problems = texts.Load("content/texts");
  // Gaps join the loading problems so that one run prints all of them before the check fails.
  for (auto& gap : texts.FindGaps()) problems.push_back(gap);
  for (auto& problem : problems) MESSAGE(problem.Text());
  CHECK(problems.empty());
  CHECK(texts.Languages().size() >= 2);
}

TEST_CASE("the texts avoid the commonest slips of their language") {
  // The first string names a folder of content/texts, the second lists what its texts must not
  // contain. The English pattern catches "Who wins." but not "Who wins?", since no question mark
  // may follow before the sentence ends.
  const std::pair<const char*, Pattern> languages[] = {
      // The game says "ты" to the player, and the glossary replaces the other words.
      {"ru",
       Pattern("\\b(вас|вам|вами|ваш\\w*|вы(?! кто такие)|\\w{2,}(ите|йте|ьте)(сь)?|проедь|деньг\\w*|денег|руление)\\b",
               true)},
      // Words that nobody says, and sentences that begin like a question and aren't one.
      {"en", Pattern("\\b(anew|can ?not|blinkers?|whom)\\b|(^|[.!?:] )(who|whoever) [^?]*([.!]|$)", true)}};
  for (auto& [language, slips] : languages)
    for (auto& file : std::filesystem::directory_iterator(std::string("content/texts/") + language)) {
      std::ifstream stream(file.path());
      std::optional<JsonValue> texts = ParseJson(std::string(std::istreambuf_iterator<char>(stream), {}));
      // The loop below reads through the optional, so a file that doesn't parse has to end the
      // case here.
      REQUIRE(texts);
      for (const JsonValue& text : texts->Items())
        CHECK_MESSAGE(!slips.Matches(text.AsString()), text.Key, ": see docs/texts.md");
    }
}
