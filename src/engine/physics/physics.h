#pragma once
// The physical world: which layers meet, and questions about what stands where. It steps inside World::Frame, after the
// physics hooks of all components. Main thread only.
#include <cstdint>
#include <span>

#include "engine/math/rotation.h"

namespace engine {

class Collider;
class RigidBody;

constexpr uint32_t AllLayers = ~0u;
constexpr uint32_t LayerBit(int layer) { return 1u << layer; }

struct RayHit {
  Vec3 Point, Normal;
  float Distance = 0;
  engine::Collider* Collider = nullptr;
  RigidBody* Body = nullptr;  // none: the collider stands still
  int Triangle = -1;          // of a mesh collider
};

struct RayOptions {
  uint32_t Layers = AllLayers;
  bool Triggers = false;               // hit triggers, too
  const RigidBody* Ignored = nullptr;  // this body and those that hang on it
};

class Physics {
 public:
  Vec3 Gravity{0, -9.81f, 0};

  void SetLayersCollide(int a, int b, bool collide);
  bool LayersCollide(int a, int b) const { return m_Matrix[a] >> b & 1; }

  // The direction needs no unit length. A ray that starts inside a solid doesn't hit it.
  bool Raycast(const Vec3& origin, const Vec3& direction, float distance, RayHit& hit, const RayOptions& options = {});
  // Fills the buffer with the nearest hits, in order, and tells how many there are.
  size_t RaycastAll(const Vec3& origin, const Vec3& direction, float distance, std::span<RayHit> hits,
                    const RayOptions& options = {});
  bool SphereCast(const Vec3& origin, float radius, const Vec3& direction, float distance, RayHit& hit,
                  const RayOptions& options = {});
  size_t OverlapSphere(const Vec3& center, float radius, std::span<Collider*> found, const RayOptions& options = {});
  size_t OverlapBox(const Pose& pose, const Vec3& size, std::span<Collider*> found, const RayOptions& options = {});

  void Step(float seconds);  // called by the frame
  int NearPairs() const;     // of shapes that are close enough to be tested in each step: what a step costs

 private:
  friend struct PhysicsScene;
  uint32_t m_Matrix[32] = {~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u,
                           ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u};
};
extern Physics physics;

}  // namespace engine
