// What quests ask of the garage, and others of quests.
#include "app/services.h"
#include "client/client.h"
#include "economy/privileges.h"
#include "economy/universal_reward.h"
#include "garage/vehicle_selection.h"
#include "level/ui/ui_controller_input.h"
#include "quests/achievements/achievements_controller.h"
#include "quests/bridges/event_bridge.h"
#include "quests/challenges/vehicle_quests.h"
#include "quests/map/inter_quest_panel.h"
#include "quests/panels/quests_garage_panel.h"
#include "quests/quest_services.h"
#include "tournaments/tournaments_controller.h"

namespace Drav {

static Kelto::AchievementsSystem::AchievementsController* ReadyAchievements() {
  auto* achievements = engine::world.FindFirst<Kelto::AchievementsSystem::AchievementsController>();
  return achievements && achievements->IsInitialized() ? achievements : nullptr;
}

void ConnectQuests() {
  using Kelto::QuestSystem::QuestRewardType;
  using Kelto::QuestSystem::questServices;
  questServices.MultipliedSoft = PrivilegePremiumHelper::GetMultipliedSoft;
  questServices.MultipliedHard = PrivilegePremiumHelper::GetMultipliedHard;
  questServices.ShowReward = [](QuestRewardType currency, int amount) {
    currency == QuestRewardType::Soft ? UniversalReward::ShowAddMoney(amount)
                                      : UniversalReward::ShowAddCrystals(amount);
  };
  using Kelto::EventBridges::TournamentScores, Kelto::TournamentsSystem::TournamentsController;
  TournamentScores::IncreaseScore = [](std::string_view type, int64_t value) {
    auto* tournaments = EntryPoint::Get<TournamentsController>();
    if (auto known = engine::ParseEnum<Kelto::TournamentsSystem::TournamentType>(type); known && tournaments)
      tournaments->IncreaseScore(*known, value);
  };
  TournamentScores::TrySetMaxScore = [](std::string_view type, int64_t value) {
    auto* tournaments = EntryPoint::Get<TournamentsController>();
    if (auto known = engine::ParseEnum<Kelto::TournamentsSystem::TournamentType>(type); known && tournaments)
      tournaments->TrySetMaxScore(*known, value);
  };
  services.HasReadyAchievements = [] {
    auto* achievements = ReadyAchievements();
    return achievements &&
           achievements->HasReadyToClaimAchievements(Kelto::AchievementsSystem::AchievementFilter::ReadyToClaim);
  };
  services.OnHasReadyAchievementsChanged = [] {
    auto* achievements = ReadyAchievements();
    return achievements ? &achievements->OnHasReadyToClaimChanged : nullptr;
  };
  Gameplay::UI::UiControllerInput::OtherPanels.push_back([] {
    auto* reward = engine::world.FindFirst<Kelto::QuestSystem::InterQuestPanel>();
    return reward && reward->IsShown();
  });
  Garage::UI::VehicleSelectionManager::QuestDescription = [](VehicleManagment::VehicleCofiguraton& vehicle) {
    return Gameplay::Quests::DescriptionOnGarage(vehicle.Vehicle);
  };
}

}  // namespace Drav
