/*
 * Turns the server's list of parcels into rings, map markers, a navigation destination and a
 * status panel. UpdateProps gets the list at the start and on each change, makes a
 * CourierEventPackageProp for an id it does not know yet, and hands it the message. UpdateState
 * compares that message with the previous one and swaps the rings. A ring lets OnValidate decide
 * which car may trigger it, then sends its command through the event. The parcels borrow the
 * event's trigger, icon and Context, so these must stay valid as long as they live.
 */
#include "level/events/courier_event.h"

#include <fmt/ranges.h>

#include "engine/core/random.h"
#include "engine/ui/pictures.h"
#include "foundation/ui/toast.h"
#include "level/events/event_manager.h"

namespace Drav::Multiplayer::Client::GameEvents {

using engine::Translate;

CourierEventPackageProp::~CourierEventPackageProp() {
  ReleasePropTrigger();
  ReleaseTargetTrigger();
}

EventManager& CourierEventPackageProp::Context() const { return *m_Event.Context; }

bool CourierEventPackageProp::IsDelivering() const {
  // The IsCollected() test keeps a free parcel, whose owner is empty, from matching an empty user
  // id.
  return IsCollected() && !IsDelivered && Data.OwnerUserId == Context().UserId();
}

void CourierEventPackageProp::UpdateState(const EventProp& data) {
  if (IsDelivered || data.UniquePropId != UniquePropId) return;
  // Must be read before Data is replaced, because IsDelivering() looks at the owner in Data.
  // Comparing the answers before and after shows a pickup.
  const bool wasDelivering = IsDelivering();
  Data = data;
  if (Data.GetFlagValue<bool>(EventPropFlags::Delivered)) {
    if (wasDelivering) OnDelivered();  // false if it was delivered before a visit to the garage
    // This is final: UpdateState ignores the parcel from now on, and IsDelivering() is false, so
    // OnValidate lets the player collect another.
    IsDelivered = true;
    ReleasePropTrigger();
    ReleaseTargetTrigger();
  } else if (IsCollected()) {
    ReleasePropTrigger();
    // Only when he picks it up. A missing ring is no sign of that: it also disappears when he arrives.
    if (wasDelivering || !IsDelivering()) return;
    OnCollicted();
    CreateTargetTrigger();
  } else if (!m_CurrentPropTrigger) {
    // A free parcel without a ring is either new, or was entered or carried and is free again. It
    // gets its ring back, and a destination left from carrying it goes.
    CreatePropTrigger();
    ReleaseTargetTrigger();
  }
}

EventTrigger& CourierEventPackageProp::CreateTrigger(const engine::Vec3& position,
                                                     std::function<void(EventTrigger&)> onEnter) {
  return EventTrigger::Take(*m_Event.m_ProtoformTrigger, Context().Object(), position)
      .Initialize(std::move(onEnter), [this](engine::Collider& other) { return m_Event.OnValidate(other, *this); });
}

void CourierEventPackageProp::CreatePropTrigger() {
  auto collect = [this](EventTrigger&) {
    // The ring goes before the request is sent, so one visit asks once. If the next message still
    // shows no owner, UpdateState makes a new ring.
    ReleasePropTrigger();
    m_Event.OnTryCollect(*this);
  };
  m_CurrentPropTrigger = CreateTrigger(Position, collect)
                             .SetColor(Const::DEFAULT_TRIGGER_PICKUP_COLOR)
                             .SetFloorSprite(m_Event.m_BoxMinimapIcon)
                             .SetTextTitle(Translate("key_pick_up_package"))
                             .SetTextDesc(PlusPoints(RewardAmount()));
  CreateMapMarkerProp();
}
void CourierEventPackageProp::ReleasePropTrigger() {
  EventTrigger::GiveBack(m_CurrentPropTrigger);
  Context().ReleaseMinimapAgent(m_CurrentPropMinimapAgent);
}

void CourierEventPackageProp::CreateTargetTrigger() {
  auto deliver = [this](EventTrigger&) {
    ReleaseTargetTrigger();
    m_Event.OnTryDelivery(*this);
  };
  m_CurrentTargetTrigger = CreateTrigger(TargetPosition, deliver)
                               .SetColor(Const::DEFAULT_TRIGGER_TARGET_COLOR)
                               .SetTextTitle(Translate("key_deliver_cargo"));
  CreateMapMarkerTarget();
  Context().SetNavigationDestination(m_NavigationId, TargetPosition);
}
void CourierEventPackageProp::ReleaseTargetTrigger() {
  // This also runs for parcels the player never carried, for example from the destructor. The
  // marker is made together with the destination, so it tells whether there is one to clear.
  if (m_CurrentTargerMinimapAgent) Context().ClearNavigationDestination(m_NavigationId);
  EventTrigger::GiveBack(m_CurrentTargetTrigger);
  Context().ReleaseMinimapAgent(m_CurrentTargerMinimapAgent);
}

void CourierEventPackageProp::CreateMapMarkerProp() {
  m_CurrentPropMinimapAgent = &Context()
                                   .GetMinimapAgent(true)
                                   .SetMapIcon(m_Event.m_BoxMinimapIcon)
                                   .SetPosition(Position)
                                   .SetCanFlip(true)
                                   .SetCollapseInList(true)
                                   .SetAddRadarRotation(true)
                                   .Show();
}
void CourierEventPackageProp::CreateMapMarkerTarget() {
  m_CurrentTargerMinimapAgent = &Context().GetMinimapAgent(true).SetPosition(TargetPosition).Show();
}

void CourierEventPackageProp::OnCollicted() {
  m_Event.OnCollected();
  Toast::Show(Translate("key_package_taken"));
}
void CourierEventPackageProp::OnDelivered() {
  m_Event.OnDelivered();
  ToastPoints("key_package_delivered", RewardAmount());
}

CourierEvent::CourierEvent()
    : ClientBaseEvent(
          {Const::UNQUIE_ID_EVENT_COURIER, "key_wild_courier", "key_wild_courier_description", ChVariant::Begijioni}) {}

engine::Task<void> CourierEvent::InitializeAsync(EventManager& context) {
  m_ProtoformTrigger = LoadProtoform<EventTrigger>(Const::RESOURCE_NAME_EVENT_TRIGGER);
  m_PositionContainer = engine::content.Find<EventPositionContainer>(Const::RESOURCE_NAME_COURIER_EVENT_POSITION);
  m_BoxMinimapIcon = engine::ui::FindPicture(Const::RESOURCE_NAME_MINIMAP_ICON_BOX);
  return ClientBaseEvent::InitializeAsync(context);
}

void CourierEvent::StartEvent() {
  ClientBaseEvent::StartEvent();
  EventsSyncHandler& sync = Context->SyncHandler;
  // The handler below hears only later changes, so the parcels already known are shown first.
  UpdateProps(sync.Props);
  m_WhileActive += sync.OnPropsChanged.Add([this](const std::vector<EventProp>& props) { UpdateProps(props); });
}

void CourierEvent::EndEvent() {
  ClientBaseEvent::EndEvent();
  // Destroying the parcels gives back their rings, markers and destinations. Their destructors go
  // through Context, which must therefore still be set after the base call.
  m_PropPackeges.clear();
  // UpdateProps reads the destinations only while this list is empty, so the next start would
  // otherwise keep the old ones.
  m_TargetPositionIndeces.clear();
  ReleseStatusPanel(false);
}

void CourierEvent::UpdateProps(const std::vector<EventProp>& propData) {
  if (propData.empty()) return;
  if (!m_ProtoformTrigger || !m_PositionContainer) return LogMissingContent();
  if (m_TargetPositionIndeces.empty())
    m_TargetPositionIndeces =
        Context->SyncHandler.ExtractCustomData<std::vector<int32_t>>(EventCustomDataFlags::TargetPointIndeces);
  if (m_TargetPositionIndeces.empty()) return;  // parcels appear once there are destinations
  for (const EventProp& prop : propData) {
    const int id = prop.UniquePropId;
    if (!m_PropPackeges.contains(id)) {
      // The draw depends on the player, the parcel and the event. So each player has his own destination, and still the
      // same one after a visit to the garage.
      engine::Random draw(std::hash<std::string>()(
          fmt::format("{} {} {}", Context->UserId(), id, fmt::join(m_TargetPositionIndeces, ","))));
      // The drawn value is itself an index into the position container. For player "A7", parcel 3
      // and the indices 4, 9 and 12, the hashed text is "A7 3 4,9,12", and the result is one of 4,
      // 9 and 12.
      const int target = draw.Pick(m_TargetPositionIndeces);
      // The parcel's id doubles as the index of the place where it lies. It is built inside the
      // map because it cannot be copied, and a map never moves its entries, so the "this" held by
      // the ring callbacks stays valid.
      m_PropPackeges.try_emplace(id, *this, id, m_PositionContainer->GetPositionByIndex(id),
                                 m_PositionContainer->GetPositionByIndex(target));
    }
    m_PropPackeges.at(id).UpdateState(prop);
  }
}

bool CourierEvent::AnyPackageIsDelivering() const {
  return std::ranges::any_of(m_PropPackeges, [](const auto& entry) { return entry.second.IsDelivering(); });
}
bool CourierEvent::OnValidate(const engine::Collider& other, const CourierEventPackageProp& prop) const {
  // A collected parcel reacts only to its carrier, a free one only while the player carries
  // nothing. With parcel 3 on board, the ring of parcel 5 refuses him, but the destination of
  // parcel 3 accepts him.
  return IsPlayersCar(other) && (prop.IsCollected() ? prop.IsDelivering() : !AnyPackageIsDelivering());
}

void CourierEvent::OnTryCollect(const CourierEventPackageProp& prop) {
  TrySendCmd(EventClientCmdFlags::CollectedProp, int32_t(prop.UniquePropId));
}
void CourierEvent::OnTryDelivery(const CourierEventPackageProp& prop) {
  TrySendCmd(EventClientCmdFlags::DeliveredProp, int32_t(prop.UniquePropId));
}

void CourierEvent::OnCollected() {
  if (!m_StatusPanel) m_StatusPanel = Context->GetStatusPanel();
  SetTextStatusPanel(Translate("key_deliver_package") + " [0/1]");
}
void CourierEvent::OnDelivered() {
  SetTextStatusPanel(Translate("key_deliver_package") + " [1/1]");
  ReleseStatusPanel(true);
}

void CourierEvent::SetTextStatusPanel(const std::string& text) {
  if (m_StatusPanel) m_StatusPanel->SetTextStatus(text);
}
void CourierEvent::ReleseStatusPanel(bool withDelay) {
  // The member is emptied at once, even if the panel stays visible for a while. A parcel collected
  // during that delay therefore asks for a panel again and does not write into the one about to
  // go.
  GameEventsStatusPanel* panel = std::exchange(m_StatusPanel, nullptr).get();
  if (panel && withDelay)
    panel->ReleaseWithDelay(Const::DURATION_SHOW_UI_STATUS_PANEL);
  else
    Context->ReleaseStatusPanel(panel);
}

}  // namespace Drav::Multiplayer::Client::GameEvents
