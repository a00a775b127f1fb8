#pragma once
// What players press, slide and type into.
#include <functional>

#include "engine/ui/events.h"
#include "engine/ui/graphics.h"

namespace engine::ui {

// Shares what all of these have: being switched off, hovered, selected by keys.
class Selectable : public Component, public IPointerTarget, public ISelectable, public IFieldsChanged {
  CLASS(Selectable, Component)
 public:
  bool Interactable() const { return m_Interactable; }  // its own flag
  bool IsInteractable() const;                          // and that of all groups above
  virtual void SetInteractable(bool interactable);

  bool OnPointer(const PointerEvent& event) override;
  bool CanSelect() const override { return m_Interactable; }
  void OnSelect(bool byKeys) override;
  void OnDeselect() override;
  void OnFieldsChanged() override;

 protected:
  void OnEnable() override;
  void OnDisable() override;
  ui::Plate* Face() const { return Get<Plate>(); }
  void Look(Plate::State state, bool on);
  bool m_Interactable = true;
};

class Button : public Selectable {
  CLASS(Button, Selectable)
 public:
  Event<> OnClick;
  Event<> OnDown, OnUp;  // for what repeats while it is held
  Event<> OnRefused;     // pressed while it is switched off: say why

  bool OnPointer(const PointerEvent& event) override;
  bool OnKey(const KeyEvent& event) override;
  bool CanSelect() const override { return true; }
  virtual void Press();  // as if it was clicked

  void SetText(std::string richText);
  template <class... A> void SetTerm(std::string_view term, const A&... values) {
    if (m_Label) m_Label->ShowTerm(term, values...);
  }
  Text* Label() const { return m_Label.get(); }
  void SetFace(std::string_view face);
  void SetSelected(bool selected);
  bool IsMain() const;

 private:
  Wiring m_Click;
  Ref<Text> m_Label;
  bool m_Held = false;
};

class Toggle : public Selectable {
  CLASS(Toggle, Selectable)
 public:
  Event<bool> OnChanged;
  bool IsOn() const { return m_On; }
  void Set(bool on, bool tell = true);
  bool OnPointer(const PointerEvent& event) override;
  bool OnKey(const KeyEvent& event) override;
  void OnFieldsChanged() override;

 private:
  friend class ToggleFace;
  void OnEnable() override;
  bool m_On = false;
  ValueWiring m_Change;
  float m_Shown = 0;  // 0 off, 1 on
  Tween m_Slide;
};
class ToggleFace : public Graphic {
  CLASS(ToggleFace, Graphic)
 public:
  void Paint(Painter& painter, Vec2 size) override;
  Vec2 Wanted(float) override { return {56, 32}; }
};

class Slider : public Selectable {
  CLASS(Slider, Selectable)
 public:
  Event<float> OnChanged;
  float Value() const { return m_Value; }
  float Min() const { return m_Min; }
  float Max() const { return m_Max; }
  void Set(float value, bool tell = true);
  void SetRange(float min, float max, bool whole);
  float Part() const { return m_Max > m_Min ? (m_Value - m_Min) / (m_Max - m_Min) : 0; }
  bool OnPointer(const PointerEvent& event) override;
  bool OnKey(const KeyEvent& event) override;
  void OnFieldsChanged() override;

 private:
  void Follow(const PointerEvent& event);
  ValueWiring m_Change;
  float m_Value = 0, m_Min = 0, m_Max = 1;
  bool m_Whole = false;
  float m_Step = 0;  // of a key press; 0: a twentieth of the range
};
class SliderFace : public Graphic {
  CLASS(SliderFace, Graphic)
 public:
  void Paint(Painter& painter, Vec2 size) override;
  Vec2 Wanted(float) override { return {160, 32}; }
};

// A bar that tells how far something is.
class Progress : public Graphic {
  CLASS(Progress, Graphic)
 public:
  void Paint(Painter& painter, Vec2 size) override;
  Vec2 Wanted(float) override { return {80, 10}; }
  bool Hit(Vec2) const override { return false; }
  float Value() const { return m_Value; }
  void Set(float value, float seconds = 0);

 private:
  float m_Value = 0;
  Tint m_Track;
  Tween m_Way;
};

enum class ContentType { Any, Integer, Decimal, Alphanumeric, Name, Password, Custom };
ENUM(ContentType, Any, Integer, Decimal, Alphanumeric, Name, Password, Custom)

class InputField : public Graphic, public IPointerTarget, public ISelectable {
  CLASS(InputField, Graphic)
 public:
  Event<const std::string&> OnChanged;
  Event<const std::string&> OnSubmit;         // Return, or the field was left
  Event<const std::string&, bool> OnEndEdit;  // true: the edit was cancelled, and the text is as it was
  std::function<char32_t(const std::string& text, int position, char32_t typed)> Validate;  // 0 refuses

  const std::string& Value() const { return m_Value; }
  void SetValue(std::string_view text, bool tell = true);
  void SetHint(std::string_view term);
  void SetFault(std::string_view richText);  // shown below by a part called "fault"; "" takes it away
  std::string Hint() const { return ResolveWords(m_Hint.Text); }
  int Limit() const { return m_Limit; }
  void SetLimit(int characters) { m_Limit = characters; }
  void SetContentType(ContentType type) { m_Type = type; }
  bool Interactable() const { return m_Interactable; }
  void SetInteractable(bool interactable);
  void Activate();    // begins typing
  void Deactivate();  // ends it, keeping the text
  void Cancel();
  bool IsTyping() const { return m_Typing; }
  std::string SelectedText() const;

  void Paint(Painter& painter, Vec2 size) override;
  Vec2 Wanted(float width) override;
  bool OnPointer(const PointerEvent& event) override;
  bool CanSelect() const override { return m_Interactable; }
  void OnSelect(bool byKeys) override;
  void OnDeselect() override;
  bool OnKey(const KeyEvent& event) override;

 private:
  void OnDisable() override;
  void OnUpdate() override;
  TypesetText Layout(float width) const;
  float TextWidth() const;
  void Insert(std::string_view text);
  void Erase(int from, int to);
  void MoveCaret(int to, bool select);
  int WordEdge(int from, int way) const;
  int CaretAt(const PointerEvent& event) const;
  std::string Shown() const;
  void End(bool cancelled);
  void Edited();

  ValueWiring m_Submit;
  std::string m_Value;
  Words m_Hint;
  int m_Limit = 0;  // characters; 0: none
  ContentType m_Type = ContentType::Any;
  bool m_Multiline = false, m_Interactable = true, m_Clears = false;  // m_Clears: a cross empties it
  TextStyle m_Style;
  std::string m_Icon;
  Ref<Text> m_Fault;

  std::u32string m_Text;
  std::string m_Before;           // Escape brings it back
  int m_Caret = 0, m_Anchor = 0;  // what lies between is selected
  float m_Scrolled = 0;
  double m_BlinkFrom = 0;
  bool m_BlinkOn = true, m_Typing = false, m_Wrong = false;
};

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

// 184 500
std::string Amount(int64_t number);

}  // namespace engine::ui
