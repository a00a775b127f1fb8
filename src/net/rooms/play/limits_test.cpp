// Tests that a client which breaks the rules can't harm the others, and that an honest one never meets a limit.
#include <doctest/doctest.h>

#include "engine/core/log.h"
#include "engine/net/seats.h"
#include "net/rooms/play/playground.h"
#include "net/rooms/server/testing.h"

namespace Drav::Multiplayer::LimitTests {

using Nox::Serialization::BinarySerializer;
using Nox::Serialization::Bytes;
using Testing::BareClient;
using Testing::Batch;
using Testing::UsualRoom;

// Lets bare clients send whatever they like to today's server, next to real players, and measures
// what that costs everybody else. A test sets Network.From to choose the address of the
// connections made after it, since many limits count by address and not by player. Run then moves
// the server, the players and the bare clients through simulated time, and the test looks at who
// is still connected, how many bytes arrived, which rooms exist and what was logged. Commands sent
// without a Run between them reach the server close together, and several tests depend on that to
// make a burst.
struct HostilePlay : Playground {
  engine::LogCapture Log;
  // Held by pointer, so that references from AddStranger and those captured in callbacks stay
  // valid while the list grows.
  std::vector<std::unique_ptr<BareClient>> Strangers;

  // The number in the name is the count before this one is added, so the first is "stranger0". The
  // short run gives the connection time to open.
  BareClient& AddStranger() {
    Strangers.push_back(std::make_unique<BareClient>(Network.Connect(), fmt::format("stranger{}", Strangers.size())));
    Run(0.03);
    return *Strangers.back();
  }
  // Joins the lobby and the room in one batch. Whether the server let him in isn't checked here;
  // tests that need it look at the room's players.
  BareClient& AddMember(PropertyContainer properties = {}) {
    BareClient& member = AddStranger();
    member.Send(Batch({member.JoinLobby(), member.Join(std::move(properties))}));
    Run(0.2);
    return member;
  }
  // Puts a room straight into the lobby, with no client as its maker and nobody in it.
  static Server::RoomServerView& AddLeftRoom(Server::LobbyServerView& lobby, const RoomOptions& options) {
    Server::RoomServerView& room = lobby.AddRoom(options);
    ++room.LastChangedRoomTimestamp;
    lobby.HandleUpdatedRoom(room);
    return room;
  }
  // The bare clients are stepped before each frame of the play, so what they read was sent in an
  // earlier frame. Callers below count Run(0.01) as one frame.
  void Run(double seconds) {
    for (const double end = engine::loop.Time.Real + seconds; engine::loop.Time.Real < end; Step())
      for (auto& stranger : Strangers) stranger->Step();
  }
};

// Gives the keys from "k<first>" on, each with a value of one byte. Calls with separate ranges
// don't overlap: ManyKeys(60) ends at k59, and ManyKeys(60, 100) goes from k100 to k159.
PropertyContainer ManyKeys(int count, int first = 0) {
  Hashtables::PropertyMap map;
  std::vector<Hashtables::PropertyMap::Entry> entries;
  for (int i = first; i < first + count; ++i) entries.push_back({fmt::format("k{}", i), uint8_t(1)});
  map.Assign(std::move(entries));
  return map;
}
// Short to send, but whoever unpacks it has to make a separate array for each element.
Value SmallArrays(size_t count) { return std::vector<Value>(count, std::vector<Value>()); }
std::string Noise(engine::Random& random, size_t length) {  // which can't be compressed
  std::string text(length, ' ');
  for (char& letter : text) letter = char(random.Range(' ', 127));
  return text;
}

TEST_CASE("a client that makes the server send too much is disconnected, and doesn't fill the log") {
  const struct {
    const char* Kind;
    int Times;
    std::function<void(BareClient&)> Send;
  } floods[] = {
      {"questions with long answers", 150, [](BareClient& he) { he.Ask(RoomCall::ServerGetPlayersInRoom); }},
      {"states that the others would have to unpack", 40,
       [](BareClient& he) {
         std::vector<SerializeViewData> views{{1, BinarySerializer::Serialize(SmallArrays(3000), true)}};
         he.Send(he.InRoom(OpCode::RoomEventObjectStream, PayloadFlag::RoomObjectData, views));
       }},
      {"changes that are refused", 200,
       [](BareClient& he) {
         // These keys come on top of k0 to k59, which he puts into the room before the flood.
         he.Send(he.InRoom(OpCode::RoomEventPropertiesChanged, PayloadFlag::RoomProperties, ManyKeys(60, 100)));
       }},
      {"one car after another", 64, [](BareClient& he) { he.Send(he.Instantiate("car")); }},
  };
  for (auto& flood : floods) {
    CAPTURE(std::string(flood.Kind));
    HostilePlay play;
    Player& anna = play.AddInRoom("anna");
    anna.Net.Client->IsQueueRunning = false;  // the test has no template for his cars, so she would log errors
    play.Log.Lines.clear();
    // Makes each answer about the players in the room long. Answered in full and uncompressed, 150
    // questions would bring back 1.5 million characters, more than the bound on ReceivedBytes
    // below.
    BareClient& he = play.AddMember({{{"long", std::string(10000, 'x')}}});
    PropertyContainer heavy = ManyKeys(60);
    heavy.SetProperty("long", std::string(8000, 'x'));
    he.Send(Batch(
        {he.Instantiate("car"), he.InRoom(OpCode::RoomEventPropertiesChanged, PayloadFlag::RoomProperties, heavy)}));
    play.Run(0.1);
    // The preparations must not meet a limit themselves, so that whatever is logged later comes
    // from the flood.
    REQUIRE(play.Log.Lines.empty());

    for (int i = 0; i < flood.Times; ++i) flood.Send(he);
    play.Run(0.5);
    CHECK(he.IsClosed());
    // At most one line for each message and one more: 64 cars may leave 65 lines.
    CHECK(std::ssize(play.Log.Lines) <= flood.Times + 1);
    CHECK(he.ReceivedBytes < Server::Limits::KB * 1024);
    CHECK(play.ServerRoom()->Players.size() == 1);
    CHECK(anna.InRoom());
  }
}

TEST_CASE("a client can send as many commands at once as the game does, and no more") {
  HostilePlay play;
  BareClient& he = play.AddStranger();
  std::vector<CommandMessage> batch(Common::CommandTransfer::MaxCommandsToServer, he.JoinLobby());
  // The room is made by the last command that still fits. In the batch that is one longer, this
  // command is within the limit too, so finding no room shows that the whole batch was refused and
  // not just cut short.
  batch.back() = he.Create(UsualRoom("room"));
  // The long batch goes first. The same client then succeeds with the shorter one, so the refusal
  // didn't cost him his connection.
  for (bool isTooLong : {true, false}) {
    std::vector<CommandMessage> sent = batch;
    if (isTooLong) sent.push_back(he.JoinLobby());
    he.Send(Batch(sent));
    play.Run(0.1);
    CHECK(play.ServerRooms() == (isTooLong ? 0 : 1));
  }
}

TEST_CASE("the next player can enter a room, whatever its members have put into it") {
  // Ranges from a great many tiny values to a single long one, because a limit on bytes alone
  // wouldn't hold back both.
  const Value fillings[] = {std::vector<Value>(59000), std::vector<Value>(4000), std::vector<Value>(350),
                            SmallArrays(100), std::string(11000, 'x')};
  for (const Value& filling : fillings) {
    CAPTURE(filling.ToString().substr(0, 30));
    HostilePlay play;
    BareClient& first = play.AddStranger();
    RoomOptions options = UsualRoom("room");
    options.MaxPlayers = 255;
    first.Send(Batch({first.JoinLobby(), first.Create(options), first.Join()}));
    for (int i = 0; i < 8; ++i) play.AddMember();
    int keys = 0;
    for (auto& member : play.Strangers) {
      PropertyContainer own({{"p3", Common::RoomUserId(member->ChatId)}, {"filling", filling}});
      member->Send(member->InRoom(OpCode::RoomEventUserPropertiesChanged, PayloadFlag::UserProperties, own));
      // No two members write the same key: the first uses his chat id and k2100 to k4199, the
      // second his own id and k4200 to k6299, and so on. Nothing is replaced, so the room gets as
      // full as the server allows.
      for (const PropertyContainer& change :
           {PropertyContainer({{member->ChatId, filling}}), ManyKeys(2100, keys += 2100)})
        member->Send(member->InRoom(OpCode::RoomEventPropertiesChanged, PayloadFlag::RoomProperties, change));
      // Eight cars for each of nine members, with names of 128 characters that differ only in the
      // last one, from 'a' to 'h'.
      for (int i = 0; i < 8; ++i) member->Send(member->Instantiate(std::string(127, 'x') + char('a' + i)));
    }
    play.Run(2);
    REQUIRE(play.ServerRoom()->Players.size() == 9);
    Player& anna = play.AddInRoom("anna");
    CHECK(anna.Others() == 9);
    // Ten players are in a room that asked for 255 places, and still it has to count as full.
    CHECK(play.ServerRoom()->IsFull());
    play.Run(1);
    CHECK(anna.InRoom());
  }
}

TEST_CASE("a player who leaves and comes back all the time costs the others no more than one who stays") {
  HostilePlay play;
  play.Network.From = "10.0.0.1";
  BareClient& maker = play.AddStranger();
  engine::Random random(1);
  RoomOptions options = UsualRoom("room");
  // Whoever enters is sent the room's properties, so this makes each of the 150 entries below
  // costly.
  options.CustomProperties.SetProperty("long", Noise(random, 7000));
  maker.Send(Batch({maker.JoinLobby(), maker.Create(options)}));
  play.Network.From = "10.0.0.2";
  BareClient& anna = play.AddMember();
  double since = engine::loop.Time.Real;
  // Each call measures from the one before, because it resets both the clock and the byte count.
  // The 150 rounds of 0.1 seconds that come first take 15 seconds, so anna may get 768 + 128 * 15
  // = 2688 KB.
  auto checkReceived = [&] {  // anna gets no more than one address may send
    const double seconds = engine::loop.Time.Real - std::exchange(since, engine::loop.Time.Real);
    CHECK(double(std::exchange(anna.ReceivedBytes, 0)) < double(Server::Limits::KB) * (768 + 128 * seconds));
  };

  for (int i = 0; i < 150; ++i) {
    maker.Send(maker.Join());
    play.Run(0.05);
    maker.Send(maker.InRoom(OpCode::RoomLeave).Build());
    play.Run(0.05);
  }
  checkReceived();

  // Fresh noise each time, so a change is neither equal to the one before nor made small by
  // compression.
  auto sendChange = [&](BareClient& he) {
    PropertyContainer change({{"p3", Common::RoomUserId(he.ChatId)}, {"long", Noise(random, 9000)}});
    he.Send(he.InRoom(OpCode::RoomEventUserPropertiesChanged, PayloadFlag::UserProperties, change));
  };
  // Sends one change a frame and stops early if he is disconnected. The answer is taken before he
  // closes the connection himself.
  auto visit = [&](int changes) {  // false: he was disconnected
    BareClient& he = play.AddMember();
    for (; changes > 0 && he.IsConnected(); --changes) {
      sendChange(he);
      play.Run(0.01);
    }
    const bool isWelcome = he.IsConnected();
    he.Net.Disconnect();
    return isWelcome;
  };
  play.Network.From = "10.0.0.3";
  // Ten visits would send 600 changes of 9000 characters, 5.4 million in all. They last about
  // eight seconds, which allows roughly 768 + 128 * 8 = 1792 KB, so a new login must not bring a
  // new allowance.
  for (int login = 0; login < 10; ++login) visit(60);
  checkReceived();
  // Another player at his address can still enter, each time after her connection broke.
  for (int i = 0; i < 4; ++i) play.AddInRoom("sister").Net.Disconect(DisconnectCause::UnknownClientError);

  play.Network.From = engine::Seats::ProxyAddress;
  // Many players can come through one proxy, so each of them has to be still connected after his
  // 20 changes, whoever came before.
  for (int player = 0; player < 3; ++player) CHECK(visit(20));

  // They enter with little, and leave with much.
  play.Network.From = "10.0.0.4";
  std::vector<BareClient*> neighbours;
  for (int i = 0; i < 30; ++i) {
    neighbours.push_back(&play.AddStranger());
    neighbours.back()->Send(neighbours.back()->JoinLobby());
  }
  play.Run(10);
  // Starts a new measurement, so that the turns below are judged alone.
  checkReceived();
  for (int i = 0; i < 150; ++i) {
    // The 30 neighbours take turns, so each enters five times in the 150 rounds.
    BareClient& he = *neighbours[size_t(i) % neighbours.size()];
    he.Send(he.Join({{{"long", ""}}}));
    play.Run(0.05);
    for (int change = 0; change < 2; ++change) sendChange(he);
    play.Run(0.05);
    he.Send(he.InRoom(OpCode::RoomLeave).Build());
  }
  checkReceived();
}

TEST_CASE("players of one address flood a room in turns: all others stay connected, and honest ones are still seen") {
  HostilePlay play;
  play.Network.From = "10.0.0.1";
  BareClient& anna = play.AddStranger();
  anna.Send(Batch({anna.JoinLobby(), anna.Create(UsualRoom("room")), anna.Join()}));
  play.Network.From = "10.0.0.2";
  BareClient& honest = play.AddMember();
  int look = 0, seen = 0;  // the look of the honest player's car, and the one that anna knows
  anna.OnCommand = [&](const CommandMessage& news) {
    if (news.OpCode != OpCode::RoomEventUserPropertiesChanged) return;
    const auto& properties = news.GetFlagValue<PropertyContainer>(PayloadFlag::UserProperties);
    // The flooding players send a look of 0, so the highest value is the honest player's latest.
    seen = std::max(seen, properties.GetPropertyOr<int32_t>("look"));
  };

  constexpr double speed = 250 * Server::Limits::KB;  // the bytes that her connection carries in a second
  double received = 0, unread = 0, mostUnread = 0;
  auto run = [&](int frames) {
    for (; frames > 0; --frames) {
      play.Run(0.01);
      const double news = double(std::exchange(anna.ReceivedBytes, 0));
      received += news;
      // A model of her connection: each frame adds what came and takes away what the line can
      // carry in that time. It doesn't fall below zero, because a quiet frame can't be saved up
      // for later.
      unread += news - speed / engine::TicksPerSecond;
      unread = std::max(unread, 0.0);
      mostUnread = std::max(mostUnread, unread);
    }
  };
  engine::Random random(1);
  auto change = [&](BareClient& he, int32_t newLook) {
    const PropertyContainer properties(
        {{"p3", Common::RoomUserId(he.ChatId)}, {"look", newLook}, {"long", Noise(random, 9000)}});
    he.Send(Batch({he.InRoom(OpCode::RoomEventUserPropertiesChanged, PayloadFlag::UserProperties, properties)}, false));
  };

  constexpr size_t seats = 4, players = 50;
  std::vector<BareClient*> neighbours;
  for (size_t i = 0; i < players; ++i) {
    neighbours.push_back(&play.AddStranger());
    neighbours[i]->Send(neighbours[i]->JoinLobby());
    if (i < seats) neighbours[i]->Send(neighbours[i]->Join());
  }
  run(60);
  // A frame passes only after every second round, so eight changes of 9000 characters arrive
  // together in most frames.
  for (int i = 0; i < 45; ++i, run(i % 2))
    for (size_t seat = 0; seat < seats; ++seat) change(*neighbours[seat], 0);
  CHECK(mostUnread < double(engine::ListenOptions().MaxBacklog));

  received = 0;  // by now they have used up what they may send at once
  const double start = engine::loop.Time.Real;
  for (size_t turn = 0; turn < 3 * players; ++turn) {
    // Four neighbours are in the room at a time. In turn 0 neighbour 0 leaves and number 4 enters,
    // which leaves 1 to 4 to send the changes below; the modulo starts again after the 50th.
    BareClient& next = *neighbours[(turn + seats) % players];
    neighbours[turn % players]->Send(next.InRoom(OpCode::RoomLeave).Build());
    next.Send(next.Join());
    if (turn % 15 == 0) {
      // The honest player's last look has had 15 turns of 6 frames to arrive, 90 frames in all,
      // while the others kept flooding from the same address.
      CHECK(seen == look);
      change(honest, ++look);
    }
    for (int i = 0; i < 6; ++i, run(1))
      for (size_t seat = 0; seat < seats; ++seat) change(*neighbours[(turn + 1 + seat) % players], 0);
  }
  CHECK(mostUnread < double(engine::ListenOptions().MaxBacklog));
  // With the burst used up, her average may be at most a tenth above 128 KB a second, however
  // often the senders change places.
  CHECK(received < 1.1 * 128 * Server::Limits::KB * (engine::loop.Time.Real - start));  // delayed commands count, too
  CHECK(honest.IsConnected());
}

TEST_CASE("a player can enter and show his new car although others at his address have used up their allowance") {
  HostilePlay play;
  play.Network.From = "10.0.0.1";
  BareClient& anna = play.AddStranger();
  anna.Send(Batch({anna.JoinLobby(), anna.Create(UsualRoom("room")), anna.Join()}));
  std::vector<int32_t> looks;  // for each call that announces a car, the look that she knows then
  int32_t known = 0;
  anna.OnCommand = [&](const CommandMessage& news) {
    if (news.OpCode == OpCode::RoomEventRPC) looks.push_back(known);
    if (news.OpCode == OpCode::RoomEventUserPropertiesChanged)
      known = news.GetFlagValue<PropertyContainer>(PayloadFlag::UserProperties).GetPropertyOr<int32_t>("look");
  };
  play.Network.From = "10.0.0.2";
  play.AddMember();
  Server::RoomServerView& room = *play.ServerRoom();
  // Owes the difference between what is left and what is wanted: with 700 left and 1 wanted, it
  // owes 699. A negative number puts the address into debt. The last player in the room is from
  // this address throughout.
  auto setAllowance = [&](double bytes) {  // of his address
    Common::Allowance& share = room.ShareOf(*room.Players.back());
    share.Owe(share.Left(engine::loop.Time.Real) - bytes, engine::loop.Time.Real);
  };

  BareClient& he = play.AddStranger();
  he.Send(he.JoinLobby());
  play.Run(0.1);
  setAllowance(1);
  he.Send(he.Join({{{"long", std::string(5000, 'x')}}}));
  play.Run(0.2);
  // Anna, the first member and he: 5000 characters of properties got him in although the address
  // had one byte left.
  CHECK(room.Players.size() == 3);

  he.Send(he.Instantiate("car"));
  play.Run(0.1);
  Common::RpcData exchange{1, Common::RoomUserId(he.ChatId), "RPCSpawnVehicle"};
  exchange.RpcParameters = {std::string(32, 'x'), engine::Vec3(1.5f), engine::Quat()};
  const Bytes call = BinarySerializer::Serialize(Value(exchange), true);
  for (int32_t look = 1; look <= 2; ++look) {
    setAllowance(-1000000);
    const PropertyContainer properties({{"p3", Common::RoomUserId(he.ChatId)}, {"look", look}});
    // Change and call go in one batch, the look first, and must arrive in that order although the
    // address is deep in debt.
    he.Send(Batch({he.InRoom(OpCode::RoomEventUserPropertiesChanged, PayloadFlag::UserProperties, properties),
                   he.InRoom(OpCode::RoomEventRPC, PayloadFlag::RoomRpcData, call)}));
    play.Run(1.1);
  }
  // Both calls arrived, each after the look that belongs to it. If a call overtook its change,
  // this would read 0 and 1.
  CHECK(looks == std::vector{1, 2});

  // He can't flood the others in this way.
  setAllowance(0);
  // A hundred calls at once. Two looks were noted before, so at most 57 of these may get through
  // in the short run.
  for (int i = 0; i < 5; ++i)
    he.Send(Batch(std::vector(20, he.InRoom(OpCode::RoomEventRPC, PayloadFlag::RoomRpcData, call))));
  play.Run(0.05);
  CHECK(looks.size() < 60);
}

TEST_CASE("a client can read a batch that strangers have filled with the largest properties") {
  Common::RegisterGameTypes();
  const PropertyContainer largest({{"text", std::string(4500, 'x')}, {"nulls", std::vector<Value>(220)}});
  // The properties must be within what the server accepts from a player, or the batch below could
  // never occur.
  REQUIRE(BinarySerializer::CostOf(largest, Server::Limits::PlayerProperties));
  const CommandMessage news = CommandMessageBuilder(OpCode::RoomEventUserPropertiesChanged)
                                  .WithFlagValue(PayloadFlag::UserProperties, largest)
                                  .Build();
  constexpr size_t most = Common::CommandTransfer::MaxCommandsToClient;
  size_t read = 0;
  Common::CommandTransfer::ReceiveIncomingCommands(Batch(std::vector(most, news)), [&](CommandMessage) { ++read; });
  // A reader that gave up partway, for instance at a limit of its own, would count fewer.
  CHECK(read == most);
}

TEST_CASE("a player's news and new rooms are told at once while another one's calls cause more than a frame can send") {
  HostilePlay play;
  BareClient &anna = play.AddStranger(), &ben = play.AddStranger(), &carl = play.AddStranger();
  anna.Send(Batch({anna.JoinLobby(), anna.Create(UsualRoom("room")), anna.Join()}));
  ben.Send(Batch({ben.JoinLobby(), ben.Join()}));
  bool isTold = false;
  ben.OnCommand = [&](const CommandMessage& news) { isTold |= news.OpCode == OpCode::RoomEventUserPropertiesChanged; };
  carl.Send(carl.JoinLobby());
  size_t listed = 0;
  carl.OnCommand = [&](const CommandMessage& news) {
    // Keeps the length of the latest list, not a sum.
    if (news.OpCode == OpCode::LobbyEventUpdate)
      listed = news.GetFlagValue<std::vector<RoomInfo>>(PayloadFlag::RoomInfo).size();
  };

  constexpr auto dearCall = RoomCall(100);
  const EncodedCommand command = Server::ServerNetworkPeer::CreateResponceRoomEventObjectDestroy(1);
  // A call made up for this test: each one queues 10000 commands for its sender, so the 200 below
  // ask for two million.
  play.Server->Intake.Serve(dearCall, [&](ConnectionId client, TransferReader&) {
    for (int i = 0; i < 10000; ++i) play.Server->ServerNetworkPeer.EnqueueCommand(client, command);
  });
  play.Network.From = "10.0.0.2";
  BareClient& he = play.AddStranger();
  play.Run(0.5);
  for (int i = 0; i < 200; ++i) he.Ask(dearCall);
  play.Run(0.1);
  const PropertyContainer lights({{"p3", Common::RoomUserId(anna.ChatId)}, {"light", true}});
  anna.Send(anna.InRoom(OpCode::RoomEventUserPropertiesChanged, PayloadFlag::UserProperties, lights));
  // Four frames are all that the news gets, so it can't wait until the long queue is sent.
  play.Run(4 / engine::TicksPerSecond);
  CHECK(isTold);
  CHECK(listed == 1);
  // Her commands name this room from here on. The first one stays in the list, as ben is still in
  // it, so carl has to see two.
  anna.Room = "new";
  anna.Send(Batch({anna.Create(UsualRoom("new")), anna.Join()}));
  play.Run(0.3);
  CHECK(listed == 2);
}

TEST_CASE("a list of rooms that changes all the time takes little of a player's bandwidth") {
  HostilePlay play;
  BareClient& anna = play.AddStranger();
  anna.Send(anna.JoinLobby());
  play.Run(0.5);
  Server::LobbyServerView& lobby = *play.Server->LobbyController.Lobbies().front();
  engine::Random random(1);
  // Noise in the id and the name keeps compression from hiding what the list costs.
  auto addRoom = [&] { play.AddLeftRoom(lobby, UsualRoom(Noise(random, 32))).Name = Noise(random, 60); };
  auto sentWithin = [&](double seconds) {
    anna.ReceivedBytes = 0;
    play.Run(seconds);
    return anna.ReceivedBytes;
  };
  addRoom();
  // While changes are rare, each one is told within a quarter of a second.
  CHECK(sentWithin(0.25) > 0);
  addRoom();
  CHECK(sentWithin(0.25) > 0);

  while (lobby.Rooms.size() < Server::Limits::MaxEmptyRooms) addRoom();
  size_t sent = 0;
  constexpr int seconds = 20;
  for (int i = 0; i < 10 * seconds; ++i) {
    // Takes one room away for each that is added, so the list keeps its length and only its
    // contents change.
    lobby.RemoveRoom(*lobby.Rooms.front());
    addRoom();
    sent += sentWithin(0.1);
  }
  // The 200 changes within 20 seconds may cost 800 KB in all, however long the list is.
  CHECK(sent < seconds * 40 * Server::Limits::KB);
  addRoom();
  anna.Send(anna.InRoom(OpCode::LobbyEventUpdate).Build());
  // A player who asks for the list gets it at once, without waiting for the next regular one.
  CHECK(sentWithin(0.05) > 0);
}

TEST_CASE("empty rooms are few, small and soon gone, and the list always shows the rooms with players") {
  HostilePlay play;
  play.AddInRoom("anna");
  RoomOptions options = UsualRoom("padded");
  // Three thousand names of properties for the lobby are too many, so the room must not be made at
  // all.
  options.CustomRoomPropertiesForLobby.resize(3000);
  BareClient& padder = play.AddStranger();
  padder.Send(Batch({padder.JoinLobby(), padder.Create(options)}));
  play.Run(0.1);
  CHECK(!play.ServerRoom("padded"));

  Player& carl = play.AddInLobby("carl");
  play.Result(carl.Net.CreateRoomAsync(play.Room("carl's")));
  play.Network.From = "10.0.0.2";
  BareClient& flood = play.AddStranger();
  for (int i = 0; i < 600; ++i) {
    // Has no connection; it only builds commands under another name, which the one flooding client
    // sends as his own.
    const BareClient as(nullptr, fmt::format("maker{}", i));
    flood.Send(Batch({as.JoinLobby(), as.Create(UsualRoom(as.ChatId))}));
    play.Run(0.01);
  }
  // What one address may have, and besides it the rooms of anna and carl. Carl's room is empty
  // too, but a flood from another address must not push it out.
  CHECK(play.ServerRooms() == Server::Limits::MaxEmptyRoomsOfAddress + 2);
  CHECK(play.Enter(carl, "carl's"));
  play.Result(carl.Net.LeaveRoomAsync());

  for (int i = 0; i < 220; ++i) {
    // Fifteen strangers for each address, so the limit that is met now is the one for the whole
    // server.
    play.Network.From = fmt::format("10.0.1.{}", i / 15);
    play.AddStranger();
  }
  for (auto& he : play.Strangers) {
    he->Send(he->JoinLobby());
    for (char room : {'a', 'b', 'c'}) {
      // Pads the id to 31 characters and adds the letter, which makes 32 and keeps the three rooms
      // of a client apart.
      options = UsualRoom(fmt::format("{:_<31}{}", he->ChatId, room));
      // Asks for an hour, but after the 40 seconds below only the two rooms with players may be
      // left.
      options.LifeTimeWaitOnEnter = options.LifeTimeWaitOnLeave = 3600;
      he->Send(he->Create(options));
    }
  }
  play.Run(2);
  // The one more is anna's room, which isn't empty.
  CHECK(play.ServerRooms() == Server::Limits::MaxEmptyRooms + 1);
  play.AddInRoom("ben", "last");
  Player& late = play.AddInLobby("late");
  std::vector<RoomInfo> listed;
  late.Net.ClientEvents.OnLobbyUpdateRooms.Add([&](const std::vector<RoomInfo>& rooms) { listed = rooms; });
  REQUIRE(play.StepUntil([&] { return !listed.empty(); }));
  auto isListed = [&](const char* id) { return std::ranges::count(listed, id, &RoomInfo::Id) == 1; };
  CHECK(isListed("room"));
  CHECK(isListed("last"));
  play.Run(40);
  CHECK(play.ServerRooms() == 2);

  // If there are more rooms than a list holds, the full ones are left out.
  auto& lobby = *play.Server->LobbyController.Lobbies().front();
  // With no places at all, even an empty room is full.
  for (int i = 0; i < 2000; ++i) play.AddLeftRoom(lobby, UsualRoom(fmt::format("{:032}", i))).MaxPlayers = 0;
  // Added after the 2000 full ones, so a list that simply stopped at its limit would miss it.
  play.AddLeftRoom(lobby, UsualRoom("free"));
  listed = lobby.GetRoomsInfo();
  CHECK(listed.size() < 2000);
  CHECK(isListed("free"));
}

TEST_CASE("a player gets into the room that he has made, however fast strangers enter each room of the list") {
  HostilePlay play;
  for (int i = 0; i < 2; ++i) {
    BareClient& he = play.AddStranger();
    he.OnCommand = [&he](const CommandMessage& news) {
      if (news.OpCode != OpCode::LobbyEventUpdate) return;
      for (const RoomInfo& room : news.GetFlagValue<std::vector<RoomInfo>>(PayloadFlag::RoomInfo)) {
        he.Room = room.Id;
        // Each of the two strangers tries to enter as soon as a list names the room. Together they
        // could take both of its places before anna comes.
        he.Send(he.Join());
      }
    };
    he.Send(he.JoinLobby());
  }
  Player& anna = play.AddInLobby("anna");
  play.Result(anna.Net.CreateRoomAsync(play.Room("hers", 2)));
  play.Run(0.5);  // her connection is slow
  CHECK(play.Enter(anna, "hers"));
  play.Run(0.5);
  // Anna has one place, and a stranger got the other: hers was kept, but the room wasn't closed to
  // others.
  CHECK(play.ServerRoom("hers")->IsFull());
}

TEST_CASE("a player who waits to enter a room is answered, also when the room makes way for another one") {
  HostilePlay play;
  BareClient &he = play.AddStranger(), &anna = play.AddStranger();
  anna.Send(anna.JoinLobby());
  play.Run(0.1);
  auto answer = ResponseCode::None;
  anna.OnCommand = [&](const CommandMessage& news) {
    if (news.OpCode == OpCode::RoomJoin) answer = news.GetFlagValue<ResponseCode>(PayloadFlag::ServerReponceCode);
  };
  he.Send(Batch({he.JoinLobby(), he.Create(UsualRoom("room")), he.Join()}));
  anna.Send(anna.Join());  // has to wait, because he has only just entered
  he.Send(he.InRoom(OpCode::RoomLeave).Build());
  // Together with the room that he left, this is one more than his address may have, so the first
  // one makes way while anna still waits for it.
  for (size_t i = 0; i < Server::Limits::MaxEmptyRoomsOfAddress; ++i)
    he.Send(he.Create(UsualRoom(fmt::format("another {}", i))));
  play.Run(0.3);
  CHECK(!play.ServerRoom("room"));
  CHECK(answer == ResponseCode::RoomRemovedFromList);
}

TEST_CASE("five drivers behind one stalled connection meet no limit, and the others miss nothing") {
  HostilePlay play;
  // The test has no template for the drivers' cars, so her game is kept from making them.
  play.AddInRoom("anna").Net.Client->IsQueueRunning = false;
  play.Log.Lines.clear();
  play.Network.From = "10.0.0.2";
  constexpr int family = 5;
  int states[family] = {};  // that each of them gets
  for (int i = 0; i < family; ++i) {
    BareClient& driver = play.AddMember();
    driver.Send(driver.Instantiate("car"));
    // The index is copied, because the callback is used long after this round of the loop.
    driver.OnCommand = [&states, i](const CommandMessage& news) {
      states[i] += news.OpCode == OpCode::RoomEventObjectStream;
    };
  }
  play.Run(0.1);
  const Bytes state = BinarySerializer::SerializeArray(std::vector<Value>(25, 1.5f), false);
  PropertyContainer lights = ManyKeys(45);
  const int seconds = engine::ListenOptions().IdleSeconds;
  // Nothing runs inside these loops, so everything that five drivers send in IdleSeconds arrives
  // at once, as after a stalled connection.
  for (int second = 0; second < seconds; ++second)
    for (int i = 0; i < family; ++i) {
      BareClient& driver = *play.Strangers[size_t(i)];
      // The cars were made one after the other, so the first driver's has view 1 and the fifth's
      // view 5.
      const std::vector<SerializeViewData> drive{{i + 1, state}};
      for (int times = 0; times < 13; ++times)
        driver.Send(driver.InRoom(OpCode::RoomEventObjectStream, PayloadFlag::RoomObjectData, drive));
      lights.SetProperty("p3", Common::RoomUserId(driver.ChatId));
      // Each driver changes his lights in every second round only, with 46 properties each time.
      if (second % 2)
        driver.Send(driver.InRoom(OpCode::RoomEventUserPropertiesChanged, PayloadFlag::UserProperties, lights));
    }
  play.Run(1);
  CHECK(play.Log.Lines.empty());
  for (int i = 0; i < family; ++i) {
    CHECK(play.Strangers[size_t(i)]->IsConnected());
    CHECK(states[i] == 13 * seconds * (family - 1));  // nobody is told of his own car
  }
}

}  // namespace Drav::Multiplayer::LimitTests
