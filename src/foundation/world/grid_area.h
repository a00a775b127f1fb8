#pragma once
// A rectangle of a level, cut into cells with ids of one byte. Culling asks which cell is under an object, and a
// tracker tells which cells the player's car enters and leaves.
//
// Columns run along x. Rows run along z, or along y when m_UseYAxis is set. The root is cell 1; the leaves follow row
// by row. A level that stores no cells gets them when it loads.
#include <set>

#include "foundation/attributes.h"
#include "foundation/singletons.h"

namespace Nox::HierarchicalGrid {

constexpr int MAX_CELLS = 255, ROOT_CELL_ID = 1, ROOT_CELL_PARENT_ID = 0;
constexpr int MAX_SUBDIVISIONS = 1;
constexpr int MAX_ITERATIONS_ADD_CELL = 10;  // stored cells might name each other as parents

class GridCell {
  CLASS(GridCell, void)
 public:
  uint8_t Id = 0, ParentId = 0, Level = 0;
  std::vector<uint8_t> ChildIds;  // row by row
  engine::Vec3 Center, Size, Min, Max;
  bool IsLeaf = false;
  bool ContainsPoint(const engine::Vec3& point) const { return Box().Contains(point); }
  float DistanceToPoint(const engine::Vec3& point) const { return Distance(Box().Closest(point), point); }

 private:
  engine::Bounds Box() const { return {Min, Max}; }
};

class GridArea : public Drav::SingletoneNulleble<GridArea> {
  CLASS(GridArea, engine::Component)
 public:
  void Setup(const engine::Vec2& center, const engine::Vec2& size, int rows, int columns, bool useYAxis = false);
  bool BakeGrid();  // false, with errors in the log, for a layout that can't be
  void ClearBakedData();
  bool IsBaked() const { return !m_BakedCells.empty(); }
  int CellCount() const { return int(m_BakedCells.size()); }
  const GridCell* GetCell(int cellId) const;
  int SubdivisionCount() const { return m_SubdivisionCount; }
  void SubdivisionCount(int count) { m_SubdivisionCount = std::clamp(count, 0, MAX_SUBDIVISIONS); }
  bool UseYAxis() const { return m_UseYAxis; }
  engine::Vec2 Center() const { return m_Center; }
  engine::Vec2 Size() const { return m_Size; }
  const std::vector<engine::Vec2>& Subdivisions() const { return m_Subdivisions; }
  // These count the cells of a grid before it is divided.
  int CalculateTotalCells() const { return CalculateCellsAtLevel(0); }
  int CalculateCellsAtLevel(int level) const { return level < 1 ? 1 : 0; }

  // The cell under the position, after the root if that is wanted; then the other leaves within the radius, which is a
  // multiple of a leaf's longer side. Empty outside of the grid.
  std::vector<uint8_t> GetActiveCells(const engine::Vec3& position, bool includeRootCell = false,
                                      bool includeNearbyCells = false, float nearbySearchRadiusMultiplier = 1) const;

 protected:
  void OnCreate() override;

 private:
  int Rows() const { return m_SubdivisionCount && !m_Subdivisions.empty() ? int(m_Subdivisions[0].x) : 0; }
  int Columns() const { return m_SubdivisionCount && !m_Subdivisions.empty() ? int(m_Subdivisions[0].y) : 0; }
  bool ValidateGridConfiguration() const;
  const GridCell* FindLeafCell(const engine::Vec3& position) const;
  void AddCellHierarchy(uint8_t cellId, std::vector<uint8_t>& result, bool includeRootCell) const;
  void AddNearbyCells(const engine::Vec3& position, const GridCell& leaf, std::vector<uint8_t>& result,
                      float multiplier) const;
  engine::Vec3 OnPlane(const engine::Vec2& point, float across = 0) const {
    return m_UseYAxis ? engine::Vec3{point.x, point.y, across} : engine::Vec3{point.x, across, point.y};
  }
  float SecondAxis(const engine::Vec3& point) const { return m_UseYAxis ? point.y : point.z; }

  engine::Vec2 m_Center, m_Size{50, 50};
  std::vector<engine::Vec2> m_Subdivisions = {{0, 0}};  // rows, columns
  int m_SubdivisionCount = 1;
  bool m_UseYAxis = false;
  std::vector<GridCell> m_BakedCells;  // in the order of their ids
};

// Tells which cells a moving object is in.
class BaseGridTracker : public engine::Component {
  CLASS(BaseGridTracker, engine::Component)
 public:
  engine::Event<const std::set<uint8_t>&> OnCellsChanged;
  engine::Event<int> OnCellEntered, OnCellExited;

  virtual void Initialize(engine::SceneObject* trackerTransform, GridArea* gridArea);  // none: the scene's
  virtual bool IsInCell(int cellId) const { return m_CurrentCells.contains(uint8_t(cellId)); }
  virtual void ForceUpdate(bool cleanCells = false);  // clean: every cell counts as entered anew
  const std::set<uint8_t>& CurrentCells() const { return m_CurrentCells; }

 protected:
  void OnUpdate() override;
  virtual bool ShouldUpdate(const engine::Vec3& currentPos) const;
  virtual void UpdateCells(const engine::Vec3& position);
  virtual bool HasCellsChanged() const { return m_CurrentCells != m_PreviousCells; }
  virtual void ProcessCellChanges();
  virtual bool ValidateComponents();

  engine::Ref<GridArea> m_GridArea;
  engine::Ref<engine::SceneObject> m_CachedTransform;
  float m_UpdateInterval = 0.1f, m_MinMoveDistance = 0.5f;
  Drav::RangeValidationAttribute<float, 0, 10> m_NerbySearchRadiusMultiplier = 1;
  bool m_IncludeRootCells = false, m_IncludeNearbyCells = false, m_ShowDebugInfo = false;

 private:
  std::set<uint8_t> m_CurrentCells, m_PreviousCells;
  engine::Vec3 m_LastPosition;
  float m_TimeSinceUpdate = 0;
  bool m_IsInitialized = false;
};

class VehicleGridTracker : public BaseGridTracker {  // also the cells close to the car
  CLASS(VehicleGridTracker, BaseGridTracker)
 public:
  void Initialize(engine::SceneObject* trackerTransform, GridArea* gridArea) override;
};

}  // namespace Nox::HierarchicalGrid

namespace Drav {
using Nox::HierarchicalGrid::GridArea;
using Nox::HierarchicalGrid::VehicleGridTracker;
}  // namespace Drav
