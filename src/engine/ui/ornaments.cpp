#include "engine/ui/ornaments.h"

#include <cmath>

#include "engine/ui/canvas.h"
#include "engine/ui/graphics.h"
#include "engine/ui/theme.h"

namespace engine::ui {

DESCRIBE(Stones) { FIELDS(m_Laid, m_Count, m_Size, m_Gap, m_Empty); }
DESCRIBE(LoadingKerb) {}
DESCRIBE(Rays) { FIELDS(m_Other, m_Center, m_Count); }

void Stones::Set(int laid, int count) {
  if (count != m_Count) Resized();
  if (laid != m_Laid) Repaint();
  m_Laid = laid;
  m_Count = count;
}
Vec2 Stones::Wanted(float) { return {float(m_Count) * (m_Size.x + m_Gap) - m_Gap, m_Size.y}; }
void Stones::Paint(Painter& p, Vec2 size) {
  Tint full = m_Color ? m_Color : theme.Color("sign"), empty = m_Empty ? m_Empty : theme.Color("well");
  for (int i = 0; i < m_Count; ++i) {
    float x = std::round(float(i) * (m_Size.x + m_Gap) * p.Scale), y = std::round((size.y - m_Size.y * p.Scale) / 2);
    p.Round({x, y, x + std::round(m_Size.x * p.Scale), y + std::round(m_Size.y * p.Scale)},
            std::min(3.f, m_Size.x / 3) * p.Scale, i < m_Laid ? full : empty);
  }
}

void LoadingKerb::Paint(Painter& p, Vec2 size) {
  constexpr double unitsPerSecond = 48;
  p.Round({0, 0, size.x, size.y}, 5 * p.Scale, theme.Color("ink"));
  p.Kerb(Box{0, 0, size.x, size.y}.Grown(-3 * p.Scale), false,
         0.01f + float(std::fmod(loop.Time.Unscaled * unitsPerSecond, 4800)));
}

void Rays::Paint(Painter& p, Vec2 size) {
  constexpr double turnsPerSecond = 6.0 / 360;
  p.Fill({0, 0, size.x, size.y}, m_Color ? m_Color : theme.Color("sign"));
  size_t from = p.Out.size();
  Vec2 center = m_Center * size;
  float reach = Length(size), turn = float(std::fmod(loop.Time.Unscaled * turnsPerSecond, 1.0));
  for (int i = 0; i < m_Count; ++i) {
    auto end = [&](float part) {
      float angle = (turn + part / float(m_Count)) * 2 * Pi;
      return center + Vec2{std::sin(angle), -std::cos(angle)} * reach;
    };
    Vec2 a = end(float(i)), b = end(float(i) + 0.5f);
    p.Triangle(center, a, b, m_Other ? m_Other : theme.Color("signLight"));
  }
  CutQuads(p.Out, from, {0, 0, size.x, size.y});
}

}  // namespace engine::ui
