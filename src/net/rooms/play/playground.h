#pragma once
// For tests: a game server and its clients in one process, without sockets. Time only passes when the test steps it.
#include "engine/net/loopback.h"
#include "net/rooms/client/property_sync.h"
#include "net/rooms/server/server_manager.h"

namespace Drav::Multiplayer {

struct Player {
  explicit Player(engine::LoopbackNetwork& network, const std::string& chatId);
  std::string ChatId;
  Bootstrap::Networker Net;
  std::unique_ptr<Client::LocalPlayerSync> PlayerSync;
  std::unique_ptr<Client::LocalRoomSync> RoomSync;

  Common::ConnectionOptions Options() const;
  bool InRoom() const { return Net.Client && Net.Client->InRoom(); }
  size_t Others() const { return InRoom() ? Net.Client->CurrentRoom->Players.size() - 1 : 0; }
  std::string UserId() const { return Common::RoomUserId(ChatId); }
};

struct Playground {
  Playground();
  virtual ~Playground();
  engine::LoopbackNetwork Network;
  std::unique_ptr<Server::ServerManager> Server;
  std::vector<std::unique_ptr<Player>> Players;

  Player& Add(const std::string& chatId);
  Player& AddInLobby(const std::string& chatId);
  Player& AddInRoom(const std::string& chatId, const std::string& roomId = "room");  // made by the first one
  bool Enter(Player& player, const std::string& roomId);                             // false: it didn't work out
  static RoomOptions Room(const std::string& id, int maxPlayers = 10);

  void Step(double seconds = 0);  // at least one frame
  template <class F> bool StepUntil(F test, double seconds = 20) {
    for (double end = engine::loop.Time.Real + seconds; !test(); Step())
      if (engine::loop.Time.Real > end) return false;
    return true;
  }
  template <class T> T Result(engine::Task<T> task, double seconds = 40) {
    std::optional<T> result;
    auto take = [](engine::Task<T> task, std::optional<T>* result) -> engine::Task<void> { *result = co_await task; };
    take(task, &result).Detach();
    if (!StepUntil([&] { return result.has_value(); }, seconds)) throw std::runtime_error("a request never ended");
    return *result;
  }
  Server::RoomServerView* ServerRoom(const std::string& id = "room") const;
  size_t ServerRooms() const;

 protected:
  virtual void StepServer();
};

}  // namespace Drav::Multiplayer
