#pragma once
// Tells the chat server of all rooms: when they change, and now and then anyway, since a chat that has just started
// knows none.
#include "engine/loop/task.h"
#include "net/rooms/server/server_manager.h"

namespace Drav {

class RoomReporter : public engine::Living {
 public:
  explicit RoomReporter(const Multiplayer::Server::ServerManager& rooms);
  ~RoomReporter() override { EndLife(); }

 private:
  engine::Task<void> Report();
  std::string News() const;
  const Multiplayer::Server::ServerManager& m_Rooms;
};

}  // namespace Drav
