// The client's ways to other machines: its game server's service for a sign of life, the time and the cloud saves, and
// the chat.
#include "app/services.h"
#include "app/time_manager.h"
#include "client/client.h"
#include "data/network_save_system.h"
#include "data/player_data.h"
#include "engine/net/http_client.h"
#include "engine/net/token.h"
#include "level/room/level_room_manager.h"
#include "net/service/service_server_client.h"
#include "social/chat/chat_module.h"
#include "social/chat_initializer.h"

namespace Drav {

using ServiceServer::ServiceServerClient;

static engine::Task<bool> PingServer(std::string url, int timeout) {
  engine::Completion<void> ended;
  auto answered = std::make_shared<bool>(false);
  auto ask = [](std::string url, engine::Completion<void> ended, std::shared_ptr<bool> answered) -> engine::Task<void> {
    engine::HttpAnswer answer = co_await engine::Fetch({.Url = std::move(url)});
    *answered = answer.Result == engine::HttpResult::Success;
    ended.Set();
  };
  ask(std::move(url), ended, answered).Detach();
  bool inTime = co_await engine::FinishedWithin(ended.Get(), timeout, engine::Clock::Real);
  co_return inTime && *answered;
}

static engine::Task<std::optional<int64_t>> AskServerTime() {
  using TimeManagment::ServerTimeResponse;
  auto time = co_await ServiceServerClient::GetEncryptAsync<ServerTimeResponse>(TimeManagment::SERVER_TIME_ENDPOINT);
  co_return time ? std::optional(time->Timestamp) : std::nullopt;
}

static engine::Task<std::optional<std::string>> PostToService(std::string path, std::string json) {
  ServiceServer::Response response = co_await ServiceServerClient::PostEncryptAsync(std::move(path), std::move(json));
  co_return response.IsSuccess() ? std::optional(response.Text) : std::nullopt;
}

static engine::Task<void> ConnectChat(float timeout) {
  co_await Chat::ChatInitializer::Instance().TryConnectWithRegionConector(timeout);
}

// The player is in the garage.
static void LeaveLocalChatRoom() {
  using TesselChat::ChatModule, TesselChat::ChatRoom;
  if (auto* module = TesselChat::Chat::TryGetModule<ChatModule>()) module->SetLocalRoom(ChatRoom::None()).Detach();
  if (TesselChat::Chat::UserManager) TesselChat::Chat::UserManager->ChangeUserLocation({"$GARAGE$"}).Detach();
}

void ConnectNetwork() {
  services.Ping = PingServer;
  services.AskServerTime = AskServerTime;
  services.ConnectChat = ConnectChat;
  services.LeaveLocalChatRoom = LeaveLocalChatRoom;
  Connections::RegionConnector::ChatConnector = [] { return &Chat::ChatInitializer::Instance(); };

  // A game room's chat room has the same id, and the chat knows who may kick in it.
  using Multiplayer::Client::Gameplay::Room::RoomServices;
  RoomServices::IsChatReady = [] {
    return TesselChat::Chat::UserManager && TesselChat::Chat::UserManager->IsLoginSuccess();
  };
  RoomServices::IsAdministrator = [](const std::string& roomId, const std::string& extId) {
    auto* module = TesselChat::Chat::TryGetModule<TesselChat::ChatModule>();
    return module && module->GetUser(roomId, extId).IsAdmin;
  };

  using Network::Client::Data::NetworkSaveSystem;
  NetworkSaveSystem::Post = PostToService;
  // The id itself is the chat's login and nobody else's business; rooms know the player by the same hash.
  NetworkSaveSystem::ChatUserId = [] {
    std::string id = Data::PlayerData::GetUserIdentifier();
    return id.empty() ? id : engine::Fingerprint(id);
  };
}

}  // namespace Drav
