#include "engine/physics/collider.h"

#include <BulletCollision/CollisionDispatch/btInternalEdgeUtility.h>
#include <BulletCollision/CollisionShapes/btHeightfieldTerrainShape.h>
#include <BulletCollision/CollisionShapes/btShapeHull.h>

#include "engine/physics/physics_scene.h"

namespace engine {

DESCRIBE(Collider) { FIELDS(m_IsTrigger, Friction, Bounciness); }
DESCRIBE(BoxCollider) { FIELDS(Center, Size); }
DESCRIBE(SphereCollider) { FIELDS(Center, Radius); }
DESCRIBE(MeshCollider) { FIELD(Convex); }
DESCRIBE(HeightCollider) {}

Collider::Collider() = default;
Collider::~Collider() = default;

void Collider::OnEnable() { Refresh(); }
void Collider::OnDisable() { PhysicsScene::Get().Detach(*this); }
void Collider::OnParentChanged() { Refresh(); }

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
  m_Shape.Form->getAabb(
      ToBullet(engine::Pose{object.Position() + object.Rotation() * m_Shape.Center, object.Rotation()}), low, high);
  return {FromBullet(low), FromBullet(high)};
}

static Vec3 Positive(const Vec3& v) { return {std::abs(v.x), std::abs(v.y), std::abs(v.z)}; }

Collider::Shape BoxCollider::BuildShape(const Vec3& scale, bool) {
  Vec3 half = Positive(Size * scale) * 0.5f;
  half = {std::max(half.x, 0.005f), std::max(half.y, 0.005f), std::max(half.z, 0.005f)};
  return {std::make_unique<btBoxShape>(ToBullet(half)), Center * scale};
}

Collider::Shape SphereCollider::BuildShape(const Vec3& scale, bool) {
  Vec3 s = Positive(scale);
  return {std::make_unique<btSphereShape>(std::max(Radius * std::max({s.x, s.y, s.z}), 0.005f)), Center * scale};
}

// ---- Meshes ----

struct CollisionMesh::Built {
  std::unique_ptr<btTriangleIndexVertexArray> Triangles;
  std::unique_ptr<btBvhTriangleMeshShape> Tree;
  btTriangleInfoMap Edges;
  std::vector<Vec3> Hull;
};

CollisionMesh::CollisionMesh(std::vector<Vec3> vertices, std::vector<uint32_t> indices)
    : m_Vertices(std::move(vertices)), m_Indices(std::move(indices)), m_Built(std::make_unique<Built>()) {
  m_Indices.resize(m_Indices.size() / 3 * 3);
  bool good = std::all_of(m_Indices.begin(), m_Indices.end(), [&](uint32_t i) { return i < m_Vertices.size(); }) &&
              std::all_of(m_Vertices.begin(), m_Vertices.end(), Finite);
  if (good) return;
  LogError("A collision mesh has corners that don't exist or are no numbers; it stays empty");
  m_Vertices.clear();
  m_Indices.clear();
}
CollisionMesh::~CollisionMesh() = default;

void MeshCollider::SetMesh(std::shared_ptr<CollisionMesh> mesh) {
  m_Mesh = std::move(mesh);
  Refresh();
}

Collider::Shape MeshCollider::BuildShape(const Vec3& scale, bool moving) {
  if (!m_Mesh)
    if (auto* source = Object().Get<ICollisionMeshSource>()) m_Mesh = source->GetCollisionMesh();
  if (!m_Mesh || m_Mesh->m_Indices.empty()) return {};
  CollisionMesh::Built& built = *m_Mesh->m_Built;
  constexpr float Skin = 0.01f;

  if (moving || Convex) {
    if (built.Hull.empty()) {
      btConvexHullShape all(&m_Mesh->m_Vertices[0].x, int(m_Mesh->m_Vertices.size()), sizeof(Vec3));
      btShapeHull reduced(&all);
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

  if (!built.Tree) {
    built.Triangles = std::make_unique<btTriangleIndexVertexArray>(
        int(m_Mesh->m_Indices.size() / 3), reinterpret_cast<int*>(m_Mesh->m_Indices.data()), int(3 * sizeof(int)),
        int(m_Mesh->m_Vertices.size()), &m_Mesh->m_Vertices[0].x, int(sizeof(Vec3)));
    built.Tree = std::make_unique<btBvhTriangleMeshShape>(built.Triangles.get(), true);
    built.Tree->setMargin(Skin);
    btGenerateInternalEdgeInfo(built.Tree.get(), &built.Edges);
  }
  auto shape = std::make_unique<btScaledBvhTriangleMeshShape>(built.Tree.get(), ToBullet(scale));
  shape->setMargin(Skin);
  return {std::move(shape), {}};
}

void HeightCollider::SetHeights(int columns, int rows, float spacing, std::vector<float> heights) {
  if (columns < 2 || rows < 2 || spacing <= 0 || heights.size() != size_t(columns) * size_t(rows)) {
    LogError("'{}': {} heights don't fill a grid of {} x {}", Object().Name, heights.size(), columns, rows);
    return;
  }
  m_Columns = columns;
  m_Rows = rows;
  m_Spacing = spacing;
  m_Heights = std::move(heights);
  Refresh();
}

Collider::Shape HeightCollider::BuildShape(const Vec3& scale, bool) {
  if (m_Heights.empty()) return {};
  auto [low, high] = std::minmax_element(m_Heights.begin(), m_Heights.end());
  auto ground = std::make_unique<btHeightfieldTerrainShape>(m_Columns, m_Rows, m_Heights.data(), *low, *high, 1, false);
  Vec3 size{m_Spacing * scale.x, scale.y, m_Spacing * scale.z};
  ground->setLocalScaling(ToBullet(size));
  ground->buildAccelerator();
  // Its origin is the middle of its box.
  Vec3 middle{float(m_Columns - 1) * 0.5f, (*low + *high) * 0.5f, float(m_Rows - 1) * 0.5f};
  return {std::move(ground), middle * size};
}

}  // namespace engine
