#pragma once
// A delivery for the player alone, outside the timed events: from one random place to another, with a route and a ring
// at each. The server doesn't know about it.
#include "level/events/event_places.h"
#include "level/events/event_things.h"

namespace Drav::Multiplayer::Client::GameEvents {

class EventManager;

class DeliverySystem {
 public:
  enum class DeliveryState : uint8_t { None, WaitingForPickup, DeliveringToTarget, Delivered };

  DeliverySystem(const EventTrigger& protoformTrigger,
                 const Common::GameEvents::EventPositionContainer& positionContainer, EventManager& context,
                 const engine::Color& pickupColor, const engine::Color& deliveryColor, std::string navigationId,
                 std::function<void()> onPickup, std::function<void()> onDelivered,
                 EventTrigger::Validator validatorFunc);
  ~DeliverySystem() { Dispose(); }
  DeliverySystem(const DeliverySystem&) = delete;

  engine::Event<const engine::Vec3&> OnPickupCreated, OnDeliveryCreated;
  engine::Event<> OnPickupReleased, OnDeliveryReleased;  // the player reached it, or the delivery was stopped

  void StartDelivery();  // throws std::logic_error after Dispose
  void Stop();
  void Dispose();
  DeliveryState CurrentState() const { return m_CurrentState; }

 private:
  void CreateTrigger(const engine::Vec3& position, const engine::Color& color, void (DeliverySystem::*callback)());
  void OnPickupTriggered();
  void OnDeliveryTriggered();

  const EventTrigger& m_ProtoformTrigger;
  const Common::GameEvents::EventPositionContainer& m_PositionContainer;
  engine::Ref<EventManager> m_Context;
  const engine::Color m_PickupColor, m_DeliveryColor;
  const std::string m_NavigationId;
  const std::function<void()> m_OnPickupAction, m_OnDeliveredAction;
  const EventTrigger::Validator m_ValidatorFunc;
  engine::Ref<EventTrigger> m_CurrentTrigger;
  int m_CurrentPickupIndex;
  DeliveryState m_CurrentState = DeliveryState::None;
  bool m_Disposed = false;
};

}  // namespace Drav::Multiplayer::Client::GameEvents
