/*
 * Answers questions about the physical world: rays, swept spheres and overlaps. The public queries
 * flush pending colliders first, then hand Bullet a callback that filters and gathers. QueryFilter
 * works in two stages: Wants drops whole objects before any exact test, and Accepts checks the
 * single collider that was hit. Rays go through RayWalk, which cuts lone boxes itself and leaves
 * other shapes to Bullet. The fraction that a callback returns tells the search how far along the
 * way it still has to look.
 */
#include "engine/physics/physics.h"

#include "engine/physics/physics_scene.h"

namespace engine {
namespace {

// Tells which colliders count; all queries use it.
struct QueryFilter {
  // A reference, so the options have to outlive the callback that holds this filter.
  const RayOptions& Options;
  float LightestMass = 0;  // lighter bodies are passed by
  // Set by Accepts and read by the callbacks right after it.
  Collider* Found = nullptr;

  // Judges an object by its group bits, its kind and its body, before its shape is looked at.
  // Triggers are known by their lack of contact response.
  bool Wants(const btBroadphaseProxy* proxy) const {
    if (!(uint32_t(proxy->m_collisionFilterGroup) & Options.Layers)) return false;
    auto* object = static_cast<const btCollisionObject*>(proxy->m_clientObject);
    if (!Options.Triggers && !object->hasContactResponse()) return false;
    RigidBody* body = PhysicsScene::BodyOf(object);
    // A trigger has an object of its own even when it belongs to a body, so one that hangs on the
    // ignored body must be found through its collider. IsOwnTrigger reads Options.Ignored
    // unchecked; the first half of this test keeps it from being called without one.
    if (!body) return !(Options.Ignored && !object->hasContactResponse()) || !IsOwnTrigger(object);
    // Kinematic bodies count whatever their mass, as a hit doesn't push them away.
    if (body->Mass() < LightestMass && !body->Kinematic()) return false;
    return !Options.Ignored || !body->HangsOn(*Options.Ignored);
  }
  bool IsOwnTrigger(const btCollisionObject* object) const {
    RigidBody* body = PhysicsScene::AttachedBody(*static_cast<Collider*>(object->getUserPointer()));
    return body && body->HangsOn(*Options.Ignored);
  }
  // The colliders of one body may lie on different layers.
  bool Accepts(const btCollisionObject* object, int child) {
    Found = PhysicsScene::ColliderAt(object, child);
    return Found && LayerBit(Found->Object().Layer) & Options.Layers;
  }
};

struct RayCallback : btCollisionWorld::RayResultCallback {
  QueryFilter Filter;
  // References to the caller's vectors, which must live as long as the callback.
  const Vec3 &From, &Way;  // Way: the whole ray
  float Length;
  std::span<RayHit> Hits;
  size_t Count = 0;

  RayCallback(const RayOptions& options, const Vec3& from, const Vec3& way, float length, std::span<RayHit> hits)
      : Filter{options}, From(from), Way(way), Length(length), Hits(hits) {}
  bool needsCollision(btBroadphaseProxy* proxy) const override { return Filter.Wants(proxy); }

  // Keeps the nearest hits, sorted by distance, and returns the fraction beyond which further hits
  // are of no use.
  btScalar addSingleResult(btCollisionWorld::LocalRayResult& result, bool normalInWorldSpace) override {
    int index = result.m_localShapeInfo ? result.m_localShapeInfo->m_triangleIndex : -1;
    const btCollisionObject* object = result.m_collisionObject;
    // A refused hit must not shorten the ray, or it would hide what lies behind it.
    if (!Filter.Accepts(object, index)) return m_closestHitFraction;
    btVector3 normal = result.m_hitNormalLocal;
    if (!normalInWorldSpace) normal = object->getWorldTransform().getBasis() * normal;
    // In a compound the index names the child shape and not a triangle, so it isn't passed on.
    RayHit hit{From + Way * result.m_hitFraction, Normalized(FromBullet(normal)),
               Length * result.m_hitFraction,     Filter.Found,
               PhysicsScene::BodyOf(object),      object->getCollisionShape()->isCompound() ? -1 : index};
    // With room for one hit no sorting is needed: what is reported lies no farther than the hit
    // before, so it replaces it.
    if (Hits.size() == 1) {
      Hits[0] = hit;
      Count = 1;
      return m_closestHitFraction = result.m_hitFraction;
    }
    // Insertion from the back. With three places holding 2, 5 and 9, a hit at 4 goes to index 1, 5
    // moves to the last place and 9 drops out.
    size_t at = Count;
    while (at > 0 && Hits[at - 1].Distance > hit.Distance) --at;
    if (at == Hits.size()) return m_closestHitFraction;
    Count = std::min(Count + 1, Hits.size());
    for (size_t i = Count - 1; i > at; --i) Hits[i] = Hits[i - 1];
    Hits[at] = hit;
    // The ray may be shortened only once the buffer is full; before that, farther hits are still
    // wanted. In the example it now ends at distance 5.
    if (Count == Hits.size()) m_closestHitFraction = Hits[Count - 1].Distance / Length;
    return m_closestHitFraction;
  }
};

// Walks the objects along a ray. Standing boxes are cut exactly: Bullet's general method is off by centimetres on a box
// as large as a car park, and slower.
struct RayWalk : btBroadphaseRayCallback {
  RayCallback& Result;
  btTransform From, To;

  // Fills in what Bullet's broadphase expects of a ray callback. The way must not be zero, as it
  // is normalized here; a single zero component gets a huge inverse instead of a division by zero.
  RayWalk(RayCallback& result, const btVector3& from, const btVector3& to)
      : Result(result), From(btQuaternion::getIdentity(), from), To(btQuaternion::getIdentity(), to) {
    btVector3 way = to - from, direction = way.normalized();
    for (int i = 0; i < 3; ++i) {
      m_rayDirectionInverse[i] = direction[i] == 0 ? BT_LARGE_FLOAT : 1 / direction[i];
      m_signs[i] = m_rayDirectionInverse[i] < 0;
    }
    // The direction has unit length, so the limit is the length of the ray.
    m_lambda_max = way.length();
  }

  bool process(const btBroadphaseProxy* proxy) override {
    // Nothing can be nearer than a hit at the very start.
    if (Result.m_closestHitFraction == 0) return false;
    if (!Result.needsCollision(const_cast<btBroadphaseProxy*>(proxy))) return true;
    auto* object = static_cast<btCollisionObject*>(proxy->m_clientObject);
    const btCollisionShape* shape = object->getCollisionShape();
    // This holds for boxes that are an object's whole shape; those within a compound go to Bullet.
    if (shape->getShapeType() == BOX_SHAPE_PROXYTYPE)
      CutBox(*object, *static_cast<const btBoxShape*>(shape));
    else
      btCollisionWorld::rayTestSingle(From, To, object, shape, object->getWorldTransform(), Result);
    return true;
  }

  // Cuts the ray with the three pairs of faces in the box's own space. Each pair gives a stretch
  // of the ray, and the box is hit where all three overlap. With half extent 1, a start at x = -5
  // and a way of 10, the stretch in x runs from 0.4 to 0.6.
  void CutBox(btCollisionObject& object, const btBoxShape& box) {
    btTransform place = object.getWorldTransform();
    btVector3 from = place.invXform(From.getOrigin()), way = place.invXform(To.getOrigin()) - from;
    btVector3 half = box.getHalfExtentsWithMargin();
    // Starting with the closest hit so far drops boxes that lie behind it.
    float enter = -1, leave = Result.m_closestHitFraction;
    int side = -1;
    for (int i = 0; i < 3; ++i) {
      // A ray parallel to these faces would divide by zero. It misses if it runs outside them;
      // otherwise they set no bound.
      if (way[i] == 0) {
        if (std::abs(from[i]) > half[i]) return;
        continue;
      }
      float near = (-std::copysign(half[i], way[i]) - from[i]) / way[i];
      float far = (std::copysign(half[i], way[i]) - from[i]) / way[i];
      // The face that is entered last is the one that is hit, so its axis gives the normal.
      if (near > enter) {
        enter = near;
        side = i;
      }
      leave = std::min(leave, far);
    }
    // A negative entry means that the ray starts inside the box or beyond it, and neither is a
    // hit. Entering after leaving means that it passes by.
    if (side < 0 || enter < 0 || enter > leave) return;
    btVector3 normal(0, 0, 0);
    normal[side] = way[side] > 0 ? -1 : 1;
    btCollisionWorld::LocalRayResult hit(&object, nullptr, normal, enter);
    // The normal is in the box's space; false has the callback turn it into the world.
    Result.addSingleResult(hit, false);
  }
};

// Neither flushes nor checks its input, so that is up to the callers.
void WalkRay(btCollisionWorld& world, const Vec3& from, const Vec3& way, RayCallback& result) {
  RayWalk walk(result, ToBullet(from), ToBullet(from + way));
  world.getBroadphase()->rayTest(walk.From.getOrigin(), walk.To.getOrigin(), walk);
}

struct SweepCallback : btCollisionWorld::ConvexResultCallback {
  QueryFilter Filter;
  RayHit& Hit;
  float Length;
  bool Found = false;
  SweepCallback(const RayOptions& options, RayHit& hit, float length) : Filter{options}, Hit(hit), Length(length) {}
  bool needsCollision(btBroadphaseProxy* proxy) const override { return Filter.Wants(proxy); }
  // Overwrites the hit whenever a nearer one comes, so the last one written is the nearest. The
  // caller's hit stays untouched if nothing is found.
  btScalar addSingleResult(btCollisionWorld::LocalConvexResult& result, bool normalInWorldSpace) override {
    int index = result.m_localShapeInfo ? result.m_localShapeInfo->m_triangleIndex : -1;
    const btCollisionObject* object = result.m_hitCollisionObject;
    if (!Filter.Accepts(object, index)) return m_closestHitFraction;
    btVector3 normal = result.m_hitNormalLocal;
    if (!normalInWorldSpace) normal = object->getWorldTransform().getBasis() * normal;
    // The point is used as it comes, without a transform; only the normal may need turning.
    // Triangle keeps its default of -1.
    Hit = {FromBullet(result.m_hitPointLocal), FromBullet(normal), Length * result.m_hitFraction, Filter.Found,
           PhysicsScene::BodyOf(object)};
    Found = true;
    return m_closestHitFraction = result.m_hitFraction;
  }
};

struct OverlapCallback : btCollisionWorld::ContactResultCallback {
  QueryFilter Filter;
  std::span<Collider*> Found;
  size_t Count = 0;
  OverlapCallback(const RayOptions& options, std::span<Collider*> found) : Filter{options}, Found(found) {}
  bool needsCollision(btBroadphaseProxy* proxy) const override { return Filter.Wants(proxy); }
  btScalar addSingleResult(btManifoldPoint& point, const btCollisionObjectWrapper* a, int, int indexA,
                           const btCollisionObjectWrapper* b, int, int indexB) override {
    // The probe has no user pointer, which tells it from the objects of the world. Bullet may pass
    // the two in either order.
    bool probeFirst = a->getCollisionObject()->getUserPointer() == nullptr;
    const btCollisionObject* object = (probeFirst ? b : a)->getCollisionObject();
    // Bullet also reports points where the shapes are merely close; a positive distance is such a
    // gap.
    if (point.getDistance() > 0 || !Filter.Accepts(object, probeFirst ? indexB : indexA)) return 0;
    // One collider can yield several contact points but is listed once. When the buffer is full,
    // further colliders are dropped.
    if (Count < Found.size() &&
        std::find(Found.begin(), Found.begin() + ptrdiff_t(Count), Filter.Found) == Found.begin() + ptrdiff_t(Count))
      Found[Count++] = Filter.Found;
    return 0;
  }
};

size_t OverlapWith(btCollisionShape& shape, const Pose& pose, std::span<Collider*> found, const RayOptions& options) {
  PhysicsScene& scene = PhysicsScene::Get();
  scene.Flush();
  // The probe is never added to the world, so it can live on the stack and leaves nothing behind.
  btCollisionObject probe;
  probe.setCollisionShape(&shape);
  probe.setWorldTransform(ToBullet(pose));
  OverlapCallback callback(options, found);
  scene.World.contactTest(&probe, callback);
  return callback.Count;
}

}  // namespace

size_t Physics::RaycastAll(const Vec3& origin, const Vec3& direction, float distance, std::span<RayHit> hits,
                           const RayOptions& options) {
  Vec3 way = Normalized(direction) * distance;
  // Values that are no numbers must not reach Bullet, and a way of zero has no direction to
  // normalize.
  if (!Finite(origin) || !Finite(way) || way == Vec3{} || hits.empty()) return 0;
  PhysicsScene& scene = PhysicsScene::Get();
  scene.Flush();
  RayCallback callback(options, origin, way, distance, hits);
  WalkRay(scene.World, origin, way, callback);
  return callback.Count;
}

bool Physics::Raycast(const Vec3& origin, const Vec3& direction, float distance, RayHit& hit,
                      const RayOptions& options) {
  // A buffer of one takes the short path in RayCallback, which ends the ray at each nearer hit.
  return RaycastAll(origin, direction, distance, std::span(&hit, 1), options) > 0;
}

bool Physics::SphereCast(const Vec3& origin, float radius, const Vec3& direction, float distance, RayHit& hit,
                         const RayOptions& options) {
  Vec3 way = Normalized(direction) * distance;
  if (!Finite(origin) || !Finite(way) || way == Vec3{}) return false;
  PhysicsScene& scene = PhysicsScene::Get();
  scene.Flush();
  btSphereShape sphere(radius);
  SweepCallback callback(options, hit, distance);
  scene.World.convexSweepTest(&sphere, ToBullet(Pose{origin}), ToBullet(Pose{origin + way}), callback);
  return callback.Found;
}

size_t Physics::OverlapSphere(const Vec3& center, float radius, std::span<Collider*> found, const RayOptions& options) {
  btSphereShape sphere(radius);
  return OverlapWith(sphere, {center}, found, options);
}
// Bullet takes half extents: a size of (2, 4, 6) becomes (1, 2, 3).
size_t Physics::OverlapBox(const Pose& pose, const Vec3& size, std::span<Collider*> found, const RayOptions& options) {
  btBoxShape box(ToBullet(size * 0.5f));
  return OverlapWith(box, pose, found, options);
}

// The direction must have unit length here, as it isn't normalized and hit.Distance is reckoned
// from the given distance. Pending colliders aren't flushed, and zero or broken values aren't
// caught.
bool PhysicsScene::CastWheelRay(const RigidBody& body, const Vec3& from, const Vec3& direction, float distance,
                                RayHit& hit) {
  Vec3 way = direction * distance;
  RayOptions options{.Layers = MaskOf(body), .Ignored = &body};
  RayCallback callback(options, from, way, distance, std::span(&hit, 1));
  // With a body of 1200 kg the ray passes through others under 120 kg, unless they are kinematic.
  callback.Filter.LightestMass = body.Mass() * 0.1f;  // loose plates and cones don't carry a car
  WalkRay(World, from, way, callback);
  return callback.Count > 0;
}

}  // namespace engine
