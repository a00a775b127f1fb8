/*
 * Runs one event after another and carries each clan's result to its stored history. WatchLoop
 * saves the snapshot each second, corrects the event's end if the clock has misled it, and at the
 * end turns the final entries into owed results before it starts the next event. HandOutLoop works
 * through those results on its own and drops one only when the provider shows it in the clan's
 * history. The snapshot and the owed results both go through ServerSaveSystem, so a restart picks
 * up the running event as well as unpaid trophies.
 */
#include "server/tournament/tournament_manager.h"

#include <algorithm>

#include "foundation/calendar_weeks.h"
#include "foundation/clock.h"
#include "net/service/read_json.h"
#include "server/data/server_save_system.h"

namespace Network::Server::Clans::Tournaments {

using Drav::CalendarWeeks;
using Drav::Multiplayer::Common::NetworkLogger;
using Saves::ServerSaveSystem;

DESCRIBE(StateSnapshot) { FIELDS(EventId, EndAt, Entries, LastScores, SavedAt); }

std::string StateSnapshot::ToDebugString() const {
  return fmt::format("EventId: {}\nEndTimestamp: {}\nEntries: {}", EventId, EndAt, Entries.size());
}

void SimpleRewardCalculator::Calculate(std::span<ServerClanEntry> entries) const {
  constexpr std::array places{ServerConst::RewardForFirstPlace, ServerConst::RewardForSecondPlace,
                              ServerConst::RewardForThirdPlace};
  for (size_t place = 0; place < entries.size(); ++place) {
    // A place without points earns nothing: scores of 50, 30 and 0 give gold, silver and no
    // trophy. Every entry is set anew, so a clan that has dropped to fourth loses its old trophy.
    auto reward = place < places.size() && entries[place].Score > 0 ? places[place] : ServerConst::RewardForOtherPlaces;
    entries[place].SetReward(reward.type, reward.amount);
  }
}

engine::Task<void> TournamentManager::InitializeAsync() {
  m_KnowsClans = !ClanManager.Clans().empty();
  ClanManager.OnClansUpdate.Add(this, [this](const ClanMap&) { m_KnowsClans = true; });
  LoadSnapshot();
  // The date needs SavedAt from the loaded snapshot, and InitializeEvent needs the date, so these
  // steps can't change places.
  m_Date.Resume(m_Snapshot.SavedAt);
  const std::string owed = ServerSaveSystem::Current->GetString(SAVE_KEY_OWED_RESULTS, "{}");
  engine::Load(m_OwedResults, owed, engine::PlainFormat, SAVE_KEY_OWED_RESULTS);
  InitializeEvent(0);
  Current = this;
  WatchLoop().Detach();
  HandOutLoop().Detach();
  return {};
}
TournamentManager::~TournamentManager() {
  if (Current == this) Current = nullptr;
  // Without a valid snapshot the flag stays true and nothing is written, so a deleted key isn't
  // brought back. The present date matters because EndOfEvent may rely on SavedAt at the next
  // start.
  m_SnapshotIsSaved = !m_Snapshot.IsValid();  // so that it is stored once more, with the present date
  SaveSnapshot();
  EndLife();
}

std::string TournamentManager::GetEventIdByWeekIndex(int week) {
  const auto& events = ServerConst::EVENTS_BY_WEEK_INDEX;
  // Weeks count from 1, so week 29 reads element 28, "clow". A 54th week has no element and takes
  // the fallback.
  if (week >= 1 && week <= int(events.size())) return events[size_t(week - 1)];
  NetworkLogger::LogError("[TournamentManager] GetEventIdByWeekIndex failed, week index: {} not found, fallback to {}",
                          week, Const::EVENT_ID_CLAN_EXP);
  return std::string(Const::EVENT_ID_CLAN_EXP);
}

// The last second of its week, also where a year touches 54 weeks.
static int64_t EndOfWeek(const engine::DateTime& day) {
  // For Wednesday, 15 July 2026 this is Monday the 13th at 0:00 plus 604799 seconds: Sunday the
  // 19th, 23:59:59.
  return CalendarWeeks::GetMondayOfWeek(day).ToUnix() + 7 * 86400 - 1;
}

bool TournamentManager::IsTooFar(int64_t endAt) { return endAt > UnixNow() + 7 * 86400 + Drav::ServerClock::Tolerance; }

// An event that began while the clock was ahead would last for weeks, so it ends with the present week. The snapshot
// keeps the first end, in case it is now that the clock is wrong. After a restart the event ends with the week in which
// the server last ran, or each start would move the end on.
int64_t TournamentManager::EndOfEvent() {
  if (!IsTooFar(m_Snapshot.EndAt)) return m_Snapshot.EndAt;
  // Keeps an end that was already shortened. WatchLoop compares against this result each second,
  // and a changing value would restart the event again and again.
  if (m_CurrentEvent && !IsTooFar(m_CurrentEvent->EndAt())) return m_CurrentEvent->EndAt();
  const int64_t now = UnixNow();
  const int64_t lastKnown = m_Snapshot.SavedAt > 0 ? std::min(m_Snapshot.SavedAt, now) : now;
  return EndOfWeek(engine::DateTime::FromUnix(lastKnown));
}

void TournamentManager::InitializeEvent(int64_t notBefore) {
  std::string eventId = m_Snapshot.EventId;
  int64_t endAt = EndOfEvent();
  if (!m_Snapshot.IsValid()) {
    // When an event ends at 23:59:59 the clock still shows the old week. With notBefore one second
    // later, the Monday decides, and the same event isn't chosen twice.
    auto day = engine::DateTime::FromUnix(std::max(UnixNow(), notBefore));
    eventId = GetEventIdByWeekIndex(CalendarWeeks::GetWeekOfYear(day));
    endAt = EndOfWeek(day);
  }
  std::unique_ptr<BaseEvent> event = EventFactory::Create(eventId);
  if (!event) return NetworkLogger::LogError("[TournamentManager] InitializeEvent failed, event is null");
  m_CurrentEvent = std::move(event);
  m_CurrentEvent->Initialize(*this, endAt);
  m_CurrentEvent->StartEvent();
}

engine::Task<void> TournamentManager::WatchLoop() {
  for (;; co_await engine::Delay(ServerConst::EVENT_LOOP_DELAY, engine::Clock::Unscaled)) {
    SaveSnapshot();
    // This comes before the test for the end. If the clock was behind and is put right, the first
    // end from the snapshot applies again; otherwise the shortened event would look finished and
    // be paid out too early.
    if (m_CurrentEvent && m_CurrentEvent->EndAt() != EndOfEvent()) {
      m_CurrentEvent->EndEvent();
      InitializeEvent(0);  // the same one, with its points
    }
    if (!m_CurrentEvent || m_CurrentEvent->RemainingTime() >= 1) continue;
    if (!m_KnowsClans && !m_Snapshot.Entries.empty()) continue;  // there would be nobody to hand the trophies to
    // The order matters: EndEvent still reads the points from the snapshot, the results are stored
    // as owed before the snapshot goes, and InitializeEvent would continue the old event if the
    // snapshot were still there.
    m_CurrentEvent->EndEvent();
    AddEventInHistoryClans(*m_CurrentEvent);
    ClearSnapshot();
    InitializeEvent(m_CurrentEvent->EndAt() + 1);  // an event ends in the last second of its own week
  }
}

bool TournamentManager::AddScore(const std::string& clanId, const std::string& eventId, int32_t score) {
  if (!m_CurrentEvent) {
    NetworkLogger::LogError("[TournamentManager AddScore] Event is null");
    return false;
  }
  if (eventId == m_CurrentEvent->UniqueEventId()) return m_CurrentEvent->AddScore(clanId, score);
  NetworkLogger::LogWarning("[TournamentManager AddScore] Event ID mismatch, expected: {}, received: {}",
                            m_CurrentEvent->UniqueEventId(), eventId);
  return false;
}

bool TournamentManager::AddScoreOnce(const std::string& playerId, const std::string& scoreId, const std::string& clanId,
                                     const std::string& eventId, int32_t score) {
  auto last = m_Snapshot.LastScores.find(playerId);
  // A repeated id was counted before, so the sender hears success without new points. Only the
  // last id of each player is kept, and a refused score isn't noted, so it can be sent again.
  if (last != m_Snapshot.LastScores.end() && last->second == scoreId) return true;
  if (!AddScore(clanId, eventId, score)) return false;
  constexpr size_t mostPlayers = 2000;  // anybody may come under ever new names
  if (m_Snapshot.LastScores.size() >= mostPlayers) m_Snapshot.LastScores.clear();
  if (!scoreId.empty()) m_Snapshot.LastScores[playerId] = scoreId;
  return true;
}

std::optional<ClanEventData> TournamentManager::GetEventData() {
  return m_CurrentEvent ? m_CurrentEvent->GetEventData() : std::nullopt;
}

void TournamentManager::AddEventInHistoryClans(const BaseEvent& event) {
  const int64_t now = UnixNow();
  // Clans without points get no result. Those with points but below third place do get one, with
  // no trophy.
  for (const ServerClanEntry& entry : event.SortedEntries())
    if (entry.Score != 0)
      m_OwedResults[entry.ClanId].push_back(
          {std::string(event.UniqueEventId()), now, entry.Score, entry.RewardValue, entry.TournamentRewardType});
  SaveOwedResults();
}

void TournamentManager::SaveOwedResults() const {
  ServerSaveSystem::Current->SetString(SAVE_KEY_OWED_RESULTS, engine::Save(m_OwedResults, engine::PlainFormat));
}

// Every player is sent the history of every clan, so the oldest weeks are removed, and weeks without a trophy sooner.
static void Shorten(std::vector<ClanEventHistoryEntry>& history) {
  constexpr ptrdiff_t mostWeeks = 100, mostWithoutTrophy = 8;
  constexpr auto type = &ClanEventHistoryEntry::TournamentRewardType;
  // The first match is the oldest. With ten weeks without a trophy and three with one, the two
  // oldest without go and eleven remain.
  while (std::ranges::count(history, TournamentRewardType::None, type) > mostWithoutTrophy)
    history.erase(std::ranges::find(history, TournamentRewardType::None, type));
  if (std::ssize(history) > mostWeeks) history.erase(history.begin(), history.end() - mostWeeks);
}

engine::Task<void> TournamentManager::HandOutLoop() {
  constexpr int mostFailures = 3;
  constexpr double pauseAfterFailure = 10;
  for (;;) {
    int failures = 0;
    const size_t owedClans = m_OwedResults.size();
    // The iterator lives across co_await. That holds because insertions leave std::map iterators
    // valid and entries are erased only here.
    for (auto owed = m_OwedResults.begin(); owed != m_OwedResults.end() && failures < mostFailures;) {
      const bool isTaken = co_await HandOut(owed->first);
      if (!isTaken) ++failures;
      owed = owed->second.empty() ? m_OwedResults.erase(owed) : std::next(owed);
    }
    if (m_OwedResults.size() != owedClans) SaveOwedResults();
    co_await engine::Delay(failures ? pauseAfterFailure : ServerConst::EVENT_LOOP_DELAY, engine::Clock::Unscaled);
  }
}

// The whole history is written, so writing it twice adds nothing.
engine::Task<bool> TournamentManager::HandOut(std::string clanId) {
  std::vector<ClanEventHistoryEntry>& owed = m_OwedResults[clanId];
  if (!ClanManager.TryGetClanById(clanId)) {
    constexpr int64_t disbandedAfter = 30 * 86400;
    // An unlisted clan may come back, so its results wait for 30 days. Before the first clan list
    // nothing is dropped, as every clan would seem to be gone.
    if (m_KnowsClans) std::erase_if(owed, [&](auto& result) { return result.ReceivedAt < UnixNow() - disbandedAfter; });
    co_return true;
  }
  const std::string key(Const::EVENT_CLAN_HISTORY_KEY);
  auto history = ClanManager.DataProvider->GetAsync<std::vector<ClanEventHistoryEntry>>(clanId, key)
                     .value_or(std::vector<ClanEventHistoryEntry>());
  // This is where a result counts as delivered: a successful SetAsync alone doesn't remove it,
  // only its appearance in the history that is read back.
  std::erase_if(owed, [&](auto& result) { return std::ranges::count(history, result) > 0; });
  Shorten(owed);
  history.insert(history.end(), owed.begin(), owed.end());
  Shorten(history);
  if (owed.empty()) m_WrittenHistories.erase(clanId);
  // While the provider still shows the old history, the same text isn't sent each second. A
  // further result makes the history differ, and then all of it is written again.
  if (owed.empty() || m_WrittenHistories[clanId] == history) co_return true;  // the list may not show it yet
  const bool isStored = co_await ClanManager.DataProvider->SetAsync(clanId, key, history);
  if (isStored) m_WrittenHistories[clanId] = std::move(history);
  co_return isStored;
}

std::optional<int32_t> TournamentManager::TryGetScoreFromSnapshot(const std::string& clanId) const {
  auto found = m_Snapshot.Entries.find(clanId);
  return found == m_Snapshot.Entries.end() ? std::nullopt : std::optional(found->second);
}

void TournamentManager::TakeSnapshot(const BaseEvent& event) {
  // A valid snapshot keeps its own EndAt, even if the event now runs with a shortened end.
  if (!m_Snapshot.IsValid()) m_Snapshot = {std::string(event.UniqueEventId()), event.EndAt(), {}};
  if (m_Snapshot.EventId != event.UniqueEventId())
    return NetworkLogger::LogError(
        "[TournamentManager] TakeSnapshot failed, event id mismatch, expected: {}, actual: {}", m_Snapshot.EventId,
        event.UniqueEventId());
  for (const ServerClanEntry& entry : event.SortedEntries())
    if (entry.Score != 0) m_Snapshot.Entries[entry.ClanId] = entry.Score;
  m_SnapshotIsSaved = false;
  SaveSnapshot();
}

void TournamentManager::NoteScore(const ClanEntry& entry) {
  m_Snapshot.Entries[entry.ClanId] = entry.Score;
  m_SnapshotIsSaved = false;
  ++Counted;
}

void TournamentManager::SaveSnapshot() {
  // Stored has to take the earlier count before a new one is handed over. If 4 scores were saved
  // and 5 are counted, Stored becomes 4 now, and 5 only once the next text is written too.
  if (ServerSaveSystem::Current->IsWritten()) Stored = m_SavedScores;
  if (std::exchange(m_SnapshotIsSaved, true)) return;
  m_SavedScores = Counted;
  m_Snapshot.SavedAt = UnixNow();
  ServerSaveSystem::Current->SetString(SAVE_KEY_SNAPSHOT_STATE, engine::Save(m_Snapshot, engine::PlainFormat));
}

void TournamentManager::LoadSnapshot() {
  std::string text = ServerSaveSystem::Current->GetString(SAVE_KEY_SNAPSHOT_STATE, "");
  if (text.empty()) return;
  if (std::string fault = Drav::ReadJson(m_Snapshot, text); !fault.empty())
    NetworkLogger::LogError("[TournamentManager] LoadSnapshot failed, Exception: {}", fault);
  // Text that is broken or lacks an id or end is dropped whole, so InitializeEvent picks the event
  // by the calendar week.
  if (!m_Snapshot.IsValid()) m_Snapshot = {};
}

void TournamentManager::ClearSnapshot() {
  m_Snapshot = {};
  ServerSaveSystem::Current->DeleteKey(SAVE_KEY_SNAPSHOT_STATE);
}

}  // namespace Network::Server::Clans::Tournaments
