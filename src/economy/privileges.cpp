#include "economy/privileges.h"

#include <cmath>

#include "foundation/clock.h"

namespace Kelto::PrivilegeSystem {

using engine::EnumText;
using engine::LogError;

DESCRIBE(PrivilegeConfig) {
  FIELDS(_type, _expireMode, _name);
  FIELD(_icon).Optional();
}
DESCRIBE(PremiumPrivilegeConfig) { FIELDS(_multiplySoft, _multiplyHard, _textSpriteName, _availableNicknameColors); }
DESCRIBE(ListPrivilegeConfigs) { FIELDS(Configs); }
DESCRIBE(PrivilegeData) {
  FIELD(type).As("t");
  FIELD(endUnixTime).As("eUT");
  FIELD(isPermanent).As("iP");
}
DESCRIBE(PrivilegeSaves) { FIELD(activePrivileges).As("aP"); }
DESCRIBE(PrivilegeManager) { FIELD(_configs); }

static int64_t Now() { return Drav::ServerClock::Timestamp(); }

int PremiumPrivilegeConfig::GetMultiplied(int amount, float multiplier) {
  return int(std::min(std::floor(float(amount) * multiplier), 2147483520.f));
}
PrivilegeConfig* ListPrivilegeConfigs::Find(PrivilegeType type) const {
  for (auto& config : Configs)
    if (config && config->Type() == type) return config.get();
  return nullptr;
}
std::string PrivilegeData::ToString() const {
  return fmt::format("Privilege Type: {}; EndUnixTime: {}; IsPermanent: {}; RemainedTime: {}", EnumText(type),
                     endUnixTime, isPermanent ? "True" : "False", remainedTime);
}

// ---- Held ones ----

void PrivilegeManager::OnCreate() {
  Load();
  m_IsInitialized = true;
  if (!m_Data.activePrivileges.empty()) OnPrivilegesChanged();
}
void PrivilegeManager::Load() {
  if (!m_Saved.Load(m_Data)) return;
  TryDeactivatePrivileges(std::exchange(IsEnterGame, false));
}
void PrivilegeManager::Save() { m_Saved.Save(m_Data); }

bool PrivilegeManager::IsPrivilegeActive(PrivilegeType type) {
  auto held = m_Data.activePrivileges.find(type);
  if (held == m_Data.activePrivileges.end()) return false;
  const PrivilegeData& data = held->second;
  if (data.isPermanent || data.remainedTime > 0) return true;
  if (data.config && data.config->ExpireMode() == ExpireMode::NextEnterGame) return true;
  _needTryDeactivate = true;
  return false;
}
int64_t PrivilegeManager::GetRemainedTime(PrivilegeType type) const {
  auto held = m_Data.activePrivileges.find(type);
  if (held == m_Data.activePrivileges.end()) return -1;
  return held->second.isPermanent ? 0 : held->second.remainedTime;
}

// ---- Granting ----

void PrivilegeManager::GrantPrivilege(PrivilegeType type, int64_t duration) {
  if (duration < 1)
    return LogError("Error Grant Privilege {} With Duration less Zero - {}!!!", EnumText(type), duration);
  PrivilegeConfig* config = TryGetConfig(type);
  if (!config) return LogError("Error Grant Privilege {} - Not Found Config!!!", EnumText(type));
  auto [held, isNew] = m_Data.activePrivileges.try_emplace(type);
  PrivilegeData& data = held->second;
  if (data.isPermanent)
    return LogError("Error Grant Privilege {} - Already Granted Permanent Privilege!!!", EnumText(type));
  data.type = type;
  data.config = config;
  data.endUnixTime = std::max(data.endUnixTime, Now()) + duration;  // of one that ran out, nothing bought is lost
  data.remainedTime = std::max<int64_t>(data.remainedTime, 0) + duration;
  if (isNew) {
    OnActivatePrivilege(type);
    OnPrivilegesChanged();
  } else {
    _needTryDeactivate = true;
  }
  Save();
}
void PrivilegeManager::GrantPrivilegePermanent(PrivilegeType type) {
  PrivilegeConfig* config = TryGetConfig(type);
  if (!config) return LogError("Error Grant Permanent Privilege {} - Not Found Config!!!", EnumText(type));
  bool isNew = !m_Data.activePrivileges.contains(type);
  m_Data.activePrivileges[type] = {.type = type, .isPermanent = true, .config = config};
  if (isNew) {
    OnActivatePrivilege(type);
    OnPrivilegesChanged();
  }
  Save();
}
void PrivilegeManager::RevokePrivilege(PrivilegeType type) {
  if (!m_Data.activePrivileges.erase(type)) return;
  OnDeactivatePrivilege(type);
  OnPrivilegesChanged();
  Save();
}

// ---- Running out ----

void PrivilegeManager::OnUpdate() {
  _tempDeltaForSecond += engine::loop.Time.UnscaledDelta;
  if (_tempDeltaForSecond >= 1) CountSecond();
  if (_needTryDeactivate) TryDeactivatePrivileges(false);
}
void PrivilegeManager::CountSecond() {
  for (auto& [type, data] : m_Data.activePrivileges)
    if (!data.isPermanent && data.remainedTime > 0 && --data.remainedTime == 0) _needTryDeactivate = true;
  if (_tempSecondsForSync >= 60) {
    Resynchronise();
    _tempSecondsForSync = 0;
  }
  ++_tempSecondsForSync;
  _tempDeltaForSecond = 0;
  OnTimePassed();
}
void PrivilegeManager::Resynchronise() {
  for (auto& [type, data] : m_Data.activePrivileges) {
    if (data.isPermanent) continue;
    data.remainedTime = std::max<int64_t>(data.endUnixTime - Now(), 0);
    if (data.remainedTime == 0) _needTryDeactivate = true;
  }
}
void PrivilegeManager::TryDeactivatePrivileges(bool isEnterGame) {
  Resynchronise();
  std::vector<PrivilegeType> ended;
  for (auto& [type, data] : m_Data.activePrivileges) {
    if (!data.config) data.config = TryGetConfig(type);
    if (!data.config) {
      LogError("Error Deactivate Privilege {} - Not Found Config!!!", EnumText(type));
      ended.push_back(type);
    } else if (!data.isPermanent && data.remainedTime < 1 &&
               (isEnterGame || data.config->ExpireMode() == ExpireMode::Realtime)) {
      ended.push_back(type);
    }
  }
  for (PrivilegeType type : ended) {
    m_Data.activePrivileges.erase(type);
    OnDeactivatePrivilege(type);
    OnPrivilegesChanged();
  }
  if (!ended.empty()) Save();
  _needTryDeactivate = false;
}

// ---- Premium ----

static PrivilegeManager* Manager() { return engine::world.FindFirst<PrivilegeManager>(); }
static PremiumPrivilegeConfig* Premium(bool active) {
  PrivilegeManager* manager = Manager();
  if (!manager) return nullptr;
  return active ? manager->TryGetActivePrivilegeConfig<PremiumPrivilegeConfig>(PrivilegeType::Premium)
                : manager->TryGetConfig<PremiumPrivilegeConfig>(PrivilegeType::Premium);
}

int PrivilegePremiumHelper::GetMultipliedSoft(int soft) {
  auto* premium = Premium(true);
  return premium ? premium->GetMultipliedSoft(soft) : soft;
}
int PrivilegePremiumHelper::GetMultipliedHard(int hard) {
  auto* premium = Premium(true);
  return premium ? premium->GetMultipliedHard(hard) : hard;
}
std::string PrivilegePremiumHelper::GetSpriteTextPremium() {
  auto* premium = Premium(false);
  return premium ? Drav::TextHelper::GetSpriteText(premium->TextSpriteName()) : "";
}
engine::Color PrivilegePremiumHelper::GetColorTextPremium(int index) {
  auto* premium = Premium(false);
  bool known = premium && index >= 0 && size_t(index) < premium->AvailableNicknameColors().size();
  return known ? premium->AvailableNicknameColors()[size_t(index)] : engine::Color{1, 1, 1, 1};
}
int PrivilegePremiumHelper::GetNicknameColorIndex() {
  return Drav::GameData::Current().GetInt(SAVE_KEY, DEFAULT_NICKNAME_COLOR_INDEX);
}
void PrivilegePremiumHelper::SaveNicknameColorIndex(int index) { Drav::GameData::Current().SetInt(SAVE_KEY, index); }

}  // namespace Kelto::PrivilegeSystem
