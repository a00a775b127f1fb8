#pragma once
// Rewards at places in a level. Only some of the places are active at a time. A player who confirms the prompt there
// watches an advert and gets the reward; then the place pauses for a while.
#include "data/saved_document.h"
#include "engine/scene/content.h"
#include "level/interaction.h"
#include "level/map/agents.h"

namespace Kelto::RewardWorldPlacement {

enum class RewardType : uint8_t { Soft, Hard };
ENUM(RewardType, Soft, Hard)

class RewardWorldPlacementZone;

class RewardWorldPlacementConfig : public engine::Asset {
  CLASS(RewardWorldPlacementConfig, engine::Asset)
 public:
  RewardType TypeReward() const { return _rewardType; }
  int ValueReward() const { return GetFinalReward(); }
  int GetFinalReward() const;  // with what a privilege adds
  float Chance() const { return _chance; }
  int64_t Cooldown() const { return _cooldown; }

 private:
  RewardType _rewardType = RewardType::Soft;
  int _valueReward = 100;
  float _chance = 50;  // weight among the rewards of a place
  int64_t _cooldown = 300;
};

class RewardWorldPlacementController : public engine::Component, public Drav::IInitializable {
  CLASS(RewardWorldPlacementController, engine::Component)
 public:
  static constexpr float INTERVAL_CHECK_COOLDOWNS = 10;  // seconds
  static constexpr const char* SAVE_KEY = "REWARD_WORLD_PLACEMENT";
  struct RewardCooldownData {
    CLASS(RewardCooldownData, void)
    int zoneID = 0;
    int64_t timeEndCooldown = 0;  // Unix seconds
  };
  struct SaveRecord {
    CLASS(SaveRecord, void)
    std::vector<RewardCooldownData> datas;
    std::vector<int> lastZones;  // oldest first
  };

  void Initialize() override;
  bool IsInitialized() const override { return _isInitialized; }
  void RegisterZone(RewardWorldPlacementZone& zone);
  void UnregisterZone(RewardWorldPlacementZone& zone);
  void UpdateZones(float delay);
  void OnRewardClaimed(RewardWorldPlacementZone& zone);
  void SetZoneCooldown(int zoneID, const RewardWorldPlacementConfig* config) {
    SetZoneCooldown(zoneID, config ? config->Cooldown() : 0);
  }
  void SetZoneCooldown(int zoneID, int64_t seconds);
  void RemoveZoneCooldown(int zoneID);
  bool HasZoneCooldown(int zoneID) const;
  int64_t GetEndTimeZoneCooldown(int zoneID) const;
  const RewardCooldownData* FindZoneCooldownData(int zoneID) const;
  RewardWorldPlacementZone* FindZoneByID(int zoneID) const;
  void AddToZoneHistory(int zoneID);
  void CheckZoneCooldownsEnd();
  void LoadData() { _document.Load(_data); }
  void SaveData() { _document.Save(_data); }

 protected:
  void OnUpdate() override;

 private:
  engine::Task<void> UpdateZonesAsync(float delay, engine::CancelToken token);

  int _maxZones = 100, _maxCompletedZonesHistory = 2;
  SaveRecord _data;
  Drav::Data::SavedDocument<SaveRecord> _document{SAVE_KEY, "Reward World Placement Saves"};
  std::vector<engine::Ref<RewardWorldPlacementZone>> _registeredZones;
  float _tempTimeCheckCooldown = 0;
  engine::CancelSource _updateZonesCts;
  bool _isInitialized = false;
};

class RewardWorldPlacementZone : public engine::Component, public InteractionSystem::IInteraction {
  CLASS(RewardWorldPlacementZone, engine::Component)
 public:
  int ZoneID() const { return _zoneID; }
  bool IsActive() const { return _activateObject->ActiveSelf(); }
  const RewardWorldPlacementConfig* CurrentConfig() const { return _currentConfig.get(); }
  void Activate(bool isActive);
  void RandomizeConfig();
  void ShowRewardAD();
  void SuccessShowRewardAD();

  InteractionSystem::InteractionOptionalViewData GetOptionalInteractionViewData() override;
  bool PrepareInteraction(engine::Collider& playerCollider) override;
  InteractionSystem::InteractionData Interact(engine::Collider& playerCollider, bool success) override;

 protected:
  void OnCreate() override;
  void OnStart() override;
  void OnDestroy() override;

 private:
  engine::Task<void> RegisterAsync();

  int _zoneID = 0;
  std::vector<engine::Ref<RewardWorldPlacementConfig>> _configs;
  engine::Ref<engine::SceneObject> _activateObject;
  engine::Ref<Drav::Gameplay::Minimap::DynamicMinimapObject> _minimapObject;
  engine::Ref<RewardWorldPlacementConfig> _currentConfig;
  engine::Ref<RewardWorldPlacementController> _controller;
};

}  // namespace Kelto::RewardWorldPlacement
