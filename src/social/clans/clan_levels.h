#pragma once
// The table of clan levels: what each level looks like, and what it brings.
#include "engine/math/vector.h"
#include "engine/scene/content.h"
#include "engine/ui/values.h"
#include "foundation/text_helper.h"

namespace Drav::Clans {

class ClanInfo;

class BaseClanLevelReward : public engine::Asset {
  CLASS(BaseClanLevelReward, engine::Asset)
 public:
  virtual std::string Description() const { return {}; }
};
class MembersCountReward : public BaseClanLevelReward {  // room for more members
  CLASS(MembersCountReward, BaseClanLevelReward)
 public:
  int32_t AdditionalMembersCount() const { return m_AdditionalMembersCount; }
  std::string Description() const override;

 private:
  int32_t m_AdditionalMembersCount = 1;         // in addition to the one that each level brings
  Kelto::Utils::UniversalString m_Description;  // replaces the usual text if the level also brings other things
};
class OnlyDescriptionClanLevelReward : public BaseClanLevelReward {
  CLASS(OnlyDescriptionClanLevelReward, BaseClanLevelReward)
 public:
  std::string Description() const override { return _description.ToString(); }

 private:
  Kelto::Utils::UniversalStringFormat _description;
};

class ClanLevelData {
  CLASS(ClanLevelData, void)
 public:
  int32_t TargetLevel() const { return m_TargetLevel; }
  engine::ui::Picture GetIconAsync() const { return m_RefIcon; }
  engine::ui::Tint IconColor() const { return m_IconColor; }
  const BaseClanLevelReward* Reward() const { return m_Reward.get(); }
  std::string Description() const { return m_Reward ? m_Reward->Description() : std::string(); }
  bool IsReached(const ClanInfo& clan) const;

 private:
  int32_t m_TargetLevel = 2;
  engine::ui::Picture m_RefIcon;
  engine::ui::Tint m_IconColor = engine::ui::White;
  engine::Ref<BaseClanLevelReward> m_Reward;
};

class ClanLevelsSet : public engine::Asset {
  CLASS(ClanLevelsSet, engine::Asset)
 public:
  const std::vector<ClanLevelData>& Levels() const { return m_ClanLevels; }
  int32_t MaxLevel() const;

 private:
  bool m_UseMaxLevelByDatas = true;
  int32_t m_MaxLevel = 50;  // used if m_UseMaxLevelByDatas is false, or if the content names no levels
  std::vector<ClanLevelData> m_ClanLevels;
};

class ClanLevelManager {
 public:
  void Initialize();  // throws std::runtime_error when there is no table
  const ClanLevelsSet* LevelsSet() const { return m_LevelsSet.get(); }
  const ClanLevelData* GetDataByLevel(int32_t level) const;  // the last one for this level, or none

 private:
  engine::Handle<ClanLevelsSet> m_LevelsSet;
};

}  // namespace Drav::Clans
