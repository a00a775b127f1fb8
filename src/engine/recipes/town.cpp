#include "engine/recipes/town.h"

#include "engine/physics/collider.h"
#include "engine/recipes/road.h"
#include "engine/render/mesh_renderer.h"

namespace engine {

using namespace recipes;

DESCRIBE(Town) { d.Member("Plan", &Self::m_PlanName); }

class TownParts {
 public:
  explicit TownParts(const TownPlan& plan) : Land(plan), Streets(plan, Land) {}
  Ground Land;
  Roads Streets;
};

// A curved foot and a straight top, so that springs aren't hit: 9 metres long, 2.1 high.
static MeshData MakeRamp() {
  MeshData mesh;
  constexpr float half = 3.2f, length = 9, rise = 2.1f;
  auto height = [&](float t) { return rise * (t < 0.45f ? t * t / 0.675f : (t - 0.225f) / 0.75f) / 1.0333f; };
  constexpr int steps = 10;
  for (int i = 0; i < steps; ++i) {
    float a = float(i) / steps, b = float(i + 1) / steps;
    Vec3 p{-half, height(a), (a - 0.5f) * length}, q{-half, height(b), (b - 0.5f) * length};
    Vec3 r = q * Vec3{-1, 1, 1}, s = p * Vec3{-1, 1, 1}, down{1, 0, 1};
    shapes::Quad(mesh, p, q, r, s, PackColor(i % 4 < 2 ? Color{0.95f, 0.72f, 0.15f, 1} : Color{0.18f, 0.18f, 0.2f, 1}));
    shapes::Quad(mesh, q * down, q, p, p * down, PackColor({0.5f, 0.5f, 0.52f, 0.8f}));
    shapes::Quad(mesh, s * down, s, r, r * down, PackColor({0.5f, 0.5f, 0.52f, 0.8f}));
  }
  Vec3 top{half, height(1), length / 2}, left = top * Vec3{-1, 1, 1};
  shapes::Quad(mesh, top * Vec3{1, 0, 1}, top, left, left * Vec3{1, 0, 1}, PackColor({0.45f, 0.45f, 0.47f, 0.7f}));
  shapes::EndSlot(mesh, "ramp");
  return mesh;
}

void Town::AddPlaces() {
  MeshData ramp = MakeRamp();
  Shared<Mesh> mesh = Mesh::Create(ramp, "ramp");
  std::vector<Vec3> corners = mesh->Positions();
  auto collision = std::make_shared<CollisionMesh>(corners, mesh->Indices());
  for (const Place& place : m_Plan->Places) {
    SceneObject& object = world.Create(place.Kind + " " + place.Name, &Object());
    object.Tag = place.Kind;
    object.SetPose({place.At.x, m_Parts->Land.LineHeight(place.At), place.At.y}, Quat::Euler(0, place.Yaw, 0));
    if (place.Kind != "ramp") continue;
    object.Add<MeshCollider>([&](MeshCollider& collider) { collider.SetMesh(collision); });
    object.Add<MeshRenderer>([&](MeshRenderer& renderer) { renderer.SetMesh(mesh); });
  }
}

void Town::OnCreate() {
  if (!m_PlanName.empty()) Build(m_PlanName);
}

float Town::Height(const Vec3& place) const { return m_Parts ? m_Parts->Land.Height({place.x, place.z}) : 0; }

std::vector<Place> Town::Places(std::string_view kind) const {
  std::vector<Place> found;
  for (const Place& place : m_Plan ? m_Plan->Places : std::vector<Place>())
    if (place.Kind == kind) found.push_back(place);
  return found;
}

void Town::AddMesh(const std::string& name, MeshData data, bool solid, float distance) {
  if (data.Indices.empty()) return;
  SceneObject& object = world.Create(name, &Object());
  Vec3 corner = data.Bounds().Min;  // near its own origin, numbers stay exact
  corner = {std::floor(corner.x), 0, std::floor(corner.z)};
  if (solid) {
    std::vector<Vec3> places;
    for (const Vertex& vertex : data.Vertices) places.push_back(vertex.Position - corner);
    object.SetPosition(corner);
    auto collision = std::make_shared<CollisionMesh>(std::move(places), data.Indices);
    object.Add<MeshCollider>([&](MeshCollider& collider) { collider.SetMesh(std::move(collision)); });
  } else {
    object.SetPosition(corner);
  }
  for (Vertex& vertex : data.Vertices) vertex.Position = vertex.Position - corner;
  MeshRenderer& renderer =
      object.Add<MeshRenderer>([&](MeshRenderer& r) { r.SetMesh(Mesh::Create(std::move(data), name)); });
  if (distance > 0) {
    object.Add<LevelsOfDetail>().SetLevels({{distance, {renderer}}});
  }
}

void Town::Build(const std::string& name) {
  if (m_Plan) return;
  m_PlanName = name;
  try {
    m_Plan = std::make_shared<TownPlan>(Recipe::Load("towns/" + name));
  } catch (const Fault& fault) {
    LogError("{}", fault.what());
    m_Plan = std::make_shared<TownPlan>(Recipe::Parse("{\"streets\": {}}", "empty"));
  }
  m_Parts = std::make_shared<TownParts>(*m_Plan);
  for (int row = 0; row < m_Parts->Land.Chunks(); ++row)
    for (int column = 0; column < m_Parts->Land.Chunks(); ++column) {
      AddMesh("ground", m_Parts->Land.Mesh(column, row), true, 0);
      AddMesh("markings", m_Parts->Streets.Markings(column, row), false, 0);
    }
  AddMesh("tunnel", m_Parts->Streets.Tunnels(), true, 0);
  MeshData water;
  float size = m_Plan->Size;
  shapes::Quad(water, {-2000, Ground::WaterLevel, -3000}, {-2000, Ground::WaterLevel, size},
               {size + 2000, Ground::WaterLevel, size}, {size + 2000, Ground::WaterLevel, -3000});
  shapes::EndSlot(water, "water");
  AddMesh("water", std::move(water), false, 0);
  AddPlaces();
}

}  // namespace engine
