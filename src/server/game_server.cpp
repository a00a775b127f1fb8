#include "server/game_server.h"

#include "engine/core/log.h"
#include "engine/platform/options.h"
#include "engine/scene/scene.h"
#include "foundation/json_packer.h"
#include "net/game_events/event_manager.h"
#include "net/rooms/server/server_manager.h"
#include "net/service/network_config.h"
#include "net/service/version.h"
#include "platform/bridge/local_sdk.h"
#include "platform/bridge/remote_config_module.h"
#include "platform/bridge/spanlet_config.h"
#include "server/data/server_save_system.h"
#include "server/data/server_user_saves_database.h"
#include "server/service/room_handlers.h"
#include "server/tournament/tournament_manager.h"

namespace Drav {

using engine::options;
using Network::Server::ServerDatabase;
using Network::Server::Clans::ClanManager;
using Network::Server::Data::ServerUserSavesDatabase;
using Network::Server::Saves::ServerSaveSystem;
using ServiceServer::HttpServiceServer;

// The player who makes a room sets up its events, from his remote settings. The server's settings only limit them. They
// come from the content, and the operator's file can change them.
static void ReadEventLimits(const std::string& path, Multiplayer::Server::ServerManager& rooms) {
  using namespace Multiplayer::Common::GameEvents;
  namespace Flags = Spanlet::Modules::RemoteConfig;
  struct Shipped final : EventConfigBuilder::Source {
    bool Get(std::string_view key, bool defaultValue) const override {
      return Flags::ParseFlagBool(Text(key)).value_or(defaultValue);
    }
    int Get(std::string_view key, int defaultValue) const override {
      return Flags::ParseFlagInt(Text(key)).value_or(defaultValue);
    }
    std::string_view Text(std::string_view key) const {
      auto shipped = All.find(std::string(key));
      return shipped == All.end() ? std::string_view() : shipped->second;
    }
    std::map<std::string, std::string> All = Spanlet::SpanletConfig::Flags();
  };
  static constexpr std::pair<std::string_view, int32_t EventSystemSetup::*> limits[] = {
      {Const::RC_KEY_GE_REWARD_FIRST_PLACE, &EventSystemSetup::RewardForFirstPlace},
      {Const::RC_KEY_GE_REWARD_SECOND_PLACE, &EventSystemSetup::RewardForSecondPlace},
      {Const::RC_KEY_GE_REWARD_THIRD_PLACE, &EventSystemSetup::RewardForThirdPlace},
      {Const::RC_KEY_GE_REWARD_OTHER_PLACES, &EventSystemSetup::RewardForOtherPlaces},
      {Const::RC_KEY_GE_COOLDOWN_BETWEEN_EVENTS, &EventSystemSetup::DurationCooldownBetweenEvents},
  };
  Spanlet::SpanletConfig::LoadConfig(options.Text("content") + "/platform/services.json");
  rooms.EventLimits = EventConfigBuilder::Build(Shipped());
  Spanlet::Sdk::RemoteSettingsFile file(path);
  for (auto [key, limit] : limits) {
    const std::string* text = file.Find(key);
    if (!text) continue;
    const std::optional<int> value = Flags::ParseFlagInt(*text);
    if (value)
      rooms.EventLimits.*limit = *value;
    else
      engine::LogWarning("{}: {} has to be a whole number, not '{}'; {} stays", path, key, *text,
                         rooms.EventLimits.*limit);
  }
  file.WarnOfUnasked();
}

GameServer::GameServer() = default;

std::string GameServer::Claim(const std::string& folder) {
  NetwotkConfig::IsServer = true;
  NetwotkConfig::Current().ReadSettings();
  Version();  // reads its file now, as an update may overwrite it later
  m_Folder = engine::FolderClaim(folder);
  if (m_Folder) return {};
  return "The folder " + folder + " can't be written, or another server uses it, such as that of a running game.";
}

std::string GameServer::MoveSavesFrom(const std::string& address) {
  std::string fault = Claim(options.Text("data") + "/server");
  if (fault.empty()) fault = ServerDatabase::Initialize();
  return fault.empty() ? ServerDatabase::MoveFrom(address, ServerUserSavesDatabase::Kept()) : fault;
}

std::string GameServer::Start() {
  const std::string folder = options.Text("data") + "/server";
  if (std::string fault = Claim(folder); !fault.empty()) return fault;
  const NetwotkConfig& config = NetwotkConfig::Current();
  const std::string key = ServiceServer::Encryption::FindServiceKey(options.Text("data"));
  if (key.empty())
    return "There is no service key: service.key in the data folder is empty, or can't be read or written.";
  if (key.size() < Kelto::Utils::XXTEA::ShortestKey) return "The service key needs at least 13 characters.";
  if (std::string fault = ServerDatabase::Initialize(); !fault.empty()) return fault;
  ServerUserSavesDatabase::InitializeDatabase();
  const engine::StoreStatus status = ServerUserSavesDatabase::Open();
  if (status == engine::StoreStatus::Refused)
    return "The saves' database refuses the login: check user, password and authSource in database.";
  if (std::string fault = ServerDatabase::FindLeftBehind(ServerUserSavesDatabase::Kept()); !fault.empty()) return fault;
  if (status == engine::StoreStatus::Unavailable)
    engine::LogError("The saves' database doesn't answer. Until it does, players can neither load nor save.");
  if (std::string fault = ServerSaveSystem::InitializeAsync(folder + "/state.json"); !fault.empty()) return fault;

  engine::ListenOptions listen;
  listen.Port = config.GetServerPort();
  listen.LoopbackOnly = options.Flag("local");
  listen.Threads = 2;  // a thousand players are a little much for one
  std::string fault;
  auto transport = engine::Listen(listen, fault, &m_RoomsPort);
  if (!transport) return "Rooms: " + fault + "; --port takes another";
  m_Rooms = std::make_unique<Multiplayer::Server::ServerManager>(std::move(transport));
  m_Rooms->CreateRoomEvents = Multiplayer::Server::GameEvents::TimedEventsOf(*m_Rooms);
  m_Banned = std::make_unique<BanList>(options.Text("data"));
  m_Rooms->IsBanned = [this](const std::string& idOrAddress) { return m_Banned->Holds(idOrAddress); };
  ReadEventLimits(folder + "/remote_config.json", *m_Rooms);

  m_Reporter = std::make_unique<RoomReporter>(*m_Rooms);
  ServiceServer::RoomKickHandler::Kick = [this](const KickRequest& kick) {
    if (auto* room = m_Rooms->LobbyController.FindRoom(kick.Room))
      m_Rooms->RoomController.Kick(*room, kick.By, kick.Whom);
  };

  ServiceServer::ServiceOptions service{config.GetServiceServerPort(), options.Flag("local")};
  service.AnyOrigin = true;
  m_ServiceServer = std::make_unique<HttpServiceServer>(service);
  service.AnyOrigin = false;
  service.Port = config.GetChatEventsServerPort();
  service.LoopbackOnly |= !options.Given("chat-address") && !options.Given("chat-secret");
  service.MaxBody = 16 * 1024 * 1024;  // all gangs at once
  m_ChatEventsServer = std::make_unique<HttpServiceServer>(service);
  if (!m_ServiceServer->IsListening() || !m_ChatEventsServer->IsListening())
    return "The service can't listen; --http-port and --chat-events-port take other ports.";

  m_Clans = std::make_unique<ClanManager>();
  ClanManager::Current = m_Clans.get();
  m_Clans->InitializeAsync().Detach();
  m_Tournament = std::make_unique<Network::Server::Clans::Tournaments::TournamentManager>(*m_Clans);
  m_Tournament->InitializeAsync().Detach();
  return {};
}

void GameServer::Frame(double deltaTime) {
  if (m_Banned->Refresh(engine::loop.Time.Real)) m_Rooms->LobbyController.DisconnectBanned();
  m_Rooms->Receive();
  engine::world.Frame(deltaTime);
  m_Rooms->Update();
  m_Rooms->Send();
}

GameServer::~GameServer() {
  if (m_ServiceServer) m_ServiceServer->Dispose();  // its handlers still reach everything
  if (m_ChatEventsServer) m_ChatEventsServer->Dispose();
  m_Tournament.reset();
  ClanManager::Current = nullptr;
  m_Clans.reset();
  ServiceServer::RoomKickHandler::Kick = {};
  m_Reporter.reset();
  m_Rooms.reset();
  ServerUserSavesDatabase::Dispose();
  ServerDatabase::Dispose();
  ServerSaveSystem::Current.reset();
}

}  // namespace Drav
