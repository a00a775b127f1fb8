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
  const std::string& UniqueID() const { return m_UniqueID; }
  MultiQuestConfig* MultiQuest() const { return m_MultiQuest.get(); }
  bool IsAlwaysOffered() const { return m_IsAlwaysOffered; }
  bool StartsHere() const { return !m_HasRivals || Drav::DataTransfer::CurrentMode() != Drav::SceneMode::Multiplayer; }
  const Kelto::Utils::DurationPreset& CooldownPreset() const { return m_Cooldown; }
  int64_t Cooldown() const { return m_Cooldown.TotalSeconds(); }
  Kelto::DialogueSystem::DialogueConfig* Dialogue() const { return m_DialogueConfig.get(); }

 private:
  std::string m_UniqueID;
  engine::Ref<MultiQuestConfig> m_MultiQuest;
  bool m_IsAlwaysOffered = false;           // again at once when it was given up, and before others had their turn
  bool m_HasRivals = false;                 // who are there only where one plays alone
  Kelto::Utils::DurationPreset m_Cooldown;  // until it may be offered again
  engine::Ref<Kelto::DialogueSystem::DialogueConfig> m_DialogueConfig;  // on the phone while it is on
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
  engine::Event<const std::string&> OnAnswer;  // what the player said to whoever gave him the job

  void Initialize() override;
  bool IsInitialized() const override { return m_IsInitialized; }
  MapQuestConfig* CurrentStartedQuest() const { return m_CurrentStartedQuestConfig.get(); }
  const std::vector<engine::Ref<MapQuestConfig>>& AvailableQuests() const { return m_AvailableQuests; }
  static int64_t CurrentUnixTime();

  bool CanStartQuest(const MapQuestConfig* config) const;
  bool TryStartQuest(MapQuestConfig* config);
  bool CheckAvailableQuest(const MapQuestConfig* config) const;      // it is on offer
  bool IsQuestAvailableForList(const MapQuestConfig& config) const;  // it may be offered
  bool TryCancelCurrentQuest() { return TryCancelQuest(m_CurrentStartedQuestConfig.get()); }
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

  engine::Ref<ListMapQuestConfigs> m_AllMapQuestConfigs;
  int m_MaxAvailableQuests = -1;                                                        // -1: any number
  UniversalStringFormat m_StartQuestTitleAlert, m_StartQuestAdditionalAlert;            // {0}: the quest
  UniversalStringFormat m_EndSuccessQuestTitleAlert, m_EndSuccessQuestAdditionalAlert;  // {0}: the reward
  engine::Ref<QuestController> m_Controller;
  engine::Ref<MapQuestConfig> m_CurrentStartedQuestConfig;
  std::vector<MapQuestCooldownData> m_Cooldowns;
  std::vector<engine::Ref<MapQuestConfig>> m_AvailableQuests;
  std::vector<std::string> m_LastQuests;
  Drav::Data::SavedDocument<Data> m_Document{SAVE_KEY, "Map Quests Saves"};
  float m_TempTimeCheckCooldown = 0;
  bool m_IsInitialized = false;
};

}  // namespace Kelto::QuestSystem

namespace Drav {
using Kelto::QuestSystem::MapQuestController;
}
