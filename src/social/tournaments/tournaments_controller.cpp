#include "social/tournaments/tournaments_controller.h"

#include <algorithm>

#include "data/player_data.h"
#include "economy/universal_reward.h"
#include "engine/net/token.h"
#include "engine/text/localization.h"
#include "foundation/clock.h"
#include "foundation/utility.h"
#include "net/service/read_json.h"
#include "platform/bridge/remote_config.h"
#include "quests/quest_controller.h"
#include "social/chat/user_manager.h"
#include "social/clans/nickname_manager.h"

namespace Kelto::TournamentsSystem {

using Leaderboard::LeaderboardApi;

DESCRIBE(SavedTournament) {
  FIELD(type).As("t");
  FIELD(endTime).As("eT");
}
DESCRIBE(TournamentsSaves) { FIELD(activeTournaments).As("aT"); }
DESCRIBE(TournamentRewardOverrideEntry) {
  FIELD(type);
  FIELD(overrideID).As("id");
}
DESCRIBE(TournamentsController) { FIELDS(_tournamentConfigs, _rewardsConfigs); }

static double SinceStart() { return engine::loop.Time.Real; }
int64_t TournamentsController::CurrentUnixTime() { return Drav::ServerClock::Timestamp(); }

// ---- The beginning of a scene ----

void TournamentsController::Initialize() {
  if (!_inited && !m_Life.Active()) InitializeAsync().Detach();
}
void TournamentsController::OnDestroy() {
  m_Life.Cancel();
  _ctsSynchronizing.Cancel();
}

engine::Task<void> TournamentsController::InitializeAsync() {
  engine::CancelToken life = m_Life.Token();
  LeaderboardApi::TryInit().Detach();
  _questController = Drav::EntryPoint::Get<QuestSystem::QuestController>();
  co_await engine::Until(
      [this] {
        return LeaderboardApi::IsInited() && TesselChat::Chat::IsInitialized && _questController &&
               _questController->IsInitialized();
      },
      life);
  UpdatePlayerData();
  CaptureRewardsOverrides();
  LoadData();
  SynchronizeRemainingTimes();
  SynchronizeLeaderboards(false);
  co_await engine::Until([this] { return !m_Synchronizing; }, life);
  bool completed = CompleteEndedTournaments();
  bool created = CreateMissingTournaments();
  _inited = true;
  Drav::PlayerData::OnNickNameChanged.Add(this, [this](const std::string&) { FollowRename(); });
  if (created) {
    SynchronizeRemainingTimes();
    SynchronizeLeaderboards(false);
  }
  if (created || completed) SaveData(true);
}

void TournamentsController::UpdatePlayerData() {
  // The identifier itself is the chat's login, and everybody can read a leaderboard.
  std::string identifier = Drav::Data::PlayerData::GetUserIdentifier();
  _selfPlayerID = identifier.empty() ? "" : engine::Fingerprint(identifier);
  _selfPlayerName = Nickname::NicknameManager::GetModifiedNickname(Drav::Data::PlayerData::GetUserExtId(),
                                                                   Drav::Data::PlayerData::GetNickName());
}

// A row bears the name that came with its last score.
void TournamentsController::FollowRename() {
  const std::string before = _selfPlayerName;
  UpdatePlayerData();
  if (_selfPlayerName == before) return;
  for (const Tournament& tournament : _activeTournaments) {
    if (tournament->selfLeaderboardEntry) tournament->selfLeaderboardEntry->userName = _selfPlayerName;
    if (tournament->score <= 0 || tournament->lastTimeSelfSynchronized <= 0) continue;
    tournament->lastTimeChangeScore = SinceStart();
    SetLeaderboardScore(tournament);
  }
}

void TournamentsController::CaptureRewardsOverrides() {
  _rewardsOverrides.clear();
  std::string text = Drav::RemoteConfig::Get(FLAG_REWARDS_OVERRIDES, "");
  if (text.empty()) return;
  if (std::string fault = Drav::ReadJson(_rewardsOverrides, text); !fault.empty())
    return engine::LogError("Error Capture Rewards Overrides From Flags!!! Error: {}", fault);
  std::erase_if(_rewardsOverrides, [this](TournamentRewardOverrideEntry& entry) {
    entry.overrideRewards = FindTournamentRewardsConfig(entry.overrideID);
    return !entry.overrideRewards;
  });
}

bool TournamentsController::CompleteEndedTournaments() {
  const int64_t now = CurrentUnixTime();
  bool removed = false;
  for (size_t i = _activeTournaments.size(); i-- > 0;) {
    const ClientTournamentData& tournament = *_activeTournaments[i];
    if (now < tournament.endTime) continue;
    if (tournament.Position() > 0) {
      using QuestSystem::QuestMessageParameterType, QuestSystem::QuestMessageType;
      _questController->SendMessage({QuestMessageType::TournamentComplete,
                                     std::string(engine::EnumText(tournament.type)),
                                     {{QuestMessageParameterType::TournamentPosition, tournament.Position()}}});
      GiveRewards(tournament);
    }
    _activeTournaments.erase(_activeTournaments.begin() + ptrdiff_t(i));
    removed = true;
  }
  return removed;
}
void TournamentsController::GiveRewards(const ClientTournamentData& tournament) const {
  TournamentRewardsConfig* rewards = GetTournamentRewardsConfig(tournament.type);
  const TournamentRewardsSlot* slot = rewards ? rewards->GetSlotForPosition(tournament.Position()) : nullptr;
  if (!slot) return;
  const TournamentConfig* config = FindTournamentConfig(tournament.type);
  const std::string caption = engine::FormatText(engine::Translate("tournament_prize_for"), tournament.Position(),
                                                 config ? config->Name() : std::string());
  for (const Reward& reward : slot->Rewards())
    if (!reward.IsNull()) Drav::UniversalReward::ShowReward(reward, 1, {}, "key_received_tournament_reward", caption);
}

bool TournamentsController::CreateMissingTournaments() {
  const int64_t now = CurrentUnixTime();
  bool created = false;
  if (!_tournamentConfigs) return false;
  _tournamentConfigs->ForEach([&](const TournamentConfig& config) {
    int64_t next = config.Interval().GetTimeNextPoint(now);
    auto running = std::ranges::find(_activeTournaments, config.Type(), [](auto& one) { return one->type; });
    if (running != _activeTournaments.end()) {
      if ((*running)->endTime == next) return;
      _activeTournaments.erase(running);
    }
    _activeTournaments.push_back(std::make_shared<ClientTournamentData>(config.Type(), next));
    _activeTournaments.back()->RecalculateRemainedTime(now);
    created = true;
  });
  return created;
}

// ---- Look-ups ----

TournamentsController::Tournament TournamentsController::FindActiveClientTournamentData(TournamentType type) const {
  auto found = std::ranges::find(_activeTournaments, type, [](auto& one) { return one->type; });
  return found == _activeTournaments.end() ? nullptr : *found;
}
int64_t TournamentsController::GetScore(TournamentType type) const {
  Tournament tournament = FindActiveClientTournamentData(type);
  return tournament ? tournament->score : -1;
}
TournamentConfig* TournamentsController::FindTournamentConfig(TournamentType type) const {
  return _tournamentConfigs ? _tournamentConfigs->Find(type) : nullptr;
}
TournamentRewardsConfig* TournamentsController::FindTournamentRewardsConfig(const std::string& uniqueID) const {
  return _rewardsConfigs ? _rewardsConfigs->Find(uniqueID) : nullptr;
}
TournamentRewardsConfig* TournamentsController::GetTournamentRewardsConfig(TournamentType type) const {
  auto other = std::ranges::find(_rewardsOverrides, type, &TournamentRewardOverrideEntry::type);
  if (other != _rewardsOverrides.end()) return other->overrideRewards.get();
  TournamentConfig* config = FindTournamentConfig(type);
  return config ? config->DefaultRewardsConfig() : nullptr;
}
std::string TournamentsController::GetLeaderboardName(const ClientTournamentData& tournament) {
  return fmt::format("{}_{}", engine::EnumText(tournament.type), tournament.endTime);
}

// ---- Scores ----

void TournamentsController::UpdateScore(TournamentType type, int64_t value, ScoreUpdateType mode) {
  Tournament tournament = FindActiveClientTournamentData(type);
  if (!tournament || value <= 0 || tournament->remainedTime <= 0) return;
  int64_t& score = tournament->score;
  if (mode == ScoreUpdateType::SetMax && value <= score) return;
  if (mode == ScoreUpdateType::Set && value == score) return;
  score = mode == ScoreUpdateType::Increase ? score + value : value;
  tournament->lastTimeChangeScore = SinceStart();
  // Until the leaderboard has told what the player had before, this would take his earlier points away.
  if (tournament->lastTimeSelfSynchronized > 0) SetLeaderboardScore(tournament);
  SaveData(false);
}
// One request at a time: two might arrive in the other order, and the lower score would stay.
static engine::Task<void> SendScore(TournamentsController::Tournament tournament, std::string id, std::string name) {
  if (std::exchange(tournament->isSending, true)) co_return;
  const std::string leaderboard = TournamentsController::GetLeaderboardName(*tournament);
  int64_t sent = 0;
  do {
    sent = tournament->score;
    co_await LeaderboardApi::SetLeaderboardResult(leaderboard, name, id, sent);
  } while (tournament->score != sent);
  tournament->isSending = false;
}
void TournamentsController::SetLeaderboardScore(const Tournament& tournament) {
  UpdatePlayerData();
  SendScore(tournament, _selfPlayerID, _selfPlayerName).Detach();
}

// ---- What the leaderboards say ----

void TournamentsController::SynchronizeLeaderboards(bool syncEntries) {
  if (m_Synchronizing || _activeTournaments.empty()) return;
  UpdatePlayerData();
  m_Synchronizing = true;
  SynchronizeAllAsync(syncEntries, _ctsSynchronizing.Restart()).Detach();
}
engine::Task<void> TournamentsController::SynchronizeAllAsync(bool syncEntries, engine::CancelToken token) {
  std::vector<Tournament> tournaments = _activeTournaments;  // the list may change meanwhile
  for (const Tournament& tournament : tournaments) {
    co_await SynchronizeLeaderboardAsync(tournament, syncEntries);
    if (token.Cancelled()) co_return;
  }
  m_Synchronizing = false;
}

static bool CountsTheBest(TournamentType type) {
  return type == TournamentType::MaxDriftScore || type == TournamentType::MaxLowriderScore;
}

engine::Task<bool> TournamentsController::SynchronizeLeaderboardAsync(Tournament tournament, bool syncEntries) {
  TournamentConfig* config = FindTournamentConfig(tournament->type);
  if (!config) co_return false;
  const std::string name = GetLeaderboardName(*tournament), playerId = _selfPlayerID, playerName = _selfPlayerName;
  if (syncEntries) {
    tournament->leaderboardEntries = co_await LeaderboardApi::GetTopPlayers(name, config->MaxPlayers());
    tournament->lastTimeEntriesSynchronized = SinceStart();
  }
  // The controller may be gone after a wait.
  const double asked = SinceStart();
  std::optional<LeaderboardEntry> entry;
  if (!playerId.empty())  // else the chat hasn't said yet who the player is
    entry = co_await LeaderboardApi::GetPlayerInfo(name, playerId, playerName);
  const bool first = tournament->lastTimeSelfSynchronized <= 0;
  int64_t& score = tournament->score;
  if (!entry) {
    entry.emplace();
    entry->leaderboardName = name;
    entry->userId = playerId;
    entry->userName = playerName;
    entry->position = -1;
  } else if (first && !CountsTheBest(tournament->type)) {
    score += entry->points;
  } else {
    constexpr double underWay = 5;  // points sent a moment ago may not have been there when the service answered
    bool isNewer = first || tournament->lastTimeChangeScore > asked - underWay;
    score = isNewer ? std::max(score, entry->points) : entry->points;
  }
  const bool isSent = entry->points == score;
  entry->points = score;
  tournament->selfLeaderboardEntry = std::move(entry);
  tournament->lastTimeSelfSynchronized = SinceStart();
  if (first && !isSent) SendScore(tournament, playerId, playerName).Detach();
  co_return true;
}

void TournamentsController::SynchronizeRemainingTimes() {
  for (const Tournament& tournament : _activeTournaments) tournament->RecalculateRemainedTime(CurrentUnixTime());
}

void TournamentsController::OnUpdate() {
  if (!_inited) return;
  _tempDeltaForSecond += engine::loop.Time.UnscaledDelta;
  if (_tempDeltaForSecond < 1) return;
  _tempDeltaForSecond = 0;
  for (const Tournament& tournament : _activeTournaments)
    tournament->remainedTime = std::max<int64_t>(tournament->remainedTime - 1, 0);
  if (++_secondsUntilResync > 60) {
    SynchronizeRemainingTimes();
    _secondsUntilResync = 0;
  }
  if (_isSaveSkipped) SaveData(false);
  OnTimePassed();
}

// ---- Saving ----

void TournamentsController::LoadData() {
  TournamentsSaves saves;
  if (!m_Saved.Load(saves)) return;
  _activeTournaments.clear();
  for (const SavedTournament& saved : saves.activeTournaments)
    _activeTournaments.push_back(std::make_shared<ClientTournamentData>(saved.type, saved.endTime));
}
void TournamentsController::SaveData(bool force) {
  if (!_inited) return;
  _isSaveSkipped =
      !force && !Drav::Utility::IsCooldownPassed("tournaments_save_cooldown", SAVE_COOLDOWN_IN_SECONDS, false);
  if (_isSaveSkipped) return;
  TournamentsSaves saves;
  for (const Tournament& tournament : _activeTournaments) saves.activeTournaments.push_back(*tournament);
  m_Saved.Save(saves);
}

}  // namespace Kelto::TournamentsSystem
