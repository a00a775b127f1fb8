/*
 * Runs one delivery as two rings in turn: entering the pickup ring creates the target ring, and
 * entering that one ends the run. CreateTrigger serves both stages with another place, colour and
 * callback. Entering a ring sets m_CurrentState before the callbacks run, so a listener reads the
 * new stage.
 */
#include "level/events/delivery_system.h"

#include "level/events/event_manager.h"

namespace Drav::Multiplayer::Client::GameEvents {

DeliverySystem::DeliverySystem(const EventTrigger& protoformTrigger, const EventPositionContainer& positionContainer,
                               EventManager& context, const engine::Color& pickupColor,
                               const engine::Color& deliveryColor, std::string navigationId,
                               std::function<void()> onPickup, std::function<void()> onDelivered,
                               EventTrigger::Validator validatorFunc)
    : m_ProtoformTrigger(protoformTrigger),
      m_PositionContainer(positionContainer),
      m_Context(context),
      m_PickupColor(pickupColor),
      m_DeliveryColor(deliveryColor),
      m_NavigationId(std::move(navigationId)),
      m_OnPickupAction(std::move(onPickup)),
      m_OnDeliveredAction(std::move(onDelivered)),
      m_ValidatorFunc(std::move(validatorFunc)),
      m_CurrentPickupIndex(positionContainer.GetRndIndex()) {}

void DeliverySystem::CreateTrigger(const engine::Vec3& position, const engine::Color& color,
                                   void (DeliverySystem::*callback)()) {
  if (!m_Context) return;  // the level has ended
  // Returns the old ring to the pool last. If the new ring reused it at once, it would also react to the other
  // colliders of the car that is driving into it.
  engine::Ref<EventTrigger> old = m_CurrentTrigger;
  // The lambda keeps `this`, so the ring must not outlive this object; the destructor gives it
  // back through Dispose and Stop.
  m_CurrentTrigger = EventTrigger::Take(m_ProtoformTrigger, m_Context->Object(), position)
                         .Initialize([this, callback](EventTrigger&) { (this->*callback)(); }, m_ValidatorFunc)
                         .SetColor(color);
  EventTrigger::GiveBack(old);
  // Both stages use one id, so the route to the target replaces the route to the pickup.
  m_Context->SetNavigationDestination(m_NavigationId, position);
}

void DeliverySystem::StartDelivery() {
  if (m_Disposed) throw std::logic_error("DeliverySystem is disposed");
  m_CurrentState = DeliveryState::WaitingForPickup;
  engine::Vec3 position = m_PositionContainer.GetPositionByIndex(m_CurrentPickupIndex);
  CreateTrigger(position, m_PickupColor, &DeliverySystem::OnPickupTriggered);
  OnPickupCreated(position);
}

// The listeners hear of the target before they hear that the pickup is gone.
void DeliverySystem::OnPickupTriggered() {
  m_CurrentState = DeliveryState::DeliveringToTarget;
  engine::Vec3 position = m_PositionContainer.GetRndPosition(std::max(m_CurrentPickupIndex, 0));
  CreateTrigger(position, m_DeliveryColor, &DeliverySystem::OnDeliveryTriggered);
  if (m_OnPickupAction) m_OnPickupAction();
  OnDeliveryCreated(position);
  OnPickupReleased();
}

void DeliverySystem::OnDeliveryTriggered() {
  m_CurrentState = DeliveryState::Delivered;
  EventTrigger::GiveBack(m_CurrentTrigger);
  if (m_OnDeliveredAction) m_OnDeliveredAction();
  OnDeliveryReleased();
}

// Raises both release events at whatever stage it is called, so a listener must accept a release
// without a creation before it.
void DeliverySystem::Stop() {
  if (m_Disposed) return;
  EventTrigger::GiveBack(m_CurrentTrigger);
  OnPickupReleased();
  OnDeliveryReleased();
  if (m_Context) m_Context->ClearNavigationDestination(m_NavigationId);
  m_CurrentState = DeliveryState::None;
  m_CurrentPickupIndex = -1;
}

void DeliverySystem::Dispose() {
  // Stop returns at once when m_Disposed is set, so the flag may only be set after it. A second
  // Dispose, such as the destructor's, changes nothing.
  Stop();
  m_Disposed = true;
}

}  // namespace Drav::Multiplayer::Client::GameEvents
