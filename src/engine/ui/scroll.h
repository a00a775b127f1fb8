#pragma once
// Content that is larger than its window: a scroll view, and lists that only make the rows that are seen.
#include <functional>

#include "engine/core/log.h"
#include "engine/ui/events.h"
#include "engine/ui/graphics.h"

namespace engine::ui {

// Its children are the content. It follows the finger, goes on when it is let go, and pulls back at the ends.
class ScrollView : public Graphic, public IPointerTarget {
  CLASS(ScrollView, Graphic)
 public:
  Event<Vec2> OnScrolled;  // with the normalised position

  // 0 to 1 along both axes; x = 0 is the left end, y = 1 the top.
  Vec2 NormalizedPosition() const;
  void SetNormalizedPosition(Vec2 position);
  float VerticalPosition() const { return NormalizedPosition().y; }
  void SetVerticalPosition(float position) { SetNormalizedPosition({NormalizedPosition().x, position}); }

  bool Horizontal() const { return m_Horizontal; }
  bool Vertical() const { return m_Vertical; }
  RectTransform* Content() const;
  Vec2 WindowSize() const;

  // From the upper left end, in units. With a time the way is eased.
  Vec2 Offset() const { return m_Offset; }
  Vec2 Range() const { return m_Range; }
  void ScrollTo(Vec2 offset, float seconds = 0);
  void ShowFully(const SceneObject& object, float seconds = 0.16f);
  // Stops it where it rolls. Returns true if that was too fast, until a moment ago, for the player to aim at anything
  // in it.
  bool Catch();

  Box Bar(Vec2 size, float scale) const;  // beside a window of this size; empty when all is seen
  void PaintAbove(Painter& painter, Vec2 size) override;
  bool OnPointer(const PointerEvent& event) override;

 protected:
  friend class Canvas;
  friend class RectTransform;
  virtual bool Arrange(RectTransform& own, int axis);  // true: the children are placed
  void SetOffset(Vec2 offset);                         // may lie a little beyond the ends
  void SetRange(RectTransform& own, int axis, float range);
  Box Window(const Box& own, float scale) const;  // what of the children is seen, in pixels
  void OnUpdate() override;
  void OnDisable() override;

  bool m_Horizontal = false, m_Vertical = true;
  Vec2 m_Offset;

 private:
  Vec2 Clamped(Vec2 offset) const;
  void RollOn(float seconds);
  float m_Edge = 9;     // room around the window for the frames of what is selected
  bool m_Fades = true;  // at its lower edge, while more follows below
  Vec2 m_Range, m_Speed, m_Dragged;
  bool m_Held = false;
  double m_RolledAt = -1;
  Tween m_Way;
};

// One copy of the template for each entry, in the layout of its own object.
class Rows : public Component {
  CLASS(Rows, Component)
 public:
  template <class Row, class F> void Fill(int count, F show) {  // show(row, index)
    FillObjects(count, [&](SceneObject& object, int index) {
      if (Row* row = object.Get<Row>())
        show(*row, index);
      else
        LogError("the rows of '{}' have no {}", Object().Name, Row::StaticType().Name);
    });
  }
  void FillObjects(int count, const std::function<void(SceneObject&, int)>& show);
  const std::vector<Ref<SceneObject>>& All() const { return m_Rows; }

 protected:
  void OnCreate() override;

 private:
  Ref<SceneObject> m_Each, m_Empty;  // m_Empty: shown when there are no rows
  std::vector<Ref<SceneObject>> m_Rows;
};

// Makes as many rows as are seen and uses them again. Rows may have different heights.
class List : public ScrollView {
  CLASS(List, ScrollView)
 public:
  Event<int> OnPicked;  // the button at the root of a row was pressed

  template <class Row, class F> void Fill(int count, F show) {  // show(row, index), also later while scrolling
    FillObjects(count, [show, this](SceneObject& object, int index) {
      if (Row* row = object.Get<Row>())
        show(*row, index);
      else
        LogError("the rows of '{}' have no {}", Object().Name, Row::StaticType().Name);
    });
  }
  void FillObjects(int count, std::function<void(SceneObject&, int)> show);
  void Refresh();  // the same entries, looking different
  int Count() const { return m_Count; }
  size_t RowCount() const { return m_Rows.size(); }  // that exist
  SceneObject* RowOf(int index) const;               // nullptr while no row shows it
  void ShowRow(int index, float seconds = 0.16f);

 protected:
  bool Arrange(RectTransform& own, int axis) override;

 private:
  struct Row {
    RectTransform* Area;
    int Index;
  };
  Row& Grow();
  void Assign(Row& row, int index);
  float LineHeight(int line) const { return m_Heights[size_t(line)] > 0 ? m_Heights[size_t(line)] : m_UsualHeight; }
  float TopOf(int line) const;

  Ref<SceneObject> m_Each, m_Empty;
  int m_Columns = 1;
  float m_CellWidth = 0;  // then as many columns as fit
  float m_Gap = 0;
  Edges m_Padding;
  bool m_AtEnd = false;  // newest lines below, as in a chat

  int m_Count = 0, m_UsedColumns = 1;
  std::function<void(SceneObject&, int)> m_Show;
  std::vector<Row> m_Rows;
  std::vector<float> m_Heights;  // of lines; 0: never seen
  float m_UsualHeight = 0, m_MeasuredWidth = 0;
  bool m_WasAtEnd = true;
  float m_LeftAt = 0;
};

}  // namespace engine::ui
