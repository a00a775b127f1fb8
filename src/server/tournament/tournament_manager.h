#pragma once
// The weekly tournament of the clans: each week another event, in which members collect points for their clan. Scores
// are stored each second, so a server that starts again goes on where it was. What a clan has won stays with it, as an
// attribute on the chat server; until the chat's list shows it there, it is kept here too.
#include <span>

#include "engine/text/date.h"
#include "foundation/settled_date.h"
#include "server/clans/running_tournament.h"
#include "server/tournament/events.h"

namespace Network::Server::Clans::Tournaments {

using Common::Clans::Tournaments::ClanEventHistoryEntry;

struct ServerConst {
  struct Reward {
    int32_t amount;
    TournamentRewardType type;
  };
  static constexpr double EVENT_LOOP_DELAY = 1;  // seconds
  static constexpr Reward RewardForFirstPlace{1, TournamentRewardType::GoldTrophy};
  static constexpr Reward RewardForSecondPlace{1, TournamentRewardType::SilverTrophy};
  static constexpr Reward RewardForThirdPlace{1, TournamentRewardType::BronzeTrophy};
  static constexpr Reward RewardForOtherPlaces{0, TournamentRewardType::None};
  static constexpr std::array<const char*, 53> EVENTS_BY_WEEK_INDEX{
      // week 1 comes first
      "cexp", "cdrv", "cdrft", "cexp",  "crel", "cadv", "cexp",  "cdrv",  "clow", "cexp", "cdrft",
      "crel", "cexp", "clow",  "cadv",  "cexp", "cdrv", "cdrft", "cexp",  "crel", "cadv", "cexp",
      "cdrv", "clow", "cexp",  "cdrft", "crel", "cexp", "clow",  "cadv",  "cexp", "cdrv", "cdrft",
      "cexp", "crel", "cadv",  "cexp",  "cdrv", "clow", "cexp",  "cdrft", "crel", "cexp", "clow",
      "cadv", "cexp", "cdrv",  "cdrft", "cexp", "crel", "cadv",  "cexp",  "cdrv"};
};

struct StateSnapshot {  // of the running event, as it is stored
  CLASS(StateSnapshot, void)
  std::string EventId;
  int64_t EndAt = 0;                       // Unix seconds
  std::map<std::string, int32_t> Entries;  // points by clan; also of clans that the chat server doesn't list just now
  std::map<std::string, std::string> LastScores;  // their ids, by player
  int64_t SavedAt = 0;                            // Unix seconds
  bool IsValid() const { return !EventId.empty() && EndAt > 0; }
  std::string ToDebugString() const;
};

struct IRewardCalculator {
  virtual ~IRewardCalculator() = default;
  virtual void Calculate(std::span<ServerClanEntry> entries) const = 0;  // highest score first
};
struct SimpleRewardCalculator final : IRewardCalculator {  // a trophy each for the first three that have points
  void Calculate(std::span<ServerClanEntry> entries) const override;
};

class TournamentManager final : public ITournamentManager, public engine::Living {
 public:
  static constexpr const char* SAVE_KEY_SNAPSHOT_STATE = "clan_tournament_snapshot_state";
  static constexpr const char* SAVE_KEY_OWED_RESULTS = "clan_tournament_owed_results";

  explicit TournamentManager(Clans::ClanManager& clans) : ClanManager(clans) {}
  ~TournamentManager() override;  // the event doesn't end: the next start goes on with it
  engine::Task<void> InitializeAsync();

  Clans::ClanManager& ClanManager;
  std::function<engine::DateTime()> UtcNow = &engine::DateTime::UtcNow;
  int64_t UnixNow() { return m_Date.Now(UtcNow().ToUnix(), engine::loop.Time.Real); }

  BaseEvent* CurrentEvent() const { return m_CurrentEvent.get(); }
  bool AddScore(const std::string& clanId, const std::string& eventId, int32_t score) override;
  bool AddScoreOnce(const std::string& playerId, const std::string& scoreId, const std::string& clanId,
                    const std::string& eventId, int32_t score) override;
  std::optional<ClanEventData> GetEventData() override;
  static std::string GetEventIdByWeekIndex(int week);

  // For the event.
  std::optional<int32_t> TryGetScoreFromSnapshot(const std::string& clanId) const;
  void TakeSnapshot(const BaseEvent& event);
  void NoteScore(const ClanEntry& entry);  // in the snapshot
  void CalculateRewards(std::span<ServerClanEntry> entries) const { m_RewardCalculator->Calculate(entries); }

 private:
  engine::Task<void> WatchLoop();
  bool IsTooFar(int64_t endAt);
  int64_t EndOfEvent();
  void InitializeEvent(int64_t notBefore);
  void AddEventInHistoryClans(const BaseEvent& event);
  engine::Task<void> HandOutLoop();
  engine::Task<bool> HandOut(std::string clanId);  // false: the chat server didn't take it
  void SaveOwedResults() const;
  void SaveSnapshot();  // after a change
  void LoadSnapshot();
  void ClearSnapshot();

  std::unique_ptr<BaseEvent> m_CurrentEvent;
  std::unique_ptr<IRewardCalculator> m_RewardCalculator = std::make_unique<SimpleRewardCalculator>();
  Drav::SettledDate m_Date{120};  // short, as a home server may run for minutes only
  StateSnapshot m_Snapshot;
  bool m_SnapshotIsSaved = true;
  uint64_t m_SavedScores = 0;
  bool m_KnowsClans = false;                                                    // the chat server has answered
  using Histories = std::map<std::string, std::vector<ClanEventHistoryEntry>>;  // by clan
  Histories m_OwedResults, m_WrittenHistories;
};

}  // namespace Network::Server::Clans::Tournaments
