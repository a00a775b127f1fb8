/*
 * Turns collider components into Bullet shapes. A change only marks the collider as pending and
 * queues it with the physics scene; reading its body or bounds flushes that queue first, so
 * callers see the state after their last change. BuildShape gives the scaled form of a box, sphere
 * or mesh. Colliders of one mesh share its search tree and its hull through CollisionMesh, and the
 * edges between triangles are worked out for one triangle at a time, when LearnEdges is called for
 * it.
 */
#include "engine/physics/collider.h"

#include <BulletCollision/CollisionDispatch/btInternalEdgeUtility.h>
#include <BulletCollision/CollisionShapes/btShapeHull.h>

#include "engine/physics/physics_scene.h"

namespace engine {

DESCRIBE(Collider) { FIELDS(m_IsTrigger, Friction, Bounciness); }
DESCRIBE(BoxCollider) { FIELDS(Center, Size); }
DESCRIBE(SphereCollider) { FIELDS(Center, Radius); }
DESCRIBE(MeshCollider) { FIELD(Convex); }

// Defined here because the header only declares the Bullet types that the unique pointers have to
// delete.
Collider::Collider() = default;
Collider::~Collider() = default;

void Collider::OnEnable() { Refresh(); }
void Collider::OnDisable() { PhysicsScene::Get().Detach(*this); }
void Collider::OnParentChanged() { Refresh(); }

// The flag keeps a collider from being queued twice. One that isn't running is left out; OnEnable
// queues it later, with the fields it has then.
void Collider::Refresh() {
  if (!Running() || m_Pending) return;
  m_Pending = true;
  PhysicsScene::Get().Pending.push_back(this);
}

void Collider::SetTrigger(bool trigger) {
  if (m_IsTrigger == trigger) return;
  m_IsTrigger = trigger;
  Refresh();
}

RigidBody* Collider::Body() const {
  if (m_Pending) PhysicsScene::Get().Flush();
  return m_Body;
}

Bounds Collider::Bounds() const {
  if (m_Pending) PhysicsScene::Get().Flush();
  if (!m_Shape.Form) return {};
  const SceneObject& object = Object();
  btVector3 low, high;
  // The centre is already scaled, so it is only turned and moved: a Center of 1 at scale 2 is
  // stored as 2.
  m_Shape.Form->getAabb(
      ToBullet(engine::Pose{object.Position() + object.Rotation() * m_Shape.Center, object.Rotation()}), low, high);
  return {FromBullet(low), FromBullet(high)};
}

static Vec3 Positive(const Vec3& v) { return {std::abs(v.x), std::abs(v.y), std::abs(v.z)}; }

Collider::Shape BoxCollider::BuildShape(const Vec3& scale, bool) {
  // A negative scale mirrors the centre but must not make an extent negative: Size 2 at scale -3
  // has half extent 3. The floor of 0.005 gives a flat box some thickness.
  Vec3 half = Positive(Size * scale) * 0.5f;
  half = {std::max(half.x, 0.005f), std::max(half.y, 0.005f), std::max(half.z, 0.005f)};
  return {std::make_unique<btBoxShape>(ToBullet(half)), Center * scale};
}

Collider::Shape SphereCollider::BuildShape(const Vec3& scale, bool) {
  // Bullet's sphere has one radius, so the largest axis decides: Radius 0.5 at scale (1, 2, 3)
  // becomes 1.5.
  Vec3 s = Positive(scale);
  return {std::make_unique<btSphereShape>(std::max(Radius * std::max({s.x, s.y, s.z}), 0.005f)), Center * scale};
}

namespace {

constexpr float Skin = 0.01f;

// A town has a quarter of a million triangles, and bodies slide over a few hundred: only those get their edges.
class TriangleTree : public btBvhTriangleMeshShape {
 public:
  TriangleTree(btTriangleIndexVertexArray& triangles, const std::vector<Vec3>& vertices,
               const std::vector<uint32_t>& indices)
      : btBvhTriangleMeshShape(&triangles, true), m_Vertices(vertices), m_Indices(indices) {
    setMargin(Skin);
    // The shape keeps this pointer, so edges learnt later count without building the tree again.
    setTriangleInfoMap(&m_Edges);
  }

  // Builds a small mesh of the triangle and its neighbours, has Bullet work out the edges of that,
  // and copies the triangle's entry into the map of the whole tree.
  void LearnEdges(int triangle) {
    if (m_Edges.find(triangle)) return;
    Neighbours around(triangle);
    for (int i = 0; i < 3; ++i) around.Corners[i] = ToBullet(m_Vertices[m_Indices[size_t(triangle * 3 + i)]]);
    // The triangle goes in first, so that it has index 0 in the patch, where the result is looked
    // up.
    around.Mesh.addTriangle(around.Corners[0], around.Corners[1], around.Corners[2]);
    btVector3 low = around.Corners[0], high = low, margin(Skin, Skin, Skin);
    for (const btVector3& corner : around.Corners) {
      low.setMin(corner);
      high.setMax(corner);
    }
    processAllTriangles(&around, low - margin, high + margin);
    btBvhTriangleMeshShape patch(&around.Mesh, false);
    btTriangleInfoMap edges;
    btGenerateInternalEdgeInfo(&patch, &edges);
    const btTriangleInfo* own = edges.find(0);
    // A triangle without a result gets a blank entry, so that the test at the top ends the next
    // call for it.
    m_Edges.insert(triangle, own ? *own : btTriangleInfo());
  }

 private:
  struct Neighbours : btTriangleCallback {  // the triangles that share an edge with one
    int Of;
    btVector3 Corners[3];
    btTriangleMesh Mesh;
    explicit Neighbours(int of) : Of(of) {}
    void processTriangle(btVector3* other, int, int triangle) override {
      // Corners are compared by place, as neighbours may use different indices for the same one.
      // 1e-8 is a squared distance, so they may be 0.0001 apart. Two common corners make an edge.
      int shared = 0;
      for (const btVector3& corner : Corners)
        for (int i = 0; i < 3; ++i) shared += corner.distance2(other[i]) < 1e-8f;
      if (shared >= 2 && triangle != Of) Mesh.addTriangle(other[0], other[1], other[2]);
    }
  };
  const std::vector<Vec3>& m_Vertices;
  const std::vector<uint32_t>& m_Indices;
  btTriangleInfoMap m_Edges;
};

}  // namespace

void LearnEdges(const btCollisionObjectWrapper& touched, int triangle) {
  const btCollisionShape* shape = touched.getCollisionObject()->getCollisionShape();
  if (shape->getShapeType() != SCALED_TRIANGLE_MESH_SHAPE_PROXYTYPE || triangle < 0) return;
  // Bullet hands out const shapes, but the edge map has to grow. The child is taken for a
  // TriangleTree unchecked, which holds for the shapes that BuildShape makes.
  auto* scaled = const_cast<btScaledBvhTriangleMeshShape*>(static_cast<const btScaledBvhTriangleMeshShape*>(shape));
  static_cast<TriangleTree*>(scaled->getChildShape())->LearnEdges(triangle);
}

struct CollisionMesh::Built {
  std::unique_ptr<btTriangleIndexVertexArray> Triangles;
  // Declared after Triangles, which it reads, so that it is destroyed before them.
  std::unique_ptr<TriangleTree> Tree;
  std::vector<Vec3> Hull;
};

CollisionMesh::CollisionMesh(std::vector<Vec3> vertices, std::vector<uint32_t> indices)
    : m_Vertices(std::move(vertices)), m_Indices(std::move(indices)), m_Built(std::make_unique<Built>()) {
  // An incomplete last triangle is cut off: 7 indices become 6.
  m_Indices.resize(m_Indices.size() / 3 * 3);
  bool good = std::all_of(m_Indices.begin(), m_Indices.end(), [&](uint32_t i) { return i < m_Vertices.size(); }) &&
              std::all_of(m_Vertices.begin(), m_Vertices.end(), Finite);
  if (good) return;
  LogError("A collision mesh has corners that don't exist or are no numbers; it stays empty");
  // Both are emptied, so that Prepare and BuildShape stop at their tests for empty indices.
  m_Vertices.clear();
  m_Indices.clear();
}
CollisionMesh::~CollisionMesh() = default;

void CollisionMesh::Prepare() {
  if (m_Built->Tree || m_Indices.empty()) return;
  // Bullet reads both vectors in place, so they must not change or move once the tree exists.
  m_Built->Triangles = std::make_unique<btTriangleIndexVertexArray>(
      int(m_Indices.size() / 3), reinterpret_cast<int*>(m_Indices.data()), int(3 * sizeof(int)), int(m_Vertices.size()),
      &m_Vertices[0].x, int(sizeof(Vec3)));
  m_Built->Tree = std::make_unique<TriangleTree>(*m_Built->Triangles, m_Vertices, m_Indices);
}

void MeshCollider::SetMesh(std::shared_ptr<CollisionMesh> mesh) {
  m_Mesh = std::move(mesh);
  Refresh();
}

Collider::Shape MeshCollider::BuildShape(const Vec3& scale, bool moving) {
  // Without a mesh of its own, the collider asks its object for one and keeps it. SetMesh with
  // null therefore leads to a new search.
  if (!m_Mesh)
    if (auto* source = Object().Get<ICollisionMeshSource>()) m_Mesh = source->GetCollisionMesh();
  if (!m_Mesh || m_Mesh->m_Indices.empty()) return {};
  CollisionMesh::Built& built = *m_Mesh->m_Built;
  if (moving || Convex) {
    // The hull is made once and kept unscaled, so that colliders of different scales can share it.
    if (built.Hull.empty()) {
      btConvexHullShape all(&m_Mesh->m_Vertices[0].x, int(m_Mesh->m_Vertices.size()), sizeof(Vec3));
      btShapeHull reduced(&all);
      // Fewer than four corners enclose no volume; in that case the hull takes all vertices.
      if (reduced.buildHull(Skin) && reduced.numVertices() > 3)
        for (int i = 0; i < reduced.numVertices(); ++i) built.Hull.push_back(FromBullet(reduced.getVertexPointer()[i]));
      else
        built.Hull = m_Mesh->m_Vertices;
    }
    auto hull = std::make_unique<btConvexHullShape>();
    for (const Vec3& corner : built.Hull) hull->addPoint(ToBullet(corner * scale), false);
    hull->recalcLocalAabb();
    hull->setMargin(Skin);
    return {std::move(hull), {}};
  }

  m_Mesh->Prepare();
  auto shape = std::make_unique<btScaledBvhTriangleMeshShape>(built.Tree.get(), ToBullet(scale));
  shape->setMargin(Skin);
  // The scaled shape holds a bare pointer to the shared tree, so the mesh goes along to keep it
  // alive, even after SetMesh has replaced it.
  return {std::move(shape), {}, m_Mesh};
}

}  // namespace engine
