#include "net/rooms/server/server_manager.h"

#include <ctime>

#include "net/wire/binary_serializer.h"

namespace Drav::Multiplayer::Server {

ServerManager::ServerManager(std::unique_ptr<engine::ServerTransport> transport)
    : Network(std::move(transport)),
      Intake(Network),
      ServerNetworkPeer(*this),
      LobbyController(*this),
      RoomController(*this),
      m_UnixStart(double(std::time(nullptr)) - engine::loop.Time.Real) {
  Common::RegisterGameTypes();
  Network.OnConnected.Add([this](ConnectionId connection) { OnPlayerConnect(connection); });
  Intake.OnGone.Add([this](ConnectionId connection) {
    LobbyController.PlayerDisconnectHandler(connection);
    OnPlayerDisconnect(connection);
  });
  CommandTransfer.ReceiveCommandFromServerRPC = [this](ConnectionId connection, std::span<const uint8_t> batch) {
    Network.Send(connection, PacketOf(RoomCall::ReceiveCommandFromServerRPC, batch));
  };
  Intake.Serve(RoomCall::ReceiveCommandsFromClientRPC,
               [this](auto client, auto& batch) { ServerNetworkPeer.ReceiveIncomingCommands(client, batch); });
  Intake.Serve(RoomCall::ServerLeaveLobby,
               [this](auto client, auto& transfer) { LobbyController.ServerLeaveLobby(client, transfer); });
  Intake.Serve(RoomCall::ServerGetPlayersInRoom,
               [this](auto client, auto& transfer) { RoomController.ServerGetPlayersInRoom(client, transfer); });
  Intake.Serve(RoomCall::ServerGetPropertiesRoom,
               [this](auto client, auto& transfer) { RoomController.ServerGetPropertiesRoom(client, transfer); });
}
ServerManager::~ServerManager() = default;

// One call may cause many commands, and those for all players leave in one queue. So calls wait while more is in it
// than a frame can send. Otherwise a flood would delay what the other players are sent.
void ServerManager::Receive() {
  Intake.Receive([this] { return ServerNetworkPeer.HasFullFrame(); });
}
void ServerManager::Update() { LobbyController.Update(); }

// A small packet costs about as much as a large one. So in a crowd the server sends only in every second frame. That
// halves the load of the sockets and delays nobody for longer than a frame.
void ServerManager::Send() {
  m_SkippedSend = !m_SkippedSend && Network.ConnectionCount() > Crowd;
  if (m_SkippedSend) return;
  ServerNetworkPeer.SendOutgoingCommands();
  // A client that is leaving a room ignores lists of rooms until it has the server's answer. So the answers go first.
  if (ServerNetworkPeer.QueuedCommands() == 0) LobbyController.SendRoomLists();
  Network.Flush();
}

int64_t ServerManager::UnixTime() const { return int64_t(m_UnixStart + engine::loop.Time.Real); }

void ServerManager::Answer(ConnectionId asker, EncodedCommand command) {
  if (command && Intake.Charge(asker, command->size())) ServerNetworkPeer.EnqueueCommand(asker, std::move(command));
}

void ServerManager::Answer(ConnectionId asker, RoomCall call, const TransferBuilder& transfer) {
  const Nox::Serialization::Bytes content = transfer.Build(false);
  if (Intake.Charge(asker, content.size())) Network.Send(asker, PacketOf(call, content));
}

// Compressing a packet that fits into two TCP segments costs more than sending it. The socket threads compress
// longer ones.
engine::Packet ServerManager::PacketOf(RoomCall call, std::span<const uint8_t> transfer) {
  constexpr size_t small = 2 * 1400;
  return {engine::CallId(call), transfer,
          transfer.size() > small ? Nox::Serialization::BinarySerializer::Compressed : nullptr};
}

}  // namespace Drav::Multiplayer::Server
