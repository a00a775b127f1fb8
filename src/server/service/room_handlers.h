#pragma once
// A room's host may remove players through the chat, which passes it on here, as the game server decides about rooms.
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
