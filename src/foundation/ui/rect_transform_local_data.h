#pragma once
// The place of a rectangle within its parent, to be put back later.
#include "engine/ui/rect_transform.h"

namespace Drav {

struct RectTransformLocalData {
  engine::Vec3 localEulerAngles, localPosition, localScale = engine::Vec3::One;
  engine::Vec2 anchorMin, anchorMax, anchoredPosition, sizeDelta, pivot;

  RectTransformLocalData() = default;
  RectTransformLocalData(const engine::ui::RectTransform& rectTransform) {
    engine::ui::Anchors anchors = rectTransform.Anchors();
    localEulerAngles = {0, 0, rectTransform.Turn()};
    localPosition = {rectTransform.LocalPosition().x, rectTransform.LocalPosition().y, 0};
    localScale = {rectTransform.Scale().x, rectTransform.Scale().y, 1};
    anchorMin = anchors.Min;
    anchorMax = anchors.Max;
    anchoredPosition = anchors.Position;
    sizeDelta = anchors.Size;
    pivot = anchors.Pivot;
  }
  void ApplyTo(engine::ui::RectTransform& rectTransform) const {  // the local position follows from the anchors
    rectTransform.SetTurn(localEulerAngles.z);
    rectTransform.SetScale(engine::Vec2{localScale.x, localScale.y});
    rectTransform.SetAnchors({anchorMin, anchorMax, pivot, anchoredPosition, sizeDelta});
  }
};

}  // namespace Drav
