#pragma once
// A room's timed events as players see them: what each kind shows in the level, and what it reports to the server. One
// of these lives while its event is played.
#include "engine/text/localization.h"
#include "level/events/event_things.h"
#include "quests/characters.h"

namespace Drav::Multiplayer::Client::GameEvents {

using Common::GameEvents::EventClientCmdFlags;
using Common::GameEvents::EventClientDataFlags;
using Common::GameEvents::EventProp;
using Common::GameEvents::EventPropFlags;
using Common::GameEvents::ValueMap;
class EventManager;

class ClientBaseEvent : public engine::Living {
 public:
  explicit ClientBaseEvent(EventManager& context);
  ~ClientBaseEvent() override { EndLife(); }
  virtual void UpdateEvent() {}  // once a frame

 protected:
  void SendScore(int score) { Send({{uint8_t(EventClientDataFlags::AddScore), int32_t(score)}}); }
  void Send(const ValueMap& payload);
  void SendCmd(EventClientCmdFlags flag, Nox::Serialization::Value value);
  EventManager& Context;
  LevelManager& Level;
};

struct EventKind {
  std::string_view UniqueEventId;
  const char *NameTerm, *DescriptionTerm;
  Characters::ChVariant Publisher;  // who announces it
  std::unique_ptr<ClientBaseEvent> (*Create)(EventManager&);

  std::string EventName() const { return engine::Translate(NameTerm); }
  std::string EventDescription() const { return engine::Translate(DescriptionTerm); }
  static const EventKind* Provide(std::string_view uniqueEventId);  // none for an unknown one, which is logged
};

}  // namespace Drav::Multiplayer::Client::GameEvents
