#pragma once
// A button that shows the cap of the frame rate, and switches it between 30 and 60.
#include "engine/ui/widgets.h"

namespace Kiv {

// Ready, but no scene has it yet.
class TargetFrameSwitch : public engine::Component {
  CLASS(TargetFrameSwitch, engine::Component)
 public:
  engine::Ref<engine::ui::Text> CurrentFpsText;
  void Switch();

 protected:
  void OnStart() override;

 private:
  void Set(int rate);
};

}  // namespace Kiv
