// Calls of two members and a stranger against a room whose timed event runs. Whatever they send, the honest member
// stays and can read all that he is sent, and the next player can enter. A step is who sends it (and whether a second
// passes), the call, and its content.
#include "engine/net/loopback.h"
#include "net/game_events/event_manager.h"
#include "net/rooms/server/server_manager.h"
#include "net/rooms/server/testing.h"
#include "net/wire/leaderboard_table.h"
#include "script.h"

using namespace Drav::Multiplayer;
using namespace Common::GameEvents;
using Nox::Serialization::BinarySerializer;
using Nox::Serialization::Bytes;
using Testing::BareClient;
using Testing::Batch;

// Plays a server and five clients over a loopback network, with a clock that moves just when a
// pass is made. The honest client creates a room with a short event, two members join it, and the
// script then speaks for those two and a stranger. The late client joins after the last step.
// SoundSteps encodes valid calls in the same form as the script's: a byte for sender and time, a
// byte for the call, then its content.
static RoomOptions QuickRoom(const std::string& id, size_t kind) {
  RoomOptions options = Testing::UsualRoom(id);
  auto& events = options.EventSystemSetup.Events;
  // The list is replaced by one of its own events. The new list is built before the old one goes,
  // so reading from it here is fine. The remainder keeps any kind in range: with four events, kind
  // 6 takes the one at index 2. There has to be at least one.
  events = {{events[kind % events.size()].UnqueEventId, true, 1, 20, 1}};
  options.EventSystemSetup.DurationCooldownBetweenEvents = 1;
  return options;
}

std::vector<std::string> SoundSteps() {
  std::vector<std::string> steps;
  auto add = [&](RoomCall call, const Bytes& content) {
    // The zero byte means the first client and a short pass. The mutator reaches the other senders
    // by changing it. The strings are built with their lengths, since the content may hold zero
    // bytes.
    steps.push_back(std::string{'\0', char(call)} + std::string(content.begin(), content.end()));
  };
  // Has no connection and serves just to build commands. It bears the name of the first client
  // below, for whom these steps are sent.
  const BareClient he(nullptr, "first");
  const std::string id = Common::RoomUserId(he.ChatId);
  const Client::Rooms::Leaderboard::LeaderboardTable table("drift", {}, 10, {{id, "name", 5}});
  const PropertyContainer properties(
      {{"p3", id}, {"p4", "ext"}, {"drift", table}, {"list", std::vector<Value>{1, {}, "x"}}});
  const std::vector<SerializeViewData> state{{1, BinarySerializer::Serialize(engine::Vec3{1, 2, 3}, false)}};
  std::vector<CommandMessage> commands{
      he.JoinLobby(),
      he.Create(QuickRoom("other", 0)),
      he.Join(properties),
      he.Instantiate("car"),
      he.InRoom(OpCode::RoomEventPropertiesChanged, PayloadFlag::RoomProperties, properties),
      he.InRoom(OpCode::RoomEventUserPropertiesChanged, PayloadFlag::UserProperties, properties),
      he.InRoom(OpCode::RoomEventObjectStream, PayloadFlag::RoomObjectData, state),
      he.InRoom(OpCode::RoomEventObjectDestroy, PayloadFlag::RoomObjectViewId, 1),
      he.InRoom(OpCode::RoomGetBufferedCommands, PayloadFlag::UserId, id),
      he.InRoom(OpCode::RoomEventRPC, PayloadFlag::RoomRpcData,
                BinarySerializer::Serialize(RpcData{1, id, "Hit", {2.5f}}, false))};
  for (OpCode plain :
       {OpCode::RoomLeave, OpCode::LobbyEventUpdate, OpCode::RoomRegAsMember_GE, OpCode::RoomUnregAsMember_GE})
    commands.push_back(he.InRoom(plain).Build());
  // Done for each event of the default setup, because which one the room runs depends on the
  // number of steps in the input.
  for (const EventSetup& event : Const::DEFAULT_SETUP().Events) {
    const ValueMap report{{uint8_t(EventClientDataFlags::AddScore), 5},
                          {uint8_t(EventClientDataFlags::DestroyProp), 1},
                          {uint8_t(EventClientDataFlags::LastPosition), engine::Vec3{}}};
    commands.push_back(he.InRoom(OpCode::RoomClientEventData_GE, PayloadFlag::Data, report));
    commands.back().AddPayload(PayloadFlag::UnqueEventId, event.UnqueEventId);
    // The first pair settles the type of the list, which is why the second can be written with
    // bare braces.
    for (auto [flag, value] :
         {std::pair(EventClientCmdFlags::SetPropOwner, Value(id)), {EventClientCmdFlags::CollectedProp, 1}}) {
      commands.push_back(he.InRoom(OpCode::RoomClientEventCommand_GE, PayloadFlag::Type, flag));
      // Payloads are added to the command just pushed, so nothing may be pushed in between.
      commands.back().AddPayload(PayloadFlag::UnqueEventId, event.UnqueEventId);
      commands.back().AddPayload(PayloadFlag::Value, value);
    }
  }
  // Each command goes alone at first, so that the mutator can damage one without losing the
  // others.
  for (const CommandMessage& command : commands) add(RoomCall::ReceiveCommandsFromClientRPC, Batch({command}, false));
  // Then one batch as large as the server's limit. This cuts the list, or fills it up with default
  // commands if it is shorter, so it has to come after the single ones.
  commands.resize(Common::CommandTransfer::MaxCommandsToServer);
  add(RoomCall::ReceiveCommandsFromClientRPC, Batch(commands));
  add(RoomCall::ServerLeaveLobby, TransferBuilder().Write(he.Lobby).Write(id).Build());
  for (RoomCall question : {RoomCall::ServerGetPlayersInRoom, RoomCall::ServerGetPropertiesRoom})
    add(question, TransferBuilder().Write(he.Lobby).Write(he.Room).Build());
  return steps;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::vector<std::string> steps = StepsOf(data, size);
  // The same seed each time, so that an input that fails does so again when it is repeated.
  engine::random = engine::Random(1);
  engine::LoopbackNetwork network;
  Server::ServerManager server(network.Listen());
  server.CreateRoomEvents = Server::GameEvents::TimedEventsOf(server);
  server.EventLimits.DurationCooldownBetweenEvents = 1;
  // A deque leaves its elements where they are as it grows. The references to honest and late
  // below and the handlers that use the clients rely on that.
  std::deque<BareClient> clients;
  for (const char* name : {"first", "second", "stranger", "honest", "late"})
    clients.emplace_back(network.Connect(), name);
  BareClient &honest = clients[3], &late = clients[4];
  // One round trip: the clients' calls go out, the server takes them, works and answers, and the
  // clients read. In this order an answer can arrive within the pass that carried its question.
  auto pass = [&](double seconds) {
    // No loop runs here, so both clocks are moved by hand, and both end at the same time.
    engine::loop.Time.Game = engine::loop.Time.Real += seconds;
    for (BareClient& client : clients) client.Net.Flush();
    server.Receive();
    server.Update();
    server.Send();
    for (BareClient& client : clients) client.Net.Receive();
  };
  int entered = 0;
  // Just these two check what they get, as they send nothing damaged. A batch that can't be
  // decoded, or lacks its second value, which holds the commands, throws and so ends the run.
  for (BareClient* reader : {&honest, &late})
    reader->Net.On(engine::CallId(RoomCall::ReceiveCommandFromServerRPC), [&](std::span<const uint8_t> batch) {
      try {
        const auto values = BinarySerializer::DeserializeArray(batch);
        for (const CommandMessage& command : values.at(1).As<std::vector<CommandMessage>>())
          entered += command.OpCode == OpCode::RoomJoin &&
                     command.GetFlagValue<ResponseCode>(PayloadFlag::ServerReponceCode) == ResponseCode::Ok;
      } catch (const std::exception&) {
        Require(false, "the server sends only what can be read");
      }
    });

  pass(0);
  // The number of steps picks the event, so inputs of different lengths reach different ones.
  honest.Send(Batch({honest.JoinLobby(), honest.Create(QuickRoom("room", steps.size())), honest.Join()}));
  for (BareClient* member : {&clients[0], &clients[1]}) {
    // The pass comes before the member's own calls, so the room has been created when the first
    // one asks to join. What the second sends goes out with the passes after the loop.
    pass(0.5);
    member->Send(Batch({member->JoinLobby(), member->Join(), member->Instantiate("car"),
                        member->InRoom(OpCode::RoomRegAsMember_GE).Build()},
                       false));
  }
  // 3.2 seconds in all, more than the cooldown of 1 set above, so that the script meets an event
  // under way.
  for (double seconds : {0.2, 1.0, 1.0, 1.0}) pass(seconds);

  for (const std::string& step : steps) {
    // A step needs its two leading bytes. The content may be empty.
    if (step.size() < 2) continue;
    // The remainder by three reaches the first two clients and the stranger, so the script can't
    // speak for honest or late.
    clients[uint8_t(step[0]) % 3].Net.Call(engine::CallId(step[1]),
                                           {reinterpret_cast<const uint8_t*>(step.data()) + 2, step.size() - 2});
    // The bit of value 4 asks for a whole second. It also counts in the choice of the sender: byte
    // 0 is the first client with 0.02 s, byte 4 the second with 1 s, and byte 8 the stranger with
    // 0.02 s.
    pass(step[0] & 4 ? 1 : 0.02);
  }
  late.Send(Batch({late.JoinLobby(), late.Join()}));
  for (int i = 0; i < 5; ++i) pass(0.2);
  // Exactly two successful joins, one answer to each of the two readers. A missing or repeated one
  // fails, just as a lost connection does.
  Require(honest.IsConnected() && late.IsConnected() && entered == 2, "honest players stay and enter");
  return 0;
}
