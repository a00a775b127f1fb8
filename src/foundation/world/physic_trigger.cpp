/*
 * Polls box and sphere volumes for colliders, relays one collider's contacts to listeners, and
 * casts a ray past chosen colliders. A volume's CheckAvailable() fills the shared Results buffer
 * and hands the count to Report(), which updates IsEmpty and calls OnStay. ColliderEvents
 * subscribes once on creation, and its two Relay() overloads filter each contact before passing it
 * to the specific event, then the combined one, then the log.
 */
#include "foundation/world/physic_trigger.h"

#include <algorithm>

namespace Drav {

DESCRIBE(PhysicTrigger) { FIELDS(CheckInRuntime, CheckRate, LayersMask); }
DESCRIBE(PhysicBoxTrigger) { FIELDS(Volume, VolumeHeight); }
DESCRIBE(SpherePhysicTrigger) { FIELDS(Radius, Height); }
DESCRIBE(ColliderEvents) { FIELDS(IgnoreTriggers, m_Logging); }

void PhysicTrigger::OnUpdate() {
  // max() keeps a CheckRate of 0 from dividing by zero, and a negative one from turning into a
  // huge unsigned number.
  if (!CheckInRuntime || engine::loop.Time.Frame % uint64_t(std::max(CheckRate, 1)) == 0) CheckAvailable();
}
bool PhysicTrigger::Report(size_t count) {
  IsEmpty = count == 0;
  // Only the first count entries belong to this check; those behind them may be left from an
  // earlier one. IsEmpty is already up to date when listeners run.
  if (!IsEmpty) OnStay(std::span(Results).first(count));
  return IsEmpty;
}
bool PhysicBoxTrigger::CheckAvailable() {
  // The centre is raised along the world's up axis, so a tilted object turns the box but doesn't
  // shift it sideways.
  engine::Pose pose{Object().Position() + engine::Vec3::Up * VolumeHeight, Object().Rotation()};
  // Volume holds half sides, so 1.5 becomes a width of 3. The cast turns the default mask of -5
  // into 0xFFFFFFFB, which has every bit set but bit 2.
  return Report(engine::physics.OverlapBox(pose, Volume * 2, Results, {.Layers = uint32_t(LayersMask)}));
}
bool SpherePhysicTrigger::CheckAvailable() {
  engine::Vec3 center = Object().Position() + engine::Vec3::Up * Height;
  return Report(engine::physics.OverlapSphere(center, Radius, Results, {.Layers = uint32_t(LayersMask)}));
}

void ColliderEvents::OnCreate() {
  m_Collider = Get<engine::Collider>();
  if (!m_Collider) return;
  m_Collider->OnTriggerEnter.Add(
      this, [this](engine::Collider& other) { Relay(OnTriggerEnterEvent, OnEnterEvent, other, "OnTriggerEnter: "); });
  m_Collider->OnTriggerExit.Add(
      this, [this](engine::Collider& other) { Relay(OnTriggerExitEvent, OnExitEvent, other, "OnTriggerExit: "); });
  m_Collider->OnCollisionEnter.Add(this, [this](const engine::Collision& contact) {
    Relay(OnCollisionEnterEvent, OnEnterEvent, contact, "OnCollisionEnter: ");
  });
  m_Collider->OnCollisionExit.Add(this, [this](const engine::Collision& contact) {
    Relay(OnCollisionExitEvent, OnExitEvent, contact, "OnCollisionExit: ");
  });
}
void ColliderEvents::Relay(engine::Event<const engine::Collision&>& event, engine::Event<engine::Collider&>& both,
                           const engine::Collision& contact, const char* what) {
  if (IgnoreContacts) return;
  const engine::Ref<engine::Collider> other = contact.Other;
  event(contact);
  // Tested after the first event, so its listeners hear of a contact even when the other collider
  // is gone. The name is copied before the combined event, as the log line needs it after the
  // listeners have run.
  if (!other) return;
  const std::string name = other->Object().Name;
  both(*other);
  Log(what + name);
}
void ColliderEvents::Relay(engine::Event<engine::Collider&>& event, engine::Event<engine::Collider&>& both,
                           engine::Collider& other, const char* what) {
  if (IgnoreContacts || (IgnoreTriggers && other.IsTrigger())) return;
  std::string name = other.Object().Name;
  event(other);
  both(other);
  Log(what + name);
}
// Drops the listeners of this component's events but not its own subscriptions to the collider, so
// listeners added later are still served. The collision events have another type and can't join
// the loop.
void ColliderEvents::RemoveAllListeners() {
  for (auto* event : {&OnTriggerEnterEvent, &OnTriggerExitEvent, &OnEnterEvent, &OnExitEvent}) event->Clear();
  OnCollisionEnterEvent.Clear();
  OnCollisionExitEvent.Clear();
  Log("RemoveAllListeners");
}
void ColliderEvents::Log(const std::string& message) const {
  if (m_Logging) engine::LogInfo("{}", message);
}

float ColliderExtensions::GetVolume(const engine::Collider& collider) {
  if (collider.Bounds().Empty()) return 0;
  engine::Vec3 size = collider.Bounds().Size();
  return size.x * size.y * size.z;
}

bool RaycastWithIgnoreList(const engine::Vec3& origin, const engine::Vec3& direction, engine::RayHit& hitInfo,
                           float maxDistance, uint32_t layerMask,
                           const std::vector<engine::Ref<engine::Collider>>& ignoreColliders, bool hitTriggers) {
  std::array<engine::RayHit, 10> hits;
  // Ignored colliders use up places among the ten hits: if they fill all ten, the result is a miss
  // even with something behind them.
  size_t count = engine::physics.RaycastAll(origin, direction, maxDistance, hits, {layerMask, hitTriggers});
  for (size_t i = 0; i < count; ++i) {
    auto ignored = [&](const auto& collider) { return collider == hits[i].Collider; };
    if (!hits[i].Collider || std::any_of(ignoreColliders.begin(), ignoreColliders.end(), ignored)) continue;
    hitInfo = hits[i];
    return true;
  }
  // A miss clears hitInfo, so the caller can't mistake an earlier hit for a new one.
  hitInfo = {};
  return false;
}

}  // namespace Drav
