#pragma once
// The five kinds of events, and the order in which a room plays them.
#include <memory>
#include <optional>

#include "net/game_events/event_props.h"

namespace Drav::Multiplayer::Server::GameEvents {

// Points for drifting, and for crashing into others: players report them.
class DriftEvent : public ServerBaseEvent {
 public:
  using ServerBaseEvent::ServerBaseEvent;
  std::string_view UniqueEventId() const override { return Const::UNQUIE_ID_EVENT_DRIFT; }
};
class MegaCrashEvent : public ServerBaseEvent {
 public:
  using ServerBaseEvent::ServerBaseEvent;
  std::string_view UniqueEventId() const override { return Const::UNQUIE_ID_EVENT_MEGA_CRASH; }
  int MinPlaying() const override { return 2; }  // somebody has to be rammed
};

// An event with many things of one kind. It ends when all of them are smashed or delivered.
template <class Prop, bool (Prop::*IsDone)() const> class EventWithProps : public ServerBaseEvent {
 public:
  using ServerBaseEvent::ServerBaseEvent;
  const std::vector<Prop>& Props() const { return m_Props; }
  void EndEvent() override {
    ServerBaseEvent::EndEvent();
    m_Props.clear();
  }

 protected:
  Prop* FindProp(int32_t unquePropId) {  // none outside play
    auto found = std::ranges::find(m_Props, unquePropId, &Prop::UniquePropId);
    return found == m_Props.end() || !IsRunning() ? nullptr : &*found;
  }
  void SetPropsToCustomData() {
    SetCustomFlagValue(EventCustomDataFlags::Props, std::vector<EventProp>(m_Props.begin(), m_Props.end()));
  }
  void CheckIsFinished() { IsFinished |= std::ranges::all_of(m_Props, IsDone); }
  std::vector<Prop> m_Props;
};

// Targets stand around the level. Over when all are smashed.
class TargetSmashEvent : public EventWithProps<TargetSmashEventProp, &TargetSmashEventProp::IsDestroyed> {
 public:
  static constexpr int PositionCount = 42;  // poses that the level has for targets
  static constexpr float UsedPositionPercentage = 0.8f;

  using EventWithProps::EventWithProps;
  std::string_view UniqueEventId() const override { return Const::UNQUIE_ID_EVENT_TARGET_SMASH; }
  void Initialize() override;
  void StartEvent() override;
  bool SetClientData(const std::string& userId, const ValueMap& payload) override;
  std::string ToDebugString() const override;

 private:
  bool DestroyProp(EventMemberServer& member, int32_t unquePropId);
};

// Packages lie at some places; each is collected and brought to one of the others. Over when all are delivered.
class CourierEvent : public EventWithProps<CourierEventPackageProp, &CourierEventPackageProp::IsDelivered> {
 public:
  static constexpr int PositionsCount = 41;
  static constexpr float PercentageOfPackagesPositions = 0.5f;

  using EventWithProps::EventWithProps;
  std::string_view UniqueEventId() const override { return Const::UNQUIE_ID_EVENT_COURIER; }
  void Initialize() override;
  void StartEvent() override;
  bool SetClientCmd(const std::string& userId, EventClientCmdFlags flag, const Value& value) override;

 private:
  bool TryCollectProp(const std::string& userId, int32_t unquePropId);
  bool TryDeliveryProp(const std::string& userId, int32_t unquePropId);
  int32_t m_PointsForDeliveryProp = 0;
};

// One cargo, which players take from each other. Each second with it is a point.
class DeliveryEvent : public ServerBaseEvent {
 public:
  static constexpr int PositionCount = 7;

  using ServerBaseEvent::ServerBaseEvent;
  std::string_view UniqueEventId() const override { return Const::UNQUIE_ID_EVENT_DELIVERY; }
  void StartEvent() override;
  void UpdateEvent() override;
  void EndEvent() override;
  bool SetClientData(const std::string& userId, const ValueMap& payload) override;
  bool SetClientCmd(const std::string& userId, EventClientCmdFlags flag, const Value& value) override;
  std::string ToDebugString() const override;

 private:
  bool Holds(const std::string& userId) const {
    return m_EventProp && m_EventProp->IsDelivering() && m_EventProp->OwnerUserId == userId;
  }
  void SetPropToCustomData() { SetCustomFlagValue(EventCustomDataFlags::Props, std::vector<EventProp>{*m_EventProp}); }
  void UpdateHoldTime();
  bool CargoSetOwner(const std::string& userId);
  bool CargoRemoveOwner(const std::string& ownerUserId);
  void CargoOwnerDisconnect();

  std::optional<DeliveryEventProp> m_EventProp;  // during play
  float m_UpdateTimer = 0;
};

// Gives one kind after another: each enabled one once in a round, in random order. Only if no other kind can be played,
// one comes twice in a row, or needs more players than there are.
class EventFactory {
 public:
  std::unique_ptr<ServerBaseEvent> Create(EventManager& context);  // none, and a warning, when none is enabled

 private:
  using Creator = std::unique_ptr<ServerBaseEvent> (*)(EventManager&);
  void RebuildEvents(const Common::GameEvents::EventSystemSetup& setup);
  std::unique_ptr<ServerBaseEvent> Take(EventManager& context, bool mayRepeat, bool mayWait);
  std::vector<Creator> m_CurrentListEvents;  // the kinds that are left in this round
  Creator m_LastEventFactory = nullptr;
};

}  // namespace Drav::Multiplayer::Server::GameEvents
