#pragma once
// The places of a level at which the players of a room start.
#include "foundation/world/physic_trigger.h"

namespace Multiplayer::Gameplay {

class MultiiplayerSpawnManager : public engine::Component {
  CLASS(MultiiplayerSpawnManager, engine::Component)
 public:
  engine::SceneObject* GetSpawnPoint() const;     // a free one by chance; none when all are taken
  engine::SceneObject* GetAnySpawnPoint() const;  // free or not
  bool IsAvailable(const engine::SceneObject* spawnPoint) const;

 protected:
  void OnStart() override;

 private:
  std::vector<engine::Ref<Drav::PhysicBoxTrigger>> m_SpawnPoints;
};

// Where the player begins, also when he plays alone: at `usual`, or outside the garage's door if he went in by it.
engine::Pose StartOr(const engine::Pose& usual);

}  // namespace Multiplayer::Gameplay
