// The first chain of rewards, worked through from the gift to the car.
#include "garage/reward_chains/chain_panel.h"

#include "app/data_transfer.h"
#include "garage/testing_economy.h"
#include "vehicle/vehicle.h"

namespace Kelto::RewardChainSystem {

using namespace engine;
using namespace Drav;

TEST_CASE("a chain of rewards") {
  EconomyStage stage;
  auto controller = []() -> auto& { return EconomyStage::The<RewardChainController>(); };
  auto grid = []() -> auto& { return EconomyStage::The<RewardChainGridUIController>(); };
  auto button = []() -> auto& { return EconomyStage::The<RewardChainGridUIButtonShow>(); };
  auto quests = []() -> auto& { return EconomyStage::The<QuestController>(); };
  REQUIRE(controller().IsInitialized());
  RewardChainConfig& config = *controller().FindChainConfig("regular");
  auto chain = [&]() -> const RewardChainData& { return *controller().FindActiveChain(config); };
  using Type = QuestSystem::QuestMessageType;

  SUBCASE("pays money instead of a car that he has bought meanwhile") {
    PlayerData::PurchaseVehicle("81348e1ccb8543e5ab3fa49bc8dfdc51");
    const int before = PlayerData::Money().Get();
    config.Slots().back()->GiveRewards();
    CHECK(stage.TakeAll() == 1);
    CHECK(PlayerData::Money().Get() == before + 40000);
  }
  SUBCASE("is worked through in its window") {
    CHECK_FALSE(button().Object().Active());  // a beginner has only the story
    stage.FinishFirstChapter();
    stage.Wait(0.1f);
    CHECK(stage.Seen(button(), "notification"));
    stage.Push(button());
    CHECK(stage.TextOf(grid(), "buttonClose") == "To the garage");
    stage.Push(grid(), "slot1");
    CHECK(stage.TakeAll() == 1);
    CHECK(stage.Save->GetString(RewardChainController::SAVE_KEY, "") ==
          R"({"aC":[{"id":"regular","cSI":1,"cSS":1,"c":false}]})");
    CHECK_FALSE(stage.Seen(button(), "notification"));
    stage.Push(grid(), "slot3");  // its turn hasn't come, and it leads nowhere
    CHECK((grid().IsOpen() && !stage.EndAdvert()));
    stage.Push(grid(), "slot2");  // the quest isn't done: off to the town
    CHECK((!grid().IsOpen() && stage.Garage().PanelMode->IsOpen()));
    quests().SendMessage({Type::Distance, 5000});
    grid().Open();
    CHECK(stage.TextOf(grid(), "buttonClose") == "Back");
    CHECK(stage.TextOf(grid(), "textProgress") == "5 km / 10 km");
    std::string progress;
    for (auto& slot : controller().GetAllProgress(config)) progress += fmt::format("{} ", slot.progress);
    CHECK(progress == "1 0.5 0 0 0 0 ");

    stage.Return();
    CHECK(chain().currentSlotIndex == 1);
    quests().SendMessage({Type::Distance, 5000});
    CHECK(stage.Seen(button(), "notification"));
    grid().Open();
    stage.Push(grid(), "slot2");
    stage.TakeAll();
    stage.Push(grid(), "slot1");  // it is finished, and the next one's advert is for whoever presses that
    CHECK_FALSE(stage.EndAdvert());
    for (bool watched : {false, true}) {
      CHECK(chain().currentSlotStatus == RewardChainSlotStatus::Unlocked);
      stage.Push(grid(), "slot3");
      CHECK(stage.EndAdvert(watched));
    }
    stage.Push(grid(), "slot3");
    CHECK(stage.TakeAll() == 1);
    for (auto [type, amount] : {std::pair{Type::Drift, 5000}, {Type::MapQuestCompleted, 20}, {Type::Distance, 80000}}) {
      quests().SendMessage({type, amount});
      REQUIRE(chain().currentSlotStatus == RewardChainSlotStatus::ReadyToClaim);
      controller().Perform(config);
      stage.TakeAll();
    }
    CHECK(chain().completed);
    CHECK_FALSE(button().Object().Active());
    CHECK(PlayerData::IsPurchasedVehicle("81348e1ccb8543e5ab3fa49bc8dfdc51"));
    CHECK(quests().FindAllQuestsBySource(RewardChainController::QUESTS_SOURCE).size() == 4);
    stage.Return();
    CHECK(quests().FindAllQuestsBySource(RewardChainController::QUESTS_SOURCE).empty());
    grid().Open();
    CHECK((!grid().IsOpen() && !button().Object().Active()));
  }
  SUBCASE("a task that is done in the town leads there, and buys nothing on the way") {
    stage.FinishFirstChapter();
    PlayerData::Money().Set(1'000'000);
    stage.Wait(0.1f);
    stage.Push(button());
    stage.Push(grid(), "slot1");
    CHECK(stage.TakeAll() == 1);
    grid().Close();
    auto& cars = stage.Cars();
    const std::string own = cars.CurrentVehicle->Id();
    while (cars.CurrentConfig()->UnlockType != VehicleManagment::UnlockType::Purchasable) {
      cars.Next();
      stage.Wait(0.5f);
    }
    const int money = PlayerData::Money().Get();
    grid().Open();
    stage.Push(grid(), "slot2");
    CHECK(PlayerData::Money().Get() == money);
    CHECK(cars.CurrentVehicle->Id() == own);  // what he will drive
    CHECK(stage.Garage().PanelMode->IsOpen());
    CHECK(DataTransfer::SelectedVehicleId() == own);
  }
  SUBCASE("makes its quest anew when that was lost") {
    controller().Perform(config);
    quests().RemoveAllQuestsBySource(RewardChainController::QUESTS_SOURCE);
    CHECK(controller().UpdateActiveChain(config));
    CHECK(quests().FindAllQuestsBySource(RewardChainController::QUESTS_SOURCE).size() == 1);
    CHECK_FALSE(controller().UpdateActiveChain(config));
  }
  SUBCASE("opens by itself once a visit, but not in the first eight minutes") {
    CHECK_FALSE(grid().CanShowPopup());
    stage.Now += 479;
    CHECK_FALSE(grid().CanShowPopup());
    stage.Now += 1;
    CHECK(grid().CanShowPopup());
    grid().OpenAsPopup();
    CHECK_FALSE(grid().CanShowPopup());
  }
}

}  // namespace Kelto::RewardChainSystem
