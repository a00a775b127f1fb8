#include "economy/privileges.h"

#include <algorithm>
#include <cmath>

#include "data/game_data.h"
#include "engine/loop/task.h"
#include "foundation/clock.h"

namespace Kelto::PrivilegeSystem {

DESCRIBE(PrivilegeConfig) { FIELDS(_type, _expireMode, _name, _icon); }
DESCRIBE(PremiumPrivilegeConfig) { FIELDS(_multiplySoft, _multiplyHard, _textSpriteName, _availableNicknameColors); }
DESCRIBE(ListPrivilegeConfigs) { FIELD(_objects); }
DESCRIBE(PrivilegeData) {
  FIELD(type).As("t");
  FIELD(endUnixTime).As("eUT");
  FIELD(isPermanent).As("iP");
}
DESCRIBE(PrivilegeSaves) { FIELD(activePrivileges).As("aP"); }
DESCRIBE(PrivilegeManager) { FIELDS(_configs); }

static std::string NameOf(PrivilegeType type) {
  std::string_view name = engine::EnumText(type);
  return name.empty() ? std::to_string(int(type)) : std::string(name);
}

int PremiumPrivilegeConfig::GetMultiplied(int amount, float multiplier) {
  float multiplied = std::floor(float(amount) * multiplier);
  return int(std::clamp(multiplied, -2147483648.f, 2147483520.f));
}

std::string PrivilegeData::ToString() const {
  return fmt::format("Privilege Type: {}; EndUnixTime: {}; IsPermanent: {}; RemainedTime: {}", NameOf(type),
                     endUnixTime, isPermanent ? "True" : "False", remainedTime);
}

int64_t PrivilegeManager::CurrentUnixTime() { return Drav::ServerClock::Timestamp(); }

void PrivilegeManager::OnCreate() {
  LoadData();
  m_IsInitialized = true;
  if (!m_Data.activePrivileges.empty()) OnPrivilegesChanged();
}

void PrivilegeManager::LoadData() {
  if (!m_Saved.Load(m_Data)) return;
  TryDeactivatePrivileges(std::exchange(IsEnterGame, false));
}

void PrivilegeManager::OnUpdate() {
  if (m_Second.Tick(engine::loop.Time.UnscaledDelta)) {
    for (auto& [type, held] : m_Data.activePrivileges)
      if (!held.isPermanent && held.remainedTime >= 1 && --held.remainedTime == 0) _needTryDeactivate = true;
    if (_tempSecondsForSync >= 60) {
      Synchronize();
      _tempSecondsForSync = 0;
    }
    ++_tempSecondsForSync;
    OnTimePassed();
  }
  if (_needTryDeactivate) TryDeactivatePrivileges(false);
}

void PrivilegeManager::Synchronize() {
  int64_t now = CurrentUnixTime();
  for (auto& [type, held] : m_Data.activePrivileges) {
    if (held.isPermanent) continue;
    held.remainedTime = std::max<int64_t>(0, held.endUnixTime - now);
    if (held.remainedTime == 0) _needTryDeactivate = true;
  }
}

void PrivilegeManager::TryDeactivatePrivileges(bool isEnterGame) {
  Synchronize();
  std::vector<PrivilegeType> ended;
  for (auto& [type, held] : m_Data.activePrivileges) {
    if (!held.config) held.config = TryGetConfig<PrivilegeConfig>(type);
    if (!held.config) {
      engine::LogError("Error Deactivate Privilege {} - Not Found Config!!!", NameOf(type));
      ended.push_back(type);
    } else if (!held.isPermanent && held.remainedTime < 1 &&
               (isEnterGame || held.config->ExpireMode() == ExpireMode::Realtime)) {
      ended.push_back(type);
    }
  }
  for (PrivilegeType type : ended) Remove(type);
  if (!ended.empty()) SaveData();
  _needTryDeactivate = false;
}

PrivilegeData* PrivilegeManager::Find(PrivilegeType type) {
  auto found = m_Data.activePrivileges.find(type);
  return found == m_Data.activePrivileges.end() ? nullptr : &found->second;
}

bool PrivilegeManager::IsPrivilegeActive(PrivilegeType type) {
  PrivilegeData* held = Find(type);
  if (!held) return false;
  if (held->isPermanent || held->remainedTime >= 1) return true;
  if (held->config && held->config->ExpireMode() == ExpireMode::NextEnterGame) return true;
  _needTryDeactivate = true;
  return false;
}

int64_t PrivilegeManager::GetRemainedTime(PrivilegeType type) const {
  auto found = m_Data.activePrivileges.find(type);
  return found == m_Data.activePrivileges.end() ? -1 : found->second.remainedTime;
}

PrivilegeData& PrivilegeManager::Add(PrivilegeType type, PrivilegeConfig& config) {
  PrivilegeData& held = m_Data.activePrivileges[type];
  held.type = type;
  held.config = &config;
  return held;
}

void PrivilegeManager::Remove(PrivilegeType type) {
  m_Data.activePrivileges.erase(type);
  OnDeactivatePrivilege(type);
  OnPrivilegesChanged();
}

void PrivilegeManager::GrantPrivilege(PrivilegeType type, int64_t duration) {
  if (duration < 1) {
    engine::LogError("Error Grant Privilege {} With Duration less Zero - {}!!!", NameOf(type), duration);
    return;
  }
  auto* config = TryGetConfig<PrivilegeConfig>(type);
  if (!config) {
    engine::LogError("Error Grant Privilege {} - Not Found Config!!!", NameOf(type));
    return;
  }
  int64_t now = CurrentUnixTime();
  if (PrivilegeData* held = Find(type)) {
    if (held->isPermanent) {
      engine::LogError("Error Grant Privilege {} - Already Granted Permanent Privilege!!!", NameOf(type));
      return;
    }
    held->endUnixTime = std::max(held->endUnixTime, now) + duration;  // one that waits for the next start begins anew
    held->remainedTime += duration;
    _needTryDeactivate = true;
    SaveData();
    return;
  }
  PrivilegeData& held = Add(type, *config);
  held.remainedTime = duration;
  held.endUnixTime = now + duration;
  OnActivatePrivilege(type);
  OnPrivilegesChanged();
  SaveData();
}

void PrivilegeManager::GrantPrivilegePermanent(PrivilegeType type) {
  auto* config = TryGetConfig<PrivilegeConfig>(type);
  if (!config) {
    engine::LogError("Error Grant Permanent Privilege {} - Not Found Config!!!", NameOf(type));
    return;
  }
  bool isNew = !Find(type);
  PrivilegeData& held = Add(type, *config);
  held.isPermanent = true;
  held.endUnixTime = held.remainedTime = 0;
  if (isNew) {
    OnActivatePrivilege(type);
    OnPrivilegesChanged();
  }
  SaveData();
}

void PrivilegeManager::RevokePrivilege(PrivilegeType type) {
  if (!Find(type)) return;
  Remove(type);
  SaveData();
}

static PremiumPrivilegeConfig* PremiumConfig(bool onlyActive) {
  auto* manager = Drav::EntryPoint::Get<PrivilegeManager>();
  if (!manager) return nullptr;
  return onlyActive ? manager->TryGetActivePrivilegeConfig<PremiumPrivilegeConfig>(PrivilegeType::Premium)
                    : manager->TryGetConfig<PremiumPrivilegeConfig>(PrivilegeType::Premium);
}

void PrivilegePremiumHelper::GetMultipliedSoftAndHard(int soft, int hard, int& multipliedSoft, int& multipliedHard) {
  PremiumPrivilegeConfig* config = PremiumConfig(true);
  multipliedSoft = config ? config->GetMultipliedSoft(soft) : soft;
  multipliedHard = config ? config->GetMultipliedHard(hard) : hard;
}
int PrivilegePremiumHelper::GetMultipliedSoft(int soft) {
  PremiumPrivilegeConfig* config = PremiumConfig(true);
  return config ? config->GetMultipliedSoft(soft) : soft;
}
int PrivilegePremiumHelper::GetMultipliedHard(int hard) {
  PremiumPrivilegeConfig* config = PremiumConfig(true);
  return config ? config->GetMultipliedHard(hard) : hard;
}
std::string PrivilegePremiumHelper::GetSpriteTextPremium() {
  PremiumPrivilegeConfig* config = PremiumConfig(false);
  return config ? Utils::TextHelper::GetSpriteText(config->TextSpriteName()) : "";
}
engine::Color PrivilegePremiumHelper::GetColorTextPremium(int index) {
  PremiumPrivilegeConfig* config = PremiumConfig(false);
  if (!config || index < 0 || index >= int(config->AvailableNicknameColors().size())) return {1, 1, 1, 1};
  return config->AvailableNicknameColors()[size_t(index)];
}
int PrivilegePremiumHelper::GetNicknameColorIndex() {
  return Drav::GameData::Current().GetInt(SAVE_KEY_NICKNAME_INDEX_COLOR, DEFAULT_NICKNAME_COLOR_INDEX);
}
void PrivilegePremiumHelper::SaveNicknameColorIndex(int index) {
  Drav::GameData::Current().SetInt(SAVE_KEY_NICKNAME_INDEX_COLOR, index);
}

}  // namespace Kelto::PrivilegeSystem
