// The first chain of rewards, worked through from the gift to the car.
#include <doctest/doctest.h>

#include "economy/reward_chains/chain_panel.h"
#include "garage/testing.h"

namespace Kelto::RewardChainSystem {

using namespace engine;
using namespace Drav;

TEST_CASE("a chain of rewards") {
  Garage::GarageStage stage;
  // Looked up on each call and not kept, because stage.Enter() below sets up the garage again.
  auto controller = [] { return world.FindFirst<RewardChainController>(); };
  auto wait = [&] {
    // Gives up after 100 waits of 0.05, and REQUIRE then ends the test before later lines use a
    // controller that isn't ready.
    for (int i = 0; i < 100 && !controller()->IsInitialized(); ++i) stage.Wait(0.05f);
    REQUIRE(controller()->IsInitialized());
  };
  wait();
  world.FindFirst<PrivilegeManager>()->GrantPrivilegePermanent(PrivilegeType::NoAds);  // adverts pay at once
  RewardChainConfig& config = *controller()->FindChainConfig("first steps");
  auto chain = [&]() -> const RewardChainData& { return *controller()->FindActiveChain(config); };
  auto take = [&] {
    // Waits before the first check, so a reward panel has time to appear, then uses it until none
    // is active.
    for (stage.Wait(0.1f); UniversalReward::IsActive(); stage.Wait(0.1f)) UniversalReward::Panel()->Use();
    stage.Wait(1.2f);
  };
  auto quests = [] { return world.FindFirst<QuestController>(); };
  using Type = QuestSystem::QuestMessageType;

  CHECK(chain().currentSlotStatus == RewardChainSlotStatus::ReadyToClaim);
  controller()->Perform(config);
  take();
  CHECK(chain().currentSlotIndex == 1);
  controller()->Perform(config);  // the quest isn't done
  CHECK(chain().currentSlotIndex == 1);
  quests()->SendMessage({Type::Distance, 1500});
  // 1500 is half of the target. The other 1500, sent after entering the garage again, finishes the
  // quest, which shows that progress was kept.
  CHECK(controller()->GetProgressForSlot(config, 1).progress == doctest::Approx(0.5f));

  stage.Enter();  // as after a drive
  wait();
  CHECK(chain().currentSlotIndex == 1);
  quests()->SendMessage({Type::Distance, 1500});
  CHECK(chain().currentSlotStatus == RewardChainSlotStatus::ReadyToClaim);
  controller()->Perform(config);
  take();
  controller()->Perform(config);  // the advert
  CHECK(chain().currentSlotStatus == RewardChainSlotStatus::ReadyToClaim);
  // The advert only made the slot ready; this second call claims it.
  controller()->Perform(config);
  take();
  for (auto [type, amount] : {std::pair{Type::Drift, 500}, {Type::MapQuestCompleted, 2}, {Type::Distance, 25000}}) {
    quests()->SendMessage({type, amount});
    REQUIRE(chain().currentSlotStatus == RewardChainSlotStatus::ReadyToClaim);
    controller()->Perform(config);
    take();
  }
  CHECK(chain().completed);
  CHECK(PlayerData::IsPurchasedVehicle("81348e1ccb8543e5ab3fa49bc8dfdc51"));
  // The distance quest and the three of the loop are still there, since cleanup runs only when the
  // controller begins. After the next Enter it finds the chain completed and removes them.
  CHECK(quests()->FindAllQuestsBySource(RewardChainController::QUESTS_SOURCE).size() == 4);
  stage.Enter();
  wait();
  CHECK(quests()->FindAllQuestsBySource(RewardChainController::QUESTS_SOURCE).empty());
  CHECK_FALSE(world.FindFirst<RewardChainGridUIController>()->IsValid());
}

}  // namespace Kelto::RewardChainSystem
