/*
 * Switches the scene objects of each CullingObject on or off as the player's car moves. An object
 * registers itself on creation; if its cell is not active it is culled at once, otherwise it joins
 * m_Active. The tracker's cell events fill two queues that OnUpdate empties before it asks
 * NeedsPass, and Pass then tests a snapshot of m_Active in batches. IsSeen stands apart from this
 * and judges a place from the main camera.
 */
#include "level/culling.h"

#include <array>

#include "engine/physics/physics.h"
#include "engine/render/camera.h"
#include "foundation/layers.h"
#include "level/level_manager.h"

namespace Drav::Gameplay::Environment {

DESCRIBE(CullingObject) { FIELDS(DistanceCulling, UseGrid, m_ObjectsForCulling); }
DESCRIBE(CullingManager) {
  FIELDS(m_UpdateInterval, m_DistanceThreshold, m_SkipInactiveObjects, m_UseBatching, m_ObjectsPerFrame);
}

bool IsSeen(const engine::Vec3& place, float around) {
  auto* camera = engine::Camera::Main();
  if (!camera) return false;
  const engine::Vec3 eye = camera->Object().Position(), way = place - eye;
  const float distance = Length(way);
  // Beyond `around`, a place must be nearer than 170 m and less than 60 degrees off the view
  // direction, as half the distance means a cosine of 0.5. At 100 m, a dot product of 40 is turned
  // down and one of 60 goes on to the rays.
  if (distance >= around && (distance >= 170 || Dot(way, camera->Object().Forward()) <= distance * 0.5f)) return false;
  // The place is hidden if houses cover a whole car there.
  const engine::Vec3 side = Normalized(engine::Vec3{way.z, 0, -way.x}) * 3, middle = way + engine::Vec3{0, 1, 0};
  return std::ranges::any_of(std::array{middle, middle - side, middle + side}, [&](const engine::Vec3& sight) {
    engine::RayHit wall;
    // One free ray is enough. Each stops 1 m short, so that something standing at the place itself
    // doesn't count as cover.
    return !engine::physics.Raycast(eye, sight, Length(sight) - 1, wall,
                                    {.Layers = engine::LayerBit(Layers::Default) | engine::LayerBit(Layers::World)});
  });
}

void CullingObject::OnCreate() {
  m_CullingManager = EntryPoint::Get<CullingManager>();
  if (GridArea* grid = UseGrid ? GridArea::Instance() : nullptr) {
    auto cells = grid->GetActiveCells(Object().Position());
    CellId = cells.empty() ? 0 : cells[0];
  }
  if (m_CullingManager) m_CullingManager->RegCullingObject(*this);  // things may stand without a level
}
void CullingObject::OnDestroy() {
  if (m_CullingManager) m_CullingManager->UnregCullingObject(*this);
}

void CullingObject::Switch(bool cull) {
  // Keeps the events to one per change.
  if (IsCulled == cull) return;
  for (auto& object : m_ObjectsForCulling) object->SetActive(!cull);
  IsCulled = cull;
  (cull ? OnCulling : OnUnCulling)();
}

void CullingManager::Initialize() {
  m_Tracker = EntryPoint::Get<LevelManager>()->GetOrAddGridTracker();
  m_Tracker->OnCellEntered.Add(this, &CullingManager::OnCellEntered);
  m_Tracker->OnCellExited.Add(this, &CullingManager::OnCellExited);
  // Comes after both handlers are attached, so that cells reported by this call reach them.
  m_Tracker->ForceUpdate(true);
  m_Initialized = true;
}

void CullingManager::RegCullingObject(CullingObject& object) {
  if (object.UseGrid && object.CellId) {
    // Filed under its cell even if it is culled next, because OnCellEntered looks here to bring it
    // back.
    m_Cells[object.CellId].insert(object);
    if (!m_Tracker || !m_Tracker->IsInCell(object.CellId)) return object.Cull();
  }
  m_Active.insert(object);
}

void CullingManager::UnregCullingObject(CullingObject& object) {
  m_Active.erase(&object);
  if (auto cell = m_Cells.find(object.CellId); cell != m_Cells.end()) {
    cell->second.erase(&object);
    if (cell->second.empty()) m_Cells.erase(cell);
  }
}

void CullingManager::OnCellEntered(int cellId) {  // the next pass switches them on
  if (auto cell = m_Cells.find(uint8_t(cellId)); cell != m_Cells.end())
    m_PendingAdd.insert(m_PendingAdd.end(), cell->second.begin(), cell->second.end());
}
void CullingManager::OnCellExited(int cellId) {
  auto cell = m_Cells.find(uint8_t(cellId));
  if (cell == m_Cells.end()) return;
  // Goes over a copy: Cull raises OnCulling, and a listener that destroys a culling object would
  // change the set during the loop.
  for (const auto& object : std::vector(cell->second.begin(), cell->second.end())) {
    if (object) object->Cull();
    m_PendingRemove.push_back(object);
  }
}

void CullingManager::OnUpdate() {
  if (!m_Initialized) return;
  if (!m_PendingAdd.empty()) m_LastPosition = {INFINITY, 0, 0};  // forces a pass for them, also if the car stands
  for (auto& object : std::exchange(m_PendingAdd, {}))
    if (object) m_Active.insert(object);
  for (auto& object : std::exchange(m_PendingRemove, {})) m_Active.erase(object);
  if (NeedsPass()) Pass();
}

static const VehicleManagment::Vehicle* PlayerVehicle() {
  return engine::Ref(EntryPoint::Get<LevelManager>())->SelectedVehicle.get();
}

bool CullingManager::NeedsPass() {
  if (m_Active.empty()) return false;
  m_Timer += engine::loop.Time.Delta;
  const auto* vehicle = PlayerVehicle();
  // Pass relies on this check for a vehicle. m_Timer returns to 0 when a pass begins, so the
  // second batch waits out the interval and later ones follow frame by frame. With the defaults,
  // 120 objects take 50, a wait of 0.2 s, 50, then 20.
  if (m_Timer < m_UpdateInterval || !vehicle) return false;
  if (m_PassInProgress) return true;
  engine::Vec3 position = vehicle->Object().Position();
  if (Distance(position, m_LastPosition) < m_DistanceThreshold) return false;
  m_LastPosition = position;
  m_Timer = 0;
  return true;
}

void CullingManager::Pass() {
  engine::Vec3 car = PlayerVehicle()->Object().Position();
  if (!m_PassInProgress) {
    m_Processing.assign(m_Active.begin(), m_Active.end());
    m_Next = 0;
    m_PassInProgress = true;
  }
  size_t most = m_UseBatching ? size_t(m_ObjectsPerFrame) : m_Processing.size();
  // Objects that are skipped or turned down by Test don't use up the batch.
  for (size_t tested = 0; m_Next < m_Processing.size() && tested < most; ++m_Next)
    if (m_Active.contains(m_Processing[m_Next]))  // skips objects that were removed since the pass began
      tested += Test(*m_Processing[m_Next], car);
  if (m_Next < m_Processing.size()) return;
  m_PassInProgress = false;
  m_Processing.clear();
}

bool CullingManager::Test(CullingObject& object, const engine::Vec3& car) const {
  if (!object.Enabled() || (m_SkipInactiveObjects && !object.Object().Active())) return false;
  if (object.Object().Get<VehicleManagment::Vehicle>()) return false;
  // Comparing squares saves the root: for a limit of 50 m, an object 60 m away has 3600 against
  // 2500 and is culled.
  float square = LengthSquared(object.Object().Position() - car);
  square <= object.DistanceCullingSqr() ? object.UnCull() : object.Cull();
  return true;
}

}  // namespace Drav::Gameplay::Environment
