#include "garage/livery/color_picker.h"

#include "engine/ui/theme.h"

namespace Kelto::LiveryCreatorSystem {

using engine::Clamp01;
using engine::Vec2;

DESCRIBE(ColorField) {}
DESCRIBE(ColorPickerDragZone) { FIELD(_dragArea).Optional(); }
DESCRIBE(ColorPicker) {
  FIELDS(_hueSliderIsVertical, _colorControls, _alphaControls, _disabledControlsAlpha, _colorDisplayElements);
  FIELD(_saturationValueArea).Optional();
  FIELD(_saturationValueKnob).Optional();
  FIELD(_saturationDragZone).Optional();
  FIELD(_hueSlider).Optional();
  FIELD(_hueBackground).Optional();
  FIELD(_transparencySlider).Optional();
}

void ColorField::OnCreate() {
  if (auto* usual = Get<ui::SliderFace>()) usual->SetEnabled(false);
}

void ColorField::SetColors(std::vector<engine::Color> colors, bool blackAtFoot) {
  _colors = std::move(colors);
  _blackAtFoot = blackAtFoot;
  Repaint();
}

void ColorField::Paint(ui::Painter& painter, Vec2 size) {
  constexpr int columns = 72;
  const float unit = painter.Scale, radius = 8 * unit;
  auto* slider = Get<ui::Slider>();
  const ui::Box box{0, slider ? size.y * 0.2f : 0, size.x, slider ? size.y * 0.8f : size.y};
  const ui::Tint ink = ui::theme.Color("ink");
  if (_colors.size() < 2) {
    painter.Round(box, radius, m_Color);
    return painter.Ring(box, radius, 2 * unit, ink);
  }
  auto at = [this](float part) {
    float place = part * float(_colors.size() - 1);
    size_t before = std::min(size_t(place), _colors.size() - 2);
    return ui::Tint(Lerp(_colors[before], _colors[before + 1], place - float(before)));
  };
  const size_t first = painter.Out.size();
  for (int i = 0; i < columns; ++i) {
    ui::Tint top = at((float(i) + 0.5f) / columns);
    painter.Gradient({size.x * float(i) / columns, box.Top, size.x * float(i + 1) / columns, box.Bottom}, top,
                     _blackAtFoot ? ui::Tint(engine::Color{0, 0, 0, 1}) : top);
  }
  ui::CutQuadsToRound(painter.Out, first, box, radius);
  if (!slider) return;
  const float half = 12 * unit, x = engine::Lerp(half, size.x - half, slider->Part());
  const ui::Box handle{x - half, 0, x + half, size.y};
  painter.Round(handle, radius, ink);
  painter.Round(handle.Grown(-2 * unit), radius - 2 * unit, ui::White);
  painter.Round(handle.Grown(-5 * unit), radius - 5 * unit, at(slider->Part()));
}

bool ColorPickerDragZone::OnPointer(const ui::PointerEvent& event) {
  using enum ui::PointerEvent::Kind;
  Vec2 local;
  if ((event.What == Down || event.What == Drag) && DragArea().ScreenToLocal(event.Screen, local))
    OnChangeLocalPosition(local);
  return event.What != Wheel;
}

void ColorPicker::OnCreate() {
  auto follow = [this](ui::Slider* slider, float& value) {
    if (!slider) return;
    slider->OnChanged.Add(this, [this, &value](float picked) {
      value = picked;
      Recalculate();
    });
  };
  follow(_hueSlider.get(), _hue);
  if (_hueSlider && _hueSliderIsVertical) _hueSlider->Get<ui::RectTransform>()->SetTurn(90);
  follow(_transparencySlider.get(), _transparency);
  if (_saturationDragZone)
    _saturationDragZone->OnChangeLocalPosition.Add(this, [this](Vec2 point) {
      const engine::Rect area = _saturationDragZone->DragArea().Area();
      _saturation = Clamp01((point.x - area.x) / area.width);
      _value = Clamp01((point.y - area.y) / area.height);
      Recalculate();
    });
  if (_hueBackground)
    _hueBackground->SetColors({{1, 0, 0}, {1, 0.92f, 0.016f}, {0, 1, 0}, {0, 1, 1}, {0, 0, 1}, {1, 0, 1}, {1, 0, 0}},
                              false);
  SetColor(_currentColor);
}

void ColorPicker::SetColor(const engine::Color& color) {
  float hue = 0;
  color.ToHsv(hue, _saturation, _value);
  if (_saturation >= 0.05f) _hue = hue;
  _transparency = color.a;
  _currentColor = color;
  if (_hueSlider) _hueSlider->Set(_hue, false);
  if (_transparencySlider) _transparencySlider->Set(_transparency, false);
  ShowColor();
}

void ColorPicker::Recalculate() {
  _currentColor = WithAlpha(engine::Color::FromHsv(_hue, _saturation, _value), _transparency);
  ShowColor();
  OnColorChanged(_currentColor);
}

void ColorPicker::ShowColor() {
  if (_saturationValueArea) _saturationValueArea->SetColors({{1, 1, 1}, engine::Color::FromHsv(_hue, 1, 1)}, true);
  if (_saturationValueKnob) {
    const Vec2 picked{_saturation, _value};
    _saturationValueKnob->SetAnchors({.Min = picked, .Max = picked, .Size = _saturationValueKnob->Anchors().Size});
  }
  for (auto& element : _colorDisplayElements) element->SetColor(_currentColor);
}

void ColorPicker::SetControlsActive(bool enableColorControls, bool enableAlphaControls) {
  for (auto [controls, enabled] :
       {std::pair(&_colorControls, enableColorControls), {&_alphaControls, enableAlphaControls}})
    for (auto& group : *controls) {
      group->SetAlpha(enabled ? 1 : _disabledControlsAlpha);
      group->SetInteractable(enabled);
      group->SetBlocksRaycasts(enabled);
    }
}

}  // namespace Kelto::LiveryCreatorSystem
