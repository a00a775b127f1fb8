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
DESCRIBE(RewardWorldPlacementController) { FIELDS(m_MaxZones, m_MaxCompletedZonesHistory); }
DESCRIBE(RewardWorldPlacementZone) {
  FIELDS(m_ZoneID, m_Configs, m_ActivateObject);
  FIELD(m_MinimapObject);
}

int RewardWorldPlacementConfig::GetFinalReward() const {
  using PrivilegeSystem::PrivilegePremiumHelper;
  return _rewardType == RewardType::Soft ? PrivilegePremiumHelper::GetMultipliedSoft(_valueReward)
                                         : PrivilegePremiumHelper::GetMultipliedHard(_valueReward);
}

// ---- Which places are on

void RewardWorldPlacementController::Initialize() {
  LoadData();
  m_IsInitialized = true;
}

void RewardWorldPlacementController::OnUpdate() {
  m_TempTimeCheckCooldown += engine::loop.Time.UnscaledDelta;
  if (m_TempTimeCheckCooldown < INTERVAL_CHECK_COOLDOWNS) return;
  CheckZoneCooldownsEnd();
  m_TempTimeCheckCooldown = 0;
}

static bool IsOver(int64_t cooldownEnd) {  // it lasts minutes
  return Drav::ServerClock::HasCome(cooldownEnd, Drav::ServerClock::Timestamp());
}

void RewardWorldPlacementController::CheckZoneCooldownsEnd() {
  if (!m_IsInitialized ||
      !std::erase_if(m_Data.datas, [](const RewardCooldownData& data) { return IsOver(data.timeEndCooldown); }))
    return;
  SaveData();
  UpdateZones(0.05f);
}

void RewardWorldPlacementController::RegisterZone(RewardWorldPlacementZone& zone) {
  if (std::ranges::find(m_RegisteredZones, &zone) != m_RegisteredZones.end()) return;
  m_RegisteredZones.push_back(zone);
  UpdateZones(0.05f);
}
void RewardWorldPlacementController::UnregisterZone(RewardWorldPlacementZone& zone) {
  if (std::erase(m_RegisteredZones, &zone)) zone.Activate(false);
}

void RewardWorldPlacementController::UpdateZones(float delay) { UpdateZonesAsync(delay, m_UpdateZonesCts.Restart()); }
engine::Task<void> RewardWorldPlacementController::UpdateZonesAsync(float delay, engine::CancelToken token) {
  co_await engine::Delay(delay, engine::Clock::Game, token);
  int free = m_MaxZones;
  std::vector<RewardWorldPlacementZone*> candidates;
  for (const auto& zone : m_RegisteredZones) {
    if (zone->IsActive())
      --free;
    else if (!HasZoneCooldown(zone->ZoneID()) &&
             std::ranges::find(m_Data.lastZones, zone->ZoneID()) == m_Data.lastZones.end())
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
  auto known = std::ranges::find(m_Data.datas, zoneID, &RewardCooldownData::zoneID);
  if (known == m_Data.datas.end()) known = m_Data.datas.insert(known, {zoneID, 0});
  known->timeEndCooldown = Drav::ServerClock::Timestamp() + seconds;
  SaveData();
}
void RewardWorldPlacementController::RemoveZoneCooldown(int zoneID) {
  if (std::erase_if(m_Data.datas, [&](const RewardCooldownData& data) { return data.zoneID == zoneID; })) SaveData();
}
auto RewardWorldPlacementController::FindZoneCooldownData(int zoneID) const -> const RewardCooldownData* {
  auto known = std::ranges::find(m_Data.datas, zoneID, &RewardCooldownData::zoneID);
  return known == m_Data.datas.end() ? nullptr : &*known;
}

int64_t RewardWorldPlacementController::GetEndTimeZoneCooldown(int zoneID) const {
  const RewardCooldownData* cooldown = FindZoneCooldownData(zoneID);
  return cooldown ? cooldown->timeEndCooldown : 0;
}
bool RewardWorldPlacementController::HasZoneCooldown(int zoneID) const {
  return !IsOver(GetEndTimeZoneCooldown(zoneID));
}
RewardWorldPlacementZone* RewardWorldPlacementController::FindZoneByID(int zoneID) const {
  for (const auto& zone : m_RegisteredZones)
    if (zone->ZoneID() == zoneID) return zone.get();
  return nullptr;
}
void RewardWorldPlacementController::AddToZoneHistory(int zoneID) {
  m_Data.lastZones.push_back(zoneID);
  while (int(m_Data.lastZones.size()) > m_MaxCompletedZonesHistory) m_Data.lastZones.erase(m_Data.lastZones.begin());
}

// ---- One place

void RewardWorldPlacementZone::OnCreate() { Activate(false); }

void RewardWorldPlacementZone::OnStart() {
  if (m_Configs.empty()) {
    engine::Vec3 place = Object().Position();
    return engine::LogError("RewardWorldPlacementZone at Position: ({}, {}, {}) and ZoneID: {} - has Null Config!!!",
                            place.x, place.y, place.z, m_ZoneID);
  }
  RegisterAsync();
}
engine::Task<void> RewardWorldPlacementZone::RegisterAsync() {
  m_Controller = Drav::EntryPoint::Get<RewardWorldPlacementController>();
  co_await engine::Until([this] { return m_Controller->IsInitialized(); });
  m_Controller->RegisterZone(*this);
}
void RewardWorldPlacementZone::OnDestroy() {
  if (m_Controller) m_Controller->UnregisterZone(*this);  // else the level ends before it began
}

void RewardWorldPlacementZone::Activate(bool isActive) {
  if (isActive == IsActive()) return;
  if (isActive) RandomizeConfig();
  m_ActivateObject->SetActive(isActive);
  if (isActive)
    m_MinimapObject->TryRegister();
  else
    m_MinimapObject->TryUnregister();
}

void RewardWorldPlacementZone::RandomizeConfig() {
  m_CurrentConfig = m_Configs.front();
  float total = 0, sum = 0;
  for (const auto& config : m_Configs) total += config->Chance();
  if (total <= 0) return;
  float drawn = engine::random.Range(0.f, total);
  for (const auto& config : m_Configs) {
    m_CurrentConfig = config;
    if ((sum += config->Chance()) >= drawn) return;
  }
}

InteractionSystem::InteractionOptionalViewData RewardWorldPlacementZone::GetOptionalInteractionViewData() {
  if (!m_CurrentConfig) return {.descriptionArgs = {"ERROR"}};
  return {.descriptionArgs = {Utils::TextLocalizePresets::GetCurrencyValueText(
              m_CurrentConfig->GetFinalReward(), engine::EnumText(m_CurrentConfig->TypeReward()))}};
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
  int amount = m_CurrentConfig->GetFinalReward();
  if (m_CurrentConfig->TypeReward() == RewardType::Hard)
    Drav::UniversalReward::ShowAddCrystals(amount);
  else
    Drav::UniversalReward::ShowAddMoney(amount);
  m_Controller->OnRewardClaimed(*this);
}

}  // namespace Kelto::RewardWorldPlacement
