#include "engine/render/mesh.h"

#include <array>
#include <bit>
#include <map>
#include <unordered_map>

#include "engine/core/log.h"
#include "engine/math/rotation.h"
#include "engine/render/device.h"

namespace engine {

void MeshData::Append(const MeshData& other, const Vec3& offset) {
  uint32_t base = uint32_t(Vertices.size());
  Vertices.insert(Vertices.end(), other.Vertices.begin(), other.Vertices.end());
  if (offset != Vec3{})
    for (size_t i = base; i < Vertices.size(); ++i) Vertices[i].Position += offset;
  auto slots = other.Slots;
  if (slots.empty()) slots.push_back({"", 0, int(other.Indices.size())});
  if (Slots.empty() && !Indices.empty()) Slots.push_back({"", 0, int(Indices.size())});
  for (const Slot& slot : slots) {
    if (slot.Count == 0) continue;
    auto same = std::find_if(Slots.begin(), Slots.end(), [&](const Slot& s) { return s.Material == slot.Material; });
    if (same == Slots.end()) {
      Slots.push_back({slot.Material, int(Indices.size()), 0});
      same = Slots.end() - 1;
    }
    auto place = Indices.begin() + same->First + same->Count;
    place = Indices.insert(place, other.Indices.begin() + slot.First, other.Indices.begin() + slot.First + slot.Count);
    for (int i = 0; i < slot.Count; ++i) place[i] += base;
    same->Count += slot.Count;
    for (auto later = same + 1; later != Slots.end(); ++later) later->First += slot.Count;
  }
}

void MeshData::Weld() {
  using Words = std::array<uint32_t, sizeof(Vertex) / 4>;
  std::vector<Vertex> kept;
  std::vector<uint32_t> table(std::bit_ceil(Vertices.size() * 2), ~0u), numbers;
  numbers.reserve(Vertices.size());
  for (const Vertex& vertex : Vertices) {
    const auto words = std::bit_cast<Words>(vertex);
    uint32_t hash = 0;
    for (uint32_t word : words) hash = std::rotl((hash ^ word) * 0x9e3779b1u, 15);
    auto entry = [&]() -> uint32_t& { return table[hash & (table.size() - 1)]; };
    while (entry() != ~0u && std::bit_cast<Words>(kept[entry()]) != words) ++hash;
    if (entry() == ~0u) {
      entry() = uint32_t(kept.size());
      kept.push_back(vertex);
    }
    numbers.push_back(entry());
  }
  for (uint32_t& index : Indices) index = numbers[index];
  Vertices = std::move(kept);
}

Bounds MeshData::Bounds() const {
  engine::Bounds bounds;
  for (const Vertex& vertex : Vertices) bounds.Add(vertex.Position);
  return bounds;
}

Mesh::Mesh() {
  static uint32_t last = 0;
  m_Id = ++last;
}

Shared<Mesh> Mesh::Create(MeshData data, std::string name) {
  Shared<Mesh> mesh(new Mesh);
  if (data.Slots.empty()) data.Slots.push_back({"", 0, int(data.Indices.size())});
  mesh->m_Data = std::move(data);
  mesh->Name = std::move(name);
  mesh->RecalculateBounds();
  return mesh;
}

Shared<Mesh> Mesh::Copy() const {
  Shared<Mesh> copy = Create(m_Data, Name);
  copy->m_RestPositions = m_RestPositions;
  copy->m_RestNormals = m_RestNormals;
  copy->m_Spots = m_Spots;
  copy->m_SpotCount = m_SpotCount;
  return copy;
}

Mesh::~Mesh() {}

std::vector<Vec3> Mesh::Positions() const {
  std::vector<Vec3> positions;
  positions.reserve(m_Data.Vertices.size());
  for (const Vertex& vertex : m_Data.Vertices) positions.push_back(vertex.Position);
  return positions;
}

void Mesh::SetPositions(const std::vector<Vec3>& positions) {
  if (positions.size() != m_Data.Vertices.size()) {
    LogError("mesh {}: {} positions for {} vertices", Name, positions.size(), m_Data.Vertices.size());
    return;
  }
  KeepRest();
  for (size_t i = 0; i < positions.size(); ++i) m_Data.Vertices[i].Position = positions[i];
  m_Changed = m_Bends = true;
}

std::vector<Vertex>& Mesh::Edit() {
  m_Changed = m_Bends = true;
  return m_Data.Vertices;
}

void Mesh::KeepRest() {
  if (!m_RestPositions.empty()) return;
  m_RestPositions = Positions();
  m_RestNormals.reserve(m_Data.Vertices.size());
  for (const Vertex& vertex : m_Data.Vertices) m_RestNormals.push_back(vertex.Normal);
  std::unordered_map<uint64_t, uint32_t> spots;
  auto grid = [](float value) { return uint64_t(int64_t(std::lround(value * 2000)) & 0x1fffff); };
  for (const Vec3& p : m_RestPositions)
    m_Spots.push_back(
        spots.try_emplace(grid(p.x) | grid(p.y) << 21 | grid(p.z) << 42, uint32_t(spots.size())).first->second);
  m_SpotCount = uint32_t(spots.size());
}

std::vector<Vec3> Mesh::SpotNormals(const std::vector<Vec3>* rest) const {
  std::vector<Vec3> normals(m_SpotCount);
  auto at = [&](uint32_t i) { return rest ? (*rest)[i] : m_Data.Vertices[i].Position; };
  for (size_t i = 0; i + 2 < m_Data.Indices.size(); i += 3) {
    const uint32_t* corner = &m_Data.Indices[i];
    Vec3 a = at(corner[0]);
    Vec3 face = Cross(at(corner[1]) - a, at(corner[2]) - a);
    for (int k = 0; k < 3; ++k) normals[m_Spots[corner[k]]] += face;
  }
  return normals;
}

void Mesh::RecalculateNormals() {
  KeepRest();
  std::vector<Vec3> before = SpotNormals(&m_RestPositions), after = SpotNormals(nullptr);
  std::vector<Quat> turns(m_SpotCount);
  for (uint32_t i = 0; i < m_SpotCount; ++i)
    if (LengthSquared(before[i]) > 1e-16f && LengthSquared(after[i]) > 1e-16f)
      turns[i] = Quat::FromTo(before[i] * 1e4f, after[i] * 1e4f);
  for (size_t i = 0; i < m_Data.Vertices.size(); ++i) {
    const Vec3& rest = m_RestNormals[i];
    m_Data.Vertices[i].Normal = rest == Vec3{} ? Normalized(after[m_Spots[i]] * 1e4f) : turns[m_Spots[i]] * rest;
  }
  m_Changed = m_Bends = true;
}

void Mesh::RecalculateBounds() { m_Bounds = m_Data.Bounds(); }

static std::map<std::string, Shared<Mesh>>& MeshLibrary() {
  static std::map<std::string, Shared<Mesh>> library = [] {
    std::map<std::string, Shared<Mesh>> plain;
    MeshData box, ball, plane, cylinder;
    shapes::Box(box, {-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.5f});
    shapes::Ball(ball, {}, {0.5f, 0.5f, 0.5f}, 12);
    shapes::Quad(plane, {-0.5f, 0, -0.5f}, {-0.5f, 0, 0.5f}, {0.5f, 0, 0.5f}, {0.5f, 0, -0.5f});
    shapes::Tube(cylinder, {0, -0.5f, 0}, {0, 0.5f, 0}, 0.5f, 0.5f, 24);
    plain["box"] = Mesh::Create(std::move(box), "box");
    plain["ball"] = Mesh::Create(std::move(ball), "ball");
    plain["plane"] = Mesh::Create(std::move(plane), "plane");
    plain["cylinder"] = Mesh::Create(std::move(cylinder), "cylinder");
    return plain;
  }();
  return library;
}

void AddMesh(const std::string& address, Shared<Mesh> mesh) { MeshLibrary()[address] = std::move(mesh); }

static std::vector<std::function<Shared<Mesh>(const std::string&)>>& MeshMakers() {
  static std::vector<std::function<Shared<Mesh>(const std::string&)>> makers;
  return makers;
}
void AddMeshMaker(std::function<Shared<Mesh>(const std::string&)> maker) { MeshMakers().push_back(std::move(maker)); }

Shared<Mesh> FindMesh(const std::string& address) {
  auto found = MeshLibrary().find(address);
  if (found != MeshLibrary().end()) return found->second;
  for (auto& maker : MeshMakers())
    if (Shared<Mesh> made = maker(address)) return MeshLibrary()[address] = made;
  LogError("there is no mesh \"{}\"", address);
  return {};
}

}  // namespace engine
