#include "garage/offers/prize_panel.h"

#include "foundation/clock.h"
#include "foundation/collections.h"
#include "platform/ads_manager.h"
#include "platform/statwell.h"

namespace Drav::UI {

DESCRIBE(PrizeSlotStateView) { DescribeStates(d); }
DESCRIBE(PrizeSlot) {
  FIELDS(m_RewardUI, m_ButtonClaim, m_TextNumber, m_LastSlotActiveObjects, m_LastSlotInactiveObjects, m_View);
}
DESCRIBE(PrizeSaves) {
  FIELD(nextResetTime).As("nRT");
  FIELD(currentIndexSlot).As("cIS");
}
DESCRIBE(PrizePanel) {
  FIELDS(m_Canvas, m_Rewards, m_ReverseSlotsOrder, m_SlotsParent, m_HideTimerIfHasAvailableRewards, m_Timer,
         m_TextTimer, m_TimerString, m_ResetInterval, m_CloseAfterShowedAd);
}
DESCRIBE(ButtonRewardPrize) { FIELDS(_notification, _timer, _textTimer); }

void PrizeSlot::Initialize(PrizePanel& controller, const Reward& reward, int index, bool isLastSlot) {
  m_Controller = &controller;
  m_Reward = reward;
  m_Index = index;
  m_ButtonClaim->OnClick.Add(this, [this] {
    if (m_Controller->CurrentIndexSlot() == m_Index) return m_Controller->StartClaimCurrentReward();
    engine::LogError("Error Start Claim Current Reward!!! Slot Index is not match Current Index!!!");
  });
  m_TextNumber->Show(std::to_string(index + 1));
  CollectionHelper::SetActive(m_LastSlotActiveObjects, isLastSlot);
  CollectionHelper::SetActive(m_LastSlotInactiveObjects, !isLastSlot);
  if (Running()) OnEnable();
}
void PrizeSlot::OnEnable() {
  if (m_Controller) m_RewardUI->Display(m_Reward);
}

void PrizePanel::OnCreate() {
  int count = int(m_Rewards.size());
  m_Slots.resize(m_Rewards.size());
  m_SlotsParent->Fill<PrizeSlot>(count, [&](PrizeSlot& slot, int place) {
    int index = m_ReverseSlotsOrder ? count - 1 - place : place;
    slot.Initialize(*this, m_Rewards[size_t(index)], index, index + 1 == count);
    m_Slots[size_t(index)] = &slot;
  });
  m_Saved.Load(m_Data);
  UpdateSlots();
  Close();
}
BasePanel& PrizePanel::Open() {
  if (!TryReset()) {
    UpdateSlots();
    UpdateTimer();
  }
  m_Canvas->SetActive(true);
  if (auto* area = m_Canvas->Get<engine::ui::RectTransform>()) area->FadeIn();
  return *this;
}
void PrizePanel::OnUpdate() {
  if (!m_Second.Tick(engine::loop.Time.Delta)) return;
  TryReset();
  UpdateTimer();
  OnTickTimer();
}
bool PrizePanel::TryReset() {
  const int64_t next = m_ResetInterval.GetTimeNextPoint(ServerClock::Timestamp());
  if (!ServerClock::HasCome(m_Data.nextResetTime, next)) return false;
  Reset();
  return true;
}
void PrizePanel::Reset() {
  m_Data = {m_ResetInterval.GetTimeNextPoint(ServerClock::Timestamp()), 0};
  m_Saved.Save(m_Data);
  UpdateSlots();
  UpdateTimer();
}
int64_t PrizePanel::GetRemainedTimeToReset() const {
  return std::max<int64_t>(0, m_Data.nextResetTime - ServerClock::Timestamp());
}
void PrizePanel::UpdateSlots() {
  CollectionHelper::ForSmart(m_Slots, false, [current = m_Data.currentIndexSlot](auto& slot, int index) {
    slot->UpdateState(index == current  ? PrizeSlotState::Available
                      : index < current ? PrizeSlotState::Claimed
                                        : PrizeSlotState::Unavailable);
  });
}
void PrizePanel::UpdateTimer() {
  int64_t seconds = GetRemainedTimeToReset();
  m_Timer->SetActive(seconds > 0 && !(m_HideTimerIfHasAvailableRewards && HasAvailableRewards()));
  engine::FormatValue time = TimeFormatter::FormatTime(seconds);
  m_TextTimer->Show(m_TimerString.FormatWithArgs({&time, 1}));
}

void PrizePanel::StartClaimCurrentReward() {
  const engine::Ref ads = AdsManager::Instance();
  if (!HasAvailableRewards() || m_Data.currentIndexSlot < 0 || !ads->Rewarded.IsReady()) return;
  engine::Ref<PrizePanel> self = this;
  auto ended = [self] {
    if (self && self->m_CloseAfterShowedAd) self->Close();
  };
  auto watched = [self, ended] {
    if (self) self->GiveCurrentReward();
    ended();
  };
  ads->Rewarded.Show("reward_ad_prize", {}, ended, watched, ended);
}
void PrizePanel::GiveCurrentReward() {
  int index = m_Data.currentIndexSlot;
  if (!HasAvailableRewards() || !m_Slots[size_t(index)]) {
    engine::LogError("Error give out Reward in Prize Panel!!! Slot is Null!!! Index: {} - Slots: {}", index,
                     m_Slots.size());
    return Reset();
  }
  Kelto::Statwell::StatwellSender::SendEventParams("rewards_prize",
                                                   {{"Rewards Prize Slot:", std::to_string(index + 1)}});
  m_Slots[size_t(index)]->GiveOutReward();
  ++m_Data.currentIndexSlot;
  m_Saved.Save(m_Data);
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
