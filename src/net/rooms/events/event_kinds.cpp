/*
 * Holds the rules of the events that have their own, and picks which kind a room plays next.
 * StartEvent sets up the props, publishes them and has the manager send them; after that, players'
 * reports and commands change the props through small methods that check, change and publish
 * again. Their bool result tells the manager whether there is news to send. Once all targets are
 * smashed or all packages delivered, IsFinished is set and the manager ends the event on its next
 * update.
 */
#include "net/rooms/events/event_kinds.h"

#include "engine/core/random.h"
#include "net/rooms/events/event_manager.h"
#include "net/wire/network_logger.h"

namespace Drav::Multiplayer::Server::GameEvents {

using Common::NetworkLogger;
using Common::GameEvents::Const;
using Common::GameEvents::EventDeliveryCargoState;
using Common::GameEvents::EventsUtility;

namespace {

// The pointer leads into the vector, so it holds only until props are added; that happens in
// StartEvent alone.
EventServerProp* FindById(std::vector<EventServerProp>& props, int32_t id) {
  auto found = std::ranges::find(props, id, &EventServerProp::UniquePropId);
  return found == props.end() ? nullptr : &*found;
}

bool RefuseUnknown(const char* event, EventClientCmdFlags flag) {
  NetworkLogger::LogError("[{} SetClientCmd] Unknown cmd flag, Flag: {}", event, int(flag));
  return false;
}

template <class Event> std::unique_ptr<ServerBaseEvent> Make(EventManager& context) {
  return std::make_unique<Event>(context);
}
// RebuildEvents and Create both walk this table, so a new kind needs a row here to be played.
constexpr struct {
  std::string_view Id;
  std::unique_ptr<ServerBaseEvent> (*Create)(EventManager&);
} s_Kinds[] = {{Const::UNQUIE_ID_EVENT_TARGET_SMASH, Make<TargetSmashEvent>},
               {Const::UNQUIE_ID_EVENT_DRIFT, Make<DriftEvent>},
               {Const::UNQUIE_ID_EVENT_MEGA_CRASH, Make<MegaCrashEvent>},
               {Const::UNQUIE_ID_EVENT_COURIER, Make<CourierEvent>},
               {Const::UNQUIE_ID_EVENT_DELIVERY, Make<DeliveryEvent>}};

}  // namespace

// ---- Targets ----

void TargetSmashEvent::StartEvent() {
  ServerBaseEvent::StartEvent();
  for (int32_t index : EventsUtility::GetRndPositions(PositionCount, UsedPositionPercentage)) {
    EventServerProp& prop = m_Props.emplace_back();
    prop.UniquePropId = index;
    prop.SetFlagValue(EventPropFlags::IsDestroyed, false);
  }
  // Publish first, then send, so that the first message of play already has the targets.
  PublishProps();
  Context.SendData();
}

// Points and the smashed target come together; the points count also when somebody else was faster.
bool TargetSmashEvent::SetClientData(const std::string& userId, const ValueMap& payload) {
  bool scored = ServerBaseEvent::SetClientData(userId, payload);
  const auto* target = TryExtract<int32_t>(payload, EventClientDataFlags::DestroyProp);
  // DestroyProp stands before scored because || stops at the first true: the other way round, a
  // report with points would leave its target standing.
  return target && TryGetMemberById(userId) ? DestroyProp(*target) || scored : scored;
}

bool TargetSmashEvent::DestroyProp(int32_t unquePropId) {
  EventServerProp* prop = FindById(m_Props, unquePropId);
  if (!IsRunning() || !prop || prop->Is(EventPropFlags::IsDestroyed)) return false;
  prop->SetFlagValue(EventPropFlags::IsDestroyed, true);
  PublishProps();
  IsFinished = std::ranges::all_of(m_Props, [](auto& each) { return each.Is(EventPropFlags::IsDestroyed); });
  return true;
}

// ---- Packages ----

void CourierEvent::Initialize() {
  ServerBaseEvent::Initialize();
  // Read once as the countdown starts, so the reward shown on a package and the points paid for it
  // are the same number.
  m_PointsForDeliveryProp = Context.Setup.GetValuePayload<int32_t>(
      Const::RC_KEY_GE_EVENT_COURIER_POINTS_PER_DELIVERY, Const::RC_DEFAULT_GE_EVENT_COURIER_POINTS_PER_DELIVERING);
}

void CourierEvent::StartEvent() {
  ServerBaseEvent::StartEvent();
  std::vector<int32_t> packages = EventsUtility::GetRndPositions(PositionsCount, PercentageOfPackagesPositions);
  for (int32_t index : packages) {
    EventServerProp& prop = m_Props.emplace_back();
    prop.UniquePropId = index;
    prop.SetFlagValue(EventPropFlags::Collected, false);
    prop.SetFlagValue(EventPropFlags::Delivered, false);
    prop.SetFlagValue(EventPropFlags::Reward, m_PointsForDeliveryProp);
  }
  SetCustomFlagValue(EventCustomDataFlags::TargetPointIndeces, EventsUtility::GetPositions(PositionsCount, packages));
  PublishProps();
  Context.SendData();
}

bool CourierEvent::SetClientCmd(const std::string& userId, EventClientCmdFlags flag, const Value& value) {
  // With other flags refused here, the choice at the end can take whatever isn't CollectedProp as
  // DeliveredProp.
  if (flag != EventClientCmdFlags::CollectedProp && flag != EventClientCmdFlags::DeliveredProp)
    return RefuseUnknown("CourierEvent", flag);
  const auto* id = value.If<int32_t>();
  if (!id || !IsRunning() || userId.empty()) return false;
  return flag == EventClientCmdFlags::CollectedProp ? TryCollectProp(userId, *id) : TryDeliveryProp(userId, *id);
}

bool CourierEvent::TryCollectProp(const std::string& userId, int32_t unquePropId) {
  EventServerProp* prop = FindById(m_Props, unquePropId);
  // The first to collect keeps the package: an owner is not replaced, and a repeat by the same
  // player is refused too.
  if (!prop || !prop->OwnerUserId.empty()) return false;
  prop->OwnerUserId = userId;
  prop->SetFlagValue(EventPropFlags::Collected, true);
  PublishProps();
  return true;
}

bool CourierEvent::TryDeliveryProp(const std::string& userId, int32_t unquePropId) {
  EventServerProp* prop = FindById(m_Props, unquePropId);
  // An uncollected package has an empty owner, which can't match because SetClientCmd turns away
  // an empty userId.
  if (!prop || prop->OwnerUserId != userId || prop->Is(EventPropFlags::Delivered)) return false;
  // The result is left aside: with a reward of 0 AddScore returns false, yet the package still
  // counts as delivered.
  AddScore(userId, m_PointsForDeliveryProp);
  prop->SetFlagValue(EventPropFlags::Delivered, true);
  PublishProps();
  IsFinished = std::ranges::all_of(m_Props, [](auto& each) { return each.Is(EventPropFlags::Delivered); });
  return true;
}

// ---- The cargo ----

void DeliveryEvent::StartEvent() {
  ServerBaseEvent::StartEvent();
  SetCustomFlagValue(EventCustomDataFlags::SpawnPointIndex,
                     int32_t(EventsUtility::GetRndIndexOfPosition(PositionCount, -1)));
  Context.SendData();  // first where it will be, then that it is there
  m_EventProp.UniquePropId = 1;
  SetState(EventDeliveryCargoState::Spawned);
  Context.SendData();
}

// Publishes a copy of the whole cargo, so the owner has to be changed before this call, or players
// would see the new state with the old owner.
void DeliveryEvent::SetState(EventDeliveryCargoState state) {
  m_EventProp.SetFlagValue(EventPropFlags::State, state);
  Publish({m_EventProp});
}

void DeliveryEvent::UpdateEvent() {
  ServerBaseEvent::UpdateEvent();
  // SecondPassed stands last, so the timer runs only while somebody holds the cargo in a running
  // event; it isn't reset when the cargo changes hands.
  if (!IsRunning() || m_EventProp.OwnerUserId.empty() || !SecondPassed(m_UpdateTimer, Context.DeltaTime)) return;
  const EventMemberServer* owner = TryGetMemberById(m_EventProp.OwnerUserId);
  // A player who left is still found, but with IsAlive false, so the cargo is freed at the next
  // full second.
  if (owner && owner->IsAlive) {
    AddScore(m_EventProp.OwnerUserId, Const::EVENT_DELIVERY_POINT_PER_DELIVERING);
  } else {
    CargoRemoveOwner();
    Context.SendData();
  }
}

bool DeliveryEvent::SetClientData(const std::string& userId, const ValueMap& payload) {
  bool scored = ServerBaseEvent::SetClientData(userId, payload);
  const auto* place = TryExtract<engine::Vec3>(payload, EventClientDataFlags::LastPosition);
  // Only the holder moves the cargo; the check for an empty owner keeps an empty userId from
  // matching a cargo that nobody holds.
  if (!place || m_EventProp.OwnerUserId.empty() || m_EventProp.OwnerUserId != userId) return scored;
  m_EventProp.SetFlagValue(EventPropFlags::Position, Common::NetworkValidator::Sanitize(*place));
  Publish({m_EventProp});
  return true;
}

bool DeliveryEvent::SetClientCmd(const std::string& userId, EventClientCmdFlags flag, const Value& value) {
  if (flag != EventClientCmdFlags::SetPropOwner && flag != EventClientCmdFlags::UnsetPropOwner)
    return RefuseUnknown("DeliveryEvent", flag);
  const auto* who = value.If<std::string>();
  if (!who || who->empty() || *who != userId || !IsRunning()) return false;  // players speak only for themselves
  if (flag == EventClientCmdFlags::SetPropOwner) return CargoSetOwner(userId);
  if (m_EventProp.OwnerUserId != userId) return false;
  CargoRemoveOwner();
  return true;
}

bool DeliveryEvent::CargoSetOwner(const std::string& userId) {
  // The present owner isn't asked: another member simply takes over, while taking what one already
  // has is no change.
  if (m_EventProp.OwnerUserId == userId || !TryGetMemberById(userId)) return false;
  m_EventProp.OwnerUserId = userId;
  SetState(EventDeliveryCargoState::Delivering);
  return true;
}
void DeliveryEvent::CargoRemoveOwner() {
  m_EventProp.OwnerUserId.clear();
  SetState(EventDeliveryCargoState::Spawned);
}

// ---- Their order ----

void EventFactory::RebuildEvents(const Common::GameEvents::EventSystemSetup& setup) {
  m_CurrentListEvents.clear();
  m_CurrentEventIndex = 0;
  for (auto& kind : s_Kinds)
    if (const EventSetup* event = setup.TryGetEventById(kind.Id); event && event->IsEnabled)
      m_CurrentListEvents.emplace_back(kind.Id);
  engine::random.Shuffle(m_CurrentListEvents);
  size_t count = m_CurrentListEvents.size();
  // If drift was last and the new order is drift, courier, delivery, drift changes places with one
  // of the other two. With a single enabled kind there is nothing to swap, and it repeats.
  if (count > 1 && m_CurrentListEvents[0] == m_LastEvent)
    std::swap(m_CurrentListEvents[0], m_CurrentListEvents[size_t(engine::random.Range(1, int(count)))]);
}

std::unique_ptr<ServerBaseEvent> EventFactory::Create(EventManager& context) {
  // True on the first call as well, since index and size are both 0.
  if (m_CurrentEventIndex >= m_CurrentListEvents.size()) RebuildEvents(context.Setup);
  if (m_CurrentListEvents.empty()) {
    NetworkLogger::LogWarning("[EventFactory] Create failed, current list events is empty");
    return nullptr;
  }
  // A copy, because RebuildEvents clears the list before it compares with the last kind.
  m_LastEvent = m_CurrentListEvents[m_CurrentEventIndex++];
  for (auto& kind : s_Kinds)
    if (kind.Id == m_LastEvent) return kind.Create(context);
  return nullptr;
}

}  // namespace Drav::Multiplayer::Server::GameEvents
