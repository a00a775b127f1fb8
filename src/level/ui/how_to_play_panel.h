#pragma once
// The keys and what there is to do, for playing alone and for a room.
#include "foundation/ui/base_panel.h"
#include "foundation/ui/ui_animator.h"
#include "records/scene_mode.h"

namespace Drav::Gameplay::UI {

using Drav::UI::BasePanel;

class HowToPlayPanel : public BasePanel {
  CLASS(HowToPlayPanel, BasePanel)
 public:
  void SetContentWithMode(SceneMode mode);
  using BasePanel::Open;
  BasePanel& Open() override;  // for the mode that is played
  void CloseWithAnimation();

 private:
  engine::Ref<Drav::UI::UiAnimator> m_AnimatorClose;
  engine::Ref<engine::SceneObject> m_ContentSingleplayer, m_ContentMultiplayer;
};

}  // namespace Drav::Gameplay::UI
