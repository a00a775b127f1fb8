#pragma once
// A solid that moves by forces. Its shape is all colliders of its object and below, up to the next body. Velocities are
// metres and radians per second in the world's space. Writing the object's pose moves the body and keeps its velocity.
#include "engine/physics/collider.h"

class btCompoundShape;
class btRigidBody;

namespace engine {

class WheelCollider;

struct ContactPoint {
  Vec3 Point, Normal;  // the normal points toward the body that is told
  float Impulse = 0;   // newton seconds
  Collider* Own = nullptr;
  Collider* Other = nullptr;
};
struct Collision {
  Collider* Other = nullptr;
  RigidBody* OtherBody = nullptr;  // none: the other one stands still
  Vec3 RelativeVelocity;           // of the other one at the first point, before the step
  Vec3 Impulse;                    // on the body that is told, newton seconds
  // The strongest one is the first.
  std::span<const ContactPoint> Contacts;
};

enum class ForceMode { Force, Acceleration, Impulse, VelocityChange };

class RigidBody : public Component {
  CLASS(RigidBody, Component)
 public:
  RigidBody();
  ~RigidBody() override;

  // Raised at the end of a physics step, in an order that depends only on the age of those who meet.
  Event<const Collision&> OnCollisionEnter, OnCollisionStay;
  Event<Collider&> OnCollisionExit;
  Event<Collider&> OnTriggerEnter, OnTriggerExit;  // with the trigger
  void EnterTriggersAgain();  // the next step tells of an exit and an entry for each that the body stands in

  float Mass() const { return m_Mass; }
  void SetMass(float mass);
  void SetDamping(float drag, float angularDrag);  // rates: 1 leaves 37 % of the speed after a second
  float Drag() const { return m_Drag; }
  float AngularDrag() const { return m_AngularDrag; }
  Vec3 CenterOfMass() const;  // in the object's space
  void SetCenterOfMass(const Vec3& center);
  void SetInertiaBox(const Vec3& size);  // the body turns like a box of this size, whatever its colliders are
  bool Kinematic() const { return m_Kinematic; }
  void SetKinematic(bool kinematic);  // moved by its object's pose alone, pushes others
  void SetGravity(bool on);
  void SetInterpolated(bool on) { m_Interpolate = on; }
  void SetFrozen(bool x, bool y, bool z);  // directions in which it doesn't move

  Vec3 Velocity() const;
  Vec3 AngularVelocity() const;
  void SetVelocity(const Vec3& velocity);
  void SetAngularVelocity(const Vec3& velocity);
  Vec3 VelocityAt(const Vec3& worldPoint) const;
  Vec3 WorldCenterOfMass() const;

  // Forces act in the next step. One that is no number or absurdly large is refused with a message.
  void AddForce(const Vec3& force, ForceMode mode = ForceMode::Force);
  void AddForceAt(const Vec3& force, const Vec3& worldPoint, ForceMode mode = ForceMode::Force);
  void AddTorque(const Vec3& torque, ForceMode mode = ForceMode::Force);

  bool Sleeping() const;
  void Wake();
  void Sleep();
  const std::vector<Collider*>& Colliders() const;  // solid ones
  const std::vector<WheelCollider*>& Wheels() const { return m_Wheels; }
  bool HangsOn(const RigidBody& other) const {  // itself included
    for (auto* body = this; body; body = body->m_Above)
      if (body == &other) return true;
    return false;
  }

 private:
  friend struct PhysicsScene;
  friend class Collider;
  friend class WheelCollider;
  friend class Joint;
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;
  void OnParentChanged() override;
  void OnPhysicsStep() override;
  void OnUpdate() override;
  bool Refuses(const Vec3& value, float speedChange, const char* what) const;
  void UpdateMass();
  bool HearsCollisions(bool isNew) const { return isNew ? !OnCollisionEnter.Empty() : !OnCollisionStay.Empty(); }

  float m_Mass = 1, m_Drag = 0, m_AngularDrag = 0.05f;
  bool m_Kinematic = false, m_UseGravity = true, m_Interpolate = false;
  std::optional<Vec3> m_CenterOfMass;
  Vec3 m_InertiaBox;

  std::unique_ptr<btCompoundShape> m_Compound;
  std::unique_ptr<btRigidBody> m_Body;
  std::vector<Collider*> m_Colliders;
  std::vector<WheelCollider*> m_Wheels;
  Vec3 m_Center;           // of mass, in the object's space
  Pose m_Last, m_Current;  // of the object, after the last two steps
  Vec3 m_SpeedBefore, m_SpinBefore;
  float m_Reach = 0.3f;  // how far it may move in a step before it could pass through something
  uint32_t m_Id = 0, m_PoseVersion = 0;
  int m_Depth = 0;
  RigidBody* m_Above = nullptr;  // that this one hangs on
  bool m_ShapeChanged = false, m_WheelsChanged = false, m_Placed = false;
};

}  // namespace engine
