/*
 * Shows the current tournament and its ranked clans while the panel is open. Open starts
 * SetupAsync, which waits for the manager, asks for fresh data if the last request is old enough,
 * waits for an event, and then fills the panel and starts the timer. From then on OnEventChanged
 * calls Setup again, which rebuilds the rows. Its waits and the timer carry the token of the
 * opening, and OnDisable drops the subscription.
 */
#include "social/clans/ui/tournament_panel.h"

#include "engine/text/localization.h"
#include "foundation/utility.h"
#include "social/clans/ui/clan_panel.h"

namespace Drav::Clans::UI {

DESCRIBE(TournamentClanEntry) {
  FIELDS(m_ImageRank, m_Rank, m_ClanName, m_Score, m_ButtonOpenClan, m_ColorDefault, m_ColorSeparateMine);
  METHOD(OnButtonShopClanClick);
}
DESCRIBE(TournametnClanPanel) {
  FIELDS(m_TextTitle, m_TextDescription, m_TextTimerTournamentEnd, m_LoadingPanel, m_TextEntryMeWithoutClan);
  FIELDS(m_ContentEntries, m_EntryMe);
}

// Also used for the player's own clan in its separate row, which gets its own colour and can't be
// pressed. An entry with a reward shows the trophy in place of the rank's number.
void TournamentClanEntry::Setup(int rank, const ClanEntry& entry, const ClanPtr& info, bool isSeparateMine) {
  m_CurrentInfo = info;
  m_ButtonOpenClan->SetInteractable(!isSeparateMine);
  Get<engine::ui::Plate>()->SetFill(isSeparateMine ? m_ColorSeparateMine : m_ColorDefault);
  std::string trophy = entry.RewardValue > 0 ? TournamentExtensions::GetIconAsync(entry.TournamentRewardType) : "";
  m_ImageRank->Object().SetActive(!trophy.empty());
  m_Rank->Object().SetActive(trophy.empty());
  if (!trophy.empty()) m_ImageRank->Show(trophy);
  m_Rank->Show(std::to_string(rank));
  m_ClanName->ShowPlain(info->NameWithTagInBrackets());
  m_Score->Show(IntExtensions::ToNumberString(entry.Score));
}
void TournamentClanEntry::SetupEmpty() {
  // Without a clan a press on this row does nothing, because the button's handler returns on an
  // empty pointer.
  m_CurrentInfo.reset();
  m_ImageRank->Object().SetActive(false);
  m_Rank->Object().SetActive(true);
  m_Rank->Show("-");
  m_ClanName->Show("");
  m_Score->Show("");
}
void TournamentClanEntry::OnButtonShopClanClick() {
  auto* window = engine::world.FindFirst<ClanPanel>();
  if (!window || !m_CurrentInfo) return;
  window->Open();
  window->UnselectCategory();
  window->GetClanViewPanel(*m_CurrentInfo, true, true);
}

// Null until the manager exists and is initialized, so it serves both as the getter and as the
// condition to wait for.
static ClanManager::Tournaments* ReadyTournaments() {
  return ClanManager::Instance() && Manager().IsInitialized ? Manager().TournamentManager() : nullptr;
}
bool TournametnClanPanel::IsLoadingTournament() { return !ReadyTournaments() || !ReadyTournaments()->CurrentEvent(); }

BasePanel& TournametnClanPanel::Open() {
  // A second call while the panel is open must not start another SetupAsync, which would add a
  // second subscription and a second timer.
  if (IsOpen()) return *this;
  BasePanel::Open();
  SetupAsync(closeCancellationToken()).Detach();
  return *this;
}
void TournametnClanPanel::OnDisable() {
  BasePanel::OnDisable();
  // SetupAsync subscribes anew at each opening. Without this, old subscriptions would pile up and
  // rebuild the list several times per change.
  m_WhileOpen.Clear();
}

engine::Task<void> TournametnClanPanel::SetupAsync(engine::CancelToken open) {
  m_TextTimerTournamentEnd->Show("");
  m_TextEntryMeWithoutClan->SetActive(false);
  m_EntryMe->SetupEmpty();
  m_LoadingPanel->SetActive(true);
  co_await engine::Until(ReadyTournaments, open);
  engine::Task<void> refreshing = RefreshIfNeed();
  co_await refreshing.With(open);
  // The refresh may have been skipped or may have run out of time, so the event itself is what
  // counts here.
  co_await engine::Until([] { return !IsLoadingTournament(); }, open);
  m_LoadingPanel->SetActive(false);
  m_WhileOpen += ReadyTournaments()->OnEventChanged.Add(this, &TournametnClanPanel::Setup);
  Setup(*ReadyTournaments()->CurrentEvent());
  ShowTimer(open).Detach();
}

engine::Task<void> TournametnClanPanel::RefreshIfNeed() {
  if (engine::loop.Time.Real - m_LastOpenedTime < REFRESH_RATE) co_return;
  // Noted before the request is made, so reopening during a slow request doesn't send another.
  // After an opening at 100 s, one at 103 s skips the refresh and one at 105 s makes it.
  m_LastOpenedTime = engine::loop.Time.Real;
  co_await engine::FinishedWithin(ReadyTournaments()->RefreshEvent(), REFRESH_TIMEOUT, engine::Clock::Real);
}

void TournametnClanPanel::Setup(const BaseEvent& currentEvent) {
  m_TextTitle->Show(currentEvent.EventName());
  m_TextDescription->Show(currentEvent.EventDescription());
  RebuildList(currentEvent);
}

void TournametnClanPanel::RebuildList(const BaseEvent& currentEvent) {
  m_Entries.clear();
  m_EntryMe->SetupEmpty();
  bool isListed = false;
  int place = 0;
  for (const auto& entry : currentEvent.Entries()) {
    // Counted before a clan can be skipped, so the others keep their true places: if the second of
    // three is unknown, the rows show 1 and 3.
    ++place;
    ClanPtr clan = Manager().TryGetClanById(entry.ClanId);
    if (!clan) continue;  // the chat leaves some clans out if there are very many
    m_Entries.emplace_back(place, entry, clan);
    // The exchange lets just the first entry of the player's clan fill the separate row, and it
    // also records that the clan is listed.
    if (clan->IsMember && !std::exchange(isListed, true)) m_EntryMe->Setup(place, entry, clan, true);
  }
  m_TextEntryMeWithoutClan->SetActive(!isListed);
  m_ContentEntries->Fill<TournamentClanEntry>(int(m_Entries.size()), [this](TournamentClanEntry& row, int index) {
    auto& [place, entry, clan] = m_Entries[size_t(index)];
    row.Setup(place, entry, clan, false);
  });
}

engine::Task<void> TournametnClanPanel::ShowTimer(engine::CancelToken open) {
  // The first pass runs at once. The delay stands in the loop's step, so continue waits a second
  // too and doesn't spin.
  for (;; co_await engine::Delay(1, engine::Clock::Real, open)) {
    if (IsLoadingTournament()) continue;
    int64_t seconds = std::max<int64_t>(ReadyTournaments()->CurrentEvent()->RemainingTime(), 0);
    m_TextTimerTournamentEnd->ShowTerm("key_rating_update_{0}", Utility::FormatTimeCompact(seconds));
  }
}

}  // namespace Drav::Clans::UI
