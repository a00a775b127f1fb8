#include <unordered_map>

#include "engine/math/rotation.h"
#include "engine/render/mesh.h"

namespace engine::shapes {

void Triangle(MeshData& mesh, const Vec3& a, const Vec3& b, const Vec3& c, uint32_t color) {
  Vec3 normal = Normalized(Cross(b - a, c - a) * 1e3f);
  uint32_t first = uint32_t(mesh.Vertices.size());
  for (const Vec3& p : {a, b, c}) mesh.Vertices.push_back({p, normal, {p.x, p.z}, color});
  mesh.Indices.insert(mesh.Indices.end(), {first, first + 1, first + 2});
}

void Quad(MeshData& mesh, const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& d, uint32_t color, Vec2 uvA,
          Vec2 uvC) {
  Vec3 normal = Normalized((Cross(b - a, c - a) + Cross(c - a, d - a)) * 1e3f);
  uint32_t first = uint32_t(mesh.Vertices.size());
  mesh.Vertices.push_back({a, normal, uvA, color});
  mesh.Vertices.push_back({b, normal, {uvA.x, uvC.y}, color});
  mesh.Vertices.push_back({c, normal, uvC, color});
  mesh.Vertices.push_back({d, normal, {uvC.x, uvA.y}, color});
  mesh.Indices.insert(mesh.Indices.end(), {first, first + 1, first + 2, first, first + 2, first + 3});
}

void Box(MeshData& mesh, const Vec3& low, const Vec3& high, uint32_t color) {
  Vec3 corner[8];
  for (int i = 0; i < 8; ++i) corner[i] = {i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z};
  static constexpr int faces[6][4] = {{5, 7, 6, 4}, {0, 2, 3, 1}, {1, 3, 7, 5},
                                      {4, 6, 2, 0}, {2, 6, 7, 3}, {0, 1, 5, 4}};
  for (auto& f : faces) Quad(mesh, corner[f[0]], corner[f[1]], corner[f[2]], corner[f[3]], color);
}

void Ball(MeshData& mesh, const Vec3& center, const Vec3& radius, int rings, uint32_t color) {
  uint32_t first = uint32_t(mesh.Vertices.size());
  int columns = rings * 2;
  for (int ring = 0; ring <= rings; ++ring)
    for (int column = 0; column <= columns; ++column) {
      float down = Pi * float(ring) / float(rings), around = Pi * 2 * float(column) / float(columns);
      Vec3 way{std::sin(down) * std::cos(around), std::cos(down), std::sin(down) * std::sin(around)};
      mesh.Vertices.push_back({center + way * radius,
                               Normalized(Vec3{way.x / radius.x, way.y / radius.y, way.z / radius.z}),
                               {float(column) / float(columns), float(ring) / float(rings)},
                               color});
    }
  for (int ring = 0; ring < rings; ++ring)
    for (int column = 0; column < columns; ++column) {
      uint32_t a = first + uint32_t(ring * (columns + 1) + column), b = a + 1, c = a + uint32_t(columns) + 1, d = c + 1;
      if (ring > 0) mesh.Indices.insert(mesh.Indices.end(), {a, b, d});
      if (ring < rings - 1) mesh.Indices.insert(mesh.Indices.end(), {a, d, c});
    }
}

void Tube(MeshData& mesh, const Vec3& from, const Vec3& to, float fromRadius, float toRadius, int sides, uint32_t color,
          bool caps) {
  Quat turn = Quat::FromTo(Vec3::Up, to - from);
  uint32_t first = uint32_t(mesh.Vertices.size());
  float length = Length(to - from), lean = (fromRadius - toRadius) / std::max(length, 1e-5f);
  for (int i = 0; i <= sides; ++i) {
    float angle = Pi * 2 * float(i) / float(sides);
    Vec3 out{std::cos(angle), 0, std::sin(angle)};
    Vec3 normal = turn * Normalized(Vec3{out.x, lean, out.z});
    float u = float(i) / float(sides);
    mesh.Vertices.push_back({from + turn * (out * fromRadius), normal, {u, length}, color});
    mesh.Vertices.push_back({to + turn * (out * toRadius), normal, {u, 0}, color});
  }
  for (int i = 0; i < sides; ++i) {
    uint32_t a = first + uint32_t(i) * 2, b = a + 1, c = a + 2, d = a + 3;
    mesh.Indices.insert(mesh.Indices.end(), {a, b, d, a, d, c});
  }
  if (!caps) return;
  for (int end = 0; end < 2; ++end) {
    float radius = end ? toRadius : fromRadius;
    if (radius < 1e-4f) continue;
    uint32_t middle = uint32_t(mesh.Vertices.size());
    Vec3 normal = turn * (end ? Vec3::Up : -Vec3::Up), center = end ? to : from;
    mesh.Vertices.push_back({center, normal, {0.5f, 0.5f}, color});
    for (int i = 0; i <= sides; ++i) {
      float angle = Pi * 2 * float(i) / float(sides);
      Vec3 out{std::cos(angle), 0, std::sin(angle)};
      mesh.Vertices.push_back({center + turn * (out * radius), normal, {out.x / 2 + 0.5f, out.z / 2 + 0.5f}, color});
      if (i == 0) continue;
      uint32_t now = middle + 1 + uint32_t(i);
      if (end)
        mesh.Indices.insert(mesh.Indices.end(), {middle, now, now - 1});
      else
        mesh.Indices.insert(mesh.Indices.end(), {middle, now - 1, now});
    }
  }
}

void Smooth(MeshData& mesh, float creaseDegrees) {
  std::unordered_map<uint64_t, std::vector<Vec3>> faces;
  auto grid = [](float value) { return uint64_t(int64_t(std::lround(value * 2000)) & 0x1fffff); };
  auto key = [&](const Vec3& p) { return grid(p.x) | grid(p.y) << 21 | grid(p.z) << 42; };
  std::vector<Vec3> own(mesh.Vertices.size());
  for (size_t i = 0; i + 2 < mesh.Indices.size(); i += 3) {
    const uint32_t* corner = &mesh.Indices[i];
    Vec3 a = mesh.Vertices[corner[0]].Position;
    Vec3 face = Cross(mesh.Vertices[corner[1]].Position - a, mesh.Vertices[corner[2]].Position - a) * 1e3f;
    for (int k = 0; k < 3; ++k) {
      faces[key(mesh.Vertices[corner[k]].Position)].push_back(face);
      own[corner[k]] += face;
    }
  }
  float flattest = std::cos(creaseDegrees * DegToRad);
  for (size_t i = 0; i < mesh.Vertices.size(); ++i) {
    Vec3 mine = Normalized(own[i]), sum;
    if (mine == Vec3{}) continue;
    for (const Vec3& face : faces[key(mesh.Vertices[i].Position)])
      if (Dot(Normalized(face), mine) > flattest) sum += face;
    mesh.Vertices[i].Normal = sum == Vec3{} ? mine : Normalized(sum);
  }
}

void EndSlot(MeshData& mesh, const std::string& material) {
  int done = mesh.Slots.empty() ? 0 : mesh.Slots.back().First + mesh.Slots.back().Count;
  int count = int(mesh.Indices.size()) - done;
  if (count > 0) mesh.Slots.push_back({material, done, count});
}

}  // namespace engine::shapes
