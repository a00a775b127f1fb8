#pragma once
// Quests that the player takes somewhere in the town, one at a time. Some are on offer; one that has ended pauses, and
// others take its place.
#include "app/data_transfer.h"
#include "foundation/time_formatter.h"
#include "quests/dialogues/dialogue.h"
#include "quests/quest_controller.h"

namespace Kelto::QuestSystem {

class MapQuestConfig : public engine::Asset {
  CLASS(MapQuestConfig, engine::Asset)
 public:
  const std::string& UniqueID() const { return _uniqueID; }
  MultiQuestConfig* MultiQuest() const { return _multiQuest.get(); }
  bool IsAlwaysOffered() const { return _isAlwaysOffered; }
  bool StartsHere() const { return !_hasRivals || Drav::DataTransfer::CurrentMode() != Drav::SceneMode::Multiplayer; }
  const Kelto::Utils::DurationPreset& CooldownPreset() const { return _cooldown; }
  int64_t Cooldown() const { return _cooldown.TotalSeconds(); }
  Kelto::DialogueSystem::DialogueConfig* Dialogue() const { return _dialogueConfig.get(); }

 private:
  std::string _uniqueID;
  engine::Ref<MultiQuestConfig> _multiQuest;
  bool _isAlwaysOffered = false;           // needs no other jobs in between, and no pause after it was given up
  bool _hasRivals = false;                 // who are there only where one plays alone
  Kelto::Utils::DurationPreset _cooldown;  // until it may be offered again
  engine::Ref<Kelto::DialogueSystem::DialogueConfig> _dialogueConfig;  // on the phone while it is on
};
class ListMapQuestConfigs : public engine::Asset, public ListQuestConfigs<MapQuestConfig> {
  CLASS(ListMapQuestConfigs, engine::Asset)
};

class MapQuestController : public engine::Component, public Drav::IInitializable {
  CLASS(MapQuestController, engine::Component)
 public:
  static constexpr float INTERVAL_CHECK_COOLDOWNS = 5;
  static constexpr const char* SAVE_KEY = "MAP_QUESTS_SAVES";
  static constexpr const char* MAP_QUEST_SOURCE = "MAP_QUEST";
  static constexpr const char* DESTINATION_UNIQUE_ID = "MAP_QUEST_TARGET";
  static constexpr size_t MAX_COMPLETED_QUEST_HISTORY = 2;

  struct MapQuestCooldownData {
    CLASS(MapQuestCooldownData, void)
   public:
    std::string uniqueID;
    int64_t timeEndCooldown = 0;  // Unix seconds of the device's clock
  };
  struct Data {
    CLASS(Data, void)
   public:
    std::string startedQuestID;
    std::vector<MapQuestCooldownData> datas;
    std::vector<std::string> lastQuests;
  };

  engine::Event<> OnInitialized, OnDataLoaded;
  engine::Event<MapQuestConfig&> OnStartQuest, OnPreEndQuest, OnEndQuest, OnChangeQuestCooldown;
  engine::Event<> OnStartQuestEmpty, OnPreEndQuestEmpty, OnEndQuestEmpty, OnChangeQuestCooldownEmpty;
  engine::Event<bool> OnEndQuestSuccess;       // false: it was cancelled
  engine::Event<const std::string&> OnAnswer;  // the player's answer to the character who gave him the job

  void Initialize() override;
  bool IsInitialized() const override { return _isInitialized; }
  MapQuestConfig* CurrentStartedQuest() const { return _currentStartedQuestConfig.get(); }
  const std::vector<engine::Ref<MapQuestConfig>>& AvailableQuests() const { return _availableQuests; }
  static int64_t CurrentUnixTime();

  bool CanStartQuest(const MapQuestConfig* config) const;
  bool TryStartQuest(MapQuestConfig* config);
  bool CheckAvailableQuest(const MapQuestConfig* config) const;      // it is on offer
  bool IsQuestAvailableForList(const MapQuestConfig& config) const;  // it may be offered
  bool TryCancelCurrentQuest() { return TryCancelQuest(_currentStartedQuestConfig.get()); }
  bool TryCancelQuest(MapQuestConfig* config);

  bool HasQuestCooldown(const MapQuestConfig* config) const;
  int64_t GetEndTimeQuestCooldown(const MapQuestConfig* config) const;
  void SetQuestCooldown(MapQuestConfig* config) { SetQuestCooldown(config, config ? config->Cooldown() : 0); }
  void SetQuestCooldown(MapQuestConfig* config, int64_t seconds);
  void RemoveQuestCooldown(MapQuestConfig* config);

  MapQuestConfig* FindConfig(const std::string& uniqueID) const;
  void UpdateAvailableQuests(bool clearCurrentAvailableQuests);
  void CheckQuestCooldownsEnd(bool checkConfig);
  void SaveData();
  void LoadData();

 protected:
  void OnUpdate() override;

 private:
  engine::Task<void> InitializeAsync();
  bool IsStartedQuest(const QuestInstance& instance) const;
  void QuestRemoved(QuestInstance& instance);
  void ForceEndCurrentQuest(QuestInstance& instance);
  void ShowStartAlert(const MultiQuestConfig& quest);
  engine::Task<void> ShowEndAlert(std::string reward);

  engine::Ref<ListMapQuestConfigs> _allMapQuestConfigs;
  int _maxAvailableQuests = -1;                                                       // -1: any number
  UniversalStringFormat _startQuestTitleAlert, _startQuestAdditionalAlert;            // {0}: the quest
  UniversalStringFormat _endSuccessQuestTitleAlert, _endSuccessQuestAdditionalAlert;  // {0}: the reward
  engine::Ref<QuestController> _controller;
  engine::Ref<MapQuestConfig> _currentStartedQuestConfig;
  std::vector<MapQuestCooldownData> _mapQuestCooldownDatas;
  std::vector<engine::Ref<MapQuestConfig>> _availableQuests;
  std::vector<std::string> _lastQuests;
  Drav::Data::SavedDocument<Data> _document{SAVE_KEY, "Map Quests Saves"};
  float _tempTimeCheckCooldown = 0;
  bool _isInitialized = false;
};

}  // namespace Kelto::QuestSystem

namespace Drav {
using Kelto::QuestSystem::MapQuestController;
}
