#include "level/activities/reward_placement.h"

#include <algorithm>

#include "economy/privileges.h"
#include "economy/universal_reward.h"
#include "foundation/clock.h"
#include "foundation/text_helper.h"
#include "platform/ads_manager.h"

namespace Kelto::RewardWorldPlacement {

DESCRIBE(RewardWorldPlacementConfig) { FIELDS(_rewardType, _valueReward, _chance, _cooldown); }
DESCRIBE_AS(RewardWorldPlacementController::RewardCooldownData, "RewardCooldownData") {
  FIELD(zoneID).As("id");
  FIELD(timeEndCooldown).As("tEC");
}
DESCRIBE_AS(RewardWorldPlacementController::SaveRecord, "RewardPlacementSaves") {
  FIELD(datas).As("ds");
  FIELD(lastZones).As("lZ");
}
DESCRIBE(RewardWorldPlacementController) { FIELDS(_maxZones, _maxCompletedZonesHistory); }
DESCRIBE(RewardWorldPlacementZone) {
  FIELDS(_zoneID, _configs, _activateObject);
  FIELD(_minimapObject);
}

int RewardWorldPlacementConfig::GetFinalReward() const {
  using PrivilegeSystem::PrivilegePremiumHelper;
  return _rewardType == RewardType::Soft ? PrivilegePremiumHelper::GetMultipliedSoft(_valueReward)
                                         : PrivilegePremiumHelper::GetMultipliedHard(_valueReward);
}

// ---- Which places are on

void RewardWorldPlacementController::Initialize() {
  LoadData();
  _isInitialized = true;
}

void RewardWorldPlacementController::OnUpdate() {
  _tempTimeCheckCooldown += engine::loop.Time.UnscaledDelta;
  if (_tempTimeCheckCooldown < INTERVAL_CHECK_COOLDOWNS) return;
  CheckZoneCooldownsEnd();
  _tempTimeCheckCooldown = 0;
}

static bool IsOver(int64_t cooldownEnd) {  // it lasts minutes, so an end that is days ahead is wrong
  return Drav::ServerClock::HasCome(cooldownEnd, Drav::ServerClock::Timestamp());
}

void RewardWorldPlacementController::CheckZoneCooldownsEnd() {
  if (!_isInitialized ||
      !std::erase_if(_data.datas, [](const RewardCooldownData& data) { return IsOver(data.timeEndCooldown); }))
    return;
  SaveData();
  UpdateZones(0.05f);
}

void RewardWorldPlacementController::RegisterZone(RewardWorldPlacementZone& zone) {
  if (std::ranges::find(_registeredZones, &zone) != _registeredZones.end()) return;
  _registeredZones.push_back(zone);
  UpdateZones(0.05f);
}
void RewardWorldPlacementController::UnregisterZone(RewardWorldPlacementZone& zone) {
  if (std::erase(_registeredZones, &zone)) zone.Activate(false);
}

void RewardWorldPlacementController::UpdateZones(float delay) { UpdateZonesAsync(delay, _updateZonesCts.Restart()); }
engine::Task<void> RewardWorldPlacementController::UpdateZonesAsync(float delay, engine::CancelToken token) {
  co_await engine::Delay(delay, engine::Clock::Game, token);
  int free = _maxZones;
  std::vector<RewardWorldPlacementZone*> candidates;
  for (const auto& zone : _registeredZones) {
    if (zone->IsActive())
      --free;
    else if (!HasZoneCooldown(zone->ZoneID()) &&
             std::ranges::find(_data.lastZones, zone->ZoneID()) == _data.lastZones.end())
      candidates.push_back(zone.get());
  }
  engine::random.Shuffle(candidates);
  for (size_t i = 0; i < candidates.size() && int(i) < free; ++i) candidates[i]->Activate(true);
}

void RewardWorldPlacementController::OnRewardClaimed(RewardWorldPlacementZone& zone) {
  SetZoneCooldown(zone.ZoneID(), zone.CurrentConfig());
  AddToZoneHistory(zone.ZoneID());
  zone.Activate(false);
  SaveData();
  UpdateZones(0.05f);
}

void RewardWorldPlacementController::SetZoneCooldown(int zoneID, int64_t seconds) {
  if (seconds < 1) return RemoveZoneCooldown(zoneID);
  auto known = std::ranges::find(_data.datas, zoneID, &RewardCooldownData::zoneID);
  if (known == _data.datas.end()) known = _data.datas.insert(known, {zoneID, 0});
  known->timeEndCooldown = Drav::ServerClock::Timestamp() + seconds;
  SaveData();
}
void RewardWorldPlacementController::RemoveZoneCooldown(int zoneID) {
  if (std::erase_if(_data.datas, [&](const RewardCooldownData& data) { return data.zoneID == zoneID; })) SaveData();
}
auto RewardWorldPlacementController::FindZoneCooldownData(int zoneID) const -> const RewardCooldownData* {
  auto known = std::ranges::find(_data.datas, zoneID, &RewardCooldownData::zoneID);
  return known == _data.datas.end() ? nullptr : &*known;
}

int64_t RewardWorldPlacementController::GetEndTimeZoneCooldown(int zoneID) const {
  const RewardCooldownData* cooldown = FindZoneCooldownData(zoneID);
  return cooldown ? cooldown->timeEndCooldown : 0;
}
bool RewardWorldPlacementController::HasZoneCooldown(int zoneID) const {
  return !IsOver(GetEndTimeZoneCooldown(zoneID));
}
RewardWorldPlacementZone* RewardWorldPlacementController::FindZoneByID(int zoneID) const {
  for (const auto& zone : _registeredZones)
    if (zone->ZoneID() == zoneID) return zone.get();
  return nullptr;
}
void RewardWorldPlacementController::AddToZoneHistory(int zoneID) {
  _data.lastZones.push_back(zoneID);
  while (int(_data.lastZones.size()) > _maxCompletedZonesHistory) _data.lastZones.erase(_data.lastZones.begin());
}

// ---- One place

void RewardWorldPlacementZone::OnCreate() { Activate(false); }

void RewardWorldPlacementZone::OnStart() {
  if (_configs.empty()) {
    engine::Vec3 place = Object().Position();
    return engine::LogError("RewardWorldPlacementZone at Position: ({}, {}, {}) and ZoneID: {} - has Null Config!!!",
                            place.x, place.y, place.z, _zoneID);
  }
  RegisterAsync();
}
engine::Task<void> RewardWorldPlacementZone::RegisterAsync() {
  _controller = Drav::EntryPoint::Get<RewardWorldPlacementController>();
  co_await engine::Until([this] { return _controller->IsInitialized(); });
  _controller->RegisterZone(*this);
}
void RewardWorldPlacementZone::OnDestroy() {
  if (_controller) _controller->UnregisterZone(*this);  // none if the level ended before this place started
}

void RewardWorldPlacementZone::Activate(bool isActive) {
  if (isActive == IsActive()) return;
  if (isActive) RandomizeConfig();
  _activateObject->SetActive(isActive);
  if (isActive)
    _minimapObject->TryRegister();
  else
    _minimapObject->TryUnregister();
}

void RewardWorldPlacementZone::RandomizeConfig() {
  _currentConfig = _configs.front();
  float total = 0, sum = 0;
  for (const auto& config : _configs) total += config->Chance();
  if (total <= 0) return;
  float drawn = engine::random.Range(0.f, total);
  for (const auto& config : _configs) {
    _currentConfig = config;
    if ((sum += config->Chance()) >= drawn) return;
  }
}

InteractionSystem::InteractionOptionalViewData RewardWorldPlacementZone::GetOptionalInteractionViewData() {
  if (!_currentConfig) return {.descriptionArgs = {"ERROR"}};
  return {.descriptionArgs = {Utils::TextLocalizePresets::GetCurrencyValueText(
              _currentConfig->GetFinalReward(), engine::EnumText(_currentConfig->TypeReward()))}};
}
bool RewardWorldPlacementZone::PrepareInteraction(engine::Collider&) { return IsActive(); }

InteractionSystem::InteractionData RewardWorldPlacementZone::Interact(engine::Collider&, bool) {
  ShowRewardAD();
  return {true, true};
}

void RewardWorldPlacementZone::ShowRewardAD() {
  engine::Ref<RewardWorldPlacementZone> self = this;
  auto reward = [self] {
    if (self) self->SuccessShowRewardAD();
  };
  engine::Ref(Drav::AdsManager::Instance())->Rewarded.Show("world_reward_placement", {}, {}, reward, {});
}

void RewardWorldPlacementZone::SuccessShowRewardAD() {
  if (!IsActive()) return;  // taken already
  int amount = _currentConfig->GetFinalReward();
  if (_currentConfig->TypeReward() == RewardType::Hard)
    Drav::UniversalReward::ShowAddCrystals(amount);
  else
    Drav::UniversalReward::ShowAddMoney(amount);
  _controller->OnRewardClaimed(*this);
}

}  // namespace Kelto::RewardWorldPlacement
