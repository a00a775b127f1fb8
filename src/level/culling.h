#pragma once
// Switches things off that are far from the player's car, first by cells of the level's grid, then by distance.
#include <deque>
#include <unordered_set>

#include "app/entry_point.h"
#include "foundation/world/grid_area.h"

namespace Drav::VehicleManagment {
class Vehicle;
}

namespace Drav::Gameplay::Environment {

class CullingManager;

// Whether the player would notice something that comes or goes there.
bool IsSeen(const engine::Vec3& place, float around = 30);  // around: metres within which he notices it behind him, too

class CullingObject : public engine::Component {
  CLASS(CullingObject, engine::Component)
 public:
  float DistanceCulling = 50;  // metres to the car within which it is there
  bool UseGrid = true;
  uint8_t CellId = 0;  // 0: in no cell
  bool IsCulled = false;
  engine::Event<> OnCulling, OnUnCulling;
  float DistanceCullingSqr() const { return DistanceCulling * DistanceCulling; }
  void Cull() { Switch(true); }
  void UnCull() { Switch(false); }

 protected:
  void OnCreate() override;
  void OnDestroy() override;

 private:
  void Switch(bool cull);
  std::vector<engine::Ref<engine::SceneObject>> m_ObjectsForCulling;
  engine::Ref<CullingManager> m_CullingManager;
};

class CullingManager : public engine::Component, public IInitializable {
  CLASS(CullingManager, engine::Component)
 public:
  void Initialize() override;
  bool IsInitialized() const override { return true; }
  void RegCullingObject(CullingObject& object);
  void UnregCullingObject(CullingObject& object);
  void OnCellEntered(int cellId);
  void OnCellExited(int cellId);

 protected:
  void OnUpdate() override;

 private:
  using Objects = std::unordered_set<engine::Ref<CullingObject>>;
  bool NeedsPass();
  void Pass();
  bool Test(CullingObject& object, const engine::Vec3& car) const;  // false: there was nothing to test

  float m_UpdateInterval = 0.2f, m_DistanceThreshold = 3;  // seconds, metres
  bool m_SkipInactiveObjects = false, m_UseBatching = true;
  int m_ObjectsPerFrame = 50;

  Objects m_Active;
  std::unordered_map<uint8_t, Objects> m_Cells;
  std::vector<engine::Ref<CullingObject>> m_PendingAdd, m_PendingRemove, m_Processing;
  size_t m_Next = 0;
  engine::Ref<VehicleGridTracker> m_Tracker;
  bool m_Initialized = false, m_PassInProgress = false;
  float m_Timer = 0;
  engine::Vec3 m_LastPosition{INFINITY, 0, 0};
};

}  // namespace Drav::Gameplay::Environment
