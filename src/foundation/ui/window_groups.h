/*
 * A button names a layout by a string, the controller finds the groups that carry it, and each
 * group switches its scene objects, windows and animators. Several groups may answer to one name,
 * so a layout is the set of groups found for it. What they hold is gathered into one Elements
 * value, which is how a group learns what to leave alone. Changes take time: animators return
 * tasks, and a group keeps a cancel source for its own change. New content plugs in through
 * IWindow and WindowAnimator.
 */
#pragma once
// Switches a screen between named layouts. What two layouts share stays untouched while they change; the rest leaves
// and comes with its animations.
#include <functional>
#include <string>
#include <vector>

#include "engine/core/hook.h"
#include "engine/loop/tween.h"
#include "engine/ui/rect_transform.h"
#include "engine/ui/widgets.h"

namespace Kelto::WindowSystem {

// WindowsGroup keeps a reference to the controller and the controller keeps its groups, so one of
// the two must be declared ahead.
class WindowsController;

// Not a component itself, so a class derives from this beside engine::Component, as
// WindowInterfaceTest does.
class IWindow {
 public:
  virtual ~IWindow() = default;
  virtual bool IsOpened() const = 0;
  virtual void OnOpen() = 0;
  virtual void OnClose() = 0;
};

class WindowAnimator : public engine::Component {
  CLASS(WindowAnimator, engine::Component)
 public:
  virtual bool IsPlaying() const { return _isPlaying; }
  virtual engine::Task<void> PlayOpen(bool instant) = 0;
  virtual engine::Task<void> PlayClose(bool instant) = 0;
  // With completed set, WindowAnimatorTest jumps to the end of its move; otherwise the object
  // stays where the move had brought it.
  virtual void Stop(bool completed) = 0;

 protected:
  bool _isPlaying = false;
};

// The timing that both animators share.
class TweenWindowAnimator : public WindowAnimator {
  CLASS(TweenWindowAnimator, WindowAnimator)
 public:
  // Both directions run through Play, so a subclass supplies only the target, the two end states
  // and the movement between them.
  engine::Task<void> PlayOpen(bool instant) override { return Play(true, instant); }
  engine::Task<void> PlayClose(bool instant) override { return Play(false, instant); }
  void Stop(bool completed) override;

 protected:
  virtual bool HasTarget() const = 0;
  virtual void Place(bool open) = 0;  // at once
  virtual void Animate(engine::Tween& tween, bool open, float seconds, engine::Ease ease) = 0;
  virtual void Ended(bool open) {}

  float _delayOpen = 0, _delayClose = 0, _durationOpen = 0, _durationClose = 0;
  engine::Ease _easeOpen = engine::Ease::EaseInQuart, _easeClose = engine::Ease::EaseOutQuart;

 private:
  engine::Task<void> Play(bool open, bool instant);
  // Stop is told only whether to complete, so the direction of the play has to be kept between
  // calls.
  bool _opens = false;
  engine::Tween _tween;
  engine::CancelSource _ctsAnimation;
};

// Slides a rectangle between where it stood at first and another place.
class WindowAnimatorAnchoredPosition : public TweenWindowAnimator {
  CLASS(WindowAnimatorAnchoredPosition, TweenWindowAnimator)
 protected:
  void OnCreate() override;
  bool HasTarget() const override { return bool(_rectTransform); }
  void Place(bool open) override;
  void Animate(engine::Tween& tween, bool open, float seconds, engine::Ease ease) override;

 private:
  engine::Ref<engine::ui::RectTransform> _rectTransform;
  engine::Vec2 _closeAnchoredPosition, _openAnchoredPosition;
};

class WindowAnimatorCanvasGroup : public TweenWindowAnimator {
  CLASS(WindowAnimatorCanvasGroup, TweenWindowAnimator)
 public:
  WindowAnimatorCanvasGroup();

 protected:
  bool HasTarget() const override { return !_canvasGroups.empty(); }
  void Place(bool open) override;
  void Animate(engine::Tween& tween, bool open, float seconds, engine::Ease ease) override;
  void Ended(bool open) override;

 private:
  std::vector<engine::Ref<engine::ui::CanvasGroup>> _canvasGroups;
};

class WindowsGroup : public engine::Component {
  CLASS(WindowsGroup, engine::Component)
 public:
  // Raw pointers that own nothing, valid only while the scene objects and components they point to
  // exist.
  struct Elements {
    std::vector<engine::SceneObject*> Scenodes;
    std::vector<IWindow*> IWindows;
    std::vector<WindowAnimator*> Animators;
  };
  const std::string& Type() const { return _type; }
  bool IsDisplayed() const { return _isDisplayed; }
  const std::vector<engine::Ref<engine::SceneObject>>& GroupScenodes() const { return _groupScenodes; }
  const std::vector<engine::Ref<engine::Component>>& IWindows() const { return _iWindows; }
  const std::vector<engine::Ref<WindowAnimator>>& Animators() const { return _animators; }

  virtual void Init(WindowsController* controller);
  bool Display(bool displayed, const Elements& ignored = {});  // what another layout shares stays untouched

 private:
  // The set is taken by value because the task can outlive the call to Display, whose default
  // argument is a temporary.
  engine::Task<void> Change(bool displayed, Elements ignored, bool first, engine::CancelToken token);
  void Switch(bool displayed, const Elements& ignored, bool all);
  // This list is a reference, so the caller must keep it alive until the task has ended.
  engine::Task<void> Play(bool open, const std::vector<WindowAnimator*>& ignored, bool instant);

  std::string _type;
  std::vector<engine::Ref<engine::SceneObject>> _groupScenodes, _iWindowScenodes;
  std::vector<engine::Ref<WindowAnimator>> _animators;
  bool _isDisplayed = false, _isFirstDisplay = true;
  engine::Ref<WindowsController> _controller;
  engine::CancelSource _ctsDisplay;
  // IWindow is no component, so an entry has to be cast before it can be opened or closed.
  std::vector<engine::Ref<engine::Component>> _iWindows;  // all are IWindow
};

class WindowsController : public engine::Component {
  CLASS(WindowsController, engine::Component)
 public:
  engine::Event<const std::string&> OnChangeWindowsGroup;
  engine::Event<> OnChangeWindowsGroupEmpty;

  void Init();
  bool Display(const std::string& type);
  void Show(const std::string& type) { Display(type); }  // for calls from content
  const std::string& CurrentWindowsGroup() const { return _currentWindowsGroup; }
  std::vector<WindowsGroup*> FindGroupsByType(const std::string& type) const;
  static WindowsGroup::Elements GetDataFromGroups(const std::vector<WindowsGroup*>& groups);

 protected:
  void OnStart() override { Init(); }

 private:
  std::string _defaultGroup, _currentWindowsGroup;
  std::vector<engine::Ref<WindowsGroup>> _groups;
};

// A button that shows a layout of its controller.
class ButtonDisplayWindow : public engine::Component {
  CLASS(ButtonDisplayWindow, engine::Component)
 public:
  void Init();
  // Where analytics events of successful switches go; the client connects it.
  static inline engine::Hook<void(const std::string& name)> SendEvent{"ButtonDisplayWindow::SendEvent"};

 protected:
  void OnStart() override { Init(); }
  void OnEnable() override;
  void OnDisable() override;

 private:
  void OnClick();
  void UpdateButton();
  void TrySubscribe();

  engine::Ref<WindowsController> _controller;
  std::string _typeWindowsGroup, _statwellEventNameSuccessDisplay;
  std::vector<std::string> _disabledButtonIfDisplayed;
  engine::Ref<engine::ui::Button> _button;
  // Init is public and OnStart calls it too, so a second call has to be recognised.
  bool _inited = false;
  engine::Connection _subscription;
};

}  // namespace Kelto::WindowSystem
