#pragma once
// The stage in the world that offers the lowrider game.
#include "level/interaction.h"

namespace Drav::Gameplay::LowriderGame {

class LowriderTrigger : public engine::Component, public Kelto::InteractionSystem::IInteraction {
  CLASS(LowriderTrigger, engine::Component)
 public:
  bool PrepareInteraction(engine::Collider& playerCollider) override;
  Kelto::InteractionSystem::InteractionData Interact(engine::Collider& playerCollider, bool success) override;

 private:
  void OnStart() override;
  void SetOpen(bool open);
};

}  // namespace Drav::Gameplay::LowriderGame
