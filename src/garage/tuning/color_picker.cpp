/*
 * Keeps the chosen colour as hue, saturation, value and opacity, draws it as a square with two
 * strips, and turns pointer positions back into those four numbers. OnPointer picks the zone when
 * the pointer goes down, and Follow then changes only that zone's numbers, repaints and raises
 * OnColorChanged. SetColor repaints without raising the event, so an owner can push a colour in
 * from its own handler without a loop.
 */
#include "garage/tuning/color_picker.h"

#include <algorithm>

namespace Kelto::LiveryCreatorSystem {

using engine::Clamp01;
using Ink = engine::Color;
using engine::Vec2;
using engine::ui::Box;
using engine::ui::Painter;
using engine::ui::Tint;

DESCRIBE(ColorPicker) {}

constexpr float s_Strip = 24, s_Gap = 10, s_Knob = 8;  // units

Ink ColorPicker::CurrentColor() const {
  Ink color = Ink::FromHsv(m_Hue, m_Saturation, m_Value);
  color.a = m_Transparency;
  return color;
}

void ColorPicker::SetColor(const Ink& color) {
  float hue = 0;
  color.ToHsv(hue, m_Saturation, m_Value);
  // A grey has no hue of its own, so below a saturation of 0.05 the old one stays and the hue mark
  // doesn't jump.
  if (m_Saturation >= 0.05f) m_Hue = hue;
  m_Transparency = color.a;
  Repaint();
}

void ColorPicker::SetControlsActive(bool color, bool alpha) {
  m_HasColor = color;
  m_HasAlpha = alpha;
  Repaint();
}

// ---- Look ----

// From left to right, each column from its colour to the one at the foot.
static void Blend(Painter& painter, const Box& box, const Ink& from, const Ink& to, const Ink* foot = nullptr) {
  constexpr int columns = 64;
  for (int i = 0; i < columns; ++i) {
    // Sampled at the middle of the column: the first of 64 lies at 0.5 / 64, about 0.008, so
    // neither end colour is reached exactly.
    Tint top = Lerp(from, to, (float(i) + 0.5f) / columns);
    painter.Gradient(
        {box.Left + box.Width() * i / columns, box.Top, box.Left + box.Width() * (i + 1) / columns, box.Bottom}, top,
        foot ? Tint(*foot) : top);
  }
}

void ColorPicker::Paint(Painter& painter, Vec2 size) {
  const float scale = painter.Scale, strip = s_Strip * scale, gap = s_Gap * scale, knob = s_Knob * scale;
  const Tint white = Tint({1, 1, 1, 1}), dark = Tint({0.1f, 0.13f, 0.25f, 1});
  auto mark = [&](Vec2 at, const Ink& color) {
    painter.Disc(at, knob + 2 * scale, dark);
    painter.Disc(at, knob + scale, white);
    painter.Disc(at, knob - scale, Tint(WithAlpha(color, 1)));
  };
  // A part that is switched off is drawn faintly and without its mark.
  float fade = m_HasColor ? 1 : 0.35f;
  Box square{0, 0, size.x, size.y - 2 * (strip + gap)};
  Ink pure = Ink::FromHsv(m_Hue, 1, 1);
  const Ink black{0, 0, 0, fade};
  Blend(painter, square, {1, 1, 1, fade}, WithAlpha(pure, fade), &black);
  if (m_HasColor) mark({square.Width() * m_Saturation, square.Height() * (1 - m_Value)}, WithAlpha(CurrentColor(), 1));

  Box hues{0, square.Bottom + gap, size.x, square.Bottom + gap + strip};
  // Six blends, each between neighbouring pure hues. The remainder brings the last one back to hue
  // 0, which closes the circle.
  for (int i = 0; i < 6; ++i)
    Blend(painter, {size.x * i / 6, hues.Top, size.x * (i + 1) / 6, hues.Bottom},
          WithAlpha(Ink::FromHsv(i / 6.f, 1, 1), fade), WithAlpha(Ink::FromHsv((i + 1) % 6 / 6.f, 1, 1), fade));
  if (m_HasColor) mark({size.x * m_Hue, (hues.Top + hues.Bottom) / 2}, pure);

  Box alphas{0, size.y - strip, size.x, size.y};
  Ink ink = WithAlpha(CurrentColor(), m_HasAlpha ? 1 : 0.35f);
  // White goes under the blend, so the transparent left end shows as white.
  painter.Fill(alphas, white);
  Blend(painter, alphas, WithAlpha(ink, 0), ink);
  if (m_HasAlpha) mark({size.x * m_Transparency, (alphas.Top + alphas.Bottom) / 2}, ink);
}

// ---- Hand ----

void ColorPicker::Follow(Vec2 point) {
  // The square's height must match the one in Paint, though here it is in unscaled units. At a
  // height of 190 it is 190 - 2 * 34 = 122, so y = 61 gives a value of 0.5.
  float width = Area()->Width(), square = Area()->Height() - 2 * (s_Strip + s_Gap);
  switch (m_Held) {
    case Zone::Square:
      m_Saturation = Clamp01(point.x / width);
      m_Value = 1 - Clamp01(point.y / square);
      break;
    case Zone::Hue: m_Hue = Clamp01(point.x / width); break;
    case Zone::Alpha: m_Transparency = Clamp01(point.x / width); break;
    case Zone::None: return;
  }
  Repaint();
  OnColorChanged(CurrentColor());
}

bool ColorPicker::OnPointer(const engine::ui::PointerEvent& event) {
  using Kind = engine::ui::PointerEvent::Kind;
  Vec2 point = Area()->ToCanvas().Inverse() * event.Point;
  float bottom = Area()->Height();
  if (event.What == Kind::Down) {
    // The borders run through the middle of the gaps. At a height of 190 the opacity strip takes y
    // above 161, the hue strip y above 127, and the square the rest.
    bool alpha = point.y > bottom - s_Strip - s_Gap / 2, hue = point.y > bottom - 2 * s_Strip - s_Gap * 1.5f;
    m_Held = alpha ? m_HasAlpha ? Zone::Alpha : Zone::None : !m_HasColor ? Zone::None : hue ? Zone::Hue : Zone::Square;
  }
  // Dragging doesn't choose the zone again, so a finger that slides off a strip still moves that
  // strip's mark, clamped to its ends.
  bool follows = event.What == Kind::Down || event.What == Kind::BeginDrag || event.What == Kind::Drag;
  if (follows) Follow(point);
  return follows || event.What == Kind::Up || event.What == Kind::EndDrag;
}

}  // namespace Kelto::LiveryCreatorSystem
