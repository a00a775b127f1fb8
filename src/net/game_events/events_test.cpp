/*
 * Plays whole room events through a test server and its clients, and checks states, places, scores
 * and rewards. EventPlay builds the room and registers the players. A test then waits with Reach
 * for a state of the server's event manager, sends reports or commands through a player's client,
 * and reads the result from the server's members and props. Messages need some simulated time to
 * arrive, so sending is followed by a Step before anything is checked. Several tests depend on
 * simulated durations that stay clear of the event's own end, so that only the tested rule can
 * have ended it.
 */
#include <doctest/doctest.h>

#include "engine/core/log.h"
#include "engine/debug/testing.h"
#include "engine/text/localization.h"
#include "net/game_events/event_manager_debug_window.h"
#include "net/rooms/play/playground.h"

namespace Drav::Multiplayer {
namespace {

using namespace Common::GameEvents;
using Server::GameEvents::EventManager;
using ServerState = Server::GameEvents::State;

// A room with short events of one kind, and players who want to take part.
struct EventPlay : Playground {
  // The text in kind may name several events, such as "drf mcr": an event is switched on if its id
  // occurs anywhere in it. The last two numbers are the least number of players for a launch and
  // the seconds of play.
  explicit EventPlay(std::string kind, std::initializer_list<const char*> names = {"anna", "ben"}, int atLeast = 2,
                     int seconds = 6) {
    // This has to be set before the first player creates the room, because a room gets its events
    // from this function.
    Server->CreateRoomEvents = Server::GameEvents::TimedEventsOf(*Server);
    // The room below asks for 9999 as the prize for the other places, and the 100 here is what the
    // players must get in the end.
    Server->EventLimits = {true, 400, 300, 200, 100, 3, 1, {}, {}};
    RoomOptions options = Room("room");
    options.EventSystemSetup = {true, 400, 300, 200, 9999, 3, 1, {}, {}};
    // The room lists all built-in kinds and switches off those that the test didn't ask for, so
    // that none of them can come up in between.
    for (const EventSetup& each : Const::DEFAULT_SETUP().Events)
      options.EventSystemSetup.Events.push_back(
          {each.UnqueEventId, kind.find(each.UnqueEventId) != kind.npos, 2, seconds, atLeast});
    // Text stands here in place of a number. The package test still expects 5000 points for each
    // delivery, so a wrong type must not disturb the scoring.
    options.EventSystemSetup.Playload[Const::RC_KEY_GE_EVENT_COURIER_POINTS_PER_DELIVERY] = "not a number";
    for (const char* name : names) {
      Player& player = AddInLobby(name);
      // Only the first player finds no room and creates it. The others just enter.
      if (!ServerRoom()) Result(player.Net.CreateRoomAsync(options));
      REQUIRE(Enter(player, "room"));
      player.Net.GameEventsRegisterPlayerAsMember();
    }
    // Gives the registrations time to reach the server before the test looks at the members.
    Step(0.2);
  }
  // The cast holds only for a room whose events were made by TimedEventsOf, as the constructor
  // arranges. It would be undefined for another kind of IRoomEvents.
  EventManager& Events() const { return *static_cast<EventManager*>(ServerRoom()->Events()); }
  bool Reach(ServerState state) {
    return StepUntil([&] { return Events().CurrentStateEnum == state; });
  }
  // More than 3 seconds must be left, and the state must change within 1. The clock can't run out
  // in that time, so another reason must have ended play.
  bool EndsEarly() {
    REQUIRE(Events().CurrentEvent->EventRemainingTime > 3);
    return StepUntil([&] { return Events().CurrentStateEnum != ServerState::Gameplay; }, 1);
  }
  // Needs a running event and a registered player, because neither pointer is checked. The tests
  // ask anew for each check, since a changed score can move members to other places in the list.
  const Server::GameEvents::EventMemberServer& Member(size_t who) const {
    return *Events().CurrentEvent->TryGetMemberById(Players[who]->UserId());
  }
  // Uses the id of the event that the server runs at this moment, then waits until the command has
  // arrived.
  void Command(size_t who, EventClientCmdFlags flag, Value value) {
    Players[who]->Net.GameEventsSendEventCmd(std::string(Events().CurrentEventId()), flag, std::move(value));
    Step(0.15);
  }
  void Report(size_t who, const ValueMap& data) {
    Players[who]->Net.GameEventsSendEventData(std::string(Events().CurrentEventId()), data);
    Step(0.15);
  }
  // First reports all things at once, as only a changed game does: five count. Then reports the others one by one, as a
  // car reaches them.
  void BringAbout(size_t count, const std::function<void(size_t)>& thing, const std::function<size_t()>& done) {
    for (size_t i = 0; i < count; ++i) thing(i);
    Step(0.15);
    // Less than 3 seconds have been played, so 5 + 0 / 3 = 5 are allowed, however many were
    // reported.
    CHECK(done() == 5);
    for (size_t i = 5; i < count; ++i) {
      // Each further one needs 3 more seconds of play, and the rest is a margin for the server's
      // timer. The reports beyond the fifth were refused above, so they are sent again here.
      Step(3.1);
      thing(i);
    }
    Step(0.15);
    CHECK(done() == count);
  }
  // Returns a copy, so a list kept by a test doesn't follow later changes. An event without props
  // gives an empty list.
  std::vector<EventProp> Props() const {
    const Value* props = Events().CurrentEvent->CustomEventData.Find(uint8_t(EventCustomDataFlags::Props));
    return props ? props->As<std::vector<EventProp>>() : std::vector<EventProp>();
  }
};
ValueMap Points(int32_t points) { return {{uint8_t(EventClientDataFlags::AddScore), points}}; }

TEST_CASE("an event comes after the pause and the countdown, ranks its players, and pays by place") {
  EventPlay play("drf", {"anna", "ben", "cleo"});
  CHECK(play.Events().CurrentStateEnum == ServerState::Waiting);
  REQUIRE(play.Reach(ServerState::Start));
  CHECK(play.Events().CurrentEventId() == "drf");
  play.Report(1, Points(50));  // counts already
  REQUIRE(play.Reach(ServerState::Gameplay));
  play.Report(0, Points(30));
  // Amounts below 1 are ignored, so cleo stays at 0 and doesn't fall to -5.
  play.Report(2, Points(-5));
  CHECK(play.Member(1).RewardValue == 400);
  CHECK(play.Member(0).RewardValue == 300);
  // He has no points. The room's maker wished for a higher prize than the server allows.
  CHECK(play.Member(2).RewardValue == 100);

  // A player who leaves gives his place to the next one. Back again, he goes on with his points.
  play.Players[1]->Net.GameEventsUnregisterPlayerAsMember();
  play.Step(0.2);
  // Members who have left are ranked behind all who are present, so anna with 30 points now stands
  // before ben with 50.
  CHECK(play.Member(1).RewardType == EventRewardType::None);
  CHECK(play.Member(0).RewardValue == 400);
  play.Players[1]->Net.GameEventsRegisterPlayerAsMember();
  play.Step(0.2);
  // His 50 points were kept while he was away, and they put him ahead of anna's 30 again.
  CHECK(play.Member(1).RewardValue == 400);
  CHECK(play.Member(0).RewardValue == 300);
  play.Players[0]->Net.Client->IsQueueRunning = false;  // he is in the workshop when it ends
  REQUIRE(play.Reach(ServerState::Waiting));
  play.Step(0.2);
  // The first pair fixes the type of the list, so the others can be written as plain braces.
  for (auto [who, reward] : {std::pair(0, 300), {1, 400}, {2, 100}}) {
    const auto& unpaid = play.Players[size_t(who)]->Net.ClientGameEvents.Unpaid;
    // Exactly one reward must be there, even for anna, whose queue has stopped.
    REQUIRE(unpaid.size() == 1);
    CHECK(unpaid[0].Value == reward);
  }
  CHECK(!play.Events().CurrentEvent);
  REQUIRE(play.Reach(ServerState::Start));
  // Registration belongs to the room and not to one event, so nobody has to register again for the
  // next one.
  CHECK(play.Events().RegisteredMembers().size() == 3);
  CHECK(play.Players[0]->Net.ClientNetworkPeer.Incoming() < 5);  // a newer state replaces the one that waits
}

TEST_CASE("a package belongs to the player who collects it, and the last one delivered ends the event") {
  EventPlay play("cur", {"anna", "ben"}, 2, 100);
  play.AddInRoom("cleo");  // who doesn't take part
  REQUIRE(play.Reach(ServerState::Gameplay));
  std::vector<EventProp> packages = play.Props();
  CHECK(packages.size() == 20);
  int32_t first = packages[0].UniquePropId;
  // She isn't a member, so her command must leave the package free for anna in the next line.
  play.Command(2, EventClientCmdFlags::CollectedProp, first);
  play.Command(0, EventClientCmdFlags::CollectedProp, first);
  play.Command(1, EventClientCmdFlags::DeliveredProp, first);  // not his
  CHECK(play.Member(1).ScoreValue == 0);
  // Sends both commands without a pause, so it depends on the server handling them in the order in
  // which they were sent.
  auto deliver = [&](size_t package) {
    for (auto step : {EventClientCmdFlags::CollectedProp, EventClientCmdFlags::DeliveredProp})
      play.Players[0]->Net.GameEventsSendEventCmd("cur", step, packages[package].UniquePropId);
  };
  // One package is left over so that the event goes on. A delivery is worth 5000 points, so the
  // quotient is the number of packages delivered.
  play.BringAbout(19, deliver, [&] { return size_t(play.Member(0).ScoreValue / 5000); });
  play.Command(0, EventClientCmdFlags::DeliveredProp, first);  // twice
  CHECK(play.Member(0).ScoreValue == 19 * 5000);
  REQUIRE(play.Events().CurrentStateEnum == ServerState::Gameplay);
  // The twentieth package needs 45 seconds of play, as 5 + 45 / 3 = 20. The fourteen waits of 3.1
  // seconds make about 43, and these 3 bring it over. Of the 100 seconds, about half are still
  // left.
  play.Step(3);
  deliver(19);
  CHECK(play.EndsEarly());
}

TEST_CASE("play ends early with the last target, and when the last player stays away") {
  SUBCASE("last target") {
    // There are 34 targets, and the last is allowed only after 87 seconds, as 5 + 87 / 3 = 34. A
    // play time of 200 leaves enough for EndsEarly.
    EventPlay play("tch", {"anna", "ben"}, 2, 200);
    REQUIRE(play.Reach(ServerState::Gameplay));
    const std::vector<EventProp> targets = play.Props();
    auto smash = [&](size_t target) {
      play.Players[0]->Net.GameEventsSendEventData(
          "tch", {{uint8_t(EventClientDataFlags::DestroyProp), targets[target].UniquePropId}});
    };
    // Smashing without points leaves the score alone, so progress is counted by the props marked
    // as destroyed.
    play.BringAbout(33, smash, [&] {
      return size_t(std::ranges::count_if(
          play.Props(), [](const EventProp& prop) { return prop.GetFlagValue<bool>(EventPropFlags::IsDestroyed); }));
    });
    play.Step(3);
    smash(33);
    CHECK(play.EndsEarly());
  }
  SUBCASE("last player, unless he reconnects in time") {
    EventPlay play("drf", {"anna"}, 1, 100);
    REQUIRE(play.Reach(ServerState::Gameplay));
    play.AddInRoom("ben");  // who doesn't take part, and keeps the room
    play.Report(0, Points(50));
    Player& anna = *play.Players[0];
    play.Result(anna.Net.LeaveRoomAsync());
    // Shorter than the 30 seconds for which an event waits with too few players.
    play.Step(20);
    REQUIRE(play.Enter(anna, "room"));
    anna.Net.GameEventsRegisterPlayerAsMember();
    // Together with the 20 seconds before, this makes 32. The event would be over by now if his
    // return hadn't set the count of seconds back to 0.
    play.Step(12);
    REQUIRE(play.Events().CurrentStateEnum == ServerState::Gameplay);
    CHECK(play.Member(0).ScoreValue == 50);
    play.Result(anna.Net.LeaveRoomAsync());
    // The wait of 35 covers the 30 seconds of patience. At most about 70 of the 100 seconds of
    // play are used by then, so the clock can't be the cause.
    CHECK(play.StepUntil([&] { return play.Events().CurrentStateEnum != ServerState::Gameplay; }, 35));
  }
}

TEST_CASE("results show the name that a player has when the event begins, once the chat has confirmed it") {
  EventPlay play("drf");
  play.Players[0]->Net.Client->LocalPlayer->SetName("Anna the Second");
  play.Step(0.2);
  Server::PlayerServerView &anna = *play.ServerRoom()->Players[0], &ben = *play.ServerRoom()->Players[1];
  // Stands in for the chat's answer. Only anna is confirmed before the event begins, so ben shows
  // the other case.
  anna.Proved = anna.Claimed;
  REQUIRE(play.Reach(ServerState::Start));
  CHECK(play.Member(0).UserName == "Anna the Second");
  // An unconfirmed name is replaced by one made from the first four characters of the user id.
  CHECK(play.Member(1).UserName == "Player " + ben.UserId.substr(0, 4));
  ben.Proved = ben.Claimed;
  // The event copied the names when it began, so a name confirmed later has to be passed on to it.
  play.ServerRoom()->RenameInLists(ben);
  CHECK(play.Member(1).UserName == "nick-ben");
}

TEST_CASE("a fault in one room's events stops nothing") {
  // Throws in each update and does nothing otherwise, so the update is the only source of the
  // fault.
  struct Broken final : Server::IRoomEvents {
    void Update() override { throw std::runtime_error("on purpose"); }
    void RegisterMember(Server::PlayerServerView&) override {}
    void UnregisterMember(Server::PlayerServerView&) override {}
    void RenameMember(const std::string&, const std::string&) override {}
    std::string_view CurrentEventId() const override { return ""; }
    void SetClientEventData(Server::PlayerServerView&, const ValueMap&) override {}
    void SetClientEventCmd(Server::PlayerServerView&, EventClientCmdFlags, const Value&) override {}
  };
  EventPlay play("drf");
  engine::LogCapture log;
  // The first room already has its working events. Only rooms created from here on get the broken
  // ones.
  play.Server->CreateRoomEvents = [](auto&, auto&) { return std::make_unique<Broken>(); };
  CHECK(play.AddInRoom("cleo", "broken").InRoom());
  CHECK(log.Contains("The events of room broken failed: on purpose"));
  // The first room must still come into play while the other one fails beside it.
  CHECK(play.Reach(ServerState::Gameplay));
}

TEST_CASE("the cargo pays by the second, goes from car to car, and stays behind when its carrier leaves") {
  EventPlay play("del");
  REQUIRE(play.Reach(ServerState::Gameplay));
  std::string anna = play.Players[0]->UserId(), ben = play.Players[1]->UserId();
  play.Command(0, EventClientCmdFlags::SetPropOwner, ben);  // a player can't take it in another one's name
  CHECK(play.Props()[0].OwnerUserId.empty());
  play.Command(0, EventClientCmdFlags::SetPropOwner, anna);
  // Long enough for one full second but not for two, so the carrier has exactly 1 point.
  play.Step(1.2);
  CHECK(play.Member(0).ScoreValue == 1);
  // He takes it straight from anna, who doesn't have to give it up first.
  play.Command(1, EventClientCmdFlags::SetPropOwner, ben);
  CHECK(play.Props()[0].OwnerUserId == ben);
  const engine::Vec3 street{300, 6, 588};
  // Only the first place is acceptable. The second lies far outside and the third has a coordinate
  // that is no number, so the cargo must stay at the street.
  for (const engine::Vec3& place : {street, {300, 6, 100000}, {std::nanf(""), 6, 588}})
    play.Report(1, {{uint8_t(EventClientDataFlags::LastPosition), place}});
  CHECK(play.Props()[0].GetFlagValue<engine::Vec3>(EventPropFlags::Position) == street);
  play.Result(play.Players[1]->Net.LeaveRoomAsync());
  // Ben carried the cargo when he left the room. It must still exist afterwards, but without an
  // owner.
  play.Step(1.2);
  CHECK(play.Props()[0].OwnerUserId.empty());
}

TEST_CASE("a smashed target pays both players who hit it, and the kinds of events take turns") {
  EventPlay play("tch");
  REQUIRE(play.Reach(ServerState::Gameplay));
  CHECK(play.Props().size() == 34);
  int32_t target = play.Props()[0].UniquePropId;
  ValueMap smash = Points(10);
  smash[uint8_t(EventClientDataFlags::DestroyProp)] = target;
  play.Report(0, smash);
  // The target is already destroyed when this second report arrives, and ben still gets his
  // points.
  play.Report(1, smash);
  CHECK(play.Member(0).ScoreValue == 10);
  CHECK(play.Member(1).ScoreValue == 10);
  CHECK(play.Props()[0].GetFlagValue<bool>(EventPropFlags::IsDestroyed));

  EventPlay mixed("drf mcr");
  // Copied into a string of its own, because NextEvent changes with each round.
  std::string last(mixed.Events().NextEvent->UniqueEventId());
  for (int round = 0; round < 4; ++round) {
    REQUIRE(mixed.Reach(ServerState::Start));
    CHECK(mixed.Events().CurrentEventId() == last);
    // With two kinds switched on, the one announced next must differ from the one that has just
    // begun.
    CHECK(mixed.Events().NextEvent->UniqueEventId() != last);
    last = mixed.Events().NextEvent->UniqueEventId();
    REQUIRE(mixed.Reach(ServerState::Waiting));
  }
}

TEST_CASE("an event in which players ram each other doesn't run for a single player") {
  SUBCASE("he is alone from the beginning") {
    // The room allows a launch with 1 player, but MinPlayers takes the higher of that and the
    // kind's own minimum. So "mcr" is left out and "drf" follows itself.
    EventPlay alone("drf mcr", {"anna"}, 1);
    for (int round = 0; round < 3; ++round) {
      REQUIRE(alone.Reach(ServerState::Start));
      CHECK(alone.Events().CurrentEventId() == "drf");
      CHECK(alone.Events().NextEvent->UniqueEventId() == "drf");
      REQUIRE(alone.Reach(ServerState::Waiting));
    }
  }
  SUBCASE("the other player leaves after it was announced") {
    EventPlay play("drf cur mcr", {"anna", "ben"}, 1);
    // The order of the kinds isn't fixed here, so rounds are played until "mcr" is the next one.
    // The limit keeps a fault from looping forever.
    for (int round = 0; round < 4 && play.Events().NextEvent->UniqueEventId() != "mcr"; ++round) {
      REQUIRE(play.Reach(ServerState::Start));
      REQUIRE(play.Reach(ServerState::Waiting));
    }
    REQUIRE(play.Events().NextEvent->UniqueEventId() == "mcr");
    play.Players[1]->Net.GameEventsUnregisterPlayerAsMember();
    REQUIRE(play.Reach(ServerState::Start));
    // The announced event no longer has enough players, so another kind must have taken its place.
    CHECK(play.Events().CurrentEventId() != "mcr");
  }
  SUBCASE("the other player leaves during play: the event waits for him, then ends and pays the one who stayed") {
    // Without the texts the notification would be blank, and the client doesn't report a blank
    // one, so isTold would stay false.
    engine::localization.Load("content/texts");
    EventPlay play("mcr", {"anna", "ben"}, 2, 100);
    auto& anna = play.Players[0]->Net;
    bool isTold = false;
    anna.ClientRoomEvents.OnNotification.Add([&](const std::string&, const std::string&) { isTold = true; });
    auto& ben = *play.Players[1];
    REQUIRE(play.Reach(ServerState::Start));
    play.Result(ben.Net.LeaveRoomAsync());  // his connection breaks at the last moment
    // The event comes into play although one of its two players is missing, and waits for him
    // there.
    REQUIRE(play.Reach(ServerState::Gameplay));
    REQUIRE(play.Enter(ben, "room"));
    ben.Net.GameEventsRegisterPlayerAsMember();
    play.Step(0.2);
    play.Report(0, Points(50));
    play.Report(1, Points(20));
    // The two absences make 40 seconds together, more than the 30 allowed. The event survives only
    // because the count starts again after each return.
    for (int absence = 0; absence < 2; ++absence) {
      play.Result(ben.Net.LeaveRoomAsync());
      play.Step(20);
      REQUIRE(play.Enter(ben, "room"));
      ben.Net.GameEventsRegisterPlayerAsMember();
      // More than one second has to pass with both present, since the count is set back only when
      // the timer reaches a full second.
      play.Step(2);
      REQUIRE(play.Events().CurrentStateEnum == ServerState::Gameplay);
      CHECK(play.Member(1).IsAlive);
      CHECK(play.Member(1).ScoreValue == 20);
    }
    play.Result(ben.Net.LeaveRoomAsync());
    // About 45 of the 100 seconds are used before this and at most 35 more here, so the missing
    // player ends the event and not the clock.
    CHECK(play.StepUntil([&] { return play.Events().CurrentStateEnum != ServerState::Gameplay; }, 35));
    // The note and the reward are separate commands, so it waits until both have arrived.
    CHECK(play.StepUntil([&] { return isTold && !anna.ClientGameEvents.Unpaid.empty(); }));
    CHECK(anna.ClientGameEvents.Unpaid.at(0).Value == 400);
  }
}

TEST_CASE("scores are set or added, and never reach the value that means 'delivered'") {
  EventPlay play("mcr");
  REQUIRE(play.Reach(ServerState::Start));
  // A set value above 0 wins and the added one is ignored: 7 and 5 give 7. A set value of 0 counts
  // as missing, so 0 and 5 add 5. Adding INT32_MAX to the 7 must stop at INT32_MAX - 1 and not
  // overflow.
  const struct {
    int32_t Set, Add, Score;
  } reports[] = {{0, 5, 5}, {7, 5, 7}, {0, INT32_MAX, INT32_MAX - 1}, {3, 0, 3}, {INT32_MAX, 0, INT32_MAX - 1}};
  for (auto [set, add, score] : reports) {
    play.Report(0, {{uint8_t(EventClientDataFlags::SetScore), set}, {uint8_t(EventClientDataFlags::AddScore), add}});
    CHECK(play.Member(0).ScoreValue == score);
  }
}

TEST_CASE("a player gets his reward before the results, and too few players are told why nothing begins") {
  EventPlay play("drf");
  using Heard = std::vector<std::string>;
  Heard heard;
  // The state is sent again and again during an event, so repeats are dropped and only the changes
  // remain.
  auto hear = [&](std::string what) {
    if (heard.empty() || heard.back() != what) heard.push_back(std::move(what));
  };
  auto& anna = play.Players[0]->Net;
  anna.ClientGameEvents.OnDataReceived.Add([&](const ValueMap& data) {
    // The names stand in the order of the client state's values, because the value is used as the
    // index.
    const char* names[] = {"none", "waiting", "start", "play", "end"};
    hear(names[int(*FindFlag<Client::GameEvents::State>(data, EventDataFlags::ClientState))]);
  });
  // The client stores a reward before it calls the listeners, so the last unpaid one is the one
  // that has just come.
  anna.ClientGameEvents.OnRewardReceived.Add(
      [&] { hear(fmt::format("{}", anna.ClientGameEvents.Unpaid.back().Value)); });
  anna.ClientRoomEvents.OnNotification.Add([&](const std::string&, const std::string&) { hear("note"); });
  engine::localization.Load("content/texts");
  REQUIRE(play.Reach(ServerState::Start));

  // Nobody scored, so the prize is the 100 for the other places. It must come before "end", when
  // the results are shown.
  Heard expected = {"waiting", "start", "play", "100", "end", "waiting"};
  // Empty on purpose: doctest runs the whole test once for each subcase, and this run keeps the
  // expected list as it is.
  SUBCASE("the event is played to its end") {}
  SUBCASE("the other player leaves during the countdown") {
    play.Players[1]->Net.GameEventsUnregisterPlayerAsMember();
    // The event never comes into play, so there is a note but no reward.
    expected = {"waiting", "start", "note", "end", "waiting"};
  }
  REQUIRE(play.Reach(ServerState::Waiting));
  // Lets the last change of state reach the client after the server has made it.
  play.Step(0.3);
  CHECK(heard == expected);
}

TEST_CASE("the debug window shows a room's events, and can change to any phase from any other") {
  EventPlay play("tch");
  auto& window = Server::Debug::EventManagerDebugWindow::Create(play.Events());
  // Returns the window's text after the press. Without a button it serves to read the text.
  auto press = [&](const char* button = "") { return engine::DebugGuiProbe::Press(window, button); };
  auto shows = [&](const char* words) { return press().find(words) != std::string::npos; };
  CHECK(press().starts_with("(moved to 10, 10)\n"));
  // The note about the move is gone in the second drawing. It comes back only after ResetRect.
  CHECK(press().starts_with("State: Waiting\nState Class: StateWaiting\n"));
  CHECK(shows("Current Event: null\nNext Event: tch\nRegisteredMembers: 2\n"));
  window.ResetRect();
  CHECK(shows("(moved to 10, 10)"));

  const char* phases[] = {"Waiting", "Preparing", "Start", "Gameplay", "End"};
  for (const char* from : phases)
    for (const char* to : phases) {
      // Goes through all 25 pairs of phases. Each ends in Gameplay, so that there is an event
      // whose members and props can be shown.
      for (const char* button : {from, to, "Gameplay"}) press(button);
      CHECK(shows("Members: (2)\n   [ALIVE] Name:"));
      CHECK(shows("Props: (34):\n   PROP Id: "));
      press("End");
    }
  // None has no state of its own to change to.
  CHECK_THROWS_AS(play.Events().ChangeState(ServerState::None), std::out_of_range);
  press("Clear registered members");
  CHECK(play.Events().RegisteredMembers().empty());

  CHECK(press("Dispose") == "EventManager not found!\n");
  play.Players[0]->Net.GameEventsRegisterPlayerAsMember();
  // Time enough for a registration to arrive and a new phase to begin, if the disposed manager
  // still did anything.
  play.Step(5);
  CHECK(play.Events().CurrentStateEnum == ServerState::None);
  CHECK(play.Events().RegisteredMembers().empty());
}

}  // namespace
}  // namespace Drav::Multiplayer
