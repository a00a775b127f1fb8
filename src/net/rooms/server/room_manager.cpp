#include "net/rooms/server/room_manager.h"

#include <algorithm>

#include "net/rooms/server/server_manager.h"
#include "net/wire/binary_serializer.h"

namespace Drav::Multiplayer::Server::Rooms {
namespace {

constexpr size_t MaxTextLength = 128;     // of names, ids and keys
constexpr int MaxEmptyRoomsOfPlayer = 3;  // that wait for their first member
constexpr size_t MaxPlayerBytes = 30000;  // of a player's properties: a join answer carries those of all members

}  // namespace

RoomServerView* RoomMamager::FindRoom(std::string_view lobbyName, std::string_view roomId, ResponseCode& code) const {
  LobbyServerView* lobby = m_Server.LobbyController.GetLobbyByName(lobbyName);
  RoomServerView* room = lobby ? lobby->GetRoomById(roomId) : nullptr;
  code = Extensions::IsBlank(lobbyName) ? ResponseCode::LobbyNameIsNullOrWhiteSpace
         : Extensions::IsBlank(roomId)  ? ResponseCode::RoomIdIsNullOrWhiteSpace
         : !lobby                       ? ResponseCode::LobbyNotFound
         : !room                        ? ResponseCode::RoomNotFound
                                        : ResponseCode::Ok;
  return code == ResponseCode::Ok ? room : nullptr;
}

PlayerServerView* RoomMamager::FindMember(ConnectionId connection, const NetworkCommand& command) const {
  PlayerServerView* player = m_Server.LobbyController.GetPlayerByConnection(connection);
  bool named = player && player->Room &&
               player->Lobby.Name == command.GetFlagValue<std::string>(PayloadFlag::LobbyName) &&
               player->Room->Id == command.GetFlagValue<std::string>(PayloadFlag::RoomId);
  return named ? player : nullptr;
}

void RoomMamager::CmdServerRoomCreate(ConnectionId connection, const std::string& lobbyName,
                                      const RoomOptions& options) {
  LobbyServerView* lobby = m_Server.LobbyController.GetLobbyByName(lobbyName);
  PlayerServerView* player = m_Server.LobbyController.GetPlayerByConnection(connection);
  auto isOwnAndEmpty = [&](auto& room) { return room->OwnerUserId == player->UserId && room->Players.empty(); };
  ResponseCode code = ResponseCode::Ok;
  if (Extensions::IsBlank(lobbyName))
    code = ResponseCode::LobbyNameIsNullOrWhiteSpace;
  else if (Extensions::IsBlank(options.id))
    code = ResponseCode::RoomIdIsNullOrWhiteSpace;
  else if (!lobby)
    code = ResponseCode::LobbyNotFound;
  else if (lobby->GetRoomById(options.id))
    code = ResponseCode::RoomAlreadyExist;
  else if (!player || &player->Lobby != lobby)
    code = ResponseCode::PlayerServerViewNotFound;
  else if (options.id.size() > MaxTextLength || options.Name.size() > MaxTextLength)
    code = ResponseCode::DataNotValid;
  else if (std::ranges::count_if(lobby->Rooms, isOwnAndEmpty) >= MaxEmptyRoomsOfPlayer)
    code = ResponseCode::InternalServerErrorCreateRoom;
  if (code == ResponseCode::Ok) {
    RoomOptions own = options;
    own.OwnerUserId = player->UserId;
    lobby->AddRoom(own);
  }
  m_Server.ServerNetworkPeer.CmdRoomCreate(connection, code);
}

void RoomMamager::CmdServerRoomJoin(ConnectionId connection, const std::string& lobbyName, const std::string& roomId,
                                    const PropertyContainer& userProperties) {
  ResponseCode code;
  RoomServerView* room = FindRoom(lobbyName, roomId, code);
  PlayerServerView* player = m_Server.LobbyController.GetPlayerByConnection(connection);
  if (room && room->RemovedFromList)
    code = ResponseCode::RoomRemovedFromList;
  else if (room && (!player || player->Lobby.Name != lobbyName))
    code = ResponseCode::PlayerServerViewNotFound;
  if (code != ResponseCode::Ok) {  // the client gives up by itself
    NetworkLogger::LogError("[SendPlayerJoinRoomResult] No answer to client {}: {}", connection,
                            Common::ErrorHandler::ToDebugString(code));
    return;
  }
  if (player->Room == room)
    code = ResponseCode::PlayerAlreadyInRoom;
  else if (room->IsFull())
    code = ResponseCode::RoomIsFull;
  else if (player->Room)
    code = ResponseCode::PlayerAlreadyInOtherRoom;
  if (code != ResponseCode::Ok) return SendPlayerJoinRoomResult(*player, *room, code);

  player->CustomProperties.Merge(Checked(*player, userProperties), true, true);
  if (!MayRelay(*player, ServerNetworkPeer::RoomEventUserEnter(player->UserId, player->CustomProperties))) return;
  room->AddPlayerToJoinQueue(*player);
}

void RoomMamager::SendPlayerJoinRoomResult(const PlayerServerView& user, const RoomServerView& room,
                                           ResponseCode code) {
  if (code != ResponseCode::Ok) return m_Server.ServerNetworkPeer.CmdRoomJoin(user.Connection, code);
  std::vector<PropertyContainer> players;
  for (const PlayerServerView* player : room.Players) players.push_back(player->CustomProperties);
  m_Server.ServerNetworkPeer.CmdRoomJoin(user.Connection, code, room.CloneAsRoomInfo(), room.CustomProperties,
                                         std::move(players));
}

void RoomMamager::ServerRoomEventUserEnter(const RoomServerView& room, const PlayerServerView& player) {
  room.SendToOthers(player, ServerNetworkPeer::RoomEventUserEnter(player.UserId, player.CustomProperties));
}
void RoomMamager::ServerRoomEventUserLeave(const RoomServerView& room, const PlayerServerView& player) {
  room.SendToOthers(player, ServerNetworkPeer::RoomEventUserLeave(player.UserId, player.CustomProperties));
}

void RoomMamager::CmdServerRoomLeave(ConnectionId connection, const std::string& lobbyName, const std::string& roomId) {
  ResponseCode code;
  RoomServerView* room = FindRoom(lobbyName, roomId, code);
  PlayerServerView* player = m_Server.LobbyController.GetPlayerByConnection(connection);
  if (room && (!player || player->Lobby.Name != lobbyName))
    code = ResponseCode::PlayerServerViewNotFound;
  else if (room && player->Room != room)
    code = ResponseCode::PlayerNotFoundInRoom;
  if (code == ResponseCode::Ok) room->RemovePlayer(*player);
  m_Server.ServerNetworkPeer.CmdRoomLeave(connection, code);
  if (code == ResponseCode::Ok) ServerRoomEventUserLeave(*room, *player);
}

void RoomMamager::CmdServerRoomGetBufferedCommands(PlayerServerView& sender) {
  for (EncodedCommand& command : sender.Room->GetAllBufferedCommands(sender))
    m_Server.ServerNetworkPeer.EnqueueCommand(sender.Connection, std::move(command));
}

void RoomMamager::CmdServerRoomEventObjectInstantiate(PlayerServerView& sender, RoomObjectServerInfo object) {
  RoomServerView& room = *sender.Room;
  const ObjectSourceData& source = object.SourceData;
  if (!source.IsValid() || object.OwnerUserId != sender.UserId) return;
  if (source.Path.size() > MaxTextLength || source.BufferedKey.size() > MaxTextLength) return;
  if (room.CountObjects(sender) >= RoomServerView::MaxObjectsOfPlayer)
    return NetworkLogger::LogError("[CmdServerRoomEventObjectInstantiate] Player {} has too many objects",
                                   sender.UserId);
  object.ViewId = room.AllocateViewId();
  EncodedCommand command = ServerNetworkPeer::RoomEventObjectInstantiate(object);
  if (!command || !MayRelay(sender, command)) return;
  std::string bufferedKey = object.SourceData.BufferedKey;
  room.AddRoomObject(std::move(object));
  room.BufferedCommand(sender, bufferedKey, command);
  room.SendToAll(command);
}

void RoomMamager::CmdServerRoomEventObjectDestroy(PlayerServerView& sender, int32_t viewId,
                                                  const std::string& bufferedKey) {
  RoomServerView& room = *sender.Room;
  const RoomObjectServerInfo* object = room.GetOwnObject(sender, viewId);
  if (!object) return;
  room.RemoveBufferedCommand(sender, object->SourceData.BufferedKey);  // late joiners must not see it
  if (!Extensions::IsBlank(bufferedKey)) room.RemoveBufferedCommand(sender, bufferedKey);
  room.RemoveRoomObject(viewId);
  room.SendToOthers(sender, ServerNetworkPeer::RoomEventObjectDestroy(viewId));
}

void RoomMamager::CmdServerRoomObjectStream(PlayerServerView& sender,
                                            const std::vector<SerializeViewData>& serializeViewBatches) {
  const RoomServerView& room = *sender.Room;
  std::vector<SerializeViewData> own;
  for (const SerializeViewData& view : serializeViewBatches) {
    if (view.ViewId == 0)
      NetworkLogger::LogWarning("[CmdServerRoomObjectStream] RoomObjectViewId is 0");
    else if (view.Data.empty())
      NetworkLogger::LogWarning("[CmdServerRoomObjectStream] Data is null or empty");
    else if (!room.RoomObjectsInfo.contains(view.ViewId))
      NetworkLogger::LogWarning("[CmdServerRoomObjectStream] RoomObject not found, viewId: {}", view.ViewId);
    else if (room.GetOwnObject(sender, view.ViewId))
      own.push_back(view);
  }
  if (own.empty()) return;
  EncodedCommand command = ServerNetworkPeer::RoomEventObjectStream(std::move(own));
  if (MayRelay(sender, command)) room.SendToAll(command);
}

void RoomMamager::CmdServerRoomEventRPC(PlayerServerView& sender, const Nox::Serialization::Bytes& rpcData) {
  auto call = Nox::Serialization::BinarySerializer::Deserialize<RpcData>(rpcData);
  // Who calls on whose object is checked here, because receivers can't know who sent it.
  if (call.OwnerUserId != sender.UserId || !sender.Room->GetOwnObject(sender, call.ViewId)) return;
  EncodedCommand command = ServerNetworkPeer::RoomEventRPC(rpcData);
  size_t unpacked = Nox::Serialization::BinarySerializer::SerializeArray(call.RpcParameters, false).size();
  if (MayRelay(sender, command, unpacked)) sender.Room->SendToOthers(sender, command);
}

void RoomMamager::CmdServerRoomEventPropertiesChanged(PlayerServerView& sender,
                                                      const PropertyContainer& roomProperties) {
  if (!sender.Room->MergeProperties(roomProperties)) return;
  EncodedCommand command = ServerNetworkPeer::RoomEventPropertiesChanged(sender.Room->CustomProperties);
  if (MayRelay(sender, command)) sender.Room->SendToOthers(sender, command);
}

void RoomMamager::CmdServerRoomEventUserPropertiesChanged(PlayerServerView& sender,
                                                          const PropertyContainer& userProperties) {
  if (userProperties.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_USER_ID) != sender.UserId) return;
  sender.SyncByProperties(Checked(sender, userProperties));
  sender.Room->DropTakenExternalId(sender);
  EncodedCommand command = ServerNetworkPeer::RoomEventUserPropertiesChanged(sender.UserId, sender.CustomProperties);
  if (MayRelay(sender, command)) sender.Room->SendToOthers(sender, command);
}

bool RoomMamager::MayRelay(PlayerServerView& sender, const EncodedCommand& command, size_t unpacked) {
  constexpr double commandCost = 500;  // of handling one, however short it is
  if (!command) return false;
  if (sender.Relayed.Take(double(std::max(command->size(), unpacked)) + commandCost, engine::loop.Time.Real))
    return true;
  NetworkLogger::LogWarning("[RoomMamager] Player {} sends too much and is disconnected", sender.UserId);
  m_Server.Network.Disconnect(sender.Connection);
  return false;
}

PropertyContainer RoomMamager::Checked(const PlayerServerView& sender, PropertyContainer properties) {
  Nox::Serialization::BinaryWriter size;
  size.Write(properties);
  if (size.Size() > MaxPlayerBytes)
    throw Nox::Serialization::WireError(fmt::format("A player's properties have {} bytes", size.Size()));
  if (properties.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_NAME).size() > MaxTextLength)
    throw Nox::Serialization::WireError("A player's name is too long");
  // A join answer holds them deeper than they came. If that is too deep to be read, nobody could enter any more.
  CommandMessageBuilder answer(OpCode::RoomJoin);
  answer.WithFlagValue(PayloadFlag::RoomUsersProperties, std::vector{properties});
  using Nox::Serialization::BinarySerializer;
  BinarySerializer::DeserializeArray(BinarySerializer::Serialize(std::vector{answer.Build()}, false));
  properties.SetProperty(Keys::PROPERTY_PLAYER_USER_ID, sender.UserId);
  return properties;
}

void RoomMamager::ServerGetPlayersInRoom(ConnectionId connection, std::span<const uint8_t> transfer) {
  TransferReader reader(transfer);
  std::string lobbyName = reader.ReadNext<std::string>(), roomId = reader.ReadNext<std::string>();
  ResponseCode code;
  RoomServerView* room = FindRoom(lobbyName, roomId, code);
  TransferBuilder answer;
  answer.Write(roomId).Write(code);
  if (room) {
    answer.Write(int32_t(room->Players.size()));
    for (const PlayerServerView* player : room->Players) answer.Write(player->CustomProperties);
  }
  m_Server.Call(connection, RoomCall::TargetGetPlayersResult, answer);
}

void RoomMamager::ServerGetPropertiesRoom(ConnectionId connection, std::span<const uint8_t> transfer) {
  TransferReader reader(transfer);
  std::string lobbyName = reader.ReadNext<std::string>(), roomId = reader.ReadNext<std::string>();
  ResponseCode code;
  RoomServerView* room = FindRoom(lobbyName, roomId, code);
  TransferBuilder answer;
  answer.Write(roomId).Write(code);
  if (room) answer.Write(room->CustomProperties);
  m_Server.Call(connection, RoomCall::TargetGetPropertiesRoomResult, answer);
}

// ---- Timed events ----

static IRoomEvents* EventsIfCurrent(const PlayerServerView& sender, const std::string& unqueEventId) {
  IRoomEvents* events = sender.Room->Events();
  return events && !unqueEventId.empty() && events->CurrentEventId() == unqueEventId ? events : nullptr;
}

void RoomMamager::ServerRegisterPlayerAsMemberOfEvents(PlayerServerView& sender) {
  if (IRoomEvents* events = sender.Room->Events()) events->RegisterMember(sender);
}
void RoomMamager::ServerUnregisterPlayerAsMemberOfEvents(PlayerServerView& sender) {
  if (IRoomEvents* events = sender.Room->Events()) events->UnregisterMember(sender);
}
void RoomMamager::ServerGameEventsReceiveClientEventData(PlayerServerView& sender, const std::string& unqueEventId,
                                                         const Common::GameEvents::ValueMap& payload) {
  if (IRoomEvents* events = EventsIfCurrent(sender, unqueEventId)) events->SetClientEventData(sender, payload);
}
void RoomMamager::ServerGameEventsReceiveClientEventCmd(PlayerServerView& sender, const std::string& unqueEventId,
                                                        Common::GameEvents::EventClientCmdFlags flag,
                                                        const Value& value) {
  if (IRoomEvents* events = EventsIfCurrent(sender, unqueEventId)) events->SetClientEventCmd(sender, flag, value);
}

}  // namespace Drav::Multiplayer::Server::Rooms
