// Tests the whole economy with the real content: the figures of docs/shop.md.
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
#include "recipes/road_graph.h"
#include "recipes/town.h"
#include "records/prices.h"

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

// The value of an average spin, for a player who has already won everything that can be won only once.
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

// Plays a new player who follows the story and takes the nearest job. The test moves his car from place to place, and
// the clock goes on by the time that the drive would take.
class Beginner {
 public:
  int Seconds = 0, Jobs = 0, JobSeconds = 0, JobPay = 0;
  std::vector<int> Purchases;  // the minutes of the first upgrade, and of each car

  // If `inRooms`, the player takes part in each event there, and comes in second.
  explicit Beginner(bool inRooms = false) : m_IsInRooms(inRooms) {
    m_Stage.UseShippedSettings();
    PlayerData::Money().Set(GameConstants::PLAYER_STARTING_MONEY);
    m_Stage.Wait(1);
    Write("start");
    DriveOut();
  }
  size_t CarsForMoney() const {
    return size_t(std::ranges::count_if(m_Cars, [](const auto& car) {
      return car->UnlockType == Drav::VehicleManagment::UnlockType::Purchasable &&
             car->TypeCurrency == TypeCurrency::Soft;
    }));
  }
  const std::string& CarName(size_t index) const { return m_Cars.at(index)->Name; }
  void PlayOn() {
    if (m_IsInRooms && Seconds >= m_NextEvent) TakePartInEvent();
    if (Seconds - m_Refuelled > 540 || StoryStep() == "story_fuel") Refuel();
    if (StoryStep() == "story_drift") Do(*Quests().FindSingleQuestConfig("story_drift"));
    DoJob(NextJob());
    const bool isTime = !Purchases.empty() || StoryStep() == "story_upgrade";
    if (isTime && PlayerData::Money().Get() + Unclaimed() >= NextPrice()) GoShopping();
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
    for (int i = 0; i < 100 && !EntryPoint::Get<LevelManager>()->HasSelectedVehicle(); ++i) {
      m_Stage.EndAdvert();  // an advert pauses the town
      m_Stage.Wait(0.1f);
    }
    m_Stage.Wait(1);
    REQUIRE(EntryPoint::Get<LevelManager>()->HasSelectedVehicle());
    m_Streets.emplace(EconomyStage::The<engine::Town>().Plan());
    m_At = EntryPoint::Get<LevelManager>()->SelectedVehicle->Object().Position();
  }
  float WayTo(Vec3 place) const {
    std::vector<Vec3> line = m_Streets->Drive({{m_At.x, m_At.z}, {place.x, place.z}}, 0);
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
  void TakePartInEvent() {
    const auto& kind = Multiplayer::Common::GameEvents::Const::DEFAULT_SETUP().Events.at(0);
    Seconds += kind.DurationGameplay;
    m_NextEvent = Seconds + RemoteConfig::Get("ge_cooldown_between_events", 0) + kind.DurationPreparation;
    PlayerData::Money().Add(RemoteConfig::Get("ge_reward_second_place", 0), true);
    Write("an event: second place");
  }
  void Refuel() {
    PlayerData::Money().TrySpend(GameConstants::GASOLINE_STATION_COST);
    Quests().SendMessage({QuestMessageType::Refual, 1, {{QuestMessageParameterType::FuelType, "Gasoline"}}});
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
    if (done.type == MaxSpeed) done.parameters = {{QuestMessageParameterType::Region, "region_quays"}};
    if (done.type == Refual) done.parameters = {{QuestMessageParameterType::FuelType, "Gasoline"}};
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
      const SingleQuestConfig& first = *job.MultiQuest()->Quests()[0];
      if (first.MessageRule().ReceivingType() == QuestMessageType::MaxSpeed && first.TargetValue() > 160) {
        if (float(first.TargetValue()) < TopSpeed()) return *ring;  // no other job pays better
        continue;
      }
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
    Seconds += 15;  // time for reading and for finding the way
    ++Jobs;
    JobSeconds += Seconds - start;
    JobPay += job.GetFinalReward();
    Write(job.Name());
  }

  float TopSpeed() const {            // the top speed of his fastest car, in km/h
    constexpr float reached = 0.57f;  // of the speed at which its engine gives up
    float fastest = 0;
    for (size_t i = 0; i < std::max<size_t>(Purchases.size(), 1); ++i)
      fastest = std::max(fastest, m_Cars[i]->PhysicsDefault->Engine.SpeedLimitKilometersPerHour);
    return fastest * reached;
  }
  int NextPrice() const {
    return Purchases.empty() ? m_Cars[0]->UpdateConfig->GetPrice(UpgradeType::EngineNitro, 1)
                             : m_Cars[Purchases.size()]->Price();
  }
  void GoShopping() {
    DataTransfer::Clear();
    m_Stage.Return();
    m_Stage.EndAdvert();  // one comes now and then, and holds the garage up
    m_Stage.Wait(1);
    while (!Waiting().empty()) {
      Quests().TryClaimReward(Waiting()[0], false);
      m_Stage.Wait(0.05f);
    }
    m_Stage.TakeAll();  // takes all rewards, also a car that he has earned
    Write("garage: rewards of quests");
    int after = PlayerData::Money().Get() - NextPrice();
    if (Purchases.empty()) {
      m_Stage.Push(*m_Stage.Garage().PanelMain->ButtonUpgrade);
      m_Stage.Push(*EconomyStage::The<Upgrade::UI::UpgradePanel>().ButtonUse);
    } else {
      m_Stage.Cars().SelectVehicleBy(m_Cars[Purchases.size()].get());
      for (int i = 0; i < 600 && m_Stage.Cars().CurrentVehicle->Id() != m_Cars[Purchases.size()]->Id; ++i)
        m_Stage.Wait(0.1f);  // waits for the car, which is made in the background
      m_Stage.Wait(0.5f);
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
  std::optional<engine::recipes::RoadGraph> m_Streets;  // measures ways
  int m_Refuelled = 0, m_NextEvent = 0;
  bool m_IsInRooms;
};

}  // namespace

TEST_CASE("an exchange of money gains nothing, and doesn't count as earned") {
  EconomyStage stage;
  PlayerData::Money().Set(5'000'000);
  PlayerData::Crystals().Set(200'000);
  int earned = 0, exchanges = 0;
  engine::Connections listening;
  for (auto* wallet : {&PlayerData::Money(), &PlayerData::Crystals()})
    listening += wallet->OnEarn.Add([&](int amount) { earned += amount; });

  // If no single exchange gains anything, no series of them does.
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
      CHECK(before - Worth() <= paid / 5);  // a card in the shop takes a fifth at most
      ++exchanges;
    }
  }
  CHECK(exchanges > 0);
  for (int missing : {1, 25, 26, 48000}) {
    int before = Worth();
    Drav::UI::Common::NotEnoughCurrencyPanel::SwapGemsToMoney(missing, Utility::MoneyToCrystals(missing));
    CHECK((Worth() <= before && Worth() > before - 25));
  }
  CHECK(2 * MeanSpin() < float(25 * stage.The<WheelOfFortuneController>().CostSpin()));  // a bought spin pays double
  CHECK(earned == 0);
}

TEST_CASE("an hour of events pays less than one of jobs, and adverts, gifts and the wheel together less than half") {
  EconomyStage stage;
  stage.UseShippedSettings();
  stage.Return();
  int before = Worth();
  auto& button = stage.The<UI::ButtonAdMoney>();
  for (int advert = 0; advert < 3600 / 6; ++advert) button.GiveReward();  // five seconds each, and one between two
  stage.The<Drav::UI::GiftPanel>().Claim();
  stage.The<PrivilegeManager>().GrantPrivilegePermanent(PrivilegeType::NoAds);  // spares the adverts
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
  // A player alone in his own room has the first place for a single point, and drives jobs all the time between.
  CHECK(RemoteConfig::Get("ge_reward_first_place", 0) * 3600 / round < HourOfJobs * 4 / 5);
  CHECK(RemoteConfig::Get("ge_reward_third_place", 0) * 3600 / round > HourOfJobs / 3);
  CHECK(RemoteConfig::Get("ge_reward_other_places", 0) * 3600 / round < HourOfJobs / 20);  // for doing nothing
}

TEST_CASE("a beginner has an upgrade after two jobs, a car after twenty minutes, and the next within ninety") {
  Beginner player;
  while (player.Purchases.size() < 3 && player.Seconds < 3 * 3600) player.PlayOn();
  REQUIRE(player.Purchases.size() == 3);
  const std::pair<int, int> minutes[] = {{2, 6}, {15, 26}, {50, 90}};
  for (size_t i = 0; i < 3; ++i) {
    CHECK(player.Purchases[i] >= minutes[i].first);
    CHECK(player.Purchases[i] <= minutes[i].second);
  }
  CHECK(player.JobPay * 3600.0 / player.JobSeconds == doctest::Approx(HourOfJobs).epsilon(0.2));
}

TEST_CASE("a new car each evening, to the last one" * doctest::skip(!std::getenv("KERBSIDE_TEST_LONG"))) {
  std::vector<std::vector<int>> curves;
  std::vector<std::string> names;
  for (bool inRooms : {false, true}) {
    Beginner player(inRooms);
    const size_t wanted = player.CarsForMoney() + 1;
    while (player.Purchases.size() < wanted && player.Seconds < 60 * 3600) player.PlayOn();
    REQUIRE(player.Purchases.size() == wanted);
    names.clear();
    for (size_t car = 1; car < wanted; ++car) names.push_back(engine::Translate(player.CarName(car)));
    curves.push_back(player.Purchases);
  }
  fmt::print("| car | minutes alone | in rooms |\n|---|---|---|\n");
  for (size_t car = 1; car < curves[0].size(); ++car) {
    const int alone = curves[0][car] - curves[0][car - 1], inRooms = curves[1][car] - curves[1][car - 1];
    fmt::print("| {} | {} | {} |\n", names[car - 1], alone, inRooms);
    CHECK(std::max(alone, inRooms) <= 132);
  }
}

}  // namespace Drav::Garage
