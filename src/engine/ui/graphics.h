#pragma once
// Things that are seen: plates with the theme's faces, pictures, texts, lines.
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "engine/loop/tween.h"
#include "engine/math/curve.h"
#include "engine/text/format.h"
#include "engine/ui/rect_transform.h"
#include "engine/ui/typeset.h"

namespace engine::ui {

struct FaceLook;

class Graphic : public Component, public IFieldsChanged {
  CLASS(Graphic, Component)
 public:
  // In pixels from the upper left corner of its rectangle. Above: over the children.
  virtual void Paint(Painter& painter, Vec2 size) {}
  virtual void PaintAbove(Painter& painter, Vec2 size) {}
  // The size it would like, in units; `width` is final when it isn't 0.
  virtual Vec2 Wanted(float width) { return {}; }
  // True if it stops a pointer at this point of its rectangle. Texts let pointers through.
  virtual bool Hit(Vec2 point) const { return true; }

  Tint Color() const { return m_Color; }
  void SetColor(Tint color);  // pictures are multiplied by it, all else is drawn in it
  void SetGray(bool gray);    // drawn without colours, such as what isn't to be had yet
  bool Gray() const { return m_Gray; }
  void Repaint();
  void Resized();
  void OnFieldsChanged() override { Resized(); }

 protected:
  void OnEnable() override { Changed(); }
  void OnDisable() override { Changed(); }
  RectTransform* Area() const { return Get<RectTransform>(); }
  Tint m_Color;

 private:
  void Changed();
  bool m_Gray = false;
};

// A plate in one of the theme's faces, with the states of what can be pressed.
class Plate : public Graphic {
  CLASS(Plate, Graphic)
 public:
  void Paint(Painter& painter, Vec2 size) override;
  bool Hit(Vec2 point) const override;

  const FaceLook& Face() const;
  FaceStyle FaceId() const { return m_Face; }
  void SetFace(FaceStyle face);
  void SetFace(std::string_view name);
  void SetFill(Tint fill);    // instead of the face's
  void SetFrame(Tint frame);  // around it; none: only while it is selected
  float Amount() const { return m_Amount; }

  enum State : uint8_t { Hovered = 1, Pressed = 2, Disabled = 4, Selected = 8, Focused = 16 };
  void Set(State state, bool on);
  bool Is(State state) const { return m_States & state; }
  float Sink() const { return m_Sink; }  // how far it is pressed onto its lip
  Tint Ink(Tint otherwise) const;
  Tint Ground(Tint otherwise) const;

 private:
  Tint Filling() const;
  FaceStyle m_Face;
  Tint m_Fill, m_To;  // instead of the face's; m_To: at the foot
  Tint m_Frame;
  float m_Amount = 1;
  int m_Corners = Corners::All;
  float m_Radius = -1;  // instead of the face's
  uint8_t m_States = 0;
  float m_Sink = 0;
  Tween m_Press;
};

enum class Fill { Whole, Right, Left, Up, Down, Clockwise };  // toward where a part of the picture grows
ENUM(Fill, Whole, Right, Left, Up, Down, Clockwise)
enum class Fit { Inside, Cover, Stretch };
ENUM(Fit, Inside, Cover, Stretch)

class Image : public Graphic {
  CLASS(Image, Graphic)
 public:
  void Paint(Painter& painter, Vec2 size) override;
  Vec2 Wanted(float width) override;
  bool Hit(Vec2 point) const override { return m_Solid; }

  Picture GetPicture() const { return m_Image; }
  void Show(Picture picture);
  void Show(std::string_view name);  // "" shows nothing; an unknown name is logged
  void ShowCovering(Picture picture) { m_Fit = ui::Fit::Cover, Show(picture); }
  void SetFill(float amount);
  void SetSolid(bool solid) { m_Solid = solid; }

 private:
  Picture m_Image;
  ui::Fit m_Fit = ui::Fit::Inside;
  ui::Fill m_Fill = ui::Fill::Whole;
  float m_Amount = 1;
  float m_Slice = 0;     // a border this wide keeps its form
  float m_Zoom = 1;      // of what fits inside
  float m_Focus = 0.5f;  // where a picture that covers is cut: 0 keeps its top, 1 its bottom
  float m_Round = 0;     // corners
  bool m_Solid = false;  // stops pointers
};

class Text : public Graphic {
  CLASS(Text, Graphic)
 public:
  void Paint(Painter& painter, Vec2 size) override;
  Vec2 Wanted(float width) override;
  bool Hit(Vec2 point) const override { return false; }
  void OnFieldsChanged() override;

  void Show(std::string richText);  // as it is: numbers, names that were escaped
  void ShowPlain(std::string_view text) { Show(Escaped(text)); }
  template <class... A> void ShowTerm(std::string_view term, const A&... values) {  // follows the language
    ShowTermWith(term, {FormatValue(values)...});
  }
  void ShowTermWith(std::string_view term, std::vector<FormatValue> values);
  void ShowWords(const std::string& words);  // "#lock clan_locked"
  const std::string& Shown();

  void SetStyle(TextStyle style);
  void SetStyle(std::string_view name);
  const std::optional<FontFamily>& Font() const { return m_Font; }
  void SetFont(const std::optional<FontFamily>& font);  // none: the theme's
  void SetAlign(ui::Align align);
  void SetVisibleCharacters(int count);  // -1: all; the layout stays as if all were seen
  int CharacterCount();
  const TypesetText& Layout();  // in the width that it has now
  bool ReplacesSample() const;  // content wrote a sample, and no code has shown anything yet
  bool Overflows();

 private:
  const std::string& Current();
  TextOptions Options() const;
  void Change();

  Words m_Text;
  TextStyle m_Style;
  std::optional<FontFamily> m_Font;
  ui::Align m_Align = ui::Align::Start;
  bool m_Wrap = false;
  int m_Lines = 0;

  enum class Source : uint8_t { Content, Code, Term } m_Source = Source::Content;
  std::string m_Shown, m_Term;
  std::vector<FormatValue> m_Values;
  const void* m_Language = nullptr;  // of what is shown
  bool m_Samples = false;
  int m_Visible = -1;
  TypesetText m_Layout;
  float m_LayoutWidth = -1;
};

// Colours whatever its object draws along a gradient.
class GradientEffect : public Component, public IFieldsChanged {
  CLASS(GradientEffect, Component)
 public:
  void Set(engine::Gradient gradient);
  void Apply(Mesh& mesh, size_t from, Vec2 size) const;
  void OnFieldsChanged() override;

 private:
  engine::Gradient m_Gradient;
  bool m_Across = false;  // from left to right, else from top to bottom
};

// A line through points, which count from the lower left corner, y up.
class Polyline : public Graphic {
  CLASS(Polyline, Graphic)
 public:
  void Paint(Painter& painter, Vec2 size) override;
  bool Hit(Vec2 point) const override { return false; }
  void SetPoints(std::vector<Vec2> points);
  void SetThickness(float thickness);

 private:
  std::vector<Vec2> m_Points;
  float m_Thickness = 3;
};

// Dims everything but a rounded hole, which a pointer passes through.
class ImageInverseMask : public Graphic {
  CLASS(ImageInverseMask, Graphic)
 public:
  void Paint(Painter& painter, Vec2 size) override;
  bool Hit(Vec2 point) const override;
  void SetHole(const Box& hole);  // in its own units, from its upper left corner
  const Box& Hole() const { return m_Hole; }

 private:
  Box m_Hole;
  float m_Radius = 12;
};

}  // namespace engine::ui
