#include "net/rooms/server/server_manager.h"

#include <ctime>

#include "net/wire/binary_serializer.h"

namespace Drav::Multiplayer::Server {

ServerManager::ServerManager(std::unique_ptr<engine::ServerTransport> transport)
    : Network(std::move(transport)),
      ServerNetworkPeer(*this),
      LobbyController(*this),
      RoomController(*this),
      m_UnixStart(double(std::time(nullptr)) - engine::loop.Time.Real) {
  Common::RegisterGameTypes();
  Network.OnConnected.Add([this](ConnectionId connection) { OnPlayerConnect(connection); });
  Network.OnDisconnected.Add([this](ConnectionId connection, const std::string&) {
    m_Incoming.erase(connection);
    LobbyController.PlayerDisconnectHandler(connection);
    OnPlayerDisconnect(connection);
  });
  CommandTransfer.ReceiveCommandFromServerRPC = [this](ConnectionId connection, std::span<const uint8_t> batch) {
    // Long batches are compressed by the socket threads.
    bool isLong = batch.size() > Nox::Serialization::Header::Size + Nox::Serialization::Constants::CompressionThreshold;
    Network.Send(connection, engine::Packet(engine::CallId(RoomCall::ReceiveCommandFromServerRPC), batch,
                                            isLong ? Nox::Serialization::BinarySerializer::Compressed : nullptr));
  };
  Serve(RoomCall::ReceiveCommandsFromClientRPC,
        [this](auto connection, auto batch) { ServerNetworkPeer.ReceiveIncomingCommands(connection, batch); });
  Serve(RoomCall::ServerLeaveLobby,
        [this](auto connection, auto transfer) { LobbyController.ServerLeaveLobby(connection, transfer); });
  Serve(RoomCall::ServerGetPlayersInRoom,
        [this](auto connection, auto transfer) { RoomController.ServerGetPlayersInRoom(connection, transfer); });
  Serve(RoomCall::ServerGetPropertiesRoom,
        [this](auto connection, auto transfer) { RoomController.ServerGetPropertiesRoom(connection, transfer); });
}
ServerManager::~ServerManager() = default;

void ServerManager::Serve(RoomCall call, std::function<void(ConnectionId, std::span<const uint8_t>)> handler) {
  Network.On(engine::CallId(call), [this, handler = std::move(handler)](ConnectionId connection, auto content) {
    if (!MayAsk(connection, content.size())) return;
    try {
      handler(connection, content);
    } catch (const std::exception& error) {  // only this sender loses his call
      NetworkLogger::LogError("[ServerManager] A call of client {} failed: {}", connection, error.what());
    }
  });
}

bool ServerManager::MayAsk(ConnectionId connection, size_t size) {
  constexpr double cost = 300;  // of handling a call or a command, however short it is
  if (!Network.IsConnected(connection)) return false;
  if (m_Incoming[connection].Take(double(size) + cost, engine::loop.Time.Real)) return true;
  NetworkLogger::LogWarning("[ServerManager] Client {} asks too much and is disconnected", connection);
  Network.Disconnect(connection);
  return false;
}

void ServerManager::Receive() { Network.Receive(); }
void ServerManager::Update() { LobbyController.Update(); }
// A small packet costs about as much as a large one. In a crowd two frames share theirs: that halves the load of the
// sockets and delays nobody for longer than a frame.
void ServerManager::Send() {
  m_SkippedSend = !m_SkippedSend && Network.ConnectionCount() > Crowd;
  if (m_SkippedSend) return;
  ServerNetworkPeer.SendOutgoingCommands();
  Network.Flush();
}

int64_t ServerManager::UnixTime() const { return int64_t(m_UnixStart + engine::loop.Time.Real); }

void ServerManager::Call(ConnectionId connection, RoomCall call, const TransferBuilder& transfer) {
  Network.Call(connection, engine::CallId(call), transfer.Build());
}

}  // namespace Drav::Multiplayer::Server
