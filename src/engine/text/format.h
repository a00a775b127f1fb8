#pragma once
// Texts with values in them, whose pattern is only known at run time, since it comes from content or a translation:
// FormatText("{0} of {1:#,##0}", 5, 1200). Numbers and dates follow the player's language unless a culture is given.
//
// Numbers take D2 (digits), F1 and N1 (decimals), P0 (percent), X4, G7, R, or a picture such as "#,##0.0#;(0);none".
// Halves are rounded away from zero, as people do.
#include <span>
#include <stdexcept>
#include <variant>

#include "engine/text/date.h"

namespace engine {

// The pattern is damaged, or wants more values than there are.
struct FormatError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

class FormatValue {
 public:
  using Data = std::variant<std::monostate, bool, int64_t, uint64_t, float, double, std::string, DateTime>;
  FormatValue() = default;  // writes nothing
  FormatValue(bool value) : m_Data(value) {}
  FormatValue(float value) : m_Data(value) {}
  FormatValue(double value) : m_Data(value) {}
  FormatValue(const DateTime& value) : m_Data(value) {}
  FormatValue(std::string value) : m_Data(std::move(value)) {}
  FormatValue(std::string_view value) : m_Data(std::string(value)) {}
  FormatValue(const char* value) : m_Data(std::string(value)) {}
  template <std::signed_integral T> FormatValue(T value) : m_Data(int64_t(value)) {}
  template <std::unsigned_integral T>
    requires(!std::is_same_v<T, bool>)
  FormatValue(T value) : m_Data(uint64_t(value)) {}

  const Data& Get() const { return m_Data; }
  std::string Text(std::string_view format = {}, const Culture& culture = Culture::Current()) const;

 private:
  Data m_Data;
};

// Takes over how single values are written, for patterns of its own such as {0:k}.
class CustomFormatter {
 public:
  virtual ~CustomFormatter() = default;
  virtual std::string Format(std::string_view format, const FormatValue& value) const = 0;
};

std::string FormatValues(std::string_view pattern, std::span<const FormatValue> values,
                         const Culture& culture = Culture::Current(), const CustomFormatter* formatter = nullptr);

template <class... A> std::string FormatText(std::string_view pattern, const A&... values) {
  const FormatValue all[] = {FormatValue(values)..., FormatValue()};
  return FormatValues(pattern, std::span(all, sizeof...(A)));
}
template <class... A> std::string FormatText(const Culture& culture, std::string_view pattern, const A&... values) {
  const FormatValue all[] = {FormatValue(values)..., FormatValue()};
  return FormatValues(pattern, std::span(all, sizeof...(A)), culture);
}

std::string FormatNumber(int64_t value, std::string_view format, const NumberStyle& style);
std::string FormatNumber(double value, std::string_view format, const NumberStyle& style);
std::string FormatNumber(float value, std::string_view format, const NumberStyle& style);

// For programs, not people: a point for decimals, and as many digits as it takes to read the same number back.
std::string NumberText(float value);
std::string NumberText(double value);
// With white space around and an exponent, but no groups; nothing for anything else.
std::optional<double> ParseNumber(std::string_view text, const NumberStyle& style = {});
std::optional<int64_t> ParseInteger(std::string_view text, int64_t lowest = INT64_MIN, int64_t highest = INT64_MAX);

}  // namespace engine
