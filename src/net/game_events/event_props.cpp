/*
 * Keeps each prop's owner and flags in step as events change it. The methods check nothing:
 * whoever calls them decides whether a step is allowed.
 */
#include "net/game_events/event_props.h"

#include <fmt/core.h>

namespace Drav::Multiplayer::Server::GameEvents {

void TargetSmashEventProp::PropInitialize(int32_t unqueId) {
  UniquePropId = unqueId;
  SetFlagValue(EventPropFlags::IsDestroyed, false);
}
std::string TargetSmashEventProp::ToDebugString() const {
  return fmt::format("{}, Destroyed: {}", EventProp::ToDebugString(), IsDestroyed());
}

void CourierEventPackageProp::PropInitialize(int32_t unqueId, int32_t rewardAmount) {
  UniquePropId = unqueId;
  SetFlagValue(EventPropFlags::Collected, false);
  SetFlagValue(EventPropFlags::Delivered, false);
  SetFlagValue(EventPropFlags::Reward, rewardAmount);
}
// A second call would replace the owner, so IsCollected has to be asked before.
void CourierEventPackageProp::PropCollect(const std::string& userId) {
  OwnerUserId = userId;
  SetFlagValue(EventPropFlags::Collected, true);
}
std::string CourierEventPackageProp::ToDebugString() const {
  return fmt::format("{}, Collected: {}", EventProp::ToDebugString(), IsCollected());
}

void DeliveryEventProp::PropInitialize() {
  UniquePropId = 1;
  // Clearing the owner also writes the State flag, so a new cargo starts as Spawned.
  RemoveOwnerUserId();
}
// Needs an id that isn't empty: IsDelivering goes by the owner, so an empty one would leave the
// cargo free while its flag says Delivering.
void DeliveryEventProp::SetOwnerUserId(const std::string& userId) {
  OwnerUserId = userId;
  SetFlagValue(EventPropFlags::State, EventDeliveryCargoState::Delivering);
}
void DeliveryEventProp::RemoveOwnerUserId() {
  OwnerUserId.clear();
  SetFlagValue(EventPropFlags::State, EventDeliveryCargoState::Spawned);
}
std::string DeliveryEventProp::ToDebugString() const {
  engine::Vec3 at = Position();
  return fmt::format("{}|IsSpawned: {} |IsDelivering: {} |IsDelivered: {} |Position: ({:.2f}, {:.2f}, {:.2f})",
                     EventProp::ToDebugString(), IsSpawned(), IsDelivering(), IsDelivered(), at.x, at.y, at.z);
}

}  // namespace Drav::Multiplayer::Server::GameEvents
