#pragma once
// The ground of a town: which surface lies where, how high, and its meshes. Streets, squares, kerbs, quays and bridges
// come out of distance fields over a grid, so junctions of any shape fit together by themselves.
#include <array>

#include "engine/render/mesh.h"
#include "recipes/town_plan.h"

namespace engine::recipes {

// Where several surfaces overlap, the first of them shows.
enum class Surface : uint8_t { Asphalt, Concrete, Cobbles, Paving, Gravel, Water, Grass };

class Ground {
 public:
  static constexpr float Cell = 2.5f, Chunk = 100, Kerb = 0.12f, WaterLevel = -1.7f;

  explicit Ground(const TownPlan& plan);

  int Chunks() const { return (m_Cells + ChunkCells - 1) / ChunkCells; }  // on a side
  // Slots: "asphalt", "paving", "grass", "kerb", "stone" (quays and parapets) ... The mesh includes everything that
  // stops cars, so it also serves as their collider.
  MeshData Mesh(int column, int row, bool far = false) const;

  float Height(const Vec2& p) const;      // of the surface, kerbs included
  float LineHeight(const Vec2& p) const;  // without kerbs

  Surface At(const Vec2& p) const;
  float Field(Surface surface, const Vec2& p) const;  // how far inside, roughly in metres; negative outside
  float RoadDistance(const Vec2& p) const;            // to the nearest drivable street surface; negative on it

 private:
  static constexpr int ChunkCells = int(Chunk / Cell), BlockCells = 4, Fields = 6;
  enum : uint8_t { BeforeTunnel = 1, AboveTunnel = 2, Portal = 3 };  // a cell with both kinds is open: a portal
  struct Node {
    std::array<float, Fields> Inside;
    float Height = NAN;  // until a street or the land gives one
    uint8_t Cut = 0;     // along tunnels
  };
  struct Corner {
    Vec2 At;
    float Height;
    std::array<float, Fields> Inside;
    // How high the neighbour beyond the edge that begins here lies above the ground line. NAN: the piece goes on there.
    float Beyond = NAN;
  };
  using Piece = std::vector<Corner>;

  Node& NodeAt(int x, int y) { return m_Nodes[size_t(y * (m_Cells + 1) + x)]; }
  const Node& NodeAt(int x, int y) const { return m_Nodes[size_t(y * (m_Cells + 1) + x)]; }
  Surface Top(const std::array<float, Fields>& inside) const;
  bool SameSurface(int x, int y, int width, int height, Surface& surface) const;
  Corner CornerAt(int x, int y) const;
  Vec3 NormalAt(const Vec2& p) const;
  template <class F> float Between(const Vec2& p, F valueOf) const;  // mixed from the four nodes around it
  bool AtPond(const Vec2& p) const;

  class Painter;
  struct Builder;
  void EmitBlock(Builder& to, int x, int y) const;
  void EmitCell(Builder& to, int x, int y) const;

  const TownPlan& m_Plan;
  int m_Cells;
  std::vector<Node> m_Nodes;
  std::vector<float> m_Road;  // how far inside a street each node lies
};

const char* SurfaceName(Surface surface);

}  // namespace engine::recipes
