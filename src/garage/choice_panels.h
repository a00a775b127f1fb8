#pragma once
// Panels with a way back, such as the choice of a mode and of a level.
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/ui_animator.h"

namespace Drav::Garage::UI {

using Drav::UI::BasePanel;

class NavigationPanel : public BasePanel {  // a panel with a way back
  CLASS(NavigationPanel, BasePanel)
 public:
  void Back();
};
class ChoicePanel : public NavigationPanel {  // cards below the car
  CLASS(ChoicePanel, NavigationPanel)
 public:
  engine::Ref<engine::SceneObject> Content;
};
class ModePanel : public ChoicePanel {
  CLASS(ModePanel, ChoicePanel)
};
class LevelsPanel : public ChoicePanel {
  CLASS(LevelsPanel, ChoicePanel)
};

// Ready, but no scene has it yet.
class StorePanel : public BasePanel {  // closes with an animation
  CLASS(StorePanel, BasePanel)
 public:
  engine::Ref<engine::SceneObject> Content;

 protected:
  void OnStart() override;

 private:
  engine::Ref<engine::ui::Button> m_ButtonClose;
  engine::Ref<Drav::UI::UiAnimator> m_AnimatorClose;
};

}  // namespace Drav::Garage::UI
