/*
 * Holds JSON values, parses them from text and writes them back. ParseJson first checks the text
 * for valid UTF-8, then JsonParser goes through it by recursive descent: Value hands lists and
 * records to Items, which calls Value for each item. The parser's methods share the position m_At
 * and stop at the first error, which Fail keeps while Line shows how far they got. A record is a
 * list whose items carry keys, marked by m_IsRecord, so members keep their order and repeated keys
 * survive parsing.
 */
#include "engine/types/json.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <utility>

#include "engine/types/custom_value.h"

namespace engine {

std::string Problem::Text() const {
  if (File.empty()) return Line ? fmt::format("line {}: {}", Line, What) : What;
  return Line ? fmt::format("{}:{}: {}", File, Line, What) : fmt::format("{}: {}", File, What);
}

// ---- Values ----

JsonValue::JsonValue(float value) {
  // Goes through the shortest decimal text of the float, so that 0.1f becomes the double 0.1 and
  // is later written with as few digits.
  char digits[32];
  char* end = std::to_chars(digits, std::end(digits), value).ptr;
  double number = value;
  std::from_chars(digits, end, number);
  m_Data = number;
}
JsonValue JsonValue::List(std::vector<JsonValue> items) {
  JsonValue value;
  value.m_Data = std::move(items);
  return value;
}
JsonValue JsonValue::Record() {
  JsonValue value = List();
  value.m_IsRecord = true;
  return value;
}

bool JsonValue::AsBool(bool otherwise) const {
  auto* value = std::get_if<bool>(&m_Data);
  return value ? *value : otherwise;
}
int64_t JsonValue::AsInteger(int64_t otherwise) const {
  if (auto* value = std::get_if<int64_t>(&m_Data)) return *value;
  auto* number = std::get_if<double>(&m_Data);
  // int64_t ends near 9.22e18, and casting a larger double would be undefined. NaN fails the
  // comparison as well and gives `otherwise`. Fractions are cut off: 2.9 gives 2.
  return number && std::abs(*number) < 9.2e18 ? int64_t(*number) : otherwise;
}
double JsonValue::AsDouble(double otherwise) const {
  if (auto* value = std::get_if<double>(&m_Data)) return *value;
  auto* whole = std::get_if<int64_t>(&m_Data);
  return whole ? double(*whole) : otherwise;
}
const std::string& JsonValue::AsString() const {
  // The result is a reference, so all values that aren't texts share one empty string that
  // outlives the call.
  static const std::string none;
  auto* value = std::get_if<std::string>(&m_Data);
  return value ? *value : none;
}

const std::vector<JsonValue>& JsonValue::Items() const {
  static const std::vector<JsonValue> none;
  auto* items = std::get_if<std::vector<JsonValue>>(&m_Data);
  return items ? *items : none;
}
// Turns a value of another kind into an empty list and drops what it held. This is how Add makes a
// list out of null.
std::vector<JsonValue>& JsonValue::Items() {
  if (!std::holds_alternative<std::vector<JsonValue>>(m_Data)) {
    m_Data = std::vector<JsonValue>();
    m_IsRecord = false;
  }
  return std::get<std::vector<JsonValue>>(m_Data);
}
const JsonValue* JsonValue::Find(std::string_view key) const {
  if (!IsRecord()) return nullptr;
  auto& members = Items();
  // Searches from the back, so the last of several equal keys wins. The test comes before the
  // decrement, which lets the unsigned i end at 0.
  for (size_t i = members.size(); i-- > 0;)
    if (members[i].Key == key) return &members[i];
  return nullptr;
}
const JsonValue& JsonValue::operator[](std::string_view key) const {
  static const JsonValue null;
  const JsonValue* member = Find(key);
  return member ? *member : null;
}
// Makes a record of whatever the value was; a list loses its items. The reference returned points
// into the vector of members, so adding another member can invalidate it.
JsonValue& JsonValue::Set(std::string_view key, JsonValue value) {
  if (!IsRecord()) {
    // Items() resets m_IsRecord when it has to make the list, so the flag is set after it.
    Items().clear();
    m_IsRecord = true;
  }
  auto* member = const_cast<JsonValue*>(Find(key));
  if (!member) member = &Items().emplace_back();
  *member = std::move(value);
  // The assignment above replaces the whole member along with its key, so the key is set last.
  member->Key = key;
  return *member;
}
JsonValue& JsonValue::Add(JsonValue item) { return Items().emplace_back(std::move(item)); }
bool JsonValue::Remove(std::string_view key) {
  return IsRecord() && std::erase_if(Items(), [&](const JsonValue& member) { return member.Key == key; }) > 0;
}

// Comparing m_Data compares the items by this same operator, which ignores their own keys, so a
// record compares those itself. Order matters, and 1 differs from 1.0 because they are stored as
// different types. Lines and indents don't count.
bool operator==(const JsonValue& a, const JsonValue& b) {
  if (a.m_IsRecord != b.m_IsRecord || a.m_Data != b.m_Data) return false;
  return !a.m_IsRecord || std::ranges::equal(a.Items(), b.Items(), {}, &JsonValue::Key, &JsonValue::Key);
}

const CustomValue& JsonValue::Custom() {
  // Both lambdas are constexpr because CustomOf takes them as template arguments.
  constexpr auto read = [](JsonValue& to, const JsonValue& from, FieldReader&) {
    to = from;
    return true;
  };
  constexpr auto write = [](const JsonValue& from, std::string& to) { WriteJson(to, from); };
  static const CustomValue custom = CustomOf<JsonValue, read, write>("JSON");
  return custom;
}

// ---- Reading ----

namespace {

size_t FindBadUtf8(std::string_view text) {  // npos when all is well
  for (size_t i = 0; i < text.size();) {
    // Past the end this gives 0, which is no continuation byte, so a character cut off by the end
    // is refused without reading beyond it.
    auto byte = [&](size_t at) { return at < text.size() ? uint8_t(text[at]) : uint8_t(0); };
    uint8_t first = byte(i);
    if (first < 0x80) {
      ++i;
      continue;
    }
    size_t length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
    // Keeps the payload bits of the first byte: 0x1F for a length of 2, 0x0F for 3 and 0x07 for 4.
    uint32_t code = first & (0xFF >> (length + 1));
    for (size_t k = 1; k < length; ++k) {
      if ((byte(i + k) & 0xC0) != 0x80) return i;
      code = code << 6 | (byte(i + k) & 0x3F);
    }
    // The smallest code that needs each length. Anything below is an overlong form, such as C0 AF
    // for '/', which has a one-byte form.
    constexpr uint32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    // The first byte is tested as well because the mask drops its upper bits: 0xF9 would pass for
    // the start of a four-byte character. 0xD800 to 0xDFFF are halves of UTF-16 pairs, not
    // characters.
    if (first < 0xC2 || first > 0xF4 || code < smallest[length] || code > 0x10FFFF || (code >= 0xD800 && code < 0xE000))
      return i;
    i += length;
  }
  return std::string_view::npos;
}

// Puts six bits into each following byte: 0x416 becomes D0 96. Callers must replace lone
// surrogates beforehand, as Escape does.
void AppendUtf8(std::string& to, uint32_t code) {
  if (code < 0x80) {
    to += char(code);
  } else if (code < 0x800) {
    to += char(0xC0 | code >> 6);
    to += char(0x80 | (code & 0x3F));
  } else if (code < 0x10000) {
    to += char(0xE0 | code >> 12);
    to += char(0x80 | (code >> 6 & 0x3F));
    to += char(0x80 | (code & 0x3F));
  } else {
    to += char(0xF0 | code >> 18);
    to += char(0x80 | (code >> 12 & 0x3F));
    to += char(0x80 | (code >> 6 & 0x3F));
    to += char(0x80 | (code & 0x3F));
  }
}

// Parses one text, which it doesn't copy, so the text must outlive it. Value, String, Number and
// Items leave m_At behind what they read. HexCode and Escape leave it on the last character,
// because the loop in String steps over that one.
class JsonParser {
 public:
  explicit JsonParser(std::string_view text) : m_At(text.data()), m_End(m_At + text.size()), m_LineStart(m_At) {}
  int Line = 1;
  std::string Error;

  bool Document(JsonValue& value) {
    if (!Value(value, 0)) return false;
    SkipBlanks();
    return m_At == m_End || Fail("something follows the end");
  }

 private:
  // Value and Items call each other, so this limits the use of the stack. The outermost value has
  // depth 0.
  static constexpr int s_DeepestNesting = 100;

  bool Fail(std::string error) {
    // Only the first error is kept, so a caller may fail again with a vaguer message without
    // hiding the exact one.
    if (Error.empty()) Error = std::move(error);
    return false;
  }
  bool StartsWith(std::string_view word) const {
    return size_t(m_End - m_At) >= word.size() && std::string_view(m_At, word.size()) == word;
  }
  // m_At must stand on the line break, since the next line starts right behind it.
  void NewLine() {
    ++Line;
    m_LineStart = m_At + 1;
  }
  void SkipBlanks() {
    for (; m_At < m_End; ++m_At) {
      // A "//" comment stops just before its line break, which is then counted here.
      if (*m_At == '\n') {
        NewLine();
      } else if (*m_At == '/' && StartsWith("//")) {
        while (m_At + 1 < m_End && m_At[1] != '\n') ++m_At;
      } else if (*m_At == '/' && StartsWith("/*")) {
        for (m_At += 2; m_At < m_End && !StartsWith("*/"); ++m_At)
          if (*m_At == '\n') NewLine();
        if (m_At == m_End) return;
        // Steps onto the '/' of the closing sign, and the outer loop steps over it.
        ++m_At;
      } else if (*m_At != ' ' && *m_At != '\t' && *m_At != '\r') {
        return;
      }
    }
  }

  bool HexCode(uint32_t& code) {  // after "\u"
    // m_At stands on the 'u', so four digits need five characters.
    if (m_End - m_At < 5) return Fail("a text has no end");
    auto [end, error] = std::from_chars(m_At + 1, m_At + 5, code, 16);
    // from_chars stops at the first character that is no digit without calling it an error: "12G4"
    // ends after two. Hence the test of `end`.
    if (error != std::errc() || end != m_At + 5) return Fail("\\u wants four hexadecimal digits");
    m_At += 4;
    return true;
  }
  bool Escape(std::string& text) {
    // A letter stands for the character at the same place in `meanings`: 'n' is at 5, and so is
    // the line break.
    constexpr std::string_view letters = "\"\\/bfnrt", meanings = "\"\\/\b\f\n\r\t";
    if (size_t which = letters.find(*m_At); which != letters.npos) {
      text += meanings[which];
      return true;
    }
    if (*m_At != 'u') return Fail(fmt::format("unknown escape '\\{}'", *m_At));
    uint32_t code = 0, low = 0;
    if (!HexCode(code)) return false;
    if (code >= 0xD800 && code < 0xDC00 && m_End - m_At > 6 && m_At[1] == '\\' && m_At[2] == 'u') {
      m_At += 2;
      if (!HexCode(low)) return false;
      if (low >= 0xDC00 && low < 0xE000) {
        code = 0x10000 + ((code - 0xD800) << 10) + (low - 0xDC00);
      } else {  // two halves that don't belong together
        // The first half becomes U+FFFD, and the second code is kept as a character of its own
        // unless it is a lone half too, which is replaced below.
        AppendUtf8(text, 0xFFFD);
        code = low;
      }
    }
    AppendUtf8(text, code >= 0xD800 && code < 0xE000 ? 0xFFFD : code);
    return true;
  }
  bool String(std::string& text) {
    // `start` marks the text not yet copied, so everything between two escapes is appended in one
    // go.
    const char* start = ++m_At;
    for (; m_At < m_End; ++m_At) {
      if (*m_At == '"') {
        text.append(start, m_At++);
        return true;
      }
      if (uint8_t(*m_At) < 0x20 && *m_At != '\t') return Fail("a text must end on its line");
      if (*m_At != '\\') continue;
      text.append(start, m_At);
      // Both ways out lead to the Fail below, which doesn't replace an error that Escape has
      // already set.
      if (++m_At == m_End || !Escape(text)) break;
      start = m_At + 1;
    }
    return Fail("a text has no end");
  }

  bool Number(JsonValue& value) {
    const char* digits = m_At + (*m_At == '-');
    if (digits == m_End || *digits < '0' || *digits > '9') return Fail(fmt::format("unexpected '{}'", *m_At));
    const char* end = digits;
    while (end < m_End && *end >= '0' && *end <= '9') ++end;
    int64_t whole;
    bool fraction = end < m_End && (*end == '.' || *end == 'e' || *end == 'E');
    // Whole numbers become int64_t to keep all their digits. One that doesn't fit makes from_chars
    // fail and is read as a double below.
    if (!fraction && std::from_chars(m_At, end, whole).ec == std::errc()) {
      m_At = end;
      SetData(value, whole);
      return true;
    }
    double number = 0;
    auto [after, error] = std::from_chars(m_At, m_End, number);
    const std::string_view text(m_At, size_t(after - m_At));
    // from_chars reports the same error for too large and too small numbers, so a negative
    // exponent tells them apart. `number` then stays 0, as for 123e-10000000.
    if (error != std::errc() && text.find("e-") == text.npos && text.find("E-") == text.npos)
      return Fail("a number is too large");
    m_At = after;
    SetData(value, number);
    return true;
  }

  // Keeps the key and the place of the value.
  template <class T> static void SetData(JsonValue& value, T data) {
    JsonValue filled(std::move(data));
    filled.Key = std::move(value.Key);
    filled.Line = value.Line;
    filled.Indent = value.Indent;
    filled.StartsLine = value.StartsLine;
    value = std::move(filled);
  }

  bool Value(JsonValue& value, int depth) {
    SkipBlanks();
    if (m_At == m_End) return Fail("something is missing at the end");
    if (depth > s_DeepestNesting) return Fail("nested too deeply");
    // Taken after the blanks, so it is the line of the value itself, which may be below its key.
    value.Line = Line;
    m_LineText = std::max(m_LineText, m_LineStart);  // the blanks of a line are counted once, for all its values
    while (*m_LineText == ' ' || *m_LineText == '\t') ++m_LineText;
    value.Indent = uint16_t(m_LineText - m_LineStart);
    // False for a value that has its key, or anything else but blanks, before it on the line.
    value.StartsLine = m_LineText == m_At;

    if (*m_At == '{' || *m_At == '[') return Items(value, depth);
    if (*m_At == '"') {
      std::string text;
      if (!String(text)) return false;
      SetData(value, std::move(text));
      return true;
    }
    for (std::string_view word : {"true", "false", "null"}) {
      if (!StartsWith(word)) continue;
      m_At += word.size();
      // Null needs no data, since a new JsonValue is null already.
      if (word != "null") SetData(value, word == "true");
      return true;
    }
    return Number(value);
  }

  bool Items(JsonValue& value, int depth) {
    const char open = *m_At, close = open == '{' ? '}' : ']';
    SetData(value, open == '{' ? JsonValue::Record() : JsonValue::List());
    // Refers to the vector inside `value`, so SetData, which replaces the whole value, has to come
    // first.
    std::vector<JsonValue>& items = value.Items();
    for (++m_At;;) {
      SkipBlanks();
      if (m_At == m_End) return Fail(fmt::format("the '{}' of line {} is not closed", open, value.Line));
      // Tested before every item, which allows an empty list as well as a comma before the closing
      // bracket.
      if (*m_At == close) {
        ++m_At;
        return true;
      }
      // The item is filled in place. The reference stays valid because `items` grows again only in
      // the next round.
      JsonValue& item = items.emplace_back();
      if (open == '{') {
        if (*m_At != '"') return Fail("wanted a key in quotes");
        if (!String(item.Key)) return false;
        SkipBlanks();
        if (m_At == m_End || *m_At != ':') return Fail(fmt::format("wanted ':' after '{}'", item.Key));
        ++m_At;
      }
      if (!Value(item, depth + 1)) return false;
      SkipBlanks();
      // The end and the closing bracket are left to the start of the loop.
      if (m_At == m_End || *m_At == close) continue;
      if (*m_At != ',') return Fail(WhatStandsBetween(open, value.Line));
      ++m_At;
    }
  }
  std::string WhatStandsBetween(char open, int line) const {
    if (*m_At == ']' || *m_At == '}') return fmt::format("'{}' closes the '{}' of line {}", *m_At, open, line);
    // As in ["a": 1], where the text before the colon was read as an item of a list.
    if (*m_At == ':') return fmt::format("a key stands in the '{}' of line {}: a bracket is missing above", open, line);
    return "a comma is missing";
  }

  // Members are initialised in this order, and the later ones are made from the earlier, so it
  // must not change.
  const char *m_At, *m_End, *m_LineStart, *m_LineText = m_LineStart;
};

}  // namespace

std::optional<JsonValue> ParseJson(std::string_view text, Problem* problem) {
  // Skips the UTF-8 byte order mark, which would otherwise be an unexpected character.
  if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
  JsonParser parser(text);
  std::optional<JsonValue> value(std::in_place);
  // Done for the whole text beforehand, so that the parser can copy bytes from 0x80 on without
  // looking at them. The line is found by counting the breaks before the bad byte.
  if (size_t bad = FindBadUtf8(text); bad != text.npos) {
    parser.Error = "this is not UTF-8";
    parser.Line = 1 + int(std::ranges::count(text.substr(0, bad), '\n'));
  } else if (parser.Document(*value)) {
    return value;
  }
  if (problem) {
    problem->Line = parser.Line;
    problem->What = std::move(parser.Error);
  }
  return {};
}

// ---- Writing ----

void WriteJsonString(std::string& to, std::string_view text) {
  to += '"';
  for (char c : text) {
    switch (c) {
      case '"': to += "\\\""; break;
      case '\\': to += "\\\\"; break;
      case '\b': to += "\\b"; break;
      case '\f': to += "\\f"; break;
      case '\n': to += "\\n"; break;
      case '\r': to += "\\r"; break;
      case '\t': to += "\\t"; break;
      default:
        // Bytes of UTF-8 characters are negative as signed chars and would count as control
        // characters without the cast.
        if (uint8_t(c) < 0x20)
          fmt::format_to(std::back_inserter(to), "\\u{:04x}", int(c));
        else
          to += c;
    }
  }
  to += '"';
}

// to_chars gives the shortest text that reads back as the same number. 1000.0 gives "1000", which
// would be parsed as a whole number, so ".0" is added; "1e+30" needs none. Callers keep infinity
// and NaN away, as neither is JSON.
template <class N> static void AppendNumber(std::string& to, N number) {
  char digits[32];
  std::string_view text(digits, size_t(std::to_chars(digits, std::end(digits), number).ptr - digits));
  to += text;
  if (std::is_floating_point_v<N> && text.find_first_of(".e") == text.npos) to += ".0";
}
void WriteJsonNumber(std::string& to, float number) {
  if (std::isfinite(number))
    AppendNumber(to, number);
  else
    to += "null";
}
void WriteJsonNumber(std::string& to, double number) {
  if (std::isfinite(number))
    AppendNumber(to, number);
  else
    to += "null";
}
void WriteJsonNumber(std::string& to, int64_t number) { AppendNumber(to, number); }
void WriteJsonNumber(std::string& to, uint64_t number) { AppendNumber(to, number); }

void WriteJson(std::string& to, const JsonValue& value, int indent) {
  if (value.IsNull()) {
    to += "null";
  } else if (value.IsBool()) {
    // Each kind is written in the form that ParseJson turns back into the same kind.
    to += value.AsBool() ? "true" : "false";
  } else if (value.IsInteger()) {
    // Asked before IsNumber, which holds for whole numbers too. AsDouble would lose digits beyond
    // 2^53.
    WriteJsonNumber(to, value.AsInteger());
  } else if (value.IsNumber()) {
    WriteJsonNumber(to, value.AsDouble());
  } else if (value.IsString()) {
    WriteJsonString(to, value.AsString());
  } else {
    auto newLine = [&](int depth) {
      if (indent < 0) return;
      to += '\n';
      to.append(size_t(depth) * 2, ' ');
    };
    bool record = value.IsRecord(), first = true;
    to += record ? '{' : '[';
    for (const JsonValue& item : value.Items()) {
      if (!std::exchange(first, false)) to += ',';
      newLine(indent + 1);
      if (record) {
        WriteJsonString(to, item.Key);
        to += indent < 0 ? ":" : ": ";
      }
      WriteJson(to, item, indent < 0 ? -1 : indent + 1);
    }
    // An empty list or record stays on one line as [] or {}.
    if (!first) newLine(indent);
    to += record ? '}' : ']';
  }
}
std::string WriteJson(const JsonValue& value, bool indented) {
  std::string text;
  WriteJson(text, value, indented ? 0 : -1);
  return text;
}

}  // namespace engine
