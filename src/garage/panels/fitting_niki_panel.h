#pragma once
// A present for watching an advert, offered in the garage while a bar runs down.
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::Gameplay::UI {

class FittingNikiPanel : public Drav::UI::BasePopupPanel {
  CLASS(FittingNikiPanel, BasePopupPanel)
 public:
  static constexpr float Duration = 15;
  engine::Event<> OnPanelClosed;
  void GetReward();
  static void GetRewards(int& soft, int& hard);

  void Close() override;
  void OpenAsPopup() override { Object().SetActive(true); }
  bool CanShowPopup() const override { return true; }

 protected:
  void OnEnable() override;

 private:
  engine::Routine CountDown();
  engine::Ref<engine::ui::Button> m_ButtonGet, m_ButtonSkip;
  engine::Ref<engine::ui::Progress> m_Slider;
  engine::Ref<engine::ui::Text> m_TextTime, m_TextRewards;
  engine::RoutineHandle m_Countdown;
};

}  // namespace Drav::Gameplay::UI
