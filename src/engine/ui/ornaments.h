#pragma once
// The game's own ornaments: kerb stones, the loading kerb, and rays behind a prize.
#include <initializer_list>
#include <string_view>

#include "engine/ui/graphics.h"
#include "engine/ui/rect_transform.h"

namespace engine::ui {

// Countable things: stones that are laid or not yet.
class Stones : public Graphic {
  CLASS(Stones, Graphic)
 public:
  void Paint(Painter& painter, Vec2 size) override;
  Vec2 Wanted(float width) override;
  bool Hit(Vec2 point) const override { return false; }
  void Set(int laid, int count);

 private:
  int m_Laid = 0, m_Count = 0;
  Vec2 m_Size{12, 12};
  float m_Gap = 3;
  Tint m_Empty;
};

// Red and white kerb stones that move while something is loading.
class LoadingKerb : public Graphic {
  CLASS(LoadingKerb, Graphic)
 public:
  void Paint(Painter& painter, Vec2 size) override;
  Vec2 Wanted(float width) override { return {110, 14}; }
  bool Hit(Vec2 point) const override { return false; }

 private:
  void OnUpdate() override { Repaint(); }
};

// Broad rays that turn slowly behind something worth looking at.
class Rays : public Graphic {
  CLASS(Rays, Graphic)
 public:
  void Paint(Painter& painter, Vec2 size) override;

 private:
  void OnUpdate() override { Repaint(); }
  Tint m_Other;
  Vec2 m_Center{0.5f, 0.5f};  // in parts of the rectangle, y down
  int m_Count = 12;
};

}  // namespace engine::ui
