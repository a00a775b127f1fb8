#include "level/events/event_panels.h"

#include "engine/text/localization.h"
#include "foundation/utility.h"
#include "level/events/event_manager.h"
#include "level/interaction.h"
#include "level/ui/gameplay_ui_events.h"
#include "level/ui/ui_manager.h"
#include "platform/ads_manager.h"
#include "quests/map/quest_hud.h"

namespace Drav::Multiplayer::Client::GameEvents {

using Drav::Gameplay::UI::GameplayUiEvents;
using engine::Translate;
using Kelto::InteractionSystem::InteractionController;

DESCRIBE(EndedPanelEntryItem) { FIELDS(m_TextRank, m_TextName, m_TextReward); }
DESCRIBE(GameEventsPanels) {
  FIELDS(m_StartPanel, m_GameplayPanel, m_StartedInfoPanel, m_EndedInfoPanel, m_StatusPanel);
  FIELDS(m_StartTitle, m_StartDesc, m_StartTime, m_Title, m_Time, m_Rank, m_Result, m_BestPlayerResult, m_Reward);
  FIELDS(m_RewardContent, m_TextStatus, m_StartedCharacter, m_StartedTitle, m_StartedDesc, m_StartedPortrait);
  FIELDS(m_EndedPortrait, m_EndedDesc, m_InfoButton, m_StartedButton, m_EndedButton, m_ContentForEntries,
         m_EntryTemplate);
}

void EndedPanelEntryItem::SetInfo(const EndedEntryData& data) {
  m_TextRank->Show(data.Rank);
  m_TextName->ShowPlain(data.Name);
  m_TextReward->Show(data.Value);
  for (auto* text : {m_TextRank.get(), m_TextName.get(), m_TextReward.get()})
    text->SetStyle(data.IsLocalUser ? "label" : "note");
}

void GameEventsPanels::Initialize(EventManager& manager) {
  m_Context = &manager;
  m_UiManager = EntryPoint::Get<Drav::Gameplay::UI::UiManager>();
  m_Entries.Setup(*m_EntryTemplate, *m_ContentForEntries);
  GameplayUiEvents::OnMainPanelOpen.Add(this, &GameEventsPanels::UpdateVisble);
  GameplayUiEvents::OnMainPanelClose.Add(this, &GameEventsPanels::UpdateVisble);
  if (auto* prompt = EntryPoint::Get<InteractionController>())
    prompt->OnInteractionActiveEmpty.Add(this, &GameEventsPanels::UpdateVisble);
  EventsSyncHandler& sync = manager.Sync();
  sync.OnRemainingTimeChanged.Add(this, [this](int) { ShowTime(); });
  for (auto* changed : {&sync.OnMembersChanged, &sync.OnRankChanged, &sync.OnScoreChanged, &sync.OnRewardChanged})
    changed->Add(this, &GameEventsPanels::ShowResult);
  m_InfoButton->OnClick.Add(this, &GameEventsPanels::OpenStartedInfo);
  m_StartedButton->OnClick.Add(
      this, [this] { CloseAfterAd("event_start_info_panel", &GameEventsPanels::m_StartedInfoUsed); });
  m_EndedButton->OnClick.Add(this,
                             [this] { CloseAfterAd("event_ended_info_panel", &GameEventsPanels::m_EndedInfoUsed); });
  UpdateVisble();
}

void GameEventsPanels::UpdateVisble() {
  bool driving = m_UiManager && m_UiManager->MainPanel && m_UiManager->MainPanel->IsOpen();
  m_StartPanel->SetActive(driving && m_StartUsed && !m_GameplayUsed);
  m_GameplayPanel->SetActive(driving && m_GameplayUsed);
  m_StartedInfoPanel->SetActive(driving && m_StartedInfoUsed);
  m_EndedInfoPanel->SetActive(driving && m_EndedInfoUsed);
  auto* prompt = EntryPoint::Get<InteractionController>();  // which stands in the same place
  m_StatusPanel->SetActive(driving && !m_Status.empty() && !(prompt && prompt->IsInteractionActive()));
}

void GameEventsPanels::OnUpdate() {
  double now = engine::loop.Time.Real;
  if (m_StatusUntil > 0 && now > m_StatusUntil) SetStatus("", 0);
  if (m_GameplayUntil == 0 || now < m_GameplayUntil) return;
  m_GameplayUntil = 0;
  m_GameplayUsed = false;
  UpdateVisble();
}

void GameEventsPanels::ShowState(State state) {
  const EventsSyncHandler& sync = m_Context->Sync();
  const std::string& id = state == State::waiting ? sync.NextUniqueEventId : sync.UniqueEventId;
  const EventKind* kind = state == State::none ? nullptr : EventKind::Provide(id);
  m_StartUsed = kind && (state == State::waiting || state == State::Start);
  if (m_StartUsed) {
    m_StartTitle->ShowPlain(kind->EventName());
    m_StartDesc->ShowPlain(kind->EventDescription());
  }
  if (state == State::Gameplay || state == State::Start || state == State::none) {
    m_GameplayUsed = kind && state == State::Gameplay;
    m_GameplayUntil = 0;
  } else if (m_GameplayUsed && m_GameplayUntil == 0) {  // how it ended stays for a while
    m_GameplayUntil = engine::loop.Time.Real + Const::DURATION_SHOW_UI_END_PANEL;
  }
  m_RewardContent->SetActive(state == State::Gameplay);
  m_StartedInfoUsed = false;
  if (state == State::Gameplay && kind) {
    m_EndedInfoUsed = false;
    m_Title->ShowPlain(kind->EventName());
    ShowResult();
    OpenStartedInfo();
  }
  if (state == State::End && kind) OpenEndedInfo();
  ShowTime();
  UpdateVisble();
}

void GameEventsPanels::ShowTime() {
  const EventsSyncHandler& sync = m_Context->Sync();
  m_StartTime->Show(Utility::ConvertSecondsToMiutesFormat(std::max(0, sync.RemainingTime())));
  m_Time->Show(Utility::ConvertSecondsToMiutesFormat(std::max(0, sync.EndRemainingTime)));
}
void GameEventsPanels::ShowResult() {
  const EventsSyncHandler& sync = m_Context->Sync();
  if (sync.CurrentState != State::Gameplay) return;  // afterwards the last result stays
  m_Rank->Show(EventManager::GetDescRank(sync.Rank));
  m_Result->Show(m_Context->GetDescScore(sync.Score));
  m_BestPlayerResult->Show(m_Context->GetDescScore(sync.BestScore()));
  m_Reward->Show(m_Context->GetDescReward(sync.RewardType, sync.RewardValue));
}

void GameEventsPanels::SetStatus(const std::string& text, float seconds) {
  m_StatusUntil = seconds > 0 ? engine::loop.Time.Real + seconds : 0;
  if (m_Status == text) return;
  m_Status = text;
  m_TextStatus->ShowPlain(text);
  UpdateVisble();
  Kelto::QuestSystem::QuestHUDInfo::OnStatusPanelStateChanged();
}

// ---- Who announces an event, and its results ----

void GameEventsPanels::ShowAnnouncer(const EventKind& kind, engine::ui::Image& portrait) const {
  auto show = [](Characters::ChVariant who, engine::Ref<engine::ui::Image> image) -> engine::Task<void> {
    engine::ui::Picture picture = co_await Characters::ChVariantExtension::GetIconAsync(who);
    if (image) image->Show(picture);
  };
  show(kind.Publisher, portrait).Detach();
}

void GameEventsPanels::OpenStartedInfo() {
  const EventKind* kind = EventKind::Provide(m_Context->Sync().UniqueEventId);
  if (!kind) return;
  ShowAnnouncer(*kind, *m_StartedPortrait);
  m_StartedCharacter->ShowTerm("key_event_from_{0}", Characters::ChVariantExtension::GetLocalizedName(kind->Publisher));
  m_StartedTitle->ShowPlain(kind->EventName());
  m_StartedDesc->ShowPlain(kind->EventDescription());
  m_StartedInfoUsed = true;
  UpdateVisble();
}

void GameEventsPanels::OpenEndedInfo() {
  const EventsSyncHandler& sync = m_Context->Sync();
  const EventKind* kind = EventKind::Provide(sync.UniqueEventId);
  if (!kind || m_EndedInfoUsed) return;
  ShowAnnouncer(*kind, *m_EndedPortrait);
  m_EndedDesc->ShowTerm("key_event_{0}_finished", kind->EventName());
  m_EndedButton->SetText(Translate("key_collect") + " " + m_Context->GetDescReward(sync.RewardType, sync.RewardValue));
  m_Entries.Rebuild(sync.Members, [&](EndedPanelEntryItem& row, const auto& member, int index) {
    row.SetInfo({EventManager::GetDescRank(index + 1), member.UserName, m_Context->GetDescScore(member.ScoreValue),
                 member.EqualsByUserId(m_Context->UserId())});
  });
  m_EndedInfoUsed = true;
}

void GameEventsPanels::CloseAfterAd(const char* placement, bool GameEventsPanels::* used) {
  auto close = [self = engine::Ref(this), used] {
    if (!self) return;
    (*self).*used = false;
    self->UpdateVisble();
  };
  if (auto* ads = AdsManager::Instance())
    ads->Interstitial.Show(placement, close, close);
  else
    close();
}

}  // namespace Drav::Multiplayer::Client::GameEvents
