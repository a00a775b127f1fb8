#pragma once
// One delivery for the player alone: from one random place to another, with a route and a ring at each. The server
// hears nothing of it. For whoever wants deliveries outside the timed events.
#include "level/events/event_things.h"

namespace Drav::Multiplayer::Client::GameEvents {

class EventManager;

class DeliverySystem {
 public:
  enum class DeliveryState : uint8_t { None, WaitingForPickup, DeliveringToTarget, Delivered };

  DeliverySystem(EventManager& context, const Common::GameEvents::EventPositionContainer& places,
                 std::string navigationId, std::function<void()> onPickup, std::function<void()> onDelivered,
                 std::function<bool()> isValid = {});
  ~DeliverySystem() { Stop(); }
  DeliverySystem(const DeliverySystem&) = delete;

  engine::Event<const engine::Vec3&> OnPickupCreated, OnDeliveryCreated;
  engine::Event<> OnPickupReleased, OnDeliveryReleased;  // used, or the delivery was stopped

  void StartDelivery();
  void Stop();
  DeliveryState CurrentState() const { return m_CurrentState; }

 private:
  void Place(const engine::Vec3& position, const engine::Color& color, const char* title,
             void (DeliverySystem::*enter)());
  void PickedUp();
  void Delivered();

  EventManager& m_Context;
  const Common::GameEvents::EventPositionContainer& m_PositionContainer;
  const std::string m_NavigationId;
  const std::function<void()> m_OnPickupAction, m_OnDeliveredAction;
  const std::function<bool()> m_ValidatorFunc;
  Placed<EventTrigger> m_CurrentTrigger;
  int m_CurrentPickupIndex;
  DeliveryState m_CurrentState = DeliveryState::None;
};

}  // namespace Drav::Multiplayer::Client::GameEvents
