/*
 * Turns saved counters into unlocked cars. A handler writes each new count to the save and
 * compares it with the target; once that is reached and the car isn't owned, it calls back to its
 * manager, which buys the car, saves and shows it. One manager belongs to a level, the other
 * persists across scenes and waits for the save to load. Handlers must be added before the quests
 * are activated.
 */
#include "level/challenges/vehicle_quests.h"

#include "app/loader.h"
#include "data/player_data.h"
#include "economy/universal_reward.h"
#include "engine/text/localization.h"
#include "level/challenges/challenge_handlers.h"
#include "level/challenges/hangar_parts.h"
#include "platform/statwell.h"
#include "records/save_keys.h"
#include "vehicle/gameplay_events.h"
#include "vehicle/vehicle_resource_container.h"

namespace Drav::Gameplay::Quests {

using Drav::VehicleManagment::Vehicle;
using Drav::VehicleManagment::VehicleResourceContainer;
using engine::LogError;
using engine::Translate;

static constexpr int QUEST_TARGET_GAZELLE = 250;
static constexpr int QUEST_TARGET_FORMULA1 = 10;
static constexpr int QUEST_TARGET_CHERNOBOG = 100;
static constexpr int QUEST_TARGET_BUS = 10;

// QuestData keeps a reference to its config, not a copy, so these have to live as long as the
// handlers do.
const IQuestConfig BusQuestData{QUEST_TARGET_BUS, Vehicles::vehicle_bus, "key_add_friends_{0}_{1}", "col_bus"};
const IQuestConfig ChernobogQuestData{QUEST_TARGET_CHERNOBOG, Vehicles::vehicle_chernobog,
                                      "key_perform_ramming_{0}_{1}", "col_chernobog"};
const IQuestConfig Formula1QuestData{QUEST_TARGET_FORMULA1, Vehicles::vehicle_formula1,
                                     "key_participate_in_race_{0}_{1}", "col_f1"};
const IQuestConfig GazelleQuestData{QUEST_TARGET_GAZELLE, Vehicles::vehicle_gazelle, "key_complete_quests_{0}_{1}",
                                    "col_gazel"};

DESCRIBE(BaseQuestManager) {}
DESCRIBE(GameplayQuestManager) {}

// The key ends in the enum's number, so renumbering Vehicles would cut players off from their
// saved progress.
std::string QuestData::Id() const { return GameConstants::SAVE_KEY_QUEST_ID + std::to_string(int(Config.Vehicle)); }
int QuestData::Progress() const { return GameData::Current().GetInt(Id(), 0); }
void QuestData::SetProgress(int value) const { GameData::Current().SetInt(Id(), value); }
std::string QuestData::DescriptionOnGarage() const {
  return engine::FormatText(Translate(Config.FormattedGarageDescTerm), Progress(), Config.Target);
}
engine::Task<bool> QuestData::IsClaimed(engine::CancelToken token) const {
  // Read before the wait: after it only locals are used, so this object needn't exist any more.
  Vehicles vehicle = Config.Vehicle;
  VehicleResourceContainer* container = co_await VehicleResourceContainer::GetContainerAsync();
  // False also stands for a cancelled or failed lookup, not just for a car that isn't owned.
  if (token.Cancelled()) co_return false;
  if (!container) {
    LogError("[IsClaimed] Container is null");
    co_return false;
  }
  std::string id = container->GetVehicleIdByType(vehicle);
  if (id.empty()) {
    LogError("[IsClaimed] Vehicle id is null");
    co_return false;
  }
  co_return container->IsPurchased(id);
}

std::string DescriptionOnGarage(Vehicles vehicle) {
  for (const IQuestConfig* config : {&BusQuestData, &ChernobogQuestData, &Formula1QuestData, &GazelleQuestData})
    if (config->Vehicle == vehicle) return QuestData(*config).DescriptionOnGarage();
  // The buggy has no IQuestConfig and keeps its progress under its own key, so the loop can't find
  // it.
  if (vehicle == RumpBuggyQuestData::Vehicle) return RumpBuggyQuestData::DescriptionOnGarage();
  LogError("[ButtonStartBuy] RebuildAsQuest: {}", engine::EnumText(vehicle));
  return "";
}

engine::Task<void> BaseHandler::ActivateAsync() {
  if (IsActive || IsCompleted) co_return;
  m_ActiveCts.Restart();
  // The check comes before subscribing: a save that reached the target without the car being given
  // gets it now, and a finished quest never starts to listen.
  co_await CheckAsync();
  if (IsCompleted) co_return;
  IsActive = true;
  OnActivate();
}

engine::Task<void> BaseHandler::CheckAsync() {
  if (IsCompleted || !m_Data.IsTargetReached()) co_return;
  // Set before the waits, so that counts arriving meanwhile can't start a second check and report
  // the car twice.
  IsCompleted = true;
  engine::CancelToken token = m_ActiveCts.Token();
  bool claimed = co_await m_Data.IsClaimed(token);
  if (!claimed) {
    // A target can be reached while a scene loads; the report waits until that is over.
    co_await engine::Until([] { return !SceneManagment::Loader::Instance().IsLoading(); }, token);
    if (m_OnComplete) m_OnComplete(m_Data.Config);
  }
  Deactivate();
}

void BaseHandler::Deactivate() {
  // A check that finished inside ActivateAsync ends here, since IsActive is still false.
  // IsCompleted then stays true, which makes ActivateAsync stop before OnActivate.
  if (!IsActive) return;
  m_ActiveCts.Cancel();
  IsCompleted = IsActive = false;
  m_OnComplete = nullptr;
  m_Subscriptions.Clear();
  OnDeactivate();
}

// Takes the total, not a step. With a target of 10, Count(9) is only saved, Count(10) is saved and
// starts the completion, and a Count(11) during the waits is dropped.
void BaseHandler::Count(int progress) {
  if (IsCompleted) return;  // the player is getting the car
  m_Data.SetProgress(progress);
  CheckAsync().Detach();
}

void ShowUnlockedVehicle(VehicleCofiguraton& config) { UniversalReward::ShowUnlockVehicle(&config, false); }

void BaseQuestManager::ActivateQuests() {
  for (const auto& quest : m_Quests) quest->ActivateAsync().Detach();
}
void BaseQuestManager::DeactivateQuests() {
  for (const auto& quest : m_Quests) quest->Deactivate();
}

// The config is taken by value because the coroutine runs on after its caller has returned. All
// lookups come before the first change, so a failed one leaves no event and no purchase behind.
engine::Task<void> BaseQuestManager::UnlockVehicle(IQuestConfig questConfig) {
  VehicleResourceContainer* container = co_await VehicleResourceContainer::GetContainerAsync();
  if (!container) {
    LogError("[UnlockVehicle] Container is null");
    co_return;
  }
  std::string id = container->GetVehicleIdByType(questConfig.Vehicle);
  if (id.empty()) {
    LogError("[UnlockVehicle] Vehicle id is null");
    co_return;
  }
  VehicleCofiguraton* config = co_await container->GetVehicleConfigByIdAsync(id, LifeToken());
  if (!config) {
    LogError("[UnlockVehicle] Vehicle config is null");
    co_return;
  }
  StatwellSender::SendEvent(questConfig.StatwellEventName);
  PlayerData::PurchaseVehicle(id);
  GameData::Current().ForceSave();
  ShowUnlockedVehicle(*config);
}

void GameplayQuestManager::Initialize() {
  Add<GameCompletedHandler>(GazelleQuestData);
  Add<DragRaceStartedHandler>(Formula1QuestData);
  Add<VehicleRamHandler>(ChernobogQuestData);
  ActivateQuests();
}

}  // namespace Drav::Gameplay::Quests

namespace Drav::Quests::Common {

DESCRIBE(CommonQuestManager) {}

void CommonQuestManager::OnCreate() {
  // A scene that brings another manager along must not count twice: the newcomer goes before it
  // has added any handler.
  if (engine::world.FindFirst<CommonQuestManager>() != this) return engine::world.Destroy(&Object());
  Object().Persist();
  InitilizeAsync().Detach();
}
engine::Task<void> CommonQuestManager::InitilizeAsync() {
  // Activation reads the progress at once, so the save has to be there first.
  co_await engine::Until([] { return GameData::IsInitialized(); });
  Add<Gameplay::Quests::FrendListHandler>(Gameplay::Quests::BusQuestData);
  ActivateQuests();
}

}  // namespace Drav::Quests::Common
