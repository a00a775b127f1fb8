#include "customisation/livery/livery_painter_manager.h"

#include <algorithm>

namespace Kelto::LiveryCreatorSystem {

DESCRIBE(LiveryPainterManager::Data) { FIELD(unlockedDecals).As("uD"); }
DESCRIBE(LiveryPainterManager) {}

void LiveryPainterManager::UnlockDecal(int id) {
  if (m_Unlocked.insert(id).second) SaveData();
}
void LiveryPainterManager::LockDecal(int id) {
  if (m_Unlocked.erase(id)) SaveData();
}

bool LiveryPainterManager::IsDecalAvailable(const LiveryDecalConfig& config) const {
  if (IsDecalUnlocked(config.Id)) return true;
  switch (config.PurchaseType) {
    case DecalPurchaseType::Free: return true;
    case DecalPurchaseType::Achievement:
      return IsAchievementCompleted && std::ranges::any_of(config.RequireAchievements, IsAchievementCompleted);
    case DecalPurchaseType::ClanLevel: return MyClanHasLevel && MyClanHasLevel(config.RequireClanLevel);
    default: return false;
  }
}

void LiveryPainterManager::LoadData() {
  Data data;
  if (m_Saved.Load(data)) m_Unlocked = {data.unlockedDecals.begin(), data.unlockedDecals.end()};
}

}  // namespace Kelto::LiveryCreatorSystem
