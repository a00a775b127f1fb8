#include "level/world/triggers.h"

#include "engine/text/localization.h"
#include "platform/statwell.h"

namespace Drav::Gameplay::Environment {

using Triggers::Trigger::GarageMarkerTrigger;
DESCRIBE(DerbyArenaTrigger) { FIELD(Trigger).Optional(); }
DESCRIBE(OutOfWorldBoundsTrigger) {}
DESCRIBE(GarageMarkerTrigger) {
  FIELD(m_AreaEffect).Optional();
  FIELD(m_TextWorldTitle).Optional();
  FIELD(m_Collider).Optional();
  FIELDS(m_Color);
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
