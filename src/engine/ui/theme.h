#pragma once
// The theme: every colour, text style, face and icon of the interface. Panels use the names only, so all screens look
// made by one hand. It is read from content/ui/theme.json.
#include <string>
#include <vector>

#include "engine/types/type.h"
#include "engine/ui/values.h"

namespace engine {
class JsonValue;
struct Problem;
}  // namespace engine

namespace engine::ui {

struct TextLook {
  CLASS(TextLook, void)
 public:
  float Size = 16, Line = 20;
  int Font = 0;         // 0 medium, 1 bold, 2 extra bold
  Tint Color;           // none: that of the face it stands on
  bool Steady = false;  // all digits as wide as 0: for what counts quickly
};

// A plate with all its states.
struct FaceLook {
  CLASS(FaceLook, void)
 public:
  Tint Fill, Hover, Pressed, Chosen, Text, ChosenText;
  Tint LipColor, Border, Line;  // the kerb below, the frame, a line inside the edge
  float Lip = 0, Radius = 0, Frame = 0, Shadow = 0;
  float Facet = 0;    // strength of the slanted lighter plane
  bool Flat = false;  // when it is chosen, only its text changes
  std::string Sound;  // of a press: "interface/main"; none: the plain one
};

struct TextGradient {
  Tint Top, Bottom;
};

template <class T> class NamedList {  // entries are found by name while content is read, by number afterwards
 public:
  int Find(std::string_view name) const {
    for (size_t i = 0; i < m_Names.size(); ++i)
      if (m_Names[i] == name) return int(i);
    return -1;
  }
  const T& operator[](int id) const { return m_Values[size_t(id) < m_Values.size() ? size_t(id) : 0]; }
  T& Set(std::string name, T value) {
    int at = Find(name);
    if (at >= 0) return m_Values[size_t(at)] = std::move(value);
    m_Names.push_back(std::move(name));
    return m_Values.emplace_back(std::move(value));
  }
  const std::vector<std::string>& Names() const { return m_Names; }
  size_t Size() const { return m_Names.size(); }

 private:
  std::vector<std::string> m_Names;
  std::vector<T> m_Values;
};

struct Theme {
  NamedList<Tint> Colors;
  NamedList<TextLook> Texts;  // 0: "body"
  NamedList<FaceLook> Faces;  // 0: "", nothing drawn
  NamedList<TextGradient> Gradients;
  NamedList<char32_t> Icons;
  FontFamily DefaultFont;  // of texts that have none of their own
  int IconFont = -1;

  Tint Color(std::string_view role) const;  // an unknown role is logged and shows as magenta
  FaceStyle Face(std::string_view name) const;
  TextStyle Text(std::string_view name) const;
};
extern Theme theme;

// Reads the theme's file; what is wrong in it is added to `problems`.
void LoadTheme(const JsonValue& document, const std::string& file, std::vector<Problem>& problems);

}  // namespace engine::ui
