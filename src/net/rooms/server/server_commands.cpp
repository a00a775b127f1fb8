// A function for each command that clients send. A row in the table below registers it. Those about clan tournaments
// stand in src/server/tournament_commands.cpp.
#include "net/rooms/server/server_manager.h"
#include "net/wire/command_handlers.h"

namespace Drav::Multiplayer::Server {
namespace {

using Common::ServerCommand;
using std::string;

// Passes on a reference instead of a copy. ExecuteCommand releases the command as soon as its
// handler has returned, so code that keeps the text for longer has to copy it.
const string& Text(const NetworkCommand& command, PayloadFlag flag) { return command.GetFlagValue<string>(flag); }

// Like the next four, this handler stands in the table without FromMember, so it also runs for a
// connection that is in no room. The ids and names are what the client wrote; the connection
// isn't.
void CmdLobbyJoinOrCreate(ServerManager& server, ConnectionId sender, const NetworkCommand& command) {
  server.LobbyController.CmdServerJoinOrCreateLobby(
      sender, Text(command, PayloadFlag::UserId), Text(command, PayloadFlag::UserName),
      Text(command, PayloadFlag::LobbyName), Text(command, PayloadFlag::ChatUserId));
}
void CmdLobbyEventUpdate(ServerManager& server, ConnectionId sender, const NetworkCommand& command) {
  server.LobbyController.CmdServerLobbyUpdate(sender, Text(command, PayloadFlag::LobbyName));
}
void CmdRoomCreate(ServerManager& server, ConnectionId sender, const NetworkCommand& command) {
  server.RoomController.CmdServerRoomCreate(sender, Text(command, PayloadFlag::LobbyName),
                                            command.GetFlagValue<RoomOptions>(PayloadFlag::RoomOptions));
}
void CmdRoomJoin(ServerManager& server, ConnectionId sender, const NetworkCommand& command) {
  server.RoomController.CmdServerRoomJoin(sender, Text(command, PayloadFlag::LobbyName),
                                          Text(command, PayloadFlag::RoomId),
                                          command.GetFlagValue<PropertyContainer>(PayloadFlag::UserProperties));
}
// FromMember would drop a leave from a sender who isn't in the room. Without it the command still
// reaches the controller, which can answer with a response code.
void CmdRoomLeave(ServerManager& server, ConnectionId sender, const NetworkCommand& command) {
  server.RoomController.CmdServerRoomLeave(sender, Text(command, PayloadFlag::LobbyName),
                                           Text(command, PayloadFlag::RoomId));
}

// The rest concerns members of the room that the command names; from others it is dropped.
template <auto Handle> void FromMember(ServerManager& server, ConnectionId sender, const NetworkCommand& command) {
  // Handle is a template argument, so each wrapped handler becomes a plain function with the
  // parameters of the unwrapped ones and fits into the same table. When FindMember returns null,
  // nothing runs and no answer goes out. So a wrapped handler gets a reference and needs no test
  // for null.
  if (PlayerServerView* member = server.RoomController.FindMember(sender, command)) Handle(server, *member, command);
}

void CmdRoomGetBufferedCommands(ServerManager& server, PlayerServerView& member, const NetworkCommand& command) {
  // A member can ask only for itself. If member "a" sends the user id "b", the command ends here
  // without an answer.
  if (Text(command, PayloadFlag::UserId) == member.UserId)
    server.RoomController.CmdServerRoomGetBufferedCommands(member);
}
void CmdRoomEventObjectInstantiate(ServerManager& server, PlayerServerView& member, const NetworkCommand& command) {
  using Common::NetworkValidator;
  // ViewId isn't read from the message, although the announcement to clients carries it: a client
  // can't choose it. The owner does come from the message, and the controller gets the sending
  // member beside it.
  RoomObjectServerInfo object;
  object.InstantiateId = command.GetFlagValue<int32_t>(PayloadFlag::InstantiateId);
  object.OwnerUserId = Text(command, PayloadFlag::OwnerUserId);
  object.SourceData = command.GetFlagValue<ObjectSourceData>(PayloadFlag::Data);
  // Position and rotation go out again in CreareResponceRoomEventObjectInstantiate, so they pass
  // NetworkValidator before the object takes them.
  object.StartedPosition = NetworkValidator::Place(command.GetFlagValue<engine::Vec3>(PayloadFlag::Position));
  object.StartedRotation = NetworkValidator::Rotation(command.GetFlagValue<engine::Quat>(PayloadFlag::Rotation));
  server.RoomController.CmdServerRoomEventObjectInstantiate(member, std::move(object));
}
void CmdEventRoomObjectStream(ServerManager& server, PlayerServerView& member, const NetworkCommand& command) {
  server.RoomController.CmdServerRoomObjectStream(
      member, command.GetFlagValue<std::vector<SerializeViewData>>(PayloadFlag::RoomObjectData));
}
void CmdRoomEventObjectDestroy(ServerManager& server, PlayerServerView& member, const NetworkCommand& command) {
  // The object is named by its view id, which clients learn from the server's announcement, and
  // not by the InstantiateId that came with the request to make it.
  server.RoomController.CmdServerRoomEventObjectDestroy(
      member, command.GetFlagValue<int32_t>(PayloadFlag::RoomObjectViewId), Text(command, PayloadFlag::BufferedKey));
}
void CmdRoomEventRPC(ServerManager& server, PlayerServerView& member, const NetworkCommand& command) {
  server.RoomController.CmdServerRoomEventRPC(
      member, command.GetFlagValue<Nox::Serialization::Bytes>(PayloadFlag::RoomRpcData));
}
void CmdRoomEventPropertiesChanged(ServerManager& server, PlayerServerView& member, const NetworkCommand& command) {
  server.RoomController.CmdServerRoomEventPropertiesChanged(
      member, command.GetFlagValue<PropertyContainer>(PayloadFlag::RoomProperties));
}
void CmdRoomEventUserPropertiesChanged(ServerManager& server, PlayerServerView& member, const NetworkCommand& command) {
  server.RoomController.CmdServerRoomEventUserPropertiesChanged(
      member, command.GetFlagValue<PropertyContainer>(PayloadFlag::UserProperties));
}

void CmdRoomRegAsMember(ServerManager& server, PlayerServerView& member, const NetworkCommand&) {
  server.RoomController.ServerRegisterPlayerAsMemberOfEvents(member);
}
void CmdRoomUnregAsMember(ServerManager& server, PlayerServerView& member, const NetworkCommand&) {
  server.RoomController.ServerUnregisterPlayerAsMemberOfEvents(member);
}
void CmdRoomReceiveClientEventData(ServerManager& server, PlayerServerView& member, const NetworkCommand& command) {
  // What Data holds depends on the op code: a map of values here, the source of an object in
  // CmdRoomEventObjectInstantiate, an event's id in the server's reward message.
  server.RoomController.ServerGameEventsReceiveClientEventData(
      member, Text(command, PayloadFlag::UnqueEventId),
      command.GetFlagValue<Common::GameEvents::ValueMap>(PayloadFlag::Data));
}
void CmdRoomReceiveClientEventCommand(ServerManager& server, PlayerServerView& member, const NetworkCommand& command) {
  Value value;
  // The value is optional. The result of the call is ignored, so without the flag the default
  // Value goes on to the controller.
  command.TryGetFlagValue(PayloadFlag::Value, value);
  server.RoomController.ServerGameEventsReceiveClientEventCmd(
      member, Text(command, PayloadFlag::UnqueEventId),
      command.GetFlagValue<Common::GameEvents::EventClientCmdFlags>(PayloadFlag::Type), value);
}

// ExecuteCommand finds handlers by op code; for one that no table registers, it does nothing. A
// handler that takes a PlayerServerView& fits into a row only through FromMember, so the compiler
// rejects a row that forgets the check for membership.
const ServerCommand s_Commands[] = {
    {OpCode::LobbyJoinOrCreate, CmdLobbyJoinOrCreate},
    {OpCode::LobbyEventUpdate, CmdLobbyEventUpdate},
    {OpCode::RoomCreate, CmdRoomCreate},
    {OpCode::RoomJoin, CmdRoomJoin},
    {OpCode::RoomLeave, CmdRoomLeave},
    {OpCode::RoomGetBufferedCommands, FromMember<CmdRoomGetBufferedCommands>},
    {OpCode::RoomEventObjectInstantiate, FromMember<CmdRoomEventObjectInstantiate>},
    {OpCode::RoomEventObjectStream, FromMember<CmdEventRoomObjectStream>},
    {OpCode::RoomEventObjectDestroy, FromMember<CmdRoomEventObjectDestroy>},
    {OpCode::RoomEventRPC, FromMember<CmdRoomEventRPC>},
    {OpCode::RoomEventPropertiesChanged, FromMember<CmdRoomEventPropertiesChanged>},
    {OpCode::RoomEventUserPropertiesChanged, FromMember<CmdRoomEventUserPropertiesChanged>},
    {OpCode::RoomRegAsMember_GE, FromMember<CmdRoomRegAsMember>},
    {OpCode::RoomUnregAsMember_GE, FromMember<CmdRoomUnregAsMember>},
    {OpCode::RoomClientEventData_GE, FromMember<CmdRoomReceiveClientEventData>},
    {OpCode::RoomClientEventCommand_GE, FromMember<CmdRoomReceiveClientEventCommand>},
};

}  // namespace
}  // namespace Drav::Multiplayer::Server
