#pragma once
// Tells the chat server about all rooms: when they change, and now and then anyway, for a chat that has just started.
// The chat answers with the players' real names, because a changed game may claim others.
#include "engine/loop/task.h"
#include "net/rooms/server/server_manager.h"
#include "net/service/room_news.h"

namespace Drav {

class RoomReporter : public engine::Living {
 public:
  explicit RoomReporter(Multiplayer::Server::ServerManager& rooms);
  ~RoomReporter() override { EndLife(); }

 private:
  engine::Task<void> Report();
  // Names the players of the rooms from this one on, and says with which room the next news has to go on.
  std::vector<RoomNews> News(size_t firstNamed, size_t& nextNamed) const;
  void TakeNames(const std::vector<RoomNews>& told, const std::string& answer);
  Multiplayer::Server::ServerManager& m_Rooms;
};

}  // namespace Drav
