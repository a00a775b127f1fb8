#pragma once
// The strip of buttons for the car's radio.
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/ui_animator.h"

namespace Drav::Gameplay::RadioSystem {
class Radio;
}

namespace Drav::Gameplay::UI {

using Drav::UI::BasePanel;

class RadioPanel : public BasePanel {
  CLASS(RadioPanel, BasePanel)
 public:
  void Toggle();  // folds the strip out or in
  void UpdateView();

 protected:
  void OnStart() override;

 private:
  engine::Ref<engine::ui::Button> m_ButtonToggle, m_ButtonMute, m_ButtonNext, m_ButtonPrevious;
  engine::Ref<engine::SceneObject> m_Content;
  engine::Ref<Drav::UI::UiAnimator> m_CloseContentAnimator;
  engine::Ref<RadioSystem::Radio> m_Radio;
};

}  // namespace Drav::Gameplay::UI
