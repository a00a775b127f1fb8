#pragma once
// A line of text that the player types.
#include <functional>

#include "engine/ui/events.h"
#include "engine/ui/graphics.h"

namespace engine::ui {

enum class ContentType { Any, Integer, Decimal, Alphanumeric, Name, Password, Custom };
ENUM(ContentType, Any, Integer, Decimal, Alphanumeric, Name, Password, Custom)

class InputField : public Graphic, public IPointerTarget, public ISelectable {
  CLASS(InputField, Graphic)
 public:
  Event<const std::string&> OnChanged;
  Event<const std::string&> OnSubmit;                // Return, or a phone's tick
  Event<const std::string&, bool> OnEndEdit;         // true: cancelled, by Escape
  static inline Event<InputField&> OnAnyActivating;  // before the field is selected
  std::function<char32_t(const std::string& text, int position, char32_t typed)> Validate;  // 0 refuses

  const std::string& Value() const { return m_Value; }
  void SetValue(std::string_view text, bool tell = true);
  void Retype(std::string_view text);  // as if it was typed into the empty field: what the field refuses is left out
  void Submit();                       // as Return does
  void SetFault(std::string_view richText);  // shown below by a part called "fault"; "" takes it away
  std::string Hint() const { return ResolveWords(m_Hint.Text); }
  int Limit() const { return m_Limit; }
  void SetLimit(int characters) { m_Limit = characters; }
  bool IsMultiline() const { return m_Multiline; }
  ContentType Content() const { return m_Type; }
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
  bool m_KeepsDraft = false;                                          // Escape leaves what was typed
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

}  // namespace engine::ui
