/*
 * Builds one object of each event kind on the first request and finds it by its id afterwards.
 */
#include "level/events/event_provider.h"

#include "level/events/courier_event.h"
#include "level/events/delivery_event.h"
#include "level/events/score_events.h"
#include "level/events/target_smash_event.h"

namespace Drav::Multiplayer::Client::GameEvents {

template <class... Kinds> static auto CollectEvents() {
  std::map<std::string_view, std::unique_ptr<ClientBaseEvent>> events;
  // With equal ids the later kind would replace the earlier one. The key is only a view, so the
  // id's text must outlive the map.
  auto add = [&](std::unique_ptr<ClientBaseEvent> event) { events[event->UniqueEventId()].swap(event); };
  (add(std::make_unique<Kinds>()), ...);
  return events;
}

ClientBaseEvent* EventProvider::Provide(std::string_view uniqueEventId) {
  // The map keeps ownership, so callers must not delete what they get.
  static const auto eventsById =
      CollectEvents<TargetSmashEvent, DriftEvent, MegaCrashEvent, CourierEvent, DeliveryEvent>();
  if (auto found = eventsById.find(uniqueEventId); found != eventsById.end()) return found->second.get();
  if (uniqueEventId.empty())
    engine::LogError("Event id is empty");
  else
    engine::LogError("Event with id ({}) not found", uniqueEventId);
  return nullptr;
}

}  // namespace Drav::Multiplayer::Client::GameEvents
