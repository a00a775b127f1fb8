#pragma once
// Widgets made of others: tabs, steppers, rolling counters and name plates.

#include "engine/ui/graphics.h"
#include "engine/ui/widgets.h"

namespace engine::ui {

// Its children are buttons of which one is chosen; the kerb slides below it.
class Tabs : public Graphic {
  CLASS(Tabs, Graphic)
 public:
  Event<int> OnChanged;
  int Selected() const { return m_Selected; }
  void Select(int index, bool tell = true);
  void PaintAbove(Painter& painter, Vec2 size) override;
  bool Hit(Vec2) const override { return false; }
  std::vector<Button*> Buttons() const;

 private:
  void OnCreate() override;
  void OnChildrenChanged() override;
  void Bind();
  ValueWiring m_Change;
  Box KerbOf(int index) const;
  bool m_Upright = false;
  bool m_Kerb = true;
  int m_Selected = 0;
  std::vector<Ref<Button>> m_Bound;
  Box m_From;
  float m_Way = 1;
  Tween m_Slide;
};

// A value between two buttons: a number, or one of several names.
class Stepper : public Component {
  CLASS(Stepper, Component)
 public:
  Event<int> OnChanged;
  int Value() const { return m_Value; }
  void Set(int value, bool tell = true);
  void SetRange(int min, int max);
  void SetNames(std::vector<std::string> names);  // shown instead of the number; it then goes round
  void Less() { Step(-1); }
  void More() { Step(1); }

 private:
  void OnCreate() override;
  void Step(int way);
  void Show();
  ValueWiring m_Change;
  int m_Value = 0, m_Min = 0, m_Max = 10;
  std::vector<std::string> m_Names;
  Ref<Text> m_Number;
  Ref<Button> m_Less, m_More;
};

// A number that rolls to its next value.
class Counter : public Component {
  CLASS(Counter, Component)
 public:
  int64_t Value() const { return m_Value; }
  void Set(int64_t value, bool rolls = true);

 private:
  int64_t m_Value = 0;
  Ref<Text> m_Number;
  Tween m_Roll;
};

// A player is a number plate: the name, then the clan's tag, which not everybody has.
class NamePlate : public Component {
  CLASS(NamePlate, Component)
 public:
  void Show(std::string_view name, std::string_view clan, bool mine = false);

 private:
  void OnCreate() override;
  Ref<Text> m_Name, m_Clan;
  Ref<SceneObject> m_ClanPart;
};

}  // namespace engine::ui
