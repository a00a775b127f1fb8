#pragma once
// The rectangle of a thing in the interface, and how rectangles share their room.
//
// A parent's layout places its children, unless a child names a place ("top left") or code gives it anchors. Sizes come
// from below (what texts and pictures want) and room from above. Nothing is computed while nothing changes.
//
// Layout counts from the upper left corner, y down. Anchors, positions and corners are for game code and count y up.
#include <array>
#include <optional>
#include <vector>

#include "engine/loop/tween.h"
#include "engine/scene/content.h"
#include "engine/scene/states.h"
#include "engine/ui/painter.h"
#include "engine/ui/typeset.h"
#include "engine/ui/values.h"

namespace engine::ui {

class Canvas;
class CanvasGroup;
class Graphic;
class LayoutGroup;
class Mask;
class Plate;
class ScrollView;

struct Anchors {  // Min and Max are parts of the parent; Size is what the rectangle has beyond them
  Vec2 Min, Max, Pivot{0.5f, 0.5f}, Position, Size;
};

// Where a point of a rectangle is on its canvas, through all turned and scaled parents.
struct Placement {
  float A = 1, B = 0, C = 0, D = 1, X = 0, Y = 0;
  Vec2 operator*(Vec2 p) const { return {A * p.x + B * p.y + X, C * p.x + D * p.y + Y}; }
  Placement operator*(const Placement& p) const;
  Placement Inverse() const;
  bool Plain() const { return A == 1 && B == 0 && C == 0 && D == 1; }  // only moved
};

class RectTransform : public Component, public IFieldsChanged {
  CLASS(RectTransform, Component)
 public:
  Event<> OnSizeChanged;  // after a layout that gave it another size

  float Width() const { return m_Size[0]; }
  float Height() const { return m_Size[1]; }
  Rect Area() const;  // relative to the pivot, y up
  RectTransform* Parent() const;
  ui::Canvas* Canvas() const;  // the one that draws it

  // Wishes for the layout; 0: as its content wants.
  void SetSize(float width, float height);
  void SetMargin(const Edges& margin);
  void SetPlace(ui::Place place);

  // Setting any of these takes the rectangle out of its parent's layout. A size that nobody set stays the one its
  // content wants.
  ui::Anchors Anchors() const;
  void SetAnchors(const ui::Anchors& anchors);
  Vec2 AnchoredPosition() const { return Anchors().Position; }
  void SetAnchoredPosition(Vec2 position);
  void SetPivot(Vec2 pivot);  // the rectangle stays where it is
  void SetSizeDelta(Vec2 size);

  // Applied after layout: neighbours don't move.
  void SetOffset(Vec2 offset);  // y up
  Vec2 Offset() const { return {m_Offset.x, -m_Offset.y}; }
  void SetScale(Vec2 scale);
  void SetScale(float scale) { SetScale({scale, scale}); }
  Vec2 Scale() const { return m_Scale; }
  void SetTurn(float degrees);  // counter-clockwise, as angles about z are
  float Turn() const { return -m_Turn; }

  // The place of the pivot: relative to the parent's pivot, or in pixels of the screen from its lower left corner.
  Vec2 LocalPosition() const;
  void SetLocalPosition(Vec2 position);
  Vec2 ScreenPosition() const { return ToScreen(PivotPoint()); }
  void SetScreenPosition(Vec2 position);
  Vec2 ScreenScale() const;                            // pixels a unit along both sides
  std::array<Vec2, 4> ScreenCorners() const;           // lower left, upper left, upper right, lower right
  bool ScreenToLocal(Vec2 screen, Vec2& local) const;  // relative to the pivot, y up

  void Resized();     // what it wants may have changed
  void Repaint();     // it looks different, but keeps its size
  void RebuildNow();  // final sizes before this call returns
  void OnFieldsChanged() override { Resized(); }

  // Fades it in while its children rise; presses count meanwhile. Canvas::FadeAway is the way out.
  void FadeIn(float seconds = 0.22f);
  const SourcePlace& WrittenAt() const { return m_Source; }

  Placement ToCanvas() const;                 // from its upper left corner, y down
  Box OnCanvas() const;                       // the box around it
  const std::vector<RectTransform*>& Flow();  // active children in their order

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void OnChildrenChanged() override;
  void OnParentChanged() override;

 private:
  friend class ui::Canvas;
  friend class CanvasGroup;
  friend class Graphic;
  friend class List;
  friend class ScrollView;

  struct Span {
    float At, Size;
  };
  void Refresh();
  float Wanted(int axis);  // widths must be final before heights are asked for
  float WantedByLayout(int axis, float own);
  void PlaceAlong(int axis, float at, float size);
  void PlaceFlow(int axis);
  Span FreeSpan(int axis, float room, float wanted) const;
  ui::Anchors AnchorsOfPlace() const;
  bool InFlow() const { return m_At.X == Place::ByLayout && !m_Anchors; }
  float Fixed(int axis) const { return axis == 0 ? m_Width : m_Height; }
  Vec2 PivotPoint() const;
  Vec2 ToScreen(Vec2 point) const;
  Placement OwnPlacement() const;

  // From content.
  ui::Place m_At;
  Edges m_Margin;
  float m_Width = 0, m_Height = 0, m_MinWidth = 0, m_MaxWidth = 0, m_MinHeight = 0, m_MaxHeight = 0, m_Grow = 0;
  Vec2 m_Scale{1, 1};
  float m_Turn = 0;  // clockwise
  SourcePlace m_Source;

  std::optional<ui::Anchors> m_Anchors;
  bool m_SizeIsSet[2] = {false, false};
  std::optional<Vec2> m_Pivot;
  Vec2 m_Offset;

  // Found again after children or components changed.
  std::vector<RectTransform*> m_Children;
  std::vector<Graphic*> m_Graphics;
  LayoutGroup* m_Layout = nullptr;
  ScrollView* m_Scroll = nullptr;
  CanvasGroup* m_Group = nullptr;
  ui::Mask* m_Mask = nullptr;
  ui::Plate* m_Plate = nullptr;
  bool m_TreeChanged = true;

  float m_Position[2] = {0, 0}, m_Size[2] = {-1, -1}, m_Wanted[2] = {0, 0};
  bool m_WantChanged[2] = {true, true}, m_PlaceChanged[2] = {true, true};
  uint8_t m_Lane = 0;  // of a wrapping row: in which line

  float m_Entered = 1;
  Tween m_Entrance;
  bool m_PaintChanged = true;
  Tint m_PaintedInk, m_PaintedGround;
  float m_PaintedScale = 0;
  Mesh m_Below, m_Above;  // relative to the upper left corner, in pixels
};

enum class Flow { Row, Column, Grid, Wrap };
ENUM(Flow, Row, Column, Grid, Wrap)

// Places the children of its object one after another.
class LayoutGroup : public Component, public IFieldsChanged {
  CLASS(LayoutGroup, Component)
 public:
  float Gap() const { return m_Gap; }
  void SetCell(Vec2 size);  // of a grid; 0: as wide as the columns are, as high as the tallest of a line
  Vec2 Cell() const { return m_Cell; }
  void OnFieldsChanged() override;

 private:
  friend class RectTransform;
  int Columns(float room) const;
  ui::Flow m_Flow = ui::Flow::Row;
  float m_Gap = 0;
  Edges m_Padding;
  ui::Align m_Align = ui::Align::Stretch;  // across the flow
  ui::Align m_Pack = ui::Align::Start;     // along it; Stretch: the gaps share what is left
  int m_Columns = 1;                       // 0: as many as fit
  Vec2 m_Cell;
  bool m_Equal = false;  // all as wide (or high) as each other; wrapping: they fill their lines
};

// Fades its tree, and decides what reaches it.
class CanvasGroup : public Component, public IFieldsChanged {
  CLASS(CanvasGroup, Component)
 public:
  float Alpha() const { return m_Alpha; }
  void SetAlpha(float alpha);
  bool Interactable() const { return m_Interactable; }
  void SetInteractable(bool interactable);
  bool BlocksRaycasts() const { return m_BlocksRaycasts; }
  void SetBlocksRaycasts(bool blocks) { m_BlocksRaycasts = blocks; }
  void OnFieldsChanged() override;

 protected:
  void OnEnable() override;

 private:
  float m_Alpha = 1;
  bool m_Interactable = true, m_BlocksRaycasts = true;
};

// Cuts what its children draw, and lets no pointer through outside.
class Mask : public Component {
  CLASS(Mask, Component)
 public:
  bool Round() const { return m_Round; }

 private:
  bool m_Round = false;
};

}  // namespace engine::ui
