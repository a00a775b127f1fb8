#pragma once
// A text in the world that fades away when a car drives through its trigger.
#include "engine/ui/widgets.h"

namespace Kiv {

// Ready, but no scene has it yet.
class DisappearingText : public engine::Component {
  CLASS(DisappearingText, engine::Component)
 public:
  enum class DisappearAction : int32_t { OnEnter = 0, OnExit = 1 };
  engine::Ref<engine::ui::Text> Text;
  float DisappearTime = 3;
  int Action = 0;

 protected:
  void OnStart() override;

 private:
  engine::Routine Fade();
  engine::RoutineHandle m_Fade;
};

}  // namespace Kiv
