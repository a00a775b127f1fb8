#pragma once
// Ties between two rigid bodies, or a body and the world. A joint stands on the object of one body and names the other.
// One that breaks raises OnBreak and is destroyed, so references to it read as none. Tied bodies pass through each
// other.
#include "engine/physics/rigid_body.h"

class btTypedConstraint;
struct btJointFeedback;

namespace engine {

class Joint : public Component {
  CLASS(Joint, Component)
 public:
  ~Joint() override;
  Ref<RigidBody> Connected;  // none: tied to the world
  Vec3 Anchor;               // in the own object's space
  Vec3 Axis = Vec3::Right;
  std::optional<Vec3> ConnectedAnchor;                  // in the other one's space; without it, where the anchor is now
  float BreakForce = INFINITY, BreakTorque = INFINITY;  // newtons, newton metres
  Event<> OnBreak;

  void Apply();  // to be called after changes of the fields; the bodies are tied as they stand now
  bool Uses(const RigidBody& body) const { return m_Own == &body || m_Other == &body; }

 protected:
  Joint();
  void OnEnable() override { Tie(); }  // ties two bodies again as they first were
  void OnDisable() override { Release(); }

  // Frames with x along the axis, in the spaces of the centres of mass.
  virtual std::unique_ptr<btTypedConstraint> Build(btRigidBody& own, btRigidBody& other, const Pose& ownFrame,
                                                   const Pose& otherFrame) = 0;
  virtual void BeforeStep(float seconds) {}
  btTypedConstraint* Constraint() const { return m_Constraint.get(); }
  RigidBody* Own() const { return m_Own; }
  RigidBody* Other() const { return m_Other; }

 private:
  friend struct PhysicsScene;
  void Tie();
  void Release();
  void AfterStep();

  bool Overloaded() const;

  std::unique_ptr<btTypedConstraint> m_Constraint;
  std::unique_ptr<btJointFeedback> m_Load;
  std::optional<Pose> m_Frame;  // in the space of the other body
  RigidBody *m_Own = nullptr, *m_Other = nullptr;
};

struct JointSpring {
  CLASS(JointSpring, void)
 public:
  float Force = 0, Damper = 0;  // N m per radian; N m s per radian
  float Target = 0;             // degrees
};

// Turns about its axis. The angle is the own body's turn since the joint was made, clockwise seen from the axis' tip.
class HingeJoint : public Joint {
  CLASS(HingeJoint, Joint)
 public:
  bool UseLimits = false, UseSpring = false;
  float MinLimit = 0, MaxLimit = 0, Bounciness = 0;  // degrees
  JointSpring Spring;
  float HingeAngle() const;  // degrees

 private:
  std::unique_ptr<btTypedConstraint> Build(btRigidBody& own, btRigidBody& other, const Pose& ownFrame,
                                           const Pose& otherFrame) override;
  void BeforeStep(float seconds) override;
};

enum class JointMotion : uint8_t { Locked, Limited, Free };
ENUM(JointMotion, Locked, Limited, Free)

class ConfigurableJoint : public Joint {
  CLASS(ConfigurableJoint, Joint)
 public:
  JointMotion XMotion = JointMotion::Free, YMotion = JointMotion::Free, ZMotion = JointMotion::Free;
  JointMotion AngularXMotion = JointMotion::Free, AngularYMotion = JointMotion::Free,
              AngularZMotion = JointMotion::Free;
  float LowAngularXLimit = 0, HighAngularXLimit = 0, AngularYLimit = 0, AngularZLimit = 0;  // degrees
  float LinearLimit = 0;             // metres, for limited motions
  void SetLinearLimit(float limit);  // also while the joint holds

 private:
  std::unique_ptr<btTypedConstraint> Build(btRigidBody& own, btRigidBody& other, const Pose& ownFrame,
                                           const Pose& otherFrame) override;
};

}  // namespace engine
