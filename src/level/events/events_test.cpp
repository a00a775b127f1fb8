#include "engine/core/log.h"
#include "level/drift_tracker.h"
#include "level/events/delivery_system.h"
#include "level/events/event_manager.h"
#include "level/ui/testing.h"
#include "net/rooms/events/event_manager.h"
#include "net/rooms/play/playground.h"

namespace Drav::Multiplayer {
namespace {

using namespace Common::GameEvents;
using Client::GameEvents::EventPlaces;
using Client::GameEvents::EventTrigger;
using Client::GameEvents::State;

TEST_CASE("the copy of a room's events tells only what changed, and knows the player's place") {
  Client::EventsSyncHandler sync("me");
  std::vector<std::string> heard;
  sync.OnMembersChanged.Add([&] { heard.push_back("members"); });
  sync.OnRankChanged.Add([&] { heard.push_back("rank"); });
  sync.OnPropsChanged.Add([&] { heard.push_back("props"); });
  sync.OnRemainingTimeChanged.Add([&](int seconds) { heard.push_back(std::to_string(seconds)); });
  sync.OnStateChanged.Add([&](State state) { heard.push_back("state " + std::to_string(int(state))); });
  auto member = [](std::string id, int score, int reward) {
    return EventMember{id, "name of " + id, score, reward, EventRewardType::Soft};
  };
  EventProp prop{.UniquePropId = 4};
  prop.PropData[uint8_t(EventPropFlags::Delivered)] = false;
  auto message = [&](State state, int seconds, std::vector<EventMember> members) {
    return ValueMap{{uint8_t(EventDataFlags::ClientState), state},
                    {uint8_t(EventDataFlags::UniqueEventId), "cur"},
                    {uint8_t(EventDataFlags::EndRemainingTime), int32_t(seconds)},
                    {uint8_t(EventDataFlags::EventMembers), std::move(members)},
                    {uint8_t(EventDataFlags::CustomEventData),
                     ValueMap{{uint8_t(EventCustomDataFlags::Props), std::vector<EventProp>{prop}}}}};
  };
  auto hear = [&](const ValueMap& data) {
    heard.clear();
    sync.Sync(data);
    return heard;
  };
  using Heard = std::vector<std::string>;
  CHECK(hear(message(State::Gameplay, 12, {member("other", 9, 400), member("me", 0, 100)})) ==
        Heard{"12", "members", "props", "state 3"});
  CHECK(sync.Rank == -1);  // without points
  CHECK(hear(message(State::Gameplay, 12, {member("other", 9, 400), member("me", 0, 100)})).empty());
  prop.PropData[uint8_t(EventPropFlags::Delivered)] = true;
  CHECK(hear(message(State::Gameplay, 11, {member("other", 9, 400), member("me", 5, 300)})) ==
        Heard{"11", "members", "rank", "props"});
  CHECK(sync.Rank == 2);
  // The message that ends an event tells the reward.
  hear(message(State::End, 0, {member("me", 15, 400)}));
  CHECK(sync.RewardValue == 400);
  CHECK(sync.Rank == -1);
  hear({{uint8_t(EventDataFlags::ClientState), "nonsense"}});
  CHECK(sync.CurrentState == State::none);
}

// The town as a room with events of one kind, run by a server in the same process.
struct EventTown : Town, Playground {
  Client::GameEvents::EventManager* Events = nullptr;

  explicit EventTown(std::string_view kind) {
    Server->CreateRoomEvents = Server::GameEvents::TimedEventsOf(*Server);
    Server->EventLimits = {true, 400, 300, 200, 100, 3, 1, {}, {}};
    RoomOptions options = Room("room");
    options.EventSystemSetup = {true, 400, 300, 200, 100, 3, 1, {}, {}};
    for (const EventSetup& each : Const::DEFAULT_SETUP().Events)
      options.EventSystemSetup.Events.push_back({each.UnqueEventId, each.UnqueEventId == kind, 2, 20, 1});
    Player& player = AddInLobby("anna");
    REQUIRE(Result(player.Net.CreateRoomAsync(options)));
    REQUIRE(Enter(player, "room"));
    auto* manager = engine::content.New<Client::Gameplay::Room::LevelRoomManager>("LevelRoomManager");
    manager->Networker = &player.Net;
    Events = manager->Get<Client::GameEvents::EventManager>();
    Events->InitializeAsync(*manager).Detach();
    REQUIRE(StepUntil([&] { return Events->CurrentEvent(); }));
  }
  ~EventTown() { engine::world.Quit(); }  // while the player's network still lives
  const Client::EventsSyncHandler& Sync() const { return Events->Sync(); }
  void DriveTo(const engine::Vec3& place) {
    Level->VehicleMoveTo(place + engine::Vec3::Up * 0.5f, {});
    Step(1.2);
  }
};

TEST_CASE("players of a room smash, deliver and drift for points, and are paid") {
  SUBCASE("advert boards") {
    EventTown town("tch");
    const EventProp prop = town.Sync().Props.at(0);
    town.DriveTo(EventPlaces::Get().Targets.Positions[size_t(prop.UniquePropId)].Position);
    const int points[] = {1550, 3250, 5500};
    REQUIRE(town.StepUntil([&] { return town.Sync().Score > 0; }, 3));
    CHECK(town.Sync().Score == points[prop.UniquePropId % 3]);
    CHECK(town.Sync().Props[0].GetFlagValue<bool>(EventPropFlags::IsDestroyed));
    CHECK(town.Sync().Rank == 1);

    int before = PlayerData::Money().Get();
    REQUIRE(town.StepUntil([&] { return !town.Events->CurrentEvent(); }, 30));
    CHECK(PlayerData::Money().Get() == before + 400);
  }
  SUBCASE("parcels") {
    EventTown town("cur");
    town.DriveTo(EventPlaces::Get().Packages.GetPositionByIndex(town.Sync().Props.at(0).UniquePropId));
    REQUIRE(town.StepUntil([&] { return !town.Sync().Props[0].OwnerUserId.empty(); }, 3));
    for (EventTrigger* ring : engine::world.FindAll<EventTrigger>()) {
      auto at = [&](const EventProp& parcel) {
        engine::Vec3 way =
            EventPlaces::Get().Packages.GetPositionByIndex(parcel.UniquePropId) - ring->Object().Position();
        return way.x * way.x + way.z * way.z < 1;
      };
      if (std::ranges::none_of(town.Sync().Props, at)) town.DriveTo(ring->Object().Position());  // where it belongs
    }
    CHECK(town.Sync().Score == 5000);
    CHECK(town.Sync().Props[0].GetFlagValue<bool>(EventPropFlags::Delivered));
  }
  SUBCASE("the cargo") {
    EventTown town("del");
    int place = town.Sync().ExtractCustomData<int32_t>(EventCustomDataFlags::SpawnPointIndex, -1);
    town.DriveTo(EventPlaces::Get().Cargo.GetPositionByIndex(place));
    REQUIRE(town.StepUntil([&] { return town.Events->IsPlayerWithCargo(town.Events->UserId()); }, 3));
    CHECK(town.StepUntil([&] { return town.Sync().Score > 1; }, 5));  // a point each second
  }
  SUBCASE("crashes in the arena") {
    EventTown town("mcr");
    auto* arena = engine::world.FindFirst<Drav::Gameplay::Environment::DerbyArenaTrigger>();
    REQUIRE(arena);
    auto& other = engine::world.Instantiate(*town.Level->SelectedVehicle);
    town.Step(0.2);
    auto crash = [&] {
      town.Level->GetOrAddCollisionTracker().OnCollisionInitiated(other.VehicleBaseColliders.at(0).get());
      town.Step(0.5);
    };
    crash();  // somewhere in a street
    CHECK(town.Sync().Score == 0);
    town.DriveTo(arena->Object().Position());
    crash();
    CHECK(town.Sync().Score == 1250);
  }
  SUBCASE("a delivery outside the event") {
    EventTown town("drf");
    engine::Vec3 place;
    bool delivered = false;
    Client::GameEvents::DeliverySystem delivery(*town.Events, EventPlaces::Get().Packages, "own", {},
                                                [&] { delivered = true; });
    for (auto* created : {&delivery.OnPickupCreated, &delivery.OnDeliveryCreated})
      created->Add([&](const engine::Vec3& position) { place = position; });
    delivery.StartDelivery();
    town.DriveTo(place);
    CHECK(!delivered);
    town.DriveTo(place);
    CHECK(delivered);
    CHECK(!engine::world.FindFirst<EventTrigger>());
  }
  SUBCASE("drifts") {
    EventTown town("drf");
    town.Level->GetOrAddDriftTracker().TotalScore += 420.4f;
    REQUIRE(town.StepUntil([&] { return town.Sync().Score > 0; }, 3));
    CHECK(town.Sync().Score == 420);
  }
}

}  // namespace
}  // namespace Drav::Multiplayer
