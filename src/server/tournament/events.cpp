/*
 * Keeps the ranked list of clans for one running event and gives out the places as scores come in.
 * StartEvent launches a loop that wakes each second and recounts only if a score or a new clan
 * list has set m_IsDirty. A recount builds the entries from the clan list, takes their points from
 * the manager's snapshot, sorts them and lets the manager set the rewards. The snapshot is thus
 * the lasting record, and the entries can be cleared and built again.
 */
#include "server/tournament/events.h"

#include <algorithm>

#include "engine/core/random.h"
#include "records/text_formats.h"
#include "server/tournament/tournament_manager.h"

namespace Network::Server::Clans::Tournaments {

using Drav::Multiplayer::Common::NetworkLogger;

static const char* FlagText(bool flag) { return flag ? "True" : "False"; }

// The sum is made in 64 bits, as two int32_t values could overflow before the cap applies: 50 +
// INT32_MAX gives INT32_MAX.
void ServerClanEntry::AddScore(int32_t score) { Score = int32_t(std::min<int64_t>(int64_t(Score) + score, INT32_MAX)); }
void ServerClanEntry::SetReward(Tournaments::TournamentRewardType type, int32_t value) {
  TournamentRewardType = type;
  RewardValue = value;
}
std::string ServerClanEntry::ToDebugString(bool shorten) const {
  if (shorten)
    return fmt::format(" Id:{} | s:{} | r:{}({})", ClanId.substr(0, 6), Score, RewardValue, int(TournamentRewardType));
  return fmt::format("ClanId: {} | Score: {} | RewardType: {} | RewardValue: {}", ClanId, Score,
                     engine::EnumText(TournamentRewardType), RewardValue);
}

void BaseEvent::Initialize(TournamentManager& context, int64_t endAt) {
  if (m_Context) return;
  m_Context = &context;
  m_EndAt = endAt;
  context.ClanManager.OnClansUpdate.Add(this, [this](const ClanMap&) { m_IsDirty = m_IsActive; });
}

void BaseEvent::StartEvent() {
  if (std::exchange(m_IsActive, true)) return;
  m_UniqueEventStartedHash = int32_t(engine::random.Next());
  m_IsDirty = true;
  EventLoop(m_Active.Restart()).Detach();
  m_Context->TakeSnapshot(*this);
}

engine::Task<void> BaseEvent::EventLoop(engine::CancelToken active) {
  for (;;) {
    RecalculateEntries(false);
    co_await engine::Delay(ServerConst::EVENT_LOOP_DELAY, engine::Clock::Unscaled, active);
  }
}

void BaseEvent::EndEvent() {
  if (!m_IsActive) return;
  m_Active.Cancel();
  // This has to run before m_IsActive is cleared, because RecalculateEntries rebuilds the list
  // only while the event is active.
  RecalculateEntries(true);  // the list of clans may have come only now
  m_IsActive = false;
}

int64_t BaseEvent::RemainingTime() const { return m_EndAt - m_Context->UnixNow(); }

bool BaseEvent::AddScore(const std::string& clanId, int32_t score) {
  if (score < 1 || !m_IsActive || clanId.empty()) {
    NetworkLogger::LogError("[AddScore] Failed, clanId: {}, score: {}, disposed: False, active: {}, entryies: {}",
                            clanId, score, FlagText(m_IsActive), m_SortedEntries.size());
    return false;
  }
  auto find = [&] { return std::ranges::find(m_SortedEntries, clanId, &ClanEntry::ClanId); };
  auto entry = find();
  if (entry == m_SortedEntries.end()) {  // the clan may be new
    // The rebuild clears the vector, so the old iterator is void and the clan is searched again.
    // No points are lost, since NoteScore has put each accepted score into the snapshot.
    RecalculateEntries(true);
    entry = find();
  }
  if (entry == m_SortedEntries.end()) {
    NetworkLogger::LogError("[AddScore] Failed, clanId: {}, score: {}, entry: null is released: null, ", clanId, score);
    return false;
  }
  entry->AddScore(score);
  m_Context->NoteScore(*entry);
  // Places and trophies follow with the next recount, usually about a second later.
  m_IsDirty = true;
  return true;
}

void BaseEvent::RecalculateEntries(bool force) {
  // The flag is taken down before force is tested, so a forced recount also uses up a pending
  // change and the loop doesn't repeat it.
  if (!std::exchange(m_IsDirty, false) && !force) return;
  if (m_IsActive) RebuildEntries();
  std::ranges::stable_sort(m_SortedEntries, std::greater(), &ClanEntry::Score);  // equals don't swap their trophies
  m_Context->CalculateRewards(m_SortedEntries);
  ++ITournamentManager::Revision;
}

void BaseEvent::RebuildEntries() {
  m_SortedEntries.clear();
  // A listed clan without points starts at 0. One that has left the list gets no entry, but its
  // points stay in the snapshot and come back with it.
  for (auto& [id, clan] : m_Context->ClanManager.Clans())
    m_SortedEntries.push_back({{.ClanId = id, .Score = m_Context->TryGetScoreFromSnapshot(id).value_or(0)}});
}

std::optional<ClanEventData> BaseEvent::GetEventData() const {
  if (!m_IsActive) return std::nullopt;
  ClanEventData data{std::string(UniqueEventId()), m_UniqueEventStartedHash, m_EndAt, {}};
  for (const ServerClanEntry& entry : m_SortedEntries) data.Entries.push_back(entry.ToClanEntry());
  return data;
}

std::string BaseEvent::ToDebugStringShort() const {
  return fmt::format(
      "UniqueId: {}UniqueEventStartedHash: {}\nEndAt: {}\nRemainingTime: {}\nIsActive: {}\nIsDirty: {}\nEntries: ({})",
      UniqueEventId(), m_UniqueEventStartedHash,
      engine::FormatDate(engine::DateTime::FromUnix(m_EndAt), Drav::GameConstants::GAME_DATE_FORMAT), RemainingTime(),
      FlagText(m_IsActive), FlagText(m_IsDirty), m_SortedEntries.size());
}
std::string BaseEvent::ToDebugStringEntriesOnly(bool shorten) const {
  std::string text;
  for (const ServerClanEntry& entry : m_SortedEntries) text += entry.ToDebugString(shorten) + "\n";
  return text;
}

}  // namespace Network::Server::Clans::Tournaments
