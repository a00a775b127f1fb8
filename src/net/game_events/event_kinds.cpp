#include "net/game_events/event_kinds.h"

#include "engine/core/random.h"
#include "net/game_events/event_manager.h"
#include "net/wire/network_logger.h"

namespace Drav::Multiplayer::Server::GameEvents {

using Common::NetworkLogger;
using Common::GameEvents::EventsUtility;
using Common::GameEvents::FindFlag;

namespace {

bool RefuseUnknown(const char* event, EventClientCmdFlags flag) {
  NetworkLogger::LogError("[{} SetClientCmd] Unknown cmd flag, Flag: {}", event, int(flag));
  return false;
}

bool IsInTown(const engine::Vec3& place) {  // a square of a kilometre
  return std::abs(place.x - 500) <= 500 && std::abs(place.y) <= 100 && std::abs(place.z - 500) <= 500;
}

template <class Event> std::unique_ptr<ServerBaseEvent> Make(EventManager& context) {
  return std::make_unique<Event>(context);
}
constexpr struct {
  std::string_view Id;
  std::unique_ptr<ServerBaseEvent> (*Create)(EventManager&);
} s_Kinds[] = {{Const::UNQUIE_ID_EVENT_TARGET_SMASH, Make<TargetSmashEvent>},
               {Const::UNQUIE_ID_EVENT_DRIFT, Make<DriftEvent>},
               {Const::UNQUIE_ID_EVENT_MEGA_CRASH, Make<MegaCrashEvent>},
               {Const::UNQUIE_ID_EVENT_COURIER, Make<CourierEvent>},
               {Const::UNQUIE_ID_EVENT_DELIVERY, Make<DeliveryEvent>}};

}  // namespace

void TargetSmashEvent::Initialize() {
  ServerBaseEvent::Initialize();
  SetPropsToCustomData();
}

void TargetSmashEvent::StartEvent() {
  ServerBaseEvent::StartEvent();
  for (int32_t index : EventsUtility::GetRndPositions(PositionCount, UsedPositionPercentage))
    m_Props.emplace_back().PropInitialize(index);
  SetPropsToCustomData();
  Context.SendData();
}

// A client reports its points together with the smashed target. The points count even if another player has smashed the
// target first.
bool TargetSmashEvent::SetClientData(const std::string& userId, const ValueMap& payload) {
  bool scored = ServerBaseEvent::SetClientData(userId, payload);
  const auto* target = FindFlag<int32_t>(payload, EventClientDataFlags::DestroyProp);
  EventMemberServer* member = TryGetMemberById(userId);
  return (target && member && DestroyProp(*member, *target)) || scored;
}

bool TargetSmashEvent::DestroyProp(EventMemberServer& member, int32_t unquePropId) {
  TargetSmashEventProp* prop = FindProp(unquePropId);
  if (!prop || prop->IsDestroyed() || !Reach(member)) return false;
  prop->PropDestroy();
  SetPropsToCustomData();
  CheckIsFinished();
  return true;
}

std::string TargetSmashEvent::ToDebugString() const {
  return fmt::format("{}\nProps: ({}):\n{}", ServerBaseEvent::ToDebugString(), Props().size(), DebugList(Props()));
}

void CourierEvent::Initialize() {
  ServerBaseEvent::Initialize();
  m_PointsForDeliveryProp = Context.Setup.GetValuePayload<int32_t>(
      Const::RC_KEY_GE_EVENT_COURIER_POINTS_PER_DELIVERY, Const::RC_DEFAULT_GE_EVENT_COURIER_POINTS_PER_DELIVERING);
}

void CourierEvent::StartEvent() {
  ServerBaseEvent::StartEvent();
  std::vector<int32_t> packages = EventsUtility::GetRndPositions(PositionsCount, PercentageOfPackagesPositions);
  for (int32_t index : packages) m_Props.emplace_back().PropInitialize(index, m_PointsForDeliveryProp);
  SetCustomFlagValue(EventCustomDataFlags::TargetPointIndeces, EventsUtility::GetPositions(PositionsCount, packages));
  SetPropsToCustomData();
  Context.SendData();
}

bool CourierEvent::SetClientCmd(const std::string& userId, EventClientCmdFlags flag, const Value& value) {
  if (flag != EventClientCmdFlags::CollectedProp && flag != EventClientCmdFlags::DeliveredProp)
    return RefuseUnknown("CourierEvent", flag);
  const auto* id = value.If<int32_t>();
  if (!id || userId.empty()) return false;
  return flag == EventClientCmdFlags::CollectedProp ? TryCollectProp(userId, *id) : TryDeliveryProp(userId, *id);
}

bool CourierEvent::TryCollectProp(const std::string& userId, int32_t unquePropId) {
  CourierEventPackageProp* prop = FindProp(unquePropId);
  EventMemberServer* member = TryGetMemberById(userId);
  if (!prop || prop->IsCollected() || !member || !Reach(*member)) return false;
  prop->PropCollect(userId);
  SetPropsToCustomData();
  return true;
}

bool CourierEvent::TryDeliveryProp(const std::string& userId, int32_t unquePropId) {
  CourierEventPackageProp* prop = FindProp(unquePropId);
  if (!prop || prop->OwnerUserId != userId || prop->IsDelivered()) return false;
  if (EventMemberServer* member = TryGetMemberById(userId)) AddScore(*member, m_PointsForDeliveryProp);
  prop->PropDelivered();
  SetPropsToCustomData();
  CheckIsFinished();
  return true;
}

void DeliveryEvent::StartEvent() {
  ServerBaseEvent::StartEvent();
  SetCustomFlagValue(EventCustomDataFlags::SpawnPointIndex,
                     int32_t(EventsUtility::GetRndIndexOfPosition(PositionCount, Const::INVALID_VALUE)));
  Context.SendData();  // the clients must know the place before the cargo appears
  m_EventProp.emplace().PropInitialize();
  SetPropToCustomData();
  Context.SendData();
}

void DeliveryEvent::UpdateEvent() {
  ServerBaseEvent::UpdateEvent();
  UpdateHoldTime();
}
void DeliveryEvent::UpdateHoldTime() {
  if (!IsRunning() || !m_EventProp->IsDelivering() || !SecondPassed(m_UpdateTimer, Context.DeltaTime)) return;
  EventMemberServer* owner = TryGetMemberById(m_EventProp->OwnerUserId);
  if (owner && owner->IsAlive)
    AddScore(*owner, Const::EVENT_DELIVERY_POINT_PER_DELIVERING);
  else
    CargoOwnerDisconnect();
}

void DeliveryEvent::EndEvent() {
  ServerBaseEvent::EndEvent();
  m_EventProp.reset();
}

bool DeliveryEvent::SetClientData(const std::string& userId, const ValueMap& payload) {
  bool scored = ServerBaseEvent::SetClientData(userId, payload);
  const auto* place = FindFlag<engine::Vec3>(payload, EventClientDataFlags::LastPosition);
  if (!place || !IsInTown(*place) || !Holds(userId)) return scored;
  m_EventProp->SetPosition(*place);
  SetPropToCustomData();
  return true;
}

bool DeliveryEvent::SetClientCmd(const std::string& userId, EventClientCmdFlags flag, const Value& value) {
  if (flag != EventClientCmdFlags::SetPropOwner && flag != EventClientCmdFlags::UnsetPropOwner)
    return RefuseUnknown("DeliveryEvent", flag);
  const auto* who = value.If<std::string>();
  if (!who || *who != userId || !IsRunning()) return false;  // players speak only for themselves
  return flag == EventClientCmdFlags::SetPropOwner ? CargoSetOwner(userId) : CargoRemoveOwner(userId);
}

bool DeliveryEvent::CargoSetOwner(const std::string& userId) {
  if (Holds(userId) || !TryGetMemberById(userId)) return false;
  m_EventProp->SetOwnerUserId(userId);
  SetPropToCustomData();
  return true;
}
bool DeliveryEvent::CargoRemoveOwner(const std::string& ownerUserId) {
  if (!Holds(ownerUserId)) return false;
  m_EventProp->RemoveOwnerUserId();
  SetPropToCustomData();
  return true;
}
void DeliveryEvent::CargoOwnerDisconnect() {
  CargoRemoveOwner(m_EventProp->OwnerUserId);
  Context.SendData();
}

std::string DeliveryEvent::ToDebugString() const {
  return ServerBaseEvent::ToDebugString() + "\nProp: " + (m_EventProp ? m_EventProp->ToDebugString() : "null");
}

void EventFactory::RebuildEvents(const Common::GameEvents::EventSystemSetup& setup) {
  m_CurrentListEvents.clear();
  for (auto& kind : s_Kinds)
    if (const EventSetup* event = setup.TryGetEventById(kind.Id); event && event->IsEnabled)
      m_CurrentListEvents.push_back(kind.Create);
  engine::random.Shuffle(m_CurrentListEvents);
}

std::unique_ptr<ServerBaseEvent> EventFactory::Take(EventManager& context, bool mayRepeat, bool mayWait) {
  const int players = std::max(1, int(context.RegisteredMembers().size()));
  for (auto kind = m_CurrentListEvents.begin(); kind != m_CurrentListEvents.end(); ++kind) {
    if (*kind == m_LastEventFactory && !mayRepeat) continue;
    auto event = (*kind)(context);
    if (event->MinPlaying() > players && !mayWait) continue;
    m_LastEventFactory = *kind;
    m_CurrentListEvents.erase(kind);
    return event;
  }
  return nullptr;
}

std::unique_ptr<ServerBaseEvent> EventFactory::Create(EventManager& context) {
  if (auto event = Take(context, false, false)) return event;
  RebuildEvents(context.Setup);
  for (auto [mayRepeat, mayWait] : {std::pair(false, false), {true, false}, {true, true}})
    if (auto event = Take(context, mayRepeat, mayWait)) return event;
  NetworkLogger::LogWarning("[EventFactory] Create failed, current list events is empty");
  return nullptr;
}

}  // namespace Drav::Multiplayer::Server::GameEvents
