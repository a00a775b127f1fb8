// Handles the commands that the server sends to the client.
#include "net/rooms/client/networker.h"
#include "net/rooms/client/text_provider.h"
#include "net/wire/command_handlers.h"

namespace Drav::Multiplayer::Client {
namespace {

using Bootstrap::Networker;
using Common::ClientCommand;
using Common::ErrorHandler::IsOk;
using std::string;

// A missing entry and an empty one both give nullptr, so the callers need only one check.
const Value* Flag(const NetworkCommand& command, PayloadFlag flag) {
  const Value* value = command.Payload.Find(uint8_t(flag));
  return value && !value->IsNull() ? value : nullptr;
}
// The pointer leads into the command's payload and is good only as long as the command lives.
template <class T> const T* Flag(const NetworkCommand& command, PayloadFlag flag) {
  const Value* value = Flag(command, flag);
  return value ? &value->As<T>() : nullptr;
}

void CmdLobbyJoinOrCreate(Networker& networker, const NetworkCommand& command) {
  auto code = command.GetFlagValue<ResponseCode>(PayloadFlag::ServerReponceCode);
  const string& lobbyName = command.GetFlagValue<string>(PayloadFlag::LobbyName);
  // A good code without a lobby name counts as a failure too, because the lobby is built from
  // nothing but the name.
  if (!IsOk(code) || Extensions::IsBlank(lobbyName)) {
    NetworkLogger::LogError("[CmdLobbyJoinOrCreate] Failed, responceCode: {}, lobbyName: {}", engine::EnumText(code),
                            lobbyName);
    // This one code is shown to the player as a ban. Other failures, including a blank name,
    // become an unknown server error.
    const bool isBanned = code == ResponseCode::UnavailableFromServer;
    return networker.Disconect(isBanned ? DisconnectCause::Banned : DisconnectCause::UnknownServerError);
  }
  auto lobby = std::make_shared<LobbyClientView>(LobbyClientView{lobbyName});
  // The lobby and the state are set before the event, so that listeners already find the client in
  // the lobby.
  networker.Client->CurrentLobby = lobby;
  networker.Client->SetClientState(ClientState::JoinedOnLobby);
  networker.ClientEvents.OnJoinLobby(*lobby);
}

void CmdLobbyEventUpdate(Networker& networker, const NetworkCommand& command) {
  // An empty list is passed on as well, so the last room can vanish from the display. Only a
  // missing list is ignored.
  if (auto* rooms = Flag<std::vector<RoomInfo>>(command, PayloadFlag::RoomInfo))
    networker.ClientEvents.OnLobbyUpdateRooms(*rooms);
}

void CmdRoomCreate(Networker& networker, const NetworkCommand& command) {
  auto* code = Flag<ResponseCode>(command, PayloadFlag::ServerReponceCode);
  if (!code) return NetworkLogger::LogError("[CmdRoomCreate] Failed, Command: {}", command.ToDebugString());
  // The client is back in the lobby whether the room was created or not. Creating doesn't take him
  // into the room: that is the work of CmdRoomJoin.
  networker.Client->SetClientState(ClientState::JoinedOnLobby);
  if (!IsOk(*code)) NetworkLogger::LogError("[CmdRoomCreate] Failed, responceCode: {}", engine::EnumText(*code));
}

// Drops everything that belongs to the former room only: waiting commands, and the properties of the player's car.
void LeaveBehind(Networker& networker) {
  // Commands that still wait were sent for the former room and would otherwise be applied to the
  // next one.
  networker.ClientNetworkPeer.DropIncoming();
  networker.Client->CurrentRoom.reset();
  // Only the car's keys are put in, with empty values, so the player's other properties aren't
  // touched by the merge.
  Hashtables::PropertyMap car;
  for (auto key : Keys::TRANSFER_DATA_CAR) car[key] = {};
  networker.Client->LocalPlayer->CustomProperties.Merge(car, false, false);
}

// Handles three cases: a refusal, which leaves the player where he is; an incomplete answer, which
// disconnects him; and a full answer, which replaces his room. Everything is checked before the
// former room is given up.
void CmdRoomJoin(Networker& networker, const NetworkCommand& command) {
  auto* code = Flag<ResponseCode>(command, PayloadFlag::ServerReponceCode);
  Client::ClientManager& client = *networker.Client;
  if (code && !IsOk(*code)) {  // he stays where he is
    // Somebody who asked from inside another room isn't in this state, so he stays in that room
    // and isn't sent to the lobby.
    if (client.ClientState == ClientState::JoiningOnRoom) client.SetClientState(ClientState::JoinedOnLobby);
    // Replaces None, which CmdRoomLeave takes as the sign that an answer is still to come.
    client.Joined = *code;
    client.Joined.SecondsBarred = command.GetFlagValue<int32_t>(PayloadFlag::Time);
    return NetworkLogger::LogWarning("[CmdRoomJoin] Refused: {}", engine::EnumText(*code));
  }
  auto* info = Flag<RoomInfo>(command, PayloadFlag::RoomInfo);
  auto* properties = Flag<PropertyContainer>(command, PayloadFlag::RoomProperties);
  auto* players = Flag<std::vector<PropertyContainer>>(command, PayloadFlag::RoomUsersProperties);
  // The code is good or missing at this point. Without all of the room's data the client can't
  // follow the server any more, so it disconnects and doesn't guess.
  if (!code || !info || !*info || !properties || !players) {
    NetworkLogger::LogError("[CmdRoomJoin] Failed, Command: {}", command.ToDebugString());
    return networker.Disconect(DisconnectCause::UnknownServerError);
  }
  // The new room is filled aside while the former one is still current. Listeners of
  // OnPlayerEnterRoom must therefore use the player they get and not CurrentRoom.
  auto room = std::make_shared<RoomClientView>(*info, *properties);
  // A player who can't be added is skipped and not announced.
  for (const PropertyContainer& player : *players)
    if (PlayerPointer added = room->TryAddPlayerInRoom(player, client.LocalPlayer))
      networker.ClientRoomEvents.OnPlayerEnterRoom(*added);
  // Has to come before CurrentRoom is set, because it clears that pointer.
  LeaveBehind(networker);
  // The objects of the former room go before the new room becomes current, so the two never mix.
  networker.RoomController.DestroyAll();
  client.CurrentRoom = room;
  client.SetClientState(ClientState::JoinedOnRoom);
  client.Joined = *code;
  // Comes last, when the room, the state and the result are all in place for the listeners.
  networker.ClientEvents.OnJoinRoom(*room);
}

void CmdRoomLeave(Networker& networker, const NetworkCommand& command) {
  auto* code = Flag<ResponseCode>(command, PayloadFlag::ServerReponceCode);
  // Without a code it is unclear whether he still has a place on the server, so the client starts
  // over with a new connection.
  if (!code) {
    NetworkLogger::LogError("[CmdRoomLeave] Failed, Command: {}", command.ToDebugString());
    return networker.Disconect(DisconnectCause::UnknownServerError);
  }
  // Being removed by the host is a regular way to leave, so it isn't logged as an error.
  const bool wasRemoved = *code == ResponseCode::PlayerIsBarred;
  if (!IsOk(*code) && !wasRemoved)
    NetworkLogger::LogError("[CmdRoomLeave] Failed, responceCode: {}", engine::EnumText(*code));
  // Done for each code, even a failure: once this answer is here, the client no longer keeps the
  // room.
  LeaveBehind(networker);
  // The host may remove him while he waits to be let into another room. Then that answer is still to come.
  Client::ClientManager& client = *networker.Client;
  // Must be read before the state changes below. In a room with the result None, he has asked for
  // another room and goes to JoiningOnRoom, where a refusal can still bring him to the lobby. With
  // any other result he goes straight to the lobby.
  const bool waits = client.ClientState == ClientState::JoinedOnRoom && client.Joined.Code == ResponseCode::None;
  client.SetClientState(waits ? ClientState::JoiningOnRoom : ClientState::JoinedOnLobby);
  // A removed player causes both events, first the reason and then the leaving itself. Listeners
  // of OnLeaveRoom need no special case for him.
  if (wasRemoved) networker.ClientEvents.OnRemovedFromRoom();
  networker.ClientEvents.OnLeaveRoom();
}

void CmdRoomEventUserEnter(Networker& networker, const NetworkCommand& command) {
  auto* properties = Flag<PropertyContainer>(command, PayloadFlag::UserProperties);
  const string& userId = command.GetFlagValue<string>(PayloadFlag::UserId);
  if (Extensions::IsBlank(userId) || !properties) return;
  // This event goes out even when the client is in no room. The one below needs a room, and a
  // player who was really added to it.
  networker.ClientEvents.OnRoomPlayerEnter(userId, *properties);
  if (!networker.Client || !networker.Client->InRoom()) return;
  if (auto player = networker.Client->CurrentRoom->TryAddPlayerInRoom(*properties, networker.Client->LocalPlayer))
    networker.ClientRoomEvents.OnPlayerEnterRoom(*player);
}

void CmdRoomEventUserLeave(Networker& networker, const NetworkCommand& command) {
  auto* properties = Flag<PropertyContainer>(command, PayloadFlag::UserProperties);
  const string& userId = command.GetFlagValue<string>(PayloadFlag::UserId);
  if (Extensions::IsBlank(userId) || !properties) return;
  networker.ClientEvents.OnRoomPlayerLeave(userId, *properties);
  // His own leaving is handled by CmdRoomLeave, so he isn't taken out of the list here.
  if (!networker.Client || !networker.Client->InRoom() || userId == networker.Client->LocalPlayer->UserId) return;
  // Gives nothing if he wasn't in the list, and then nobody is told.
  if (auto player = networker.Client->CurrentRoom->TryRemovePlayerFromRoom(*properties))
    networker.ClientRoomEvents.OnPlayerLeaveRoom(*player);
}

void CmdRoomEventPropertiesChanged(Networker& networker, const NetworkCommand& command) {
  auto* properties = Flag<PropertyContainer>(command, PayloadFlag::RoomProperties);
  // A change without entries would only wake the listeners for nothing.
  if (properties && properties->Count() > 0) networker.ClientEvents.OnInPlayingRoomPropertiesChanged(*properties);
}

void CmdRoomEventUserPropertiesChanged(Networker& networker, const NetworkCommand& command) {
  auto* properties = Flag<PropertyContainer>(command, PayloadFlag::UserProperties);
  const string& userId = command.GetFlagValue<string>(PayloadFlag::UserId);
  // Needs the id as well, because the listeners couldn't tell whose properties have changed.
  if (!userId.empty() && properties && properties->Count() > 0)
    networker.ClientEvents.OnInPlayingRoomPlayerProperiesChanged(userId, *properties);
}

void CmdRoomEventObjectInstantiated(Networker& networker, const NetworkCommand& command) {
  using Common::NetworkValidator;
  RoomObjectServerInfo object;
  object.InstantiateId = command.GetFlagValue<int32_t>(PayloadFlag::InstantiateId);
  object.ViewId = command.GetFlagValue<int32_t>(PayloadFlag::RoomObjectViewId);
  object.OwnerUserId = command.GetFlagValue<string>(PayloadFlag::OwnerUserId);
  object.SourceData = command.GetFlagValue<ObjectSourceData>(PayloadFlag::Data);
  // Place and rotation come from the network, so both pass through the validator before an object
  // is set up with them.
  object.StartedPosition = NetworkValidator::Place(command.GetFlagValue<engine::Vec3>(PayloadFlag::Position));
  object.StartedRotation = NetworkValidator::Rotation(command.GetFlagValue<engine::Quat>(PayloadFlag::Rotation));
  networker.RoomController.CmdClientRoomEventObjectInstantiate(object);
}

void CmdRoomEventObjectStream(Networker& networker, const NetworkCommand& command) {
  // One command carries the data of several objects, and they are handed on together.
  if (auto* views = Flag<std::vector<SerializeViewData>>(command, PayloadFlag::RoomObjectData))
    networker.RoomController.CmdClientRoomObjectStream(*views);
}

void CmdRoomEventObjectDestroy(Networker& networker, const NetworkCommand& command) {
  networker.RoomController.CmdClientRoomEventObjectDestroy(
      command.GetFlagValue<int32_t>(PayloadFlag::RoomObjectViewId));
}

void CmdRoomEventRPC(Networker& networker, const NetworkCommand& command) {
  if (auto* data = Flag<Nox::Serialization::Bytes>(command, PayloadFlag::RoomRpcData))
    networker.RoomController.CmdClientRoomEventRPC(*data);
}

// Returns an empty text for the type None. Arguments are optional: a missing list and an empty one
// both lead to the plain text.
string NotificationText(const NetworkCommand& command, PayloadFlag typeFlag, PayloadFlag argumentsFlag) {
  auto type = command.GetFlagValue<TextType>(typeFlag);
  auto* arguments = Flag<std::vector<Value>>(command, argumentsFlag);
  if (type == TextType::None) return {};
  return arguments && !arguments->empty() ? TextProvider::ProvideFormatted(type, *arguments)
                                          : TextProvider::Provide(type);
}

void CmdRoomNotification(Networker& networker, const NetworkCommand& command) {
  string text = NotificationText(command, PayloadFlag::Text, PayloadFlag::FormatedArgs);
  string additional = NotificationText(command, PayloadFlag::AdditionalText, PayloadFlag::AdditionalFormatedArgs);
  // Only the main text decides. The additional one may be empty and is passed on like that, while
  // an additional text alone is dropped.
  if (!Extensions::IsBlank(text)) networker.ClientRoomEvents.OnNotification(text, additional);
}

void CmdRoomSync(Networker& networker, const NetworkCommand& command) {
  auto* data = Flag<Common::GameEvents::ValueMap>(command, PayloadFlag::Data);
  // An empty map says nothing about the event, so the listeners never have to deal with one.
  if (data && !data->Empty()) networker.ClientGameEvents.OnDataReceived(*data);
}

void CmdRoomEventReward(Networker& networker, const NetworkCommand& command) {
  // The reward is stored before the listeners are called, so they find it at the end of Unpaid. It
  // stays there until somebody takes it, and several can gather if the player is busy elsewhere.
  networker.ClientGameEvents.Unpaid.push_back(
      {command.GetFlagValue<Common::GameEvents::EventRewardType>(PayloadFlag::Type),
       command.GetFlagValue<int32_t>(PayloadFlag::Value)});
  networker.ClientGameEvents.OnRewardReceived();
}

// This only logs the answer, because the game asks the service server instead.
void GetDataCmd(Networker&, const NetworkCommand& command) {
  NetworkLogger::Log(fmt::format("[GetDataCmd] UniqueEventId: {}, EndAt: {}",
                                 command.GetFlagValue<string>(PayloadFlag::Id),
                                 command.GetFlagValue<int64_t>(PayloadFlag::Time)));
}

// Ties each code to its handler. The handlers are visible only inside this file, so a new one does
// nothing until it has a row here.
const ClientCommand s_ClientCommands[] = {
    {OpCode::LobbyJoinOrCreate, CmdLobbyJoinOrCreate},
    {OpCode::LobbyEventUpdate, CmdLobbyEventUpdate},
    {OpCode::RoomCreate, CmdRoomCreate},
    {OpCode::RoomJoin, CmdRoomJoin},
    {OpCode::RoomLeave, CmdRoomLeave},
    {OpCode::RoomEventUserLeave, CmdRoomEventUserLeave},
    {OpCode::RoomEventUserEnter, CmdRoomEventUserEnter},
    {OpCode::RoomEventPropertiesChanged, CmdRoomEventPropertiesChanged},
    {OpCode::RoomEventUserPropertiesChanged, CmdRoomEventUserPropertiesChanged},
    {OpCode::RoomEventObjectInstantiate, CmdRoomEventObjectInstantiated},
    {OpCode::RoomEventObjectStream, CmdRoomEventObjectStream},
    {OpCode::RoomEventObjectDestroy, CmdRoomEventObjectDestroy},
    {OpCode::RoomEventRPC, CmdRoomEventRPC},
    {OpCode::RoomNotification, CmdRoomNotification},
    {OpCode::RoomSync_GE, CmdRoomSync},
    {OpCode::RoomReceiveReward_GE, CmdRoomEventReward},
    {OpCode::CT_GetData, GetDataCmd},
};

}  // namespace
}  // namespace Drav::Multiplayer::Client
