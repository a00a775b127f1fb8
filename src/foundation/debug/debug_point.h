#pragma once
// For developers: shows what the level's grid answers at the place of its object, in a window and as lines.
#include "engine/scene/debug_window.h"
#include "foundation/world/grid_area.h"

namespace Nox::HierarchicalGrid {

// Ready, but no scene has it yet.
class DebugPoint : public engine::Component, public engine::IDebugWindow {
  CLASS(DebugPoint, engine::Component)
 public:
  const std::vector<uint8_t>& ActiveCells() const { return m_ActiveCells; }
  int PrimaryCell() const { return m_ActiveCells.empty() ? 0 : m_ActiveCells.back(); }
  void ForceUpdate();  // and says so in the log

  std::string DebugTitle() const override { return "DebugPoint " + Object().Name; }
  void DrawDebug(engine::DebugGui& gui) override;

 protected:
  void OnEnable() override;
  void OnUpdate() override;

 private:
  void Refresh();

  engine::Ref<GridArea> m_GridArea;
  bool m_AutoFindGridArea = true, m_UpdateInRuntime = true, m_IncludeRootCells = true, m_IncludeNearbyCells = true;
  float m_UpdateInterval = 0.1f;
  Drav::RangeValidationAttribute<float, 0, 10> m_NearbySearchRadiusMultiplier = 1;
  bool m_ShowPoint = true, m_ShowActiveCells = true, m_ShowCellInfo = false, m_ShowConnections = false;
  float m_PointSize = 0.2f;
  engine::Color m_PointColor{1, 0, 0, 1};

  std::vector<uint8_t> m_ActiveCells;
  engine::Vec3 m_LastPosition;
  float m_DistanceFromLastPosition = 0, m_TimeSinceUpdate = 0;
};

}  // namespace Nox::HierarchicalGrid
