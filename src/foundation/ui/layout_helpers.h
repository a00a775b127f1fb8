#pragma once
// Components that place and size things where the engine's layouts don't suffice: grids, scrollers, masks with a hole,
// bounds.
#include <vector>

#include "engine/render/effects.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/attributes.h"

namespace Drav::UI {

// Keeps the hole of an engine::ui::ImageInverseMask over an element, wherever that moves.
// Ready, but no scene has it yet.
class InverseMaskConpensation : public engine::Component {
  CLASS(InverseMaskConpensation, engine::Component)
 public:
  void RestorePositon();
  void Show(const engine::ui::RectTransform& element);

 protected:
  void OnEnable() override;
  void OnParentChanged() override { RestorePositon(); }
  void OnLateUpdate() override { RestorePositon(); }

 private:
  engine::Ref<engine::ui::ImageInverseMask> m_Mask;
  engine::Ref<const engine::ui::RectTransform> m_MaskElement;
  engine::Rect m_MaskElementOffset{0, 0, 8, 8};  // moves the hole, and makes it larger
};

struct ScrollViewFocusFunctions {
  // The point counts from the lower left corner of the content.
  static void FocusAtPoint(engine::ui::ScrollView& scrollView, engine::Vec2 focusPoint);
  static engine::Vec2 CalculateFocusedScrollPosition(const engine::ui::ScrollView& scrollView, engine::Vec2 focusPoint);
};

// Ready, but no scene has it yet.
class ScrollerVarticalLayoutGruop : public engine::Component {
  CLASS(ScrollerVarticalLayoutGruop, engine::Component)
 public:
  engine::Event<int> OnScrollEnter, OnScrollEnd;
  void CenterOnItem(int index, float time);  // counts from the last child
  void UpdateChildsData();

 private:
  struct IndexScrollItem {
    int value;
  };
  engine::Routine ScrollTo(float time, int index);
  engine::Ref<engine::ui::ScrollView> m_ScrollRect;
  engine::Ref<engine::ui::LayoutGroup> m_Layout;
  std::vector<IndexScrollItem> m_ChildsData;
  int m_ChildCountEnable = 0;
  engine::Ref<engine::ui::RectTransform> m_ChildReference;
  engine::RoutineHandle m_Steprun;
};

// Sizes the cells of a grid so that so many columns and rows fill a rectangle.
// Ready, but no scene has it yet.
class FlexibleGrid : public engine::Component {
  CLASS(FlexibleGrid, engine::Component)
 public:
  void Set(int collums, int rows);
  void CalculateChildScale();

 protected:
  void OnCreate() override;
  void OnEnable() override { CalculateChildScale(); }
  void OnChildrenChanged() override { CalculateChildScale(); }

 private:
  engine::Ref<engine::ui::RectTransform> m_Target;
  engine::Ref<engine::ui::LayoutGroup> m_LayoutGroup;
  bool m_Height = true, m_Width = true;
  RangeValidationAttribute<int, 1> Collums = 4, Rows = 4;
};

}  // namespace Drav::UI

namespace Drav {

// The screen without margins, in pixels from its lower left corner.
class ClampedRectScreenBounds : public engine::Component {
  CLASS(ClampedRectScreenBounds, engine::Component)
 public:
  engine::Rect BoundsRect() { return CalculateOffsetViewRect(); }
  engine::Rect CalculateOffsetViewRect();
  engine::Vec2 Clamp(engine::Vec2 positionInScreenSpace, const engine::ui::RectTransform& rectTransform);
  bool IsPositionWithinBounds(engine::Vec2 position) { return BoundsRect().Contains(position); }

 private:
  RangeValidationAttribute<float, 0, 100> m_OffsetViewRightLeft = 10, m_OffsetViewTopButton = 10;  // percent
  float m_OffsetRightLeft = 0, m_OffsetTopButton = 0;                                              // pixels
};

}  // namespace Drav

namespace Kelto::Utils {

// Ready, but no scene has it yet.
class LayoutGroupAutoUpdater : public engine::Component {  // lays out anew after texts have changed their language
  CLASS(LayoutGroupAutoUpdater, engine::Component)
 protected:
  void OnEnable() override;
  void OnDisable() override { _whileEnabled.Clear(); }

 private:
  engine::Task<void> UpdateLayoutGroup();
  engine::Ref<engine::ui::RectTransform> _layoutGroup;
  engine::Connections _whileEnabled;
};

// Ready, but no scene has it yet.
class PlatformRectAdjuster : public engine::Component {  // another place on phones
  CLASS(PlatformRectAdjuster, engine::Component)
 public:
  struct RectData {
    CLASS(RectData, void)
   public:
    engine::Vec2 anchoredPosition, sizeDelta, anchorMin, anchorMax, pivot{0.5f, 0.5f};
    float rotation = 0;  // degrees
    engine::Vec3 scale = engine::Vec3::One;
    void Apply(engine::ui::RectTransform* rect) const;
    void Record(const engine::ui::RectTransform* rect);
  };

 protected:
  void OnCreate() override;

 private:
  engine::Ref<engine::ui::RectTransform> _rectTransform;
  RectData _rectDataPC, _rectDataMobile;
};

// Ready, but no scene has it yet.
class SpriteAutoResizer : public engine::Component {  // scales a picture in the world to a size
  CLASS(SpriteAutoResizer, engine::Component)
 public:
  void SetSprite(const std::string& texture);
  void AutoResize();

 private:
  engine::Vec2 _targetSize{1, 1};
};

}  // namespace Kelto::Utils
