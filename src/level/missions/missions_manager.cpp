#include "level/missions/missions_manager.h"

#include <algorithm>
#include <stdexcept>

#include "data/game_data.h"
#include "data/player_data.h"
#include "engine/core/random.h"
#include "engine/text/date.h"
#include "foundation/clock.h"
#include "level/missions/mission_keys.h"
#include "level/missions/mission_panels.h"
#include "platform/bridge/remote_config.h"
#include "records/remote_settings.h"
#include "records/save_keys.h"
#include "records/text_formats.h"

namespace Drav::Gameplay::Missions {

static constexpr int MISSION_COOLDOWN_IN_SECONDS = 86400;

DESCRIBE(MissionsManager) {
  FIELDS(DistanceContainer, DamageContainer, TimeSpeedContainer, KnockDownPropsContainer, SurviveOnDerbyArenaContainer);
}
DESCRIBE(MissionDebugWindow) {}

std::vector<BaseContainer*> MissionsManager::Containers() {
  return {&DistanceContainer, &DamageContainer, &TimeSpeedContainer, &KnockDownPropsContainer,
          &SurviveOnDerbyArenaContainer};
}
BaseContainer& MissionsManager::FindContainer(const std::string& type) {
  for (BaseContainer* container : Containers())
    if (container->GetKey() == type) return *container;
  throw std::out_of_range("no kind of mission: " + type);
}

void MissionsManager::Initialize() {
  Data::ISaveProvider& saves = GameData::Current();
  IsDailyTargetsReached = saves.GetBool(GameConstants::SAVE_KEY_DAILY_MISSION_IS_REACHED, false);
  MaxDailyReward = RemoteConfig::Get(GameConstants::RC_NAME_DAILY_MISSION_MAX_REWARD_IN_DAY,
                                     GameConstants::RC_DEFAULT_DAILY_MISSION_MAX_REWARD_IN_DAY);
  AcriveButtonClaim = RemoteConfig::Get(GameConstants::RC_NAME_DAILY_MISSION_SHOW_BUTTON_CLAIM_REWARD,
                                        GameConstants::RC_DEFAULT_DAILY_MISSION_SHOW_BUTTON_CLAIM_REWARD);
  CurrentReceivedReward = saves.GetInt(GameConstants::SAVE_KEY_DAILY_MISSION_REWARD_RECEIVED, 0);
  CurrentIndexLevel = saves.GetInt(GameConstants::SAVE_KEY_DAILY_MISSION_LEVEL, 0);
  CurrentTypeMission = saves.GetString(GameConstants::SAVE_KEY_DAILY_MISSION_TYPE, "");
  for (BaseContainer* container : Containers()) container->Initialize();
  if (saves.GetBool(GameConstants::SAVE_KEY_DAILY_MISSION_WAITS_FOR_CLAIM, false)) Pay();  // the game was cut short
  if (IsDayPassed()) ResetMission(true);
  if (IsDailyTargetsReached || CurrentReceivedReward >= MaxDailyReward) return DailyMissionsReached();

  bool updated = false;
  for (BaseContainer* container : Containers()) updated |= container->IsUpdated;
  if (updated) ResetMission(false);
  StartOnceDriving().Detach();
}

engine::Task<void> MissionsManager::StartOnceDriving() {
  co_await engine::Until([] { return bool(engine::Ref(EntryPoint::Get<LevelManager>())->SelectedVehicle); });
  StartMissions();
}

bool MissionsManager::IsDayPassed() const {
  int64_t now = ServerClock::Timestamp();
  int64_t last =
      GameData::Current().GetLong(GameConstants::SAVE_KEY_DAILY_MISSION_TIMESTAMP, now - MISSION_COOLDOWN_IN_SECONDS);
  return now - last > MISSION_COOLDOWN_IN_SECONDS - 1 || last > now + ServerClock::Tolerance;
}

void MissionsManager::ResetMission(bool resetReceivedReward) {
  if (resetReceivedReward) CurrentReceivedReward = 0;
  IsDailyTargetsReached = false;
  DrawNext();
  Data::ISaveProvider& saves = GameData::Current();
  saves.SetBool(GameConstants::SAVE_KEY_DAILY_MISSION_IS_REACHED, false);
  saves.SetLong(GameConstants::SAVE_KEY_DAILY_MISSION_TIMESTAMP, ServerClock::Timestamp());
  SaveMission();
  saves.ForceSave();
}
void MissionsManager::SaveMission() const {
  Data::ISaveProvider& saves = GameData::Current();
  saves.SetInt(GameConstants::SAVE_KEY_DAILY_MISSION_REWARD_RECEIVED, CurrentReceivedReward);
  saves.SetInt(GameConstants::SAVE_KEY_DAILY_MISSION_LEVEL, CurrentIndexLevel);
  saves.SetString(GameConstants::SAVE_KEY_DAILY_MISSION_TYPE, CurrentTypeMission);
  saves.SetBool(GameConstants::SAVE_KEY_DAILY_MISSION_WAITS_FOR_CLAIM, false);
}
void MissionsManager::DailyMissionsReached() {
  IsDailyTargetsReached = true;
  GameData::Current().SetBool(GameConstants::SAVE_KEY_DAILY_MISSION_IS_REACHED, true);
  OnMissionChanged();
}

std::string MissionsManager::GetRandomType(const std::string& previousType) {
  std::vector<std::string> candidates;
  for (BaseContainer* container : Containers())
    if (container->Count() && container->GetKey() != previousType) candidates.push_back(container->GetKey());
  if (candidates.empty()) return FindContainer(previousType).Count() ? previousType : "";
  return candidates[size_t(engine::random.Range(0, int(candidates.size())))];
}
int MissionsManager::GetRandomIndex(const std::string& type, int previousIndex) {
  int length = int(FindContainer(type).Count());
  if (!length) throw std::out_of_range(fmt::format("length: 0, type: {}, previousIndex: {}", type, previousIndex));
  int index = engine::random.Range(0, length);
  return index == previousIndex ? (previousIndex + 1) % length : index;
}
bool MissionsManager::DrawNext() {
  bool any = false;
  for (BaseContainer* container : Containers()) any |= container->Count() > 0;
  if (!any) return false;
  CurrentTypeMission = GetRandomType(CurrentTypeMission);
  CurrentIndexLevel = GetRandomIndex(CurrentTypeMission, CurrentIndexLevel);
  return true;
}

std::shared_ptr<BaseHandler> MissionsManager::GetHandler(const std::string& key, int index) {
  Target& target = FindContainer(key).At(size_t(index));
  if (key == GameConstants::MISSION_KEY_DISTANCE) return std::make_shared<DistanceHandler>(target);
  if (key == GameConstants::MISSION_KEY_DAMAGE) return std::make_shared<DamageHandler>(target);
  if (key == GameConstants::MISSION_KEY_KNOCK_DOWN_PROPS) return std::make_shared<KnockDownPropsHandler>(target);
  if (key == GameConstants::MISSION_KEY_TIME_SPEED)
    return std::make_shared<TimeSpeedHandler>(dynamic_cast<TimeTarget&>(target));
  return std::make_shared<SurviveOnDerbyHandler>(target);
}

// False when the kind or the level of the saved mission no longer exists.
bool MissionsManager::IsCurrentKnown() {
  return std::ranges::any_of(Containers(), [this](BaseContainer* container) {
    return container->GetKey() == CurrentTypeMission && size_t(CurrentIndexLevel) < container->Count();
  });
}

void MissionsManager::StartMissions() {
  if (!IsCurrentKnown() && !DrawNext()) return;
  m_CurHandler = GetHandler(CurrentTypeMission, CurrentIndexLevel);
  m_CurHandler->OnComplete.Add(this, &MissionsManager::ProxyHandllerTargetReached);
  m_CurHandler->Initialize();
  OnMissionChanged();
}

void MissionsManager::ProxyHandllerTargetReached() {
  if (!AcriveButtonClaim || !engine::world.FindFirst<Ui::MissionPanel>())  // without a card nobody could claim it
    return HandelerTargetReached();
  GameData::Current().SetBool(GameConstants::SAVE_KEY_DAILY_MISSION_WAITS_FOR_CLAIM, true);
  OnMissionChanged();
}

int MissionsManager::Pay() {
  const int reward = IsCurrentKnown() ? GetReward(CurrentTypeMission, CurrentIndexLevel) : 0;
  PlayerData::Money().Add(reward, true);
  CurrentReceivedReward += reward;
  DrawNext();
  SaveMission();
  return reward;
}

void MissionsManager::HandelerTargetReached() {
  std::shared_ptr<BaseHandler> finished = std::exchange(m_CurHandler, nullptr);
  if (!finished) return;
  const int reward = Pay();
  finished->OnComplete.RemoveAll(this);
  finished->Dispose();
  engine::loop.Post([finished] {});  // it may be what called this function, and must last until it returns
  OnRewarded(reward);
  if (CurrentReceivedReward < MaxDailyReward)
    StartMissions();
  else
    DailyMissionsReached();
  GameData::Current().ForceSave();
}

void MissionsManager::OnUpdate() {
  auto handler = m_CurHandler;
  if (handler && handler->State == State::InProgress) handler->Tick();
}
void MissionsManager::OnDestroy() {
  if (!m_CurHandler) return;
  if (m_CurHandler->State == State::Completed) Pay();  // nobody can press its button any more
  m_CurHandler->Dispose();
}
void MissionsManager::TestComplete() {
  if (auto handler = m_CurHandler) handler->ChangeState(State::Completed);
}

void MissionDebugWindow::DrawDebug(engine::DebugGui& gui) {
  const engine::Ref missions = EntryPoint::Get<MissionsManager>();
  auto word = [](bool value) { return value ? "True" : "False"; };
  gui.Label("IsInitialized: {}", word(missions->IsInitialized()));
  gui.Label("IsDailyTargetsReached: {}", word(missions->IsDailyTargetsReached));
  gui.Label("AcriveButtonClaim: {}", word(missions->AcriveButtonClaim));
  gui.Label("MaxDailyReward: {}", missions->MaxDailyReward);
  gui.Label("CurrentReceivedReward: {}", missions->CurrentReceivedReward);
  gui.Label("CurrentTypeMission: {}", missions->CurrentTypeMission);
  gui.Label("SAVE_DAILY_MISSION_DATE: {}", datetime);
  if (gui.Button("updatetime")) {
    int64_t last = GameData::Current().GetLong(GameConstants::SAVE_KEY_DAILY_MISSION_TIMESTAMP, 0);
    datetime = fmt::format("{} {}",
                           engine::FormatDate(engine::DateTime::FromUnix(last), GameConstants::GAME_DATE_FORMAT), last);
  }
  if (gui.Button("TestComplete")) missions->TestComplete();
}

}  // namespace Drav::Gameplay::Missions
