#include "clans/ui/tournament_panel.h"

#include "clans/ui/clan_panels.h"
#include "engine/text/localization.h"
#include "foundation/extensions.h"
#include "foundation/utility.h"

namespace Drav::Clans::UI {

DESCRIBE(TournamentClanEntry) {
  FIELDS(m_ImageRank, m_Rank, m_ClanName, m_Score);
  METHOD(OpenClan);
}
DESCRIBE(TournametnClanPanel) {
  FIELDS(m_TextTitle, m_TextDescription, m_TextTimerTournamentEnd, m_LoadingPanel, m_TextEntryMeWithoutClan);
  FIELDS(m_ContentEntries, m_EntryMe);
}

void TournamentClanEntry::Setup(int rank, const ClanEntry& entry, const ClanPtr& info) {
  m_CurrentInfo = info;
  std::string trophy = entry.RewardValue > 0 ? TournamentExtensions::GetIcon(entry.TournamentRewardType) : "";
  m_ImageRank->Object().SetActive(!trophy.empty());
  m_Rank->Object().SetActive(trophy.empty());
  if (!trophy.empty()) m_ImageRank->Show(trophy);
  m_Rank->Show(std::to_string(rank));
  m_ClanName->ShowPlain(info->NameWithTagInBrackets());
  m_Score->Show(IntExtensions::ToNumberString(entry.Score));
}
void TournamentClanEntry::SetupEmpty() {
  m_CurrentInfo.reset();
  m_ImageRank->Object().SetActive(false);
  m_Rank->Object().SetActive(true);
  m_Rank->Show("-");
  m_ClanName->Show("");
  m_Score->Show("");
}
void TournamentClanEntry::OpenClan() {
  auto* panel = engine::world.FindFirst<ClanPanel>();
  if (panel && m_CurrentInfo) panel->ShowClan(m_CurrentInfo);
}

Drav::UI::BasePanel& TournametnClanPanel::Open() {
  BasePanel::Open();
  m_TextTimerTournamentEnd->Show("");
  m_LoadingPanel->SetActive(true);
  m_EntryMe->SetupEmpty();
  SetupAsync(closeCancellationToken()).Detach();
  return *this;
}
void TournametnClanPanel::OnDisable() {
  BasePanel::OnDisable();
  m_WhileOpen.Clear();
}

engine::Task<void> TournametnClanPanel::SetupAsync(engine::CancelToken open) {
  auto tournaments = [] {
    ClanManager* clans = ClanManager::Instance();
    return clans && clans->IsInitialized ? clans->Tournaments() : nullptr;
  };
  co_await engine::Until([&] { return tournaments() != nullptr; }, open);
  if (engine::loop.Time.Real - m_LastOpenedTime >= REFRESH_RATE) {
    m_LastOpenedTime = engine::loop.Time.Real;
    co_await engine::FinishedWithin(tournaments()->RefreshEvent(), REFRESH_TIMEOUT, engine::Clock::Real);
  }
  co_await engine::Until([&] { return tournaments() && tournaments()->CurrentEvent(); }, open);
  m_LoadingPanel->SetActive(false);
  m_WhileOpen += tournaments()->OnEventChanged.Add(this, [this](BaseEvent& event) { Setup(event); });
  Setup(*tournaments()->CurrentEvent());
  ShowTimer(open).Detach();
}

void TournametnClanPanel::Setup(const BaseEvent& currentEvent) {
  m_TextTitle->Show(currentEvent.EventName());
  m_TextDescription->Show(currentEvent.EventDescription());
  m_Entries.clear();
  m_EntryMe->SetupEmpty();
  bool isListed = false;
  for (const auto& entry : currentEvent.Entries()) {
    ClanPtr clan = ClanManager::Instance()->GetClanById(entry.ClanId);
    if (!clan) continue;  // founded or gone just now
    m_Entries.emplace_back(entry, clan);
    if (clan->IsMember && !std::exchange(isListed, true)) m_EntryMe->Setup(int(m_Entries.size()), entry, clan);
  }
  m_EntryMe->Object().SetActive(isListed);
  m_TextEntryMeWithoutClan->SetActive(!isListed);
  m_ContentEntries->Fill<TournamentClanEntry>(int(m_Entries.size()), [this](TournamentClanEntry& row, int index) {
    auto& [entry, clan] = m_Entries[size_t(index)];
    row.Setup(index + 1, entry, clan);
  });
}

engine::Task<void> TournametnClanPanel::ShowTimer(engine::CancelToken open) {
  for (;;) {
    if (BaseEvent* event = ClanManager::Instance()->Tournaments()->CurrentEvent()) {
      std::string time = Utility::FormatTimeCompact(std::max<int64_t>(event->RemainingTime(), 0));
      m_TextTimerTournamentEnd->Show(engine::FormatText(engine::Translate("key_rating_update_{0}"), time));
    }
    co_await engine::Delay(1, engine::Clock::Real, open);
  }
}

}  // namespace Drav::Clans::UI
