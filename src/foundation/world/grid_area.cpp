#include "foundation/world/grid_area.h"

#include <cmath>

namespace Nox::HierarchicalGrid {

using engine::Vec2;
using engine::Vec3;

DESCRIBE(GridCell) { FIELDS(Id, ParentId, Level, ChildIds, Center, Size, Min, Max, IsLeaf); }
DESCRIBE(GridArea) { FIELDS(m_Center, m_Size, m_Subdivisions, m_SubdivisionCount, m_UseYAxis, m_BakedCells); }

void GridArea::OnCreate() {
  if (RemoveIfSurplus() || IsBaked()) return;
  if (m_SubdivisionCount == 0 || m_Subdivisions[0].x >= 1) BakeGrid();
}
void GridArea::Setup(const Vec2& center, const Vec2& size, int rows, int columns, bool useYAxis) {
  m_Center = center;
  m_Size = size;
  m_Subdivisions = {{float(rows), float(columns)}};
  m_UseYAxis = useYAxis;
  BakeGrid();
}
void GridArea::ClearBakedData() { m_BakedCells.clear(); }

bool GridArea::BakeGrid() {
  int rows = m_SubdivisionCount ? int(m_Subdivisions[0].x) : 0,
      columns = m_SubdivisionCount ? int(m_Subdivisions[0].y) : 0;
  bool sound = m_Size.x > 0 && m_Size.y > 0;
  if (!sound) engine::LogError("Размер сетки должен быть больше нуля!");
  if (m_SubdivisionCount && (rows < 1 || columns < 1 || int64_t(rows) * columns >= MAX_CELLS)) {
    engine::LogError("[GridArea] {} x {} cells: there may be 1 to {}", rows, columns, MAX_CELLS - 1);
    sound = false;
  }
  if (!sound) {
    engine::LogError("[GridArea] Невалидная конфигурация сетки!");
    return false;
  }

  auto makeCell = [&](int id, int parent, int level, Vec2 center, Vec2 size, bool leaf) {
    GridCell cell;
    cell.Id = uint8_t(id);
    cell.ParentId = uint8_t(parent);
    cell.Level = uint8_t(level);
    cell.Center = OnPlane(center);
    cell.Size = OnPlane(size, 1);
    cell.Min = cell.Center - cell.Size * 0.5f;
    cell.Max = cell.Center + cell.Size * 0.5f;
    cell.IsLeaf = leaf;
    return cell;
  };
  m_BakedCells = {makeCell(ROOT_CELL_ID, ROOT_CELL_PARENT_ID, 0, m_Center, m_Size, m_SubdivisionCount == 0)};
  Vec2 corner = m_Center - m_Size * 0.5f,
       size{m_Size.x / float(std::max(columns, 1)), m_Size.y / float(std::max(rows, 1))};
  for (int row = 0; row < rows; ++row)
    for (int column = 0; column < columns; ++column) {
      int id = int(m_BakedCells.size()) + 1;
      Vec2 center = corner + size * Vec2{float(column) + 0.5f, float(row) + 0.5f};
      m_BakedCells[0].ChildIds.push_back(uint8_t(id));
      m_BakedCells.push_back(makeCell(id, ROOT_CELL_ID, 1, center, size, true));
    }
  engine::LogInfo("[GridArea] Сетка успешно запечена: {} ячеек", m_BakedCells.size());
  return true;
}

const GridCell* GridArea::GetCell(int cellId) const {
  return cellId >= 1 && cellId <= CellCount() ? &m_BakedCells[size_t(cellId - 1)] : nullptr;
}

const GridCell* GridArea::FindLeafCell(const Vec3& position) const {
  const GridCell& root = m_BakedCells[0];
  if (root.IsLeaf) return &root;
  const GridCell& first = m_BakedCells[1];
  int columns = int(m_Subdivisions[0].y), rows = int(m_Subdivisions[0].x);
  int column = engine::FloorToInt((position.x - root.Min.x) / first.Size.x);
  int row = engine::FloorToInt((SecondAxis(position) - SecondAxis(root.Min)) / SecondAxis(first.Size));
  if (column >= 0 && row >= 0 && column < columns && row < rows) return GetCell(2 + row * columns + column);
  engine::LogWarning("[FindLeafCell] Grid indices out of bounds: ({}, {}). Grid size: {}x{}", column, row, rows,
                     columns);
  return nullptr;
}

std::vector<uint8_t> GridArea::GetActiveCells(const Vec3& position, bool includeRootCell, bool includeNearbyCells,
                                              float nearbySearchRadiusMultiplier) const {
  std::vector<uint8_t> cells;
  if (!IsBaked()) return cells;
  Vec3 flat = OnPlane({position.x, SecondAxis(position)});
  if (!m_BakedCells[0].ContainsPoint(flat)) return cells;
  const GridCell* leaf = FindLeafCell(flat);
  if (!leaf) return cells;
  if (includeRootCell && leaf->Id != ROOT_CELL_ID) cells.push_back(ROOT_CELL_ID);
  cells.push_back(leaf->Id);
  if (!includeNearbyCells) return cells;
  float radius = std::max(leaf->Size.x, SecondAxis(leaf->Size)) * nearbySearchRadiusMultiplier;
  for (const GridCell& cell : m_BakedCells)
    if (cell.IsLeaf && &cell != leaf && cell.DistanceToPoint(flat) <= radius) cells.push_back(cell.Id);
  return cells;
}

DESCRIBE(BaseGridTracker) {
  FIELDS(m_UpdateInterval, m_MinMoveDistance, m_IncludeRootCells, m_IncludeNearbyCells, m_NerbySearchRadiusMultiplier,
         m_ShowDebugInfo);
}
DESCRIBE(VehicleGridTracker) {}

void BaseGridTracker::Initialize(engine::SceneObject* trackerTransform, GridArea* gridArea) {
  m_CachedTransform = trackerTransform;
  m_GridArea = gridArea;
  m_IsInitialized = ValidateComponents();
  SetEnabled(m_IsInitialized);
  if (!m_IsInitialized) return;
  m_LastPosition = m_CachedTransform->Position();
  ForceUpdate(false);
}
bool BaseGridTracker::ValidateComponents() {
  if (!m_GridArea) {
    engine::LogWarning("[GridTracker] GridArea not set! Trying to find one.");
    m_GridArea = GridArea::Instance();
  }
  if (!m_GridArea) {
    engine::LogError("[GridTracker] GridArea not found! Tracker will be disabled.");
    return false;
  }
  if (!m_GridArea->IsBaked())
    engine::LogWarning("[GridTracker] GridArea is not baked. Some features may not work correctly.");
  if (!m_CachedTransform) engine::LogWarning("[GridTracker] Transform not set! Tracker will be disabled.");
  return bool(m_CachedTransform);
}

void BaseGridTracker::OnUpdate() {
  if (!m_IsInitialized || !m_CachedTransform || !m_GridArea) return;
  m_TimeSinceUpdate += engine::loop.Time.Delta;
  Vec3 position = m_CachedTransform->Position();
  if (!ShouldUpdate(position)) return;
  m_LastPosition = position;
  m_TimeSinceUpdate = 0;
  UpdateCells(position);
}
bool BaseGridTracker::ShouldUpdate(const Vec3& currentPos) const {
  return m_TimeSinceUpdate >= m_UpdateInterval ||
         LengthSquared(currentPos - m_LastPosition) >= m_MinMoveDistance * m_MinMoveDistance;
}
void BaseGridTracker::UpdateCells(const Vec3& position) {
  auto cells =
      m_GridArea->GetActiveCells(position, m_IncludeRootCells, m_IncludeNearbyCells, m_NerbySearchRadiusMultiplier);
  std::set<uint8_t> now(cells.begin(), cells.end());
  if (now == m_CurrentCells) return;
  std::set<uint8_t> before = std::exchange(m_CurrentCells, now);
  for (uint8_t cell : before) {
    if (now.contains(cell)) continue;
    OnCellExited(cell);
    if (m_ShowDebugInfo) engine::LogInfo("[GridTracker] Покинул ячейку {}", cell);
  }
  for (uint8_t cell : now) {
    if (before.contains(cell)) continue;
    OnCellEntered(cell);
    if (m_ShowDebugInfo) engine::LogInfo("[GridTracker] Вошел в ячейку {}", cell);
  }
  OnCellsChanged(m_CurrentCells);
}
void BaseGridTracker::ForceUpdate(bool cleanCells) {
  if (!m_IsInitialized || !m_GridArea || !m_CachedTransform) return;
  if (cleanCells) m_CurrentCells.clear();
  UpdateCells(m_CachedTransform->Position());
}

void VehicleGridTracker::Initialize(engine::SceneObject* trackerTransform, GridArea* gridArea) {
  m_IncludeNearbyCells = true;
  m_NerbySearchRadiusMultiplier = 0.5f;
  BaseGridTracker::Initialize(trackerTransform, gridArea);
}

}  // namespace Nox::HierarchicalGrid
