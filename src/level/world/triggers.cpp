#include "level/world/triggers.h"

#include "data/constants.h"
#include "engine/text/localization.h"
#include "platform/statwell.h"

namespace Drav::Gameplay::Environment {

using Triggers::Trigger::GarageMarkerTrigger;

DESCRIBE(AreaEffect) { FIELDS(m_MaterialData); }
DESCRIBE(AutoAreaEffect) { FIELDS(m_Color); }
DESCRIBE(AreaEffectParticleSystem) { FIELDS(m_Particles); }
DESCRIBE(DerbyArenaTrigger) { FIELD(Trigger).Optional(); }
DESCRIBE(OutOfWorldBoundsTrigger) {}
DESCRIBE(GarageMarkerTrigger) {
  FIELD(m_AreaEffect).Optional();
  FIELD(m_TextWorldTitle).Optional();
  FIELD(m_Collider).Optional();
  FIELDS(m_Color);
}

void AreaEffect::SetColor(const engine::Color& color) {
  if (m_MaterialData.empty())
    if (auto* renderer = Get<engine::MeshRenderer>()) {
      Drav::VehicleManagment::MaterialData whole;
      whole.MeshRenderer = renderer;
      for (int i = 0; i < renderer->SlotCount(); ++i) whole.MaterialsIndexes.push_back(i);
      m_MaterialData.push_back(whole);
    }
  engine::PropertyBlock block;
  block.Set(GameConstants::SHADER_PROPERTIES_COLOR, color);
  for (const auto& part : m_MaterialData)
    for (int index : part.MeshRenderer ? part.MaterialsIndexes : std::vector<int>())
      part.MeshRenderer->SetPropertyBlock(block, index);
}

void AreaEffectParticleSystem::SetColor(const engine::Color& color) {
  for (auto& particles : m_Particles) {
    if (!particles) continue;
    particles->StartColor = color;
    if (!particles->IsPlaying()) continue;
    particles->Stop();
    particles->Clear();
    particles->Play();
  }
}

static bool IsPlayers(const engine::Collider& collider) {
  auto* level = EntryPoint::Get<LevelManager>();
  return level && level->IsPlayerVehicle(&collider);
}

void DerbyArenaTrigger::OnStart() {
  if (auto* environment = EntryPoint::Get<Environment>()) environment->SetDerbyTrigger(this);
  if (!Trigger) Trigger = Get<engine::Collider>();
  if (!Trigger) return;
  Trigger->OnTriggerEnter.Add(this, [](engine::Collider& other) {
    if (IsPlayers(other)) EnvironmentEvents::DerbyArenaEntered();
  });
  Trigger->OnTriggerExit.Add(this, [](engine::Collider& other) {
    if (IsPlayers(other)) EnvironmentEvents::DerbyArenaLeft();
  });
}
bool DerbyArenaTrigger::InDerby(const engine::SceneObject* transform) const {
  return Trigger && transform && Trigger->Bounds().Contains(transform->Position());
}

void OutOfWorldBoundsTrigger::OnStart() {
  for (auto* collider : Object().GetAllInChildren<engine::Collider>())
    collider->OnTriggerEnter.Add(this, [](engine::Collider& other) {
      if (IsPlayers(other)) EntryPoint::Get<LevelManager>()->Respawn();
    });
}

// ---- Marked places

void Triggers::BaseComponentTriggerCore::OnStart() {
  auto* collider = Get<engine::Collider>();
  if (!collider) return;
  collider->OnTriggerEnter.Add(this, [this](engine::Collider& other) { TriggerEnter(other); });
  collider->OnTriggerExit.Add(this, [this](engine::Collider& other) { TriggerExit(other); });
}
void Triggers::BaseComponentTriggerCore::Tell(const char* what, const std::string& who) const {
  engine::LogInfo("{}{}{}", Object().Name, what, who);
}

bool GarageMarkerTrigger::IsTarget(const engine::Collider& other) const { return IsPlayers(other); }
std::string GarageMarkerTrigger::GetTextWorldTitle() const { return engine::Translate("key_garage"); }

Kelto::InteractionSystem::InteractionData GarageMarkerTrigger::Interact(engine::Collider& playerCollider,
                                                                        bool success) {
  if (success && IsTarget(playerCollider)) {
    StatwellSender::SendEvent("garage_enter_from_level");
    EntryPoint::Get<LevelManager>()->LeaveLevel(false, true);
  }
  return {true, true};
}

}  // namespace Drav::Gameplay::Environment
