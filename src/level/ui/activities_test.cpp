#include "economy/shop/no_money_panel.h"
#include "level/activities/activity_zones.h"
#include "level/activities/reward_placement.h"
#include "level/activities/rival_car.h"
#include "level/ui/testing.h"
#include "level/world/environment.h"
#include "level/world/traffic_lights.h"
#include "vehicle/gameplay_events.h"
#include "vehicle_sim/car_controller.h"

namespace {

using namespace Kelto::InteractiveActivitySystem;
using Drav::Gameplay::VehicleManagment::DriverHold;
using engine::Vec3;

template <class T> T& Nearest(const Vec3& place) {
  T* best = nullptr;
  for (T* found : engine::world.FindAll<T>())
    if (!best || Distance(found->Object().Position(), place) < Distance(best->Object().Position(), place)) best = found;
  REQUIRE(best);
  return *best;
}
void Visit(Drav::Town& town, const engine::SceneObject& place, float seconds) {
  town.Level->VehicleMoveTo(place.Position() + Vec3{0, 0.3f, 0}, place.Rotation());
  Drav::Play(seconds);
}

}  // namespace

TEST_CASE("a player who stops where that isn't allowed pays once, and a race counts down") {
  Drav::Town town;
  Drav::PlayerData::Money().Set(250);
  auto& fine = Nearest<InteractiveActivityZoneFine>({322, 0, 762});
  using Fine = InteractiveActivityZoneFine::FineZoneState;
  Visit(town, fine.Object(), 2);
  CHECK(fine.State() == Fine::Paying);
  Visit(town, town.Level->Object(), 0.1f);  // gone in time
  town.Level->Respawn();
  Drav::Play(1);
  CHECK(fine.State() == Fine::ReadyToPay);
  CHECK(Drav::PlayerData::Money().Get() == 250);
  auto hold = town.Level->Take(DriverHold::Driving);  // in a room he looks at the map, and the game goes on
  Visit(town, fine.Object(), 7);
  CHECK(fine.State() == Fine::Paying);
  hold = {};
  Drav::Play(6);
  CHECK(fine.State() == Fine::Cooldown);
  CHECK(Drav::PlayerData::Money().Get() == 150);
  const std::string saved = Drav::GameData::Current().GetString(InteractiveActivityManager::SAVE_KEY, "");
  CHECK(saved.find("\"id\"") != saved.npos);  // a player who closes the game now doesn't pay again
  // The other place of the same fine rests, too.
  CHECK(Nearest<InteractiveActivityZoneFine>({868, 0, 178}).State() == Fine::Cooldown);

  auto& race = Nearest<InteractiveActivityZoneRace>({101, 0, 315});
  int started = 0;
  engine::Connections listeners;
  listeners += Drav::Gameplay::Events::GameplayEvents::OnDragRaceStarterd.Add([&] { ++started; });
  const auto& light = *engine::world.FindFirst<Drav::Gameplay::Props::DragTrafficLight>();
  CHECK(!light.IsOn);
  Visit(town, race.Object(), 1.5f);
  hold = town.Level->Take(DriverHold::Road);  // alone, he looks at the map, and the game stands
  Drav::Play(5);
  hold = {};
  Drav::Play(1.1f);
  auto reads = [&] { return race.Object().GetInChildren<engine::ui::Text>()->Shown(); };
  CHECK(reads() == "Start in 1");
  CHECK(race.State() == InteractiveActivityZoneRace::RaceZoneState::Countdown);
  CHECK(town.Level->SelectedVehicle->CarController->BlockControl);  // in the last second
  CHECK(!light.IsOn);                                               // between the last flash and "Go!"
  Drav::Play(0.8f);
  CHECK(light.IsOn);
  Drav::Play(9);
  CHECK(!light.IsOn);
  CHECK(!town.Level->SelectedVehicle->CarController->BlockControl);
  // A race counts only once the player drives out of the ring. Until then no new countdown begins either.
  CHECK(race.State() == InteractiveActivityZoneRace::RaceZoneState::Idle);
  CHECK(started == 0);
  CHECK(reads() == engine::Translate("key_race_go_notify"));  // his race is still on
  town.Level->Respawn();
  Drav::Play(1);
  CHECK(started == 1);
  CHECK(reads() == engine::Translate("key_race_join_notify"));
  Visit(town, race.Object(), 1);
  CHECK(race.State() == InteractiveActivityZoneRace::RaceZoneState::Countdown);
  town.Level->Respawn();
  Drav::Play(1);
  town.Level->CurrentMode = Drav::SceneMode::Multiplayer;  // where he needs another driver
  Visit(town, race.Object(), 5);
  CHECK(reads() == engine::Translate("key_race_join_notify"));
}

TEST_CASE("in a room two drivers start side by side, each in his own lane, whichever came into the ring first") {
  struct View : engine::Living, Drav::VehicleManagment::IMultiplayerVehicleView {
    std::string Id;
    bool IsMine() const override { return false; }
    const std::string& OwnerUserId() const override { return Id; }
  } own, others;
  Drav::Town town;
  town.Level->CurrentMode = Drav::SceneMode::Multiplayer;
  engine::world.Destroy(Drav::Gameplay::Props::DragController::Instance());
  engine::world.Destroy(Drav::Gameplay::Props::TrafficLightController::Instance());
  Drav::Play(0.1f);
  engine::world.FindFirst<Drav::Gameplay::Environment::Environment>()->Initialize();
  auto& race = Nearest<InteractiveActivityZoneRace>({101, 0, 315});
  const auto& light = *engine::world.FindFirst<Drav::Gameplay::Props::DragTrafficLight>();
  auto& car = *town.Level->SelectedVehicle;
  auto& copy = engine::world.Instantiate(car);
  car.SetMpView(&own);
  copy.SetMpView(&others);
  const Vec3 away = race.Object().Position() + Vec3{-30, 0.3f, 0};
  auto start = [&](const char* me, const char* he, bool iAmFirst, const Vec3& mine, const Vec3& his) {
    own.Id = me, others.Id = he;
    auto comes = [&](Drav::VehicleManagment::Vehicle& who, const Vec3& place) {
      who.ResetVehicleTo(race.Object().Position() + place, race.Object().Rotation());
      Drav::Play(0.2f);
    };
    CHECK_FALSE(light.IsOn);
    if (iAmFirst) comes(car, mine);
    comes(copy, his);
    if (!iAmFirst) comes(car, mine);
    CHECK(light.IsOn);  // a flash for each second
    Drav::Play(2.5f);
    const float lane = car.Object().Position().z - race.Object().Position().z;
    car.ResetVehicleTo(away, {});
    copy.ResetVehicleTo(away + Vec3{0, 0, 5}, {});
    Drav::Play(3);
    return lane;
  };
  const Vec3 behind{-2.3f, 0.3f, 0}, before{2.5f, 0.3f, 0.5f}, right{0, 0.3f, -2}, left{0, 0.3f, 1};
  const struct {
    const char *Me, *He;
    Vec3 Mine, His;
    float Lane;
  } rows[] = {{"anna", "ben", behind, before, -2.5f}, {"ben", "anna", behind, before, 2.5f},
              {"anna", "ben", left, right, 2.5f},     {"ben", "anna", left, right, 2.5f},
              {"anna", "ben", right, left, -2.5f},    {"ben", "anna", right, left, -2.5f}};
  for (const auto& row : rows)
    for (bool iAmFirst : {true, false})
      CHECK(start(row.Me, row.He, iAmFirst, row.Mine, row.His) == doctest::Approx(row.Lane).epsilon(0.05));
  // The others don't wait for a driver whose game freezes before the start.
  car.ResetVehicleTo(race.Object().Position() + left, {});
  copy.ResetVehicleTo(race.Object().Position() + right, {});
  Drav::Play(1);
  engine::world.Frame(2.2);
  CHECK(race.Started().size() == 2);
  car.SetMpView(nullptr);
  copy.SetMpView(nullptr);
}

TEST_CASE("a player who can't pay is offered money once, however often he is asked, and can then drive on") {
  using Kelto::ShopSystem::NoMoneyPanel;
  Drav::Town town;
  Drav::PlayerData::Money().Set(50);
  Visit(town, Nearest<InteractiveActivityZoneFine>({322, 0, 762}).Object(), 40);
  REQUIRE(NoMoneyPanel::IsDisplayed());
  engine::world.FindFirst<NoMoneyPanel>()->Close();
  Drav::Play(15);
  CHECK_FALSE(NoMoneyPanel::IsDisplayed());
}

TEST_CASE("rivals ram a player who drives into the derby yard, let him go, and stand on the strip for a race") {
  using Drav::Gameplay::Rivals::RivalCar;
  Drav::Town town;
  auto& yard = *engine::world.FindFirst<Drav::Gameplay::Rivals::DerbyRivals>();
  auto rivals = yard.Object().GetAllInChildren<RivalCar>();
  REQUIRE(rivals.size() == 3);
  Drav::Play(1);
  for (auto* rival : rivals) CHECK(!rival->Car());  // nobody is near
  const auto& car = *town.Level->SelectedVehicle;
  for (int i = 0; i < 20 && car.CarController->EngineHealth() > 0.9f; ++i) {
    town.Level->VehicleMoveTo({880, 0.5f, 425}, {});  // they may have pushed him out of it
    Drav::Play(20);
  }
  CHECK(car.CarController->EngineHealth() <= 0.9f);
  town.Level->VehicleMoveTo({800, 0.5f, 400}, engine::Quat::Euler(0, 180, 0));  // on Foundry Lane, looking away
  Drav::Play(60);
  for (auto* rival : rivals) {
    REQUIRE(rival->Car());
    CHECK(Distance(rival->Car()->Object().Position(), rival->Object().Position()) < 8);
  }

  auto& race = Nearest<InteractiveActivityZoneRace>({101, 0, 315});
  auto& racer = *race.Object().GetInChildren<RivalCar>();
  Visit(town, race.Object(), 15);
  REQUIRE(racer.Car());
  CHECK(racer.Car()->Object().Position().x > 231);  // he left at "Go!"
  CHECK(Distance(car.Object().Position(), race.Object().Position()) < 5);
}

TEST_CASE("presents take turns") {
  using namespace Kelto::RewardWorldPlacement;
  Drav::Town town;
  auto* controller = Drav::EntryPoint::Get<RewardWorldPlacementController>();
  REQUIRE(controller);
  auto active = [] {
    std::vector<RewardWorldPlacementZone*> zones;
    for (auto* zone : engine::world.FindAll<RewardWorldPlacementZone>())
      if (zone->IsActive()) zones.push_back(zone);
    return zones;
  };
  REQUIRE(active().size() == 7);
  RewardWorldPlacementZone* taken = active().front();
  CHECK(taken->CurrentConfig()->GetFinalReward() > 0);
  controller->OnRewardClaimed(*taken);
  CHECK(!taken->IsActive());
  CHECK(controller->HasZoneCooldown(taken->ZoneID()));
  Drav::Play(0.2f);
  CHECK(active().size() == 7);
  CHECK(!taken->IsActive());
  controller->SetZoneCooldown(taken->ZoneID(), 400 * 86400);  // as by a clock that was ahead
  CHECK(!controller->HasZoneCooldown(taken->ZoneID()));
}
