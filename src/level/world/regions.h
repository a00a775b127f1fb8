#pragma once
// The named parts of a level: which one a place lies in, and which ones the player has ever visited.
#include "data/saved_document.h"
#include "engine/text/localization.h"
#include "level/level_manager.h"

namespace Drav::Gameplay::Environment::Regions {

class Region : public engine::Component {
  CLASS(Region, engine::Component)
 public:
  engine::Term TermName;  // the region's name; saves remember the region by it
  uint8_t Priority = 0;   // the highest one counts where regions overlap
  bool Contains(const engine::Vec3& worldPosition, bool ignoreY) const;

 private:
  engine::Vec3 m_Size{100, 100, 100};  // of the box around the object
};

class RegionManager : public engine::Component {
  CLASS(RegionManager, engine::Component)
 public:
  static constexpr const char* SAVE_KEY = "ENVIRONMENT_REGION_SAVES";
  static constexpr float VISIT_REGION_DELAY = 5;  // seconds
  // How many regions have been visited, at the level's start and with each new one. Quests count them.
  static inline engine::ReplayEvent<int> OnVisitedRegionsTotal;

  struct Data {
    CLASS(Data, void)
    std::vector<std::string> visitedRegions;
  };

  const std::vector<std::string>& VisitedRegions() const { return m_VisitedRegions.visitedRegions; }
  Region* FindRegion(const engine::Vec3& position, bool ignoreY) const;
  bool TryGetRegionAtPosition(const engine::Vec3& position, Region*& region, bool ignoreY) const {
    return (region = FindRegion(position, ignoreY)) != nullptr;
  }
  std::string GetLocalizedRegionNameByPosition(const engine::Vec3& position, bool ignoreY) const;
  void SendMessageVisitedRegionsToQuestController();
  void SaveData() { m_Document.Save(m_VisitedRegions); }
  void LoadData() { m_Document.Load(m_VisitedRegions); }

 protected:
  void OnStart() override;
  void OnUpdate() override;
  void OnDestroy() override { OnVisitedRegionsTotal.Forget(); }  // the next level may play with another save

 private:
  engine::Task<void> InitializeAsync();
  void CheckVisit();
  std::vector<engine::Ref<Region>> m_Regions;  // by default all regions below it
  Data m_VisitedRegions;
  Drav::Data::SavedDocument<Data> m_Document{SAVE_KEY, "Environment Region Saves"};
  bool m_Inited = false;
  float m_VisiteRegionTimer = 0;
};

}  // namespace Drav::Gameplay::Environment::Regions
