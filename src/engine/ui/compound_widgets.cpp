#include "engine/ui/compound_widgets.h"

#include <cmath>

#include "engine/text/unicode.h"
#include "engine/ui/canvas.h"
#include "engine/ui/widgets.h"

namespace engine::ui {

DESCRIBE(Tabs) { FIELDS(m_Upright, m_Kerb, m_Change); }
DESCRIBE(Stepper) {
  FIELDS(m_Value, m_Min, m_Max, m_Names, m_Change, m_Number, m_Less, m_More);
  METHOD(Less);
  METHOD(More);
}
DESCRIBE(Counter) { FIELDS(m_Number); }
DESCRIBE(NamePlate) { FIELDS(m_Name, m_Clan, m_ClanPart); }

void NamePlate::OnCreate() { m_ClanPart->SetActive(!m_Clan->Shown().empty()); }
void NamePlate::Show(std::string_view name, std::string_view clan, bool mine) {
  m_Name->ShowPlain(name);
  m_Clan->ShowPlain(clan);
  m_ClanPart->SetActive(!clan.empty());
  if (auto* plate = Get<Plate>()) plate->SetFace(mine ? "myName" : "name");
}

std::vector<Button*> Tabs::Buttons() const {
  std::vector<Button*> buttons;
  for (auto* child = Object().FirstChild(); child; child = child->NextSibling())
    if (auto* button = child->Get<Button>(); button && child->ActiveSelf()) buttons.push_back(button);
  return buttons;
}
void Tabs::OnCreate() { Bind(); }
void Tabs::OnChildrenChanged() { Bind(); }
void Tabs::Bind() {
  auto buttons = Buttons();
  for (size_t i = 0; i < buttons.size(); ++i) {
    buttons[i]->SetSelected(int(i) == m_Selected);
    if (std::ranges::find(m_Bound, buttons[i]) != m_Bound.end()) continue;
    m_Bound.emplace_back(buttons[i]);
    buttons[i]->OnClick.Add(this, [this, button = Ref<Button>(buttons[i])] {
      auto all = Buttons();
      auto at = std::ranges::find(all, button.get());
      if (at != all.end()) Select(int(at - all.begin()));
    });
    buttons[i]->Get<RectTransform>()->OnSizeChanged.Add(this, [this] { Repaint(); });  // a mark came or went
  }
  Repaint();
}
void Tabs::Select(int index, bool tell) {
  if (index == m_Selected) return;
  m_From = KerbOf(m_Selected);
  m_Selected = index;
  auto buttons = Buttons();
  for (size_t i = 0; i < buttons.size(); ++i) buttons[i]->SetSelected(int(i) == index);
  m_Slide.Stop();
  m_Slide = Tween(this);
  m_Slide
      .Then(0.16f, Ease::EaseOutCubic, 0.f, 1.f,
            [this](float way) {
              m_Way = way;
              Repaint();
            })
      .Play();
  if (!tell) return;
  Ref<Tabs> self = this;
  m_Change(index);
  if (self) OnChanged(index);
}
Box Tabs::KerbOf(int index) const {
  auto buttons = Buttons();
  auto* own = Area();
  if (index < 0 || index >= int(buttons.size()) || !own) return {};
  Placement toOwn = own->ToCanvas().Inverse() * buttons[size_t(index)]->Get<RectTransform>()->ToCanvas();
  auto* rect = buttons[size_t(index)]->Get<RectTransform>();
  float x = toOwn.X, y = toOwn.Y, width = rect->Width(), height = rect->Height();
  if (m_Upright) return {x + 5, y + 9, x + 13, y + height - 9};
  float half = std::max(18.f, width / 2 - 7), middle = x + width / 2;
  return {middle - half, y + height - 8, middle + half, y + height};
}
void Tabs::PaintAbove(Painter& p, Vec2) {
  if (!m_Kerb) return;
  Box to = KerbOf(m_Selected), from = m_Way < 1 ? m_From : to;
  if (to.Empty()) return;
  auto at = [&](float a, float b) { return std::round((a + (b - a) * m_Way) * p.Scale); };
  p.Kerb({at(from.Left, to.Left), at(from.Top, to.Top), at(from.Right, to.Right), at(from.Bottom, to.Bottom)},
         m_Upright);
}

void Stepper::OnCreate() { Show(); }
void Stepper::SetRange(int min, int max) {
  m_Min = min;
  m_Max = std::max(min, max);
  Set(m_Value, false);
  Show();
}
void Stepper::SetNames(std::vector<std::string> names) {
  m_Names = std::move(names);
  SetRange(0, std::max(0, int(m_Names.size()) - 1));
}
void Stepper::Set(int value, bool tell) {
  value = std::clamp(value, m_Min, m_Max);
  if (value == m_Value) return;
  m_Value = value;
  Show();
  if (!tell) return;
  Ref<Stepper> self = this;
  m_Change(value);
  if (self) OnChanged(value);
}
void Stepper::Step(int way) {
  int count = m_Max - m_Min + 1;
  Set(m_Names.empty() ? m_Value + way : m_Min + (m_Value - m_Min + way + count) % count);
}
void Stepper::Show() {
  if (!m_Names.empty())
    m_Number->ShowWords(m_Names[size_t(std::clamp(m_Value, 0, int(m_Names.size()) - 1))]);
  else
    m_Number->Show(Amount(m_Value));
  m_Less->SetInteractable(!m_Names.empty() || m_Value > m_Min);
  m_More->SetInteractable(!m_Names.empty() || m_Value < m_Max);
}

void Counter::Set(int64_t value, bool rolls) {
  int64_t before = std::exchange(m_Value, value);
  m_Roll.Stop();
  if (!rolls || before == value || !Running()) {
    m_Number->Show(Amount(value));
    return;
  }
  auto* rect = m_Number->Get<RectTransform>();
  m_Roll = Tween(this);
  m_Roll.Then(0.5f, Ease::EaseOutCubic, [this, before, value](float part) {
    m_Number->Show(Amount(before + int64_t(std::llround(double(value - before) * double(part)))));
  });
  m_Roll.Then(0.16f, Ease::Linear, [rect](float part) { rect->SetScale(1 + 0.06f * std::sin(part * Pi)); }).Play();
}

}  // namespace engine::ui
