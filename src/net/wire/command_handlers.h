#pragma once
// Finds the handler of each command. A handler is a function that registers itself beside its definition:
//   static const ServerCommand s_RoomJoin(OpCode::RoomJoin, CmdRoomJoin);
#include "net/wire/transfer.h"

namespace Drav::Multiplayer::Server {
class ServerManager;
}
namespace Drav::Multiplayer::Bootstrap {
class Networker;
}

namespace Drav::Multiplayer::Common {

using ServerCommandHandler = void (*)(Server::ServerManager& server, ConnectionId sender,
                                      const NetworkCommand& command);
using ClientCommandHandler = void (*)(Bootstrap::Networker& networker, const NetworkCommand& command);

template <class Handler> class CommandRegistration {
 public:
  CommandRegistration(OpCode opCode, Handler handler) : Code(opCode), Execute(handler), Next(s_First) {
    s_First = this;
  }

  const OpCode Code;
  const Handler Execute;
  const CommandRegistration* const Next;
  static inline const CommandRegistration* s_First = nullptr;
};
using ServerCommand = CommandRegistration<ServerCommandHandler>;
using ClientCommand = CommandRegistration<ClientCommandHandler>;

class CommandHandlerProvider {
 public:
  // Returns none, and logs a warning, when that side has no handler for the command.
  static ServerCommandHandler ProvideForServer(OpCode opCode);
  static ClientCommandHandler ProvideForClient(OpCode opCode);
};

}  // namespace Drav::Multiplayer::Common
