#include "level/world/triggers.h"

#include "engine/audio/audio.h"
#include "engine/text/localization.h"
#include "foundation/ui/toast.h"
#include "platform/statwell.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::Gameplay::Environment {

using Triggers::Trigger::GarageMarkerTrigger;

DESCRIBE(DerbyArenaTrigger) { FIELD(Trigger); }
DESCRIBE(OutOfWorldBoundsTrigger) {
  FIELDS(m_Curtain, m_Notice);
  FIELD(m_Splash).Optional();
}
DESCRIBE(GarageMarkerTrigger) {
  FIELD(m_AreaEffect).Optional();
  FIELD(m_TextWorldTitle).Optional();
  FIELD(m_Collider).Optional();
  FIELDS(m_Color);
}

static bool IsPlayers(const engine::Collider& collider) {
  return engine::Ref(EntryPoint::Get<LevelManager>())->IsPlayerVehicle(&collider);
}

void DerbyArenaTrigger::OnStart() {
  engine::Ref(EntryPoint::Get<Environment>())->SetDerbyTrigger(this);
  Trigger->OnTriggerEnter.Add(this, [](engine::Collider& other) {
    if (IsPlayers(other)) EnvironmentEvents::DerbyArenaEntered();
  });
  Trigger->OnTriggerExit.Add(this, [](engine::Collider& other) {
    if (IsPlayers(other)) EnvironmentEvents::DerbyArenaLeft();
  });
}
bool DerbyArenaTrigger::InDerby(const engine::SceneObject* transform) const {
  return Trigger->Bounds().Contains(transform->Position());
}

void OutOfWorldBoundsTrigger::OnStart() {
  for (auto* collider : Object().GetAllInChildren<engine::Collider>())
    collider->OnTriggerEnter.Add(this, [this](engine::Collider& other) {
      if (IsPlayers(other) && !m_Curtain->Object().ActiveSelf()) StartRoutine(BringBack());
    });
}

void OutOfWorldBoundsTrigger::Splash(Drav::VehicleManagment::Vehicle& vehicle) {
  engine::RigidBody& body = *vehicle.CarController->RB;
  m_Splash->SetPosition(vehicle.Object().Position() + body.Velocity() * 0.05f);
  body.SetVelocity(body.Velocity() * 0.2f);
  for (auto* drops : m_Splash->GetAllInChildren<engine::ParticleSystem>()) drops->Play(false);
  for (auto* sound : m_Splash->GetAllInChildren<engine::AudioSource>()) sound->Play();
}

engine::Routine OutOfWorldBoundsTrigger::BringBack() {
  constexpr float dark = 0.2f, opening = 0.4f;  // seconds
  const float closing = m_Splash ? 0.7f : 0.3f;
  auto& level = *EntryPoint::Get<LevelManager>();
  if (m_Splash) Splash(*level.SelectedVehicle);
  m_Curtain->Object().SetActive(true);
  for (float share = 0; share < 1; share += engine::loop.Time.UnscaledDelta / closing) {
    m_Curtain->SetAlpha(share * share * share);
    co_await engine::NextFrame();
  }
  m_Curtain->SetAlpha(1);
  level.Respawn();
  co_await engine::Delay(dark, engine::Clock::Unscaled);
  Toast::Show(m_Notice.ToString(), 3.f);
  for (float share = 1; share > 0; share -= engine::loop.Time.UnscaledDelta / opening) {
    m_Curtain->SetAlpha(share);
    co_await engine::NextFrame();
  }
  m_Curtain->Object().SetActive(false);
}

void Triggers::BaseComponentTriggerCore::OnStart() {
  const engine::Ref collider = Get<engine::Collider>();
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
  if (!success || !IsTarget(playerCollider)) return {true, true};
  const bool mayStay = !LevelManager::LostByLeaving(Leaving::Town).empty();
  EntryPoint::Get<LevelManager>()->AskToLeave(Leaving::Town, [] {
    StatwellSender::SendEvent("garage_enter_from_level");
    if (auto* level = EntryPoint::Get<LevelManager>()) level->LeaveLevel(false, true);
  });
  return {true, !mayStay};
}

}  // namespace Drav::Gameplay::Environment
