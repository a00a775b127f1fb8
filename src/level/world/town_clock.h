#pragma once
// The clock of the tower. Its hands stand still until it is started, and then show the player's time.
#include "engine/scene/scene.h"

namespace Drav::Gameplay::Environment {

class TownClock : public engine::Component {
  CLASS(TownClock, engine::Component)
 public:
  void Go();

 protected:
  void OnStart() override { Show(m_StoppedAt); }

 private:
  engine::Routine Run();
  void Show(int minutes);
  int m_StoppedAt = 0;  // minutes since midnight
  std::vector<engine::Ref<engine::SceneObject>> m_HourHands, m_MinuteHands;
  engine::RoutineHandle m_Running;
};

}  // namespace Drav::Gameplay::Environment
