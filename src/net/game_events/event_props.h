#pragma once
// The things that events place in a level, as the server keeps them. Their flags are what the clients see.
#include "net/game_events/server_event.h"

namespace Drav::Multiplayer::Server::GameEvents {

using Common::GameEvents::EventDeliveryCargoState;

struct TargetSmashEventProp : EventServerProp {
  void PropInitialize(int32_t unqueId);  // the index of its pose
  bool IsDestroyed() const { return GetFlagValue<bool>(EventPropFlags::IsDestroyed); }
  void PropDestroy() { SetFlagValue(EventPropFlags::IsDestroyed, true); }
  std::string ToDebugString() const;
};

// A package first lies in the level, then a player holds it, then it is delivered. It never goes back a step, and its
// holder stays its owner.
struct CourierEventPackageProp : EventServerProp {
  void PropInitialize(int32_t unqueId, int32_t rewardAmount);  // the index of its place; points
  bool IsCollected() const { return GetFlagValue<bool>(EventPropFlags::Collected); }
  bool IsDelivered() const { return GetFlagValue<bool>(EventPropFlags::Delivered); }
  void PropCollect(const std::string& userId);
  void PropDelivered() { SetFlagValue(EventPropFlags::Delivered, true); }
  std::string ToDebugString() const;
};

// The cargo. It is only ever held or free: no event delivers it.
struct DeliveryEventProp : EventServerProp {
  void PropInitialize();
  bool IsSpawned() const { return !IsDelivering() && CargoState() == EventDeliveryCargoState::Spawned; }
  bool IsDelivering() const { return !OwnerUserId.empty(); }
  bool IsDelivered() const { return CargoState() == EventDeliveryCargoState::Delivered; }
  engine::Vec3 Position() const { return GetFlagValue<engine::Vec3>(EventPropFlags::Position); }
  void SetOwnerUserId(const std::string& userId);
  void RemoveOwnerUserId();
  void SetPosition(const engine::Vec3& position) { SetFlagValue(EventPropFlags::Position, position); }
  std::string ToDebugString() const;

 private:
  EventDeliveryCargoState CargoState() const { return GetFlagValue<EventDeliveryCargoState>(EventPropFlags::State); }
};

}  // namespace Drav::Multiplayer::Server::GameEvents
