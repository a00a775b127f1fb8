#pragma once
// The five kinds of events, and the order in which a room plays them.
#include <memory>

#include "net/rooms/events/server_event.h"

namespace Drav::Multiplayer::Server::GameEvents {

// Points for drifting, and for crashing into others: players report them.
class DriftEvent : public ServerBaseEvent {
 public:
  using ServerBaseEvent::ServerBaseEvent;
  std::string_view Kind() const override { return Common::GameEvents::Const::UNQUIE_ID_EVENT_DRIFT; }
};
class MegaCrashEvent : public ServerBaseEvent {
 public:
  using ServerBaseEvent::ServerBaseEvent;
  std::string_view Kind() const override { return Common::GameEvents::Const::UNQUIE_ID_EVENT_MEGA_CRASH; }
};

// Targets stand around the level. Over when all are smashed.
class TargetSmashEvent : public ServerBaseEvent {
 public:
  static constexpr int PositionCount = 42;  // poses that the level has for targets
  static constexpr float UsedPositionPercentage = 0.8f;

  using ServerBaseEvent::ServerBaseEvent;
  std::string_view Kind() const override { return Common::GameEvents::Const::UNQUIE_ID_EVENT_TARGET_SMASH; }
  void StartEvent() override;
  bool SetClientData(const std::string& userId, const ValueMap& payload) override;

 private:
  bool DestroyProp(int32_t unquePropId);
  void PublishProps() { Publish({m_Props.begin(), m_Props.end()}); }
  std::vector<EventServerProp> m_Props;  // their id is the index of the pose
};

// Packages lie at some places; each is collected and brought to one of the others. Over when all are delivered.
class CourierEvent : public ServerBaseEvent {
 public:
  static constexpr int PositionsCount = 41;
  static constexpr float PercentageOfPackagesPositions = 0.5f;

  using ServerBaseEvent::ServerBaseEvent;
  std::string_view Kind() const override { return Common::GameEvents::Const::UNQUIE_ID_EVENT_COURIER; }
  void Initialize() override;
  void StartEvent() override;
  bool SetClientCmd(const std::string& userId, EventClientCmdFlags flag, const Value& value) override;

 private:
  bool TryCollectProp(const std::string& userId, int32_t unquePropId);
  bool TryDeliveryProp(const std::string& userId, int32_t unquePropId);
  void PublishProps() { Publish({m_Props.begin(), m_Props.end()}); }
  int32_t m_PointsForDeliveryProp = 0;
  std::vector<EventServerProp> m_Props;  // their id is the index of the place
};

// One cargo, which players take from each other. Each second with it is a point.
class DeliveryEvent : public ServerBaseEvent {
 public:
  static constexpr int PositionCount = 7;

  using ServerBaseEvent::ServerBaseEvent;
  std::string_view Kind() const override { return Common::GameEvents::Const::UNQUIE_ID_EVENT_DELIVERY; }
  void StartEvent() override;
  void UpdateEvent() override;
  bool SetClientData(const std::string& userId, const ValueMap& payload) override;
  bool SetClientCmd(const std::string& userId, EventClientCmdFlags flag, const Value& value) override;

 private:
  bool CargoSetOwner(const std::string& userId);
  void CargoRemoveOwner();
  void SetState(Common::GameEvents::EventDeliveryCargoState state);
  EventServerProp m_EventProp;
  float m_UpdateTimer = 0;
};

// Gives one kind after another: each enabled one once in a round, in random order, and none twice in a row.
class EventFactory {
 public:
  std::unique_ptr<ServerBaseEvent> Create(EventManager& context);  // none, and a warning, when none is enabled

 private:
  void RebuildEvents(const Common::GameEvents::EventSystemSetup& setup);
  std::vector<std::string> m_CurrentListEvents;
  size_t m_CurrentEventIndex = 0;
  std::string m_LastEvent;
};

}  // namespace Drav::Multiplayer::Server::GameEvents
