#pragma once
// Things in the street that react to cars: some fall over and stand up again later, some burst into loose pieces, some
// break off their place.
#include "engine/physics/rigid_body.h"
#include "foundation/layers.h"
#include "level/world/environment.h"

namespace engine {
ENUM(ForceMode, Force, Acceleration, Impulse, VelocityChange)
}

namespace Drav::Gameplay::Environment {

// Reports when the player's car hits it.
class BaseProp : public engine::Component {
  CLASS(BaseProp, engine::Component)
 public:
  std::string PropType;  // its name in the rules of quests
  Gameplay::Environment::Environment* Environment();
  virtual void CollisionEnter(const engine::Collision& hit);
  virtual void CollisionExit(engine::Collider& other);
  virtual bool IsValidCollision(const engine::Collider* other);  // true for the player's car

 protected:
  void OnStart() override;
  bool HasRoomAt(const engine::Vec3& place);  // false while a car is so near that the prop would push it
  engine::Ref<engine::RigidBody> m_Body;

 private:
  engine::Ref<Gameplay::Environment::Environment> m_Environment;
};

class DynamicProp : public BaseProp {
  CLASS(DynamicProp, BaseProp)
 public:
  bool SendEventCollision = false;  // also reports the hit before the prop falls
  bool IsKnockDown = false;
  double TimeRecoveryKnockDown = 0;  // game time at which it stands up again
  double TimeWhenRecovered = 0;
  engine::Vec3 InitialPosition;
  engine::Quat InitialRotation;

  void CollisionEnter(const engine::Collision& hit) override;
  virtual void SetInitialPositionAndRotation();
  virtual void TimePassed();

 protected:
  void OnStart() override;
  void OnPhysicsStep() override;
  void OnDestroy() override;
  float m_DelayToRecoveryKnockDown = 30;  // seconds
  bool m_StandsFirm = true;               // until something hits it; false for things that are stacked
};
class BarierProp : public DynamicProp {
  CLASS(BarierProp, DynamicProp)
};
class UrnProp : public DynamicProp {
  CLASS(UrnProp, DynamicProp)
};
class TireProp : public DynamicProp {
  CLASS(TireProp, DynamicProp)
};

class CompositeProp;

class CompositePropPart : public engine::Component {
  CLASS(CompositePropPart, engine::Component)
 public:
  void Init(CompositeProp& compositeProp);
  void Fracture(const engine::Vec3& force);
  void Recovery();

 private:
  float _multiplyFractureForce = 0.4f;
  engine::ForceMode _forceMode = engine::ForceMode::VelocityChange;
  engine::Ref<engine::RigidBody> _body;
  engine::Ref<CompositeProp> _compositeProp;
  engine::Vec3 _defaultLocalPosition;
  engine::Quat _defaultLocalRotation;
};

class CompositeProp : public DynamicProp {
  CLASS(CompositeProp, DynamicProp)
 public:
  bool IsFractured() const { return _isFractured; }
  void Init();
  void EnterCollisionPropPart(CompositePropPart& part, const engine::Collision& hit);
  void RecalculateTimes();
  void Recovery();
  void HideParts(bool hide);
  void CollisionEnter(const engine::Collision&) override {}
  void CollisionExit(engine::Collider&) override {}
  void TimePassed() override;

 protected:
  void OnStart() override;

 private:
  std::vector<engine::Ref<CompositePropPart>> _parts;  // by default all parts below it
  float _minVelocityForFractured = 5;                  // metres a second
  float _multiplierRecoveryVehicleVelocity = 0.8f;     // share of its speed that the car keeps
  float _delayToHideParts = 10, _delayToRecoveryParts = 30;
  bool _isFractured = false, _isHided = false;
  double _timeRecovery = 0, _timeHide = 0;
};

enum class LogicalOperator : uint8_t { And, Or };
ENUM(LogicalOperator, And, Or)

class DestructibleProp;

struct DestructiblePropDepends {
  CLASS(DestructiblePropDepends, void)
 public:
  LogicalOperator Operator = LogicalOperator::And;
  engine::Ref<DestructibleProp> Prop;
};

// Makes a prop fall when the props that carry it have fallen.
class DestructibleDependsHandler {
 public:
  explicit DestructibleDependsHandler(DestructibleProp& owner);
  void CheckDependencies();
  void RepairDependencies();
  void Dispose();

 private:
  DestructibleProp* Owner;
  engine::Connections m_Listeners;
};

class DestructibleProp : public engine::Component {
  CLASS(DestructibleProp, engine::Component)
 public:
  static constexpr int IGNORED_LAYER = Layers::World;
  bool IsDestructed = false;
  std::vector<DestructiblePropDepends> Depends;
  engine::Event<> OnDestruct, OnRepair;

  void Destruct() { TryDestruct(true); }
  bool TryDestruct(bool sendEvent);
  bool TryDestructWithExplosion(const engine::Vec3& center, float force, float radius);
  void Repair();

 protected:
  void OnStart() override;

 private:
  void Hit(const engine::Collision& hit);
  engine::Task<void> ReturnToPlace();

  float m_Mass = 1;
  bool m_Interpolation = true;  // while it flies
  bool m_UseExplosionForceWithCollision = false;
  float m_ExplosionForce = 10, m_ExplosionRadius = 5;
  engine::Vec3 _defaultLocalPosition;
  engine::Quat _defaultLocalRotation;
  engine::Ref<engine::SceneObject> m_DefaultParent;
  engine::Ref<engine::RigidBody> m_Body;
  std::unique_ptr<DestructibleDependsHandler> m_DependsHandler;
};

}  // namespace Drav::Gameplay::Environment
