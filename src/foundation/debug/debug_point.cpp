/*
 * Samples the grid at the object's position and shows the result. Refresh stores the cell ids and
 * the distance moved; it runs from OnUpdate at an interval, or from ForceUpdate on demand.
 * DrawDebug only reads the stored ids but draws from the current position, so between refreshes
 * its lines can start away from the sampled place.
 */
#include "foundation/debug/debug_point.h"

#include <fmt/ranges.h>

#include "foundation/debug/debug_tools.h"

namespace Nox::HierarchicalGrid {

DESCRIBE(DebugPoint) {
  FIELD(m_GridArea).Optional();
  FIELDS(m_AutoFindGridArea, m_UpdateInRuntime, m_UpdateInterval, m_IncludeRootCells, m_IncludeNearbyCells,
         m_NearbySearchRadiusMultiplier, m_ShowPoint, m_PointSize, m_PointColor, m_ShowActiveCells, m_ShowCellInfo,
         m_ShowConnections);
  METHOD(ForceUpdate);
}

void DebugPoint::OnEnable() {
  // A grid that was set by hand wins over the automatic one.
  if (!m_GridArea && m_AutoFindGridArea) m_GridArea = GridArea::Instance();
}

void DebugPoint::OnUpdate() {
  m_TimeSinceUpdate += engine::loop.Time.Delta;
  if (m_UpdateInRuntime && m_TimeSinceUpdate >= m_UpdateInterval) Refresh();
}

void DebugPoint::Refresh() {
  // The excess is dropped, not carried over: with frames of 0.03 seconds and an interval of 0.1, a
  // refresh comes every fourth frame, after 0.12 seconds.
  m_TimeSinceUpdate = 0;
  engine::Vec3 position = Object().Position();
  // The exchange stores the new position and hands back the old one, so the distance is measured
  // from the previous refresh.
  m_DistanceFromLastPosition = Distance(position, std::exchange(m_LastPosition, position));
  m_ActiveCells.clear();
  if (m_GridArea)
    m_ActiveCells =
        m_GridArea->GetActiveCells(position, m_IncludeRootCells, m_IncludeNearbyCells, m_NearbySearchRadiusMultiplier);
}

void DebugPoint::ForceUpdate() {
  Refresh();
  engine::LogInfo("[DebugPoint] Updated at ({}, {}, {}). Active cells: {}", m_LastPosition.x, m_LastPosition.y,
                  m_LastPosition.z, fmt::format("{}", fmt::join(m_ActiveCells, ", ")));
}

void DebugPoint::DrawDebug(engine::DebugGui& gui) {
  if (gui.Button("Force Update")) ForceUpdate();
  gui.Label("Primary cell: {}, moved {:.2f}", PrimaryCell(), m_DistanceFromLastPosition);
  engine::Vec3 position = Object().Position();
  if (m_ShowPoint) Drav::DebugExt::DrawWireCube(position, engine::Vec3::One * m_PointSize, m_PointColor, 0);
  for (uint8_t id : m_ActiveCells) {
    const GridCell* cell = m_GridArea ? m_GridArea->GetCell(id) : nullptr;
    if (!cell) continue;
    if (m_ShowActiveCells) Drav::DebugExt::DrawWireCube(cell->Center, cell->Size, m_PointColor, 0);
    if (m_ShowConnections) engine::DebugLines::Add(position, cell->Center, m_PointColor, engine::loop.Time.Game);
    if (m_ShowCellInfo) gui.Label("Cell {}: level {}, parent {}", cell->Id, cell->Level, cell->ParentId);
  }
}

}  // namespace Nox::HierarchicalGrid
