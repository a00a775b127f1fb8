// Two commands of the clan tournament, for clients in a room. The game doesn't send them: it uses the HTTP service,
// which it reaches from the garage, too.
#include "net/rooms/server/server_manager.h"
#include "net/wire/command_handlers.h"
#include "server/clans/clan_manager.h"
#include "server/clans/running_tournament.h"

namespace Drav::Multiplayer::Server {
namespace {

using Common::OpCode;
using Common::PayloadFlag;
using Network::Server::Clans::ClanManager;
using Network::Server::Clans::Tournaments::ITournamentManager;

void SendScoreCmd(ServerManager& server, ConnectionId sender, const NetworkCommand& command) {
  PlayerServerView* player = server.LobbyController.ServerGetPlayerByClientId(sender);
  if (!player || !ITournamentManager::Current || !ClanManager::Current) return;
  const auto& clanId = command.GetFlagValue<std::string>(PayloadFlag::Id);
  auto* clan = ClanManager::Current->TryGetClanById(clanId);
  if (clan && clan->HasMember(player->Names().ExtId))
    ITournamentManager::Current->AddScore(clanId, command.GetFlagValue<std::string>(PayloadFlag::AdditionalId),
                                          command.GetFlagValue<int32_t>(PayloadFlag::Value));
}

void GetDataCmd(ServerManager& server, ConnectionId sender, const NetworkCommand&) {
  auto event = ITournamentManager::Current ? ITournamentManager::Current->GetEventData() : std::nullopt;
  if (event) server.Answer(sender, ServerNetworkPeer::CrateCmdClanTournamentSendData(*event));
}

const Common::ServerCommand s_TournamentCommands[] = {{OpCode::CT_SendScore, SendScoreCmd},
                                                      {OpCode::CT_GetData, GetDataCmd}};

}  // namespace
}  // namespace Drav::Multiplayer::Server
