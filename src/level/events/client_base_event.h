#pragma once
// The client's side of one kind of timed event: the things that it shows in the level, and its reports to the server.
// One object serves all events of its kind, so EndEvent, or at the latest Dispose, must remove everything that it shows
// and listens to.
#include "engine/scene/content.h"
#include "engine/text/localization.h"
#include "level/events/event_places.h"
#include "level/events/event_things.h"
#include "net/wire/game_event_records.h"
#include "quests/characters.h"

namespace Drav::Multiplayer::Client::GameEvents {

using Characters::ChVariant;
using Common::GameEvents::Const;
using Common::GameEvents::EventClientCmdFlags;
using Common::GameEvents::EventClientDataFlags;
using Common::GameEvents::EventCustomDataFlags;
using Common::GameEvents::EventPositionContainer;
using Common::GameEvents::EventProp;
using Common::GameEvents::EventPropFlags;
using Common::GameEvents::ValueMap;
class EventManager;

class ClientBaseEvent : public Common::GameEvents::IEvent {
 public:
  bool IsActive = false, IsFinished = false;  // reports are only sent while it is active and not finished
  EventManager* Context = nullptr;            // set from InitializeAsync to Dispose

  std::string_view UniqueEventId() const final { return m_Kind.Id; }
  std::string EventName() const { return engine::Translate(m_Kind.NameTerm); }
  std::string EventDescription() const { return engine::Translate(m_Kind.DescriptionTerm); }
  ChVariant Publisher() const { return m_Kind.Publisher; }  // the character who announces it

  // Called in this order: at the countdown, when play begins, in each frame, when play ends, and after the results.
  virtual engine::Task<void> InitializeAsync(EventManager& context);
  virtual void StartEvent() { IsActive = true; }
  virtual void UpdateEvent() {}
  virtual void EndEvent();
  virtual void Dispose();

  // Writes into the next report. Values stay in it, and each report is sent complete.
  void SetPayload(EventClientDataFlags flags, Value value) { m_ClientEventPayload[uint8_t(flags)] = std::move(value); }
  template <class T> const T* TryGetPayload(EventClientDataFlags flags) const {
    return Common::GameEvents::FindFlag<T>(m_ClientEventPayload, flags);
  }
  template <class T> T GetPayload(EventClientDataFlags flags, const T& defaultValue) const {
    const T* held = TryGetPayload<T>(flags);
    return held ? *held : defaultValue;
  }
  bool RemovePayload(EventClientDataFlags flags) { return m_ClientEventPayload.Remove(uint8_t(flags)); }
  void ClearPayload() { m_ClientEventPayload.Clear(); }
  bool TrySendPayload(bool clearAfterSend = false);
  bool TrySendCmd(EventClientCmdFlags flag, Value value);

  std::string ToDebugString() const;

 protected:
  struct Kind {
    std::string_view Id, NameTerm, DescriptionTerm;
    ChVariant Publisher;
  };
  explicit ClientBaseEvent(const Kind& kind) : m_Kind(kind) {}

  bool IsRunning() const { return IsActive && !IsFinished; }
  bool IsPlayersCar(const engine::Collider& collider) const;
  // The other player's car that the player has hit; or none.
  Drav::VehicleManagment::Vehicle* FindOtherCar(const engine::Collider* collider) const;
  template <class T>
  static const T* LoadProtoform(std::string_view address) {  // none for a broken template, which is logged
    engine::SceneObject* protoform = engine::content.FindTemplate(address);
    return protoform ? protoform->Get<T>() : nullptr;
  }
  static void LogMissingContent();

  engine::Connections m_WhileActive;

 private:
  const Kind m_Kind;
  ValueMap m_ClientEventPayload;
};

// PlusPoints gives "+5 000 points"; ToastPoints shows a toast with that as its second line.
std::string PlusPoints(int points);
void ToastPoints(std::string_view term, int points);

}  // namespace Drav::Multiplayer::Client::GameEvents
