#pragma once
// Carries out the clients' requests about rooms. The connection tells who the sender is, never the payload. A request
// that he may not make, or that makes no sense, is dropped. He gets an answer only to requests that expect one.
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

  // Only members can ask for these.
  void CmdServerRoomGetBufferedCommands(PlayerServerView& sender);
  void CmdServerRoomEventObjectInstantiate(PlayerServerView& sender, RoomObjectServerInfo object);
  void CmdServerRoomEventObjectDestroy(PlayerServerView& sender, int32_t viewId, const std::string& bufferedKey);
  void CmdServerRoomObjectStream(PlayerServerView& sender, const std::vector<SerializeViewData>& serializeViewBatches);
  void CmdServerRoomEventRPC(PlayerServerView& sender, const Nox::Serialization::Bytes& rpcData);
  void CmdServerRoomEventPropertiesChanged(PlayerServerView& sender, const PropertyContainer& roomProperties);
  void CmdServerRoomEventUserPropertiesChanged(PlayerServerView& sender, const PropertyContainer& userProperties);

  // These are about the room's timed events. A member's report counts only for the event that runs.
  void ServerRegisterPlayerAsMemberOfEvents(PlayerServerView& sender);
  void ServerUnregisterPlayerAsMemberOfEvents(PlayerServerView& sender);
  void ServerGameEventsReceiveClientEventData(PlayerServerView& sender, const std::string& unqueEventId,
                                              const Common::GameEvents::ValueMap& payload);
  void ServerGameEventsReceiveClientEventCmd(PlayerServerView& sender, const std::string& unqueEventId,
                                             Common::GameEvents::EventClientCmdFlags flag, const Value& value);

  // Removes a player, who can't come back for a while. Only the room's host can do that.
  void Kick(RoomServerView& room, const std::string& byUserId, const std::string& userId);

  // The room tells its members.
  void SendPlayerJoinRoomResult(const PlayerServerView& user, const RoomServerView& room, ResponseCode code);
  void ServerRoomEventUserEnter(const RoomServerView& room, const PlayerServerView& player);
  void ServerRoomEventUserLeave(RoomServerView& room, const PlayerServerView& player);
  void ServerRoomNotification(const RoomServerView& room, TextType text, const std::vector<Value>& args = {},
                              TextType additionalText = TextType::None, const std::vector<Value>& additionalArgs = {});

 private:
  RoomServerView* FindRoom(std::string_view lobbyName, std::string_view roomId, ResponseCode& code) const;
  // Writes which room was asked for, and returns it. None: there is no such room, and the answer says so.
  RoomServerView* BeginAnswer(TransferReader& question, TransferBuilder& answer) const;
  // A report makes the room tell everybody how the event stands, so the sender is charged for that. None: his report
  // isn't about the event that runs, or he sends too much.
  IRoomEvents* TakeReport(const PlayerServerView& sender, const std::string& unqueEventId);
  // Charges the sender for data that all others in the room have to receive. False: it is too much, and he is
  // disconnected.
  bool ChargeRelay(const PlayerServerView& sender, size_t cost);
  // The same for a packet inside a command, which the others will unpack. False also when nobody could unpack it.
  template <class F> bool ChargePackedRelay(const PlayerServerView& sender, size_t cost, F unpack);
  void DestroyObject(PlayerServerView& owner, const RoomObjectServerInfo& object);
  void CleanNames(const PlayerServerView& owner, PropertyContainer& properties);

  ServerManager& m_Server;
  Nox::Serialization::Bytes m_State;  // for unpacking states to check them; keeps its memory
};

}  // namespace Rooms
using Rooms::RoomMamager;

}  // namespace Drav::Multiplayer::Server
