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
  FIELD(unsentTotal).As("uT");
  FIELD(collected).As("c");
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
    unsentTotal = points;
  else
    collected = points;
  lastTimeChangeScore = SinceStart();
}

void ClientTournamentData::MergeWith(int64_t leaderboardPoints) {
  const int64_t before = std::max(leaderboardPoints, unsentTotal);
  score = CountsTheBest(type) ? std::max(before, collected) : before + collected;
  collected = 0;
  unsentTotal = score == leaderboardPoints ? 0 : score;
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
  Drav::GameData::OnFlush.Add(this, &TournamentsController::SaveWhatWaits);
  SynchronizeLeaderboards(false);
  co_await engine::Until([this] { return !_synchronizing; }, life);
  if (CompleteEndedTournaments()) SaveData();
  _inited = true;
  // The chat may learn only later who the player is, and tells his name then.
  Drav::PlayerData::OnNickNameChanged.Add(this, [this](const std::string&) { UpdatePlayerData(); });
}

void TournamentsController::UpdatePlayerData() {
  // The identifier itself is the chat's login, and everybody can read a leaderboard.
  std::string identifier = Drav::Data::PlayerData::GetUserIdentifier();
  const std::string id = identifier.empty() ? "" : engine::Fingerprint(identifier);
  const bool isAnother = std::exchange(_selfPlayerID, id) != id;  // another chat, or another save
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

// True for 60 days after the tournament's end. Before that the device's date is wrong; later the leaderboard has
// forgotten the tournament.
static bool AwaitsPrize(const ClientTournamentData& tournament) {
  constexpr int64_t forgottenAfter = 60 * 86400;  // by the leaderboard
  const int64_t over = TournamentsController::CurrentUnixTime() - tournament.endTime;
  return over >= 0 && over < forgottenAfter;
}
bool TournamentsController::CompleteEndedTournaments() {
  constexpr size_t most = 50, mostPaid = 250;  // as many as one can win before the leaderboard forgets them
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
    SaveData();  // with the prize, before anything can write the one without the other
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

// By the date: those that run now, where new ones come last, and the others. These wait for their own end, as that date
// may be wrong. True: some are new.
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
  Tournament tournament = FindActiveClientTournamentData(type);
  if (!tournament || value <= 0 || tournament->remainedTime <= 0) return;
  const int64_t score = tournament->score;
  if (mode == ScoreUpdateType::SetMax && value <= score) return;
  if (mode == ScoreUpdateType::Set && value == score) return;
  const bool wasBehind = tournament->IsBehind();  // then only the save keeps these points
  tournament->SetScore(mode == ScoreUpdateType::Increase ? score + value : value);
  SetLeaderboardScore(tournament);
  _needSave = true;
  if (wasBehind) SaveData();
}

void TournamentsController::SetLeaderboardScore(const Tournament& tournament) {
  UpdatePlayerData();
  // One request at a time: two might arrive in the other order, and the lower score would stay. And until the
  // leaderboard has told what the player had before, a request would take his earlier points away.
  if (!tournament->isSending && tournament->IsSynchronized()) SendScore(tournament).Detach();
}
engine::Task<void> TournamentsController::SendScore(Tournament tournament) {
  tournament->isSending = true;
  for (bool arrived = true; arrived && tournament->unsentTotal > 0 && IsKept(tournament);) {
    const int64_t sent = tournament->unsentTotal;
    arrived = co_await LeaderboardApi::SetLeaderboardResult(GetLeaderboardName(*tournament), _selfPlayerName,
                                                            _selfPlayerID, sent);
    if (arrived) tournament->lastTimeConfirmed = SinceStart();
    if (arrived && tournament->unsentTotal == sent) tournament->unsentTotal = 0;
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
    if (!answered && FindTournamentConfig(tournament->type)) break;  // the others would wait as long, in vain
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
  if (!_selfPlayerID.empty())  // else the chat hasn't said yet who the player is
    own = co_await LeaderboardApi::GetPlayerInfo(name, _selfPlayerID, _selfPlayerName);

  if (own.IsAnswered) {
    const bool hadCollected = tournament->collected > 0;
    // A score that was confirmed while this question was on its way may be missing from its answer.
    if (tournament->lastTimeConfirmed < asked) tournament->MergeWith(own.Entry ? own.Entry->points : 0);
    if (hadCollected) {  // they must not be added again
      SaveData();
      Drav::GameData::Current().ForceSave();
    }
    SetLeaderboardScore(tournament);
  }
  if (own.IsAnswered && tournament->remainedTime <= 0 && tournament->unsentTotal > 0) {
    co_await engine::Until([&] { return !tournament->isSending; });  // a place counts with all points that were taken
    own = co_await LeaderboardApi::GetPlayerInfo(name, _selfPlayerID, _selfPlayerName);
    // A chat that can't store now takes them later. One that refuses them doesn't hold back the prize for the others.
    constexpr int64_t longestWait = 7 * 86400;
    const bool mayArrive = tournament->unsentTotal > 0 && CurrentUnixTime() < tournament->endTime + longestWait;
    if (!own.IsAnswered || mayArrive) tournament->lastTimeSelfSynchronized = 0;
  }
  if (own.Entry) {
    tournament->selfLeaderboardEntry = std::move(own.Entry);
  } else if (!tournament->selfLeaderboardEntry) {
    LeaderboardEntry& unranked = tournament->selfLeaderboardEntry.emplace();
    unranked.leaderboardName = name;
    unranked.userId = _selfPlayerID;
    unranked.userName = _selfPlayerName;
    unranked.position = -1;
  }
  tournament->selfLeaderboardEntry->points = tournament->score;  // the answer may be older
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
  if (SortTournaments()) SaveData();  // who plays on past the end scores in the next ones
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
