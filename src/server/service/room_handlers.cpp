/*
 * Hands the chat server's kick request to the Kick callback through CallMain; if none is set or
 * the call brings no value, the answer is a 400.
 */
#include "server/service/room_handlers.h"

#include "engine/net/main_calls.h"

namespace Drav::ServiceServer {

std::string RoomKickHandler::ProcessRequest(const Request& request, HttpResponse& response) {
  const auto kick = ReadRequest<KickRequest>(request);
  auto pass = [&] {
    if (Kick) Kick(kick);
    return bool(Kick);
  };
  if (engine::CallMain(pass).value_or(false)) return CreateSuccessResponse(response);
  throw Malformed("the server is busy");
}

}  // namespace Drav::ServiceServer
