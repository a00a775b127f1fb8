#include "engine/ui/values.h"

#include <array>
#include <charconv>

#include "engine/types/custom_value.h"
#include "engine/ui/pictures.h"
#include "engine/ui/theme.h"
#include "engine/ui/typeset.h"

namespace engine::ui {

// ---- Colours ----

namespace {

template <class F> uint32_t PerChannel(F channel) {  // channel(shift) gives 0 to 255
  uint32_t result = 0;
  for (int shift = 0; shift < 32; shift += 8) result |= uint32_t(channel(shift)) << shift;
  return result;
}
float Channel(Tint color, int shift) { return float(color.Value >> shift & 255); }

}  // namespace

Tint::Tint(const Color& c) {
  float alpha = Clamp01(c.a);
  auto part = [&](float value) { return uint32_t(Clamp01(value) * alpha * 255 + 0.5f); };
  Value = part(c.r) | part(c.g) << 8 | part(c.b) << 16 | uint32_t(alpha * 255 + 0.5f) << 24;
}
Tint Fade(Tint color, float alpha) {
  return Tint(PerChannel([&](int shift) { return Channel(color, shift) * Clamp01(alpha) + 0.5f; }));
}
Tint Mix(Tint a, Tint b, float t) {
  return Tint(PerChannel([&](int shift) { return Channel(a, shift) * (1 - t) + Channel(b, shift) * t + 0.5f; }));
}
Tint Multiply(Tint a, Tint b) {
  if (a == White) return b;
  if (b == White) return a;
  return Tint(PerChannel([&](int shift) { return Channel(a, shift) * Channel(b, shift) / 255 + 0.5f; }));
}

bool ParseHexColor(std::string_view text, Tint& color) {
  if (text.empty() || text[0] != '#') return false;
  text.remove_prefix(1);
  uint32_t parts[4] = {0, 0, 0, 255};
  size_t width = text.size() == 3 ? 1 : 2;
  if (text.size() != 3 && text.size() != 6 && text.size() != 8) return false;
  for (size_t i = 0; i * width < text.size(); ++i) {
    const char *begin = text.data() + i * width, *end = begin + width;
    auto [stopped, error] = std::from_chars(begin, end, parts[i], 16);
    if (error != std::errc() || stopped != end) return false;
    if (width == 1) parts[i] *= 17;
  }
  for (int i = 0; i < 3; ++i) parts[i] = (parts[i] * parts[3] + 127) / 255;
  color.Value = parts[0] | parts[1] << 8 | parts[2] << 16 | parts[3] << 24;
  return true;
}

// ---- Reading ----

namespace {

template <class List>
bool FindNamed(int& id, const List& list, const char* kind, const JsonValue& from, FieldReader& reader) {
  int found = from.IsString() ? list.Find(from.AsString()) : -1;
  if (found >= 0) {
    id = found;
    return true;
  }
  Nearest nearest(from.AsString());
  for (const std::string& name : list.Names()) nearest.Try(name);
  return reader.Report(from, "no {} '{}' in the theme{}", kind, from.AsString(), nearest.Hint());
}

bool ReadTint(Tint& color, const JsonValue& from, FieldReader& reader) {
  const std::string& text = from.AsString();
  if (text.starts_with('#'))
    return ParseHexColor(text, color) || reader.Report(from, "'{}' is no colour like #RRGGBB", text);
  int id = 0;
  if (!FindNamed(id, theme.Colors, "colour", from, reader)) return false;
  color = theme.Colors[id];
  return true;
}

bool ReadEdges(Edges& edges, const JsonValue& from, FieldReader& reader) {
  float values[4] = {};
  size_t count = from.IsList() ? from.Size() : 1;
  bool good = count == 1 || count == 2 || count == 4;
  for (size_t i = 0; good && i < count; ++i) {
    const JsonValue& item = from.IsList() ? from.Items()[i] : from;
    good = item.IsNumber();
    values[i] = float(item.AsDouble());
  }
  if (!good) return reader.Report(from, "wanted a number, [x, y] or [left, top, right, bottom]");
  if (count == 1)
    edges = {values[0], values[0], values[0], values[0]};
  else if (count == 2)
    edges = {values[0], values[1], values[0], values[1]};
  else
    edges = {values[0], values[1], values[2], values[3]};
  return true;
}

// "fill bottom": as wide as the parent, at its lower edge. A word for one axis leaves the other in the middle, or
// filled.
bool ReadPlace(Place& place, const JsonValue& from, FieldReader& reader) {
  std::string_view text = from.AsString();
  if (from.IsNull() || text == "layout") {
    place = {};
    return true;
  }
  bool fill = false, safe = false;
  auto x = Place::ByLayout, y = Place::ByLayout;
  while (!text.empty()) {
    size_t end = std::min(text.find(' '), text.size());
    std::string_view word = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    if (word == "left")
      x = Place::Start;
    else if (word == "right")
      x = Place::End;
    else if (word == "top")
      y = Place::Start;
    else if (word == "bottom")
      y = Place::End;
    else if (word == "center")
      x = x == Place::ByLayout ? Place::Middle : x, y = y == Place::ByLayout ? Place::Middle : y;
    else if (word == "fill")
      fill = true;
    else if (word == "safe")
      safe = true;
    else
      return reader.Report(from, "unknown place '{}': left right top bottom center fill safe", word);
  }
  if (!from.IsString() || from.AsString().empty()) return reader.Report(from, "wanted a place such as \"top left\"");
  auto rest = safe ? Place::Safe : fill ? Place::Fill : Place::Middle;
  place = {x == Place::ByLayout ? rest : x, y == Place::ByLayout ? rest : y};
  return true;
}

bool ReadWords(Words& to, const JsonValue& from, FieldReader& reader) {
  if (!from.IsString()) return reader.Report(from, "wanted a text");
  const std::string& text = from.AsString();
  std::string why = FaultOfWords(text);
  if (!why.empty()) return reader.Report(from, std::move(why));
  to.Text = text;
  return true;
}

bool ReadTextStyle(TextStyle& to, const JsonValue& from, FieldReader& reader) {
  return FindNamed(to.Id, theme.Texts, "text style", from, reader);
}
bool ReadFaceStyle(FaceStyle& to, const JsonValue& from, FieldReader& reader) {
  return FindNamed(to.Id, theme.Faces, "face", from, reader);
}
bool ReadPicture(Picture& to, const JsonValue& from, FieldReader& reader) {
  if (!from.IsString()) return reader.Report(from, "wanted the name of a picture");
  Picture found = FindPicture(from.AsString());
  if (!found && !from.AsString().empty()) {
    Nearest nearest(from.AsString());
    for (const std::string& name : PictureNames()) nearest.Try(name);
    return reader.Report(from, "no picture '{}'{}", from.AsString(), nearest.Hint());
  }
  to = found;
  return true;
}

}  // namespace

const CustomValue& Tint::Custom() {
  static const CustomValue custom = CustomOf<Tint, ReadTint>("colour");
  return custom;
}
const CustomValue& Edges::Custom() {
  static const CustomValue custom = CustomOf<Edges, ReadEdges>("edges");
  return custom;
}
const CustomValue& Place::Custom() {
  static const CustomValue custom = CustomOf<Place, ReadPlace>("place");
  return custom;
}
const CustomValue& Words::Custom() {
  static const CustomValue custom = CustomOf<Words, ReadWords>("text");
  return custom;
}
const CustomValue& TextStyle::Custom() {
  static const CustomValue custom = CustomOf<TextStyle, ReadTextStyle>("text style");
  return custom;
}
const CustomValue& FaceStyle::Custom() {
  static const CustomValue custom = CustomOf<FaceStyle, ReadFaceStyle>("face");
  return custom;
}
const CustomValue& Picture::Custom() {
  static const CustomValue custom = CustomOf<Picture, ReadPicture>("picture");
  return custom;
}

}  // namespace engine::ui
