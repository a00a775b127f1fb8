#include "level/events/score_events.h"

#include "level/drift_tracker.h"
#include "level/events/event_manager.h"
#include "platform/bridge/remote_config.h"

namespace Drav::Multiplayer::Client::GameEvents {

DriftEvent::DriftEvent()
    : ClientBaseEvent(
          {Const::UNQUIE_ID_EVENT_DRIFT, "key_drift_master", "key_drift_master_description", ChVariant::MariaTeresa}) {}

engine::Task<void> DriftEvent::InitializeAsync(EventManager& context) {
  m_DriftTracker = context.LevelManager->GetOrAddDriftTracker();
  return ClientBaseEvent::InitializeAsync(context);
}

void DriftEvent::StartEvent() {
  ClientBaseEvent::StartEvent();
  m_PreviousDriftScore = DriftScore();  // what a running drift has earned so far doesn't count
}

void DriftEvent::UpdateEvent() {
  m_Timer += engine::loop.Time.Delta;
  if (m_Timer <= Const::UPDATE_BY_TIMER_DRIFT_EVENT) return;
  m_Timer = 0;
  SendDriftScore();
}

int DriftEvent::DriftScore() const {
  bool runs = m_DriftTracker->IsDrifting || m_DriftTracker->IsDriftingTime;
  return engine::RoundToInt(m_DriftTracker->TotalScore) + (runs ? engine::RoundToInt(m_DriftTracker->CurrentScore) : 0);
}

void DriftEvent::SendDriftScore() {
  const int score = DriftScore(), gain = CalculateDelta(score, std::exchange(m_PreviousDriftScore, score));
  if (gain < 1) return;
  SetPayload(EventClientDataFlags::AddScore, int32_t(gain));
  TrySendPayload();
}

MegaCrashEvent::MegaCrashEvent()
    : ClientBaseEvent(
          {Const::UNQUIE_ID_EVENT_MEGA_CRASH, "key_mega_crash", "key_mega_crash_description", ChVariant::Andy}) {}

engine::Task<void> MegaCrashEvent::InitializeAsync(EventManager& context) {
  m_Environment = EntryPoint::Get<Drav::Gameplay::Environment::Environment>();
  m_PointPerCollision = RemoteConfig::Get(Const::RC_KEY_GE_EVENT_MEGA_CRASH_POINTS_PER_COLLISION,
                                          Const::RC_DEFAULT_GE_EVENT_MEGA_CRASH_POINTS_PER_COLLISION);
  return ClientBaseEvent::InitializeAsync(context);
}

void MegaCrashEvent::StartEvent() {
  ClientBaseEvent::StartEvent();
  m_WhileActive += Context->LevelManager->GetOrAddCollisionTracker().OnCollisionInitiated.Add(
      [this](engine::Collider* other) { OnCollisionInitiated(other); });
  if (!Arena()) return;  // not every level has one
  const engine::Vec3& middle = Arena()->Object().Position();
  Context->SetNavigationDestination(UniqueEventId(), {middle.x, 0, middle.z});
}

void MegaCrashEvent::Dispose() {
  Context->ClearNavigationDestination(UniqueEventId());
  ClientBaseEvent::Dispose();
}

const Drav::Gameplay::Environment::DerbyArenaTrigger* MegaCrashEvent::Arena() const {
  return m_Environment->DerbyTrigger.get();
}

void MegaCrashEvent::OnCollisionInitiated(const engine::Collider* other) {
  if (!Arena() || !FindOtherCar(other) || !Arena()->InDerby(&Context->LevelManager->SelectedVehicle->Object())) return;
  SetPayload(EventClientDataFlags::AddScore, int32_t(m_PointPerCollision));
  TrySendPayload();
}

}  // namespace Drav::Multiplayer::Client::GameEvents
