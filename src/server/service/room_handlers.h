#pragma once
// What the chat server passes on from a room's host: the game server decides.
#include <functional>

#include "net/service/room_news.h"
#include "server/service/clan_handlers.h"

namespace Drav::ServiceServer {

class RoomKickHandler final : public ChatServerHandler {
 public:
  static constexpr RequestAttribute Route{"/roomkick", "RoomKickHandler"};
  static inline std::function<void(const KickRequest&)> Kick;  // the running server's; main thread
  std::string ProcessRequest(const Request& request, HttpResponse& response) override;
};

}  // namespace Drav::ServiceServer
