// Tests what stays the same about a car when its driver looks at his other cars, puts it back on its wheels, goes to
// the start or has it repaired, and that his friends see the same car.
#include "engine/render/effects.h"
#include "foundation/layers.h"
#include "level/drift_tracker.h"
#include "level/events/event_manager.h"
#include "level/interaction.h"
#include "level/level_places.h"
#include "level/quests/map_quests.h"
#include "level/room/level_room_manager.h"
#include "level/room/local_player.h"
#include "level/ui/level_ads.h"
#include "level/ui/select_vehicle_panel.h"
#include "level/ui/testing.h"
#include "level/ui/ui_manager.h"
#include "net/game_events/event_manager.h"
#include "net/rooms/play/playground.h"
#include "platform/ads_manager.h"
#include "recipes/car_model.h"
#include "vehicle/fuel.h"
#include "vehicle/gameplay_events.h"
#include "vehicle/vehicle_lights.h"
#include "vehicle/vehicle_resource_container.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/detachable_object.h"
#include "vehicle_sim/package_helpers.h"
#include "vehicle_sim/trailer_controller.h"
#include "vehicle_sim/vehicle_damage_controller.h"

namespace Drav::Gameplay::UI::one_car_test {

using engine::Quat;
using engine::Vec3;
using VehicleManagment::Vehicle;

// A town whose player owns the first two cars of the container, with shortcuts through the car
// menu. Look pages to another car and goes back without choosing it, while TakeNext ends with the
// select button.
struct Driver : Town {
  UiManager& Hud = *EntryPoint::Get<UiManager>();
  Driver() {
    for (size_t i : {0u, 1u}) PlayerData::PurchaseVehicle(Level->VehicleContainer->Vehicles[i].id);
  }
  // Looked up at each call, because choosing a car replaces the selected vehicle; a reference that
  // is kept across TakeNext may refer to one that is gone.
  Vehicle& Car() const { return *Level->SelectedVehicle; }
  void Look() {  // at another car
    Hud.Click(ButtonKey::ChangeCar);
    Play(0.3f);
    Hud.SelectVehiclePanel->ButtonNext->Press();
    Play(1);
    Hud.Click(ButtonKey::back);
    Play(0.5f);
  }
  void TakeNext() {
    Hud.Click(ButtonKey::ChangeCar);
    Play(1);
    if (Car().Id() == Level->VehicleContainer->Vehicles[0].id) Hud.SelectVehiclePanel->ButtonNext->Press();
    Play(1);
    Hud.SelectVehiclePanel->ButtonSelect->Press();
    Play(1);
  }
};

// Everything about a car that a player would notice.
using State = std::map<std::string, std::string>;
// Puts a car into words, so that two states can be compared and a difference can be read in a
// failed check. Measured values become coarse words: less than half a tank is low, less than a
// metre from start is here, and a tilt of up to about 18 degrees (cosine 0.95) is upright. A car
// that settles a little on its springs therefore doesn't count as changed.
static State StateOf(const Vehicle& car, const Vec3& start) {
  auto& lights = *car.Lights;
  int loose = 0, off = 0;
  for (auto& part : car.DamageController->DetachableObjects()) {
    loose += part->IsLoose();
    off += part->IsDetached();
  }
  const float away = Distance(car.Object().Position(), start);
  // May be null for a car without such a light, which then counts as off.
  const auto* bar = lights.PoliceFlashingLightInstance.get();
  return {{"head lamps", lights.IsHeadLightOn() ? "on" : "off"},
          {"hazard lights", lights.IsWarnLightOn && lights.TurnLightLeftObject.IsActive ? "on" : "off"},
          {"siren", bar && bar->IsActive ? "on" : "off"},
          {"engine", car.CarController->EngineHealth() < 1 ? "worn" : "whole"},
          {"panels", std::to_string(loose) + " loose"},
          {"lost panels", std::to_string(off)},
          {"fuel", car.EngineFuel->FuelPercent() < 0.5f ? "low" : "full"},
          {"place", away < 1 ? "here" : "elsewhere"},
          {"upright", car.Object().Up().y > 0.95f ? "yes" : "no"},
          {"gear", std::to_string(car.CarController->CurrentGear())},
          {"drift mode", car.CarController->IsUsedPhysicsDrift() ? "on" : "off"}};
}
// Names each value that differs, as it is afterwards. The map sorts its keys, so the expected
// texts in the tables below have to be in alphabetical order, too: engine, fuel, panels. Only the
// keys of after are visited: one that is missing there is passed over, but one that is missing in
// before makes at() throw.
static std::string Changes(const State& before, const State& after) {
  std::string changes;
  for (const auto& [what, value] : after)
    if (before.at(what) != value) changes += fmt::format("{}: {}; ", what, value);
  return changes;
}
// Gives the car lights, damage, drift mode and a tank that a fresh car wouldn't have, so that
// anything lost or reset along the way shows up in Changes.
static void Wear(Vehicle& car) {
  car.CarController->SetPhysicsDrift();
  car.Lights->HeadOn(false);
  car.Lights->WarnOn(false);
  car.Lights->PoliceFlashingLightsOn();
  const auto& body = car.Object();
  // A blow against the front, given in the car's own directions and turned into the world's, so it
  // lands on the same spot whichever way the car faces.
  car.DamageController
      ->DoSetDamage(
          {body.ToWorld({0, 0.6f, 1.9f}), body.Rotation() * Vec3{0, 0, -20}, body.Rotation() * Vec3{0, 0, -1}})
      .Detach();
  // One part that hangs on joints is enough: a repair then has to bring the count of loose panels
  // back to 0.
  for (auto& part : car.DamageController->DetachableObjects())
    if (!part->Joints.empty()) {
      part->SetAsLoose();
      break;
    }
  // Two fifths lie below the half that StateOf calls low, so a refill shows as a change to full.
  car.EngineFuel->SetFuel(car.EngineFuel->MaxFuel * 0.4f);
}

TEST_CASE("a look at other cars, a reset or a repair changes only what it should about a car, its trailer and job") {
  Driver town;
  auto& trailer = *engine::world.FindFirst<Kiv::TrailerController>();
  auto& jobs = *EntryPoint::Get<MapQuestController>();
  const Quat east = Quat::Euler(0, 90, 0);
  const Vec3 field{135, 0.3f, 244};
  int left = 0;
  engine::SceneObject& place = engine::world.Create("place");
  place.SetPosition(field);
  auto& zone = place.Add<engine::BoxCollider>([](engine::BoxCollider& box) {
    // Reaches 15 metres to each side of the field. Setting the car down 6 metres beside it stays
    // inside and must not count as leaving; going to the start must.
    box.Size = {30, 10, 30};
    box.SetTrigger(true);
  });
  // Only the car's first collider counts, so a trailer or another part that leaves the box doesn't
  // add to it.
  zone.OnTriggerExit.Add([&](engine::Collider& other) { left += town.Car().VehicleAllColliders.front() == &other; });

  // Changes is the exact text that the function of that name must give, Trailer is one of the
  // three words worked out at the end of the loop, and LeavesPlace tells whether the trigger must
  // report the car's exit.
  const struct {
    const char* What;
    std::function<void()> Do;
    std::string Changes;
    const char* Trailer;
    bool LeavesPlace;
  } rows[] = {
      {"a look at his cars", [&] { town.Look(); }, "", "on the hook", false},
      {"put on its wheels", [&] { town.Car().CarController->ResetVehicle(); }, "", "on the hook", false},
      {"set down beside", [&] { town.Level->VehicleMoveTo(field + Vec3{0, 0.2f, 6}, Quat::Euler(0, 180, 0)); },
       "place: elsewhere; ", "on the hook", false},
      {"to the start", [&] { town.Level->Respawn(); }, "place: elsewhere; ", "left", true},
      {"repaired", [&] { town.Level->Repair(true, false, true, false); },
       "engine: whole; fuel: full; panels: 0 loose; ", "on the hook", false},
  };
  for (const auto& row : rows) {
    INFO(std::string(row.What));
    Vehicle& car = town.Car();
    Kiv::CarController& controller = *car.CarController;
    // The rows share one car and one trailer, so each first undoes what the last one left: the
    // trailer comes off the hook before the two are set down separately.
    controller.ReleaseTrailer();
    town.Level->VehicleMoveTo(field, east);
    // The car faces east, so behind it means a smaller x. The trailer's origin goes 2.5 metres
    // behind the connector: with a connector at z = -2, that is 4.5 metres west of the field.
    trailer.MoveTo({field - Vec3{2.5f - controller.TrailerConnectorPosition->LocalPosition().z, 0.2f, 0}, east});
    Play(1.5f);
    Wear(car);
    REQUIRE(controller.NearestTrailer);
    controller.TryConnectDisconnectTrailer();
    Play(2);
    // Taken after the trailer is on and everything has come to rest. The state before is measured
    // from this very point and so reads here; any move of a metre or more reads elsewhere.
    const Vec3 stood = car.Object().Position();
    State before = StateOf(car, stood);
    // A job that survived the last row simply goes on; a new one is started only if none is
    // running.
    if (!jobs.CurrentStartedQuest()) REQUIRE(jobs.TryStartQuest(jobs.AvailableQuests().front().get()));
    // StateOf knows nothing of jobs, so the word is added by hand on both sides. A job that gets
    // lost would appear as a change to off.
    before["job"] = "on";
    // Setting the car down for this row may have caused exits of its own, which must not count.
    left = 0;
    row.Do();
    float fastest = 0;
    // Looks every 0.2 seconds for four seconds and keeps the highest speed of car and trailer,
    // since a jolt may be over by the end. Falling two metres gives about 6.3 metres per second,
    // just under the limit of 7.
    for (int i = 0; i < 20; ++i) {
      Play(0.2f);
      fastest = std::max({fastest, Length(controller.RB->Velocity()), Length(trailer.RB->Velocity())});
    }
    // None of these actions may replace the car; otherwise the state below would be read from the
    // wrong one.
    REQUIRE(&town.Car() == &car);
    State after = StateOf(car, stood);
    after["lost panels"] = before.at("lost panels");  // what hangs may fall off when he is set down
    after["job"] = jobs.CurrentStartedQuest() ? "on" : "off";
    CHECK(Changes(before, after) == row.Changes);
    // A trailer that is near but not connected counts as offered. No row expects that, so one that
    // merely slipped off the hook fails the check.
    CHECK(std::string(controller.ConnectedTrailer ? "on the hook"
                      : controller.NearestTrailer ? "offered"
                                                  : "left") == row.Trailer);
    CHECK(fastest < 7);  // a fall from two metres; nothing is flung
    CHECK(trailer.Object().Up().y > 0.95f);
    CHECK((left > 0) == row.LeavesPlace);
  }
}

TEST_CASE("a player who changes cars with a trailer on the hook is offered the trailer again") {
  Driver town;
  auto& trailer = *engine::world.FindFirst<Kiv::TrailerController>();
  const Vec3 field{135, 0.3f, 244};
  // The connector's z in the car's own directions. The car isn't turned here, so the trailer's
  // place follows by adding it to the field: a connector at -2 puts the trailer 4.5 metres behind.
  auto hitch = [&] { return town.Car().CarController->TrailerConnectorPosition->LocalPosition().z; };
  town.Level->VehicleMoveTo(field, {});
  trailer.MoveTo({field + Vec3{0, -0.2f, hitch() - 2.5f}, {}});
  Play(1.5f);
  town.Car().CarController->TryConnectDisconnectTrailer();
  Play(1);
  REQUIRE(town.Car().CarController->ConnectedTrailer);
  town.TakeNext();
  Play(1);
  // The new car isn't connected by itself; it has to find the trailer that the old one left
  // standing there.
  CHECK(town.Car().CarController->NearestTrailer == &trailer);
  CHECK(trailer.Object().Up().y > 0.95f);
}

TEST_CASE("a player who looks at his cars on a hill finds his own where it stood") {
  Driver town;
  town.Level->VehicleMoveTo({812, 43, 660}, Quat::Euler(0, 314, 0));
  Play(3);
  // Read after three seconds, when the car has settled on the slope, and not taken from the
  // coordinates it was set down at.
  const Vec3 stood = town.Car().Object().Position();
  town.Hud.Click(ButtonKey::ChangeCar);
  Play(5);
  town.Hud.SelectVehiclePanel->ButtonNext->Press();
  Play(5);
  // Covers each vehicle in the world, so the car on show has to stand in the same spot as his own,
  // even after five seconds on the hill.
  for (auto* shown : engine::world.FindAll<Vehicle>()) CHECK(Distance(shown->Object().Position(), stood) < 0.3f);
  town.Hud.Click(ButtonKey::back);
  // Checked without letting any time pass, so his car has to be in its place as soon as the menu
  // is left.
  CHECK(Distance(town.Car().Object().Position(), stood) < 0.3f);
}

TEST_CASE("the next car stands where the last one was pushed to, and not inside the car that pushed it") {
  Driver town;
  town.Level->VehicleMoveTo({135, 0.3f, 244}, {});
  Play(1);
  town.Hud.Click(ButtonKey::ChangeCar);
  town.Hud.SelectVehiclePanel->ButtonNext->Press();
  Play(5);
  const Vec3 place{135, 0.3f, 252};
  // Moves the car 8 metres while the menu is open, as a push would. The chosen one must then
  // appear at 252 and not at 244, where the menu was opened.
  town.Car().Object().SetPosition(place);
  town.Hud.SelectVehiclePanel->ButtonSelect->Press();
  Play(1);
  CHECK(Distance(town.Car().Object().Position(), place) < 0.5f);
}

TEST_CASE("a workshop also offers its service to a player with a trailer") {
  Driver town;
  auto& trailer = *engine::world.FindFirst<Kiv::TrailerController>();
  const engine::SceneObject& workshop = *LevelPlaces::Find("repair");
  auto& prompt = *EntryPoint::Get<Kelto::InteractionSystem::InteractionController>();
  // Without money the workshop shows no prompt, so the one that appears once the trailer stands
  // behind the car must be the trailer's.
  PlayerData::Money().Set(0);
  town.Level->VehicleMoveTo(workshop.Position() + Vec3{0, 0.3f, 0}, workshop.Rotation());
  Play(0.5f);
  REQUIRE_FALSE(prompt.IsInteractionActive());
  // Worked out in the car's own directions and turned by ToWorld below, because the workshop may
  // face any way.
  const Vec3 hitch{0, 0, town.Car().CarController->TrailerConnectorPosition->LocalPosition().z - 2.5f};
  trailer.MoveTo({town.Car().Object().ToWorld(hitch), workshop.Rotation()});
  Play(0.5f);
  REQUIRE(prompt.IsInteractionActive());  // whether he takes it along
  PlayerData::Money().Add(5000, false);
  Play(0.1f);
  prompt.Interact(true);
  Play(0.1f);
  // The price of 500 is gone from the 5000, so the interaction went to the workshop although the
  // trailer was still there.
  CHECK(PlayerData::Money().Get() == 4500);
}

TEST_CASE("a player who loses a bumper at a trailer isn't offered the trailer all over the town") {
  Driver town;
  Kiv::CarController& car = *town.Car().CarController;
  auto& trailer = *engine::world.FindFirst<Kiv::TrailerController>();
  auto& prompt = *EntryPoint::Get<Kelto::InteractionSystem::InteractionController>();
  const Vec3 field{135, 0.3f, 244};
  town.Level->VehicleMoveTo(field, {});
  trailer.MoveTo({field + Vec3{0, -0.2f, car.TrailerConnectorPosition->LocalPosition().z - 2.5f}, {}});
  Play(1.5f);
  REQUIRE(prompt.IsInteractionActive());
  // Calls the handler that a breaking joint would call, so the bumper comes off while the trailer
  // is in reach without staging a crash.
  town.Car().Get<engine::CarModel>()->Panel("rear bumper")->Get<Kiv::DetachableObject>()->OnJointBreak();
  Play(1);
  // Fifteen metres on, the trailer is out of reach. A prompt that is still active would mean that
  // the car went on counting it as near after the loss of the bumper.
  town.Level->VehicleMoveTo(field + Vec3{0, 0, 15}, {});
  Play(1);
  CHECK_FALSE(prompt.IsInteractionActive());
}

TEST_CASE("a sliding car that is put back to the start leaves no tyre marks on the way there") {
  Driver town;
  town.Level->VehicleMoveTo({135, 0.3f, 244}, {});
  Play(1);
  auto drawn = [&] { return town.Car().Object().GetAllInChildren<engine::TrailRenderer>().size(); };
  // Counted before the slide, so that trails which the car has anyway don't pass for tyre marks.
  const size_t others = drawn();
  // The car faces along z and is pushed along x, so it slides fully sideways.
  town.Car().CarController->RB->SetVelocity({14, 0, 0});
  Play(0.3f);
  REQUIRE(drawn() > others);
  town.Level->Respawn();
  // Checked right after the respawn, before any frame: a trail that was still drawing would
  // stretch from the field to the start.
  CHECK(drawn() == others);
}

TEST_CASE("a race counts for a player who drives off, not for one who pages through his cars") {
  Driver town;
  int started = 0;
  engine::Connections counting;
  counting += Events::GameplayEvents::OnDragRaceStarterd.Add([&] { ++started; });
  town.Level->VehicleMoveTo({101, 0.5f, 315}, Quat::Euler(0, 90, 0));
  Play(5);
  // Looking and then changing cars happen at the starting place, and neither may count as a start.
  town.Look();
  town.TakeNext();
  CHECK(started == 0);
  Play(5);
  // Sets the car 59 metres further along the way it faces, which stands for driving off, and has
  // to count once.
  town.Level->VehicleMoveTo({160, 0.5f, 315}, Quat::Euler(0, 90, 0));
  Play(0.5f);
  CHECK(started == 1);
}

// Anna drives in the town, in a room with drift events; Ben sees her car. Both are in one world here.
struct Friends : Driver, Multiplayer::Playground {
  // Anna has to come first: her part creates the room that Ben then enters.
  Multiplayer::Player &Anna = AddHost("anna"), &Ben = AddInRoom("ben");
  engine::Ref<::Multiplayer::Gameplay::MultiplayerVehicleView> Own, Copy;
  Friends() {
    using namespace Multiplayer::Client::Gameplay::Room;
    engine::physics.SetLayersCollide(Drav::Layers::Car, Drav::Layers::Car, false);  // her car would stand in its copy
    // The car from playing alone goes, because in a room LocalPlayerCreator provides the one she
    // drives.
    engine::world.Destroy(&Car().Object());
    Anna.PlayerSync.reset();  // the level has its own
    Anna.RoomSync.reset();
    auto* room = engine::content.New<LevelRoomManager>("LevelRoomManager");
    room->Networker = &Anna.Net;
    // Both the global mode and the level's own are set before the room's manager is initialized.
    DataTransfer::SetSceneMode(Level->CurrentMode = SceneMode::Multiplayer);
    Level->LevelRoomManager = room;
    // Detached, because it can only finish while StepUntil moves the network on.
    room->InitializeAsync().Detach();
    REQUIRE(StepUntil([&] { return room->IsInitialized; }));
    Own = room->TryGetModule<LocalPlayerCreator>()->LocalVehicle;
    FindCopy();
    Step(6);  // until she isn't see-through any more
  }
  Multiplayer::Player& AddHost(const std::string& chatId) {
    Server->CreateRoomEvents = Multiplayer::Server::GameEvents::TimedEventsOf(*Server);
    Multiplayer::RoomOptions options = Room("room");
    // The server's limits and the room's own setup get the same value, so the room can't ask for
    // something else than the server grants.
    options.EventSystemSetup = Server->EventLimits = {true, 400, 300, 200, 100, 1, 1, {{"drf", true, 2, 600, 1}}, {}};
    Multiplayer::Player& host = AddInLobby(chatId);
    REQUIRE(Result(host.Net.CreateRoomAsync(options)));
    REQUIRE(Enter(host, "room"));
    return host;
  }
  void FindCopy() {  // that Ben sees
    // The view may arrive before its vehicle, so both are waited for. Copy is looked up anew at
    // each try, since after a reconnect the former view is no longer the one that Ben sees.
    REQUIRE(StepUntil([&] {
      auto* copy = Ben.Net.RoomController.TryGetRoomObjectViewByViewId(Own->RoomView->ViewId());
      Copy = copy ? copy->Get<::Multiplayer::Gameplay::MultiplayerVehicleView>() : nullptr;
      return Copy && Copy->Vehicle;
    }));
  }
  // Goes through the whole way in again: connection, lobby, room. The second in between lets the
  // loss take effect before he returns.
  void BreakBensLine() {  // and he comes back
    Ben.Net.Disconect(Multiplayer::DisconnectCause::ServerDisconnected);
    Step(1);
    REQUIRE(Result(Ben.Net.ConnectClientWitthOptionsAsync(Ben.Options())).IsOk);
    REQUIRE(Result(Ben.Net.LobbyJoinOrCreateAsync("Main")));
    REQUIRE(Enter(Ben, "room"));
    FindCopy();
  }
  ~Friends() {
    // A global rule, which would otherwise carry over into the next test.
    engine::physics.SetLayersCollide(Drav::Layers::Car, Drav::Layers::Car, true);
    engine::world.Quit();  // while the network still lives
  }
};

TEST_CASE("a car that is set down a few metres away moves no car that stands there, on any screen") {
  Friends play;
  const Vec3 ring{135, 0.3f, 244};
  auto become = [&](int layer) {  // bodies only notice new rules for collisions when their layer changes
    for (const Vehicle* car : {&play.Car(), play.Copy->Vehicle.get()})
      Kiv::OtherExtentions::SetLayerRecursively(car->Object(), layer, {});
  };
  // Clears the spot, so that the parked car can be created there without the original standing in
  // it.
  play.Level->VehicleMoveTo(ring + Vec3{0, 0, -10}, {});
  play.Step(3);
  auto& parked = *engine::world.Instantiate(play.Car().Object(), ring, {}).Get<Vehicle>();
  // The way to another layer and back makes the bodies take up the rule that is switched on in
  // between. The step after this line matters: without it the layer would be back to Car before
  // physics had run with the other one.
  become(Drav::Layers::PassiveCar);
  play.Step();
  engine::physics.SetLayersCollide(Drav::Layers::Car, Drav::Layers::Car, true);
  become(Drav::Layers::Car);
  play.Level->VehicleMoveTo(ring + Vec3::Up * 0.5f, {});
  play.Step(3);
  // Her car was set down on the very spot where the parked one stands. All three have to be there
  // still, so none has pushed another out.
  for (const Vehicle* car : {&parked, &play.Car(), play.Copy->Vehicle.get()})
    CHECK(Distance(car->Object().Position(), ring) < 0.5f);
}

TEST_CASE("in a room, where nothing waits for an advert, the car stops during it") {
  Friends play;
  auto& advert = AdsManager::Instance()->Rewarded;
  engine::RigidBody& car = *play.Car().CarController->RB;
  play.Level->VehicleMoveTo({135, 0.3f, 244}, {});
  play.Step(1.5);
  // The three ways in which an advert can end, each raised by hand; every one of them must give
  // the car back to the driver.
  for (auto* end : {&advert.OnClose, &advert.OnRewarded, &advert.OnError}) {
    // Time doesn't stop in a room, so the car has to be brought to rest from 12 metres per second
    // within the five seconds below, not merely held where it is.
    car.SetVelocity(play.Car().Object().Forward() * 12);
    advert.OnOpen();
    play.Step(5);
    CHECK(Length(car.Velocity()) < 0.1f);
    (*end)();
    CHECK(play.Level->IsCanControlVehicle());
    CHECK_FALSE(play.Car().CarController->ParkingBrake);
  }
}

TEST_CASE("a trailer stands only where one plays alone") {
  Driver town;
  CHECK(engine::world.FindFirst<Kiv::TrailerController>());
  DataTransfer::SetSceneMode(SceneMode::Multiplayer);  // the trailer starts before the level's manager knows the mode
  const auto& trailer = *engine::content.New("level/trailer");
  Play(0.1f);
  // Switched off rather than destroyed, which is why the reference can still be asked.
  CHECK_FALSE(trailer.Active());
}

TEST_CASE("a car and its event go on in a room, whatever its driver did meanwhile, and a friend sees the same car") {
  Friends play;
  // The rows build on each other, so their order matters. Ben comes back once to a worn car and
  // once to a repaired one, and has to see the right state both times. The new car stands last
  // because it starts with everything switched off, which would leave later rows nothing to lose.
  const struct {
    const char* What;
    std::function<void()> Do;
    std::string Changes;
  } rows[] = {
      {"a look at her cars", [&] { play.Look(); }, ""},
      {"put on its wheels", [&] { play.Car().CarController->ResetVehicle(); }, ""},
      {"to the start", [&] { play.Level->Respawn(); }, "place: elsewhere; "},
      {"his line broke, and he is back", [&] { play.BreakBensLine(); }, ""},
      {"repaired", [&] { play.Level->Repair(true, false, true, false); },
       "engine: whole; fuel: full; panels: 0 loose; "},
      {"his line broke again", [&] { play.BreakBensLine(); }, ""},
      {"another car and back, which is a new one", [&] { play.TakeNext(), play.TakeNext(); },
       "drift mode: off; hazard lights: off; head lamps: off; siren: off; "},
  };
  const auto& event = *engine::world.FindFirst<Multiplayer::Client::GameEvents::EventManager>();
  // The points below are meant for a running event, so the test waits for its play to begin.
  REQUIRE(play.StepUntil([&] { return event.CurrentStateEnum == Multiplayer::Client::GameEvents::State::Gameplay; }));
  int score = 0;
  // Done once and not in each row: what the car has must last from row to row until something is
  // expected to change it.
  Wear(play.Car());
  play.Step(4);
  for (const auto& row : rows) {
    INFO(std::string(row.What));
    const Vec3 stood = play.Car().Object().Position();
    const State before = StateOf(play.Car(), stood);
    row.Do();
    // The tracker is fetched anew each time, since a change of cars may have left the car without
    // one.
    play.Level->GetOrAddDriftTracker().TotalScore += 100;
    play.Step(4);
    // The expected sum grows with each row, from 100 to 700 after the seventh. Points that got
    // lost in one row, or an event that started over, would show here.
    CHECK(event.SyncHandler.Score == (score += 100));
    State after = StateOf(play.Car(), stood);
    after["lost panels"] = before.at("lost panels");  // what hangs may fall off when she is set down
    CHECK(Changes(before, after) == row.Changes);

    REQUIRE(play.Copy->Vehicle);
    // After a change of cars Ben's copy must have followed to the same model, and not still show
    // the former one.
    CHECK(play.Copy->Vehicle->Id() == play.Car().Id());
    const Vec3 stands = play.Car().Object().Position();
    // Both are measured from where her car stands now, so the copy has to be within a metre of it
    // to read the same.
    State own = StateOf(play.Car(), stands), seen = StateOf(*play.Copy->Vehicle, stands);
    // Changes only goes through the keys of its second state, so what is erased here isn't
    // compared at all.
    for (const char* what : {"fuel", "engine", "panels", "lost panels"}) seen.erase(what);  // he may have come later
    CHECK(Changes(own, seen) == "");
  }
}

}  // namespace Drav::Gameplay::UI::one_car_test
