// What quests ask of the garage, and others of quests.
#include "app/services.h"
#include "client/client.h"
#include "economy/privileges.h"
#include "economy/universal_reward.h"
#include "garage/vehicle_selection.h"
#include "level/challenges/vehicle_quests.h"
#include "level/quests/inter_quest_panel.h"
#include "level/ui/ui_controller_input.h"
#include "quests/quest_services.h"

namespace Drav {

void ConnectQuests() {
  using Kelto::QuestSystem::QuestRewardType;
  using Kelto::QuestSystem::questServices;
  questServices.MultipliedSoft = PrivilegePremiumHelper::GetMultipliedSoft;
  questServices.MultipliedHard = PrivilegePremiumHelper::GetMultipliedHard;
  questServices.ShowReward = [](QuestRewardType currency, int amount) {
    currency == QuestRewardType::Soft ? UniversalReward::ShowAddMoney(amount)
                                      : UniversalReward::ShowAddCrystals(amount);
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
