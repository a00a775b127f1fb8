#pragma once
// A ladder of prizes in the garage: one rung for each advert, in order, and from the first again by a schedule.
#include "economy/reward_views.h"
#include "engine/ui/scroll.h"
#include "foundation/helpers.h"
#include "foundation/schedules.h"

namespace Drav::UI {
enum class PrizeSlotState : int32_t { Available, Unavailable, Claimed };
ENUM(PrizeSlotState, Available, Unavailable, Claimed)
}  // namespace Drav::UI
PLAIN_STATES(Drav::UI::PrizeSlotState);

namespace Drav::UI {

class PrizeSlotStateView : public Kelto::ViewState::ViewStateController<PrizeSlotState> {
  CLASS(PrizeSlotStateView, engine::Component)
};

class PrizePanel;
class PrizeSlot : public engine::Component {
  CLASS(PrizeSlot, engine::Component)
 public:
  void Initialize(PrizePanel& controller, const Reward& reward, int index, bool isLastSlot);
  void UpdateState(PrizeSlotState state) { m_View->Apply(state); }
  void GiveOutReward() const { UniversalReward::ShowReward(m_Reward); }

 protected:
  void OnEnable() override;  // premium, or the language, may have changed what it says

 private:
  engine::Ref<Kelto::RewardSystem::RewardUI> m_RewardUI;
  engine::Ref<engine::ui::Button> m_ButtonClaim;
  engine::Ref<engine::ui::Text> m_TextNumber;
  std::vector<engine::Ref<engine::SceneObject>> m_LastSlotActiveObjects, m_LastSlotInactiveObjects;
  engine::Ref<PrizeSlotStateView> m_View;
  engine::Ref<PrizePanel> m_Controller;
  Reward m_Reward;
  int m_Index = 0;
};

struct PrizeSaves {
  CLASS(PrizeSaves, void)
 public:
  int64_t nextResetTime = 0;
  int32_t currentIndexSlot = 0;
};

class PrizePanel : public BasePanel {  // its component runs on while the window is closed
  CLASS(PrizePanel, BasePanel)
 public:
  static constexpr const char* SAVE_KEY = "PRIZE_PANEL_SAVES";
  engine::Event<> OnTickTimer;  // about once a second

  using BasePanel::Open;
  bool IsOpen() const override { return m_Canvas->ActiveSelf(); }
  BasePanel& Open() override;
  void Close() override { m_Canvas->SetActive(false); }
  bool HasAvailableRewards() const { return m_Data.currentIndexSlot < int(m_Rewards.size()); }
  int CurrentIndexSlot() const { return m_Data.currentIndexSlot; }
  int64_t GetRemainedTimeToReset() const;
  void StartClaimCurrentReward();

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  bool TryReset();
  void Reset();
  void GiveCurrentReward();
  void UpdateSlots();
  void UpdateTimer();

  engine::Ref<engine::SceneObject> m_Canvas, m_Timer;
  std::vector<Reward> m_Rewards;
  bool m_ReverseSlotsOrder = false, m_HideTimerIfHasAvailableRewards = false, m_CloseAfterShowedAd = false;
  engine::Ref<engine::ui::Rows> m_SlotsParent;
  engine::Ref<engine::ui::Text> m_TextTimer;
  UniversalString m_TimerString{"{0}"};
  AutoTimeInterval m_ResetInterval;
  std::vector<engine::Ref<PrizeSlot>> m_Slots;  // in the order of the rewards
  PrizeSaves m_Data;
  Data::SavedDocument<PrizeSaves> m_Saved{SAVE_KEY, "Prize Panel Saves"};
  SecondTicker m_Second;
};

class ButtonRewardPrize : public engine::Component {  // a mark while there is a prize, else the time until there is
  CLASS(ButtonRewardPrize, engine::Component)
 protected:
  void OnStart() override;

 private:
  void Show();
  engine::Ref<engine::SceneObject> _notification, _timer;
  engine::Ref<engine::ui::Text> _textTimer;
  engine::Ref<PrizePanel> _controller;
};

}  // namespace Drav::UI
