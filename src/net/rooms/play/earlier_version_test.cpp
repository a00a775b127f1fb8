// Players and operators update at different times. So today's game must work with a server of an earlier version, and
// the earlier game with today's server. In that version rooms had no host, and the server only passed on the scores,
// which the members kept.
#include <doctest/doctest.h>

#include "engine/core/log.h"
#include "net/rooms/play/playground.h"
#include "net/rooms/server/testing.h"
#include "net/wire/binary_serializer.h"
#include "net/wire/leaderboard_table.h"

namespace Drav::Multiplayer::EarlierVersionTests {

using Client::RoomObjectView;
using Client::Rooms::Leaderboard::LeaderboardTable;
using Client::Rooms::Leaderboard::SortType;

// Checks two mismatched pairs in whole play sessions: today's players with a small imitation of
// the earlier server, and a bare client that speaks like the earlier game with today's server.
// VersionPlay gives both the same probes: a wagon whose Place is streamed, and a leaderboard kept
// in the room's properties. Each variant overrides StepServer, so its own side moves on too while
// StepUntil waits for a result. Scores travel as a whole table that a player reads, extends and
// writes back, so one score has to arrive before the next player writes, or a row is lost.
class Wagon : public engine::Component, public Common::Rooms::INetworkSerialize {
  CLASS(Wagon, engine::Component)
 public:
  engine::Vec3 Place;
  void Serialize(Common::NetworkStream& stream) override { stream.Exchange(Place); }

 protected:
  void OnCreate() override { Get<RoomObjectView>()->ObservedComponents.push_back(this); }
};
// The template in VersionPlay asks for the component by this name, so the two strings must stay
// the same.
DESCRIBE_AS(Wagon, "RoomTestWagon") {}

const char* const s_Board = GameConstants::MP_LEADERBOARDS[1].id;

struct VersionPlay : Playground {
  VersionPlay() {
    // The content outlives a single play, and each test case makes a new one, so the template is
    // added only the first time.
    if (!engine::content.Has("test/wagon"))
      engine::content.AddFile("earlier_version_test",
                              R"({ "test/wagon": { "object": null, "RoomObjectView": {}, "RoomTestWagon": {} } })");
  }
  engine::LogCapture Log;
  // The position given here belongs to the object. Place is a separate value that a test sets
  // afterwards. Null if no object was made, so callers have to check.
  Wagon* Spawn(Player& player) {
    const ObjectSourceData source{"car", "test/wagon", Common::SourcePathType::Resources};
    auto made = Result(player.Net.InstantiateRoomObjectAsync(source, {1, 2, 3}, {}));
    return made.RoomObjectView ? made.RoomObjectView->Get<Wagon>() : nullptr;
  }
  // Searches the copies that this player holds, by the name of their owner. Places are compared
  // exactly, so tests use small whole numbers, which a float holds without rounding.
  bool Sees(const Player& player, const std::string& driver, engine::Vec3 place) {
    return StepUntil([&] {
      for (auto& [viewId, view] : player.Net.RoomController.RoomObjectViews())
        if (view && view->Owner()->Name == driver && view->Get<Wagon>()->Place == place) return true;
      return false;
    });
  }
  // Starts from the entries that this player's own copy of the room holds, and writes the whole
  // table back. If ben has read "anna 500" and scores 700, he sends both rows; had he not read it
  // yet, his table would lack hers.
  static void Score(Player& player, int score) {  // as the level's tables do
    PropertyContainer& room = player.Net.Client->CurrentRoom->CustomProperties;
    LeaderboardTable table(s_Board, SortType::Descending, 30, room.GetPropertyOr<LeaderboardTable>(s_Board).Entries);
    table.WriteEntry(player.UserId(), player.Net.Client->LocalPlayer->Name, score);
    room.SetProperty(s_Board, table);
  }
  static std::string Scores(const PropertyContainer& room) {
    std::string rows;
    for (auto& row : room.GetPropertyOr<LeaderboardTable>(s_Board).Entries)
      rows += fmt::format("{} {}, ", row.Username, row.Score);
    return rows;
  }
  bool Reads(const Player& player, const std::string& scores) {
    return StepUntil(
        [&] { return player.InRoom() && Scores(player.Net.Client->CurrentRoom->CustomProperties) == scores; });
  }
};

// A server of the earlier version, with one lobby and only the messages that the test needs.
class EarlierRooms {
 public:
  explicit EarlierRooms(std::unique_ptr<engine::ServerTransport> transport) : m_Net(std::move(transport)) {
    // One call may carry several commands. They are heard one after the other, so a batch can join
    // the lobby and then a room.
    m_Net.On(engine::CallId(RoomCall::ReceiveCommandsFromClientRPC), [this](auto client, auto batch) {
      Common::CommandTransfer::ReceiveIncomingCommands(batch, [&](CommandMessage said) { Hear(client, said); });
    });
    m_Net.OnDisconnected.Add([this](ConnectionId client, const std::string&) { Leave(client); });
  }
  void Step() {
    // Receiving comes first, so that the answers it causes leave in the same step.
    m_Net.Receive();
    m_Net.Flush();
  }

 private:
  struct Room {
    RoomInfo Info;
    PropertyContainer Properties;
    std::vector<ConnectionId> Members;
  };
  struct Guest {
    std::string UserId, Room;
    PropertyContainer Properties;
    // The commands that made his objects, by view id. They are repeated to players who enter
    // later.
    std::map<int32_t, CommandMessage> Objects;
  };
  void Hear(ConnectionId client, const CommandMessage& said);
  void Leave(ConnectionId client);
  void Say(ConnectionId client, CommandMessage command) {
    m_Net.Call(client, engine::CallId(RoomCall::ReceiveCommandFromServerRPC), Testing::Batch({std::move(command)}));
  }
  // With the default of 0 nobody is left out, which relies on no member having 0 as connection id.
  void Tell(const Room& room, const CommandMessage& command, ConnectionId except = 0) {
    for (ConnectionId member : room.Members)
      if (member != except) Say(member, command);
  }
  engine::NetworkServer m_Net;
  std::map<ConnectionId, Guest> m_Guests;
  std::map<std::string, Room> m_Rooms;
  int32_t m_LastView = 0;
};

void EarlierRooms::Hear(ConnectionId client, const CommandMessage& said) {
  // Makes the guest on his first command; his user id is filled in when he joins the lobby.
  Guest& guest = m_Guests[client];
  const auto& roomId = said.GetFlagValue<std::string>(PayloadFlag::RoomId);
  Room* room = m_Rooms.contains(roomId) ? &m_Rooms[roomId] : nullptr;
  auto answer = [&](ResponseCode code) {
    return CommandMessageBuilder(said.OpCode).WithFlagValue(PayloadFlag::ServerReponceCode, code);
  };
  auto aboutGuest = [&](OpCode what) {
    return CommandMessageBuilder(what)
        .WithFlagValue(PayloadFlag::UserId, guest.UserId)
        .WithFlagValue(PayloadFlag::UserProperties, guest.Properties)
        .Build();
  };
  switch (said.OpCode) {
    case OpCode::LobbyJoinOrCreate:
      guest.UserId = said.GetFlagValue<std::string>(PayloadFlag::UserId);
      return Say(client,
                 answer(ResponseCode::Ok)
                     .WithFlagValue(PayloadFlag::LobbyName, said.GetFlagValue<std::string>(PayloadFlag::LobbyName))
                     .Build());
    case OpCode::RoomCreate: {
      const auto& options = said.GetFlagValue<RoomOptions>(PayloadFlag::RoomOptions);
      // The maker isn't a member yet. He has to send a join as well, which is why anna can make
      // two rooms before she enters one.
      m_Rooms[options.id] = {{options.id, options.Name, "", 0, options.MaxPlayers}, options.CustomProperties, {}};
      return Say(client, answer(ResponseCode::Ok).Build());
    }
    case OpCode::RoomJoin: {
      if (!room) return;  // the earlier server gave no answer, and the game gave up by itself
      if (!guest.Room.empty()) return Say(client, answer(ResponseCode::PlayerAlreadyInOtherRoom).Build());
      guest.Room = roomId;
      guest.Properties.Merge(said.GetFlagValue<PropertyContainer>(PayloadFlag::UserProperties), false, false);
      room->Members.push_back(client);
      room->Info.PlayerCount = int32_t(room->Members.size());
      std::vector<PropertyContainer> members;
      // The newcomer is already in Members here, so the list that he gets includes himself.
      for (ConnectionId member : room->Members) members.push_back(m_Guests[member].Properties);
      Say(client, answer(ResponseCode::Ok)
                      .WithFlagValue(PayloadFlag::RoomInfo, room->Info)
                      .WithFlagValue(PayloadFlag::RoomProperties, room->Properties)
                      .WithFlagValue(PayloadFlag::RoomUsersProperties, members)
                      .Build());
      return Tell(*room, aboutGuest(OpCode::RoomEventUserEnter), client);
    }
    case OpCode::RoomLeave: Leave(client); return Say(client, answer(ResponseCode::Ok).Build());
    case OpCode::RoomGetBufferedCommands:
      for (ConnectionId member : room->Members)
        for (auto& [viewId, object] : m_Guests[member].Objects)
          if (member != client) Say(client, object);
      return;
    case OpCode::RoomEventObjectInstantiate: {
      CommandMessage object = said;
      // The server numbers the objects, from 1 on. The id is written into the command before it is
      // stored, so latecomers get the same one, and the maker is told too, because he learns the
      // id from this.
      object.Payload[uint8_t(PayloadFlag::RoomObjectViewId)] = ++m_LastView;
      guest.Objects[m_LastView] = object;
      return Tell(*room, object);
    }
    case OpCode::RoomEventPropertiesChanged: {
      room->Properties.Merge(said.GetFlagValue<PropertyContainer>(PayloadFlag::RoomProperties), false, false);
      // Passes on all properties of the room after the merge, not just those that changed.
      return Tell(
          *room,
          CommandMessageBuilder(said.OpCode).WithFlagValue(PayloadFlag::RoomProperties, room->Properties).Build(),
          client);
    }
    case OpCode::RoomEventUserPropertiesChanged:
      guest.Properties.Merge(said.GetFlagValue<PropertyContainer>(PayloadFlag::UserProperties), true, false);
      return Tell(*room, aboutGuest(said.OpCode), client);
    case OpCode::RoomEventObjectStream: return Tell(*room, said);  // its sender heard it, too
    case OpCode::RoomEventRPC: return Tell(*room, said, client);
    default: return;
  }
}

// Serves both a leave command and a lost connection. He is taken out of Members before anything is
// told, so only the others hear of it: first that each of his objects is gone, then that he is.
void EarlierRooms::Leave(ConnectionId client) {
  Guest& guest = m_Guests[client];
  // Emptying guest.Room is what lets him join another room later; RoomJoin refuses a guest who
  // still has one.
  Room& room = m_Rooms[std::exchange(guest.Room, "")];
  std::erase(room.Members, client);
  room.Info.PlayerCount = int32_t(room.Members.size());
  for (auto& [viewId, object] : std::exchange(guest.Objects, {}))
    Tell(room, CommandMessageBuilder(OpCode::RoomEventObjectDestroy)
                   .WithFlagValue(PayloadFlag::RoomObjectViewId, viewId)
                   .Build());
  Tell(room, CommandMessageBuilder(OpCode::RoomEventUserLeave)
                 .WithFlagValue(PayloadFlag::UserId, guest.UserId)
                 .WithFlagValue(PayloadFlag::UserProperties, guest.Properties)
                 .Build());
}

struct EarlierServerPlay : VersionPlay {
  EarlierServerPlay() {
    // Today's server has to go before the earlier one listens on the same network.
    Server.reset();
    Rooms.emplace(Network.Listen());
  }
  std::optional<EarlierRooms> Rooms;

 protected:
  void StepServer() override {
    if (Rooms) Rooms->Step();
  }
};

TEST_CASE("today's games play in rooms of an earlier version") {
  EarlierServerPlay play;
  Player &anna = play.AddInLobby("anna"), &ben = play.AddInLobby("ben");
  for (const char* room : {"room", "next"}) REQUIRE(play.Result(anna.Net.CreateRoomAsync(Playground::Room(room))));
  REQUIRE(play.Enter(anna, "room"));
  REQUIRE(play.Enter(ben, "room"));
  Wagon* wagon = play.Spawn(anna);
  REQUIRE(wagon);
  // Differs from the spawn position {1, 2, 3}, so ben can only see it if the wagon's state is
  // streamed.
  wagon->Place = {5, 6, 7};
  CHECK(play.Sees(ben, "nick-anna", {5, 6, 7}));
  play.Score(anna, 500);
  CHECK(play.Reads(ben, "nick-anna 500, "));
  play.Score(ben, 700);
  CHECK(play.Reads(anna, "nick-ben 700, nick-anna 500, "));

  CHECK_FALSE(play.Enter(anna, "next"));  // in that version she has to leave her room first
  // The refused attempt must not have taken her out of the first room.
  CHECK(ben.Others() == 1);
  REQUIRE(play.Result(anna.Net.LeaveRoomAsync()));
  CHECK(play.StepUntil([&] { return ben.Others() == 0 && ben.Net.RoomController.RoomObjectViews().empty(); }));
  CHECK(play.Enter(anna, "next"));
}

// A game of the earlier version, with only the commands that the test needs.
struct EarlierGamePlay : VersionPlay {
  // Virtual calls in this constructor's body already reach the StepServer below, so Old is stepped
  // while StepUntil waits for its connection.
  EarlierGamePlay() {
    Old.OnCommand = [this](CommandMessage command) { m_Heard[command.OpCode] = std::move(command); };
    if (!StepUntil([this] { return Old.IsConnected(); })) throw std::runtime_error("No connection");
  }
  Testing::BareClient Old{Network.Connect(), "old"};
  // A command that came before the call counts as well. Taking it out of the map makes the next
  // call wait for a newer one. If none comes in time, the result is an empty command.
  CommandMessage Hear(OpCode opCode) {  // waits for such a command and takes the latest
    const bool isHeard = StepUntil([&] { return m_Heard.contains(opCode); });
    return isHeard ? m_Heard.extract(opCode).mapped() : CommandMessage();
  }

 protected:
  void StepServer() override {
    Playground::StepServer();
    Old.Step();
  }

 private:
  std::map<OpCode, CommandMessage> m_Heard;
};

TEST_CASE("a game of an earlier version plays in today's rooms") {
  EarlierGamePlay play;
  Player& anna = play.AddInRoom("anna");
  // Runs before the old client joins, so it covers anna alone. The table later shows her by name,
  // but his row as "Player" with the start of his id.
  for (auto* player : play.ServerRoom()->Players) player->Proved = player->Claimed;
  Testing::BareClient& old = play.Old;
  const std::string oldId = Common::RoomUserId(old.ChatId);
  old.Send(Testing::Batch({old.JoinLobby(), old.Join()}));
  const CommandMessage joined = play.Hear(OpCode::RoomJoin);
  REQUIRE(joined.GetFlagValue<ResponseCode>(PayloadFlag::ServerReponceCode) == ResponseCode::Ok);
  CHECK(joined.GetFlagValue<std::vector<PropertyContainer>>(PayloadFlag::RoomUsersProperties).size() == 2);

  old.Send(old.Instantiate("test/wagon"));
  // This also removes his own wagon's command from what was heard, so that the next wait for one
  // finds anna's.
  const auto view = play.Hear(OpCode::RoomEventObjectInstantiate).GetFlagValue<int32_t>(PayloadFlag::RoomObjectViewId);
  const std::vector<Value> state{1, engine::Vec3{5, 6, 7}};
  old.Send(old.InRoom(
      OpCode::RoomEventObjectStream, PayloadFlag::RoomObjectData,
      std::vector<SerializeViewData>{{view, Nox::Serialization::BinarySerializer::SerializeArray(state, false)}}));
  CHECK(play.Sees(anna, "old", {5, 6, 7}));
  Wagon* wagon = play.Spawn(anna);
  REQUIRE(wagon);
  wagon->Place = {8, 9, 10};
  CHECK(play.Hear(OpCode::RoomEventObjectInstantiate).GetFlagValue<std::string>(PayloadFlag::OwnerUserId) ==
        anna.UserId());
  CHECK(play.Hear(OpCode::RoomEventObjectStream).HasFlag(PayloadFlag::RoomObjectData));

  // The earlier game sent back all properties of the room, with its player's score among them.
  auto room = joined.GetFlagValue<PropertyContainer>(PayloadFlag::RoomProperties);
  room.SetProperty(s_Board, LeaderboardTable(s_Board, SortType::Descending, 30, {{oldId, "old", 500}}));
  old.Send(old.InRoom(OpCode::RoomEventPropertiesChanged, PayloadFlag::RoomProperties, room));
  // He wrote "old" as the name in his row, yet the others read "Player" and the first four
  // characters of his id.
  CHECK(play.Reads(anna, fmt::format("Player {} 500, ", oldId.substr(0, 4))));
  // Drops what he heard of earlier changes. Otherwise the check below could read a table from
  // before anna's 700.
  play.Hear(OpCode::RoomEventPropertiesChanged);
  play.Score(anna, 700);
  // Anna's change must leave his row in place, and the higher score comes first.
  CHECK(
      play.Scores(
          play.Hear(OpCode::RoomEventPropertiesChanged).GetFlagValue<PropertyContainer>(PayloadFlag::RoomProperties)) ==
      fmt::format("nick-anna 700, Player {} 500, ", oldId.substr(0, 4)));

  old.Send(old.InRoom(OpCode::RoomLeave).Build());
  CHECK(play.Hear(OpCode::RoomLeave).GetFlagValue<ResponseCode>(PayloadFlag::ServerReponceCode) == ResponseCode::Ok);
  // The one view that remains is anna's own wagon; his went with him.
  CHECK(play.StepUntil([&] { return anna.Others() == 0 && anna.Net.RoomController.RoomObjectViews().size() == 1; }));
}

}  // namespace Drav::Multiplayer::EarlierVersionTests
