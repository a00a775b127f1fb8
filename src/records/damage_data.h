#pragma once
// One hit on a car, as its damage controller applies it and as it travels between players.
#include "engine/core/ref.h"
#include "engine/math/vector.h"

namespace engine {
class Component;
}

namespace Kiv {

struct DamageData {
  engine::Vec3 DamagePoint;                 // world position of the contact, metres
  engine::Vec3 DamageForce;                 // world vector of the hit, m/s
  engine::Vec3 SurfaceNormal;               // unit length or zero
  float MassFactor = 1;                     // below 1 when the other body is much lighter
  float DamageMultiplier = 1;               // 1 / number of contacts used from that collision
  engine::Ref<engine::Component> Obstacle;  // the other collider; never sent
  double Time = 0;                          // real seconds at which it struck; never sent
};

}  // namespace Kiv
