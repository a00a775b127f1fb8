#pragma once
// Asks the player to rate the game.
#include "foundation/ui/base_panel.h"
#include "foundation/ui/small_animations.h"

namespace Drav::UI {

class RateUsPanel : public BasePopupPanel {
  CLASS(RateUsPanel, BasePopupPanel)
 public:
  bool CanShowPopup() const override;
  void OpenAsPopup() override { Open(); }
  void OnRate();
  void Reward();

 protected:
  void OnCreate() override { AskWhetherPossible().Detach(); }
  void OnStart() override;

 private:
  engine::Task<void> AskWhetherPossible();
  engine::Task<void> Rate();
  engine::Ref<engine::SceneObject> m_ButtonRate, m_ButtonClose, m_ButtonGetReward;
  bool m_CanReview = false, m_CanReviewUpdated = false;
};

}  // namespace Drav::UI
