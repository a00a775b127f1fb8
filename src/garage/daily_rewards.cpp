#include "garage/daily_rewards.h"

#include "app/session.h"
#include "data/game_data.h"
#include "economy/universal_reward.h"
#include "engine/text/localization.h"
#include "foundation/clock.h"
#include "foundation/time_formatter.h"
#include "foundation/utility.h"
#include "garage/garage_events.h"
#include "garage/ui_garage_controller.h"
#include "platform/statwell.h"

namespace Drav::Garage::DailyRewards {

using engine::Translate;

DESCRIBE(DailyReward) { FIELDS(Reward, Instead); }
DESCRIBE(DailyRewardData) { FIELDS(UpdateHourByMSK, Rewards); }
DESCRIBE(DailyItemButton) { FIELDS(m_TextTitle, m_TextStatus, m_TextValue, m_ImageIcon); }
DESCRIBE(DailyRewardPanel) { FIELDS(Items, ButtonCollect, TextDescription); }
DESCRIBE(DailyRewardManager) { FIELDS(m_Data); }

constexpr int MoscowHours = 3;  // ahead of UTC

bool DailyRewardPanel::CanShowPopup() const {
  auto* manager = engine::world.FindFirst<DailyRewardManager>();
  return manager && manager->CanOpenPanel();
}

void DailyItemButton::Show(int index, const Drav::Reward& reward, State state, const std::string& status) {
  constexpr auto here = RewardVisualContext::Default;
  m_TextTitle->Show(fmt::format("{} {}", Translate("key_day"), index + 1));
  m_ImageIcon->Show(reward.GetIcon(here));
  m_ImageIcon->SetColor(reward.GetColorIcon(here).color);
  m_TextValue->Show(reward.IsNumericReward() ? engine::ui::Amount(reward.GetNumericValue()) : reward.GetTextName(here));
  m_TextStatus->Show(status);
  auto* button = Get<engine::ui::Button>();
  button->SetInteractable(state == State::Unlocked);
  button->SetSelected(state == State::Unlocked);
}

// ---- When ----

// From the last claim on, the next time that it is this hour in Moscow.
bool DailyRewardManager::CanClaimReward(int64_t currentTimestamp, int64_t lastClaimTimestamp, int updateHour) {
  if (lastClaimTimestamp == 0) return true;
  constexpr int64_t hour = 3600, day = 24 * hour;
  int64_t last = lastClaimTimestamp + MoscowHours * hour;
  int64_t reset = last - last % day + updateHour * hour;
  if (last >= reset) reset += day;
  return currentTimestamp + MoscowHours * hour >= reset;
}

void DailyRewardManager::HasAvailableReward() {
  CanClaim = CanClaimReward(ServerClock::Timestamp(), m_LastClaimedTimestamp, m_Data->UpdateHourByMSK);
  if (CanClaim && !std::exchange(m_IsRewardPending, true)) GameData::Current().SetBool("dr_reward_pending", true);
  if (m_Notification) m_Notification->SetActive(CanClaim);
}

void DailyRewardManager::Initialize() {
  auto* garage = EntryPoint::Get<UI::UiGarageController>();
  m_Panel = garage ? dynamic_cast<DailyRewardPanel*>(garage->PanelDailyReward.get()) : nullptr;
  if (!m_Panel) return engine::LogError("the garage has no panel for daily rewards");
  m_Notification = garage->PanelMain->DailyRewardNotification;
  auto& save = GameData::Current();
  m_LastClaimedTimestamp = save.GetLong("dr_claimed_t", 0);
  m_CurrentRewardIndex = save.GetInt("dr_current_i", 0);
  if (size_t(m_CurrentRewardIndex) >= m_Data->Rewards.size()) m_CurrentRewardIndex = 0;  // there were more once
  m_LastClaimedIndex = save.GetInt("dr_last_claimed_i", -1);
  m_IsRewardPending = save.GetBool("dr_reward_pending", false);
  m_OpenAndSkipPanel = save.GetBool("dr_open_and_skip_panel", false);
  HasAvailableReward();
  m_Panel->OnOpen.Add(this, &DailyRewardManager::OnOpenPanel);
  m_Panel->OnClose.Add(this, &DailyRewardManager::OnClosePanel);
  m_Panel->Items->OnPicked.Add(this, &DailyRewardManager::ItemClick);
  m_Panel->ButtonCollect->OnClick.Add(this, [this] {
    if (CanClaim)
      ItemClick(m_CurrentRewardIndex);
    else
      m_Panel->Close();
  });
}

bool DailyRewardManager::CanOpenPanel() const {
  const auto& counter = Session::Instance().PlayerCounter;
  bool hasPlayed = counter.GetLaunches(SceneMode::Multiplayer) > 0 || counter.GetLaunches(SceneMode::Single) >= 1;
  return hasPlayed && !m_OpenAndSkipPanel && !m_Panel->IsOpen() && CanClaim && m_IsRewardPending;
}

// ---- The panel ----

void DailyRewardManager::OnOpenPanel() {
  engine::CancelToken token = m_ProcessUpdateOnPanelCts.Restart(LifeToken());
  RebuildPanel();
  ProcessUpdateOnPanel(token).Detach();
}
void DailyRewardManager::OnClosePanel() {
  m_ProcessUpdateOnPanelCts.Cancel();
  if (CanClaim && !std::exchange(m_OpenAndSkipPanel, true))
    GameData::Current().SetBool("dr_open_and_skip_panel", true);  // it doesn't open by itself until that one is claimed
}

std::string DailyRewardManager::TimeLeft() const {
  int64_t left = Utility::GetTimeRemaining(ServerClock::Timestamp(), MoscowHours, m_Data->UpdateHourByMSK, 0);
  return engine::FormatText(Translate("key_come_back_for_rewards_in_{0}h_{1}m"), fmt::format("{:02}", left / 3600),
                            fmt::format("{:02}", left / 60 % 60));
}

void DailyRewardManager::RebuildPanel() {
  HasAvailableReward();
  m_Panel->TextDescription->Show(CanClaim ? Translate("key_you_can_collect_reward") : TimeLeft());
  m_Panel->ButtonCollect->SetTerm(CanClaim ? "key_collect" : "key_close");
  m_Panel->ButtonCollect->SetFace(CanClaim ? "main" : "other");
  m_Panel->Items->Fill<DailyItemButton>(int(m_Data->Rewards.size()), [this](DailyItemButton& item, int index) {
    using enum DailyItemButton::State;
    auto state = index < m_CurrentRewardIndex   ? Collected
                 : index > m_CurrentRewardIndex ? Locked
                 : CanClaim                     ? Unlocked
                                                : Next;
    constexpr const char* terms[] = {"key_collected", "key_collect", "key_soon", "key_soon"};
    std::string status = Translate(terms[size_t(state)]);
    if (state == Collected) status = "<icon=tick> " + status;
    if (state == Next)
      status = TimeFormatter::FormatTime(
          Utility::GetTimeRemaining(ServerClock::Timestamp(), MoscowHours, m_Data->UpdateHourByMSK, 0));
    item.Show(index, m_Data->Rewards[size_t(index)].Get(), state, status);
  });
}

engine::Task<void> DailyRewardManager::ProcessUpdateOnPanel(engine::CancelToken token) {
  for (;;) {
    co_await engine::Delay(0.5, engine::Clock::Real, token);
    bool before = CanClaim;
    HasAvailableReward();
    if (CanClaim != before)
      RebuildPanel();
    else if (!CanClaim)
      m_Panel->TextDescription->Show(TimeLeft());
  }
}

// ---- Claiming ----

void DailyRewardManager::ItemClick(int index) {
  if (!CanClaim || index != m_CurrentRewardIndex) return;
  Drav::Reward reward = m_Data->Rewards[size_t(index)].Get();
  StatwellSender::SendEventParams("login_reward", {{"Day", std::to_string(index + 1)}});
  CanClaim = m_IsRewardPending = m_OpenAndSkipPanel = false;
  m_LastClaimedTimestamp = ServerClock::Timestamp();
  m_LastClaimedIndex = m_CurrentRewardIndex++;
  if (size_t(m_CurrentRewardIndex) >= m_Data->Rewards.size()) {  // round again
    m_CurrentRewardIndex = 0;
    m_LastClaimedIndex = -1;
  }
  UniversalReward::ShowReward(reward);
  Save();
  RebuildPanel();
  GarageEvents::SendDailyRewardReceived();
}

void DailyRewardManager::Save() {
  auto& save = GameData::Current();
  save.SetLong("dr_claimed_t", m_LastClaimedTimestamp);
  save.SetInt("dr_current_i", m_CurrentRewardIndex);
  save.SetInt("dr_last_claimed_i", m_LastClaimedIndex);
  save.SetBool("dr_reward_pending", m_IsRewardPending);
  save.SetBool("dr_open_and_skip_panel", m_OpenAndSkipPanel);
  save.ForceSave();
}

}  // namespace Drav::Garage::DailyRewards
