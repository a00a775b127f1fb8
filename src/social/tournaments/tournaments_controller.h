#pragma once
// The tournaments, in which every player takes part by playing. One tournament of each type runs at a time, until the
// next date of its schedule, and all players share its leaderboard. The player gets his prizes when the next scene
// begins. Each chat has its own tournaments, and the save keeps them apart.
#include <map>

#include "app/entry_point.h"
#include "data/saved_document.h"
#include "records/save_keys.h"
#include "social/tournaments/leaderboard_api.h"
#include "social/tournaments/tournament_configs.h"

namespace Kelto::QuestSystem {
class QuestController;
}

namespace Kelto::TournamentsSystem {

using Leaderboard::LeaderboardEntry;

struct SavedTournament {  // The leaderboard keeps the player's score. The save has only what the leaderboard lacks.
  CLASS(SavedTournament, void)
 public:
  TournamentType type{};
  int64_t endTime = 0;      // Unix seconds
  int64_t unsentScore = 0;  // the player's whole score, until the leaderboard has confirmed it; then 0
  int64_t newPoints = 0;    // points that wait until the client has read the leaderboard's score
};
struct TournamentsSaves {
  CLASS(TournamentsSaves, void)
 public:
  std::vector<SavedTournament> activeTournaments;
  std::vector<std::string> paid;
};

struct ClientTournamentData : SavedTournament {  // a tournament while the game runs
  explicit ClientTournamentData(const SavedTournament& saved) : SavedTournament(saved), score(saved.newPoints) {}
  int64_t score = 0, remainedTime = 0;  // remainedTime is in seconds, and 0 after the end
  Leaderboard::LeaderboardApi::Entries leaderboardEntries;
  std::optional<LeaderboardEntry> selfLeaderboardEntry;
  // Seconds since the program's start; 0: never
  double lastTimeChangeScore = 0, lastTimeEntriesSynchronized = 0, lastTimeSelfSynchronized = 0;
  double lastTimeConfirmed = 0;

  bool isSending = false;
  bool IsSynchronized() const { return lastTimeSelfSynchronized > 0; }
  bool IsBehind() const { return !IsSynchronized() || unsentScore > 0; }  // the leaderboard may lack some points
  void SetScore(int64_t points);
  void MergeWith(int64_t leaderboardPoints);
  int Position() const { return selfLeaderboardEntry ? selfLeaderboardEntry->position : -1; }
  void RecalculateRemainedTime(int64_t currentTime) { remainedTime = std::max<int64_t>(endTime - currentTime, 0); }
};

struct TournamentRewardOverrideEntry {  // other prizes, from the remote settings
  CLASS(TournamentRewardOverrideEntry, void)
 public:
  TournamentType type{};
  std::string overrideID;
  engine::Ref<TournamentRewardsConfig> overrideRewards;
};

class TournamentsController : public engine::Component, public Drav::IInitializable {
  CLASS(TournamentsController, engine::Component)
 public:
  static constexpr const char *SAVE_KEY = Drav::GameConstants::SAVE_KEY_TOURNAMENTS,
                              *FLAG_REWARDS_OVERRIDES = "tournaments_rewards_overrides";
  static constexpr int RETRY_SECONDS = 15;                   // after the leaderboard failed
  using Tournament = std::shared_ptr<ClientTournamentData>;  // shared, because it may end while a request for it waits

  engine::Event<> OnTimePassed;  // each second

  void Initialize() override;
  bool IsInitialized() const override { return true; }  // so the scene doesn't wait for the leaderboard
  bool IsInited() const { return _inited; }
  const std::vector<Tournament>& ActiveTournaments() const { return _activeTournaments; }
  const std::string& SelfPlayerID() const { return _selfPlayerID; }
  const std::string& SelfPlayerName() const { return _selfPlayerName; }
  static int64_t CurrentUnixTime();

  void IncreaseScore(TournamentType type, int64_t value) { UpdateScore(type, value, ScoreUpdateType::Increase); }
  void SetScore(TournamentType type, int64_t value) { UpdateScore(type, value, ScoreUpdateType::Set); }
  void TrySetMaxScore(TournamentType type, int64_t value) { UpdateScore(type, value, ScoreUpdateType::SetMax); }
  int64_t GetScore(TournamentType type) const;  // -1: there is no such tournament

  Tournament FindActiveClientTournamentData(TournamentType type) const;
  TournamentConfig* FindTournamentConfig(TournamentType type) const;
  TournamentRewardsConfig* FindTournamentRewardsConfig(const std::string& uniqueID) const;
  TournamentRewardsConfig* GetTournamentRewardsConfig(TournamentType type) const;
  static std::string GetLeaderboardName(const ClientTournamentData& tournament);

  void SynchronizeLeaderboards(bool syncEntries);
  engine::Task<bool> SynchronizeLeaderboardAsync(Tournament tournament, bool syncEntries);
  void SynchronizeRemainingTimes();

 protected:
  void OnUpdate() override;
  void OnDestroy() override;

 private:
  enum class ScoreUpdateType : int32_t { Increase, Set, SetMax };
  engine::Task<void> InitializeAsync();
  void UpdatePlayerData();
  engine::Task<void> SynchronizeAllAsync(bool syncEntries, engine::CancelToken token);
  bool CompleteEndedTournaments();
  bool SortTournaments();
  void GiveRewards(const ClientTournamentData& tournament) const;
  void UpdateScore(TournamentType type, int64_t value, ScoreUpdateType mode);
  void SetLeaderboardScore(const Tournament& tournament);
  bool IsKept(const Tournament& tournament) const;
  void CaptureRewardsOverrides();
  void LoadData();
  void SaveData();
  void SaveWhatWaits();
  engine::Task<void> SendScore(Tournament tournament);
  void CatchUp();

  engine::Ref<ListTournamentConfigs> _tournamentConfigs;
  engine::Ref<ListTournamentRewardsConfigs> _rewardsConfigs;
  bool _inited = false, _needSave = false;
  std::map<TournamentType, int64_t> _earlyPoints;  // points that wait until the tournaments are loaded
  std::vector<Tournament> _activeTournaments;
  // Tournaments that have ended. While the server's date is wrong, others may be here, too. Each is kept until the
  // leaderboard has told the player's place.
  std::vector<Tournament> _ended;
  std::vector<std::string> _paid;  // the leaderboards whose prizes were paid, so that a wrong date can't pay them twice
  std::vector<TournamentRewardOverrideEntry> _rewardsOverrides;
  std::string _selfPlayerID, _selfPlayerName;
  engine::Ref<QuestSystem::QuestController> _questController;
  engine::CancelSource _ctsSynchronizing, _life;
  bool _synchronizing = false;
  double _tempDeltaForSecond = 0;
  int _secondsSinceRetry = 0;
  std::optional<Drav::Data::SavedDocument<TournamentsSaves>> _saved;  // belongs to the present chat
};

}  // namespace Kelto::TournamentsSystem
