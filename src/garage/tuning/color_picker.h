#pragma once
// Picks a colour: brightness over purity in a square, hue and opacity on strips below it.
#include "engine/ui/events.h"
#include "engine/ui/graphics.h"

namespace Kelto::LiveryCreatorSystem {

class ColorPicker : public engine::ui::Graphic, public engine::ui::IPointerTarget {
  CLASS(ColorPicker, engine::ui::Graphic)
 public:
  engine::Event<const engine::Color&> OnColorChanged;  // by the player

  engine::Color CurrentColor() const;
  void SetColor(const engine::Color& color);  // greys keep the hue that stood before
  void SetControlsActive(bool color, bool alpha);

  void Paint(engine::ui::Painter& painter, engine::Vec2 size) override;
  engine::Vec2 Wanted(float width) override { return {width, 190}; }
  bool OnPointer(const engine::ui::PointerEvent& event) override;

 private:
  enum class Zone : uint8_t { None, Square, Hue, Alpha };
  void Follow(engine::Vec2 point);  // in units, from the upper left corner

  float m_Hue = 0, m_Saturation = 0, m_Value = 1, m_Transparency = 1;  // all of 0 to 1
  bool m_HasColor = true, m_HasAlpha = true;
  Zone m_Held = Zone::None;
};

}  // namespace Kelto::LiveryCreatorSystem
