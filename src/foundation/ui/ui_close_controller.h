/*
 * Splits the closing logic into an interface, an implementation that can be a plain field, and a
 * component that forwards to such a field. Init or TryInit has to come first, since it hooks up
 * the buttons; after that ShowCloseUI and HideCloseUI can be called as often as needed.
 */
#pragma once
// Close buttons that appear only after a short wait.
#include <functional>
#include <vector>

#include "engine/ui/widgets.h"
#include "foundation/attributes.h"

namespace Kelto::Utils {

class IUICloseController {
 public:
  virtual ~IUICloseController() = default;
  virtual bool Inited() const = 0;
  // Raised after the callback on an accepted press, so listeners see what the callback has done.
  virtual engine::Event<>& OnNeedClose() = 0;
  virtual bool TryInit(std::function<void()> callbackClose) = 0;  // false: it already was
  // A second call logs an error and keeps the first callback; TryInit refuses quietly.
  virtual void Init(std::function<void()> callbackClose) = 0;
  // Swaps the callback without hooking up the buttons again. Before Init it has no lasting effect,
  // since Init stores its own.
  virtual void OverrideCallbackClose(std::function<void()> callbackClose) = 0;
  virtual void ShowCloseUI(bool needUseTimer) = 0;
  virtual void StopTimerCanClose() = 0;  // what is seen stays as it is
  virtual void HideCloseUI() = 0;
};

// A field of a panel, set up in its template.
class UICloseController : public IUICloseController {
  CLASS(UICloseController, void)
 public:
  UICloseController() = default;
  // The button handlers and the wait hold this object's address, so it must stay where it was
  // built.
  UICloseController(const UICloseController&) = delete;
  ~UICloseController() override { _ctsCloseTimer.Cancel(); }  // the wait must not outlive its panel
  bool Inited() const override { return _inited; }
  engine::Event<>& OnNeedClose() override { return _onNeedClose; }
  bool TryInit(std::function<void()> callbackClose) override;
  void Init(std::function<void()> callbackClose) override;
  void OverrideCallbackClose(std::function<void()> callbackClose) override {
    _callbackClose = std::move(callbackClose);
  }
  void ShowCloseUI(bool needUseTimer) override;
  // Ending the wait also lifts the block on Press, even though the timer objects may still be
  // seen.
  void StopTimerCanClose() override { _ctsCloseTimer.Cancel(); }
  void HideCloseUI() override;
  void Press();  // does what a close button does; keys call it

 private:
  void Show(bool timer, bool closable);
  engine::Task<void> Wait(engine::CancelToken token);

  // In seconds of game time; 0 makes the closable objects appear at once.
  Drav::RangeValidationAttribute<float, 0> _timeToCanClose = 2;
  std::vector<engine::Ref<engine::ui::Button>> _buttonsClose;
  std::vector<engine::Ref<engine::SceneObject>> _timerObjects, _closableObjects;
  // Doubles as the lock: Press is refused while it is active.
  engine::CancelSource _ctsCloseTimer;
  std::function<void()> _callbackClose;
  bool _inited = false;
  engine::Event<> _onNeedClose;
};

class UICloseControllerMono : public engine::Component, public IUICloseController {
  CLASS(UICloseControllerMono, engine::Component)
 public:
  bool Inited() const override { return _controller.Inited(); }
  engine::Event<>& OnNeedClose() override { return _controller.OnNeedClose(); }
  bool TryInit(std::function<void()> callbackClose) override { return _controller.TryInit(std::move(callbackClose)); }
  void Init(std::function<void()> callbackClose) override { _controller.Init(std::move(callbackClose)); }
  void OverrideCallbackClose(std::function<void()> callbackClose) override {
    _controller.OverrideCallbackClose(std::move(callbackClose));
  }
  void ShowCloseUI(bool needUseTimer) override { _controller.ShowCloseUI(needUseTimer); }
  void StopTimerCanClose() override { _controller.StopTimerCanClose(); }
  void HideCloseUI() override { _controller.HideCloseUI(); }
  void Press() { _controller.Press(); }

 private:
  UICloseController _controller;
};

}  // namespace Kelto::Utils
