#pragma once
// Shapes that bodies and rays hit. A collider belongs to the nearest rigid body above it, or stands still in the world.
// The layer is its object's. Colliders of one body may be many; they act as one solid.
#include <memory>

#include "engine/physics/physics.h"
#include "engine/scene/scene.h"

class btCollisionObject;
class btCollisionShape;

namespace engine {

struct Collision;
class CollisionMesh;

class Collider : public Component {
  CLASS(Collider, Component)
 public:
  ~Collider() override;

  // A trigger stops nothing and tells what enters and leaves it. A collider that is switched off inside leaves it, too,
  // but nobody hears of one that is destroyed there.
  Event<Collider&> OnTriggerEnter, OnTriggerExit;
  // These tell of this collider alone, also when it stands still. Its body tells of all its colliders. An exit has no
  // contact points.
  Event<const Collision&> OnCollisionEnter, OnCollisionExit;

  bool IsTrigger() const { return m_IsTrigger; }
  void SetTrigger(bool trigger);
  RigidBody* Body() const;        // that it belongs to
  engine::Bounds Bounds() const;  // in the world; empty while it is switched off
  void Refresh();                 // after its object was moved within its body, or its fields were changed

  float Friction = 0.6f, Bounciness = 0;

 protected:
  struct Shape {
    std::unique_ptr<btCollisionShape> Form;
    Vec3 Center;                          // in the object's space, scaled
    std::shared_ptr<CollisionMesh> Mesh;  // whose triangles it has
  };
  Collider();
  void OnEnable() override;
  void OnDisable() override;
  void OnParentChanged() override;

 private:
  friend struct PhysicsScene;
  friend class RigidBody;
  virtual Shape BuildShape(const Vec3& scale, bool moving) = 0;

  bool m_IsTrigger = false, m_Pending = false;
  Shape m_Shape;
  std::unique_ptr<btCollisionObject> m_Object;  // of its own: it stands still or is a trigger
  RigidBody* m_Body = nullptr;
  uint32_t m_Id = 0, m_PoseVersion = 0;
  int m_Layer = 0;
};

class BoxCollider : public Collider {
  CLASS(BoxCollider, Collider)
 public:
  Vec3 Center, Size = Vec3::One;

 private:
  Shape BuildShape(const Vec3& scale, bool moving) override;
};

class SphereCollider : public Collider {
  CLASS(SphereCollider, Collider)
 public:
  Vec3 Center;
  float Radius = 0.5f;

 private:
  Shape BuildShape(const Vec3& scale, bool moving) override;
};

// Triangles to collide with, shared by all colliders that use them. Their order is clockwise seen from outside.
class CollisionMesh {
 public:
  CollisionMesh(std::vector<Vec3> vertices, std::vector<uint32_t> indices);  // refuses indices out of range
  ~CollisionMesh();
  const std::vector<Vec3>& Vertices() const { return m_Vertices; }
  const std::vector<uint32_t>& Indices() const { return m_Indices; }
  void Prepare();  // sorts the triangles for searches now; else the first collider that stands still does

 private:
  friend class MeshCollider;
  struct Built;
  std::vector<Vec3> m_Vertices;
  std::vector<uint32_t> m_Indices;
  std::unique_ptr<Built> m_Built;  // on first use
};

// A component that holds a mesh implements this, so that a mesh collider on the same object can take it.
class ICollisionMeshSource {
 public:
  virtual ~ICollisionMeshSource() = default;
  virtual std::shared_ptr<CollisionMesh> GetCollisionMesh() = 0;
};

// On moving bodies, or when `Convex` is set, it is the convex hull of its mesh, reduced to a few dozen corners.
class MeshCollider : public Collider {
  CLASS(MeshCollider, Collider)
 public:
  bool Convex = false;
  const std::shared_ptr<CollisionMesh>& Mesh() const { return m_Mesh; }
  void SetMesh(std::shared_ptr<CollisionMesh> mesh);

 private:
  Shape BuildShape(const Vec3& scale, bool moving) override;
  std::shared_ptr<CollisionMesh> m_Mesh;
};

}  // namespace engine
