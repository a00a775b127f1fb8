/*
 * Bakes a rectangle into a root cell and equal leaves, answers which cells lie at a position, and
 * turns those answers into enter and exit events for a moving object. BakeGrid() orders the cells
 * so that an id is the index plus one, and the lookups count on that. A query is flattened onto
 * the grid's plane, tested against the root, resolved to a leaf by division, then widened to
 * parents and neighbours. A tracker does nothing until Initialize() succeeds; after that it
 * compares its newest set of cells with the one before.
 */
#include "foundation/world/grid_area.h"

#include <cmath>

#include "foundation/stack_pool.h"

namespace Nox::HierarchicalGrid {

using engine::Vec2;
using engine::Vec3;

DESCRIBE(GridCell) { FIELDS(Id, ParentId, Level, ChildIds, Center, Size, Min, Max, IsLeaf); }
// The baked cells are stored along with the settings, so IsBaked() can be true before BakeGrid()
// has ever run.
DESCRIBE(GridArea) { FIELDS(m_Center, m_Size, m_Subdivisions, m_SubdivisionCount, m_UseYAxis, m_BakedCells); }

// Stored cells are kept as they are. The default of one subdivision with 0 rows bakes nothing and
// logs no error, so the area waits for Setup(); with no subdivisions the root alone is baked, as a
// leaf.
void GridArea::OnCreate() {
  if (RemoveIfSurplus() || IsBaked()) return;
  if (m_SubdivisionCount == 0 || Rows() >= 1) BakeGrid();
}
void GridArea::Setup(const Vec2& center, const Vec2& size, int rows, int columns, bool useYAxis) {
  m_Center = center;
  m_Size = size;
  m_Subdivisions = {{float(rows), float(columns)}};
  m_UseYAxis = useYAxis;
  BakeGrid();
}
void GridArea::ClearBakedData() { m_BakedCells.clear(); }

bool GridArea::ValidateGridConfiguration() const {
  if (m_Size.x <= 0 || m_Size.y <= 0) {
    engine::LogError("Размер сетки должен быть больше нуля!");
    return false;
  }
  // The root takes one id, so at most 254 leaves fit into ids 1 to 255. The product is taken in 64
  // bits so that huge counts can't overflow and pass.
  if (!m_SubdivisionCount || (Rows() >= 1 && Columns() >= 1 && int64_t(Rows()) * Columns() < MAX_CELLS)) return true;
  engine::LogError("[GridArea] {} x {} cells: there may be 1 to {}", Rows(), Columns(), MAX_CELLS - 1);
  return false;
}

bool GridArea::BakeGrid() {
  if (!ValidateGridConfiguration()) {
    engine::LogError("[GridArea] Невалидная конфигурация сетки!");
    return false;
  }
  int rows = Rows(), columns = Columns();
  auto makeCell = [&](int id, int parent, int level, Vec2 center, Vec2 size, bool leaf) {
    GridCell cell;
    cell.Id = uint8_t(id);
    cell.ParentId = uint8_t(parent);
    cell.Level = uint8_t(level);
    // Across the plane a cell is 1 thick around 0, so its box spans -0.5 to 0.5 there.
    // GetActiveCells() sets that coordinate to 0 to land inside.
    cell.Center = OnPlane(center);
    cell.Size = OnPlane(size, 1);
    cell.Min = cell.Center - cell.Size * 0.5f;
    cell.Max = cell.Center + cell.Size * 0.5f;
    cell.IsLeaf = leaf;
    return cell;
  };
  m_BakedCells = {makeCell(ROOT_CELL_ID, ROOT_CELL_PARENT_ID, 0, m_Center, m_Size, m_SubdivisionCount == 0)};
  // Without subdivisions rows and columns are 0; max() avoids a division by zero, and the loop
  // below adds nothing.
  Vec2 corner = m_Center - m_Size * 0.5f,
       size{m_Size.x / float(std::max(columns, 1)), m_Size.y / float(std::max(rows, 1))};
  for (int row = 0; row < rows; ++row)
    for (int column = 0; column < columns; ++column) {
      // With 2 rows, 3 columns, centre (10, 20) and size (60, 30), the corner is (-20, 5) and a
      // leaf is 20 by 15; row 1, column 2 gets centre (30, 27.5) and id 7. The root is indexed
      // anew each time because push_back() may move the cells.
      int id = int(m_BakedCells.size()) + 1;
      Vec2 center = corner + size * Vec2{float(column) + 0.5f, float(row) + 0.5f};
      m_BakedCells[0].ChildIds.push_back(uint8_t(id));
      m_BakedCells.push_back(makeCell(id, ROOT_CELL_ID, 1, center, size, true));
    }
  if (m_SubdivisionCount)
    engine::LogInfo("[GridArea] Cached {} leaf cells. Grid: {}x{}", rows * columns, rows, columns);
  engine::LogInfo("[GridArea] Сетка успешно запечена: {} ячеек", m_BakedCells.size());
  return true;
}

const GridCell* GridArea::GetCell(int cellId) const {
  return cellId >= 1 && cellId <= CellCount() ? &m_BakedCells[size_t(cellId - 1)] : nullptr;
}

// Needs baked cells, since it reads the root unchecked.
const GridCell* GridArea::FindLeafCell(const Vec3& position) const {
  const GridCell& root = m_BakedCells[0];
  if (root.IsLeaf) return &root;
  const GridCell* first = GetCell(ROOT_CELL_ID + 1);
  if (!first || first->Size.x <= 0 || SecondAxis(first->Size) <= 0) return nullptr;
  // In a 4 x 4 grid of 100 x 100 around the origin, x = 12 and z = -30 give column 62 / 25 = 2,
  // row 20 / 25 = 0, index 2 and so id 4. Rounding down keeps a point just below the corner at -1
  // instead of 0.
  int column = engine::FloorToInt((position.x - root.Min.x) / first->Size.x);
  int row = engine::FloorToInt((SecondAxis(position) - SecondAxis(root.Min)) / SecondAxis(first->Size));
  if (column < 0 || row < 0 || column >= Columns() || row >= Rows()) {
    engine::LogWarning("[FindLeafCell] Grid indices out of bounds: ({}, {}). Grid size: {}x{}", column, row, Rows(),
                       Columns());
    return nullptr;
  }
  int index = row * Columns() + column;
  const GridCell* leaf = GetCell(first->Id + index);
  constexpr float rounding = 0.001f;  // a point on the line between two cells belongs to one of them
  // Stored boxes may disagree with the division above, so the leaf's own box has the last word.
  if (!leaf || leaf->DistanceToPoint(position) <= rounding) return leaf;
  auto text = [](const Vec3& point) { return fmt::format("({}, {}, {})", point.x, point.y, point.z); };
  engine::LogWarning("[FindLeafCell] Cell at index {} doesn't contain position {}. Cell bounds: {} to {}", index,
                     text(position), text(leaf->Min), text(leaf->Max));
  return nullptr;
}

void GridArea::AddCellHierarchy(uint8_t cellId, std::vector<uint8_t>& result, bool includeRootCell) const {
  if (cellId == ROOT_CELL_PARENT_ID) return engine::LogError("[GridArea] Invalid cell ID: {}", cellId);
  std::vector<uint8_t>* path;
  auto borrowed = Utility::StackPool<uint8_t>::Get(path);
  path->push_back(cellId);
  int steps = 0;
  for (; steps < MAX_ITERATIONS_ADD_CELL; ++steps) {
    const GridCell* cell = GetCell(path->back());
    // Unless the root is wanted, the walk stops at the root's child. A parent id of 0 marks the
    // top.
    if (!cell || cell->ParentId == ROOT_CELL_PARENT_ID || (cell->ParentId == ROOT_CELL_ID && !includeRootCell)) break;
    path->push_back(cell->ParentId);
  }
  if (steps == MAX_ITERATIONS_ADD_CELL)
    engine::LogError("[GridArea] Unable to find parent cell for cell ID: {} after {} iterations.", cellId, steps);
  // The path was gathered upwards and is added in reverse, parents first: leaf 2 with the root
  // gives 1, 2. A path cut off by the step limit is added too.
  result.insert(result.end(), path->rbegin(), path->rend());
}

// Measures to the nearest point of each box, not to its centre. The leaf is skipped by address, so
// it must be an element of m_BakedCells and not a copy.
void GridArea::AddNearbyCells(const Vec3& position, const GridCell& leaf, std::vector<uint8_t>& result,
                              float multiplier) const {
  float radius = std::max(leaf.Size.x, SecondAxis(leaf.Size)) * multiplier;
  for (const GridCell& cell : m_BakedCells)
    if (cell.IsLeaf && &cell != &leaf && cell.DistanceToPoint(position) <= radius) result.push_back(cell.Id);
}

// Finding the leaf takes two divisions, which is less than looking the position up in a cache would.
std::vector<uint8_t> GridArea::GetActiveCells(const Vec3& position, bool includeRootCell, bool includeNearbyCells,
                                              float nearbySearchRadiusMultiplier) const {
  std::vector<uint8_t> cells;
  Vec3 flat = OnPlane({position.x, SecondAxis(position)});
  // IsBaked() has to come first, because the root is read by index.
  const GridCell* leaf = IsBaked() && m_BakedCells[0].ContainsPoint(flat) ? FindLeafCell(flat) : nullptr;
  if (!leaf) return cells;
  AddCellHierarchy(leaf->Id, cells, includeRootCell);
  if (includeNearbyCells) AddNearbyCells(flat, *leaf, cells, nearbySearchRadiusMultiplier);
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
  // Set before the first frame so that movement is measured from here. The update below reports
  // the starting cells as entered, which only listeners added earlier will hear.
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
  // Either enough time or enough distance will do. Squares are compared to save a root: 0.5
  // becomes 0.25.
  return m_TimeSinceUpdate >= m_UpdateInterval ||
         LengthSquared(currentPos - m_LastPosition) >= m_MinMoveDistance * m_MinMoveDistance;
}
void BaseGridTracker::UpdateCells(const Vec3& position) {
  auto cells =
      m_GridArea->GetActiveCells(position, m_IncludeRootCells, m_IncludeNearbyCells, m_NerbySearchRadiusMultiplier);
  // The new set is in place before any event fires, so a listener that calls IsInCell() gets the
  // new state.
  m_PreviousCells = std::exchange(m_CurrentCells, {cells.begin(), cells.end()});
  if (!HasCellsChanged()) return;
  ProcessCellChanges();
  OnCellsChanged(m_CurrentCells);
}

void BaseGridTracker::ProcessCellChanges() {
  const std::set<uint8_t> before = m_PreviousCells, now = m_CurrentCells;  // a listener may force an update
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
}
void BaseGridTracker::ForceUpdate(bool cleanCells) {
  if (!m_IsInitialized || !m_GridArea || !m_CachedTransform) return;
  // With the old set emptied, no exits are told. Outside the grid both sets are then empty and no
  // event fires at all.
  if (cleanCells) m_CurrentCells.clear();
  UpdateCells(m_CachedTransform->Position());
}

void VehicleGridTracker::Initialize(engine::SceneObject* trackerTransform, GridArea* gridArea) {
  // Must precede the base call, which runs the first query at once.
  m_IncludeNearbyCells = true;
  m_NerbySearchRadiusMultiplier = 0.5f;
  BaseGridTracker::Initialize(trackerTransform, gridArea);
}

}  // namespace Nox::HierarchicalGrid
