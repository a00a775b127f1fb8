#pragma once
// The tournaments that every player takes part in by playing: one of each type runs until the next point of its
// schedule, and all whose tournament ends at that moment share a leaderboard. Prizes are handed over when the next
// scene begins. Each chat has its own, and so has the save.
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

struct SavedTournament {  // points come back from the leaderboard; only those that it hasn't got are kept here
  CLASS(SavedTournament, void)
 public:
  TournamentType type{};
  int64_t endTime = 0;      // Unix seconds
  int64_t unsentTotal = 0;  // a whole score that the leaderboard hasn't confirmed
  int64_t collected = 0;    // points won while the leaderboard hadn't told what the player had before
};
struct TournamentsSaves {
  CLASS(TournamentsSaves, void)
 public:
  std::vector<SavedTournament> activeTournaments;
  std::vector<std::string> paid;
};

struct ClientTournamentData : SavedTournament {  // one that runs
  explicit ClientTournamentData(const SavedTournament& saved) : SavedTournament(saved), score(saved.collected) {}
  int64_t score = 0, remainedTime = 0;  // none for one that is over
  Leaderboard::LeaderboardApi::Entries leaderboardEntries;
  std::optional<LeaderboardEntry> selfLeaderboardEntry;
  // Seconds since the program's start; 0: never
  double lastTimeChangeScore = 0, lastTimeEntriesSynchronized = 0, lastTimeSelfSynchronized = 0;
  double lastTimeConfirmed = 0;

  bool isSending = false;
  bool IsSynchronized() const { return lastTimeSelfSynchronized > 0; }
  bool IsBehind() const { return !IsSynchronized() || unsentTotal > 0; }  // the leaderboard lacks something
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
  using Tournament = std::shared_ptr<ClientTournamentData>;  // may end while somebody waits for its leaderboard

  engine::Event<> OnTimePassed;  // each second

  void Initialize() override;
  bool IsInitialized() const override { return true; }  // the scene doesn't wait for other machines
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
  std::vector<Tournament> _activeTournaments;
  std::vector<Tournament> _ended;  // or of another date; kept until the leaderboard has told the player's place
  std::vector<std::string> _paid;  // by their leaderboards: a date that is wrong for a moment lets them run again
  std::vector<TournamentRewardOverrideEntry> _rewardsOverrides;
  std::string _selfPlayerID, _selfPlayerName;
  engine::Ref<QuestSystem::QuestController> _questController;
  engine::CancelSource _ctsSynchronizing, _life;
  bool _synchronizing = false;
  double _tempDeltaForSecond = 0;
  int _secondsSinceRetry = 0;
  std::optional<Drav::Data::SavedDocument<TournamentsSaves>> _saved;  // of the present chat
};

}  // namespace Kelto::TournamentsSystem
