#pragma once
// What clients ask of rooms. The sender is whoever holds the connection, never whom a payload names; what he may not do
// or what makes no sense is dropped without an answer, unless he waits for one.
#include "net/rooms/server/lobby_server_view.h"
#include "net/wire/text_type.h"

namespace Drav::Multiplayer::Server {
namespace Rooms {

class RoomMamager {
 public:
  explicit RoomMamager(ServerManager& server) : m_Server(server) {}

  void CmdServerRoomCreate(ConnectionId connection, const std::string& lobbyName, const RoomOptions& options);
  void CmdServerRoomJoin(ConnectionId connection, const std::string& lobbyName, const std::string& roomId,
                         const PropertyContainer& userProperties);
  void CmdServerRoomLeave(ConnectionId connection, const std::string& lobbyName, const std::string& roomId);
  void ServerGetPlayersInRoom(ConnectionId connection, TransferReader& transfer);
  void ServerGetPropertiesRoom(ConnectionId connection, TransferReader& transfer);

  // The sender as a member of the room that the command names, or nobody.
  PlayerServerView* FindMember(ConnectionId connection, const NetworkCommand& command) const;

  // Of members.
  void CmdServerRoomGetBufferedCommands(PlayerServerView& sender);
  void CmdServerRoomEventObjectInstantiate(PlayerServerView& sender, RoomObjectServerInfo object);
  void CmdServerRoomEventObjectDestroy(PlayerServerView& sender, int32_t viewId, const std::string& bufferedKey);
  void CmdServerRoomObjectStream(PlayerServerView& sender, const std::vector<SerializeViewData>& serializeViewBatches);
  void CmdServerRoomEventRPC(PlayerServerView& sender, const Nox::Serialization::Bytes& rpcData);
  void CmdServerRoomEventPropertiesChanged(PlayerServerView& sender, const PropertyContainer& roomProperties);
  void CmdServerRoomEventUserPropertiesChanged(PlayerServerView& sender, const PropertyContainer& userProperties);

  // Of members, about the room's timed events. A report counts only for the event that runs.
  void ServerRegisterPlayerAsMemberOfEvents(PlayerServerView& sender);
  void ServerUnregisterPlayerAsMemberOfEvents(PlayerServerView& sender);
  void ServerGameEventsReceiveClientEventData(PlayerServerView& sender, const std::string& unqueEventId,
                                              const Common::GameEvents::ValueMap& payload);
  void ServerGameEventsReceiveClientEventCmd(PlayerServerView& sender, const std::string& unqueEventId,
                                             Common::GameEvents::EventClientCmdFlags flag, const Value& value);

  // The room's host removes somebody, who can't come back for a while. Nothing happens at anybody else's word.
  void Kick(RoomServerView& room, const std::string& byUserId, const std::string& userId);

  // What a room tells.
  void SendPlayerJoinRoomResult(const PlayerServerView& user, const RoomServerView& room, ResponseCode code);
  void ServerRoomEventUserEnter(const RoomServerView& room, const PlayerServerView& player);
  void ServerRoomEventUserLeave(const RoomServerView& room, const PlayerServerView& player);
  void ServerRoomNotification(const RoomServerView& room, TextType text, const std::vector<Value>& args = {},
                              TextType additionalText = TextType::None, const std::vector<Value>& additionalArgs = {});

 private:
  RoomServerView* FindRoom(std::string_view lobbyName, std::string_view roomId, ResponseCode& code) const;
  RoomServerView* FindAskedRoom(TransferReader& question, TransferBuilder& answer) const;  // and begins the answer
  IRoomEvents* EventsIfCurrent(const PlayerServerView& sender, const std::string& unqueEventId);
  // False when a player costs the others more than they can bear: he has to go, not they.
  bool MayRelay(const PlayerServerView& sender, size_t cost);
  // The same for a packet inside a command, which the others will unpack. False also when they couldn't.
  template <class F> bool MayRelayPacked(const PlayerServerView& sender, size_t cost, F unpack);
  void DestroyObject(PlayerServerView& owner, const RoomObjectServerInfo& object);
  void CleanNames(const PlayerServerView& owner, PropertyContainer& properties);

  ServerManager& m_Server;
  Nox::Serialization::Bytes m_State;  // where states are tried; kept for its memory
};

}  // namespace Rooms
using Rooms::RoomMamager;

}  // namespace Drav::Multiplayer::Server
