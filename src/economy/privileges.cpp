/*
 * Keeps the player's privileges as records with an end time, saves them and tells listeners when
 * one starts or stops. A record is loaded or granted, its remaining seconds are worked out from
 * the server's clock, and between those looks they are counted down locally. Whether it runs is
 * decided in one place, and each change of that answer is announced once. Every stored record must
 * have a configuration, which loading and granting both ensure. The helper at the end applies
 * premium to amounts and name colours.
 */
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
// The remaining time and the last announced state aren't saved; both are worked out again after
// loading.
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

// Rounds towards minus infinity: 5 times 1.5 gives 7, and -5 times 1.5 gives -8. The upper bound
// is the largest float below 2^31, because converting anything greater to int would be undefined.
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
  _isInitialized = true;
  // Events raised inside LoadData come before _isInitialized is set; this one comes after it.
  if (!_data.activePrivileges.empty()) OnPrivilegesChanged();
}

void PrivilegeManager::LoadData() {
  // The flag is static, so a manager created later in the same run keeps the first entry time. It
  // must be set before Synchronize, which compares end times with it.
  if (std::exchange(IsEnterGame, false)) s_EnteredAt = CurrentUnixTime();
  if (!_saved.Load(_data)) return;
  // Runs uses the configuration without a null check, so records that have none must go before
  // Synchronize.
  const size_t unknown = std::erase_if(_data.activePrivileges, [this](auto& entry) {
    if (TryGetConfig<PrivilegeConfig>(entry.first)) return false;
    engine::LogError("Error Deactivate Privilege {} - Not Found Config!!!", NameOf(entry.first));
    return true;
  });
  if (unknown > 0) SaveData();
  Synchronize();
}

void PrivilegeManager::OnUpdate() {
  if (!_second.Tick(engine::loop.Time.UnscaledDelta)) return;
  for (auto& [type, held] : _data.activePrivileges)
    if (held.remainedTime >= 1) --held.remainedTime;
  // The counter rises after this check, so the clock is first consulted on tick 61 and then every
  // 60 ticks.
  if (_tempSecondsForSync >= 60) {
    Synchronize();
    _tempSecondsForSync = 0;
  }
  ++_tempSecondsForSync;
  // Expiry is announced before OnTimePassed, so its listeners find the state up to date.
  TellChanges();
  OnTimePassed();
}

void PrivilegeManager::Synchronize() {
  const int64_t now = CurrentUnixTime();
  for (auto& [type, held] : _data.activePrivileges)
    held.remainedTime = held.isPermanent ? 0 : std::max<int64_t>(0, held.endUnixTime - now);
  TellChanges();
}

// A NextEnterGame privilege outlives its time if it was still running when the program started.
// Entered at 1000 with an end of 1500, it is still active at 2000; after a new start at 2500 it
// isn't.
bool PrivilegeManager::Runs(const PrivilegeData& held) const {
  if (held.isPermanent || held.remainedTime >= 1) return true;
  return TryGetConfig<PrivilegeConfig>(held.type)->ExpireMode() == ExpireMode::NextEnterGame &&
         held.endUnixTime > s_EnteredAt;
}

// Changes are collected and marked as told before any listener is called. A listener may thus
// grant or revoke without disturbing the loop over the map or hearing the same change twice.
void PrivilegeManager::TellChanges() {
  std::vector<PrivilegeType> changed;
  for (auto& [type, held] : _data.activePrivileges)
    if (const bool runs = Runs(held); std::exchange(held.wasRunning, runs) != runs) changed.push_back(type);
  for (PrivilegeType type : changed) (IsPrivilegeActive(type) ? OnActivatePrivilege : OnDeactivatePrivilege)(type);
  if (!changed.empty()) OnPrivilegesChanged();
}

PrivilegeData* PrivilegeManager::Find(PrivilegeType type) {
  auto found = _data.activePrivileges.find(type);
  return found == _data.activePrivileges.end() ? nullptr : &found->second;
}

bool PrivilegeManager::IsPrivilegeActive(PrivilegeType type) {
  const PrivilegeData* held = Find(type);
  return held && Runs(*held);
}

// Also gives 0 for a NextEnterGame privilege whose time is up but which still runs.
int64_t PrivilegeManager::GetRemainedTime(PrivilegeType type) const {
  auto found = _data.activePrivileges.find(type);
  return found == _data.activePrivileges.end() || !Runs(found->second) ? -1 : found->second.remainedTime;
}

void PrivilegeManager::GrantPrivilege(PrivilegeType type, int64_t duration) {
  if (duration < 1) {
    engine::LogError("Error Grant Privilege {} With Duration less Zero - {}!!!", NameOf(type), duration);
    return;
  }
  if (!TryGetConfig<PrivilegeConfig>(type)) {
    engine::LogError("Error Grant Privilege {} - Not Found Config!!!", NameOf(type));
    return;
  }
  // Looked up only after the checks, because the brackets create a missing record.
  PrivilegeData& held = _data.activePrivileges[type];
  if (held.isPermanent) {
    engine::LogError("Error Grant Privilege {} - Already Granted Permanent Privilege!!!", NameOf(type));
    return;
  }
  held.type = type;
  // Time adds up: with an end of 1000, 300 more seconds give 1300 at time 900, but 1500 at time
  // 1200.
  held.endUnixTime = std::max(held.endUnixTime, CurrentUnixTime()) + duration;  // one that has run out starts now
  Synchronize();
  SaveData();
}

void PrivilegeManager::GrantPrivilegePermanent(PrivilegeType type) {
  if (!TryGetConfig<PrivilegeConfig>(type)) {
    engine::LogError("Error Grant Permanent Privilege {} - Not Found Config!!!", NameOf(type));
    return;
  }
  PrivilegeData& held = _data.activePrivileges[type];
  held.type = type;
  held.isPermanent = true;
  held.endUnixTime = 0;
  Synchronize();
  SaveData();
}

void PrivilegeManager::RevokePrivilege(PrivilegeType type) {
  // Read before the record is erased. Listeners are called after that, so they already find the
  // privilege inactive; one that had run out goes without an event.
  const bool wasRunning = IsPrivilegeActive(type);
  if (_data.activePrivileges.erase(type) == 0) return;
  if (wasRunning) {
    OnDeactivatePrivilege(type);
    OnPrivilegesChanged();
  }
  SaveData();
}

// Multipliers ask for active premium; the sprite and colours don't, so they can be shown to a
// player who lacks it.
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
