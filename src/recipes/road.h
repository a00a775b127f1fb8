#pragma once
// Parts of single streets, not of the ground as a whole: painted lines and tunnels.
#include "recipes/ground.h"

namespace engine::recipes {

class Roads {
 public:
  Roads(const TownPlan& plan, const Ground& ground);

  MeshData Markings(int column, int row) const;  // of one chunk, a little above the road
  MeshData Tunnels() const;                      // road, walls and portals; also to collide with
  // Rails, sleepers and ballast; flush with the street where they cross one.
  MeshData Railway(int column, int row) const;
  std::vector<Vec3> RailLine() const;  // the top of the rails along their middle, every 2 metres

  // True where no other street is near. Only there lines are drawn, and lamps and trees stand beside the street.
  bool IsFree(size_t street, size_t point) const { return m_Free[street][point]; }

 private:
  void MarkStreet(MeshData& mesh, size_t street, const Rect& within) const;
  void MarkParking(MeshData& mesh, const Area& area, const Rect& within) const;
  void MarkYard(MeshData& mesh, const Area& area, const Rect& within) const;
  void WearStreet(MeshData& patches, MeshData& covers, size_t street, const Rect& within) const;
  void Line(MeshData& mesh, const Vec2& from, const Vec2& to, float width) const;

  const TownPlan& m_Plan;
  const Ground& m_Ground;
  std::vector<std::vector<bool>> m_Free;
};

}  // namespace engine::recipes
