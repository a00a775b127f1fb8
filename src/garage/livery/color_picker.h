#pragma once
// Picks a colour: brightness over purity in a square, hue and opacity on sliders.
#include "engine/ui/widgets.h"

namespace Kelto::LiveryCreatorSystem {

// Colours that blend from left to right, or one plain colour. On a slider it is the track, and draws the handle.
class ColorField : public engine::ui::Graphic {
  CLASS(ColorField, engine::ui::Graphic)
 public:
  void SetColors(std::vector<engine::Color> colors, bool blackAtFoot);
  void Paint(engine::ui::Painter& painter, engine::Vec2 size) override;

 private:
  void OnCreate() override;
  std::vector<engine::Color> _colors;
  bool _blackAtFoot = false;
};

class ColorPickerDragZone : public engine::Component, public engine::ui::IPointerTarget {
  CLASS(ColorPickerDragZone, engine::Component)
 public:
  engine::Event<engine::Vec2> OnChangeLocalPosition;  // in the drag area's units; it may lie outside
  engine::ui::RectTransform& DragArea() const { return _dragArea ? *_dragArea : *Get<engine::ui::RectTransform>(); }
  bool OnPointer(const engine::ui::PointerEvent& event) override;

 private:
  engine::Ref<engine::ui::RectTransform> _dragArea;
};

class ColorPicker : public engine::Component {
  CLASS(ColorPicker, engine::Component)
 public:
  engine::Event<const engine::Color&> OnColorChanged;  // by the player

  const engine::Color& CurrentColor() const { return _currentColor; }
  void SetColor(const engine::Color& color);  // greys keep the hue that stood before
  void SetControlsActive(bool enableColorControls, bool enableAlphaControls);

 private:
  void OnCreate() override;
  void Recalculate();
  void ShowColor();

  engine::Ref<ColorField> _saturationValueArea, _hueBackground;
  engine::Ref<engine::ui::RectTransform> _saturationValueKnob;
  engine::Ref<ColorPickerDragZone> _saturationDragZone;
  engine::Ref<engine::ui::Slider> _hueSlider, _transparencySlider;
  bool _hueSliderIsVertical = false;  // turned around its middle, so that the hues rise from its foot
  std::vector<engine::Ref<engine::ui::CanvasGroup>> _colorControls, _alphaControls;
  float _disabledControlsAlpha = 0.6f;
  std::vector<engine::Ref<engine::ui::Graphic>> _colorDisplayElements;

  engine::Color _currentColor{1, 1, 1, 1};
  float _hue = 0, _saturation = 1, _value = 1, _transparency = 1;  // all of 0 to 1
};

}  // namespace Kelto::LiveryCreatorSystem
