#include "server/tournament/tournament_manager.h"

#include <algorithm>

#include "foundation/calendar_weeks.h"
#include "net/service/read_json.h"
#include "server/data/server_save_system.h"

namespace Network::Server::Clans::Tournaments {

using Drav::CalendarWeeks;
using Drav::Multiplayer::Common::NetworkLogger;
using Saves::ServerSaveSystem;

DESCRIBE(StateSnapshot) { FIELDS(EventId, EndAt, Entries); }

std::string StateSnapshot::ToDebugString() const {
  return fmt::format("EventId: {}\nEndTimestamp: {}\nEntries: {}", EventId, EndAt, Entries.size());
}

void SimpleRewardCalculator::Calculate(std::span<ServerClanEntry> entries) const {
  constexpr std::array places{ServerConst::RewardForFirstPlace, ServerConst::RewardForSecondPlace,
                              ServerConst::RewardForThirdPlace};
  for (size_t place = 0; place < entries.size(); ++place) {
    auto reward = place < places.size() && entries[place].Score > 0 ? places[place] : ServerConst::RewardForOtherPlaces;
    entries[place].SetReward(reward.type, reward.amount);
  }
}

// ---- The event of the week ----

engine::Task<void> TournamentManager::InitializeAsync() {
  m_KnowsClans = !ClanManager.Clans().empty();
  ClanManager.OnClansUpdate.Add(this, [this](const ClanMap&) { m_KnowsClans = true; });
  LoadSnapshot();
  InitializeEvent(0);
  Current = this;
  WatchLoop().Detach();
  return {};
}
TournamentManager::~TournamentManager() {
  if (Current == this) Current = nullptr;
  EndLife();
}

std::string TournamentManager::GetEventIdByWeekIndex(int week) {
  const auto& events = ServerConst::EVENTS_BY_WEEK_INDEX;
  if (week >= 1 && week <= int(events.size())) return events[size_t(week - 1)];
  NetworkLogger::LogError("[TournamentManager] GetEventIdByWeekIndex failed, week index: {} not found, fallback to {}",
                          week, Const::EVENT_ID_CLAN_EXP);
  return std::string(Const::EVENT_ID_CLAN_EXP);
}

void TournamentManager::InitializeEvent(int64_t notBefore) {
  std::string eventId = m_Snapshot.EventId;
  int64_t endAt = m_Snapshot.EndAt;
  if (!m_Snapshot.IsValid()) {
    auto day = engine::DateTime::FromUnix(std::max(UnixNow(), notBefore));
    eventId = GetEventIdByWeekIndex(CalendarWeeks::GetWeekOfYear(day));
    endAt = CalendarWeeks::GetMondayOfWeek(day).ToUnix() + 7 * 86400 - 1;  // also where a year touches 54 weeks
  }
  std::unique_ptr<BaseEvent> event = EventFactory::Create(eventId);
  if (!event) return NetworkLogger::LogError("[TournamentManager] InitializeEvent failed, event is null");
  m_CurrentEvent = std::move(event);
  m_CurrentEvent->Initialize(*this, endAt);
  m_CurrentEvent->StartEvent();
}

engine::Task<void> TournamentManager::WatchLoop() {
  for (;; co_await engine::Delay(ServerConst::EVENT_LOOP_DELAY, engine::Clock::Unscaled)) {
    if (!m_CurrentEvent || m_CurrentEvent->RemainingTime() >= 1) continue;
    if (!m_KnowsClans && !m_Snapshot.Entries.empty()) continue;  // there would be nobody to hand the trophies to
    m_CurrentEvent->EndEvent();
    AddEventInHistoryClans(*m_CurrentEvent);
    ClearSnapshot();
    InitializeEvent(m_CurrentEvent->EndAt() + 1);  // an event ends in the last second of its own week
  }
}

void TournamentManager::AddScore(const std::string& clanId, const std::string& eventId, int32_t score) {
  if (!m_CurrentEvent) return NetworkLogger::LogError("[TournamentManager AddScore] Event is null");
  if (eventId != m_CurrentEvent->UniqueEventId())
    return NetworkLogger::LogWarning("[TournamentManager AddScore] Event ID mismatch, expected: {}, received: {}",
                                     m_CurrentEvent->UniqueEventId(), eventId);
  m_CurrentEvent->AddScore(clanId, score);
}

std::optional<ClanEventData> TournamentManager::GetEventData() {
  return m_CurrentEvent ? m_CurrentEvent->GetEventData() : std::nullopt;
}

// ---- What stays ----

void TournamentManager::AddEventInHistoryClans(const BaseEvent& event) {
  const std::string key(Const::EVENT_CLAN_HISTORY_KEY);
  const int64_t now = UnixNow();
  for (const ServerClanEntry& entry : event.SortedEntries()) {
    if (entry.Score == 0) continue;
    // The chat server's list may not show yet what was written last.
    std::vector<ClanEventHistoryEntry>& history = m_WrittenHistories[entry.ClanId];
    auto listed = ClanManager.DataProvider->GetAsync<std::vector<ClanEventHistoryEntry>>(entry.ClanId, key);
    if (listed && listed->size() >= history.size()) history = std::move(*listed);
    history.push_back(
        {std::string(event.UniqueEventId()), now, entry.Score, entry.RewardValue, entry.TournamentRewardType});
    ClanManager.DataProvider->SetAsync(entry.ClanId, key, history).Detach();
  }
}

std::optional<int32_t> TournamentManager::TryGetScoreFromSnapshot(const std::string& clanId) const {
  auto found = m_Snapshot.Entries.find(clanId);
  return found == m_Snapshot.Entries.end() ? std::nullopt : std::optional(found->second);
}

void TournamentManager::TakeSnapshot(const BaseEvent& event) {
  if (!m_Snapshot.IsValid()) m_Snapshot = {std::string(event.UniqueEventId()), event.EndAt(), {}};
  if (m_Snapshot.EventId != event.UniqueEventId())
    return NetworkLogger::LogError(
        "[TournamentManager] TakeSnapshot failed, event id mismatch, expected: {}, actual: {}", m_Snapshot.EventId,
        event.UniqueEventId());
  for (const ServerClanEntry& entry : event.SortedEntries())
    if (entry.Score != 0) m_Snapshot.Entries[entry.ClanId] = entry.Score;
  ServerSaveSystem::Current->SetString(SAVE_KEY_SNAPSHOT_STATE, engine::Save(m_Snapshot, engine::PlainFormat));
}

void TournamentManager::LoadSnapshot() {
  std::string text = ServerSaveSystem::Current->GetString(SAVE_KEY_SNAPSHOT_STATE, "");
  if (text.empty()) return;
  if (std::string fault = Drav::ReadJson(m_Snapshot, text); !fault.empty())
    NetworkLogger::LogError("[TournamentManager] LoadSnapshot failed, Exception: {}", fault);
  if (!m_Snapshot.IsValid()) m_Snapshot = {};
}

void TournamentManager::ClearSnapshot() {
  m_Snapshot = {};
  ServerSaveSystem::Current->DeleteKey(SAVE_KEY_SNAPSHOT_STATE);
}

}  // namespace Network::Server::Clans::Tournaments
