#include "engine/ui/rect_transform.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "engine/ui/canvas.h"
#include "engine/ui/graphics.h"
#include "engine/ui/scroll.h"

namespace engine::ui {

DESCRIBE(RectTransform) {
  FIELDS(m_At, m_Margin, m_Width, m_Height, m_MinWidth, m_MaxWidth, m_MinHeight, m_MaxHeight, m_Grow, m_Scale, m_Turn);
  FIELD(m_Source);
}
DESCRIBE(LayoutGroup) { FIELDS(m_Flow, m_Gap, m_Padding, m_Align, m_Pack, m_Columns, m_Cell, m_Equal); }
DESCRIBE(CanvasGroup) { FIELDS(m_Alpha, m_Interactable, m_BlocksRaycasts); }
DESCRIBE(Mask) { FIELDS(m_Round); }

// ---- Placements ----

Placement Placement::operator*(const Placement& p) const {
  Vec2 origin = *this * Vec2{p.X, p.Y};
  return {A * p.A + B * p.C, A * p.B + B * p.D, C * p.A + D * p.C, C * p.B + D * p.D, origin.x, origin.y};
}
Placement Placement::Inverse() const {
  float det = A * D - B * C;
  if (std::abs(det) < 1e-9f) return {0, 0, 0, 0, 0, 0};
  Placement inverse{D / det, -B / det, -C / det, A / det, 0, 0};
  Vec2 origin = inverse * Vec2{X, Y};
  inverse.X = -origin.x;
  inverse.Y = -origin.y;
  return inverse;
}

Placement RectTransform::OwnPlacement() const {
  Placement moved{1, 0, 0, 1, m_Position[0] + m_Offset.x, m_Position[1] + m_Offset.y};
  if (m_Scale == Vec2{1, 1} && m_Turn == 0) return moved;
  float angle = m_Turn * DegToRad, sin = std::sin(angle), cos = std::cos(angle);
  Vec2 pivot = m_Pivot.value_or(Vec2{0.5f, 0.5f}), about{m_Size[0] * pivot.x, m_Size[1] * (1 - pivot.y)};
  Placement turned{cos * m_Scale.x, -sin * m_Scale.y, sin * m_Scale.x, cos * m_Scale.y, 0, 0};
  Vec2 corner = about - turned * about;
  turned.X = corner.x;
  turned.Y = corner.y;
  return moved * turned;
}
Placement RectTransform::ToCanvas() const {
  Placement placement = OwnPlacement();
  for (auto* parent = Parent(); parent; parent = parent->Parent()) placement = parent->OwnPlacement() * placement;
  return placement;
}
Box RectTransform::OnCanvas() const {
  Placement placement = ToCanvas();
  Box box{INFINITY, INFINITY, -INFINITY, -INFINITY};
  for (Vec2 corner : {Vec2{0, 0}, {m_Size[0], 0}, {0, m_Size[1]}, {m_Size[0], m_Size[1]}}) {
    Vec2 p = placement * corner;
    box = {std::min(box.Left, p.x), std::min(box.Top, p.y), std::max(box.Right, p.x), std::max(box.Bottom, p.y)};
  }
  return box;
}

// ---- Positions for game code ----

Vec2 RectTransform::PivotPoint() const {
  Vec2 pivot = m_Pivot.value_or(Vec2{0.5f, 0.5f});
  return ToCanvas() * Vec2{m_Size[0] * pivot.x, m_Size[1] * (1 - pivot.y)};
}
Vec2 RectTransform::ToScreen(Vec2 point) const {
  ui::Canvas* canvas = Canvas();
  return canvas ? canvas->ToScreen(point) : point;
}
Rect RectTransform::Area() const {
  Vec2 pivot = m_Pivot.value_or(Vec2{0.5f, 0.5f});
  return {-pivot.x * m_Size[0], -pivot.y * m_Size[1], m_Size[0], m_Size[1]};
}
Vec2 RectTransform::LocalPosition() const {
  Vec2 pivot = m_Pivot.value_or(Vec2{0.5f, 0.5f});
  Vec2 point{m_Position[0] + m_Offset.x + m_Size[0] * pivot.x, m_Position[1] + m_Offset.y + m_Size[1] * (1 - pivot.y)};
  auto* parent = Parent();
  if (!parent) return {point.x, -point.y};
  Vec2 parentPivot = parent->m_Pivot.value_or(Vec2{0.5f, 0.5f});
  return {point.x - parent->m_Size[0] * parentPivot.x, parent->m_Size[1] * (1 - parentPivot.y) - point.y};
}
void RectTransform::SetLocalPosition(Vec2 position) {
  Vec2 way = position - LocalPosition();
  if (way != Vec2{}) SetAnchoredPosition(AnchoredPosition() + way);
}
void RectTransform::SetScreenPosition(Vec2 position) {
  auto* parent = Parent();
  ui::Canvas* canvas = Canvas();
  if (!parent || !canvas) return;
  Placement inverse = parent->ToCanvas().Inverse();
  Vec2 way = inverse * canvas->FromScreen(position) - inverse * PivotPoint();
  if (way != Vec2{}) SetAnchoredPosition(AnchoredPosition() + Vec2{way.x, -way.y});
}
Vec2 RectTransform::ScreenScale() const {
  Placement placement = ToCanvas();
  ui::Canvas* canvas = Canvas();
  float scale = canvas ? canvas->Scale() : 1;
  return {std::hypot(placement.A, placement.C) * scale, std::hypot(placement.B, placement.D) * scale};
}
std::array<Vec2, 4> RectTransform::ScreenCorners() const {
  Placement placement = ToCanvas();
  return {ToScreen(placement * Vec2{0, m_Size[1]}), ToScreen(placement * Vec2{0, 0}),
          ToScreen(placement * Vec2{m_Size[0], 0}), ToScreen(placement * Vec2{m_Size[0], m_Size[1]})};
}
bool RectTransform::ScreenToLocal(Vec2 screen, Vec2& local) const {
  ui::Canvas* canvas = Canvas();
  if (!canvas) return false;
  Vec2 point = ToCanvas().Inverse() * canvas->FromScreen(screen), pivot = m_Pivot.value_or(Vec2{0.5f, 0.5f});
  local = {point.x - m_Size[0] * pivot.x, m_Size[1] * (1 - pivot.y) - point.y};
  return true;
}

Anchors RectTransform::AnchorsOfPlace() const {
  ui::Anchors anchors;
  if (InFlow() && Parent() && Parent()->m_Layout) {  // where the layout has put it
    anchors = {{0, 1}, {0, 1}, {0.5f, 0.5f}, {}, {m_Size[0], m_Size[1]}};
    anchors.Position = {m_Position[0] + m_Size[0] / 2, -m_Position[1] - m_Size[1] / 2};
    return anchors;
  }
  float* minimum[2] = {&anchors.Min.x, &anchors.Min.y};
  float* maximum[2] = {&anchors.Max.x, &anchors.Max.y};
  float* pivot[2] = {&anchors.Pivot.x, &anchors.Pivot.y};
  float* position[2] = {&anchors.Position.x, &anchors.Position.y};
  float* size[2] = {&anchors.Size.x, &anchors.Size.y};
  for (int axis : {0, 1}) {
    auto where = axis == 0 ? m_At.X : m_At.Y;
    if (where == Place::ByLayout) where = Fixed(axis) > 0 ? Place::Start : Place::Fill;
    float low = m_Margin.Low(axis), high = m_Margin.High(axis);
    if (axis == 1) std::swap(low, high);  // from here on y counts up
    bool atStart = where == (axis == 0 ? Place::Start : Place::End),
         atEnd = where == (axis == 0 ? Place::End : Place::Start);
    *minimum[axis] = *maximum[axis] = *pivot[axis] = atStart ? 0 : atEnd ? 1 : 0.5f;
    *position[axis] = atStart ? low : atEnd ? -high : (low - high);
    *size[axis] = std::max(0.f, m_Size[axis]);
    if (where == Place::Fill || where == Place::Safe) {
      *minimum[axis] = 0;
      *maximum[axis] = 1;
      *position[axis] = (low - high) / 2;
      *size[axis] = -(low + high);
    }
  }
  return anchors;
}
Anchors RectTransform::Anchors() const {
  ui::Anchors anchors = m_Anchors ? *m_Anchors : AnchorsOfPlace();
  for (int axis : {0, 1}) {  // a size that follows the content is the one of the last layout
    float low = axis == 0 ? anchors.Min.x : anchors.Min.y, high = axis == 0 ? anchors.Max.x : anchors.Max.y;
    if (low == high && !m_SizeIsSet[axis]) (axis == 0 ? anchors.Size.x : anchors.Size.y) = std::max(0.f, m_Size[axis]);
  }
  return anchors;
}
void RectTransform::SetAnchors(const ui::Anchors& anchors) {
  ui::Anchors before = Anchors();
  if (anchors.Size.x != before.Size.x) m_SizeIsSet[0] = true;
  if (anchors.Size.y != before.Size.y) m_SizeIsSet[1] = true;
  m_Anchors = anchors;
  m_Pivot = anchors.Pivot;
  Resized();
}
void RectTransform::SetAnchoredPosition(Vec2 position) {
  if (!m_Anchors) m_Anchors = AnchorsOfPlace();
  if (m_Anchors->Position == position) return;
  m_Anchors->Position = position;
  auto* parent = Parent();
  if (!parent || m_Size[0] < 0) return Resized();
  // Moving changes nobody's size, so the layout isn't run again.
  for (int axis : {0, 1}) m_Position[axis] = FreeSpan(axis, parent->m_Size[axis], m_Wanted[axis]).At;
  if (ui::Canvas* canvas = Canvas()) canvas->Changed(false);
}
void RectTransform::SetPivot(Vec2 pivot) {
  ui::Anchors anchors = Anchors();
  anchors.Position += (pivot - anchors.Pivot) * anchors.Size;
  anchors.Pivot = pivot;
  m_Anchors = anchors;
  m_Pivot = pivot;
  Resized();
}
void RectTransform::SetSizeDelta(Vec2 size) {
  ui::Anchors anchors = Anchors();
  if (anchors.Size == size && m_SizeIsSet[0] && m_SizeIsSet[1]) return;
  anchors.Size = size;
  m_Anchors = anchors;
  m_SizeIsSet[0] = m_SizeIsSet[1] = true;
  Resized();
}

void RectTransform::SetSize(float width, float height) {
  if (width == m_Width && height == m_Height) return;
  m_Width = width;
  m_Height = height;
  Resized();
}
void RectTransform::SetMargin(const Edges& margin) {
  if (margin == m_Margin) return;
  m_Margin = margin;
  Resized();
}
void RectTransform::SetPlace(ui::Place place) {
  m_Anchors.reset();
  m_At = place;
  Resized();
}
void RectTransform::SetOffset(Vec2 offset) {
  if (offset == Offset()) return;
  m_Offset = {offset.x, -offset.y};
  if (ui::Canvas* canvas = Canvas()) canvas->Changed(false);
}
void RectTransform::SetScale(Vec2 scale) {
  if (scale == m_Scale) return;
  m_Scale = scale;
  if (ui::Canvas* canvas = Canvas()) canvas->Changed(false);
}
void RectTransform::SetTurn(float degrees) {
  if (-degrees == m_Turn) return;
  m_Turn = -degrees;
  if (ui::Canvas* canvas = Canvas()) canvas->Changed(false);
}

void RectTransform::FadeIn(float seconds) {
  m_Entrance.Stop();
  m_Entrance = Tween(this);
  m_Entrance
      .Then(seconds, Ease::EaseOutCubic, 0.f, 1.f,
            [this](float part) {
              m_Entered = part;
              if (ui::Canvas* canvas = Canvas()) canvas->Changed(false);
            })
      .Play();
}

// ---- The tree ----

RectTransform* RectTransform::Parent() const {
  SceneObject* parent = Object().Parent();
  return parent ? parent->Get<RectTransform>() : nullptr;
}
Canvas* RectTransform::Canvas() const {
  const RectTransform* root = this;
  while (auto* parent = root->Parent()) root = parent;
  return root->Object().Get<ui::Canvas>();
}
void RectTransform::OnEnable() {
  m_TreeChanged = true;
  Resized();
}
void RectTransform::OnDisable() {
  m_Entrance.Stop();
  m_Entered = 1;
}
void RectTransform::OnChildrenChanged() {
  m_TreeChanged = true;
  Resized();
}
void RectTransform::OnParentChanged() { Resized(); }

void RectTransform::Resized() {
  RectTransform* root = this;
  for (auto* rect = this; rect; rect = rect->Parent()) {
    for (int axis : {0, 1}) rect->m_WantChanged[axis] = rect->m_PlaceChanged[axis] = true;
    root = rect;
  }
  m_PaintChanged = true;
  if (auto* canvas = root->Object().Get<ui::Canvas>()) canvas->Changed(true);
}
void RectTransform::Repaint() {
  m_PaintChanged = true;
  if (ui::Canvas* canvas = Canvas()) canvas->Changed(false);
}
void RectTransform::RebuildNow() {
  if (ui::Canvas* canvas = Canvas()) canvas->Arrange();
}

void RectTransform::Refresh() {
  if (!m_TreeChanged) return;
  m_TreeChanged = false;
  m_Children.clear();
  m_Graphics.clear();
  m_Plate = nullptr;
  for (auto* child = Object().FirstChild(); child; child = child->NextSibling())
    if (child->ActiveSelf())
      if (auto* rect = child->Get<RectTransform>()) m_Children.push_back(rect);
  for (Component* component : Object().Components())
    if (auto* graphic = ComponentCast::To<Graphic>(component); graphic && graphic->Enabled()) {
      m_Graphics.push_back(graphic);
      if (!m_Plate) m_Plate = ComponentCast::To<ui::Plate>(component);
    }
  m_Layout = Get<LayoutGroup>();
  m_Scroll = Get<ScrollView>();
  m_Group = Get<CanvasGroup>();
  m_Mask = Get<ui::Mask>();
}
const std::vector<RectTransform*>& RectTransform::Flow() {
  Refresh();
  return m_Children;
}

// ---- Wanted sizes ----

namespace {

float SumWithGaps(const std::vector<float>& sizes, float gap) {
  return sizes.empty() ? 0 : std::accumulate(sizes.begin(), sizes.end(), 0.f) + gap * float(sizes.size() - 1);
}
float Largest(const std::vector<float>& sizes) { return sizes.empty() ? 0 : std::ranges::max(sizes); }

}  // namespace

int LayoutGroup::Columns(float room) const {
  if (m_Columns > 0) return m_Columns;
  return std::max(1, int((room + m_Gap) / (std::max(1.f, m_Cell.x) + m_Gap) + 0.01f));
}

float RectTransform::Wanted(int axis) {
  Refresh();
  if (!m_WantChanged[axis]) return m_Wanted[axis];
  m_WantChanged[axis] = false;
  float own = 0;
  for (Graphic* graphic : m_Graphics) {
    Vec2 wanted = graphic->Wanted(axis == 0 ? 0 : m_Size[0]);
    own = std::max(own, axis == 0 ? wanted.x : wanted.y);
  }
  float wanted = WantedByLayout(axis, own);
  if (Fixed(axis) > 0) wanted = Fixed(axis);
  float least = axis == 0 ? m_MinWidth : m_MinHeight, most = axis == 0 ? m_MaxWidth : m_MaxHeight;
  if (most > 0) wanted = std::min(wanted, most);
  return m_Wanted[axis] = std::max(wanted, least);
}

float RectTransform::WantedByLayout(int axis, float own) {
  std::vector<float> flow;
  float free = 0;
  for (RectTransform* child : m_Children) {
    float wanted = child->Wanted(axis) + child->m_Margin.Sum(axis);
    if (m_Layout && child->InFlow())
      flow.push_back(wanted);
    else if (!m_Layout && !child->m_Anchors)
      free = std::max(free, wanted);
  }
  if (m_Scroll && axis == 1) return own;  // what scrolls asks for no room
  if (!m_Layout) return std::max(own, free);

  const LayoutGroup& layout = *m_Layout;
  const float gap = layout.m_Gap, count = float(flow.size()), padding = layout.m_Padding.Sum(axis);
  bool along = (layout.m_Flow == Flow::Row && axis == 0) || (layout.m_Flow == Flow::Column && axis == 1);
  float inner = Largest(flow);
  if (along) {
    inner = layout.m_Equal ? inner * count + gap * std::max(0.f, count - 1) : SumWithGaps(flow, gap);
  } else if (layout.m_Flow == Flow::Wrap) {
    if (axis == 0) {
      inner = SumWithGaps(flow, gap);
    } else {
      std::vector<float> lanes;
      size_t i = 0;
      for (RectTransform* child : m_Children) {
        if (!child->InFlow()) continue;
        if (child->m_Lane >= lanes.size()) lanes.resize(child->m_Lane + 1u);
        lanes[child->m_Lane] = std::max(lanes[child->m_Lane], flow[i++]);
      }
      inner = SumWithGaps(lanes, gap);
    }
  } else if (layout.m_Flow == Flow::Grid) {
    if (axis == 0) {
      float cell = layout.m_Cell.x > 0 ? layout.m_Cell.x : inner;
      int columns = std::max(1, layout.m_Columns);
      inner = cell * float(columns) + gap * float(columns - 1);
    } else {
      int columns = layout.Columns(m_Size[0] - layout.m_Padding.Sum(0));
      std::vector<float> lines;
      for (size_t i = 0; i < flow.size(); ++i) {
        if (i % size_t(columns) == 0) lines.push_back(0);
        lines.back() = layout.m_Cell.y > 0 ? layout.m_Cell.y : std::max(lines.back(), flow[i]);
      }
      inner = SumWithGaps(lines, gap);
    }
  }
  return std::max(own, inner + padding);
}

// ---- Places ----

RectTransform::Span RectTransform::FreeSpan(int axis, float room, float wanted) const {
  ui::Anchors a = m_Anchors ? *m_Anchors : AnchorsOfPlace();
  float low = axis == 0 ? a.Min.x : a.Min.y, high = axis == 0 ? a.Max.x : a.Max.y,
        pivot = axis == 0 ? a.Pivot.x : a.Pivot.y;
  float position = axis == 0 ? a.Position.x : a.Position.y, size = axis == 0 ? a.Size.x : a.Size.y;
  if (low == high && !m_SizeIsSet[axis]) size = wanted;
  float whole = (high - low) * room + size;
  float at = room * (low + (high - low) * pivot) + position - pivot * whole;
  auto where = axis == 0 ? m_At.X : m_At.Y;
  if (where == Place::Safe && !m_Anchors)
    if (ui::Canvas* canvas = Canvas()) {
      Edges safe = canvas->SafeEdges();
      float start = axis == 0 ? safe.Left : safe.Bottom, end = axis == 0 ? safe.Right : safe.Top;
      at += start;
      whole -= start + end;
    }
  float most = axis == 0 ? m_MaxWidth : m_MaxHeight;
  if (most > 0 && whole > most) {  // wide pages stand in the middle
    at += (whole - most) / 2;
    whole = most;
  }
  return {axis == 0 ? at : room - at - whole, whole};
}

namespace {

// Sizes along a line: first what each wants; what is left goes to those that grow, and what lacks is taken from them,
// then from everybody without a size of its own.
struct Share {
  std::vector<float> Sizes, Grow;
  std::vector<bool> Fixed;

  void Fit(float room, float gap, bool equal) {
    if (Sizes.empty()) return;
    if (equal) return Sizes.assign(Sizes.size(), (room - gap * float(Sizes.size() - 1)) / float(Sizes.size()));
    float left = room - SumWithGaps(Sizes, gap), growers = std::accumulate(Grow.begin(), Grow.end(), 0.f);
    if (left > 0 && growers > 0)
      for (size_t i = 0; i < Sizes.size(); ++i) Sizes[i] += left * Grow[i] / growers;
    for (bool ofGrowers : {true, false}) {
      auto soft = [&](size_t i) { return !Fixed[i] && (Grow[i] > 0) == ofGrowers; };
      float all = 0;
      for (size_t i = 0; i < Sizes.size(); ++i) all += soft(i) ? Sizes[i] : 0;
      float take = std::min(-left, all);
      if (take <= 0) continue;
      for (size_t i = 0; i < Sizes.size(); ++i)
        if (soft(i)) Sizes[i] -= take * Sizes[i] / all;
      left += take;
    }
  }
};

}  // namespace

void RectTransform::PlaceAlong(int axis, float at, float size) {
  Refresh();
  m_Position[axis] = at;
  size = std::max(0.f, size);
  if (size == m_Size[axis] && !m_PlaceChanged[axis]) return;
  if (size != m_Size[axis]) {
    m_PaintChanged = true;
    if (!OnSizeChanged.Empty())
      if (ui::Canvas* canvas = Canvas()) canvas->AddResized(*this);
  }
  m_Size[axis] = size;
  m_PlaceChanged[axis] = false;
  if (axis == 0) m_WantChanged[1] = m_PlaceChanged[1] = true;
  if (m_Scroll && m_Scroll->Arrange(*this, axis)) return;

  for (RectTransform* child : m_Children) {
    if (m_Layout && child->InFlow()) continue;
    Span span = child->FreeSpan(axis, size, child->Wanted(axis));
    child->PlaceAlong(axis, span.At, span.Size);
  }
  if (m_Layout) PlaceFlow(axis);
}

void RectTransform::PlaceFlow(int axis) {
  const LayoutGroup& layout = *m_Layout;
  const float gap = layout.m_Gap, start = layout.m_Padding.Low(axis), inner = m_Size[axis] - layout.m_Padding.Sum(axis);
  std::vector<RectTransform*> flow;
  Share share;
  for (RectTransform* child : m_Children) {
    if (!child->InFlow()) continue;
    flow.push_back(child);
    share.Sizes.push_back(child->Wanted(axis) + child->m_Margin.Sum(axis));
    share.Grow.push_back(child->m_Grow);
    share.Fixed.push_back(axis == 0 ? child->m_Width > 0 : child->m_Grow == 0);  // heights follow from widths
  }
  auto place = [&](size_t i, float at, float size) {
    const Edges& margin = flow[i]->m_Margin;
    flow[i]->PlaceAlong(axis, at + margin.Low(axis), size - margin.Sum(axis));
  };

  bool along = (layout.m_Flow == Flow::Row && axis == 0) || (layout.m_Flow == Flow::Column && axis == 1);
  if (along) {
    share.Fit(inner, gap, layout.m_Equal);
    float left = inner - SumWithGaps(share.Sizes, gap), between = gap, at = start;
    if (layout.m_Pack == Align::Center) at += left / 2;
    if (layout.m_Pack == Align::End) at += left;
    if (layout.m_Pack == Align::Stretch && flow.size() > 1 && left > 0) between += left / float(flow.size() - 1);
    for (size_t i = 0; i < flow.size(); ++i) {
      place(i, at, share.Sizes[i]);
      at += share.Sizes[i] + between;
    }
  } else if (layout.m_Flow == Flow::Row || layout.m_Flow == Flow::Column) {
    for (size_t i = 0; i < flow.size(); ++i) {
      bool stretch = layout.m_Align == Align::Stretch && flow[i]->Fixed(axis) == 0;
      float size = stretch ? inner : std::min(share.Sizes[i], inner), left = inner - size;
      bool centered = layout.m_Align == Align::Center || (layout.m_Align == Align::Stretch && axis == 1);
      place(i, start + (centered ? left / 2 : layout.m_Align == Align::End ? left : 0), size);
    }
  } else if (layout.m_Flow == Flow::Wrap) {
    if (axis == 0) {
      float stretch = 1;  // a line that has room for one more is stretched as the one above it
      uint8_t lane = 0;
      for (size_t i = 0; i < flow.size(); ++lane) {
        size_t end = i;
        float used = 0;
        for (; end < flow.size(); ++end) {
          const float size = std::min(share.Sizes[end], inner), gaps = gap * float(end - i);
          if (end > i && used + size + gaps > inner + 0.5f) break;
          used += size;
        }
        const float room = inner - gap * float(end - i - 1);
        if (layout.m_Equal && used > 0 && room - used < share.Sizes[end - 1] + gap)
          stretch = std::max(1.f, room / used);
        for (float at = start; i < end; ++i) {
          const float size = std::min(share.Sizes[i], inner) * stretch;
          flow[i]->m_Lane = lane;
          place(i, at, size);
          at += size + gap;
        }
      }
    } else {
      float at = start, height = 0;
      for (size_t i = 0, from = 0; i <= flow.size(); ++i) {
        if (i < flow.size() && flow[i]->m_Lane == flow[from]->m_Lane) {
          height = std::max(height, share.Sizes[i]);
          continue;
        }
        for (; from < i; ++from) place(from, at, height);
        at += height + gap;
        height = i < flow.size() ? share.Sizes[i] : 0;
      }
    }
  } else {
    int columns = layout.Columns(m_Size[0] - layout.m_Padding.Sum(0));
    if (axis == 0) {
      float cell = layout.m_Cell.x > 0 && layout.m_Columns > 0 ? layout.m_Cell.x
                                                               : (inner - gap * float(columns - 1)) / float(columns);
      for (size_t i = 0; i < flow.size(); ++i) place(i, start + float(i % size_t(columns)) * (cell + gap), cell);
    } else {
      float at = start;
      for (size_t i = 0; i < flow.size(); i += size_t(columns)) {
        size_t end = std::min(flow.size(), i + size_t(columns));
        float height = layout.m_Cell.y > 0 ? layout.m_Cell.y
                                           : *std::max_element(share.Sizes.begin() + ptrdiff_t(i),
                                                               share.Sizes.begin() + ptrdiff_t(end));
        for (size_t k = i; k < end; ++k) place(k, at, height);
        at += height + gap;
      }
    }
  }
}

// ---- Groups ----

static void ResizeOf(const Component& component) {
  if (auto* rect = component.Get<RectTransform>()) rect->Resized();
}
void LayoutGroup::SetCell(Vec2 size) {
  if (size == m_Cell) return;
  m_Cell = size;
  ResizeOf(*this);
}
void LayoutGroup::OnFieldsChanged() { ResizeOf(*this); }

void CanvasGroup::SetAlpha(float alpha) {
  alpha = Clamp01(alpha);
  if (alpha == m_Alpha) return;
  m_Alpha = alpha;
  OnFieldsChanged();
}
void CanvasGroup::SetInteractable(bool interactable) {
  if (interactable == m_Interactable) return;
  m_Interactable = interactable;
  OnFieldsChanged();
}
void CanvasGroup::OnEnable() {  // it may have been added to a rectangle that was drawn before
  if (auto* rect = Get<RectTransform>()) rect->m_TreeChanged = true;
  OnFieldsChanged();
}
void CanvasGroup::OnFieldsChanged() {
  if (auto* rect = Get<RectTransform>()) rect->Repaint();
}

}  // namespace engine::ui
