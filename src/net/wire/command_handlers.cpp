/*
 * Turns the linked list of registrations into a table indexed by opcode, one for each handler
 * type, so that a lookup is a single array access.
 */
#include "net/wire/command_handlers.h"

#include <array>

#include "net/wire/network_logger.h"

namespace Drav::Multiplayer::Common {
namespace {

// OpCode is a uint8_t, so 256 slots cover even values without a name.
template <class Handler> using HandlerTable = std::array<Handler, 256>;

template <class Handler> HandlerTable<Handler> CollectHandlers(const char* side) {
  HandlerTable<Handler> handlers{};
  for (auto* entry = CommandRegistration<Handler>::s_First; entry; entry = entry->Next) {
    Handler& handler = handlers[size_t(entry->Code)];
    // The list runs from the newest registration to the oldest, so among duplicates the one
    // constructed last is kept.
    if (handler)
      NetworkLogger::LogWarning("[CommandHandlerPrivider - {}] Duplicate handler for {} detected.", side,
                                engine::EnumText(entry->Code));
    else
      handler = entry->Execute;
  }
  return handlers;
}

template <class Handler> Handler Provide(OpCode opCode, const char* side) {
  // Built once, at the first lookup for this handler type; registrations constructed after that
  // aren't found.
  static const HandlerTable<Handler> handlers = CollectHandlers<Handler>(side);
  Handler handler = handlers[size_t(opCode)];
  if (!handler)
    NetworkLogger::LogWarning("[CommandHandlerPrivider - {}] No handler found for {}", side, engine::EnumText(opCode));
  return handler;
}

}  // namespace

ServerCommandHandler CommandHandlerProvider::ProvideForServer(OpCode opCode) {
  return Provide<ServerCommandHandler>(opCode, "SERVER");
}
ClientCommandHandler CommandHandlerProvider::ProvideForClient(OpCode opCode) {
  return Provide<ClientCommandHandler>(opCode, "CLIENT");
}

}  // namespace Drav::Multiplayer::Common
