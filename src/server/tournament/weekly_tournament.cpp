#include "server/tournament/weekly_tournament.h"

#include <algorithm>

#include "engine/core/random.h"
#include "foundation/calendar_weeks.h"
#include "net/wire/network_logger.h"
#include "server/data/server_save_system.h"

namespace Network::Server::Clans::Tournaments {

using Common::Clans::Tournaments::ClanEntry;
using Common::Clans::Tournaments::ClanEventHistoryEntry;
using Common::Clans::Tournaments::Const;
using Common::Clans::Tournaments::TournamentRewardType;
using Drav::CalendarWeeks;
using Drav::Multiplayer::Common::NetworkLogger;
using Saves::ServerSaveSystem;

DESCRIBE(StateSnapshot) { FIELDS(EventId, EndAt, Entries); }

static constexpr const char* s_EventsByWeek[] = {  // week 1 comes first
    "cexp", "cdrv", "cdrft", "cexp",  "crel", "cadv", "cexp",  "cdrv",  "clow", "cexp", "cdrft",
    "crel", "cexp", "clow",  "cadv",  "cexp", "cdrv", "cdrft", "cexp",  "crel", "cadv", "cexp",
    "cdrv", "clow", "cexp",  "cdrft", "crel", "cexp", "clow",  "cadv",  "cexp", "cdrv", "cdrft",
    "cexp", "crel", "cadv",  "cexp",  "cdrv", "clow", "cexp",  "cdrft", "crel", "cexp", "clow",
    "cadv", "cexp", "cdrv",  "cdrft", "cexp", "crel", "cadv",  "cexp",  "cdrv"};
static_assert(std::size(s_EventsByWeek) == 53);

std::string WeeklyTournament::GetEventIdByWeekIndex(int week) {
  if (week >= 1 && week <= 53) return s_EventsByWeek[week - 1];
  NetworkLogger::LogError("[TournamentManager] GetEventIdByWeekIndex failed, week index: {} not found, fallback to {}",
                          week, Const::EVENT_ID_CLAN_EXP);
  return std::string(Const::EVENT_ID_CLAN_EXP);
}

WeeklyTournament::WeeklyTournament(ClanManager& clans, std::function<engine::DateTime()> utcNow)
    : m_Clans(clans), m_UtcNow(std::move(utcNow)) {
  LoadSnapshot();
  ResumeOrStart();
  m_Clans.OnClansUpdate.Add(this, [this](const ClanMap&) { m_IsDirty = true; });
  Current = this;
  Run().Detach();
}
WeeklyTournament::~WeeklyTournament() {
  if (Current == this) Current = nullptr;
  EndLife();
}

engine::Task<void> WeeklyTournament::Run() {
  for (;;) {
    Step();
    co_await engine::Delay(1, engine::Clock::Unscaled);
  }
}

// ---- The event of the week ----

void WeeklyTournament::ResumeOrStart() {
  if (!m_Snapshot.IsValid()) {
    engine::DateTime now = m_UtcNow();
    int week = CalendarWeeks::GetWeekOfYear(now);
    // The last days of December may belong to the first week of the year that comes.
    int year = week == 1 && now.Month == 12 ? now.Year + 1 : now.Year;
    m_Snapshot = {GetEventIdByWeekIndex(week), CalendarWeeks::GetWeekEnd(year, week).ToUnix(), {}};
    SaveSnapshot();
  }
  m_Event = {m_Snapshot.EventId, int32_t(engine::random.Next()), m_Snapshot.EndAt, {}};
  Rank();
}

void WeeklyTournament::Step() {
  if (m_IsDirty) Rank();
  if (m_Event.EndAt - m_UtcNow().ToUnix() >= 1) return;
  Rank();
  AddEventInHistoryClans();
  m_Snapshot = {};
  ResumeOrStart();
}

void WeeklyTournament::Rank() {
  m_IsDirty = false;
  m_Event.Entries.clear();
  for (auto& [id, clan] : m_Clans.Clans()) {
    auto score = m_Snapshot.Entries.find(id);
    m_Event.Entries.push_back({.ClanId = id, .Score = score == m_Snapshot.Entries.end() ? 0 : score->second});
  }
  std::ranges::stable_sort(m_Event.Entries, std::greater(), &ClanEntry::Score);
  for (size_t place = 0; place < 3 && place < m_Event.Entries.size(); ++place) {
    ClanEntry& entry = m_Event.Entries[place];
    if (entry.Score < 1) break;
    entry.TournamentRewardType = TournamentRewardType(place + 1);
    entry.RewardValue = 1;
  }
  ++Revision;
}

void WeeklyTournament::AddScore(const std::string& clanId, const std::string& eventId, int32_t score) {
  if (eventId != m_Event.UniqueEventId)
    return NetworkLogger::LogWarning("[TournamentManager AddScore] Event ID mismatch, expected: {}, received: {}",
                                     m_Event.UniqueEventId, eventId);
  if (score < 1 || !m_Clans.TryGetClanById(clanId))
    return NetworkLogger::LogError("[AddScore] Failed, clanId: {}, score: {}", clanId, score);
  int32_t& total = m_Snapshot.Entries[clanId];
  total = int32_t(std::min<int64_t>(int64_t(total) + score, INT32_MAX));
  SaveSnapshot();
  m_IsDirty = true;
}

std::optional<ClanEventData> WeeklyTournament::GetEventData() { return m_Event; }

// ---- What stays ----

void WeeklyTournament::AddEventInHistoryClans() {
  int64_t now = m_UtcNow().ToUnix();
  for (const ClanEntry& entry : m_Event.Entries) {
    if (entry.Score == 0) continue;
    std::string key(Const::EVENT_CLAN_HISTORY_KEY);
    auto history = m_Clans.DataProvider->GetAsync<std::vector<ClanEventHistoryEntry>>(entry.ClanId, key)
                       .value_or(std::vector<ClanEventHistoryEntry>());
    history.push_back({m_Event.UniqueEventId, now, entry.Score, entry.RewardValue, entry.TournamentRewardType});
    m_Clans.DataProvider->SetAsync(entry.ClanId, key, history).Detach();
  }
}

void WeeklyTournament::LoadSnapshot() {
  std::string text = ServerSaveSystem::Current->GetString(SAVE_KEY_SNAPSHOT_STATE, "");
  engine::Problem problem;
  auto json = text.empty() ? std::nullopt : engine::ParseJson(text, &problem);
  engine::FieldReader reader("the tournament's state", engine::PlainFormat);
  bool read = json && reader.Read(m_Snapshot, *json);
  if (text.empty() || read) return;
  NetworkLogger::LogError("[TournamentManager] LoadSnapshot failed, Exception: {}",
                          reader.Problems.empty() ? problem.Text() : reader.Problems.front().Text());
  m_Snapshot = {};
}
void WeeklyTournament::SaveSnapshot() const {
  ServerSaveSystem::Current->SetString(SAVE_KEY_SNAPSHOT_STATE, engine::Save(m_Snapshot, engine::PlainFormat));
}

}  // namespace Network::Server::Clans::Tournaments
