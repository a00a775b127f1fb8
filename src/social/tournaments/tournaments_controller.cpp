#include "social/tournaments/tournaments_controller.h"

#include <algorithm>

#include "data/chat_login.h"
#include "data/player_data.h"
#include "economy/universal_reward.h"
#include "engine/net/token.h"
#include "foundation/clock.h"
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
  FIELD(unsentScore).As("uT");
  FIELD(newPoints).As("c");
}
DESCRIBE(TournamentsSaves) {
  FIELD(activeTournaments).As("aT");
  FIELD(paid).As("pd");
}
DESCRIBE(TournamentRewardOverrideEntry) {
  FIELD(type);
  FIELD(overrideID).As("id");
}
DESCRIBE(TournamentsController) { FIELDS(_tournamentConfigs, _rewardsConfigs); }

static double SinceStart() { return engine::loop.Time.Real; }
int64_t TournamentsController::CurrentUnixTime() { return Drav::ServerClock::Timestamp(); }

static bool CountsTheBest(TournamentType type) {
  return type == TournamentType::MaxDriftScore || type == TournamentType::MaxLowriderScore;
}

void ClientTournamentData::SetScore(int64_t points) {
  score = points;
  if (IsSynchronized())
    unsentScore = points;
  else
    newPoints = points;
  lastTimeChangeScore = SinceStart();
}

void ClientTournamentData::MergeWith(int64_t leaderboardPoints) {
  const int64_t before = std::max(leaderboardPoints, unsentScore);
  score = CountsTheBest(type) ? std::max(before, newPoints) : before + newPoints;
  newPoints = 0;
  unsentScore = score == leaderboardPoints ? 0 : score;
  lastTimeSelfSynchronized = SinceStart();
}

void TournamentsController::Initialize() {
  if (!_inited && !_life.Active()) InitializeAsync().Detach();
}
void TournamentsController::OnDestroy() {
  SaveWhatWaits();
  _life.Cancel();
  _ctsSynchronizing.Cancel();
}

engine::Task<void> TournamentsController::InitializeAsync() {
  engine::CancelToken life = _life.Token();
  _questController = Drav::EntryPoint::Get<QuestSystem::QuestController>();
  co_await engine::Until(
      [this] {
        return LeaderboardApi::IsInited() && TesselChat::Chat::IsInitialized && _questController->IsInitialized();
      },
      life);
  UpdatePlayerData();
  CaptureRewardsOverrides();
  LoadData();
  for (const auto& [type, points] : std::exchange(_earlyPoints, {}))
    UpdateScore(type, points, CountsTheBest(type) ? ScoreUpdateType::SetMax : ScoreUpdateType::Increase);
  Drav::GameData::OnFlush.Add(this, &TournamentsController::SaveWhatWaits);
  SynchronizeLeaderboards(false);
  co_await engine::Until([this] { return !_synchronizing; }, life);
  if (CompleteEndedTournaments()) SaveData();
  _inited = true;
  // The player may log in to the chat later. His name comes with the login.
  Drav::PlayerData::OnNickNameChanged.Add(this, [this](const std::string&) { UpdatePlayerData(); });
}

void TournamentsController::UpdatePlayerData() {
  // Everybody can read a leaderboard, so it gets only the fingerprint of the player's identifier, which is his login.
  std::string identifier = Drav::Data::PlayerData::GetUserIdentifier();
  const std::string id = identifier.empty() ? "" : engine::Fingerprint(identifier);
  const bool isAnother = std::exchange(_selfPlayerID, id) != id;  // the player has changed to another chat or save
  if (isAnother && _saved) {
    SaveData();
    LoadData();
  }
  if (isAnother || _selfPlayerName.empty())
    _selfPlayerName = Nickname::NicknameManager::GetModifiedNickname(Drav::Data::PlayerData::GetUserExtId(),
                                                                     Drav::Data::PlayerData::GetNickName());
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

// Whether the player can get the prize of an ended tournament now. The leaderboard forgets a tournament 60 days after
// its end. If the end is still to come, the server's date is or was wrong, and the prize waits.
static bool AwaitsPrize(const ClientTournamentData& tournament) {
  constexpr int64_t forgottenAfter = 60 * 86400;
  const int64_t over = TournamentsController::CurrentUnixTime() - tournament.endTime;
  return over >= 0 && over < forgottenAfter;
}
bool TournamentsController::CompleteEndedTournaments() {
  constexpr size_t most = 50;
  constexpr size_t mostPaid = 250;  // more than a player can win before the leaderboard forgets them
  const size_t before = _ended.size();
  std::ranges::sort(_ended, {}, [](const Tournament& tournament) { return tournament->endTime; });
  if (before > most) _ended.erase(_ended.begin(), _ended.end() - most);
  for (size_t i = _ended.size(); i-- > 0;) {
    const Tournament tournament = _ended[i];
    if (!tournament->IsSynchronized() || !AwaitsPrize(*tournament)) continue;
    _ended.erase(_ended.begin() + ptrdiff_t(i));
    const std::string name = GetLeaderboardName(*tournament);
    if (tournament->Position() <= 0 || std::ranges::count(_paid, name)) continue;
    GiveRewards(*tournament);
    _paid.push_back(name);
    if (_paid.size() > mostPaid) _paid.erase(_paid.begin());
    SaveData();  // saves both the prize and the paid tournament at once
    using QuestSystem::QuestMessageParameterType, QuestSystem::QuestMessageType;
    _questController->SendMessage({QuestMessageType::TournamentComplete,
                                   std::string(engine::EnumText(tournament->type)),
                                   {{QuestMessageParameterType::TournamentPosition, tournament->Position()}}});
  }
  return _ended.size() != before;
}
void TournamentsController::GiveRewards(const ClientTournamentData& tournament) const {
  TournamentRewardsConfig* rewards = GetTournamentRewardsConfig(tournament.type);
  const TournamentRewardsSlot* slot = rewards ? rewards->GetSlotForPosition(tournament.Position()) : nullptr;
  if (!slot) return;
  for (const Reward& reward : slot->Rewards())
    if (!reward.IsNull()) Drav::UniversalReward::ShowReward(reward, 1, {}, "key_received_tournament_reward");
}

// Sorts the tournaments by the server's date into running and ended ones, and adds those that have begun. The ended
// ones are kept, because the date may be wrong. Returns true if some have begun.
bool TournamentsController::SortTournaments() {
  std::vector<Tournament> known = std::exchange(_activeTournaments, {});
  std::ranges::move(std::exchange(_ended, {}), std::back_inserter(known));
  std::vector<SavedTournament> missing;
  _tournamentConfigs->ForEach([&](const TournamentConfig& config) {
    missing.push_back({config.Type(), config.Interval().GetTimeNextPoint(CurrentUnixTime())});
  });
  for (const Tournament& one : known) {
    const bool runs = std::erase_if(missing, [&](const SavedTournament& wanted) {
      return wanted.type == one->type && wanted.endTime == one->endTime;
    });
    (runs ? _activeTournaments : _ended).push_back(one);
  }
  for (const SavedTournament& wanted : missing)
    _activeTournaments.push_back(std::make_shared<ClientTournamentData>(wanted));
  SynchronizeRemainingTimes();
  return !missing.empty();
}

TournamentsController::Tournament TournamentsController::FindActiveClientTournamentData(TournamentType type) const {
  auto found = std::ranges::find(_activeTournaments, type, [](auto& one) { return one->type; });
  return found == _activeTournaments.end() ? nullptr : *found;
}
int64_t TournamentsController::GetScore(TournamentType type) const {
  Tournament tournament = FindActiveClientTournamentData(type);
  return tournament ? tournament->score : -1;
}
TournamentConfig* TournamentsController::FindTournamentConfig(TournamentType type) const {
  return _tournamentConfigs->Find(type);
}
TournamentRewardsConfig* TournamentsController::FindTournamentRewardsConfig(const std::string& uniqueID) const {
  return _rewardsConfigs->Find(uniqueID);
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

void TournamentsController::UpdateScore(TournamentType type, int64_t value, ScoreUpdateType mode) {
  if (value <= 0) return;
  if (!_saved) {
    int64_t& points = _earlyPoints[type];
    points = CountsTheBest(type) ? std::max(points, value) : points + value;
    return;
  }
  Tournament tournament = FindActiveClientTournamentData(type);
  if (!tournament || tournament->remainedTime <= 0) return;
  const int64_t score = tournament->score;
  if (mode == ScoreUpdateType::SetMax && value <= score) return;
  if (mode == ScoreUpdateType::Set && value == score) return;
  const bool wasBehind = tournament->IsBehind();
  tournament->SetScore(mode == ScoreUpdateType::Increase ? score + value : value);
  SetLeaderboardScore(tournament);
  _needSave = true;
  if (wasBehind) SaveData();  // the new points may have to wait before they are sent
}

void TournamentsController::SetLeaderboardScore(const Tournament& tournament) {
  UpdatePlayerData();
  // Sends one request at a time. Two might arrive in the wrong order, and the lower score would stay. Before the first
  // one, the client must have read the leaderboard's score, because the request replaces that.
  if (!tournament->isSending && tournament->IsSynchronized()) SendScore(tournament).Detach();
}
engine::Task<void> TournamentsController::SendScore(Tournament tournament) {
  tournament->isSending = true;
  for (bool arrived = true; arrived && tournament->unsentScore > 0 && IsKept(tournament);) {
    const int64_t sent = tournament->unsentScore;
    arrived = co_await LeaderboardApi::SetLeaderboardResult(GetLeaderboardName(*tournament), _selfPlayerName,
                                                            _selfPlayerID, sent);
    if (arrived) tournament->lastTimeConfirmed = SinceStart();
    if (arrived && tournament->unsentScore == sent) tournament->unsentScore = 0;
    _needSave = true;
    if (!arrived) SaveData();
  }
  tournament->isSending = false;
}

bool TournamentsController::IsKept(const Tournament& tournament) const {
  return std::ranges::count(_activeTournaments, tournament) + std::ranges::count(_ended, tournament) > 0;
}

void TournamentsController::CatchUp() {
  if (!std::ranges::all_of(_activeTournaments, &ClientTournamentData::IsSynchronized)) SynchronizeLeaderboards(false);
  for (const Tournament& tournament : std::vector(_activeTournaments)) SetLeaderboardScore(tournament);
}

void TournamentsController::SynchronizeLeaderboards(bool syncEntries) {
  if (_synchronizing || (_activeTournaments.empty() && _ended.empty())) return;
  UpdatePlayerData();
  _synchronizing = true;
  SynchronizeAllAsync(syncEntries, _ctsSynchronizing.Restart()).Detach();
}
engine::Task<void> TournamentsController::SynchronizeAllAsync(bool syncEntries, engine::CancelToken token) {
  std::vector<Tournament> tournaments = _activeTournaments;  // the list may change meanwhile
  std::ranges::copy_if(_ended, std::back_inserter(tournaments), [](auto& one) { return AwaitsPrize(*one); });
  for (const Tournament& tournament : tournaments) {
    const bool answered = co_await SynchronizeLeaderboardAsync(tournament, syncEntries);
    if (token.Cancelled()) co_return;
    if (!answered && FindTournamentConfig(tournament->type)) break;  // the service is away for the others, too
  }
  _synchronizing = false;
}

engine::Task<bool> TournamentsController::SynchronizeLeaderboardAsync(Tournament tournament, bool syncEntries) {
  TournamentConfig* config = FindTournamentConfig(tournament->type);
  if (!config) co_return false;
  const std::string name = GetLeaderboardName(*tournament);
  if (syncEntries) {
    if (auto entries = co_await LeaderboardApi::GetTopPlayers(name, config->MaxPlayers())) {
      tournament->leaderboardEntries = std::move(entries);
      tournament->lastTimeEntriesSynchronized = SinceStart();
    }
  }
  const double asked = SinceStart();
  LeaderboardApi::PlayerInfo own;
  if (!_selfPlayerID.empty())  // without an id, the chat doesn't know the player yet
    own = co_await LeaderboardApi::GetPlayerInfo(name, _selfPlayerID, _selfPlayerName);

  if (own.IsAnswered) {
    const bool hadNewPoints = tournament->newPoints > 0;
    // If the leaderboard has confirmed a score since the game asked, the points in this answer may be older.
    if (tournament->lastTimeConfirmed < asked) tournament->MergeWith(own.Entry ? own.Entry->points : 0);
    if (hadNewPoints) {  // saved at once, so that these points aren't added again
      SaveData();
      Drav::GameData::Current().ForceSave();
    }
    SetLeaderboardScore(tournament);
  }
  // After the end, the player's place is final once all his points have arrived. If the service can't store the last
  // ones now, the prize waits for them, but no longer than a week.
  if (own.IsAnswered && tournament->remainedTime <= 0 && tournament->unsentScore > 0) {
    co_await engine::Until([&] { return !tournament->isSending; });
    own = co_await LeaderboardApi::GetPlayerInfo(name, _selfPlayerID, _selfPlayerName);
    constexpr int64_t longestWait = 7 * 86400;
    const bool mayArrive = tournament->unsentScore > 0 && CurrentUnixTime() < tournament->endTime + longestWait;
    if (!own.IsAnswered || mayArrive) tournament->lastTimeSelfSynchronized = 0;  // the prize waits for the next answer
  }
  if (own.Entry)
    tournament->selfLeaderboardEntry = std::move(own.Entry);
  else if (!tournament->selfLeaderboardEntry)
    tournament->selfLeaderboardEntry =
        LeaderboardEntry{.leaderboardName = name, .userName = _selfPlayerName, .userId = _selfPlayerID, .position = -1};
  tournament->selfLeaderboardEntry->points = tournament->score;  // the answer may be older than this score
  co_return own.IsAnswered;
}

void TournamentsController::SynchronizeRemainingTimes() {
  for (const Tournament& tournament : _activeTournaments) tournament->RecalculateRemainedTime(CurrentUnixTime());
}

void TournamentsController::OnUpdate() {
  if (!_inited) return;
  _tempDeltaForSecond += engine::loop.Time.UnscaledDelta;
  if (_tempDeltaForSecond < 1) return;
  _tempDeltaForSecond = 0;
  if (SortTournaments()) SaveData();  // so that points after the end count in the next tournament
  if (++_secondsSinceRetry >= RETRY_SECONDS) {
    CatchUp();
    _secondsSinceRetry = 0;
  }
  OnTimePassed();
}

void TournamentsController::LoadData() {
  _saved.emplace(Drav::Data::ChatLogin::Filed(SAVE_KEY), "Tournaments Saves");
  _activeTournaments.clear();
  _ended.clear();
  TournamentsSaves saves;
  _saved->Load(saves);
  _paid = std::move(saves.paid);
  for (const SavedTournament& saved : saves.activeTournaments)
    _ended.push_back(std::make_shared<ClientTournamentData>(saved));
  if (SortTournaments()) SaveData();
}
void TournamentsController::SaveWhatWaits() {
  if (_needSave) SaveData();
}
void TournamentsController::SaveData() {
  if (!_saved) return;
  _needSave = false;
  TournamentsSaves saves{.paid = _paid};
  for (const Tournament& tournament : _activeTournaments) saves.activeTournaments.push_back(*tournament);
  for (const Tournament& tournament : _ended) saves.activeTournaments.push_back(*tournament);
  _saved->Save(saves);
}

}  // namespace Kelto::TournamentsSystem
