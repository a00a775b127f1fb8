#pragma once
// Pays money for watching an advert. Players of the Russian portal see a short advert instead of the long one, and then
// the button pauses for a while. It also pauses for players who see no adverts.
#include "engine/ui/widgets.h"
#include "foundation/timers.h"
#include "records/prices.h"

namespace Drav::Garage::UI {

class ButtonAdMoney : public engine::Component {
  CLASS(ButtonAdMoney, engine::Component)
 public:
  engine::Ref<engine::ui::Button> Button;
  int Reward = GameConstants::GARAGE_MONEY_AFTER_AD,
      Interval = GameConstants::GARAGE_MONEY_AFTER_AD_INTERVAL;  // money; seconds of rest
  bool IsAvailable = true, IsFromRussia = false;

  bool TryShow();  // returns false during the pause
  void GiveReward();
  void Show();
  void Hide();
  void SetAsAvailable(bool force);
  void SetAsNotAvailable();
  std::string FormattingSeconds(float seconds, bool useSymbol) const;

 protected:
  void OnStart() override;
  void OnEnable() override;
  void OnDisable() override { m_Timer.Stop(); }

 private:
  engine::Task<void> ShowNextFrame();
  engine::Ref<engine::ui::Text> TextGet, m_TextTimer;
  engine::Ref<engine::SceneObject> m_ScenodeTimer;
  engine::Ref<engine::ui::Graphic> m_ImageColorized;
  engine::ui::Tint m_ColorAvailable = engine::ui::White, m_ColorNotAvailable = engine::ui::White;
  int64_t m_TimeLastReceived = 0;  // Unix seconds at which the rest ends
  bool m_IsUseTimer = true;
  TimerSteprunDateTime m_Timer{this};
};

}  // namespace Drav::Garage::UI
