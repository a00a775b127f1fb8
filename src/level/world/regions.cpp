#include "level/world/regions.h"

#include "engine/text/localization.h"

namespace Drav::Gameplay::Environment::Regions {

DESCRIBE(Region) { FIELDS(TermName, Priority, m_Size); }
DESCRIBE(RegionManager) { FIELDS(m_Regions); }
DESCRIBE_AS(RegionManager::Data, "RegionSaves") { FIELD(visitedRegions).As("vR"); }

bool Region::Contains(const engine::Vec3& worldPosition, bool ignoreY) const {
  engine::Vec3 away = worldPosition - Object().Position();
  return std::abs(away.x) <= m_Size.x / 2 && std::abs(away.z) <= m_Size.z / 2 &&
         (ignoreY || std::abs(away.y) <= m_Size.y / 2);
}

void RegionManager::OnStart() {
  if (m_Regions.empty())
    for (Region* region : Object().GetAllInChildren<Region>()) m_Regions.push_back(region);
  InitializeAsync();
}

engine::Task<void> RegionManager::InitializeAsync() {
  co_await engine::Until([] { return engine::Ref(EntryPoint::Get<LevelManager>())->IsInitialized(); });
  m_Inited = true;
  LoadData();
  SendMessageVisitedRegionsToQuestController();
}

void RegionManager::SendMessageVisitedRegionsToQuestController() {
  if (!m_Inited || m_Regions.size() < 2) return;  // a level that is all one region has no parts to see
  const auto total = std::ranges::count_if(
      m_Regions, [this](const auto& region) { return std::ranges::count(VisitedRegions(), region->TermName) > 0; });
  if (total > 0) OnVisitedRegionsTotal(int(total));
}

void RegionManager::OnUpdate() {
  m_VisiteRegionTimer += engine::loop.Time.Delta;
  if (m_VisiteRegionTimer <= VISIT_REGION_DELAY) return;
  CheckVisit();
  m_VisiteRegionTimer = 0;
}

void RegionManager::CheckVisit() {
  const engine::Ref level = EntryPoint::Get<LevelManager>();
  if (!m_Inited || !level->SelectedVehicle) return;
  Region* region = FindRegion(level->SelectedVehicle->Object().Position(), true);
  std::vector<std::string>& visited = m_VisitedRegions.visitedRegions;
  if (!region || std::find(visited.begin(), visited.end(), region->TermName) != visited.end()) return;
  visited.push_back(region->TermName);
  SendMessageVisitedRegionsToQuestController();
  SaveData();
}

Region* RegionManager::FindRegion(const engine::Vec3& position, bool ignoreY) const {
  Region* found = nullptr;
  for (const auto& region : m_Regions)
    if (region->Contains(position, ignoreY) && (!found || region->Priority > found->Priority)) found = region.get();
  return found;
}

std::string RegionManager::GetLocalizedRegionNameByPosition(const engine::Vec3& position, bool ignoreY) const {
  Region* region = FindRegion(position, ignoreY);
  return region ? engine::Translate(region->TermName) : "";
}

}  // namespace Drav::Gameplay::Environment::Regions
