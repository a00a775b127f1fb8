#include "engine/text/format.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>

#include "engine/text/unicode.h"

namespace engine {
namespace {

// A number as people read it: 0.Digits times ten to the power of Point. Rounding works on the digits that would be
// shown, so 2.675 becomes 2.68 although the machine holds slightly less.
struct Digits {
  std::string All;  // without zeros at either end; empty for zero
  int Point = 0;
  bool Negative = false;
  bool Floating = false;
  size_t Usual = 0;  // significant digits before the exponent form takes over

  void Round(int decimals) {
    int keep = Point + decimals;
    if (keep >= int(All.size())) return;
    bool up = keep >= 0 && All[size_t(keep)] >= '5';
    All.resize(size_t(std::max(keep, 0)));
    if (up) {
      while (!All.empty() && All.back() == '9') All.pop_back();
      if (All.empty()) {
        All = "1";
        ++Point;
      } else {
        ++All.back();
      }
    }
    Tidy();
  }
  void Tidy() {
    while (!All.empty() && All.back() == '0') All.pop_back();
    if (All.empty()) Point = 0, Negative = false;
  }
  char At(int place) const {  // counted from the first digit after the point; negative places stand before it
    int index = Point + place;
    return index >= 0 && index < int(All.size()) ? All[size_t(index)] : '0';
  }
};

Digits DigitsOf(uint64_t value, bool negative) {
  Digits digits;
  digits.All = std::to_string(value);
  if (value == 0) digits.All.clear();
  digits.Point = int(digits.All.size());
  digits.Negative = negative;
  digits.Tidy();
  return digits;
}
Digits DigitsOf(int64_t value) { return DigitsOf(value < 0 ? 0 - uint64_t(value) : uint64_t(value), value < 0); }

template <class F> Digits DigitsOfFloating(F value, size_t usual) {
  char text[40];
  auto end = std::to_chars(text, text + sizeof text, std::abs(value), std::chars_format::scientific).ptr;
  std::string_view all(text, size_t(end - text));
  size_t mark = all.find('e');
  Digits digits;
  digits.All = all[0];
  if (mark > 2) digits.All += all.substr(2, mark - 2);
  std::string_view exponent = all.substr(mark + 1);
  if (exponent.starts_with('+')) exponent.remove_prefix(1);
  std::from_chars(exponent.data(), exponent.data() + exponent.size(), digits.Point);
  ++digits.Point;
  digits.Negative = value < 0;
  digits.Floating = true;
  digits.Usual = usual;
  digits.Tidy();
  return digits;
}

std::string Grouped(std::string integer, const std::string& group) {
  for (int at = int(integer.size()) - 3; at > 0; at -= 3) integer.insert(size_t(at), group);
  return integer;
}

std::string Fixed(Digits digits, int decimals, const NumberStyle& style, bool groups) {
  digits.Round(decimals);
  std::string integer;
  for (int place = -std::max(digits.Point, 1); place < 0; ++place) integer += digits.At(place);
  std::string text = digits.Negative ? "-" : "";
  text += groups ? Grouped(integer, style.Group) : integer;
  if (decimals > 0) text += style.Point;
  for (int place = 0; place < decimals; ++place) text += digits.At(place);
  return text;
}

std::string General(Digits digits, int precision, const NumberStyle& style) {
  if (precision > 0) digits.Round(precision - digits.Point);
  size_t longest = precision > 0 ? size_t(precision) : std::max(digits.Usual, digits.All.size());
  if (digits.Floating && !digits.All.empty() && (digits.Point > int(longest) || digits.Point < -4)) {
    std::string text = digits.Negative ? "-" : "";
    text += digits.All[0];
    if (digits.All.size() > 1) text += style.Point + digits.All.substr(1);
    int exponent = digits.Point - 1;
    return text + fmt::format("E{}{:02}", exponent < 0 ? '-' : '+', std::abs(exponent));
  }
  return Fixed(digits, std::max(int(digits.All.size()) - digits.Point, 0), style, false);
}

// One piece of a picture: a place for a digit, or a text that stands for itself.
struct Mark {
  char Kind;  // '0', '#', '.', or 't' for a text
  std::string Text;
};
struct Picture {
  std::vector<Mark> Marks;
  int Integers = 0, Decimals = 0;  // places before and after the point
  int Scale = 0;                   // powers of ten to multiply by
  bool Groups = false, Point = false;
};

std::vector<std::string_view> SplitSections(std::string_view format) {
  std::vector<std::string_view> sections;
  size_t start = 0;
  char quote = 0;
  for (size_t i = 0; i < format.size(); ++i) {
    char c = format[i];
    if (quote) {
      if (c == quote) quote = 0;
    } else if (c == '\'' || c == '"') {
      quote = c;
    } else if (c == '\\') {
      ++i;
    } else if (c == ';') {
      sections.push_back(format.substr(start, i - start));
      start = i + 1;
    }
  }
  sections.push_back(format.substr(start));
  return sections;
}

Picture ReadPicture(std::string_view format) {
  Picture picture;
  int commas = 0;  // since the last place
  auto literal = [&](std::string_view text) {
    if (picture.Marks.empty() || picture.Marks.back().Kind != 't') picture.Marks.push_back({'t', {}});
    picture.Marks.back().Text += text;
  };
  for (size_t i = 0; i < format.size(); ++i) {
    char c = format[i];
    if (c == '0' || c == '#') {
      if (commas > 0 && !picture.Point) picture.Groups = picture.Integers > 0;
      commas = 0;
      ++(picture.Point ? picture.Decimals : picture.Integers);
      picture.Marks.push_back({c, {}});
    } else if (c == '.') {
      if (!picture.Point) {
        picture.Scale -= 3 * commas;
        commas = 0;
        picture.Marks.push_back({c, {}});
      }
      picture.Point = true;
    } else if (c == ',') {
      ++commas;
    } else if (c == '%') {
      picture.Scale += 2;
      literal("%");
    } else if (c == '\'' || c == '"') {
      size_t end = std::min(format.find(c, i + 1), format.size());
      literal(format.substr(i + 1, end - i - 1));
      i = end;
    } else if (c == '\\' && i + 1 < format.size()) {
      literal(format.substr(++i, 1));
    } else {
      literal(format.substr(i, 1));
    }
  }
  if (!picture.Point) picture.Scale -= 3 * commas;
  return picture;
}

std::string Draw(Digits digits, std::string_view format, const NumberStyle& style) {
  auto sections = SplitSections(format);
  Picture picture;
  bool sign = true;
  auto round = [&](std::string_view section) {
    picture = ReadPicture(section);
    Digits rounded = digits;
    if (!rounded.All.empty()) rounded.Point += picture.Scale;
    rounded.Round(picture.Decimals);
    return rounded;
  };
  Digits shown = digits;
  if (digits.Negative && sections.size() > 1 && !sections[1].empty()) {
    shown = round(sections[1]);
    sign = false;
  } else {
    shown = round(sections[0]);
  }
  if (shown.All.empty() && sections.size() > 2 && !sections[2].empty()) shown = round(sections[2]);

  // Zero places to the left of the first '0' stay empty, and so do zeros behind the last one after the point.
  int firstZero = 0, lastZero = 0, place = -picture.Integers;
  for (const Mark& mark : picture.Marks) {
    if (mark.Kind == '0' && place < 0) firstZero = std::min(firstZero, place);
    if (mark.Kind == '0' && place >= 0) lastZero = place + 1;
    if (mark.Kind == '0' || mark.Kind == '#') ++place;
  }
  int first = std::min(firstZero, -shown.Point);
  int last = std::max(lastZero, std::min(int(shown.All.size()) - shown.Point, picture.Decimals));

  std::string text = shown.Negative && sign ? "-" : "";
  auto digit = [&](int at) {
    text += shown.At(at);
    if (picture.Groups && at < -1 && (-at - 1) % 3 == 0) text += style.Group;
  };
  place = -picture.Integers;
  bool started = false;
  for (const Mark& mark : picture.Marks) {
    if (mark.Kind == 't') {
      text += mark.Text;
    } else if (mark.Kind == '.') {
      if (last > 0) text += style.Point;
    } else {
      if (place < 0 && !started)
        for (int extra = first; extra < place; ++extra) digit(extra);
      started = true;
      if (place < 0 ? place >= first : place < last) digit(place);
      ++place;
    }
  }
  return text;
}

std::string WriteDigits(Digits digits, std::string_view format, const NumberStyle& style) {
  if (format.empty()) return General(digits, 0, style);
  bool named = std::isalpha(static_cast<unsigned char>(format[0])) && format.size() <= 3;
  for (char c : format.substr(1)) named = named && c >= '0' && c <= '9';
  if (!named) return Draw(std::move(digits), format, style);

  int count = -1;
  std::from_chars(format.data() + 1, format.data() + format.size(), count);
  switch (format[0] | 0x20) {
    case 'd': {
      if (digits.Floating) break;
      bool negative = digits.Negative;
      digits.Negative = false;
      std::string text = Fixed(digits, 0, style, false);
      if (int(text.size()) < count) text.insert(0, size_t(count) - text.size(), '0');
      return (negative ? "-" : "") + text;
    }
    case 'f': return Fixed(digits, count < 0 ? 2 : count, style, false);
    case 'n': return Fixed(digits, count < 0 ? 2 : count, style, true);
    case 'p':
      if (!digits.All.empty()) digits.Point += 2;
      return Fixed(digits, count < 0 ? 2 : count, style, true) + "%";
    case 'g': return General(digits, std::max(count, 0), style);
    case 'r': return General(digits, 0, style);
  }
  throw FormatError(fmt::format("numbers have no format \"{}\"", format));
}

template <class F> std::string WriteFloating(F value, std::string_view format, const NumberStyle& style, size_t usual) {
  if (std::isnan(value)) return "NaN";
  if (std::isinf(value)) return value < 0 ? "-Infinity" : "Infinity";
  return WriteDigits(DigitsOfFloating(value, usual), format, style);
}

std::string WriteHex(uint64_t value, std::string_view format) {
  int count = 0;
  std::from_chars(format.data() + 1, format.data() + format.size(), count);
  return format[0] == 'X' ? fmt::format("{:0{}X}", value, count) : fmt::format("{:0{}x}", value, count);
}
bool IsHex(std::string_view format) { return !format.empty() && (format[0] | 0x20) == 'x' && format.size() <= 3; }

// The form of a word that goes with a number: "point|points", or the three of Russian, "очко|очка|очков". The number
// may be written already, with blanks between its groups.
std::string_view ChooseForm(std::string_view forms, std::string_view number) {
  size_t end = std::min(number.find_first_of(".,"), number.size());
  bool fraction = end < number.size();
  int lastTwo = 0, digits = 0;
  for (char c : number.substr(0, end)) {
    if (c < '0' || c > '9') continue;
    lastTwo = lastTwo % 10 * 10 + (c - '0');
    ++digits;
  }
  int last = lastTwo % 10, form = 2;
  bool teens = lastTwo / 10 == 1;
  if (std::ranges::count(forms, '|') == 1)
    form = !fraction && digits == 1 && last == 1 ? 0 : 1;
  else if (fraction || (!teens && last >= 2 && last <= 4))
    form = 1;
  else if (!teens && last == 1)
    form = 0;
  for (; form > 0; --form) forms.remove_prefix(forms.find('|') + 1);
  return forms.substr(0, forms.find('|'));
}

}  // namespace

std::string FormatNumber(int64_t value, std::string_view format, const NumberStyle& style) {
  if (IsHex(format)) return WriteHex(value < 0 && value >= INT32_MIN ? uint32_t(value) : uint64_t(value), format);
  return WriteDigits(DigitsOf(value), format, style);
}
std::string FormatNumber(double value, std::string_view format, const NumberStyle& style) {
  return WriteFloating(value, format, style, 15);
}
std::string FormatNumber(float value, std::string_view format, const NumberStyle& style) {
  return WriteFloating(value, format, style, 7);
}

std::string FormatValue::Text(std::string_view format, const Culture& culture) const {
  struct Write {
    std::string_view Format;
    const Culture& In;
    std::string operator()(std::monostate) { return {}; }
    std::string operator()(bool value) { return value ? "True" : "False"; }
    std::string operator()(int64_t value) { return FormatNumber(value, Format, In.Numbers); }
    std::string operator()(uint64_t value) {
      return IsHex(Format) ? WriteHex(value, Format) : WriteDigits(DigitsOf(value, false), Format, In.Numbers);
    }
    std::string operator()(float value) { return FormatNumber(value, Format, In.Numbers); }
    std::string operator()(double value) { return FormatNumber(value, Format, In.Numbers); }
    std::string operator()(const std::string& value) { return value; }
    std::string operator()(const DateTime& value) { return FormatDate(value, Format, In); }
  };
  return std::visit(Write{format, culture}, m_Data);
}

std::string FormatValues(std::string_view pattern, std::span<const FormatValue> values, const Culture& culture,
                         const CustomFormatter* formatter) {
  auto fail = [&](std::string_view what) { throw FormatError(fmt::format("{} in \"{}\"", what, pattern)); };
  std::string text;
  for (size_t i = 0; i < pattern.size(); ++i) {
    char c = pattern[i];
    if (c != '{' && c != '}') {
      text += c;
      continue;
    }
    if (i + 1 < pattern.size() && pattern[i + 1] == c) {  // doubled braces stand for one
      text += c;
      ++i;
      continue;
    }
    size_t end = c == '{' ? pattern.find('}', i) : std::string_view::npos;
    if (end == std::string_view::npos) fail("a brace without its partner");
    std::string_view item = pattern.substr(i + 1, end - i - 1);
    size_t colon = std::min(item.find(':'), item.size());
    std::string_view format = colon < item.size() ? item.substr(colon + 1) : std::string_view();
    std::string_view place = item.substr(0, colon);
    size_t comma = std::min(place.find(','), place.size());
    auto index = ParseInteger(place.substr(0, comma), 0, 999);
    auto width = comma < place.size() ? ParseInteger(place.substr(comma + 1), -999, 999) : 0;
    if (!index || !width) fail("a place without a number");
    if (size_t(*index) >= values.size()) fail(fmt::format("no value for {{{}}}", *index));

    const FormatValue& value = values[size_t(*index)];
    std::string written;
    if (format.find('|') != std::string_view::npos)
      written = ChooseForm(format, value.Text({}, Culture::Invariant()));
    else
      written = formatter ? formatter->Format(format, value) : value.Text(format, culture);
    size_t length = UnitCount(written), wanted = size_t(std::abs(*width));
    std::string padding(wanted > length ? wanted - length : 0, ' ');
    text += *width > 0 ? padding + written : written + padding;
    i = end;
  }
  return text;
}

std::string NumberText(float value) { return FormatNumber(value, "R", {}); }
std::string NumberText(double value) { return FormatNumber(value, "R", {}); }

std::optional<double> ParseNumber(std::string_view text, const NumberStyle& style) {
  std::string plain(Trim(text));
  if (plain.starts_with('+')) {
    plain.erase(0, 1);
    if (plain.starts_with('-')) return {};
  }
  if (style.Point != ".") {
    if (plain.find('.') != std::string::npos) return {};
    if (size_t at = plain.find(style.Point); at != std::string::npos) plain.replace(at, style.Point.size(), ".");
  }
  double value;
  auto [end, error] = std::from_chars(plain.data(), plain.data() + plain.size(), value);
  if (error != std::errc() || end != plain.data() + plain.size()) return {};
  return value;
}

std::optional<int64_t> ParseInteger(std::string_view text, int64_t lowest, int64_t highest) {
  text = Trim(text);
  if (text.starts_with('+')) {
    text.remove_prefix(1);
    if (text.starts_with('-')) return {};
  }
  int64_t value;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error != std::errc() || end != text.data() + text.size() || value < lowest || value > highest) return {};
  return value;
}

}  // namespace engine
