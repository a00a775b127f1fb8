#include "social/clans/clan_levels.h"

#include <algorithm>
#include <stdexcept>

#include "engine/text/localization.h"
#include "social/clans/clan_info.h"

namespace Drav::Clans {

DESCRIBE(BaseClanLevelReward) {}
DESCRIBE(MembersCountReward) { FIELDS(m_AdditionalMembersCount, m_Description); }
DESCRIBE(OnlyDescriptionClanLevelReward) { FIELD(_description); }
DESCRIBE(ClanLevelData) {
  FIELDS(m_TargetLevel, m_RefIcon, m_IconColor);
  FIELD(m_Reward).Optional();
}
DESCRIBE(ClanLevelsSet) { FIELDS(m_UseMaxLevelByDatas, m_MaxLevel, m_ClanLevels); }

std::string MembersCountReward::Description() const {
  std::string all = m_Description.ToString();
  return !all.empty() ? all : engine::FormatText(engine::Translate("clans_more_members"), m_AdditionalMembersCount);
}

bool ClanLevelData::IsReached(const ClanInfo& clan) const { return clan.CurrentLevel >= m_TargetLevel; }

int32_t ClanLevelsSet::MaxLevel() const {
  if (!m_UseMaxLevelByDatas || m_ClanLevels.empty()) return m_MaxLevel;
  return std::ranges::max_element(m_ClanLevels, {}, &ClanLevelData::TargetLevel)->TargetLevel();
}

void ClanLevelManager::Initialize() {
  std::vector<ClanLevelsSet*> sets = engine::content.FindAll<ClanLevelsSet>();
  if (sets.empty()) throw std::runtime_error("there is no table of clan levels");
  m_LevelsSet = engine::Handle<ClanLevelsSet>(sets.front());
}

const ClanLevelData* ClanLevelManager::GetDataByLevel(int32_t level) const {
  if (!m_LevelsSet) return nullptr;
  const auto& levels = m_LevelsSet->Levels();
  auto found = std::find_if(levels.rbegin(), levels.rend(), [=](auto& data) { return data.TargetLevel() == level; });
  return found == levels.rend() ? nullptr : &*found;
}

}  // namespace Drav::Clans
