#include "level/challenges/vehicle_quests.h"

#include "app/loader.h"
#include "data/constants.h"
#include "data/player_data.h"
#include "economy/universal_reward.h"
#include "engine/text/localization.h"
#include "level/challenges/hangar_parts.h"
#include "level/quests/map_quests.h"
#include "platform/statwell.h"
#include "social/chat/chat.h"
#include "social/chat/people_modules.h"
#include "vehicle/gameplay_events.h"
#include "vehicle/vehicle_resource_container.h"

namespace Drav::Gameplay::Quests {

using Constants::GameConstants;
using Drav::VehicleManagment::Vehicle;
using Drav::VehicleManagment::VehicleResourceContainer;
using engine::LogError;
using engine::Translate;
using TesselChat::Modules::Friends::FriendsModule;
using TesselChat::Modules::Friends::UserList;

const IQuestConfig BusQuestData{GameConstants::QUEST_TARGET_BUS, Vehicles::vehicle_bus, "key_add_friends_{0}_{1}",
                                "col_bus"};
const IQuestConfig ChernobogQuestData{GameConstants::QUEST_TARGET_CHERNOBOG, Vehicles::vehicle_chernobog,
                                      "key_perform_ramming_{0}_{1}", "col_chernobog"};
const IQuestConfig Formula1QuestData{GameConstants::QUEST_TARGET_FORMULA1, Vehicles::vehicle_formula1,
                                     "key_participate_in_race_{0}_{1}", "col_f1"};
const IQuestConfig GazelleQuestData{GameConstants::QUEST_TARGET_GAZELLE, Vehicles::vehicle_gazelle,
                                    "key_complete_quests_{0}_{1}", "col_gazel"};

DESCRIBE(BaseQuestManager) {}
DESCRIBE(GameplayQuestManager) {}

// ---- What is kept ----

std::string QuestData::Id() const { return GameConstants::SAVE_KEY_QUEST_ID + std::to_string(int(Config.Vehicle)); }
int QuestData::Progress() const { return GameData::Current().GetInt(Id(), 0); }
void QuestData::SetProgress(int value) const { GameData::Current().SetInt(Id(), value); }
std::string QuestData::DescriptionOnGarage() const {
  return engine::FormatText(Translate(Config.FormattedGarageDescTerm), Progress(), Config.Target);
}
engine::Task<bool> QuestData::IsClaimed(engine::CancelToken token) const {
  Vehicles vehicle = Config.Vehicle;
  VehicleResourceContainer* container = co_await VehicleResourceContainer::GetContainerAsync();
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
  if (vehicle == RumpBuggyQuestData::Vehicle) return RumpBuggyQuestData::DescriptionOnGarage();
  LogError("[ButtonStartBuy] RebuildAsQuest: {}", engine::EnumText(vehicle));
  return "";
}

// ---- Counting ----

engine::Task<void> BaseHandler::ActivateAsync() {
  if (IsActive || IsCompleted) co_return;
  m_ActiveCts.Restart();
  co_await CheckAsync();
  if (IsCompleted) co_return;
  IsActive = true;
  OnActivate();
}

engine::Task<void> BaseHandler::CheckAsync() {
  if (IsCompleted || !m_Data.IsTargetReached()) co_return;
  IsCompleted = true;
  engine::CancelToken token = m_ActiveCts.Token();
  bool claimed = co_await m_Data.IsClaimed(token);
  if (!claimed) {
    co_await engine::Until([] { return !SceneManagment::Loader::Instance().IsLoading(); }, token);
    if (m_OnComplete) m_OnComplete(m_Data.Config);
  }
  Deactivate();
}

void BaseHandler::Deactivate() {
  if (!IsActive) return;
  m_ActiveCts.Cancel();
  IsCompleted = IsActive = false;
  m_OnComplete = nullptr;
  m_Subscriptions.Clear();
  OnDeactivate();
}

void BaseHandler::Count(int progress) {
  if (IsCompleted) return;  // the last one is being looked at
  m_Data.SetProgress(progress);
  CheckAsync().Detach();
}

engine::Task<void> FrendListHandler::InitializeAsync() {
  co_await engine::Until([] { return TesselChat::Chat::IsInitialized; });
  if (!IsActive) co_return;
  auto& friends = TesselChat::Chat::GetModule<FriendsModule>();
  m_Subscriptions += friends.OnFriendsUpdate.Add(this, [this](const UserList& list) { Count(int(list.size())); });
}

void GameCompletedHandler::OnActivate() {
  auto* quests = engine::world.FindFirst<Kelto::QuestSystem::MapQuestController>();
  if (!quests) return LogError("[T] QuestController not found");
  m_Subscriptions += quests->OnEndQuestSuccess.Add(this, [this](bool completed) {
    if (completed) Count(m_Data.Progress() + 1);
  });
}

void VehicleRamHandler::OnActivate() {
  engine::Ref<LevelManager> level = EntryPoint::Get<LevelManager>();
  if (!level) return LogError("[T] LevelManager not found");
  m_Subscriptions +=
      level->GetOrAddCollisionTracker().OnCollisionInitiated.Add(this, [this, level](engine::Collider* other) {
        Vehicle* vehicle = level && other ? level->FindVehicle(other, true) : nullptr;
        if (vehicle && !level->IsPlayerVehicle(*vehicle)) Count(m_Data.Progress() + 1);
      });
}

void DragRaceStartedHandler::OnActivate() {
  m_Subscriptions += Events::GameplayEvents::OnDragRaceStarterd.Add(this, [this] { Count(m_Data.Progress() + 1); });
}

// ---- Unlocking ----

void ShowUnlockedVehicle(VehicleCofiguraton& config) { UniversalReward::ShowUnlockVehicle(&config, false); }

void BaseQuestManager::ActivateQuests() {
  for (const auto& quest : m_Quests) quest->ActivateAsync().Detach();
}
void BaseQuestManager::DeactivateQuests() {
  for (const auto& quest : m_Quests) quest->Deactivate();
}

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
  if (engine::world.FindFirst<CommonQuestManager>() != this) return engine::world.Destroy(&Object());
  Object().Persist();
  InitilizeAsync().Detach();
}
engine::Task<void> CommonQuestManager::InitilizeAsync() {
  co_await engine::Until([] { return GameData::IsInitialized(); });
  Add<Gameplay::Quests::FrendListHandler>(Gameplay::Quests::BusQuestData);
  ActivateQuests();
}

}  // namespace Drav::Quests::Common
