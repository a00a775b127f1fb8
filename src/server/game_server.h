#pragma once
// The dedicated game server: rooms, the HTTP service, saves and clans, as the settings want them.
#include <memory>
#include <string>

#include "engine/platform/files.h"
#include "net/service/ban_list.h"
#include "server/clans/clan_manager.h"
#include "server/room_reporter.h"
#include "server/service/http_service_server.h"

namespace Drav::Multiplayer::Server {
class ServerManager;
}

namespace Network::Server::Clans::Tournaments {
class TournamentManager;
}

namespace Drav {

class GameServer {
 public:
  GameServer();
  ~GameServer();  // answers and stores what was accepted, then says goodbye to everybody

  std::string Start();  // what prevents it, in words for the operator; "" when it runs
  // In place of Start: brings over the saves of another database.
  std::string MoveSavesFrom(const std::string& address);
  void Frame(double deltaTime);

  Multiplayer::Server::ServerManager& Rooms() { return *m_Rooms; }
  uint16_t RoomsPort() const { return m_RoomsPort; }
  uint16_t ServicePort() const { return m_ServiceServer->Port(); }
  uint16_t ChatEventsPort() const { return m_ChatEventsServer->Port(); }

 private:
  std::string Claim(const std::string& folder);

  engine::FolderClaim m_Folder;
  std::unique_ptr<BanList> m_Banned;
  std::unique_ptr<Multiplayer::Server::ServerManager> m_Rooms;
  std::unique_ptr<RoomReporter> m_Reporter;
  std::unique_ptr<ServiceServer::HttpServiceServer> m_ServiceServer, m_ChatEventsServer;
  std::unique_ptr<Network::Server::Clans::ClanManager> m_Clans;
  std::unique_ptr<Network::Server::Clans::Tournaments::TournamentManager> m_Tournament;
  uint16_t m_RoomsPort = 0;
};

}  // namespace Drav
