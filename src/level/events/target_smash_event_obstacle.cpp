#include "level/events/target_smash_event_obstacle.h"

#include "engine/core/random.h"
#include "records/shader_names.h"

namespace Drav::Multiplayer::Client::GameEvents {

using engine::Vec3;

DESCRIBE(ObstacleVariant) { FIELDS(DefaultScore, UvOffset); }
DESCRIBE(TargetSmashEventObstacle) {
  FIELDS(m_IgnoreTriggers, m_UseLifeTime, m_LifeTimeSeconds, m_StaticObjects, m_DynamicObjects);
  FIELDS(m_Variants, m_Materials, m_Collider);
}

static void SwitchAll(const std::vector<engine::Ref<engine::SceneObject>>& objects, bool active) {
  for (const auto& object : objects) object->SetActive(active);
}

void TargetSmashEventObstacle::OnCreate() {
  m_Collider->IgnoreTriggers = m_IgnoreTriggers;
  m_Collider->OnTriggerEnterEvent.Add(this, &TargetSmashEventObstacle::TriggerEnter);
  for (const auto& piece : m_DynamicObjects) m_DynamicTransformData.emplace_back(*piece);
}

void TargetSmashEventObstacle::Init(int uniquePropId, std::function<bool(engine::Collider&)> isValidTarget,
                                    OnCollect onCollect, OnRelease onRelease) {
  Id = uniquePropId;
  SetVariantByIndex(m_Variants.empty() ? -1 : uniquePropId % VariantsCount());
  ToStaticView(true);
  m_IsValidTarget = std::move(isValidTarget);
  m_OnCollect = std::move(onCollect);
  m_OnRelease = std::move(onRelease);
}

void TargetSmashEventObstacle::Release() {
  Id = Score = IndexVariant = -1;
  m_IsValidTarget = {};
  m_OnCollect = {};
  m_OnRelease = {};
}

void TargetSmashEventObstacle::SetVariantByIndex(int index) {
  IndexVariant = index;
  if (index < 0 || index >= VariantsCount()) return;
  const engine::Vec2 offset = m_Variants[size_t(index)].UvOffset;
  engine::PropertyBlock block;
  block.Set(GameConstants::SHADER_PROPERTIES_MAINTEX_TILING_OFFSET, engine::Vec4{1, 1, offset.x, offset.y});
  for (const auto& part : m_Materials)
    for (int slot : part.MaterialsIndexes) part.MeshRenderer->SetPropertyBlock(block, slot);
}

int TargetSmashEventObstacle::GetDefaultScoreByIndexVariant(int cloneIndexVariant) const {
  return m_Variants.empty() ? 0
                            : m_Variants[size_t(std::clamp(cloneIndexVariant, 0, VariantsCount() - 1))].DefaultScore;
}
int TargetSmashEventObstacle::GetRandomVariantIndex() const { return engine::random.Range(0, VariantsCount()); }

void TargetSmashEventObstacle::TriggerEnter(engine::Collider& other) {
  if (IsDynamic || !m_IsValidTarget || !m_IsValidTarget(other)) return;
  ToDynamicView([this] {
    if (m_OnRelease) m_OnRelease(*this);
  });
  Scatter(other.Object().GetInParents<engine::RigidBody>()->Velocity());
  m_OnCollect(*this, true);
}

void TargetSmashEventObstacle::UpdateState(const Common::GameEvents::EventProp& data) {
  if (IsDynamic || data.UniquePropId != Id || !data.GetFlagValue<bool>(Common::GameEvents::EventPropFlags::IsDestroyed))
    return;
  ToDynamicView();
  Scatter({});  // the other car is past it by now
  m_OnCollect(*this, false);
}

// A little faster than the car, so that they fly ahead of it instead of stopping it.
void TargetSmashEventObstacle::Scatter(const Vec3& velocity) {
  auto any = [](float most) { return engine::random.Range(-most, most); };
  for (const auto& piece : m_DynamicObjects) {
    if (!piece->Active()) continue;
    const engine::Ref body = piece->Get<engine::RigidBody>();
    body->SetVelocity(velocity * 1.15f + Vec3{any(3), engine::random.Range(3.f, 6.f), any(3)});
    body->SetAngularVelocity({any(6), any(3), any(6)});
  }
}

void TargetSmashEventObstacle::ToStaticView(bool force) {
  if (!std::exchange(IsDynamic, false) && !force) return;
  m_LifeTime.Stop();
  SwitchAll(m_StaticObjects, true);
  SwitchAll(m_DynamicObjects, false);
  m_Collider->Object().SetActive(true);
  for (size_t i = 0; i < m_DynamicTransformData.size(); ++i) m_DynamicTransformData[i].ApplyTo(*m_DynamicObjects[i]);
}

void TargetSmashEventObstacle::ToDynamicView(std::function<void()> onEnd) {
  if (std::exchange(IsDynamic, true)) return;
  m_Collider->Object().SetActive(false);
  SwitchAll(m_StaticObjects, false);
  SwitchAll(m_DynamicObjects, true);
  if (m_UseLifeTime)
    m_LifeTime = StartRoutine(WaitLifeTime(std::move(onEnd)));
  else if (onEnd)
    onEnd();
}

engine::Routine TargetSmashEventObstacle::WaitLifeTime(std::function<void()> onEnd) {
  co_await engine::Delay(m_LifeTimeSeconds);
  SwitchAll(m_DynamicObjects, false);
  if (onEnd) onEnd();
}

}  // namespace Drav::Multiplayer::Client::GameEvents
