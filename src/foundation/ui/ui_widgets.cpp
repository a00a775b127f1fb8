/*
 * Independent widgets that share a few patterns. The animated ones keep a routine handle and stop
 * the old run before starting another. CompositeButton passes its state down to linked buttons and
 * takes their clicks as its own. The mask, scroll and grid helpers compute a box, a position or a
 * cell size from current measures and hand it to the engine, so they must be called again, or be
 * told of a change, when those measures move.
 */
#include "foundation/ui/ui_widgets.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/text/format.h"
#include "engine/text/localization.h"
#include "engine/ui/canvas.h"

namespace Drav::UI {

using engine::ui::Button;
using engine::ui::RectTransform;

DESCRIBE(CompositeButton) { FIELDS(m_LinkedButtons); }
DESCRIBE(InverseMaskConpensation) {
  FIELDS(m_Mask, m_MaskElementOffset);
  FIELD(m_MaskElement).Optional();
}
DESCRIBE(ScrollerVarticalLayoutGruop) {
  FIELDS(m_ScrollRect, m_Layout);
  METHOD(CenterOnItem);
}
DESCRIBE(ImageFrameAnimator) {
  FIELDS(m_Target, m_PlayOnEnable, m_Sprites, m_FrameRate);
  METHOD(Play);
  METHOD(Stop);
}
DESCRIBE(LoadingTextAnimator) { FIELDS(m_Target, m_key_Localization, m_PlayOnEnable, m_FrameRate); }
DESCRIBE(FlexibleGrid) { FIELDS(m_Target, m_LayoutGroup, m_Height, m_Width, Collums, Rows); }

// ---- Linked buttons ----

void CompositeButton::OnCreate() {
  // The list is emptied and refilled through AddLinkedButton, so configured entries pass the same
  // checks and get their state recorded. Left in the list, they would all be turned away as
  // duplicates.
  auto configured = std::exchange(m_LinkedButtons, {});
  for (auto& button : configured) AddLinkedButton(button.get());
}
void CompositeButton::Follow(Button& button) { button.OnClick.Add(this, &CompositeButton::HandleLinkedClick); }
void CompositeButton::OnEnable() {
  Button::OnEnable();
  // A button added while this one was running is already followed; without the check a click would
  // count twice.
  for (auto& button : m_LinkedButtons)
    if (button && button != this && !button->OnClick.Has(this, &CompositeButton::HandleLinkedClick)) Follow(*button);
  UpdateState();
}
void CompositeButton::OnDisable() {
  Button::OnDisable();
  for (auto& button : m_LinkedButtons)
    if (button) button->OnClick.Remove(this, &CompositeButton::HandleLinkedClick);
}
void CompositeButton::HandleLinkedClick() {
  if (IsInteractable()) OnClick();
}
void CompositeButton::SetInteractable(bool interactable) {
  if (interactable == Interactable()) return;
  Button::SetInteractable(interactable);
  UpdateState();
}
void CompositeButton::UpdateState() {
  // A linked composite passes its state on and can lead back here through a ring; the nested call
  // then returns at once.
  if (std::exchange(m_IsUpdatingState, true)) return;
  for (auto& button : m_LinkedButtons) {
    if (!button) continue;
    auto known = m_OriginalButtonStates.find(button.get());
    // A linked button is on only if this one is and it was on when linked, so one that was off
    // then stays off. Without a record it counts as having been on.
    button->SetInteractable(Interactable() && (known == m_OriginalButtonStates.end() || known->second));
  }
  m_IsUpdatingState = false;
}
void CompositeButton::AddLinkedButton(Button* button) {
  if (!button || button == this || std::ranges::find(m_LinkedButtons, button) != m_LinkedButtons.end()) return;
  // Catches two composites that link each other directly; longer rings aren't searched for.
  if (auto* composite = dynamic_cast<CompositeButton*>(button);
      composite && std::ranges::find(composite->m_LinkedButtons, this) != composite->m_LinkedButtons.end())
    return engine::LogWarning("Cannot add CompositeButton as a linked button: cyclic reference detected");
  // Recorded before the state is changed below, or the button would be remembered with the state
  // forced on it.
  m_OriginalButtonStates[button] = button->Interactable();
  m_LinkedButtons.emplace_back(button);
  // When not running, OnEnable does the following and the update later.
  if (!Running()) return;
  Follow(*button);
  button->SetInteractable(Interactable() && m_OriginalButtonStates[button]);
}
bool CompositeButton::RemoveLinkedButton(Button* button) {
  auto known = std::ranges::find(m_LinkedButtons, button);
  if (!button || known == m_LinkedButtons.end()) return false;
  m_LinkedButtons.erase(known);
  button->OnClick.Remove(this, &CompositeButton::HandleLinkedClick);
  // Gives back the state from the time of linking, so the record must be read before it is erased.
  button->SetInteractable(m_OriginalButtonStates[button]);
  m_OriginalButtonStates.erase(button);
  return true;
}
void CompositeButton::ClearLinkedButtons() {
  // Walks over a copy because RemoveLinkedButton erases from the list itself. Empty entries are
  // skipped here and go with the clear below.
  for (auto& button : std::vector(m_LinkedButtons))
    if (button) RemoveLinkedButton(button.get());
  m_LinkedButtons.clear();
  m_OriginalButtonStates.clear();
}

// ---- A hole that follows ----

void InverseMaskConpensation::OnEnable() { RestorePositon(); }
void InverseMaskConpensation::Show(const RectTransform& element) {
  m_MaskElement = element;
  RestorePositon();
}
void InverseMaskConpensation::RestorePositon() {
  auto* own = m_Mask ? m_Mask->Get<RectTransform>() : nullptr;
  // Both boxes are measured on the canvas, so they compare only on the same one; otherwise the old
  // hole stays.
  if (!own || !m_MaskElement || m_MaskElement->Canvas() != own->Canvas()) return;
  engine::ui::Box element = m_MaskElement->OnCanvas(), around = own->OnCanvas();
  const engine::Rect& offset = m_MaskElementOffset;
  // Moves the element into the mask's own coordinates: left 300 in a mask at 100 with an offset of
  // 10 gives 210. Top grows downwards, so a positive offset.y lifts the hole.
  engine::ui::Box hole = element.Moved(-around.Left + offset.x, -around.Top - offset.y);
  // The size offset is shared by both sides: a width of 20 adds 10 left and 10 right, and the
  // centre stays.
  hole.Left -= offset.width / 2, hole.Right += offset.width / 2;
  hole.Top -= offset.height / 2, hole.Bottom += offset.height / 2;
  const engine::ui::Box& known = m_Mask->Hole();
  if (hole.Left != known.Left || hole.Top != known.Top || hole.Right != known.Right || hole.Bottom != known.Bottom)
    m_Mask->SetHole(hole);
}

// ---- Scrolling to something ----

void ScrollViewFocusFunctions::FocusAtPoint(engine::ui::ScrollView& scrollView, engine::Vec2 focusPoint) {
  scrollView.SetNormalizedPosition(CalculateFocusedScrollPosition(scrollView, focusPoint));
}
engine::Vec2 ScrollViewFocusFunctions::CalculateFocusedScrollPosition(const engine::ui::ScrollView& scrollView,
                                                                      engine::Vec2 focusPoint) {
  engine::Vec2 position = scrollView.NormalizedPosition(), window = scrollView.WindowSize();
  RectTransform* content = scrollView.Content();
  if (!content) return position;
  // The focus point is given in unscaled content units, so it is scaled like the size to match the
  // window.
  engine::Vec2 size = engine::Vec2{content->Width(), content->Height()} * content->Scale(),
               focus = focusPoint * content->Scale();
  // Puts the point in the middle of the window: content 1000, window 200 and focus 600 give (600 -
  // 100) / 800 = 0.625. Points near an edge clamp to 0 or 1. An axis that fits keeps its position,
  // which also avoids dividing by zero.
  if (scrollView.Horizontal() && size.x > window.x)
    position.x = engine::Clamp01((focus.x - window.x / 2) / (size.x - window.x));
  if (scrollView.Vertical() && size.y > window.y)
    position.y = engine::Clamp01((focus.y - window.y / 2) / (size.y - window.y));
  return position;
}

void ScrollerVarticalLayoutGruop::CenterOnItem(int index, float time) {
  // A scroll that is replaced never reaches its OnScrollEnd.
  m_Steprun.Stop();
  m_Steprun = StartRoutine(ScrollTo(time, index));
}
void ScrollerVarticalLayoutGruop::UpdateChildsData() {
  m_ChildsData.clear();
  m_ChildCountEnable = 0;
  for (engine::SceneObject* child : m_Layout->Object().Children()) {
    bool active = child->ActiveSelf();
    m_ChildsData.push_back({active ? m_ChildCountEnable : 0});
    if (!active) continue;
    ++m_ChildCountEnable;
    // One active child gives the height for all, so the items are taken to be equally tall. It is
    // kept until it is gone or inactive.
    if (!m_ChildReference || !m_ChildReference->Object().ActiveSelf()) m_ChildReference = child->Get<RectTransform>();
  }
  // Three active children are numbered 0, 1, 2 and end as 2, 1, 0, so index 0 gets the highest
  // position.
  std::ranges::reverse(m_ChildsData);
}
engine::Routine ScrollerVarticalLayoutGruop::ScrollTo(float time, int index) {
  // Children are counted a frame after the call, so changes made in the calling frame are
  // included.
  co_await engine::NextFrame();
  UpdateChildsData();
  if (!m_ChildReference || m_ChildsData.empty()) co_return;
  if (index < 0 || index >= int(m_ChildsData.size())) index = 0;
  OnScrollEnter(index);

  float pitch = m_ChildReference->Height() + m_Layout->Gap(), window = m_ScrollRect->WindowSize().y;
  float beyond = pitch * float(m_ChildCountEnable) - window;
  // With a pitch of 100, a window of 200 and five active items, 300 lie beyond the window. Index 1
  // has the value 3, so the target is (400 - 100 - 50) / 300, about 0.83. If everything fits, it
  // is 1.
  float target =
      beyond > 0
          ? engine::Clamp01((pitch * float(m_ChildsData[size_t(index)].value + 1) - window / 2 - pitch / 2) / beyond)
          : 1;
  float start = m_ScrollRect->VerticalPosition();
  for (float t = 0; t < 1;) {
    t += time > 0 ? engine::loop.Time.UnscaledDelta / time : 1;
    m_ScrollRect->SetVerticalPosition(start + (target - start) * engine::Clamp01(t));
    co_await engine::NextFrame();
  }
  m_ScrollRect->SetVerticalPosition(target);
  OnScrollEnd(index);
}

// ---- Sequences ----

void ImageFrameAnimator::OnEnable() {
  if (!m_Sprites.empty()) m_Target->Show(m_Sprites[0]);
  if (m_PlayOnEnable) Play();
}
void ImageFrameAnimator::Play() {
  Stop();
  // Run takes a remainder by the number of sprites, so it must not start with none.
  if (!m_Sprites.empty()) m_Steprun = StartRoutine(Run());
}
void ImageFrameAnimator::Stop() { m_Steprun.Stop(); }
engine::Routine ImageFrameAnimator::Run() {
  for (m_CurrentFrame = 0;; m_CurrentFrame = (m_CurrentFrame + 1) % int(m_Sprites.size())) {
    m_Target->Show(m_Sprites[size_t(m_CurrentFrame)]);
    // Despite its name m_FrameRate is the time that a frame stays: 0.1 gives about ten frames a
    // second.
    co_await engine::Delay(m_FrameRate, engine::Clock::Real);
  }
}

void LoadingTextAnimator::OnEnable() {
  // Run translates its text once at the start, so a new language needs a forced restart.
  m_LanguageChanged = engine::localization.OnLanguageChanged.Add(this, [this] {
    if (m_IsRunning) Play(true);
  });
  if (m_PlayOnEnable) Play();
}
void LoadingTextAnimator::OnDisable() {
  m_LanguageChanged.Disconnect();
  Stop();
}
void LoadingTextAnimator::Play(bool force) {
  if (m_IsRunning && !force) return;
  m_IsRunning = true;
  m_Steprun.Stop();
  m_Steprun = StartRoutine(Run());
}
void LoadingTextAnimator::Stop() {
  if (!std::exchange(m_IsRunning, false)) return;
  m_Steprun.Stop();
}
void LoadingTextAnimator::SetLocalizationKey(std::string key) {
  m_key_Localization = std::move(key);
  if (m_IsRunning) Play(true);
}
engine::Routine LoadingTextAnimator::Run() {
  std::string base = engine::Translate(m_key_Localization);
  // Cycles through zero to three dots after the text.
  for (m_CurrentIndex = 0;; m_CurrentIndex = (m_CurrentIndex + 1) % 4) {
    m_Target->Show(base + std::string(size_t(m_CurrentIndex), '.'));
    co_await engine::Delay(m_FrameRate, engine::Clock::Real);
  }
}

int AnimatorNumber::Step(float t) {
  // Worked out in double, so the difference of two large numbers can't overflow an int and the
  // target is hit exactly. Fractions are cut off: from 0 to 10 at 0.55 gives 5.
  CurrentNumber =
      int(double(PreviousNumber) + (double(TargetNumber) - double(PreviousNumber)) * double(engine::Clamp01(t)));
  return CurrentNumber;
}
engine::Routine AnimatorNumber::Animation(engine::ui::Text* text, int currentNumber, int targetNumber, float duration,
                                          std::string format) {
  engine::Ref<engine::ui::Text> label = text;
  // The counting state lives in the object, so it serves one animation at a time.
  TargetNumber = targetNumber;
  CurrentNumber = PreviousNumber = currentNumber;
  for (float t = 0; t < 1;) {
    t += duration > 0 ? engine::loop.Time.UnscaledDelta / duration : 1;
    int value = Step(t);
    if (label) label->Show(engine::FormatText(format, value));
    co_await engine::NextFrame();
  }
  if (label) label->Show(engine::FormatText(format, TargetNumber));
}
engine::Routine AnimatorNumber::Animation(int currentNumber, int targetNumber, float duration) {
  TargetNumber = targetNumber;
  CurrentNumber = PreviousNumber = currentNumber;
  for (float t = 0; t < 1;) {
    t += duration > 0 ? engine::loop.Time.UnscaledDelta / duration : 1;
    // Step clamps its argument, so the last call already reports the target and none is needed
    // after the loop.
    OnChangeNumber(Step(t));
    co_await engine::NextFrame();
  }
}

// ---- Grid ----

void FlexibleGrid::OnCreate() {
  if (m_Target) m_Target->OnSizeChanged.Add(this, &FlexibleGrid::CalculateChildScale);
}
void FlexibleGrid::Set(int collums, int rows) {
  // Both counts are divisors later, so they are kept at 1 or more.
  Collums = std::max(1, collums);
  Rows = std::max(1, rows);
  CalculateChildScale();
}
void FlexibleGrid::CalculateChildScale() {
  if (!m_Target || !m_LayoutGroup || m_Target->Width() < 0) return;
  engine::Vec2 cell = m_LayoutGroup->Cell();
  // A width of 400 with 4 columns and a gap of 10 gives cells of 90. A side whose flag is off
  // keeps its size.
  if (m_Width) cell.x = m_Target->Width() / float(Collums) - m_LayoutGroup->Gap();
  if (m_Height) cell.y = m_Target->Height() / float(Rows) - m_LayoutGroup->Gap();
  m_LayoutGroup->SetCell(cell);
}

}  // namespace Drav::UI
