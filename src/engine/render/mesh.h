#pragma once
// Meshes: triangles in main memory that code may read and change (dents, recipes, colliders) and that the renderer
// copies to the graphics card when they are first drawn or have changed.
#include <functional>
#include <string>
#include <vector>

#include "engine/core/ref.h"
#include "engine/math/vector.h"

namespace engine {

class Geometry;

constexpr uint32_t PackColor(const Color& c) {
  auto byte = [](float value) { return uint32_t(Clamp01(value) * 255 + 0.5f); };
  return byte(c.r) | byte(c.g) << 8 | byte(c.b) << 16 | byte(c.a) << 24;
}
constexpr Color UnpackColor(uint32_t c) {
  return {float(c & 255) / 255, float(c >> 8 & 255) / 255, float(c >> 16 & 255) / 255, float(c >> 24) / 255};
}

struct Vertex {
  Vec3 Position, Normal;
  Vec2 Uv;
  uint32_t Color = ~0u;  // tints the surface; its alpha is the share of daylight that reaches the spot
};

struct MeshData {  // what recipes make, on any thread
  struct Slot {    // a range of triangles with a material of its own
    std::string Material;
    int First = 0, Count = 0;  // of Indices
  };
  std::vector<Vertex> Vertices;
  std::vector<uint32_t> Indices;
  std::vector<Slot> Slots;  // in order, covering all indices; none means one unnamed slot

  void Append(const MeshData& other, const Vec3& offset = {});  // into slots of the same names
  void Weld();  // merges equal vertices: recipes make loose triangles, which repeat them
  engine::Bounds Bounds() const;
};

class Mesh : public Counted {
 public:
  static Shared<Mesh> Create(MeshData data, std::string name = {});
  // One that nobody reads, bends or copies: its triangles go to the graphics card at once, and leave main memory.
  static Shared<Mesh> CreateToDraw(MeshData data, std::string name = {});
  Shared<Mesh> Copy() const;  // for one owner to bend
  virtual ~Mesh();

  std::string Name;
  const std::vector<Vertex>& Vertices() const { return m_Data.Vertices; }
  const std::vector<uint32_t>& Indices() const { return m_Data.Indices; }
  const std::vector<MeshData::Slot>& Slots() const { return m_Data.Slots; }
  const engine::Bounds& Bounds() const { return m_Bounds; }

  std::vector<Vec3> Positions() const;
  void SetPositions(const std::vector<Vec3>& positions);  // as many as there are vertices
  std::vector<Vertex>& Edit();  // to change vertices freely, but not their number; the caller sets the normals, too
  // After a change of positions. Turns each normal as its surroundings turned since the mesh was made, so crisp edges
  // stay crisp and seams between neighbouring meshes stay invisible.
  void RecalculateNormals();
  void RecalculateBounds();

  // For the renderer. On the card the slots lie in another order, in which those that can share a draw are neighbours.
  struct DrawnSlot {
    int Slot;
    int First, Count;  // of the indices there
  };
  const std::vector<DrawnSlot>& DrawOrder();
  const Geometry* Upload();  // if it is new or has changed; none without graphics
  uint32_t Id() const { return m_Id; }

 private:
  Mesh();
  void KeepRest();
  std::vector<Vec3> SpotNormals(const std::vector<Vec3>* rest) const;

  MeshData m_Data;
  engine::Bounds m_Bounds;
  std::vector<Vec3> m_RestPositions, m_RestNormals;  // as made; empty until the first change
  std::vector<uint32_t> m_Spots;                     // vertices at one place share a number
  uint32_t m_SpotCount = 0;
  bool m_Changed = true, m_Bends = false, m_OnlyToDraw = false;
  std::vector<DrawnSlot> m_DrawOrder;
  uint32_t m_Id;
  Shared<Geometry> m_Geometry;
};

// A mesh from the library of recipes and plain shapes, by its address: "box", "ball", "plane", "cylinder", or what
// somebody added. Nothing, with a line in the log, when there is none.
Shared<Mesh> FindMesh(const std::string& address);
void AddMesh(const std::string& address, Shared<Mesh> mesh);
// The maker is asked for addresses that aren't in the library yet, and returns nothing for those it doesn't know.
void AddMeshMaker(std::function<Shared<Mesh>(const std::string& address)> maker);

// Building blocks for recipes. Corners run clockwise as seen from outside.
namespace shapes {
void Triangle(MeshData& mesh, const Vec3& a, const Vec3& b, const Vec3& c, uint32_t color = ~0u);
void Quad(MeshData& mesh, const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& d, uint32_t color = ~0u,
          Vec2 uvA = {0, 1}, Vec2 uvC = {1, 0});
void Box(MeshData& mesh, const Vec3& low, const Vec3& high, uint32_t color = ~0u);
void Ball(MeshData& mesh, const Vec3& center, const Vec3& radius, int rings, uint32_t color = ~0u);
void Tube(MeshData& mesh, const Vec3& from, const Vec3& to, float fromRadius, float toRadius, int sides,
          uint32_t color = ~0u, bool caps = true);
void Smooth(MeshData& mesh, float creaseDegrees);           // edges look round where faces turn by less than this
void EndSlot(MeshData& mesh, const std::string& material);  // everything since the last slot gets this material
}  // namespace shapes

}  // namespace engine
