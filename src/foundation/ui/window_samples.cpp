// The smallest animator and the smallest window: what to start from for a new one, and what tests put into groups.
#include "foundation/ui/window_groups.h"

namespace Kelto::WindowSystem {

// Moves its object to one of two places at a steady speed.
// Ready, but no scene has it yet.
class WindowAnimatorTest : public WindowAnimator {
  CLASS(WindowAnimatorTest, WindowAnimator)
 public:
  engine::Task<void> PlayOpen(bool instant) override { return MoveTo(_openedPosition, instant); }
  engine::Task<void> PlayClose(bool instant) override { return MoveTo(_closedPosition, instant); }
  void Stop(bool completed) override {
    _move.Cancel();
    if (std::exchange(_isPlaying, false) && completed) Object().SetPosition(_goal);
  }

 private:
  engine::Task<void> MoveTo(engine::Ref<engine::SceneObject> place, bool instant) {
    Stop(false);
    if (!place) co_return;
    engine::CancelToken token = _move.Restart();
    engine::Vec3 from = Object().Position();
    _goal = place->Position();
    _isPlaying = true;
    for (float time = 0; !instant && time < _duration; time += engine::loop.Time.Delta) {
      Object().SetPosition(Lerp(from, _goal, time / _duration));
      co_await engine::NextFrame(token);
    }
    Stop(true);
  }

  engine::Ref<engine::SceneObject> _openedPosition, _closedPosition;
  float _duration = 1;
  engine::Vec3 _goal;
  engine::CancelSource _move;
};
DESCRIBE(WindowAnimatorTest) { FIELDS(_openedPosition, _closedPosition, _duration); }

// Ready, but no scene has it yet.
class WindowInterfaceTest : public engine::Component, public IWindow {
  CLASS(WindowInterfaceTest, engine::Component)
 public:
  bool IsOpened() const override { return _isOpened; }
  void OnOpen() override { _scenodeActive->SetActive(_isOpened = true); }
  void OnClose() override { _scenodeActive->SetActive(_isOpened = false); }

 private:
  engine::Ref<engine::SceneObject> _scenodeActive;
  bool _isOpened = false;
};
DESCRIBE(WindowInterfaceTest) { FIELD(_scenodeActive); }

}  // namespace Kelto::WindowSystem
