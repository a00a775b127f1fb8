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
  void UpdateState(PrizeSlotState state) { _view->Apply(state); }
  void GiveOutReward() const { UniversalReward::ShowReward(_reward); }

 protected:
  void OnEnable() override;  // premium, or the language, may have changed what it says

 private:
  engine::Ref<Kelto::RewardSystem::RewardUI> _rewardUI;
  engine::Ref<engine::ui::Button> _buttonClaim;
  engine::Ref<engine::ui::Text> _textNumber;
  std::vector<engine::Ref<engine::SceneObject>> _lastSlotActiveObjects, _lastSlotInactiveObjects;
  engine::Ref<PrizeSlotStateView> _view;
  engine::Ref<PrizePanel> _controller;
  Reward _reward;
  int _index = 0;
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
  bool IsOpen() const override { return _canvas->ActiveSelf(); }
  BasePanel& Open() override;
  void Close() override { _canvas->SetActive(false); }
  bool HasAvailableRewards() const { return _data.currentIndexSlot < int(_rewards.size()); }
  int CurrentIndexSlot() const { return _data.currentIndexSlot; }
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

  engine::Ref<engine::SceneObject> _canvas, _timer;
  std::vector<Reward> _rewards;
  bool _reverseSlotsOrder = false, _hideTimerIfHasAvailableRewards = false, _closeAfterShowedAd = false;
  engine::Ref<engine::ui::Rows> _slotsParent;
  engine::Ref<engine::ui::Text> _textTimer;
  UniversalString _timerString{"{0}"};
  AutoTimeInterval _resetInterval;
  std::vector<engine::Ref<PrizeSlot>> _slots;  // in the order of the rewards
  PrizeSaves _data;
  Data::SavedDocument<PrizeSaves> _saved{SAVE_KEY, "Prize Panel Saves"};
  SecondTicker _second;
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
