#pragma once
// Sets of quests that renew on a schedule, such as every day or every week. When a period ends, the set is removed with
// all its progress, and a new one begins. Periods follow the server's clock.
#include "foundation/helpers.h"
#include "foundation/schedules.h"
#include "quests/quest_controller.h"

namespace Kelto::QuestSystem {

class TemporaryQuestsConfig : public engine::Asset {
  CLASS(TemporaryQuestsConfig, engine::Asset)
 public:
  const std::string& UniqueID() const { return _uniqueID; }
  MultiQuestConfig* MultiQuest() const { return _multiQuest.get(); }
  const Kelto::Utils::AutoTimeInterval& AutoInterval() const { return _autoTimeInterval; }

 private:
  std::string _uniqueID;  // also the source of its quests
  engine::Ref<MultiQuestConfig> _multiQuest;
  Kelto::Utils::AutoTimeInterval _autoTimeInterval;
};
class ListTemporaryQuestsConfigs : public engine::Asset, public ListQuestConfigs<TemporaryQuestsConfig> {
  CLASS(ListTemporaryQuestsConfigs, engine::Asset)
};

class TemporaryQuestController : public engine::Component, public Drav::IInitializable {
  CLASS(TemporaryQuestController, engine::Component)
 public:
  static constexpr const char* SAVE_KEY = "TEMPORARY_QUESTS_SAVES";
  struct TemporaryQuestsData {  // the state of a running set
    CLASS(TemporaryQuestsData, void)
   public:
    std::string uniqueID;
    int64_t createdTime = 0;   // Unix seconds
    int64_t remainedTime = 0;  // seconds; not saved
  };
  struct Data {
    CLASS(Data, void)
   public:
    std::vector<TemporaryQuestsData> datas;
  };

  engine::Event<> OnInitialized, OnCreateTemporaryQuests, OnRemoveTemporaryQuests;
  engine::Event<> OnUpdateQuestsTime;                            // each second
  engine::Event<const std::string&, int64_t> OnUpdateQuestTime;  // each second for each set, with the seconds left

  void Initialize() override;
  bool IsInitialized() const override { return _isInitialized; }
  void TryCreateTemporaryQuests();
  bool TryCreateTemporaryQuest(TemporaryQuestsConfig* config, bool needSave);
  void RemoveTemporaryQuests(const std::string& uniqueID);          // pays rewards that weren't taken yet
  int64_t GetQuestRemainedTime(const std::string& uniqueID) const;  // 0 if it isn't running
  TemporaryQuestsConfig* FindConfig(const std::string& uniqueID) const;
  const TemporaryQuestsData* FindTemporaryData(const std::string& uniqueID) const;
  const TemporaryQuestsData* FindTemporaryData(const TemporaryQuestsConfig* config) const {
    return config ? FindTemporaryData(config->UniqueID()) : nullptr;
  }
  bool CheckValidTemporaryQuestsDatas();  // true when an ended set was removed
  bool CheckValidTemporaryQuestsData(const TemporaryQuestsData& data);
  bool DecreaseTimeDatas(int64_t seconds);  // true when a period is over
  bool UpdateTimeDatas();
  void SaveData();
  void LoadData();

 protected:
  void OnUpdate() override;

 private:
  engine::Task<void> InitializeAsync();
  engine::Ref<ListTemporaryQuestsConfigs> _allTemporaryQuestsConfings;
  engine::Ref<QuestController> _controller;
  std::vector<TemporaryQuestsData> _temporaryQuestsDatas;
  Drav::Data::SavedDocument<Data> _document{SAVE_KEY, "Temporary Quests Saves"};
  Drav::SecondTicker _ticker;
  int _tempSecondsForUpdateTime = 0;
  bool _isInitialized = false;
};

}  // namespace Kelto::QuestSystem
