#pragma once
// The table of clan levels: what each level looks like, and what it brings.
#include "engine/math/vector.h"
#include "engine/scene/content.h"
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
  int32_t AdditionalMembersCount = 1;
  std::string Description() const override;
};
class OnlyDescriptionClanLevelReward : public BaseClanLevelReward {
  CLASS(OnlyDescriptionClanLevelReward, BaseClanLevelReward)
 public:
  std::string Description() const override { return _description.ToString(); }
  Kelto::Utils::UniversalStringFormat _description;
};

struct ClanLevelData {
  CLASS(ClanLevelData, void)
  int32_t TargetLevel = 2;
  std::string Icon;  // a picture's name; "" for none
  engine::Color IconColor{1, 1, 1, 1};
  engine::Ref<BaseClanLevelReward> Reward;

  std::string Description() const { return Reward ? Reward->Description() : std::string(); }
  bool IsReached(const ClanInfo& clan) const;
};

class ClanLevelsSet : public engine::Asset {
  CLASS(ClanLevelsSet, engine::Asset)
 public:
  std::vector<ClanLevelData> Levels;
  int32_t MaxLevel() const;

  bool m_UseMaxLevelByDatas = true;
  int32_t m_MaxLevel = 50;  // when the levels don't say it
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
