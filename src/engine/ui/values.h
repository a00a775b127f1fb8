#pragma once
// The values that panels name in content: colours, text styles, faces, pictures, places, texts. Each is a type of its
// own, so that a wrong name is found where it is written.
#include <cstdint>
#include <string>
#include <string_view>

#include "engine/math/vector.h"

namespace engine {
struct CustomValue;
}

namespace engine::ui {

struct FontFamily {  // numbers of fonts: medium, bold, extra bold
  int8_t Weights[3] = {0, 1, 2};
  friend bool operator==(const FontFamily&, const FontFamily&) = default;
};

// A colour as it is drawn: 0xAABBGGRR, premultiplied. In content a role of the theme, or "#RRGGBB[AA]".
struct Tint {
  uint32_t Value = 0;
  constexpr Tint() = default;
  constexpr explicit Tint(uint32_t value) : Value(value) {}
  Tint(const Color& color);
  explicit operator bool() const { return Value != 0; }
  bool Opaque() const { return Value >> 24 == 255; }
  friend bool operator==(const Tint&, const Tint&) = default;
  static const CustomValue& Custom();
};
constexpr Tint White{0xFFFFFFFFu};
Tint Fade(Tint color, float alpha);
Tint Mix(Tint a, Tint b, float t);
Tint Multiply(Tint a, Tint b);
bool ParseHexColor(std::string_view text, Tint& color);  // #RGB, #RRGGBB, #RRGGBBAA

// Room at the four sides: 24, [x, y] or [left, top, right, bottom].
struct Edges {
  float Left = 0, Top = 0, Right = 0, Bottom = 0;
  float Low(int axis) const { return axis == 0 ? Left : Top; }
  float High(int axis) const { return axis == 0 ? Right : Bottom; }
  float Sum(int axis) const { return Low(axis) + High(axis); }
  friend bool operator==(const Edges&, const Edges&) = default;
  static const CustomValue& Custom();
};

// Where a rectangle stands in its parent: "top left", "center", "fill", "fill bottom", "safe". Without a place, the
// parent's layout decides.
struct Place {
  enum Where : int8_t { Start, Middle, End, Fill, Safe, ByLayout };
  Where X = ByLayout, Y = ByLayout;
  friend bool operator==(const Place&, const Place&) = default;
  static const CustomValue& Custom();
};

// A text that content chooses: a term of the language files, "#icon", "#icon term", or "=sample", which code replaces
// and only previews show.
struct Words {
  std::string Text;
  friend bool operator==(const Words&, const Words&) = default;
  static const CustomValue& Custom();
};

// Entries of the theme, by number.
struct TextStyle {
  int Id = 0;
  friend bool operator==(const TextStyle&, const TextStyle&) = default;
  static const CustomValue& Custom();
};
struct FaceStyle {
  int Id = 0;
  friend bool operator==(const FaceStyle&, const FaceStyle&) = default;
  static const CustomValue& Custom();
};

struct Picture {  // see pictures.h
  int Id = 0;
  explicit operator bool() const { return Id != 0; }
  friend bool operator==(const Picture&, const Picture&) = default;
  static const CustomValue& Custom();
};

}  // namespace engine::ui

namespace ui = engine::ui;
