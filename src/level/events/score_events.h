#pragma once
// The events that give points for what players do anyway, and place nothing in the level.
#include "level/events/client_base_event.h"
#include "level/world/triggers.h"

namespace Drav::Gameplay::Drift {
class VehicleDriftTracker;
}

namespace Drav::Multiplayer::Client::GameEvents {

// Reports twice a second by how much the player's drift score has grown.
class DriftEvent final : public ClientBaseEvent {
 public:
  DriftEvent();
  engine::Task<void> InitializeAsync(EventManager& context) override;
  void StartEvent() override;
  void UpdateEvent() override;

 private:
  int DriftScore() const;
  void SendDriftScore();
  static int CalculateDelta(int currentScore, int previousScore) { return std::max(currentScore - previousScore, 0); }

  engine::Ref<Drav::Gameplay::Drift::VehicleDriftTracker> m_DriftTracker;
  int m_PreviousDriftScore = 0;
  float m_Timer = 0;
};

// Leads to the derby arena, and reports each car that the player rams in it.
class MegaCrashEvent final : public ClientBaseEvent {
 public:
  MegaCrashEvent();
  engine::Task<void> InitializeAsync(EventManager& context) override;
  void StartEvent() override;
  void Dispose() override;

 private:
  const Drav::Gameplay::Environment::DerbyArenaTrigger* Arena() const;
  void OnCollisionInitiated(const engine::Collider* other);

  engine::Ref<Drav::Gameplay::Environment::Environment> m_Environment;
  int m_PointPerCollision = 0;
};

}  // namespace Drav::Multiplayer::Client::GameEvents
