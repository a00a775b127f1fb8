#pragma once
// An advert board that bursts when it is driven through. Its pieces fly, lie for a while, and vanish; from the pool it
// comes whole again.
#include "foundation/utility.h"
#include "foundation/world/physic_trigger.h"
#include "net/wire/game_event_records.h"
#include "vehicle/light_groups.h"

namespace Drav::Multiplayer::Client::GameEvents {

struct ObstacleVariant {  // one look
  CLASS(ObstacleVariant, void)
  int DefaultScore = 0;
  engine::Vec2 UvOffset;  // where it stands in the texture
};

class TargetSmashEventObstacle : public engine::Component {
  CLASS(TargetSmashEventObstacle, engine::Component)
 public:
  using OnCollect = std::function<void(TargetSmashEventObstacle&, bool isLocalPlayer)>;
  using OnRelease = std::function<void(TargetSmashEventObstacle&)>;  // when the player broke it and the pieces are gone

  bool IsDynamic = false;  // broken
  int Id = -1, Score = -1, IndexVariant = -1;

  void Init(int uniquePropId, std::function<bool(engine::Collider&)> isValidTarget, OnCollect onCollect,
            OnRelease onRelease);
  void UpdateState(const Common::GameEvents::EventProp& data);  // breaks it when somebody else has
  void TriggerEnter(engine::Collider& other);
  void Release();

  void SetScore(int score) { Score = std::max(score, 0); }
  void SetPose(const engine::Pose& pose) { Object().SetPose(pose); }
  void SetVariantByIndex(int index);
  int VariantsCount() const { return int(m_Variants.size()); }
  int GetDefaultScoreByIndexVariant(int cloneIndexVariant) const;
  int GetRandomVariantIndex() const;

  void ToStaticView(bool force);
  void ToDynamicView(std::function<void()> onEnd = {});
  bool WaitingLifeTime() const { return m_LifeTime.Running(); }

 private:
  void OnCreate() override;
  void Scatter(const engine::Vec3& velocity);
  engine::Routine WaitLifeTime(std::function<void()> onEnd);

  bool m_IgnoreTriggers = true, m_UseLifeTime = true;
  int m_LifeTimeSeconds = 5;
  std::vector<engine::Ref<engine::SceneObject>> m_StaticObjects, m_DynamicObjects;  // the whole board, and its pieces
  std::vector<ObstacleVariant> m_Variants;
  std::vector<Drav::VehicleManagment::MaterialData> m_Materials;  // that show the look
  engine::Ref<ColliderEvents> m_Collider;

  std::vector<TransformLocalData> m_DynamicTransformData;  // where the pieces begin
  engine::RoutineHandle m_LifeTime;
  std::function<bool(engine::Collider&)> m_IsValidTarget;
  OnCollect m_OnCollect;
  OnRelease m_OnRelease;
};

}  // namespace Drav::Multiplayer::Client::GameEvents
