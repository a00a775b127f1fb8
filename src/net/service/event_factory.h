#pragma once
// Makes the events of the clans' tournament from their ids. Client and server each have their own kinds.
#include <memory>
#include <string>

#include "net/wire/network_logger.h"

namespace Network::Common::Clans::Tournaments {

template <class Event, class... Kinds> class EventFactoryOf {
  using NetworkLogger = Drav::Multiplayer::Common::NetworkLogger;

 public:
  static std::unique_ptr<Event> Create(const std::string& eventId) {  // none for an unknown one
    std::unique_ptr<Event> event;
    if (IsEmpty(eventId, "Create")) return event;
    ((eventId == Kinds::Id ? void(event = std::make_unique<Kinds>()) : void()), ...);
    if (!event)
      NetworkLogger::LogError("[Tournament event factory] Create failed, event with id: {} not found", eventId);
    return event;
  }
  static bool HasEvent(const std::string& eventId) {
    return !IsEmpty(eventId, "HasEvent") && ((eventId == Kinds::Id) || ...);
  }

 private:
  static bool IsEmpty(const std::string& eventId, const char* operation) {
    if (eventId.empty()) NetworkLogger::LogError("[Tournament event factory] {} failed, event id is empty", operation);
    return eventId.empty();
  }
};

}  // namespace Network::Common::Clans::Tournaments
