/*
 * Decides when the next daily reward may be claimed, gives it and keeps the progress in the save.
 * Initialize loads that progress and hooks up the panel. HasAvailableReward works out CanClaim
 * from the server clock, and RebuildPanel turns it into the looks of the days; while the panel is
 * open, a loop checks again twice a second. A click ends in ItemClick, which moves on to the next
 * day, gives the reward, saves and rebuilds.
 */
#include "garage/daily_rewards.h"

#include "app/session.h"
#include "data/game_data.h"
#include "economy/privileges.h"
#include "economy/universal_reward.h"
#include "engine/text/localization.h"
#include "engine/ui/pictures.h"
#include "foundation/clock.h"
#include "foundation/utility.h"
#include "garage/garage_events.h"
#include "garage/ui_garage_controller.h"
#include "garage/vehicle_manager.h"
#include "platform/statwell.h"
#include "records/save_keys.h"
#include "vehicle/vehicle_resource_container.h"

namespace Drav::Garage::DailyRewards {

using engine::Translate;

namespace Data {

DESCRIBE_AS(Reward, "DailyReward") {
  FIELDS(Type, Sprite, Value);
  // Without a car, Value is given. With one, Value is what a player gets who already owns the car.
  FIELD(Vehicle).Optional();
}
DESCRIBE(DailyRewardData) { FIELDS(UpdateHourByMSK, Rewards); }

int Reward::GetFinalValue() const {
  return Type == RewardType::Money ? PrivilegePremiumHelper::GetMultipliedSoft(Value)
                                   : PrivilegePremiumHelper::GetMultipliedHard(Value);
}

}  // namespace Data

DESCRIBE(DailyRewardManager) { FIELDS(m_Data); }

static constexpr int DAILY_TIME_ZONE_OFFSET = 3;  // Moscow's hours ahead of UTC

// Whether the hour of the daily change in Moscow has come since the last claim.
bool DailyRewardManager::CanClaimReward(int64_t currentTimestamp, int64_t lastClaimTimestamp, int updateHour) {
  // A claim time of 0 means never. One that lies further ahead of the server clock than the
  // tolerance can't be right, and waiting for it could block the rewards for long, so it counts as
  // claimable too.
  if (lastClaimTimestamp == 0 || lastClaimTimestamp > currentTimestamp + ServerClock::Tolerance) return true;
  constexpr int64_t hour = 3600, day = 24 * hour;
  int64_t last = lastClaimTimestamp + DAILY_TIME_ZONE_OFFSET * hour;
  // Midnight of the claim's Moscow day plus the update hour. With hour 4, a claim at 03:30 can be
  // followed by the next at 04:00 of the same day. After a claim at 05:00 that reset is already
  // past, so it moves to 04:00 of the next day.
  int64_t reset = last - last % day + updateHour * hour;
  if (last >= reset) reset += day;
  return currentTimestamp + DAILY_TIME_ZONE_OFFSET * hour >= reset;
}

void DailyRewardManager::HasAvailableReward() {
  CanClaim = CanClaimReward(ServerClock::Timestamp(), m_LastClaimedTimestamp, m_Data->UpdateHourByMSK);
  // exchange sets the flag and returns the old value, so the save is written once per reward and
  // not on each pass of the loop.
  if (CanClaim && !std::exchange(m_IsRewardPending, true))
    GameData::Current().SetBool(GameConstants::SAVE_KEY_DAILY_IS_REWARD_PENDING, true);
  m_Notification->SetActive(CanClaim);
}

void DailyRewardManager::Initialize() {
  const engine::Ref garage = EntryPoint::Get<UI::UiGarageController>();
  m_Panel = dynamic_cast<DailyRewardPanel*>(garage->PanelDailyReward.get());
  m_Notification = garage->PanelMain->DailyRewardNotification;
  auto& save = GameData::Current();
  m_LastClaimedTimestamp = save.GetLong(GameConstants::SAVE_KEY_DAILY_REWARD_TIMESTAMP, 0);
  m_CurrentRewardIndex = save.GetInt(GameConstants::SAVE_KEY_DAILY_CURRENT_REWARD_INDEX, 0);
  // The cast makes a negative index huge, so that is reset as well.
  if (size_t(m_CurrentRewardIndex) >= m_Data->Rewards.size()) m_CurrentRewardIndex = 0;  // there were more once
  m_LastClaimedIndex = save.GetInt(GameConstants::SAVE_KEY_DAILY_LAST_CLAIMED_INDEX, -1);
  m_IsRewardPending = save.GetBool(GameConstants::SAVE_KEY_DAILY_IS_REWARD_PENDING, false);
  m_OpenAndSkipPanel = save.GetBool(GameConstants::SAVE_KEY_DAILY_OPEN_AND_SKIP_PANEL, false);
  // Needs the loaded claim time and m_Notification, so it comes after both.
  HasAvailableReward();
  m_Panel->Init(*this);
  m_Panel->OnOpen.Add(this, &DailyRewardManager::OnOpenPanel);
  m_Panel->OnClose.Add(this, &DailyRewardManager::OnClosePanel);
  // The same button claims or, when nothing is ready, closes the panel, in step with the term that
  // RebuildPanel gives it.
  m_Panel->ButtonCollect->OnClick.Add(this, [this] {
    if (CanClaim)
      ItemClick(*m_Panel->DailyItemButton.at(size_t(m_CurrentRewardIndex)));
    else
      m_Panel->Close();
  });
  auto rebuild = [this] {
    if (m_Panel->IsOpen()) RebuildPanel();
  };
  UniversalReward::OnGiveOutReward.Add(this, rebuild);  // when the player owns the car, its day gives money
  PrivilegeManager::OnPrivilegesChanged.Add(this, rebuild);
}

// Needs at least one launch in either mode. Closing the panel without a claim sets
// m_OpenAndSkipPanel, which keeps this false until ItemClick clears it.
bool DailyRewardManager::CanOpenPanel() const {
  const auto& counter = Session::Instance().PlayerCounter;
  bool hasPlayed = counter.GetLaunches(SceneMode::Multiplayer) > 0 || counter.GetLaunches(SceneMode::Single) >= 1;
  return hasPlayed && !m_OpenAndSkipPanel && !m_Panel->IsOpen() && CanClaim && m_IsRewardPending;
}

static engine::ui::Picture PhotoOf(const Drav::VehicleManagment::VehicleCofiguraton& config) {
  const engine::Ref cars = EntryPoint::Get<VehicleManagment::VehicleManager>();
  auto* entry = cars->VehicleResourceContainer->GetVehicleById(config.Id);
  return entry ? engine::ui::FindPicture(entry->Icon) : engine::ui::Picture();
}

void DailyRewardManager::OnOpenPanel() {
  engine::CancelToken token = m_ProcessUpdateOnPanelCts.Restart(LifeToken());
  RebuildPanel();
  // The token comes from the source that OnClosePanel cancels, so the loop ends with the panel.
  ProcessUpdateOnPanel(token).Detach();
}
void DailyRewardManager::OnClosePanel() {
  m_ProcessUpdateOnPanelCts.Cancel();
  if (CanClaim && !std::exchange(m_OpenAndSkipPanel, true))
    GameData::Current().SetBool(GameConstants::SAVE_KEY_DAILY_OPEN_AND_SKIP_PANEL,
                                true);  // until that reward is claimed, the panel doesn't open by itself
}

void DailyRewardManager::UpdateTextTimer() {
  int64_t left =
      Utility::GetTimeRemaining(ServerClock::Timestamp(), DAILY_TIME_ZONE_OFFSET, m_Data->UpdateHourByMSK, 0);
  // Whole hours and the minutes left over: 7510 seconds give 02 and 05.
  m_Panel->SetTextDescription(engine::FormatText(Translate("key_come_back_for_rewards_in_{0}h_{1}m"),
                                                 fmt::format("{:02}", left / 3600),
                                                 fmt::format("{:02}", left / 60 % 60)));
  if (m_NextReward) m_NextReward->SetRemainedTimeCanReward(left);
}

void DailyRewardManager::RebuildPanel() {
  const auto& rewards = m_Data->Rewards;
  // Stops before the panel is changed. Fewer rewards than items are allowed, and the spare items
  // are left as they are.
  if (rewards.size() > m_Panel->DailyItemButton.size())
    return engine::LogError("Rewards count is greater than panel items count");
  HasAvailableReward();
  m_Panel->DailyItemGlow->Disable();
  m_Panel->SetActiveButtonCloseHint(!CanClaim);
  m_Panel->ButtonCollect->SetTerm(CanClaim ? "key_collect" : "key_close");
  m_Panel->ButtonCollect->SetFace(CanClaim ? "main" : "other");
  m_NextReward = nullptr;
  for (int i = 0; i < int(rewards.size()); ++i) {
    const Data::Reward& reward = rewards[size_t(i)];
    DailyItemButton& item = *m_Panel->DailyItemButton[size_t(i)];
    item.Inititialize(i, reward.Sprite, reward.GetFinalValue(), [this](DailyItemButton& day) { ItemClick(day); });
    // Writes the photo and name of the car over the sprite and amount that Inititialize has just
    // set.
    if (reward.GivesVehicle()) item.m_RewardView->Initialize(PhotoOf(*reward.Vehicle), reward.Vehicle->Name);
    // With index 2 and a reward ready, days 0 and 1 are collected, 2 is unlocked and the rest are
    // locked. If none is ready, day 2 is locked too and gets the countdown. After the last reward
    // the index is 0, so no day looks collected.
    if (i == m_CurrentRewardIndex && CanClaim) {
      item.Unlocked();
      m_Panel->DailyItemGlow->SetTarget(item.Object());
      m_Panel->DailyItemGlow->Enable();
    } else if (i < m_CurrentRewardIndex) {
      item.Collected();
    } else {
      item.Locked();
      if (i == m_CurrentRewardIndex) m_NextReward = item;
    }
  }
  if (CanClaim)
    m_Panel->SetTextDescription(Translate("key_you_can_collect_reward"));
  else
    UpdateTextTimer();
}

engine::Task<void> DailyRewardManager::ProcessUpdateOnPanel(engine::CancelToken token) {
  for (;;) {
    co_await engine::Delay(0.5, engine::Clock::Real, token);
    // A full rebuild is needed only when the claim state flips; otherwise the countdown alone is
    // refreshed.
    bool before = CanClaim;
    HasAvailableReward();
    if (CanClaim != before)
      RebuildPanel();
    else if (!CanClaim)
      UpdateTextTimer();
  }
}

void DailyRewardManager::ItemClick(DailyItemButton& item) {
  int index = item.Index;
  if (!CanClaim || index != m_CurrentRewardIndex) return;
  const Data::Reward& reward = m_Data->Rewards[size_t(index)];
  StatwellSender::SendEventParams("login_reward", {{"Day", std::to_string(index + 1)}});
  // The state changes before the reward is given, so a rebuild started by OnGiveOutReward sees the
  // day as claimed, and a second click is refused above.
  CanClaim = m_IsRewardPending = m_OpenAndSkipPanel = false;
  m_LastClaimedTimestamp = ServerClock::Timestamp();
  // With 7 rewards, claiming index 6 makes the current index 7, which then goes back to 0.
  m_LastClaimedIndex = m_CurrentRewardIndex++;
  if (size_t(m_CurrentRewardIndex) >= m_Data->Rewards.size()) {  // starts again with the first reward
    m_CurrentRewardIndex = 0;
    m_LastClaimedIndex = -1;
  }
  if (reward.GivesVehicle())
    UniversalReward::ShowUnlockVehicle(reward.Vehicle.get());
  else if (reward.Type == Data::RewardType::Money)
    UniversalReward::ShowAddMoney(reward.GetFinalValue());
  else
    UniversalReward::ShowAddCrystals(reward.GetFinalValue());
  Save();
  RebuildPanel();
  GarageEvents::SendDailyRewardReceived();
}

// CanClaim isn't stored, as it follows from the claim time.
void DailyRewardManager::Save() {
  auto& save = GameData::Current();
  save.SetLong(GameConstants::SAVE_KEY_DAILY_REWARD_TIMESTAMP, m_LastClaimedTimestamp);
  save.SetInt(GameConstants::SAVE_KEY_DAILY_CURRENT_REWARD_INDEX, m_CurrentRewardIndex);
  save.SetInt(GameConstants::SAVE_KEY_DAILY_LAST_CLAIMED_INDEX, m_LastClaimedIndex);
  save.SetBool(GameConstants::SAVE_KEY_DAILY_IS_REWARD_PENDING, m_IsRewardPending);
  save.SetBool(GameConstants::SAVE_KEY_DAILY_OPEN_AND_SKIP_PANEL, m_OpenAndSkipPanel);
  save.ForceSave();
}

}  // namespace Drav::Garage::DailyRewards
