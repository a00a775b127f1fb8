#pragma once
// Provides the kinds of timed events that this program can play. There is one object of each for the whole run.
#include <string_view>

namespace Drav::Multiplayer::Client::GameEvents {

class ClientBaseEvent;

struct EventProvider {
  static ClientBaseEvent* Provide(std::string_view uniqueEventId);  // none for an unknown kind, which is logged
};

}  // namespace Drav::Multiplayer::Client::GameEvents
