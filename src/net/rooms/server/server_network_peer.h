#pragma once
// The server's end of the command protocol: runs what clients send, and gathers what they are to receive until the end
// of the frame. Each message is encoded once, for however many receivers.
#include <deque>
#include <unordered_map>

#include "net/rooms/room_calls.h"
#include "net/wire/clan_tournament_records.h"
#include "net/wire/text_type.h"

namespace Drav::Multiplayer::Server {

class ServerManager;

class ServerNetworkPeer {
 public:
  static constexpr size_t MaxCommandsInFrame = 100 * 255;     // the rest waits for the next one
  static constexpr size_t MaxBytesInFrame = 8 * 1024 * 1024;  // 3,000 drivers need 3 MB; copying more takes too long

  explicit ServerNetworkPeer(ServerManager& server);

  void ReceiveIncomingCommands(ConnectionId connection, TransferReader& batch);
  void ExecuteCommand(ConnectionId connection, NetworkCommand& command);

  void EnqueueCommand(ConnectionId connection, EncodedCommand command);  // none: it couldn't be built, which was logged
  void SendOutgoingCommands();
  size_t QueuedCommands() const { return m_OutgoingCommandQueue.size(); }
  // A tenth is left for what the last call causes, so that the frame can send all: lists of rooms go out only then.
  bool HasFullFrame() const {
    return QueuedCommands() >= MaxCommandsInFrame / 10 * 9 || m_QueuedBytes >= MaxBytesInFrame;
  }
  void Reset();

  // Messages. The connection comes first where they answer one client.
  void CmdLobbyJoinOrCreate(ConnectionId connection, ResponseCode code, const std::string& lobbyName);
  void CmdRoomCreate(ConnectionId connection, ResponseCode code);
  void CmdRoomJoin(ConnectionId connection, ResponseCode code, Value info = {}, Value roomProperties = {},
                   Value playerProperties = {}, int32_t secondsBarred = 0);
  void CmdRoomLeave(ConnectionId connection, ResponseCode code);
  static EncodedCommand CreateResponceLobbyEventUpdate(std::vector<RoomInfo> rooms);
  static EncodedCommand RoomEventUserLeave(const std::string& userId, const PropertyContainer& userProperties);
  static EncodedCommand RoomEventUserEnter(const std::string& userId, const PropertyContainer& userProperties);
  static EncodedCommand RoomEventPropertiesChanged(const PropertyContainer& roomProperties);
  static EncodedCommand RoomEventUserPropertiesChanged(const std::string& userId, const PropertyContainer& properties);
  static EncodedCommand CreareResponceRoomEventObjectInstantiate(const RoomObjectServerInfo& object);
  static EncodedCommand CreateResponceRoomEventObjectStream(std::vector<SerializeViewData> views);
  static EncodedCommand CreateResponceRoomEventObjectDestroy(int32_t viewId);
  static EncodedCommand CreateResponceRoomEventRPC(const Nox::Serialization::Bytes& rpcData);
  static EncodedCommand CrateCmdRoomNotification(TextType text, const std::vector<Value>& args = {},
                                                 TextType additionalText = TextType::None,
                                                 const std::vector<Value>& additionalArgs = {});
  static EncodedCommand CrateCmdGameEventsSendReward(const std::string& eventUnqueId,
                                                     Common::GameEvents::EventRewardType type, int32_t rewardValue);
  static EncodedCommand CrateCmdClanTournamentSendData(const Network::Common::Clans::Tournaments::ClanEventData& event);

  static EncodedCommand Build(CommandMessageBuilder& builder);  // none, and a logged error, when a value can't be sent

 private:
  struct Outgoing {
    ConnectionId Connection;
    EncodedCommand Command;
  };
  ServerManager& m_Server;
  Common::NetworkCommandPool m_CommandPool;
  std::deque<Outgoing> m_OutgoingCommandQueue;
  size_t m_QueuedBytes = 0;
  std::unordered_map<ConnectionId, std::vector<EncodedCommand>> m_OutgoingCommandListForSend;
};

}  // namespace Drav::Multiplayer::Server
