#include "net/rooms/play/playground.h"

namespace Drav::Multiplayer {

static engine::Task<std::unique_ptr<engine::ClientTransport>> ConnectTo(engine::LoopbackNetwork& network) {
  co_return network.Connect();
}

Player::Player(engine::LoopbackNetwork& network, const std::string& chatId) : ChatId(chatId) {
  Net.OpenTransport = [&network] { return ConnectTo(network); };
  Net.ClientEvents.OnJoinRoom.Add([this](Client::RoomClientView&) {
    PlayerSync = std::make_unique<Client::LocalPlayerSync>(Net);
    RoomSync = std::make_unique<Client::LocalRoomSync>(Net);
  });
  auto forget = [this] {
    PlayerSync.reset();
    RoomSync.reset();
    Net.RoomController.DestroyAll();
  };
  Net.ClientEvents.OnLeaveRoom.Add(forget);
  Net.ClientNetworkEvents.OnDisconnected.Add([forget](DisconnectCause) { forget(); });
}

Common::ConnectionOptions Player::Options() const {
  return {.UserId = UserId(),
          .ExtId = "ext-" + ChatId,
          .NickName = "nick-" + ChatId,
          .AppVersion = "0.1",
          .ChatUserId = ChatId};
}

Playground::Playground() : Server(std::make_unique<Server::ServerManager>(Network.Listen())) {}
Playground::~Playground() {
  // Leaves nothing to the next test. The objects go first, because they point to the players' connections.
  engine::world.Quit();
  Players.clear();
}

Player& Playground::Add(const std::string& chatId) {
  return *Players.emplace_back(std::make_unique<Player>(Network, chatId));
}

Player& Playground::AddInLobby(const std::string& chatId) {
  Player& player = Add(chatId);
  if (!Result(player.Net.ConnectClientWitthOptionsAsync(player.Options())).IsOk ||
      !Result(player.Net.LobbyJoinOrCreateAsync("Main")))
    throw std::runtime_error(chatId + " can't join the lobby");
  return player;
}

Player& Playground::AddInRoom(const std::string& chatId, const std::string& roomId) {
  Player& player = AddInLobby(chatId);
  if (!ServerRoom(roomId)) Result(player.Net.CreateRoomAsync(Room(roomId)));
  if (!Enter(player, roomId)) throw std::runtime_error(chatId + " can't enter " + roomId);
  Step(0.2);
  return player;
}

bool Playground::Enter(Player& player, const std::string& roomId) {
  return Result(player.Net.JoinRoomAsync(roomId)).IsOk;
}

RoomOptions Playground::Room(const std::string& id, int maxPlayers) {
  RoomOptions options;
  options.id = id, options.Name = "Room " + id, options.MaxPlayers = maxPlayers;
  options.LifeTimeWaitOnEnter = 30, options.LifeTimeWaitOnLeave = 3;
  options.CustomProperties.SetProperty("m", "city");
  options.EventSystemSetup = Common::GameEvents::Const::DEFAULT_SETUP();
  return options;
}

void Playground::Step(double seconds) {
  const double end = engine::loop.Time.Real + seconds;
  do {
    engine::world.Frame(1.0 / 60);
    StepServer();
    for (size_t i = 0; i < Players.size(); ++i) {
      Players[i]->Net.Receive();
      if (engine::loop.Time.Scale > 0) Players[i]->Net.Dispatch();  // a physics step
      Players[i]->Net.Send();
    }
  } while (engine::loop.Time.Real < end);
}

void Playground::StepServer() {
  Server->Receive();
  Server->Update();
  Server->Send();
}

Server::RoomServerView* Playground::ServerRoom(const std::string& id) const {
  for (auto& lobby : Server->LobbyController.Lobbies())
    if (auto* room = lobby->GetRoomById(id)) return room;
  return nullptr;
}
size_t Playground::ServerRooms() const {
  size_t rooms = 0;
  for (auto& lobby : Server->LobbyController.Lobbies()) rooms += lobby->Rooms.size();
  return rooms;
}

}  // namespace Drav::Multiplayer
