/*
 * Declares the achievement configurations, their saved records and the controller that ties both
 * to quests. A configuration is itself a quest configuration, so progress and rewards run through
 * the quest controller, while the record here remembers completion after the quest is gone.
 * Interfaces read the records through filters and follow two events, one for a changed record and
 * one for whether something can be claimed. The records are reliable only once IsInitialized
 * returns true.
 */
#pragma once
// The achievements: long-term goals. Each is a quest until the player has taken its reward; after that only a record
// remains.
#include "quests/quest_controller.h"

namespace Kelto::AchievementsSystem {

using Kelto::QuestSystem::QuestController;

// Adds nothing of its own; the separate type lets achievements have their own list and references.
class AchievementConfig : public Kelto::QuestSystem::SingleQuestConfig {
  CLASS(AchievementConfig, Kelto::QuestSystem::SingleQuestConfig)
};
class ListAchievementConfigs : public engine::Asset, public Kelto::QuestSystem::ListQuestConfigs<AchievementConfig> {
  CLASS(ListAchievementConfigs, engine::Asset)
};

// One record for each achievement, matched to its configuration and its quest by uniqueID.
struct AchievementData {
  CLASS(AchievementData, void)
 public:
  std::string uniqueID;
  bool completed = false;  // the reward was taken
  // Not saved; the controller fills it in after loading, by looking up uniqueID.
  engine::Ref<AchievementConfig> config;
};

enum class AchievementFilter : int32_t { All, ReadyToClaim, InProgress, Completed };
ENUM(AchievementFilter, All, ReadyToClaim, InProgress, Completed)

class AchievementsController : public engine::Component, public Drav::IInitializable {
  CLASS(AchievementsController, engine::Component)
 public:
  static constexpr const char* SAVE_KEY = "ACHIEVEMENTS_SAVES";
  // Marks the quests that this controller creates, so that synchronization can find and remove its
  // own without touching those from other sources.
  static constexpr const char* QUESTS_SOURCE = "ACHIEVEMENTS_CONTROLLER";
  // The shape of the saved document: just the records, under the short names given in the source
  // file.
  struct Data {
    CLASS(Data, void)
   public:
    std::vector<AchievementData> achievements;
  };

  // Raised when a quest with a record changes its status. The reference is to a temporary copy, so
  // a listener that needs the record later must copy it.
  engine::Event<const AchievementData&> OnUpdateAchievement;
  // Raised only when the answer differs from the last one, which starts as false; a listener that
  // joins late should ask HasReadyToClaimAchievements first.
  engine::Event<bool> OnHasReadyToClaimChanged;

  void Initialize() override;
  bool IsInitialized() const override { return _isInitialized; }
  const std::vector<AchievementData>& AchievementDatas() const { return _achievements; }
  const std::vector<engine::Ref<AchievementConfig>>& AchievementConfigs() const;
  AchievementConfig* FindAchievementConfig(const std::string& uniqueID) const;
  // Null when there is no such record. Don't keep the pointer, since adding or erasing records can
  // move them.
  const AchievementData* FindAchievementData(const std::string& uniqueID) const;
  const AchievementData* FindAchievementData(const AchievementConfig* config) const {
    return config ? FindAchievementData(config->UniqueID()) : nullptr;
  }
  std::vector<AchievementData> FindAchievementDatasByFilter(AchievementFilter filter) const;
  bool HasReadyToClaimAchievements(AchievementFilter filter) const;  // any that matches

  bool IsAchievementMatchingFilter(const AchievementData& data, AchievementFilter filter) const;
  bool IsAchievementMatchingFilter(const AchievementConfig* config, AchievementFilter filter) const {
    const AchievementData* data = FindAchievementData(config);
    // A configuration without a record matches no filter, not even All.
    return data && IsAchievementMatchingFilter(*data, filter);
  }
  // Both are false for an empty list. They take records and references to configurations.
  template <class Items> bool IsAllAchievementsMatchingFilter(const Items& items, AchievementFilter filter) const {
    // The check for emptiness is needed because all_of is true for an empty range.
    return !std::empty(items) && std::ranges::all_of(items, [&](const auto& item) { return Matches(item, filter); });
  }
  template <class Items> bool IsAnyAchievementMatchingFilter(const Items& items, AchievementFilter filter) const {
    return std::ranges::any_of(items, [&](const auto& item) { return Matches(item, filter); });
  }
  void SaveData();

 private:
  engine::Task<void> InitializeAsync();
  void SynchronizeWithQuests();
  void QuestStatusChanged(Kelto::QuestSystem::QuestInstance& instance);
  void CheckReadyToClaim();
  AchievementData* FindData(const std::string& uniqueID);
  // These two overloads let the templates above take lists of records as well as lists of
  // configurations.
  bool Matches(const AchievementData& data, AchievementFilter filter) const {
    return IsAchievementMatchingFilter(data, filter);
  }
  bool Matches(const engine::Ref<AchievementConfig>& config, AchievementFilter filter) const {
    return IsAchievementMatchingFilter(config.get(), filter);
  }

  engine::Ref<ListAchievementConfigs> _achievementConfigs;
  engine::Ref<QuestController> _questController;
  std::vector<AchievementData> _achievements;
  Drav::Data::SavedDocument<Data> _document{SAVE_KEY, "Achievements Saves", engine::PlainFormat};
  // _lastHasReadyState holds the answer last reported through OnHasReadyToClaimChanged.
  bool _isInitialized = false, _lastHasReadyState = false;
};

}  // namespace Kelto::AchievementsSystem

namespace Drav {
using Kelto::AchievementsSystem::AchievementFilter;
using Kelto::AchievementsSystem::AchievementsController;
}  // namespace Drav
