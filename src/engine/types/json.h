#pragma once
// JSON values: read from text, built by hand, written back. Reading also takes comments and trailing commas, and each
// value knows its line, because content is written by people. Whole numbers stay whole, members keep their order.
//
//   Problem problem;
//   std::optional<JsonValue> answer = ParseJson(text, &problem);
//   if (answer) Use((*answer)["user"]["name"].AsString());          // "" when any of it is missing
#include <concepts>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace engine {

struct CustomValue;

// A fault in a text that comes from outside, with its place.
struct Problem {
  std::string File;
  int Line = 0;
  std::string What;
  std::string Text() const;  // "garage.json:12: no field 'gapp' here; did you mean 'gap'?"
  friend bool operator==(const Problem&, const Problem&) = default;
};

class JsonValue {
 public:
  JsonValue() {}  // null
  JsonValue(std::same_as<bool> auto value) : m_Data(value) {}
  JsonValue(std::integral auto value)
    requires(!std::same_as<decltype(value), bool>)
      : m_Data(int64_t(value)) {}
  JsonValue(double value) : m_Data(value) {}
  JsonValue(float value);  // the double that is written as short as the float
  JsonValue(std::string value) : m_Data(std::move(value)) {}
  JsonValue(std::string_view value) : m_Data(std::string(value)) {}
  JsonValue(const char* value) : m_Data(std::string(value)) {}
  static JsonValue List(std::vector<JsonValue> items = {});
  static JsonValue Record();

  bool IsNull() const { return m_Data.index() == 0; }
  bool IsBool() const { return std::holds_alternative<bool>(m_Data); }
  bool IsInteger() const { return std::holds_alternative<int64_t>(m_Data); }
  bool IsNumber() const { return IsInteger() || std::holds_alternative<double>(m_Data); }
  bool IsString() const { return std::holds_alternative<std::string>(m_Data); }
  bool IsList() const { return std::holds_alternative<std::vector<JsonValue>>(m_Data) && !m_IsRecord; }
  bool IsRecord() const { return std::holds_alternative<std::vector<JsonValue>>(m_Data) && m_IsRecord; }

  // A value of another kind gives `otherwise`. Numbers convert into each other when nothing but a fraction is lost.
  bool AsBool(bool otherwise = false) const;
  int64_t AsInteger(int64_t otherwise = 0) const;
  double AsDouble(double otherwise = 0) const;
  const std::string& AsString() const;  // "" for other kinds
  std::string AsString(std::string_view otherwise) const { return IsString() ? AsString() : std::string(otherwise); }

  // The items of a list, or the members of a record in their order; none for other kinds.
  const std::vector<JsonValue>& Items() const;
  std::vector<JsonValue>& Items();  // makes a null a list
  size_t Size() const { return Items().size(); }
  const JsonValue* Find(std::string_view key) const;        // the last member of this name, or nullptr
  const JsonValue& operator[](std::string_view key) const;  // null when missing
  JsonValue& Set(std::string_view key, JsonValue value);    // adds or replaces a member; makes a null a record
  JsonValue& Set(std::string_view key) { return Set(key, JsonValue()); }
  JsonValue& Add(JsonValue item);  // to a list; makes a null a list
  bool Remove(std::string_view key);

  std::string Key;      // as member of a record
  int Line = 0;         // where it was read, from 1
  uint16_t Indent = 0;  // blanks before the first character of that line
  bool StartsLine = false;

  friend bool operator==(const JsonValue& a, const JsonValue& b);  // of content, not of places
  static const CustomValue& Custom();                              // may be a field of a described record

 private:
  std::variant<std::monostate, bool, int64_t, double, std::string, std::vector<JsonValue>> m_Data;
  bool m_IsRecord = false;
};

// None when the text is damaged; `problem` then says what and where (its file is left alone).
std::optional<JsonValue> ParseJson(std::string_view text, Problem* problem = nullptr);

// Floats have a fraction or an exponent and are as short as they can be. Neither blanks nor lines, unless `indented`.
std::string WriteJson(const JsonValue& value, bool indented = false);
void WriteJson(std::string& to, const JsonValue& value, int indent = -1);
void WriteJsonString(std::string& to, std::string_view text);
void WriteJsonNumber(std::string& to, float number);  // null when it is not finite
void WriteJsonNumber(std::string& to, double number);
void WriteJsonNumber(std::string& to, int64_t number);
void WriteJsonNumber(std::string& to, uint64_t number);

}  // namespace engine
