/*
 * Edits text from keys and pointer and draws it with its caret, selection, hint and frame. The
 * text is held twice: as single characters, which the caret and the anchor index, and as a string,
 * which listeners and the layout get; whatever changes the first must rebuild the second, as
 * Edited and SetValue do. Typing starts in Activate and stops in End, whether by submit, cancel,
 * lost selection or disabling. Typed and pasted text goes through Insert, which filters it, while
 * SetValue takes text as given. Painting settles the sideways scroll that later turns pointer
 * positions into caret positions.
 */
#include "engine/ui/input_field.h"

#include <cmath>

#include "engine/text/unicode.h"
#include "engine/ui/canvas.h"
#include "engine/ui/theme.h"
#include "engine/ui/widgets.h"

namespace engine::ui {

DESCRIBE(InputField) {
  FIELDS(m_Submit, m_Hint, m_Limit, m_Type, m_Multiline, m_Interactable, m_Clears, m_KeepsDraft, m_Style, m_Icon);
  FIELD(m_Fault).Optional();
}

namespace {
// Side and IconRoom are in units, not pixels. The caret is lit for BlinkSeconds and then dark for
// as long, so a full blink takes 1.06 seconds.
constexpr float Side = 14, IconRoom = 30, BlinkSeconds = 0.53f;
}

// ---- Text ----

void InputField::SetValue(std::string_view text, bool tell) {
  // Setting the same text again does nothing: no repaint, no event, and the selection stays.
  // Otherwise the caret keeps its place as far as the new text reaches, and the selection is
  // dropped. Neither the limit nor the content type is checked here.
  if (text == m_Value) return;
  m_Text = Characters(text);
  m_Caret = m_Anchor = std::min(m_Caret, int(m_Text.size()));
  m_Value = FromCharacters(m_Text);
  Repaint();
  if (tell) OnChanged(m_Value);
}
void InputField::Retype(std::string_view text) {
  if (text == m_Value) return;
  // Erase announces nothing by itself, so listeners hear of the change once, from the Edited at
  // the end of Insert.
  Erase(0, int(m_Text.size()));
  Insert(text);
}
void InputField::Submit() {
  // The value is copied because handlers run by End may change the field. They may also destroy
  // it, so the reference is tested before each further step.
  std::string value = m_Value;
  Ref<InputField> self = this;
  End(false);
  if (self) m_Submit(value);
  if (self) OnSubmit(value);
}
void InputField::SetFault(std::string_view richText) {
  m_Wrong = !richText.empty();
  // The part is optional; without it a fault shows only in the colour of the frame.
  if (m_Fault) {
    m_Fault->Show(std::string(richText));
    m_Fault->Object().SetActive(m_Wrong);
  }
  Repaint();
}
void InputField::SetInteractable(bool interactable) {
  if (interactable == m_Interactable) return;
  m_Interactable = interactable;
  if (!interactable) Deactivate();
  Repaint();
}
std::string InputField::SelectedText() const {
  auto [from, to] = std::minmax(m_Caret, m_Anchor);
  return FromCharacters(std::u32string_view(m_Text).substr(size_t(from), size_t(to - from)));
}

void InputField::Edited() {
  m_Value = FromCharacters(m_Text);
  m_BlinkFrom = loop.Time.Real;
  Repaint();
  OnChanged(m_Value);
}
void InputField::Erase(int from, int to) {
  // Callers may pass a range that reaches over either end. Backspace at the start asks for -1 to
  // 0, which becomes 0 to 0 and removes nothing.
  from = std::clamp(from, 0, int(m_Text.size()));
  to = std::clamp(to, from, int(m_Text.size()));
  m_Text.erase(size_t(from), size_t(to - from));
  m_Caret = m_Anchor = from;
}

void InputField::Insert(std::string_view text) {
  // What is selected is replaced, even if every new character is then refused.
  if (m_Caret != m_Anchor) Erase(std::min(m_Caret, m_Anchor), std::max(m_Caret, m_Anchor));
  for (char32_t c : Characters(text)) {
    // Dropping '\r' turns a pasted "\r\n" into one line break. A single-line field drops breaks
    // altogether, so pasted lines are joined.
    if (c == '\r' || (c == '\n' && !m_Multiline) || (c < ' ' && c != '\n')) continue;
    if (m_Limit > 0 && int(m_Text.size()) >= m_Limit) break;
    // A minus is accepted only while the caret is at the very start: "-5" passes whole, but in
    // "5-" the minus is left out.
    bool digit = c >= '0' && c <= '9', sign = c == '-' && m_Caret == 0;
    bool fits = true;
    switch (m_Type) {
      case ContentType::Integer: fits = digit || sign; break;
      case ContentType::Decimal:
        // One separator at most, point or comma: "1.5,2" becomes "1.52".
        fits = digit || sign || ((c == '.' || c == ',') && m_Text.find_first_of(U".,") == m_Text.npos);
        break;
      case ContentType::Alphanumeric: fits = IsLetter(c) || IsDigit(c); break;
      case ContentType::Name:
        fits = IsLetter(c) || IsDigit(c) || c == '_' || c == '-' || c == '.' || (c == ' ' && m_Caret > 0);
        break;
      default: break;
    }
    // The hook sees the text as it stands before this character and may swap the character for
    // another. A swapped one isn't tested against the content type again, and the hook can't
    // rescue one that the type refused.
    if (Validate) {
      c = Validate(FromCharacters(m_Text), m_Caret, c);
      fits = fits && c != 0;
    }
    if (!fits) continue;
    m_Text.insert(m_Text.begin() + m_Caret, c);
    m_Anchor = ++m_Caret;
  }
  Edited();
}

// ---- Typing ----

void InputField::Activate() {
  if (m_Typing || !m_Interactable) return;
  // Set before the events and the selection, so that an Activate called from within them returns
  // at once.
  m_Typing = true;
  m_Before = m_Value;
  m_BlinkFrom = loop.Time.Real;
  input.TextEntry = true;
  OnAnyActivating(*this);
  events.Select(&Object());
  Repaint();
}
void InputField::End(bool cancelled) {
  if (!m_Typing) return;
  // Cleared first, because dropping the selection below can come back here through OnDeselect; the
  // second call then ends at the check above.
  m_Typing = false;
  input.TextEntry = false;
  m_Anchor = m_Caret;
  // Goes through SetValue, so listeners of OnChanged hear of the restored text before OnEndEdit.
  if (cancelled && !m_KeepsDraft) SetValue(m_Before);
  Repaint();
  Ref<InputField> self = this;
  OnEndEdit(m_Value, cancelled);
  if (self && events.Selected() == &Object()) events.Select(nullptr);
}
void InputField::Deactivate() { End(false); }
void InputField::Cancel() { End(true); }
void InputField::OnSelect(bool byKeys) {
  if (!byKeys) return;
  Activate();
  // A field reached by keys has all its text selected, so the next typed character replaces it. A
  // pointer places the caret itself.
  m_Anchor = 0;
  m_Caret = int(m_Text.size());
}
void InputField::OnDeselect() { End(false); }
void InputField::OnDisable() {
  End(false);
  Graphic::OnDisable();
}
void InputField::OnUpdate() {
  // Counted from the last edit or move, so the caret is lit right after each. The field is
  // repainted only when this flips, not on every frame.
  bool on = m_Typing && std::fmod(loop.Time.Real - m_BlinkFrom, 2 * BlinkSeconds) < BlinkSeconds;
  if (on == m_BlinkOn) return;
  m_BlinkOn = on;
  Repaint();
}

void InputField::MoveCaret(int to, bool select) {
  m_Caret = std::clamp(to, 0, int(m_Text.size()));
  if (!select) m_Anchor = m_Caret;
  m_BlinkFrom = loop.Time.Real;
  Repaint();
}
int InputField::WordEdge(int from, int way) const {
  int at = from;
  auto letter = [&](int i) {
    return i >= 0 && i < int(m_Text.size()) && (IsLetter(m_Text[size_t(i)]) || IsDigit(m_Text[size_t(i)]));
  };
  // Going left looks at the character before the position, going right at the one after it. Gaps
  // are skipped first, then the word: in "ab  cd", left from 4 gives 0, and right from 2 gives 6.
  int next = way < 0 ? -1 : 0;
  while (at + next >= 0 && at + next < int(m_Text.size()) && !letter(at + next)) at += way;
  while (letter(at + next)) at += way;
  return at;
}

bool InputField::OnKey(const KeyEvent& event) {
  if (!m_Typing) {
    if (event.Key != Key::Return) return false;
    Activate();
    return true;
  }
  // Typed text comes as an event without a key.
  if (event.Key == Key::None) {
    Insert(event.Text);
    return true;
  }
  int from = std::min(m_Caret, m_Anchor), to = std::max(m_Caret, m_Anchor);
  bool selected = from != to;
  switch (event.Key) {
    case Key::Left:
      // Without Shift a selection collapses to its edge instead of moving on: with 2 to 5
      // selected, Left gives 2 and Right gives 5.
      MoveCaret(event.Control ? WordEdge(m_Caret, -1) : selected && !event.Shift ? from : m_Caret - 1, event.Shift);
      return true;
    case Key::Right:
      MoveCaret(event.Control ? WordEdge(m_Caret, 1) : selected && !event.Shift ? to : m_Caret + 1, event.Shift);
      return true;
    case Key::Home: MoveCaret(0, event.Shift); return true;
    case Key::End: MoveCaret(int(m_Text.size()), event.Shift); return true;
    case Key::Up:
    case Key::Down:
      if (m_Multiline) {
        TypesetText text = Layout(TextWidth());
        size_t line = text.LineOf(size_t(m_Caret));
        float x = text.CaretX(size_t(m_Caret));
        // On the first or last line the key is still used up, so it doesn't move the selection to
        // another control.
        if (event.Key == Key::Up ? line == 0 : line + 1 == text.Lines.size()) return true;
        auto& next = text.Lines[event.Key == Key::Up ? line - 1 : line + 1];
        MoveCaret(int(text.PieceAt({x, next.Top + 1})), event.Shift);
      }
      return true;
    case Key::Backspace:
      if (selected)
        Erase(from, to);
      else
        Erase(event.Control ? WordEdge(m_Caret, -1) : m_Caret - 1, m_Caret);
      Edited();
      return true;
    case Key::Delete:
      if (selected)
        Erase(from, to);
      else
        Erase(m_Caret, event.Control ? WordEdge(m_Caret, 1) : m_Caret + 1);
      Edited();
      return true;
    case Key::Escape: {
      // Must be read before Cancel, which may put the old text back and make both equal.
      const bool isEdited = m_Value != m_Before;
      Cancel();
      return isEdited;  // else it closes what the field lies in, too
    }
    case Key::Tab: return false;
    case Key::Return:
    case Key::PadEnter: {
      if (m_Multiline && !event.Control) {
        Insert("\n");
        return true;
      }
      Submit();
      return true;
    }
    case Key::A:
      if (event.Control) m_Anchor = 0, MoveCaret(int(m_Text.size()), true);
      return true;
    case Key::C:
    case Key::X:
      // A password is neither copied nor cut, but the key counts as handled.
      if (event.Control && selected && m_Type != ContentType::Password) {
        input.SetClipboard(SelectedText());
        if (event.Key == Key::X) Erase(from, to), Edited();
      }
      return true;
    case Key::V:
      if (event.Control) Insert(CleanText(input.Clipboard()));
      return true;
    default: return true;  // letters arrive as text
  }
}

// ---- Pointer and picture ----

float InputField::TextWidth() const {
  auto* area = Area();
  return std::max(0.f, (area ? area->Width() : 0) - 2 * Side - (m_Icon.empty() ? 0 : IconRoom));
}
std::string InputField::Shown() const {
  if (m_Type != ContentType::Password) return m_Value;
  std::string dots;
  // One dot for each character, not each byte, so caret positions fit the dots as they fit the
  // text.
  for (size_t i = 0; i < m_Text.size(); ++i) dots += "•";
  return dots;
}
TypesetText InputField::Layout(float width) const {
  // A single line is laid out without a width and scrolls instead of wrapping. Rich is off, so
  // typed markup stays plain characters.
  return Typeset(Shown(), {.Look = &theme.Texts[m_Style.Id],
                           .Ink = theme.Color("ink"),
                           .Width = m_Multiline ? width : 0,
                           .Wrap = m_Multiline,
                           .Rich = false});
}
int InputField::CaretAt(const PointerEvent& event) const {
  auto* area = Area();
  Vec2 point = area->ToCanvas().Inverse() * event.Point;
  TypesetText text = Layout(TextWidth());
  // Undoes the offsets that Paint applies, and the two must stay in step. Without an icon and
  // scrolled by 30, a point at 100 lies at 100 - 14 + 30 = 116 in the text.
  point.x -= Side + (m_Icon.empty() ? 0 : IconRoom) - m_Scrolled;
  point.y -= m_Multiline ? Side - 2 : (area->Height() - text.Size.y) / 2;
  return int(text.PieceAt(point));
}
bool InputField::OnPointer(const PointerEvent& event) {
  using Kind = PointerEvent::Kind;
  if (!m_Interactable) return event.What == Kind::Down || event.What == Kind::Click;
  switch (event.What) {
    case Kind::Down: {
      auto* area = Area();
      // The cross answers in a strip 36 units wide at the right edge, a little more than its
      // picture. Pressing it doesn't begin typing.
      if (m_Clears && !m_Value.empty() && (area->ToCanvas().Inverse() * event.Point).x > area->Width() - 36) {
        SetValue("");
        return true;
      }
      Activate();
      MoveCaret(CaretAt(event), false);
      return true;
    }
    case Kind::BeginDrag: return m_Typing;
    // The anchor stays where the press put it, so dragging stretches the selection.
    case Kind::Drag: MoveCaret(CaretAt(event), true); return true;
    case Kind::Click:
      if (event.Clicks == 2) {
        m_Anchor = WordEdge(m_Caret, -1);
        MoveCaret(WordEdge(m_Caret, 1), true);
      } else if (event.Clicks > 2) {
        m_Anchor = 0;
        MoveCaret(int(m_Text.size()), true);
      }
      return true;
    case Kind::Up:
    case Kind::EndDrag: return true;
    default: return false;
  }
}

Vec2 InputField::Wanted(float width) {
  if (!m_Multiline) return {200, 48};
  // Grows with its text but is never lower than 96: text 60 high needs 88 and gets 96, text 100
  // high gets 128.
  return {240, std::max(96.f, Layout(width - 2 * Side).Size.y + 2 * Side)};
}
void InputField::Paint(Painter& p, Vec2 size) {
  const float s = p.Scale;
  const Box box{0, 0, size.x, size.y};
  if (!m_Interactable) {
    p.Round(box, 10 * s, theme.Color("well"));
  } else {
    p.Round(box, 10 * s, theme.Color(m_Wrong ? "danger" : m_Typing ? "sign" : "stone"));
    p.Round(box.Grown(-2 * s), 8 * s, theme.Color("sheet"));
  }

  float left = Side;
  if (!m_Icon.empty()) {
    static const TextLook icon{.Size = 19.2f, .Line = 24};
    Typeset("<icon=" + m_Icon + ">", {.Look = &icon, .Ink = theme.Color("ink2")})
        .Paint(p, {left - 2, (size.y / s - 24) / 2});
    left += IconRoom;
  }
  float width = size.x / s - left - Side;
  TypesetText text = Layout(width);
  float top = m_Multiline ? Side - 2 : (size.y / s - text.Size.y) / 2;
  float caret = text.CaretX(size_t(m_Caret));
  // Scrolls just far enough to keep the caret in view. With a width of 100, a caret at 130 scrolls
  // to 30; moved back to 20, it scrolls to 20.
  if (m_Multiline)
    m_Scrolled = 0;
  else if (caret - m_Scrolled > width)
    m_Scrolled = caret - width;
  else if (caret < m_Scrolled)
    m_Scrolled = caret;
  if (text.Size.x <= width) m_Scrolled = 0;

  size_t from = p.Out.size();
  Vec2 at{left - m_Scrolled, top};
  if (m_Value.empty()) {  // also under the caret: a field that opens with the focus must still say what it is for
    TextLook look = theme.Texts[m_Style.Id];
    look.Color = theme.Color("hint");
    Typeset(ResolveWords(m_Hint.Text), {.Look = &look, .Width = width}).Paint(p, at);
  }
  if (!m_Value.empty() || m_Typing) {
    auto [begin, end] = std::minmax(m_Caret, m_Anchor);
    for (size_t line = 0; m_Typing && begin != end && line < text.Lines.size(); ++line) {
      auto& l = text.Lines[line];
      int a = std::max(begin, int(l.First)), b = std::min(end, int(l.First + l.Count));
      if (a > b) continue;
      // At the end of a line the edge comes from the line itself, since the same index can also be
      // the start of the next one.
      float x0 = text.CaretX(size_t(a)), x1 = b == int(l.First + l.Count) ? l.X + l.Width : text.CaretX(size_t(b));
      p.Fill({(at.x + x0) * s, (at.y + l.Top) * s, (at.x + x1) * s, (at.y + l.Top + l.Height) * s},
             Fade(theme.Color("sign"), 0.25f));
    }
    if (!m_Interactable)
      for (auto& piece : text.Pieces) piece.Color = piece.Low = theme.Color("disabled");
    text.Paint(p, at);
    if (m_Typing && m_BlinkOn) {
      auto& line = text.Lines[text.LineOf(size_t(m_Caret))];
      float x = std::round((at.x + caret) * s), y = (at.y + line.Top) * s;
      p.Fill({x, y, x + std::max(1.f, std::round(2 * s)), y + line.Height * s}, theme.Color("sign"));
    }
  }
  // Cuts all that was drawn since `from`, so scrolled text doesn't run over the frame or the icon.
  // The cross is drawn afterwards and stays whole.
  CutQuads(p.Out, from, {(left - 1) * s, 2 * s, size.x - (Side - 3) * s, size.y - 2 * s});
  if (m_Clears && !m_Value.empty()) {
    static const TextLook icon{.Size = 16, .Line = 20};
    Typeset("<icon=close>", {.Look = &icon, .Ink = theme.Color("ink2")})
        .Paint(p, {size.x / s - 32, (size.y / s - 20) / 2});
  }
}

}  // namespace engine::ui
