#include "engine/ui/theme.h"

#include <charconv>

#include "engine/core/log.h"
#include "engine/types/document.h"
#include "engine/ui/fonts.h"

namespace engine::ui {

Theme theme;

DESCRIBE(TextLook) { FIELDS(Size, Line, Font, Color, Steady); }
DESCRIBE(FaceLook) {
  FIELDS(Fill, Hover, Pressed, Chosen, Text, ChosenText, LipColor, Border, Line, Lip, Radius, Frame, Shadow, Facet,
         Flat);
  FIELDS(Sound);
}

Tint Theme::Color(std::string_view role) const {
  int id = Colors.Find(role);
  if (id >= 0) return Colors[id];
  LogError("no colour '{}' in the theme", role);
  return Tint(0xFFFF00FF);
}
FaceStyle Theme::Face(std::string_view name) const {
  int id = Faces.Find(name);
  if (id < 0) LogError("no face '{}' in the theme", name);
  return {std::max(0, id)};
}
TextStyle Theme::Text(std::string_view name) const {
  int id = Texts.Find(name);
  if (id < 0) LogError("no text style '{}' in the theme", name);
  return {std::max(0, id)};
}

void LoadTheme(const JsonValue& document, const std::string& file, std::vector<Problem>& problems) {
  FieldReader reader(file, {}, true);
  theme = {};
  theme.Faces.Set("", {});

  for (const JsonValue& color : document["colors"].Items()) {
    Tint value;
    if (reader.Read(value, color)) theme.Colors.Set(color.Key, value);
  }
  for (const JsonValue& gradient : document["gradients"].Items()) {
    TextGradient value;
    if (gradient.Size() != 2)
      reader.Report(gradient, "wanted [colour at the top, colour at the bottom]");
    else if (reader.Read(value.Top, gradient.Items()[0]) && reader.Read(value.Bottom, gradient.Items()[1]))
      theme.Gradients.Set(gradient.Key, value);
  }
  for (const JsonValue& font : document["fonts"].Items())
    if (AddFont(font.AsString()) < 0) reader.Report(font, "can't read the font {}", font.AsString());
  theme.IconFont = AddFont(document["iconFont"].AsString());
  for (const JsonValue& font : document["fallbackFonts"].Items()) AddFont(font.AsString(), true);
  for (const JsonValue& icon : document["icons"].Items()) {
    const std::string& text = icon.AsString();
    uint32_t code = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), code, 16);
    if (error != std::errc() || end != text.data() + text.size())
      reader.Report(icon, "wanted a character number like e5c4");
    theme.Icons.Set(icon.Key, char32_t(code));
  }
  for (const JsonValue& text : document["texts"].Items()) {
    TextLook look;
    reader.Read(look, text);
    theme.Texts.Set(text.Key, look);
  }
  for (JsonValue face : document["faces"].Items()) {
    FaceLook look;
    if (const JsonValue* like = face.Find("like")) {
      int id = theme.Faces.Find(like->AsString());
      if (id < 0) reader.Report(*like, "no face '{}' above", like->AsString());
      look = theme.Faces[std::max(0, id)];
      face.Remove("like");
    }
    reader.Read(look, face);
    theme.Faces.Set(face.Key, look);
  }
  problems.insert(problems.end(), reader.Problems.begin(), reader.Problems.end());
}

}  // namespace engine::ui
