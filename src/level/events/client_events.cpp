/*
 * Implements the kinds of timed event that a client can take part in, and the table in which
 * EventKind::Provide finds them by id. An event shows its things from its construction to its
 * destruction. Changes to the shared props arrive through Context.Sync(), and the handlers rebuild
 * triggers, icons and status texts from them. What the player does goes the other way, through
 * Send and SendCmd; ownership of a parcel or of the cargo changes here only when the props say so.
 */
#include "level/events/client_events.h"

#include <cmath>

#include "engine/core/random.h"
#include "engine/ui/pictures.h"
#include "foundation/extensions.h"
#include "foundation/ui/toast.h"
#include "foundation/utility.h"
#include "level/drift_tracker.h"
#include "level/events/event_manager.h"
#include "platform/remote_config.h"

namespace Drav::Multiplayer::Client::GameEvents {

using Characters::ChVariant;
using Common::GameEvents::EventCustomDataFlags;
using Common::GameEvents::EventDeliveryCargoState;
using Common::GameEvents::EventsUtility;
using engine::Translate;
using engine::Vec3;

// Level is a reference, so the LevelManager must exist before an event is made.
ClientBaseEvent::ClientBaseEvent(EventManager& context) : Context(context), Level(*EntryPoint::Get<LevelManager>()) {}
void ClientBaseEvent::Send(const ValueMap& payload) { Context.SendEventData(payload); }
void ClientBaseEvent::SendCmd(EventClientCmdFlags flag, Nox::Serialization::Value value) {
  Context.SendEventCmd(flag, std::move(value));
}

namespace {

std::string PlusPoints(int points) {
  return engine::FormatText(Translate("key_plus_{0}_points"), IntExtensions::ToNumberString(points));
}
void ShowPoints(const char* term, int points) {
  Toast::Show(Translate(term), Utility::RichTextColorize(PlusPoints(points), Const::TOAST_TEXT_REWAR_COLOR));
}

// ---- Points for what the player does anyway ----

class DriftEvent : public ClientBaseEvent {
 public:
  // The score at the start is the baseline, so that earlier drifts earn nothing in this event.
  explicit DriftEvent(EventManager& context) : ClientBaseEvent(context), m_PreviousDriftScore(DriftScore()) {}
  void UpdateEvent() override {
    m_Timer += engine::loop.Time.Delta;
    if (m_Timer <= Const::UPDATE_BY_TIMER_DRIFT_EVENT) return;
    m_Timer = 0;
    // Sends what was added since the last look. From a baseline of 1000, a running drift of 250
    // makes 1250 and sends 250. When it ends, the 250 move into the total, the sum stays at 1250
    // and nothing is sent twice. The two parts are rounded separately, so the sum may also drop by
    // one, which the next line ignores.
    int score = DriftScore(), gain = score - std::exchange(m_PreviousDriftScore, score);
    if (gain > 0) SendScore(gain);
  }

 private:
  int DriftScore() const {
    const auto& tracker = Level.GetOrAddDriftTracker();
    bool runs = tracker.IsDrifting || tracker.IsDriftingTime;
    return int(std::nearbyint(tracker.TotalScore)) + (runs ? int(std::nearbyint(tracker.CurrentScore)) : 0);
  }
  int m_PreviousDriftScore;
  float m_Timer = 0;
};

class MegaCrashEvent : public ClientBaseEvent {
 public:
  explicit MegaCrashEvent(EventManager& context) : ClientBaseEvent(context) {
    // Attached before the early return below, so that crashes count even if there is no arena or
    // car to navigate by yet.
    Level.GetOrAddCollisionTracker().OnCollisionInitiated.Add(this, &MegaCrashEvent::OnCollisionInitiated);
    auto arenas = engine::world.FindAll<DerbyArenaTrigger>();
    if (arenas.empty() || !Level.SelectedVehicle) return;
    auto distance = [&](const DerbyArenaTrigger* arena) {
      return Distance(arena->Object().Position(), Level.SelectedVehicle->Object().Position());
    };
    // The range must not be empty here, as the result is dereferenced. The choice is made once,
    // from where the car stands when the event begins.
    auto* nearest = *std::ranges::min_element(arenas, {}, distance);
    Context.SetNavigationDestination(Const::UNQUIE_ID_EVENT_MEGA_CRASH, nearest->Object().Position());
  }
  ~MegaCrashEvent() override { Context.ClearNavigationDestination(Const::UNQUIE_ID_EVENT_MEGA_CRASH); }

 private:
  using DerbyArenaTrigger = Drav::Gameplay::Environment::DerbyArenaTrigger;
  void OnCollisionInitiated(engine::Collider* other) {
    const auto* hit = Level.FindVehicle(other, true);
    if (!hit || !Level.SelectedVehicle || Level.IsPlayerVehicle(*hit)) return;
    auto inside = [&](const DerbyArenaTrigger* arena) { return arena->InDerby(&Level.SelectedVehicle->Object()); };
    // Any arena will do, not just the one that navigation leads to. The player's car has to be
    // inside; where the other car stands isn't asked.
    if (std::ranges::any_of(engine::world.FindAll<DerbyArenaTrigger>(), inside)) SendScore(m_PointPerCollision);
  }
  // Read once, so the reward stays the same throughout the event.
  const int m_PointPerCollision = RemoteConfig::Get(Const::RC_KEY_GE_EVENT_MEGA_CRASH_POINTS_PER_COLLISION,
                                                    Const::RC_DEFAULT_GE_EVENT_MEGA_CRASH_POINTS_PER_COLLISION);
};

// ---- Advert boards ----

class TargetSmashEvent : public ClientBaseEvent {
 public:
  explicit TargetSmashEvent(EventManager& context) : ClientBaseEvent(context) {
    Context.Sync().OnPropsChanged.Add(this, &TargetSmashEvent::UpdateProps);
    // Shows the props that were there before the handler was attached.
    UpdateProps();
  }

 private:
  struct Target {
    Placed<TargetSmashEventObstacle> Board;
    Placed<EventTrigger> Label;
    std::unique_ptr<EventMinimapAgent> Icon;
    // Leaves the board standing, because UpdateProps still has to turn it into its dynamic view.
    void Leave() { Label.Remove(), Icon.reset(); }
  };

  void UpdateProps() {
    for (const EventProp& prop : Context.Sync().Props) {
      bool destroyed = prop.GetFlagValue<bool>(EventPropFlags::IsDestroyed);
      // A prop is placed when it is first seen. One that is already destroyed by then just gets an
      // empty entry, so that no board appears for it later.
      auto [known, isNew] = m_Targets.try_emplace(prop.UniquePropId);
      if (isNew && !destroyed) Place(prop.UniquePropId, known->second);
      if (!destroyed || !known->second.Board) continue;
      known->second.Board->ToDynamicView();
      known->second.Leave();
    }
  }
  void Place(int id, Target& target) {
    const auto& poses = EventPlaces::Get().Targets.Positions;
    // The prop's id is also its index in the list of places; an id outside the list gets no board.
    if (id < 0 || size_t(id) >= poses.size()) return;
    const auto& place = poses[size_t(id)];
    const engine::Pose pose{place.Position, engine::Quat::Euler(0, place.Heading, 0)};
    // The id alone decides the variant, so every client shows the same board with the same id.
    // With three variants, id 7 gives variant 1 and the points of the second level.
    int variant = id % TargetSmashEventObstacle::VariantsCount, score = m_Points[variant];
    target.Icon = std::make_unique<EventMinimapAgent>(
        pose.Position, EventMinimapAgent::Look{.Name = Translate("key_big_smash_prop_name"), .CollapseInList = true});
    target.Label = EventTrigger::Create(pose.Position, Const::DEFAULT_TRIGGER_TARGET_COLOR, Translate("key_smash"));
    if (target.Label) target.Label->SetTextDesc(PlusPoints(score));
    target.Board = TargetSmashEventObstacle::Create(pose, variant);
    if (target.Board) target.Board->OnHit = [this, id, score] { OnCollect(id, score); };
  }
  void OnCollect(int id, int score) {
    // Points and destroyed prop travel in one report, so neither can arrive without the other.
    Send({{uint8_t(EventClientDataFlags::AddScore), int32_t(score)},
          {uint8_t(EventClientDataFlags::DestroyProp), int32_t(id)}});
    ShowPoints("key_ad_removed", score);
    // Label and icon go at once, without waiting for the prop to come back as destroyed. The entry
    // exists, since Place was called for it.
    m_Targets[id].Leave();
  }

  std::map<int, Target> m_Targets;  // by prop
  const int m_Points[TargetSmashEventObstacle::VariantsCount] = {
      RemoteConfig::Get(Const::RC_KEY_GE_EVENT_TARGET_SMASH_POINTS_PER_FIRST_LEVEL,
                        Const::RC_DEFAULT_GE_EVENT_TARGET_SMASH_POINTS_PER_FIRST_LEVEL),
      RemoteConfig::Get(Const::RC_KEY_GE_EVENT_TARGET_SMASH_POINTS_PER_SECOND_LEVEL,
                        Const::RC_DEFAULT_GE_EVENT_TARGET_SMASH_POINTS_PER_SECOND_LEVEL),
      RemoteConfig::Get(Const::RC_KEY_GE_EVENT_TARGET_SMASH_POINTS_PER_THIRD_LEVEL,
                        Const::RC_DEFAULT_GE_EVENT_TARGET_SMASH_POINTS_PER_THIRD_LEVEL)};
};

// ---- Parcels ----

class CourierEvent : public ClientBaseEvent {
 public:
  explicit CourierEvent(EventManager& context)
      : ClientBaseEvent(context),
        m_TargetPositionIndeces(
            Context.Sync().ExtractCustomData<std::vector<int32_t>>(EventCustomDataFlags::TargetPointIndeces, {})) {
    Context.Sync().OnPropsChanged.Add(this, &CourierEvent::UpdateProps);
    UpdateProps();
  }
  ~CourierEvent() override {
    // Destination and status are kept by the context and would outlast the event.
    Context.ClearNavigationDestination(Const::UNQUIE_ID_EVENT_COURIER);
    Context.SetStatus("");
  }

 private:
  struct Package {
    Placed<EventTrigger> Place;  // where it lies, or where the player is to bring it
    std::unique_ptr<EventMinimapAgent> Icon;
    bool Carried = false;  // by the player
    bool Delivered = false;
    void Leave() { Place.Remove(), Icon.reset(); }
  };

  void UpdateProps() {
    // The first sight of a prop creates its package, neither carried nor delivered, so Update sees
    // it as new.
    for (const EventProp& prop : Context.Sync().Props) Update(prop, m_PropPackeges[prop.UniquePropId]);
  }
  // Compares the prop with what the package showed before, so that a repeated update without a
  // change builds nothing anew. Delivered is final. A parcel that has just become the player's
  // swaps its pickup for a target, a free one gets its pickup back if the player had carried it or
  // no trigger stands, and one that somebody else took loses its marks.
  void Update(const EventProp& prop, Package& package) {
    if (package.Delivered) return;
    // Without the first test, a free parcel would count as the player's while his user id is
    // empty.
    bool mine = !prop.OwnerUserId.empty() && prop.OwnerUserId == Context.UserId();
    if (prop.GetFlagValue<bool>(EventPropFlags::Delivered)) {
      package.Delivered = true;
      package.Leave();
      if (mine) OnDelivered(prop.GetFlagValue<int32_t>(EventPropFlags::Reward));
    } else if (mine && !package.Carried) {
      package.Leave();
      CreateTarget(prop.UniquePropId, package);
      Toast::Show(Translate("key_package_taken"));
      Context.SetStatus(Translate("key_deliver_package") + " [0/1]");
    } else if (prop.OwnerUserId.empty() && (package.Carried || !package.Place)) {
      package.Leave();
      CreatePickup(prop, package);
    } else if (!mine && !prop.OwnerUserId.empty()) {
      package.Leave();
    }
    package.Carried = mine && !package.Delivered;
  }
  bool AnyPackageIsDelivering() const {
    // Pickups use this as their condition, which holds the player to one parcel at a time.
    return std::ranges::any_of(m_PropPackeges, [](const auto& entry) { return entry.second.Carried; });
  }

  void CreatePickup(const EventProp& prop, Package& package) {
    Vec3 position = EventPlaces::Get().Packages.GetPositionByIndex(prop.UniquePropId);
    auto icon = engine::ui::FindPicture(Const::RESOURCE_NAME_MINIMAP_ICON_BOX);
    package.Icon = std::make_unique<EventMinimapAgent>(
        position, EventMinimapAgent::Look{
                      .Name = Translate("key_package"), .Icon = icon, .Upright = true, .CollapseInList = true});
    package.Place =
        EventTrigger::Create(position, Const::DEFAULT_TRIGGER_PICKUP_COLOR, Translate("key_pick_up_package"));
    // The icon on the map is already set, so the parcel can be found even if no trigger could be
    // made.
    if (!package.Place) return;
    package.Place->SetIcon(icon, Const::DEFAULT_TRIGGER_PICKUP_COLOR);
    package.Place->SetTextDesc(PlusPoints(prop.GetFlagValue<int32_t>(EventPropFlags::Reward)));
    package.Place->Initialize(
        [this, &package, id = prop.UniquePropId] {
          package.Leave();
          // Just a request: Carried is set in Update, once the prop names the player as its owner.
          SendCmd(EventClientCmdFlags::CollectedProp, int32_t(id));
        },
        [this] { return !AnyPackageIsDelivering(); });
  }
  void CreateTarget(int id, Package& package) {
    // Without target points the parcel gets neither marker nor destination.
    if (m_TargetPositionIndeces.empty()) return;
    // The list holds indices into the places for packages. With {4, 9} and a draw of 1, the parcel
    // goes to place 9. The draw is made on this client and not reported.
    int index = m_TargetPositionIndeces[size_t(engine::random.Range(0, int(m_TargetPositionIndeces.size())))];
    Vec3 position = EventPlaces::Get().Packages.GetPositionByIndex(index);
    package.Icon =
        std::make_unique<EventMinimapAgent>(position, EventMinimapAgent::Look{.Name = Translate("key_target")});
    package.Place = EventTrigger::Create(position, Const::DEFAULT_TRIGGER_TARGET_COLOR, Translate("key_deliver_cargo"));
    // Set before the check of the trigger, so that navigation works without one.
    Context.SetNavigationDestination(Const::UNQUIE_ID_EVENT_COURIER, position);
    if (!package.Place) return;
    package.Place->Initialize([this, &package, id] {
      package.Leave();
      Context.ClearNavigationDestination(Const::UNQUIE_ID_EVENT_COURIER);
      // Names the parcel alone; the toast with the reward waits until the prop comes back as
      // delivered.
      SendCmd(EventClientCmdFlags::DeliveredProp, int32_t(id));
    });
  }
  void OnDelivered(int reward) {
    Context.ClearNavigationDestination(Const::UNQUIE_ID_EVENT_COURIER);
    ShowPoints("key_package_delivered", reward);
    Context.SetStatus(Translate("key_deliver_package") + " [1/1]", Const::DURATION_SHOW_UI_STATUS_PANEL);
  }

  const std::vector<int32_t> m_TargetPositionIndeces;
  // The triggers' callbacks keep references to packages. A map leaves its entries in place when
  // others are added; a vector could move them and break those references.
  std::map<int, Package> m_PropPackeges;  // by prop
};

// ---- The cargo that everybody wants ----

class DeliveryEvent : public ClientBaseEvent {
 public:
  explicit DeliveryEvent(EventManager& context) : ClientBaseEvent(context) {
    Context.Sync().OnPropsChanged.Add(this, &DeliveryEvent::OnPropChanged);
    Context.Sync().OnScoreChanged.Add(this, &DeliveryEvent::UpdateStatusPanel);
    Level.GetOrAddCollisionTracker().OnCollisionInitiated.Add(this, &DeliveryEvent::OnCollisionInitiated);
    // Shows a cargo that was there before the handler was attached. m_PropState begins as None, so
    // any other state counts as a change.
    OnPropChanged();
  }
  ~DeliveryEvent() override {
    Context.ClearNavigationDestination(Const::UNQUIE_ID_EVENT_DELIVERY);
    Context.SetStatus("");
  }
  void UpdateEvent() override {  // tells where the cargo is while the player has it
    m_Timer += engine::loop.Time.Delta;
    if (m_Timer < 1) return;
    m_Timer = 0;
    if (!IsDelivering() || !Level.SelectedVehicle) return;
    Vec3 place = Level.SelectedVehicle->Object().Position(), way = place - m_LastDeliveryPosition;
    // This is a squared distance, so the limit is about 0.32 m. The last position changes only
    // with a report, so slow movement adds up: at 0.2 m a second, the first look gives 0.04 and
    // sends nothing, the second gives 0.16 and reports.
    if (Dot(way, way) < 0.1f) return;
    m_LastDeliveryPosition = place;
    Send({{uint8_t(EventClientDataFlags::LastPosition), place}});
  }

 private:
  // The test for an empty owner keeps a free cargo from counting as the player's.
  bool IsDelivering() const { return !m_Owner.empty() && m_Owner == Context.UserId(); }

  void OnPropChanged() {
    if (Context.Sync().Props.empty()) return;
    const EventProp& cargo = Context.Sync().Props[0];
    // A prop without a state keeps the last one, so its absence is no change.
    auto state = cargo.GetFlagValue<EventDeliveryCargoState>(EventPropFlags::State, m_PropState);
    // Other changes to the prop, such as a new position, must not rebuild the marks or repeat the
    // toasts.
    if (state == m_PropState && cargo.OwnerUserId == m_Owner) return;
    // Taken before the fields are overwritten, because the toasts depend on the step from old to
    // new: from Spawned to the player is a pickup, from another carrier to him a capture, and from
    // him to another a loss.
    bool wasMine = IsDelivering(), wasFree = m_PropState == EventDeliveryCargoState::Spawned;
    m_PropState = state;
    m_Owner = cargo.OwnerUserId;

    // Everything that belonged to the old state goes first, so the branches below only have to
    // add.
    m_PropTrigger.Remove();
    m_CargoMinimapAgent.reset();
    m_TargetPlayerPointer.reset();
    Context.SetStatus("");
    // Returns before the destination is cleared, since ShowCargo sets a new one.
    if (state == EventDeliveryCargoState::Spawned) return ShowCargo(cargo);
    Context.ClearNavigationDestination(Const::UNQUIE_ID_EVENT_DELIVERY);
    if (state != EventDeliveryCargoState::Delivering) return;
    if (IsDelivering()) {
      Toast::Show(Translate(wasFree ? "key_you_picked_up_cargo" : "key_cargo_captured"));
      UpdateStatusPanel();
    } else if (wasMine) {
      Toast::Show(Translate("key_cargo_lost"));
    }
    Drav::VehicleManagment::Vehicle* carrier = nullptr;
    if (!IsDelivering() && Level.TryGetVehicleByUserId(m_Owner, carrier) && carrier)
      m_TargetPlayerPointer = std::make_unique<EventPointer>(*carrier);
  }
  void ShowCargo(const EventProp& cargo) {
    int index = Context.Sync().ExtractCustomData<int32_t>(EventCustomDataFlags::SpawnPointIndex, 0);
    Vec3 position = cargo.HasFlag<Vec3>(EventPropFlags::Position)  // where its last carrier left
                        ? cargo.GetFlagValue<Vec3>(EventPropFlags::Position)
                        : EventPlaces::Get().Cargo.GetPositionByIndex(index);
    // Trigger, icon and destination lie at height 0, whatever height the chosen position has.
    position.y = 0;
    auto icon = engine::ui::FindPicture(Const::RESOURCE_NAME_MINIMAP_ICON_CARGO);
    Context.SetNavigationDestination(Const::UNQUIE_ID_EVENT_DELIVERY, position);
    m_CargoMinimapAgent = std::make_unique<EventMinimapAgent>(
        position,
        EventMinimapAgent::Look{
            .Name = Translate("key_cargo"), .Icon = icon, .Color = Const::MINIMAP_ICON_COLOR_CARGO, .Upright = true});
    m_PropTrigger = EventTrigger::Create(position, Const::DEFAULT_TRIGGER_PICKUP_COLOR, Translate("key_capture_cargo"));
    if (!m_PropTrigger) return;
    m_PropTrigger->SetIcon(icon, Const::MINIMAP_ICON_COLOR_CARGO);
    m_PropTrigger->Initialize([this] { Claim(); });
  }
  // Asks for the cargo, whether it was picked up or rammed free. m_Owner stays as it is until
  // OnPropChanged reads the new owner from the prop.
  void Claim() { SendCmd(EventClientCmdFlags::SetPropOwner, Context.UserId()); }
  void OnCollisionInitiated(engine::Collider* other) {  // ramming the carrier takes the cargo from him
    const auto* hit = Level.FindVehicle(other, true);
    if (!hit || m_Owner.empty() || IsDelivering() || Level.IsPlayerVehicle(*hit)) return;
    // The car must belong to the carrier himself; hitting another player's car changes nothing. A
    // car may have no MpView, hence the first test.
    if (hit->MpView && hit->MpView->OwnerUserId() == m_Owner) Claim();
  }
  void UpdateStatusPanel() {
    // Score changes also arrive while somebody else has the cargo, and must not bring the status
    // back then.
    if (!IsDelivering()) return;
    Context.SetStatus(Translate("key_trophy_is_held") + " [" + Context.GetDescScore(Context.Sync().Score) + "]");
  }

  EventDeliveryCargoState m_PropState = EventDeliveryCargoState::None;
  std::string m_Owner;
  Placed<EventTrigger> m_PropTrigger;
  std::unique_ptr<EventMinimapAgent> m_CargoMinimapAgent;
  std::unique_ptr<EventPointer> m_TargetPlayerPointer;
  Vec3 m_LastDeliveryPosition;
  float m_Timer = 0;
};

// Gives every event class a function of the same signature, so that one table can hold them all.
template <class Event> std::unique_ptr<ClientBaseEvent> Make(EventManager& context) {
  return std::make_unique<Event>(context);
}
// A new kind of event needs a row here to be found. The order doesn't matter, as rows are looked
// up by id.
constexpr EventKind s_Kinds[] = {
    {Const::UNQUIE_ID_EVENT_TARGET_SMASH, "key_big_smash", "key_big_smash_description", ChVariant::Andy,
     Make<TargetSmashEvent>},
    {Const::UNQUIE_ID_EVENT_DRIFT, "key_drift_master", "key_drift_master_description", ChVariant::MariaTeresa,
     Make<DriftEvent>},
    {Const::UNQUIE_ID_EVENT_MEGA_CRASH, "key_mega_crash", "key_mega_crash_description", ChVariant::Andy,
     Make<MegaCrashEvent>},
    {Const::UNQUIE_ID_EVENT_COURIER, "key_wild_courier", "key_wild_courier_description", ChVariant::Begijioni,
     Make<CourierEvent>},
    {Const::UNQUIE_ID_EVENT_DELIVERY, "key_fierce_delivery", "key_fierce_delivery_description", ChVariant::Boatswain,
     Make<DeliveryEvent>},
};

}  // namespace

// The result points into the static table, so it stays valid and must not be deleted. An unknown
// id is logged and gives null, which the caller has to check.
const EventKind* EventKind::Provide(std::string_view uniqueEventId) {
  auto found = std::ranges::find(s_Kinds, uniqueEventId, &EventKind::UniqueEventId);
  if (found != std::end(s_Kinds)) return found;
  engine::LogError("Event with id ({}) not found", uniqueEventId);
  return nullptr;
}

}  // namespace Drav::Multiplayer::Client::GameEvents
