#pragma once
// A game server: everything that lobbies and rooms need to know of each other. The program steps it once a frame;
// several may live in one process.
#include "engine/core/event.h"
#include "engine/loop/task.h"
#include "net/rooms/server/intake.h"
#include "net/rooms/server/lobby_manager.h"
#include "net/rooms/server/room_manager.h"
#include "net/rooms/server/server_network_peer.h"

namespace Drav::Multiplayer::Server {

class ServerManager {
 public:
  explicit ServerManager(std::unique_ptr<engine::ServerTransport> transport);
  ServerManager(const ServerManager&) = delete;
  ~ServerManager();

  // Each frame, in this order. What clients sent runs inside Receive.
  void Receive();
  void Update();
  void Send();

  engine::NetworkServer Network;
  Server::Intake Intake;
  Common::CommandTransfer CommandTransfer;
  Server::ServerNetworkPeer ServerNetworkPeer;
  LobbyMamager LobbyController;
  RoomMamager RoomController;
  engine::Event<ConnectionId> OnPlayerConnect, OnPlayerDisconnect;

  // Makes the timed events of a room whose creator wants them; without it rooms have none.
  std::function<std::unique_ptr<IRoomEvents>(RoomServerView&, const Common::GameEvents::EventSystemSetup&)>
      CreateRoomEvents;
  // No room pays more, or pays more often, than this.
  Common::GameEvents::EventSystemSetup EventLimits = Common::GameEvents::Const::DEFAULT_SETUP();

  std::function<bool(const std::string& idOrAddress)> IsBanned = [](const std::string&) { return false; };

  int KickSeconds = 300;  // a player whom a host has removed stays out for so long

  int64_t UnixTime() const;  // seconds; runs with the frame loop's real time

  // Both charge the asker for the answer.
  void Answer(ConnectionId asker, EncodedCommand command);
  void Answer(ConnectionId asker, RoomCall call, const TransferBuilder& transfer);

  static engine::Packet PacketOf(RoomCall call, std::span<const uint8_t> transfer);  // of an uncompressed transfer

 private:
  static constexpr size_t Crowd = 600;
  double m_UnixStart;
  bool m_SkippedSend = false;
};

}  // namespace Drav::Multiplayer::Server
