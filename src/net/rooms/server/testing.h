/*
 * Builds the messages of a player and sends them through whatever transport it is given, with no
 * game behind them. The free functions make batches and usual values; BareClient fills in its own
 * ids and counts the bytes that come back. Its owner has to call Step again and again. To get
 * anything done in a room, a test joins the lobby, creates or joins the room and only then sends
 * the rest, because the server drops room commands from others. Nothing here enforces that order.
 */
#pragma once
// For tests, fuzzers and benchmarks: a client reduced to its messages, which may send whatever it likes.
#include "net/rooms/room_calls.h"

namespace Drav::Multiplayer::Testing {

inline Nox::Serialization::Bytes Batch(std::vector<CommandMessage> commands, bool compress = true) {
  // Taken before the list is moved away below. The count travels as one byte, so a batch may hold
  // up to 255 commands; 256 would be announced as 0.
  const auto count = uint8_t(commands.size());
  return TransferBuilder().Write(count).Write(std::move(commands)).Build(compress);
}

inline CommandMessage LobbyJoin(const std::string& chatId, const std::string& lobby) {
  return CommandMessageBuilder(OpCode::LobbyJoinOrCreate)
      .WithFlagValue(PayloadFlag::UserId, Common::RoomUserId(chatId))
      .WithFlagValue(PayloadFlag::UserName, "name")
      .WithFlagValue(PayloadFlag::LobbyName, lobby)
      .WithFlagValue(PayloadFlag::ChatUserId, chatId)
      .Build();
}

inline RoomOptions UsualRoom(const std::string& id) {
  RoomOptions options;
  options.id = options.Name = id;
  options.MaxPlayers = Keys::ROOM_MAX_PLAYERS;
  options.LifeTimeWaitOnEnter = Keys::ROOM_EMPTY_LIFE_TIME_WAIT_ENTER;
  options.LifeTimeWaitOnLeave = Keys::ROOM_EMPTY_LIFE_TIME_WAIT_LEAVE;
  options.EventSystemSetup = Common::GameEvents::Const::DEFAULT_SETUP();
  return options;
}

class BareClient {
 public:
  BareClient(std::unique_ptr<engine::ClientTransport> transport, std::string chatId, std::string lobby = "Main0.1")
      : Net(std::move(transport)), ChatId(std::move(chatId)), Lobby(std::move(lobby)) {
    // ServerManager does this too, so with clients and a server in one process it runs many times.
    Common::RegisterGameTypes();
    Net.On(engine::CallId(RoomCall::ReceiveCommandFromServerRPC), [this](std::span<const uint8_t> batch) {
      ReceivedBytes += batch.size();
      // Without OnCommand a batch is only counted and not decoded, which keeps the client's own
      // cost low in a benchmark.
      if (OnCommand) Common::CommandTransfer::ReceiveIncomingCommands(batch, OnCommand);
    });
    for (RoomCall answer : {RoomCall::TargetLeaveLobbyResult, RoomCall::TargetDisconnectPlayer,
                            RoomCall::TargetGetPlayersResult, RoomCall::TargetGetPropertiesRoomResult})
      Net.On(engine::CallId(answer), [this](std::span<const uint8_t> transfer) { ReceivedBytes += transfer.size(); });
  }

  engine::NetworkClient Net;
  // Read whenever a message is built, so a test can change Room and go on in another one.
  std::string ChatId, Lobby, Room = "room";
  std::function<void(CommandMessage)> OnCommand;
  size_t ReceivedBytes = 0;

  bool IsConnected() const { return Net.CurrentState() == engine::NetworkClient::State::Connected; }
  bool IsClosed() const { return Net.CurrentState() == engine::NetworkClient::State::Closed; }
  void Step() {
    // Receive comes first, so that what OnCommand sends in reply is there for the Flush of the
    // same step.
    Net.Receive();
    Net.Flush();
  }

  void Send(std::span<const uint8_t> batch) { Net.Call(engine::CallId(RoomCall::ReceiveCommandsFromClientRPC), batch); }
  void Send(CommandMessage command) { Send(Batch({std::move(command)})); }
  void Ask(RoomCall question) {
    Net.Call(engine::CallId(question), TransferBuilder().Write(Lobby).Write(Room).Build());
  }

  CommandMessageBuilder InRoom(OpCode opCode) const {
    CommandMessageBuilder builder(opCode);
    // FromMember on the server finds the sender's member by the room that a command names, so each
    // message for a room starts with these two.
    builder.WithFlagValue(PayloadFlag::LobbyName, Lobby).WithFlagValue(PayloadFlag::RoomId, Room);
    return builder;
  }
  CommandMessage InRoom(OpCode opCode, PayloadFlag flag, Value value) const {
    return InRoom(opCode).WithFlagValue(flag, std::move(value)).Build();
  }
  CommandMessage JoinLobby() const { return LobbyJoin(ChatId, Lobby); }
  CommandMessage Create(const RoomOptions& options) const {
    return InRoom(OpCode::RoomCreate, PayloadFlag::RoomOptions, options);
  }
  CommandMessage Join(PropertyContainer properties = {}) const {
    // Set last, so it replaces a name that the caller put into the properties.
    properties.SetProperty(Keys::PROPERTY_PLAYER_NAME, ChatId);
    return InRoom(OpCode::RoomJoin, PayloadFlag::UserProperties, properties);
  }
  CommandMessage Instantiate(const std::string& path, int32_t instantiateId = 1) const {
    return InRoom(OpCode::RoomEventObjectInstantiate)
        .WithFlagValue(PayloadFlag::OwnerUserId, Common::RoomUserId(ChatId))
        .WithFlagValue(PayloadFlag::InstantiateId, instantiateId)
        .WithFlagValue(PayloadFlag::Data, ObjectSourceData{path, path, Common::SourcePathType::Resources})
        .WithFlagValue(PayloadFlag::Position, engine::Vec3{})
        .WithFlagValue(PayloadFlag::Rotation, engine::Quat{})
        .Build();
  }
};

}  // namespace Drav::Multiplayer::Testing
