/*
 * Plays an event around a single cargo that players pick up, ram out of each other's hands and
 * deliver. OnPropChanged takes the first prop of each server message, and SetPropState rebuilds
 * the display when the state or the owner changes: a ring and marker for free cargo, a pointer
 * over the carrier, and a status panel if the carrier is this player. Entering the ring or hitting
 * the carrier only requests ownership; the display waits for the next message. UpdateEvent moves
 * the pointer and reports the carrier's position.
 */
#include "level/events/delivery_event.h"

#include "engine/ui/pictures.h"
#include "foundation/ui/toast.h"
#include "level/events/event_manager.h"
#include "vehicle/net/gameplay_events.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::Multiplayer::Client::GameEvents {

using Drav::VehicleManagment::Vehicle;
using engine::Translate;
using engine::Vec3;
using ::Multiplayer::Gameplay::Events::GameplayEvents;

DeliveryEvent::DeliveryEvent()
    : ClientBaseEvent({Const::UNQUIE_ID_EVENT_DELIVERY, "key_fierce_delivery", "key_fierce_delivery_description",
                       ChVariant::Boatswain}) {}

engine::Task<void> DeliveryEvent::InitializeAsync(EventManager& context) {
  m_ProtoformTrigger = LoadProtoform<EventTrigger>(Const::RESOURCE_NAME_EVENT_TRIGGER);
  m_PositionContainer = engine::content.Find<EventPositionContainer>(Const::RESOURCE_NAME_DELIVERY_EVENT_POSITION);
  m_IconCargo = engine::ui::FindPicture(Const::RESOURCE_NAME_MINIMAP_ICON_CARGO);
  return ClientBaseEvent::InitializeAsync(context);
}

void DeliveryEvent::StartEvent() {
  ClientBaseEvent::StartEvent();
  EventsSyncHandler& sync = Context->SyncHandler;
  // The spawn index must be read before the props are shown, because CargoPosition() falls back to
  // a random place without it.
  OnSync(sync.UniqueEventId);
  OnPropChanged(sync.Props);
  m_WhileActive += sync.OnPropsChanged.Add([this](const std::vector<EventProp>& props) { OnPropChanged(props); });
  m_WhileActive += sync.OnSync.Add([this](const std::string& id) { OnSync(id); });
  m_WhileActive += sync.OnScoreChanged.Add([this](int score) { UpdateStatusPanel(score); });
  m_WhileActive += Context->LevelManager->GetOrAddCollisionTracker().OnCollisionInitiated.Add(
      [this](engine::Collider* other) { OnCollisionInitiated(other); });
  // Drops the cargo when the player is moved to another place, because nobody could follow him there.
  m_WhileActive += Context->LevelManager->OnVanish.Add([this] {
    if (IsDelivering()) TrySendCmd(EventClientCmdFlags::UnsetPropOwner, Context->UserId());
  });
  // The player's car hears this event first and becomes passive; this handler then makes it solid again.
  m_WhileActive +=
      GameplayEvents::OnVehiclePassiveModeChanged.Add([this](const std::string& userId, bool isPassive, bool, bool) {
        if (isPassive && IsDelivering() && userId == Context->UserId()) MakeSolid();
      });
}

void DeliveryEvent::UpdateEvent() {
  UpdateTargetPointer();
  if (m_Timer.Tick(engine::loop.Time.Delta)) UpdatePerSecond();
}

void DeliveryEvent::EndEvent() {
  ClientBaseEvent::EndEvent();
  HideCargo();
  Context->ClearNavigationDestination(UniqueEventId());
  // The next start must find no owner, no state and no spawn index. OnSync ignores a new index
  // while an old one is set, and OnPropChanged redraws only on a difference.
  m_EventProp = {};
  m_PropState = CargoState::None;
  m_SpawnPointIndex = Const::INVALID_VALUE;
  m_Timer.Restart();
}

bool DeliveryEvent::IsPlayerWithCargo(const std::string& userId) const {
  // Free cargo has an empty owner, so without the test for an empty id it would seem to belong to
  // a player whose id is empty.
  return IsRunning() && !userId.empty() && m_EventProp.OwnerUserId == userId;
}
// Makes the carrier's car solid again, because others must be able to ram it. Adverts and the lowrider game, for
// example, would make it passive.
void DeliveryEvent::MakeSolid() { GameplayEvents::InvokeVehiclePassiveMode(Context->UserId(), false, false, false); }
bool DeliveryEvent::IsDelivering() const { return IsPlayerWithCargo(Context->UserId()); }

void DeliveryEvent::OnSync(const std::string& unqueEventId) {
  // The first index found is kept until the event ends. While none has been found, each further
  // sync for this event tries again.
  if (unqueEventId != UniqueEventId() || m_SpawnPointIndex != Const::INVALID_VALUE) return;
  m_SpawnPointIndex =
      Context->SyncHandler.ExtractCustomData<int32_t>(EventCustomDataFlags::SpawnPointIndex, Const::INVALID_VALUE);
}

void DeliveryEvent::OnPropChanged(const std::vector<EventProp>& props) {
  if (props.empty()) return;
  // Both values must be saved before the new message is stored, since IsDelivering() reads the
  // owner from m_EventProp.
  m_PreviousIsDelivering = IsDelivering();
  m_PreviousPropState = m_PropState;
  const EventProp previous = std::exchange(m_EventProp, props[0]);
  // A message without a state keeps the present one.
  auto state = m_EventProp.GetFlagValue(EventPropFlags::State, m_PropState);
  // The owner counts too: when B rams A, the state stays Delivering and only the owner changes. A
  // message that changes neither leaves the display alone.
  if (state != m_PropState || previous.OwnerUserId != m_EventProp.OwnerUserId) SetPropState(state);
}

void DeliveryEvent::SetPropState(CargoState state) {
  if (state > CargoState::Delivered) throw std::out_of_range(fmt::format("Unknown state {}", int(state)));
  m_PropState = state;
  if (state == CargoState::None) return;
  // IsDelivering() already answers for the new message here, and m_PreviousIsDelivering for the
  // one before.
  if (m_PreviousIsDelivering && !IsDelivering()) Toast::Show(Translate("key_cargo_lost"));
  // Everything is taken down before the new state is shown. When the cargo passes from one carrier
  // to the next, the old pointer and panel would otherwise remain.
  HideCargo();
  if (state == CargoState::Spawned) return ShowFreeCargo();
  if (state == CargoState::Delivering) return ShowCarrier();
  Context->ClearNavigationDestination(UniqueEventId());
}

Vec3 DeliveryEvent::CargoPosition() const {
  // The order matters: dropped cargo must appear where it was left, even though its spawn index is
  // still known.
  if (m_EventProp.HasFlag<Vec3>(EventPropFlags::Position))  // the place where its last carrier left
    return m_EventProp.GetFlagValue<Vec3>(EventPropFlags::Position);
  if (m_SpawnPointIndex == Const::INVALID_VALUE) return m_PositionContainer->GetRndPosition();
  return m_PositionContainer->GetPositionByIndex(m_SpawnPointIndex);
}

void DeliveryEvent::ShowFreeCargo() {
  if (!m_ProtoformTrigger || !m_PositionContainer) return LogMissingContent();
  // Asked once and shared by the ring, the destination and the marker, because a random place
  // could differ on each call.
  const Vec3 position = CargoPosition();
  m_PropTrigger = EventTrigger::Take(*m_ProtoformTrigger, Context->Object(), position)
                      .Initialize([this](EventTrigger& trigger) { OnPropEnter(trigger); },
                                  [this](engine::Collider& other) { return IsPlayersCar(other); })
                      .SetColor(Const::DEFAULT_TRIGGER_PICKUP_COLOR)
                      .SetColorFloorIcon(Const::MINIMAP_ICON_COLOR_CARGO)
                      .SetTextTitle(Translate("key_capture_cargo"))
                      .SetFloorSprite(m_IconCargo);
  Context->SetNavigationDestination(UniqueEventId(), position);
  CreateCargoMinimapAgent(position);
}

void DeliveryEvent::ShowCarrier() {
  if (IsDelivering()) {
    // Coming from Spawned, the cargo lay free. After a ram the previous state is Delivering, so
    // the text says that it was captured.
    Toast::Show(
        Translate(m_PreviousPropState == CargoState::Spawned ? "key_you_picked_up_cargo" : "key_cargo_captured"));
    CreateStatusPanel();
    // His car may already be passive at this moment. The handler in StartEvent only reacts to
    // later changes.
    MakeSolid();
  } else {
    Context->ClearNavigationDestination(UniqueEventId());
  }
  Vehicle* carrier = nullptr;
  if (Context->LevelManager->TryGetVehicleByUserId(m_EventProp.OwnerUserId, carrier)) CreateTargetPointer(*carrier);
}

void DeliveryEvent::HideCargo() {
  EventTrigger::GiveBack(m_PropTrigger);
  Context->ReleaseMinimapAgent(m_CargoMinimapAgent);
  ReleaseTargetPointer();
  ReleseStatusPanel();
}

void DeliveryEvent::CreateCargoMinimapAgent(const Vec3& position) {
  m_CargoMinimapAgent = &Context->GetMinimapAgent(false).SetPosition(position).SetName(Translate("key_cargo"));
  m_CargoMinimapAgent->SetMapIcon(m_IconCargo)
      .SetIconColor(Const::MINIMAP_ICON_COLOR_CARGO)
      .SetAddRadarRotation(true)
      .Show();
}

void DeliveryEvent::CreateTargetPointer(const Vehicle& vehicle) {
  // The view is kept instead of the car, because UpdateTargetPointer reads the current car from it
  // each frame. If there is no view of this type, the carrier gets no pointer.
  m_TargetUserView = dynamic_cast<const ::Multiplayer::Gameplay::MultiplayerVehicleView*>(vehicle.MpView.get());
  if (!m_TargetUserView) return;
  m_TargetPlayerPointer = &Context->GetPointer();
  // Places the pointer before it is shown, so that it does not first appear somewhere else.
  UpdateTargetPointer();
  m_TargetPlayerPointer->Show();
}
void DeliveryEvent::UpdateTargetPointer() {
  if (!m_TargetPlayerPointer) return;
  const Vehicle* car = m_TargetUserView ? m_TargetUserView->Vehicle.get() : nullptr;
  // Without a car the pointer is hidden and its position does not matter. Otherwise it sits half
  // the car's height above the car's position: 1 unit up for a height of 2.
  m_TargetPlayerPointer->SetVisible(car).SetPosition(
      car ? car->Object().Position() + Vec3::Up * (car->CarController->Height / 2) : Vec3{});
}
void DeliveryEvent::ReleaseTargetPointer() {
  Context->ReleasePointer(m_TargetPlayerPointer);
  m_TargetUserView = nullptr;
}

void DeliveryEvent::CreateStatusPanel() {
  m_StatusPanel = Context->GetStatusPanel();
  // OnScoreChanged reports only later changes, so a new panel starts with the score known now.
  UpdateStatusPanel(Context->SyncHandler.Score);
}
void DeliveryEvent::UpdateStatusPanel(int score) {
  if (m_StatusPanel)
    m_StatusPanel->SetTextStatus(Translate("key_trophy_is_held") + " [" + Context->GetDescScore(score) + "]");
}
void DeliveryEvent::ReleseStatusPanel() { Context->ReleaseStatusPanel(std::exchange(m_StatusPanel, nullptr).get()); }

// Ignores a ring that is no longer the current one, for instance when the cargo has changed hands
// in the meantime.
void DeliveryEvent::OnPropEnter(const EventTrigger& trigger) {
  // A player who leaves drops the cargo at his own feet, and must not pick it up again.
  if (m_PropTrigger != &trigger || Context->LevelManager->IsLeaving()) return;
  TrySendCmd(EventClientCmdFlags::SetPropOwner, Context->UserId());
}

void DeliveryEvent::OnCollisionInitiated(const engine::Collider* other) {
  const Vehicle* hit = FindOtherCar(other);
  // Only the player without the cargo asks for it, and only if the car he hit belongs to its
  // owner. For the carrier himself IsDelivering() is true, so hitting others sends nothing.
  if (hit && hit->MpView && !IsDelivering() && IsPlayerWithCargo(hit->MpView->OwnerUserId()))
    TrySendCmd(EventClientCmdFlags::SetPropOwner, Context->UserId());
}

// Tells the server each second where the carrier was last on the ground. If he leaves, the cargo lies there, and not in
// the water.
void DeliveryEvent::UpdatePerSecond() {
  const Vehicle* car = Context->LevelManager->SelectedVehicle.get();
  if (!car || !IsDelivering() || !car->CarController->VehicleIsGrounded) return;
  const Vec3 place = car->Object().Position(), way = place - m_LastDeliveryPosition;
  // Compares the squared distance, so the limit is about 0.32 units: a move of 0.3 gives 0.09 and
  // is skipped, 0.4 gives 0.16 and is sent. The last position changes only on sending, so slow
  // movement adds up until it counts.
  if (Dot(way, way) < 0.1f) return;
  m_LastDeliveryPosition = place;
  SetPayload(EventClientDataFlags::LastPosition, place);
  TrySendPayload();
}

}  // namespace Drav::Multiplayer::Client::GameEvents
