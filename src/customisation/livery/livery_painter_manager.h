#pragma once
// Which decals the player may use: what he won is kept in his save; others follow his achievements or his gang.
#include <functional>
#include <set>

#include "app/entry_point.h"
#include "customisation/decal_catalogue.h"
#include "data/saved_document.h"
#include "economy/rewards.h"
#include "vehicle/decals.h"

namespace Kelto::LiveryCreatorSystem {

class LiveryPainterManager : public engine::Component,
                             public Drav::IInitializable,
                             public IDecalCatalogue,
                             public RewardSystem::IDecalOwner {
  CLASS(LiveryPainterManager, engine::Component)
 public:
  static constexpr const char* SAVE_KEY = "LIVERY_PAINTER_SAVES";
  struct Data {
    CLASS(Data, void)
    std::vector<int32_t> unlockedDecals;
  };

  // Of subsystems that stand above this one.
  static inline std::function<bool(const std::string& achievement)> IsAchievementCompleted;
  static inline std::function<bool(int level)> MyClanHasLevel;

  void Initialize() override { LoadData(); }
  bool IsInitialized() const override { return true; }

  bool HasDecal(int32_t id) const override { return ListLiveryDecalConfigs::All().Find(id); }
  bool IsDecalUnlocked(int id) const override { return m_Unlocked.contains(id); }
  void UnlockDecal(int id) override;
  void LockDecal(int id);
  std::string DecalPicture(int id) const override { return LiveryCreatorSystem::DecalPicture(id); }
  // Without paying: decals for money are so only when they were won.
  bool IsDecalAvailable(const LiveryDecalConfig& config) const;

 private:
  void LoadData();
  void SaveData() const { m_Saved.Save({{m_Unlocked.begin(), m_Unlocked.end()}}); }

  std::set<int32_t> m_Unlocked;
  Drav::Data::SavedDocument<Data> m_Saved{SAVE_KEY, "Livery Painter Saves"};
};

}  // namespace Kelto::LiveryCreatorSystem
