#include "level/events/delivery_system.h"

#include "engine/text/localization.h"
#include "level/events/event_manager.h"

namespace Drav::Multiplayer::Client::GameEvents {

DeliverySystem::DeliverySystem(EventManager& context, const Common::GameEvents::EventPositionContainer& places,
                               std::string navigationId, std::function<void()> onPickup,
                               std::function<void()> onDelivered, std::function<bool()> isValid)
    : m_Context(context),
      m_PositionContainer(places),
      m_NavigationId(std::move(navigationId)),
      m_OnPickupAction(std::move(onPickup)),
      m_OnDeliveredAction(std::move(onDelivered)),
      m_ValidatorFunc(std::move(isValid)),
      m_CurrentPickupIndex(places.GetRndIndexOfPosition()) {}

void DeliverySystem::Place(const engine::Vec3& position, const engine::Color& color, const char* title,
                           void (DeliverySystem::*enter)()) {
  m_CurrentTrigger.Remove();
  m_CurrentTrigger = EventTrigger::Create(position, color, engine::Translate(title));
  if (m_CurrentTrigger) m_CurrentTrigger->Initialize([this, enter] { (this->*enter)(); }, m_ValidatorFunc);
  m_Context.SetNavigationDestination(m_NavigationId, position);
}

void DeliverySystem::StartDelivery() {
  m_CurrentState = DeliveryState::WaitingForPickup;
  engine::Vec3 position = m_PositionContainer.GetPositionByIndex(m_CurrentPickupIndex);
  Place(position, Const::DEFAULT_TRIGGER_PICKUP_COLOR, "key_pick_up_package", &DeliverySystem::PickedUp);
  OnPickupCreated(position);
}

void DeliverySystem::PickedUp() {
  m_CurrentState = DeliveryState::DeliveringToTarget;
  engine::Vec3 position = m_PositionContainer.GetRndPosition(m_CurrentPickupIndex);
  Place(position, Const::DEFAULT_TRIGGER_TARGET_COLOR, "key_deliver_cargo", &DeliverySystem::Delivered);
  if (m_OnPickupAction) m_OnPickupAction();
  OnDeliveryCreated(position);
  OnPickupReleased();
}

void DeliverySystem::Delivered() {
  m_CurrentState = DeliveryState::Delivered;
  m_CurrentTrigger.Remove();
  m_Context.ClearNavigationDestination(m_NavigationId);
  if (m_OnDeliveredAction) m_OnDeliveredAction();
  OnDeliveryReleased();
}

void DeliverySystem::Stop() {
  m_CurrentTrigger.Remove();
  m_Context.ClearNavigationDestination(m_NavigationId);
  m_CurrentState = DeliveryState::None;
  m_CurrentPickupIndex = -1;
  OnPickupReleased();
  OnDeliveryReleased();
}

}  // namespace Drav::Multiplayer::Client::GameEvents
