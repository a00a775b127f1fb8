/*
 * Places, sizes and scrolls interface elements, with helpers that work independently of each
 * other. Most of them recompute from current sizes when something happens, such as enabling,
 * creation, a resize or a change of language. The scrolling helpers turn a point or an item's
 * index into a position from 0 to 1.
 */
#include "foundation/ui/layout_helpers.h"

#include <algorithm>

#include "engine/input/display.h"
#include "engine/text/format.h"
#include "engine/text/localization.h"
#include "engine/ui/canvas.h"
#include "foundation/game_settings.h"
#include "foundation/utility.h"

namespace Drav::UI {

using engine::ui::RectTransform;
DESCRIBE(InverseMaskConpensation) {
  FIELDS(m_Mask, m_MaskElementOffset);
  // Optional because Show can supply the element later; until then RestorePositon does nothing.
  FIELD(m_MaskElement).Optional();
}
DESCRIBE(ScrollerVarticalLayoutGruop) {
  FIELDS(m_ScrollRect, m_Layout);
  METHOD(CenterOnItem);
}
DESCRIBE(FlexibleGrid) { FIELDS(m_Target, m_LayoutGroup, m_Height, m_Width, Collums, Rows); }

void InverseMaskConpensation::OnEnable() { RestorePositon(); }
void InverseMaskConpensation::Show(const RectTransform& element) {
  m_MaskElement = element;
  RestorePositon();
}
void InverseMaskConpensation::RestorePositon() {
  auto* own = m_Mask ? m_Mask->Get<RectTransform>() : nullptr;
  // The two boxes are compared in canvas coordinates, which only fit together if both elements are
  // on the same canvas.
  if (!own || !m_MaskElement || m_MaskElement->Canvas() != own->Canvas()) return;
  engine::ui::Box element = m_MaskElement->OnCanvas(), around = own->OnCanvas();
  const engine::Rect& offset = m_MaskElementOffset;
  // Turns the element's box into one relative to the mask's corner: with the element's left at
  // 300, the mask's at 100 and an x offset of 10, the hole starts at 210. Top is smaller than
  // Bottom here, so a positive y offset is subtracted and moves the hole up.
  engine::ui::Box hole = element.Moved(-around.Left + offset.x, -around.Top - offset.y);
  // The offset's width and height are totals: a width of 20 adds 10 on each side.
  hole.Left -= offset.width / 2, hole.Right += offset.width / 2;
  hole.Top -= offset.height / 2, hole.Bottom += offset.height / 2;
  const engine::ui::Box& known = m_Mask->Hole();
  // An unchanged hole is not set again, so repeated calls leave the mask alone.
  if (hole.Left != known.Left || hole.Top != known.Top || hole.Right != known.Right || hole.Bottom != known.Bottom)
    m_Mask->SetHole(hole);
}

void ScrollViewFocusFunctions::FocusAtPoint(engine::ui::ScrollView& scrollView, engine::Vec2 focusPoint) {
  scrollView.SetNormalizedPosition(CalculateFocusedScrollPosition(scrollView, focusPoint));
}
engine::Vec2 ScrollViewFocusFunctions::CalculateFocusedScrollPosition(const engine::ui::ScrollView& scrollView,
                                                                      engine::Vec2 focusPoint) {
  engine::Vec2 position = scrollView.NormalizedPosition(), window = scrollView.WindowSize();
  RectTransform* content = scrollView.Content();
  if (!content) return position;
  // The content's size and the focus point are both in its unscaled units, so both are scaled
  // before they are compared with the window.
  engine::Vec2 size = engine::Vec2{content->Width(), content->Height()} * content->Scale(),
               focus = focusPoint * content->Scale();
  // Puts the focus in the middle of the window: with content 1000 wide, a window of 200 and a
  // focus at 500, (500 - 100) / 800 gives 0.5. A focus at 50 comes out negative and is clamped to
  // 0. An axis whose content fits keeps its position, which also avoids dividing by zero.
  if (scrollView.Horizontal() && size.x > window.x)
    position.x = engine::Clamp01((focus.x - window.x / 2) / (size.x - window.x));
  if (scrollView.Vertical() && size.y > window.y)
    position.y = engine::Clamp01((focus.y - window.y / 2) / (size.y - window.y));
  return position;
}

void ScrollerVarticalLayoutGruop::CenterOnItem(int index, float time) {
  // The earlier scroll is stopped, or two routines would set the same position in turn.
  m_Steprun.Stop();
  m_Steprun = StartRoutine(ScrollTo(time, index));
}
// Gives each active child the number of active ones before it, and each inactive child 0. The list
// is then reversed, so index 0 means the last child: three active children give 2, 1, 0. Inactive
// children still take up an index.
void ScrollerVarticalLayoutGruop::UpdateChildsData() {
  m_ChildsData.clear();
  m_ChildCountEnable = 0;
  for (engine::SceneObject* child : m_Layout->Object().Children()) {
    bool active = child->ActiveSelf();
    m_ChildsData.push_back({active ? m_ChildCountEnable : 0});
    if (!active) continue;
    ++m_ChildCountEnable;
    // One active child serves as the measure for every row, and it is replaced only when it is
    // gone or inactive.
    if (!m_ChildReference || !m_ChildReference->Object().ActiveSelf()) m_ChildReference = child->Get<RectTransform>();
  }
  std::ranges::reverse(m_ChildsData);
}
engine::Routine ScrollerVarticalLayoutGruop::ScrollTo(float time, int index) {
  // Children are counted a frame later, so changes made to them in the same frame as the call are
  // included.
  co_await engine::NextFrame();
  UpdateChildsData();
  if (!m_ChildReference || m_ChildsData.empty()) co_return;
  // An index out of range falls back to 0, the last child.
  if (index < 0 || index >= int(m_ChildsData.size())) index = 0;
  OnScrollEnter(index);

  float pitch = m_ChildReference->Height() + m_Layout->Gap(), window = m_ScrollRect->WindowSize().y;
  float beyond = pitch * float(m_ChildCountEnable) - window;
  // Centres the row in the window. With a pitch of 100, ten active rows and a window of 400, 600
  // lies beyond the window; a value of 4 gives (500 - 200 - 50) / 600, about 0.42, and a value of
  // 9 is clamped to 1. If the rows fit, the target is 1 and nothing is divided.
  float target =
      beyond > 0
          ? engine::Clamp01((pitch * float(m_ChildsData[size_t(index)].value + 1) - window / 2 - pitch / 2) / beyond)
          : 1;
  float start = m_ScrollRect->VerticalPosition();
  for (float t = 0; t < 1;) {
    // A time of zero or less finishes in a single step. Unscaled time keeps the scroll independent
    // of the game's time scale.
    t += time > 0 ? engine::loop.Time.UnscaledDelta / time : 1;
    m_ScrollRect->SetVerticalPosition(start + (target - start) * engine::Clamp01(t));
    co_await engine::NextFrame();
  }
  m_ScrollRect->SetVerticalPosition(target);
  OnScrollEnd(index);
}

void FlexibleGrid::OnCreate() { m_Target->OnSizeChanged.Add(this, &FlexibleGrid::CalculateChildScale); }
void FlexibleGrid::Set(int collums, int rows) {
  // Both counts are divisors in CalculateChildScale, so they are kept at 1 or more.
  Collums = std::max(1, collums);
  Rows = std::max(1, rows);
  CalculateChildScale();
}
void FlexibleGrid::CalculateChildScale() {
  if (m_Target->Width() < 0) return;
  engine::Vec2 cell = m_LayoutGroup->Cell();
  // Each cell gives up one whole gap: a width of 400 in 4 columns with a gap of 10 makes cells of
  // 90. An axis whose flag is off keeps the cell size it had.
  if (m_Width) cell.x = m_Target->Width() / float(Collums) - m_LayoutGroup->Gap();
  if (m_Height) cell.y = m_Target->Height() / float(Rows) - m_LayoutGroup->Gap();
  m_LayoutGroup->SetCell(cell);
}

}  // namespace Drav::UI

namespace Drav {

DESCRIBE(ClampedRectScreenBounds) { FIELDS(m_OffsetViewRightLeft, m_OffsetViewTopButton); }

engine::Rect ClampedRectScreenBounds::CalculateOffsetViewRect() {
  float width = float(engine::display.Width), height = float(engine::display.Height);
  m_OffsetRightLeft = Utility::CalculatePercentage(width, m_OffsetViewRightLeft);
  m_OffsetTopButton = Utility::CalculatePercentage(height, m_OffsetViewTopButton);
  // Each offset is the total for two opposite sides: on a width of 1000, an offset of 100 gives a
  // rectangle that starts at 50 and is 900 wide.
  return {m_OffsetRightLeft / 2, m_OffsetTopButton / 2, width - m_OffsetRightLeft, height - m_OffsetTopButton};
}
engine::Vec2 ClampedRectScreenBounds::Clamp(engine::Vec2 at, const engine::ui::RectTransform& rectTransform) {
  engine::Rect bounds = BoundsRect();
  // An element larger than the bounds makes low exceed high, for which std::clamp is undefined.
  // This version then still returns one of the two limits.
  auto clamp = [](float value, float low, float high) { return value < low ? low : value > high ? high : value; };
  // The limits are drawn in by half the element's size, so the point is taken as its centre and
  // the whole element stays inside.
  float x = rectTransform.Width() / 2, y = rectTransform.Height() / 2;
  return {clamp(at.x, bounds.x + x, bounds.Max().x - x), clamp(at.y, bounds.y + y, bounds.Max().y - y)};
}

}  // namespace Drav

namespace Kelto::Utils {

DESCRIBE(LayoutGroupAutoUpdater) { FIELDS(_layoutGroup); }
DESCRIBE(PlatformRectAdjuster::RectData) {
  FIELDS(anchoredPosition, sizeDelta, anchorMin, anchorMax, pivot, rotation, scale);
}
DESCRIBE(PlatformRectAdjuster) { FIELDS(_rectTransform, _rectDataPC, _rectDataMobile); }
DESCRIBE(SpriteAutoResizer) {
  FIELD(_targetSize);
  d.Needs<engine::SpriteRenderer>();
}

void LayoutGroupAutoUpdater::OnEnable() {
  _whileEnabled += engine::localization.OnLanguageChanged.Add(this, [this] { UpdateLayoutGroup().Detach(); });
  UpdateLayoutGroup().Detach();
}
engine::Task<void> LayoutGroupAutoUpdater::UpdateLayoutGroup() {
  // Copied into the coroutine, because this component may be gone two frames later; after the wait
  // only the local Ref is used.
  const engine::Ref group = _layoutGroup;
  co_await engine::Frames(2);
  if (group) group->RebuildNow();
}

void PlatformRectAdjuster::OnCreate() {
  (Kiv::GameSettings::IsMobilePlatform() ? _rectDataMobile : _rectDataPC).Apply(_rectTransform.get());
}
void PlatformRectAdjuster::RectData::Apply(engine::ui::RectTransform* rect) const {
  if (!rect) {
    engine::LogError("RectTransform is Null!!! Cant Apply RectData!!!");
    return;
  }
  rect->SetAnchors({anchorMin, anchorMax, pivot, anchoredPosition, sizeDelta});
  rect->SetTurn(rotation);
  rect->SetScale({scale.x, scale.y});
}
// The counterpart of Apply: it reads the same values back from a rectangle. The scale's z is
// stored as 1, and Apply ignores it.
void PlatformRectAdjuster::RectData::Record(const engine::ui::RectTransform* rect) {
  if (!rect) {
    engine::LogError("RectTransform is Null!!! Cant Record RectData!!!");
    return;
  }
  engine::ui::Anchors anchors = rect->Anchors();
  anchoredPosition = anchors.Position;
  sizeDelta = anchors.Size;
  anchorMin = anchors.Min;
  anchorMax = anchors.Max;
  pivot = anchors.Pivot;
  rotation = engine::Repeat(rect->Turn(), 360);
  scale = {rect->Scale().x, rect->Scale().y, 1};
}

void SpriteAutoResizer::SetSprite(const std::string& texture) {
  if (auto* sprite = Get<engine::SpriteRenderer>()) sprite->Texture = texture;
  AutoResize();
}
void SpriteAutoResizer::AutoResize() {
  auto* sprite = Get<engine::SpriteRenderer>();
  // A size of zero or less can't be divided by, so the scale is left as it was.
  if (!sprite || sprite->Size.x <= 0 || sprite->Size.y <= 0) return;
  float z = Object().LocalScale().z;
  // The scale is the target over the sprite's size: a sprite 2 wide with a target of 3 gets 1.5.
  // It replaces the old x and y scale, so repeated calls don't add up.
  Object().SetLocalScale({_targetSize.x / sprite->Size.x, _targetSize.y / sprite->Size.y, z});
}

}  // namespace Kelto::Utils
