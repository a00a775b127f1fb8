// The smallest animator and the smallest window: what to start from for a new one, and what tests put into groups.
#include "foundation/ui/window_groups.h"

namespace Kelto::WindowSystem {

// Moves its object to one of two places at a steady speed.
// Ready, but no scene has it yet.
class WindowAnimatorTest : public WindowAnimator {
  CLASS(WindowAnimatorTest, WindowAnimator)
 public:
  engine::Task<void> PlayOpen(bool instant) override { return MoveTo(m_OpenedPosition, instant); }
  engine::Task<void> PlayClose(bool instant) override { return MoveTo(m_ClosedPosition, instant); }
  void Stop(bool completed) override {
    m_Move.Cancel();
    if (std::exchange(_isPlaying, false) && completed) Object().SetPosition(m_Goal);
  }

 private:
  engine::Task<void> MoveTo(engine::Ref<engine::SceneObject> place, bool instant) {
    Stop(false);
    if (!place) co_return;
    engine::CancelToken token = m_Move.Restart();
    engine::Vec3 from = Object().Position();
    m_Goal = place->Position();
    _isPlaying = true;
    for (float time = 0; !instant && time < m_Duration; time += engine::loop.Time.Delta) {
      Object().SetPosition(Lerp(from, m_Goal, time / m_Duration));
      co_await engine::NextFrame(token);
    }
    Stop(true);
  }

  engine::Ref<engine::SceneObject> m_OpenedPosition, m_ClosedPosition;
  float m_Duration = 1;
  engine::Vec3 m_Goal;
  engine::CancelSource m_Move;
};
DESCRIBE(WindowAnimatorTest) { FIELDS(m_OpenedPosition, m_ClosedPosition, m_Duration); }

// Ready, but no scene has it yet.
class WindowInterfaceTest : public engine::Component, public IWindow {
  CLASS(WindowInterfaceTest, engine::Component)
 public:
  bool IsOpened() const override { return m_IsOpened; }
  void OnOpen() override { m_ScenodeActive->SetActive(m_IsOpened = true); }
  void OnClose() override { m_ScenodeActive->SetActive(m_IsOpened = false); }

 private:
  engine::Ref<engine::SceneObject> m_ScenodeActive;
  bool m_IsOpened = false;
};
DESCRIBE(WindowInterfaceTest) { FIELD(m_ScenodeActive); }

}  // namespace Kelto::WindowSystem
