#pragma once
// A trailer that stands somewhere in the town, and tells a driver who is near enough how he takes it along. It is only
// there where one plays alone: others in a room wouldn't see it move.
#include "engine/physics/collider.h"

namespace Drav::Gameplay::Environment {

class Trailer : public engine::Component {
  CLASS(Trailer, engine::Component)
 protected:
  void OnStart() override;

 private:
  engine::Ref<engine::Collider> m_Reach;
};

}  // namespace Drav::Gameplay::Environment
