#include "garage/offers/prize_panel.h"

#include "foundation/clock.h"
#include "foundation/collections.h"
#include "platform/ads_manager.h"
#include "platform/statwell.h"

namespace Drav::UI {

DESCRIBE(PrizeSlotStateView) { DescribeStates(d); }
DESCRIBE(PrizeSlot) {
  FIELDS(_rewardUI, _buttonClaim, _textNumber, _lastSlotActiveObjects, _lastSlotInactiveObjects, _view);
}
DESCRIBE(PrizeSaves) {
  FIELD(nextResetTime).As("nRT");
  FIELD(currentIndexSlot).As("cIS");
}
DESCRIBE(PrizePanel) {
  FIELDS(_canvas, _rewards, _reverseSlotsOrder, _slotsParent, _hideTimerIfHasAvailableRewards, _timer, _textTimer,
         _timerString, _resetInterval, _closeAfterShowedAd);
}
DESCRIBE(ButtonRewardPrize) { FIELDS(_notification, _timer, _textTimer); }

void PrizeSlot::Initialize(PrizePanel& controller, const Reward& reward, int index, bool isLastSlot) {
  _controller = &controller;
  _reward = reward;
  _index = index;
  _buttonClaim->OnClick.Add(this, [this] {
    if (_controller->CurrentIndexSlot() == _index) return _controller->StartClaimCurrentReward();
    engine::LogError("Error Start Claim Current Reward!!! Slot Index is not match Current Index!!!");
  });
  _textNumber->Show(std::to_string(index + 1));
  CollectionHelper::SetActive(_lastSlotActiveObjects, isLastSlot);
  CollectionHelper::SetActive(_lastSlotInactiveObjects, !isLastSlot);
  if (Running()) OnEnable();
}
void PrizeSlot::OnEnable() {
  if (_controller) _rewardUI->Display(_reward);
}

void PrizePanel::OnCreate() {
  int count = int(_rewards.size());
  _slots.resize(_rewards.size());
  _slotsParent->Fill<PrizeSlot>(count, [&](PrizeSlot& slot, int place) {
    int index = _reverseSlotsOrder ? count - 1 - place : place;
    slot.Initialize(*this, _rewards[size_t(index)], index, index + 1 == count);
    _slots[size_t(index)] = &slot;
  });
  _saved.Load(_data);
  UpdateSlots();
  Close();
}
BasePanel& PrizePanel::Open() {
  if (!TryReset()) {
    UpdateSlots();
    UpdateTimer();
  }
  _canvas->SetActive(true);
  if (auto* area = _canvas->Get<engine::ui::RectTransform>()) area->FadeIn();
  return *this;
}
void PrizePanel::OnUpdate() {
  if (!_second.Tick(engine::loop.Time.Delta)) return;
  TryReset();
  UpdateTimer();
  OnTickTimer();
}
bool PrizePanel::TryReset() {
  const int64_t next = _resetInterval.GetTimeNextPoint(ServerClock::Timestamp());
  if (!ServerClock::HasCome(_data.nextResetTime, next)) return false;
  Reset();
  return true;
}
void PrizePanel::Reset() {
  // This is saved when the player takes a prize. If it were saved now, just opening the game here would set aside what
  // he has done offline on another device.
  _data = {_resetInterval.GetTimeNextPoint(ServerClock::Timestamp()), 0};
  UpdateSlots();
  UpdateTimer();
}
int64_t PrizePanel::GetRemainedTimeToReset() const {
  return std::max<int64_t>(0, _data.nextResetTime - ServerClock::Timestamp());
}
void PrizePanel::UpdateSlots() {
  CollectionHelper::ForSmart(_slots, false, [current = _data.currentIndexSlot](auto& slot, int index) {
    slot->UpdateState(index == current  ? PrizeSlotState::Available
                      : index < current ? PrizeSlotState::Claimed
                                        : PrizeSlotState::Unavailable);
  });
}
void PrizePanel::UpdateTimer() {
  int64_t seconds = GetRemainedTimeToReset();
  _timer->SetActive(seconds > 0 && !(_hideTimerIfHasAvailableRewards && HasAvailableRewards()));
  engine::FormatValue time = TimeFormatter::FormatTime(seconds);
  _textTimer->Show(_timerString.FormatWithArgs({&time, 1}));
}

void PrizePanel::StartClaimCurrentReward() {
  const engine::Ref ads = AdsManager::Instance();
  if (!HasAvailableRewards() || _data.currentIndexSlot < 0 || !ads->Rewarded.IsReady()) return;
  engine::Ref<PrizePanel> self = this;
  auto ended = [self] {
    if (self && self->_closeAfterShowedAd) self->Close();
  };
  auto watched = [self, ended] {
    if (self) self->GiveCurrentReward();
    ended();
  };
  ads->Rewarded.Show("reward_ad_prize", {}, ended, watched, ended);
}
void PrizePanel::GiveCurrentReward() {
  int index = _data.currentIndexSlot;
  if (!HasAvailableRewards() || !_slots[size_t(index)]) {
    engine::LogError("Error give out Reward in Prize Panel!!! Slot is Null!!! Index: {} - Slots: {}", index,
                     _slots.size());
    return Reset();
  }
  Kelto::Statwell::StatwellSender::SendEventParams("rewards_prize",
                                                   {{"Rewards Prize Slot:", std::to_string(index + 1)}});
  _slots[size_t(index)]->GiveOutReward();
  ++_data.currentIndexSlot;
  _saved.Save(_data);
  UpdateSlots();
}

void ButtonRewardPrize::OnStart() {
  _controller = engine::world.FindFirst<PrizePanel>();
  _controller->OnTickTimer.Add(this, &ButtonRewardPrize::Show);
  Show();
}
void ButtonRewardPrize::Show() {
  const bool waits = _controller->HasAvailableRewards();
  const int64_t seconds = waits ? 0 : _controller->GetRemainedTimeToReset();
  _notification->SetActive(waits);
  _timer->SetActive(seconds > 0);
  if (seconds > 0) _textTimer->Show(TimeFormatter::FormatTime(seconds));
}

}  // namespace Drav::UI
