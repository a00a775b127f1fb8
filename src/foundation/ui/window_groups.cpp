/*
 * Switches a screen between named layouts. The controller finds the groups of a type, opens them
 * and closes the others, sparing what the opened ones share. A group that closes plays its
 * animators first and then switches its windows and objects off; one that opens does it the other
 * way round. Buttons ask the controller for a layout and follow its change event to lock
 * themselves. The controller's Init must come before any Display, as it collects the windows of
 * the groups.
 */
#include "foundation/ui/window_groups.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/text/unicode.h"

namespace Kelto::WindowSystem {

using engine::Ease;

DESCRIBE(WindowAnimator) {}
DESCRIBE(TweenWindowAnimator) { FIELDS(_delayOpen, _delayClose, _durationOpen, _durationClose, _easeOpen, _easeClose); }
DESCRIBE(WindowAnimatorAnchoredPosition) { FIELDS(_rectTransform, _closeAnchoredPosition); }
DESCRIBE(WindowAnimatorCanvasGroup) { FIELDS(_canvasGroups); }
DESCRIBE(WindowsGroup) { FIELDS(_type, _groupScenodes, _iWindowScenodes, _animators); }
DESCRIBE(WindowsController) {
  FIELDS(_defaultGroup, _groups);
  d.Callable("Display", &WindowsController::Show);
}
DESCRIBE(ButtonDisplayWindow) {
  FIELD(_controller).Optional();
  FIELDS(_typeWindowsGroup, _disabledButtonIfDisplayed, _statwellEventNameSuccessDisplay);
}

// ---- Animators ----

void TweenWindowAnimator::Stop(bool completed) {
  _ctsAnimation.Cancel();
  if (completed)
    _tween.Finish();
  else
    _tween.Stop();
  // A run that is cut short still reports its end, in the direction it had. The flag is cleared
  // first, so a second Stop reports nothing.
  if (std::exchange(_isPlaying, false)) Ended(_opens);
}

engine::Task<void> TweenWindowAnimator::Play(bool open, bool instant) {
  // One run at a time: the former one must let go before the flags below are set for the new one.
  Stop(false);
  if (!HasTarget() || instant) {
    // Ended isn't called on this path, so a Place that needs its effect has to call it itself, as
    // the canvas groups do.
    if (HasTarget()) Place(open);
    _isPlaying = false;
    co_return;
  }
  _isPlaying = true;
  _opens = open;
  // Tied to the component's life as well, so the run doesn't outlast it.
  engine::CancelToken token = _ctsAnimation.Restart(LifeToken());
  float delay = open ? _delayOpen : _delayClose;
  if (delay > 0) co_await engine::Delay(delay, engine::Clock::Real, token);
  _tween = engine::Tween(this);
  // Set up after the delay, because Animate reads the present values as its start.
  Animate(_tween, open, open ? _durationOpen : _durationClose, open ? _easeOpen : _easeClose);
  engine::Task<void> moved = _tween.Play();
  co_await moved.With(token);
  _isPlaying = false;
  Ended(open);
}

// The open position is the one from the layout, so it has to be read before anything moves the
// element.
void WindowAnimatorAnchoredPosition::OnCreate() { _openAnchoredPosition = _rectTransform->AnchoredPosition(); }
void WindowAnimatorAnchoredPosition::Place(bool open) {
  _rectTransform->SetAnchoredPosition(open ? _openAnchoredPosition : _closeAnchoredPosition);
}
void WindowAnimatorAnchoredPosition::Animate(engine::Tween& tween, bool open, float seconds, Ease ease) {
  // Starts from where the element is now, so a close that turns into an open halfway goes back
  // without a jump.
  tween.Then(seconds, ease, _rectTransform->AnchoredPosition(), open ? _openAnchoredPosition : _closeAnchoredPosition,
             [target = _rectTransform](engine::Vec2 at) {
               if (target) target->SetAnchoredPosition(at);
             });
}

// Replaces the easing of the base class; content can still set its own.
WindowAnimatorCanvasGroup::WindowAnimatorCanvasGroup() {
  _easeOpen = Ease::EaseInCirc;
  _easeClose = Ease::EaseOutCirc;
}
void WindowAnimatorCanvasGroup::Place(bool open) {
  for (auto& group : _canvasGroups) group->SetAlpha(open ? 1 : 0);
  Ended(open);
}
void WindowAnimatorCanvasGroup::Ended(bool open) {
  for (auto& group : _canvasGroups) group->SetBlocksRaycasts(open);
}
void WindowAnimatorCanvasGroup::Animate(engine::Tween& tween, bool open, float seconds, Ease ease) {
  bool first = true;
  for (auto& group : _canvasGroups) {
    float target = open ? 1 : 0;
    bool there = engine::Approximately(group->Alpha(), target);
    // While a group fades it lets presses through; Ended sets the final value. A group that is
    // already at its target gets no fade, so it is set here for good.
    group->SetBlocksRaycasts(there && open);
    if (there) continue;
    auto fade = [group](float alpha) {
      if (group) group->SetAlpha(alpha);
    };
    // The first fade begins a step with Then and the others join it through With, so all run
    // together. The flag falls only after a fade was added: if the first group is already at its
    // target, the second begins the step.
    if (first)
      tween.Then(seconds, ease, group->Alpha(), target, fade);
    else
      tween.With(seconds, ease, group->Alpha(), target, fade);
    first = false;
  }
}

// ---- Groups ----

template <class C, class T> static bool Has(const C& items, T* item) {
  return std::ranges::find(items, item) != items.end();
}

void WindowsGroup::Init(WindowsController* controller) {
  _controller = controller;
  if (_iWindowScenodes.empty()) return;
  // Without this, a second Init would list each window twice.
  _iWindows.clear();
  for (auto& object : _iWindowScenodes)
    if (object)
      for (engine::Component* component : object->Components())
        if (engine::ComponentCast::To<IWindow>(component)) _iWindows.emplace_back(component);
}

bool WindowsGroup::Display(bool displayed, const Elements& ignored) {
  // The first call passes even if nothing seems to change, so that groups which start out hidden
  // really get switched off.
  if (displayed == _isDisplayed && !_isFirstDisplay) return false;
  // Cancels a close that is still playing, so that it can't switch the group off after it was
  // opened again.
  engine::CancelToken token = _ctsDisplay.Restart(LifeToken());
  bool first = std::exchange(_isFirstDisplay, false);
  _isDisplayed = displayed;
  // The animations go on after the return, so true means that the change has begun, not that it is
  // done.
  Change(displayed, ignored, first, token).Detach();
  return true;
}

// The ignored elements are taken by value, because the coroutine outlives the caller's list.
engine::Task<void> WindowsGroup::Change(bool displayed, Elements ignored, bool first, engine::CancelToken token) {
  if (!displayed) {
    engine::Task<void> closed = Play(false, ignored.Animators, first);
    co_await closed;
    // The group was shown again during the animation: switching off now would hide what has just
    // been opened.
    if (token.Cancelled()) co_return;
  }
  Switch(displayed, ignored, first);
  if (displayed) {
    engine::Task<void> opened = Play(true, ignored.Animators, first);
    co_await opened;
  }
}

// With all set, on a group's first change, each element is set whatever state it reports; later,
// those already in the wanted state are left alone.
void WindowsGroup::Switch(bool displayed, const Elements& ignored, bool all) {
  for (auto& component : _iWindows) {
    IWindow* window = component ? engine::ComponentCast::To<IWindow>(component.get()) : nullptr;
    if (!window || Has(ignored.IWindows, window) || (!all && window->IsOpened() == displayed)) continue;
    if (displayed)
      window->OnOpen();
    else
      window->OnClose();
  }
  for (auto& object : _groupScenodes)
    if (object && !Has(ignored.Scenodes, object.get()) && (all || object->ActiveSelf() != displayed))
      object->SetActive(displayed);
}

engine::Task<void> WindowsGroup::Play(bool open, const std::vector<WindowAnimator*>& ignored, bool instant) {
  std::vector<engine::Task<void>> playing;
  for (auto& animator : _animators)
    if (animator && !Has(ignored, animator.get()))
      playing.push_back(open ? animator->PlayOpen(instant) : animator->PlayClose(instant));
  // Ends with the slowest animator: of two that take 0.3 and 0.5 seconds, a close waits 0.5 before
  // anything is switched off.
  return engine::WhenAll(std::move(playing));
}

// ---- Controller ----

void WindowsController::Init() {
  for (size_t i = 0; i < _groups.size(); ++i) {
    if (_groups[i])
      _groups[i]->Init(this);
    else
      engine::LogError("Error Init Windows!!! Windows Group ({}) is Null!!!", i);
  }
  // Has to follow the loop, since Display reads the windows that each group's Init collected.
  Display(_defaultGroup);
}

std::vector<WindowsGroup*> WindowsController::FindGroupsByType(const std::string& type) const {
  std::vector<WindowsGroup*> found;
  // A blank type finds nothing, even if a group has a blank type itself.
  if (engine::IsBlank(type)) return found;
  for (size_t i = 0; i < _groups.size(); ++i) {
    if (!_groups[i])
      engine::LogError("Windows Group ({}) is Null!!! Type: {}", i, type);
    else if (_groups[i]->Type() == type)
      found.push_back(_groups[i].get());
  }
  return found;
}

// The lists serve only to look things up, so an element that two groups hold may stand in them
// twice.
WindowsGroup::Elements WindowsController::GetDataFromGroups(const std::vector<WindowsGroup*>& groups) {
  WindowsGroup::Elements all;
  for (WindowsGroup* group : groups) {
    for (auto& object : group->GroupScenodes())
      if (object) all.Scenodes.push_back(object.get());
    for (auto& component : group->IWindows())
      if (component) all.IWindows.push_back(engine::ComponentCast::To<IWindow>(component.get()));
    for (auto& animator : group->Animators())
      if (animator) all.Animators.push_back(animator.get());
  }
  return all;
}

bool WindowsController::Display(const std::string& type) {
  if (type == _currentWindowsGroup) return false;
  std::vector<WindowsGroup*> targets = FindGroupsByType(type);
  if (targets.empty()) {
    engine::LogError("Error Display Windows!!! Groups with the type ({}) were not found!!!", type);
    return false;
  }
  // Collected from all targets before anything closes. If home holds bar and home, and map holds
  // bar and map, going to map closes home alone.
  WindowsGroup::Elements shared = GetDataFromGroups(targets);
  for (size_t i = 0; i < _groups.size(); ++i) {
    if (!_groups[i])
      engine::LogError("Error Display Windows!!! Windows Group ({}) is Null!!!", i);
    else if (Has(targets, _groups[i].get()))
      _groups[i]->Display(true);
    else
      _groups[i]->Display(false, shared);
  }
  // Set before the events, because listeners such as ButtonDisplayWindow::UpdateButton read the
  // current group. Animations may still be playing at this point.
  _currentWindowsGroup = type;
  OnChangeWindowsGroup(type);
  OnChangeWindowsGroupEmpty();
  return true;
}

// ---- Button ----

void ButtonDisplayWindow::Init() {
  if (_inited) return;
  // A controller named in content wins over one found among the parents.
  if (!_controller) _controller = Object().GetInParents<WindowsController>();
  // Leaves _inited false, so a later Init can try again.
  if (!_controller)
    return engine::LogError("Error Init Button Display Window!!! Controller is Null!!! Name: {}; Type: {}",
                            Object().Name, _typeWindowsGroup);
  _button = Get<engine::ui::Button>();
  if (_button) _button->OnClick.Add(this, &ButtonDisplayWindow::OnClick);
  // Must come before TrySubscribe, which does nothing without it.
  _inited = true;
  TrySubscribe();
  UpdateButton();
}
void ButtonDisplayWindow::TrySubscribe() {
  // Init and OnEnable both come here, in either order. The checks allow one subscription at a
  // time, and none while the object is inactive.
  if (_inited && _controller && !_subscription.Connected() && Object().Active())
    _subscription = _controller->OnChangeWindowsGroupEmpty.Add(this, &ButtonDisplayWindow::UpdateButton);
}
void ButtonDisplayWindow::OnEnable() {
  TrySubscribe();
  // Catches up with changes that came while the button was off and not subscribed.
  UpdateButton();
}
void ButtonDisplayWindow::OnDisable() { _subscription.Disconnect(); }
void ButtonDisplayWindow::OnClick() {
  // Display refuses the group already on show, so the event is sent for real changes only.
  if (!_controller || !_controller->Display(_typeWindowsGroup)) return;
  if (!engine::IsBlank(_statwellEventNameSuccessDisplay)) SendEvent(_statwellEventNameSuccessDisplay);
}
void ButtonDisplayWindow::UpdateButton() {
  // With an empty list the button's state is left to whoever else sets it.
  if (!_button || !_controller || _disabledButtonIfDisplayed.empty()) return;
  _button->SetInteractable(std::ranges::find(_disabledButtonIfDisplayed, _controller->CurrentWindowsGroup()) ==
                           _disabledButtonIfDisplayed.end());
}

}  // namespace Kelto::WindowSystem
