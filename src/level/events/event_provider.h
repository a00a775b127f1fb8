#pragma once
// The kinds of timed events that this program can play, one object each for as long as it runs.
#include <string_view>

namespace Drav::Multiplayer::Client::GameEvents {

class ClientBaseEvent;

struct EventProvider {
  static ClientBaseEvent* Provide(std::string_view uniqueEventId);  // none for an unknown one, which is logged
};

}  // namespace Drav::Multiplayer::Client::GameEvents
