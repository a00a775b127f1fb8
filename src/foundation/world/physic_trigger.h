#pragma once
// Volumes that look every few frames for what stands in them, the contacts of one collider as events, and a ray that
// ignores some colliders.
#include "engine/physics/rigid_body.h"

namespace Drav {

class PhysicTrigger : public engine::Component {
  CLASS(PhysicTrigger, engine::Component)
 public:
  static constexpr size_t RESULTS_MAX = 10;
  engine::Event<std::span<engine::Collider* const>> OnStay;
  bool IsEmpty = true;
  virtual bool CheckAvailable() = 0;  // looks now; true when nothing is inside

 protected:
  void OnUpdate() override;
  bool Report(size_t count);
  bool CheckInRuntime = true;  // only every CheckRate-th frame; otherwise in every one
  int CheckRate = 5;
  int LayersMask = -5;                                      // all but the layer that rays ignore
  std::array<engine::Collider*, RESULTS_MAX> Results = {};  // good inside OnStay
};

class PhysicBoxTrigger : public PhysicTrigger {
  CLASS(PhysicBoxTrigger, PhysicTrigger)
 public:
  bool CheckAvailable() override;
  engine::Vec3 Volume{1.5f, 1, 2.5f};  // half of each side
  float VolumeHeight = 1;
};
// Ready, but no scene has it yet.
class SpherePhysicTrigger : public PhysicTrigger {
  CLASS(SpherePhysicTrigger, PhysicTrigger)
 public:
  bool CheckAvailable() override;
  float Radius = 1, Height = 0;
};

// Passes on what its object's collider reports.
class ColliderEvents : public engine::Component {
  CLASS(ColliderEvents, engine::Component)
 public:
  engine::Event<engine::Collider&> OnTriggerEnterEvent, OnTriggerExitEvent;
  engine::Event<const engine::Collision&> OnCollisionEnterEvent, OnCollisionExitEvent;
  engine::Event<engine::Collider&> OnEnterEvent, OnExitEvent;  // of both kinds
  bool IgnoreTriggers = true;
  engine::Collider* Collider() const { return m_Collider.get(); }
  void SetIgnoreContacts(bool ignoreContacts) { IgnoreContacts = ignoreContacts; }
  void RemoveAllListeners();

 protected:
  void OnCreate() override;

 private:
  void Relay(engine::Event<engine::Collider&>& event, engine::Event<engine::Collider&>& both, engine::Collider& other,
             const char* what);
  void Relay(engine::Event<const engine::Collision&>& event, engine::Event<engine::Collider&>& both,
             const engine::Collision& contact, const char* what);
  void Log(const std::string& message) const;
  bool IgnoreContacts = false, m_Logging = false;
  engine::Ref<engine::Collider> m_Collider;
};

struct ColliderExtensions {
  static float GetVolume(const engine::Collider& collider);  // of its box in the world
};

// The nearest of the first ten hits that belongs to none of these.
bool RaycastWithIgnoreList(const engine::Vec3& origin, const engine::Vec3& direction, engine::RayHit& hitInfo,
                           float maxDistance, uint32_t layerMask,
                           const std::vector<engine::Ref<engine::Collider>>& ignoreColliders, bool hitTriggers = false);

}  // namespace Drav
