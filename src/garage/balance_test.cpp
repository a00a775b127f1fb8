// The economy as a whole, on the real content: the figures of docs/shop.md.
#include "app/data_transfer.h"
#include "economy/gacha/wheel_of_fortune.h"
#include "economy/gift_panel.h"
#include "economy/not_enough_currency_panel.h"
#include "economy/shop/shop_manager.h"
#include "engine/core/log.h"
#include "foundation/utility.h"
#include "garage/button_ad_money.h"
#include "garage/daily_rewards.h"
#include "garage/offers/prize_panel.h"
#include "garage/panels/fitting_niki_panel.h"
#include "garage/testing_economy.h"
#include "garage/upgrades.h"
#include "level/quests/inter_quest_panel.h"
#include "level/quests/map_quest_points.h"
#include "net/wire/game_event_records.h"
#include "platform/bridge/remote_config.h"
#include "recipes/town.h"
#include "records/constants.h"

namespace Drav::Garage {
namespace {

using namespace Kelto::QuestSystem;
using namespace Kelto::ShopSystem;
using engine::Vec3;
using engine::world;
using Kelto::GachaSystem::WheelOfFortuneController;

constexpr int HourOfJobs = 60000;

int Worth() {
  return PlayerData::Money().Get() + int(GameConstants::EXCHANGE_RATE_MONEY_TO_CRYSTALS) * PlayerData::Crystals().Get();
}

// The money and crystals of a mean spin, for a player who has won all that can be won only once.
float MeanSpin() {
  auto& wheel = EconomyStage::The<WheelOfFortuneController>();
  constexpr int spins = 4000;
  engine::random = engine::Random(5);
  int before = Worth();
  for (int i = 0; i < spins; ++i)
    for (const Reward& prize : wheel.GetPreparedGachaPool(false, true)->FinalRewards()->Rewards())
      if (!prize.As<Kelto::RewardSystem::RewardPrivilege>()) prize.GiveOutReward();
  return float(Worth() - before) / spins;
}

// A new player who follows the story and takes the nearest job. His car is put from place to place, and the clock goes
// on by what the way there takes on the streets.
class Beginner {
 public:
  int Seconds = 0, Jobs = 0, JobSeconds = 0, JobPay = 0;
  std::vector<int> Purchases;  // the minutes of the first upgrade, and of each car

  Beginner() {
    m_Stage.UseShippedSettings();
    PlayerData::Money().Set(GameConstants::PLAYER_STARTING_MONEY);
    m_Stage.Wait(1);
    Write("start");
    DriveOut();
  }
  void PlayOn() {
    if (Seconds - m_Refuelled > 540 || StoryStep() == "story_fuel") Refuel();
    if (StoryStep() == "story_drift") Do(*Quests().FindSingleQuestConfig("story_drift"));
    DoJob(NextJob());
    if (PlayerData::Money().Get() + Unclaimed() >= NextPrice()) GoShopping();
  }

 private:
  static constexpr float Speed = 45 / 3.6f;
  static QuestController& Quests() { return EconomyStage::The<QuestController>(); }
  static std::string StoryStep() { return Quests().FindMultiQuestInstance("story")->CurrentGoalInstance()->UniqueID(); }
  static std::vector<QuestInstance*> Waiting() {
    std::vector<QuestInstance*> waiting;
    for (auto* config : engine::content.FindAll<QuestConfig>())
      if (QuestInstance* quest = Quests().FindAnyQuestInstance(config); quest && quest->CanClaimReward())
        waiting.push_back(quest);
    return waiting;
  }
  static int Unclaimed() {
    int sum = 0;
    for (QuestInstance* quest : Waiting())
      if (quest->Config()->RewardType() == QuestRewardType::Soft) sum += quest->Config()->GetFinalReward();
    return sum;
  }
  void Write(const std::string& what) const {
    fmt::print("{:3}:{:02}  {:<34} {:>7} money {:>4} crystals\n", Seconds / 60, Seconds % 60, what,
               PlayerData::Money().Get(), PlayerData::Crystals().Get());
  }

  void DriveOut() {
    m_Cars = m_Stage.Cars().VehicleConfigs;
    DataTransfer::SetSceneMode(SceneMode::Single);
    engine::Loading town = engine::content.LoadScene("scenes/town");
    while (!town.Done()) world.Frame(0.02);
    m_Stage.Wait(2);
    m_At = EntryPoint::Get<LevelManager>()->SelectedVehicle->Object().Position();
  }
  float WayTo(Vec3 place) const {
    std::vector<Vec3> line = EconomyStage::The<engine::Town>().Drive({{m_At.x, m_At.z}, {place.x, place.z}}, 0);
    float metres = 0;
    for (size_t i = 1; i < line.size(); ++i) metres += Distance(line[i - 1], line[i]);
    float straight = Distance(m_At, place);
    return straight < 130 ? straight : std::max(straight, metres);  // across a square
  }
  void DriveTo(Vec3 place) {
    float metres = WayTo(place);
    Seconds += int(metres / Speed);
    Quests().SendMessage({QuestMessageType::Distance, int(metres)});
    EntryPoint::Get<LevelManager>()->VehicleMoveTo(place + Vec3{0, 0.4f, 0}, {});
    m_Stage.Wait(0.1f);
    m_At = place;
  }
  void Refuel() {
    PlayerData::Money().TrySpend(GameConstants::GASOLINE_STATION_COST);
    Quests().SendMessage({QuestMessageType::Refual, 1});
    m_Refuelled = Seconds += 30;
  }
  void Do(const SingleQuestConfig& goal) {
    using enum QuestMessageType;
    QuestMessage done = goal.GetMessageForComplete();
    done.intValue = goal.TargetValue();
    if (done.type == ReachedPoint) {
      for (auto* point : world.FindAll<MapQuestTriggerPoint>())
        if (point->Quest() == &goal) DriveTo(point->Object().Position());
      return;
    }
    if (done.type == PropKnockdown)
      done.parameters = {{QuestMessageParameterType::PropType, "Crate"},
                         {QuestMessageParameterType::IsPropKnockdownAfterRecovery, false}};
    if (done.type == RepairCar) PlayerData::Money().TrySpend(500);
    Seconds += done.type == Distance ? int(float(done.intValue) / Speed) : 40;
    EntryPoint::Get<LevelManager>()->VehicleMoveTo(m_At + Vec3{0, 30, 0}, {});  // out of the ring
    m_Stage.Wait(0.1f);
    Quests().SendMessage(done);
  }

  MapQuestEntryPoint& NextJob() const {
    MapQuestEntryPoint* next = nullptr;
    for (auto* ring : world.FindAll<MapQuestEntryPoint>()) {
      const MapQuestConfig& job = *ring->Config();
      if (!EconomyStage::The<MapQuestController>().CanStartQuest(&job)) continue;
      if (StoryStep() == "story_" + job.UniqueID()) return *ring;
      if (job.MultiQuest()->Quests()[0]->MessageRule().ReceivingType() == QuestMessageType::MaxSpeed &&
          job.MultiQuest()->Quests()[0]->TargetValue() > 160)
        continue;
      if (!next || WayTo(ring->Object().Position()) < WayTo(next->Object().Position())) next = ring;
    }
    REQUIRE(next);
    return *next;
  }
  void DoJob(MapQuestEntryPoint& ring) {
    const MultiQuestConfig& job = *ring.Config()->MultiQuest();
    int start = Seconds;
    DriveTo(ring.Object().Position());
    REQUIRE(ring.TryStartQuest());
    m_Stage.Wait(0.1f);
    for (const auto& goal : job.Quests()) Do(*goal);
    REQUIRE_MESSAGE(!EconomyStage::The<MapQuestController>().CurrentStartedQuest(), job.UniqueID());
    EconomyStage::The<InterQuestPanel>().Close();
    m_Stage.Wait(0.1f);
    Seconds += 15;  // he reads, and finds his way
    ++Jobs;
    JobSeconds += Seconds - start;
    JobPay += job.GetFinalReward();
    Write(job.Name());
  }

  int NextPrice() const {
    return Purchases.empty() ? m_Cars[0]->UpdateConfig->GetPrice(UpgradeType::EngineNitro, 1)
                             : m_Cars[Purchases.size()]->Price();
  }
  void GoShopping() {
    DataTransfer::Clear();
    m_Stage.Return();
    m_Stage.Wait(1);
    while (!Waiting().empty()) {
      Quests().TryClaimReward(Waiting()[0], false);
      m_Stage.Wait(0.05f);
    }
    Write("garage: rewards of quests");
    int after = PlayerData::Money().Get() - NextPrice();
    if (Purchases.empty()) {
      m_Stage.Push(*m_Stage.Garage().PanelMain->ButtonUpgrade);
      m_Stage.Push(*EconomyStage::The<Upgrade::UI::UpgradePanel>().ButtonUse);
    } else {
      m_Stage.Push(*m_Stage.Garage().PanelMain->ButtonNextVehicle);
      m_Stage.Push(*m_Stage.Garage().PanelMain->ButtonPlay);
      m_Stage.TakeAll();
    }
    REQUIRE(PlayerData::Money().Get() == after);
    Write(Purchases.empty() ? "buys an upgrade" : "buys " + engine::Translate(m_Cars[Purchases.size()]->Name));
    Purchases.push_back(Seconds / 60);
    m_Refuelled = Seconds += 60;
    DriveOut();
  }

  EconomyStage m_Stage;
  engine::Replaced<int64_t()> m_Clock{ServerClock::DeviceTime, [this] { return EconomyStage::Friday + Seconds; }};
  std::vector<engine::Ref<VehicleManagment::VehicleCofiguraton>> m_Cars;
  Vec3 m_At;
  int m_Refuelled = 0;
};

}  // namespace

TEST_CASE("no exchange gains anything, and none counts as earned") {
  EconomyStage stage;
  PlayerData::Money().Set(5'000'000);
  PlayerData::Crystals().Set(200'000);
  int earned = 0, exchanges = 0;
  engine::Connections listening;
  for (auto* wallet : {&PlayerData::Money(), &PlayerData::Crystals()})
    listening += wallet->OnEarn.Add([&](int amount) { earned += amount; });

  // As no single step gains, no round of them does.
  for (ShopItem* item : engine::content.FindAll<ShopItem>()) {
    ShopItemPayment& payment = item->Payment();
    if (item->UniqueID().empty() || payment.PaymentType() != ShopItemPaymentType::Currency) continue;
    CAPTURE(item->UniqueID());
    int before = Worth();
    REQUIRE(payment.GetCurrency()->TrySpend(payment.CurrencyCost()));
    int paid = before - Worth();
    for (const Reward& reward : item->Reward().Rewards().RewardItems())
      if (reward.IsNumericReward()) reward.GiveOutReward();
    CHECK(Worth() <= before);
    if (item->UniqueID().starts_with("money_") || item->UniqueID().starts_with("crystals_")) {
      CHECK(before - Worth() <= paid / 5);  // nor is a card much worse than the dialog beside it
      ++exchanges;
    }
  }
  CHECK(exchanges == 7);
  for (int missing : {1, 25, 26, 48000}) {
    int before = Worth();
    Drav::UI::Common::NotEnoughCurrencyPanel::SwapGemsToMoney(missing, Utility::MoneyToCrystals(missing));
    CHECK((Worth() <= before && Worth() > before - 25));
  }
  CHECK(2 * MeanSpin() < float(25 * stage.The<WheelOfFortuneController>().CostSpin()));  // a bought spin pays double
  CHECK(earned == 0);
}

TEST_CASE("an hour of adverts, gifts and the wheel pays less than half an hour of jobs; one of events about an hour") {
  EconomyStage stage;
  stage.UseShippedSettings();
  stage.Return();
  int before = Worth();
  auto& button = stage.The<UI::ButtonAdMoney>();
  for (int advert = 0; advert < 3600 / 6; ++advert) button.GiveReward();  // five seconds each, and one between two
  stage.The<Drav::UI::GiftPanel>().Claim();
  stage.The<PrivilegeManager>().GrantPrivilegePermanent(PrivilegeType::NoAds);  // so that the rest takes no time
  for (int i = 0; i < 10; ++i) {
    stage.The<Drav::UI::PrizePanel>().StartClaimCurrentReward();
    for (ShopItem* item : engine::content.FindAll<ShopItem>())
      if (!item->UniqueID().empty() && item->Payment().PaymentType() != ShopItemPaymentType::Currency &&
          item->CanBeBought())
        item->TryPurchase();
    stage.TakeAll();
  }
  int hour = Worth() - before, money = 0, crystals = 0;
  Gameplay::UI::FittingNikiPanel::GetRewards(money, crystals);
  hour += money + 25 * crystals;
  const auto& week = engine::content.Find<DailyRewards::Data::DailyRewardData>("garage/daily rewards")->Rewards;
  for (const auto& day : week)
    hour += day.Value * (day.Type == DailyRewards::Data::RewardType::Money ? 1 : 25) / int(week.size());
  auto& wheel = stage.The<WheelOfFortuneController>();
  hour += int(float(wheel.GetRemainedFreeSpins() + 2 * wheel.GetRemainedAdSpins()) * MeanSpin());
  MESSAGE("the day's best hour without driving: ", hour);
  CHECK(hour < HourOfJobs / 2);

  const auto& kind = Multiplayer::Common::GameEvents::Const::DEFAULT_SETUP().Events.at(0);
  int round = RemoteConfig::Get("ge_cooldown_between_events", 0) + kind.DurationPreparation + kind.DurationGameplay;
  for (const char* place : {"ge_reward_first_place", "ge_reward_third_place"})
    CHECK(RemoteConfig::Get(place, 0) * 3600 / round == doctest::Approx(HourOfJobs).epsilon(0.15));
  CHECK(RemoteConfig::Get("ge_reward_other_places", 0) * 3600 / round < HourOfJobs / 5);  // for standing by
}

TEST_CASE("the first hour: an upgrade after five minutes, a car after twenty, and the next within the hour") {
  Beginner player;
  const size_t wanted = std::getenv("KERBSIDE_TEST_LONG") ? 4 : 2;
  while (player.Purchases.size() < wanted && player.Seconds < 3 * 3600) player.PlayOn();
  REQUIRE(player.Purchases.size() == wanted);
  const std::pair<int, int> minutes[] = {{3, 8}, {15, 26}, {50, 90}, {85, 150}};
  for (size_t i = 0; i < wanted; ++i) {
    CHECK(player.Purchases[i] >= minutes[i].first);
    CHECK(player.Purchases[i] <= minutes[i].second);
  }
  CHECK(player.JobPay * 3600.0 / player.JobSeconds == doctest::Approx(HourOfJobs).epsilon(0.2));
}

}  // namespace Drav::Garage
