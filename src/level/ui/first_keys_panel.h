#pragma once
// Names the keys to a player who is in a level for the first time. A key pales once he has tried it. The card goes when
// he has tried all of them, or after a minute of driving.
#include "engine/ui/widgets.h"
#include "foundation/controls/controls.h"

namespace Drav::Gameplay::UI {

class FirstKeysPanel : public engine::Component {
  CLASS(FirstKeysPanel, engine::Component)
 public:
  struct Lesson {
    CLASS(Lesson, void)
    Drav::Control Control = Control::None;
    engine::Ref<engine::ui::CanvasGroup> Row;
    bool IsTried = false;
  };

 protected:
  void OnUpdate() override;

 private:
  engine::Ref<engine::SceneObject> m_Card;
  std::vector<Lesson> m_Lessons;
  float m_SecondsLeft = 60;
};

}  // namespace Drav::Gameplay::UI
