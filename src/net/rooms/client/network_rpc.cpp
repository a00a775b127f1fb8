/*
 * Finds the registered functions of a name, and calls those whose class and parameters fit the
 * components and arguments.
 */
#include "net/rooms/client/network_rpc.h"

namespace Drav::Multiplayer::Client::Rpc {

NetworkRPC::Result NetworkRPC::Invoke(const std::vector<engine::Component*>& components, std::string_view name,
                                      const std::vector<Value>& arguments) {
  // A call may destroy the object, so references are taken first.
  std::vector<std::pair<engine::Ref<engine::Component>, const NetworkRPC*>> candidates;
  Result result;
  for (const NetworkRPC* method = s_First; method; method = method->m_Next) {
    if (name != method->m_Name) continue;
    result.IsKnown = true;
    for (engine::Component* component : components)
      if (method->m_Cast(*component)) candidates.emplace_back(component, method);
  }
  // Counted before the calls, whatever the arguments are. If two functions have the name and one
  // refuses the arguments, Named is 2 and Called is 1.
  result.Named = int(candidates.size());
  for (auto& [component, method] : candidates)
    if (component && method->m_Call(*component, arguments)) ++result.Called;
  return result;
}

}  // namespace Drav::Multiplayer::Client::Rpc
