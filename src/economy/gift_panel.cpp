/*
 * Counts from the last claim of the gift, kept in the player's data as a server timestamp, and
 * switches marks and texts when the wait is over. Initialize starts Watch, which calls Check about
 * once a second during the wait and rests while the gift can be taken. Claim writes a new
 * timestamp and calls Check itself, which ends that rest.
 */
#include "economy/gift_panel.h"

#include "economy/universal_reward.h"
#include "foundation/clock.h"
#include "foundation/collections.h"
#include "foundation/utility.h"

namespace Drav::UI {

DESCRIBE(GiftPanel) {
  FIELDS(m_Id, m_RewardValue, m_CooldownInSceconds, m_BadgePaths, m_Button, m_TextTimer, m_TextReward, m_ImageGlow,
         m_ContentCanClaim, m_ContentClaimed);
}

void GiftPanel::Initialize() {
  // A filled key marks an earlier call; a second one would add another click handler and another
  // Watch loop.
  if (!m_SaveKey.empty()) return;
  m_SaveKey = "gift_last_claim_timestamp_" + m_Id;
  m_Button->OnClick.Add(this, &GiftPanel::Claim);
  Watch().Detach();
}
engine::Task<void> GiftPanel::Watch() {
  co_await engine::Until(GameData::HasCurrent);
  for (;;) {
    Check();
    co_await engine::Until([this] { return !m_NeedClaim; });
    co_await engine::Delay(1, engine::Clock::Unscaled);
  }
}
int64_t GiftPanel::SecondsLeft() const {
  int64_t now = ServerClock::Timestamp();
  // With a cooldown of 5 and a claim at 100, 2 seconds are left at 103. Without a saved claim the
  // default gives 0, so the first gift is ready at once.
  const int64_t left = GameData::Current().GetLong(m_SaveKey, now - m_CooldownInSceconds) + m_CooldownInSceconds - now;
  // More than a full wait means the saved claim lies ahead of the clock; beyond the tolerance the
  // gift is released.
  return left > m_CooldownInSceconds + ServerClock::Tolerance ? 0 : left;
}
void GiftPanel::Check() {
  int64_t seconds = SecondsLeft();
  bool before = std::exchange(m_NeedClaim, seconds < 1);
  CollectionHelper::SetActive(m_BadgePaths, m_NeedClaim);
  m_ContentCanClaim->SetActive(m_NeedClaim);
  m_ContentClaimed->SetActive(!m_NeedClaim);
  m_ImageGlow->SetActive(m_NeedClaim);
  m_TextReward->Show(m_NeedClaim ? std::to_string(m_RewardValue) : "");
  m_TextTimer->Show(m_NeedClaim ? "" : Utility::FormatTimeCompact(seconds, true));
  // The first check reports even an unchanged state, so that listeners get a starting value.
  if (std::exchange(m_FirstCheck, false) || before != m_NeedClaim) OnChangeState(m_NeedClaim);
}

void GiftPanel::Claim() {
  if (!CanClaim()) return;
  GameData::Current().SetLong(m_SaveKey, ServerClock::Timestamp());
  UniversalReward::ShowAddMoney(m_RewardValue);
  GameData::Current().ForceSave();  // saves the gift and its waiting time together
  Check();
}
void GiftPanel::AddBadge(engine::SceneObject* badge) {
  if (!badge) return;
  m_BadgePaths.emplace_back(badge);
  badge->SetActive(CanClaim());
}
void GiftPanel::AddBadge(const std::vector<engine::SceneObject*>& badges) {
  for (engine::SceneObject* badge : badges) AddBadge(badge);
}

}  // namespace Drav::UI
