#pragma once
// Lists of quest widgets, and the time that is left for a set of quests.
#include "quests/quest_view.h"
#include "quests/temporary_quests.h"

namespace Kelto::QuestSystem {

class QuestViewUICreator : public engine::Component {  // makes a widget for each quest in its list
  CLASS(QuestViewUICreator, engine::Component)
 public:
  void ShowQuests(std::vector<engine::Ref<QuestConfig>> configs, bool hideAllCreated, bool skipIfInstanceMissing);
  void ShowQuest(QuestConfig* config, bool skipIfInstanceMissing);
  void HideQuest(const QuestConfig* config);
  bool HideQuest(QuestViewUI* createdQuestView);
  void HideAllQuests();
  bool ExistCreatedQuestView(const QuestConfig* config) const { return FindCreatedQuestView(config); }
  QuestViewUI* FindCreatedQuestView(const QuestConfig* config) const;

 protected:
  void OnStart() override { AsyncInit().Detach(); }
  virtual void OnEndInit() {}
  bool _inited = false;
  engine::Ref<QuestController> _controller;

 private:
  engine::Task<void> AsyncInit();
  engine::Ref<engine::SceneObject> _parentViewsUI;  // by default its own object
  engine::Ref<QuestViewUI> _defaultProtoform;
  bool _sort = false;
  std::vector<engine::Ref<QuestViewUI>> _createdViewsUI;
};

// Ready, but no scene has it yet.
class QuestViewUICreatorAutoBySource : public QuestViewUICreator {  // all quests of one source
  CLASS(QuestViewUICreatorAutoBySource, QuestViewUICreator)
 public:
  void ChangeSource(const std::string& source);
  void CreateBySource();

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void OnEndInit() override;

 private:
  void TrySubscribeEvents();
  void OnCreateOrRemoveQuest(QuestInstance& instance);
  std::string _source;
  bool _eventsSubscribed = false;
};

class TemporaryQuestTimer : public engine::Component {
  CLASS(TemporaryQuestTimer, engine::Component)
 public:
  void ChangeConfig(TemporaryQuestsConfig* config);
  void ForceSetRemainedTime();

 protected:
  void OnStart() override { WaitForQuests().Detach(); }
  void OnEnable() override;
  void OnDisable() override { _whileEnabled.Clear(); }

 private:
  engine::Task<void> WaitForQuests();
  void OnUpdateQuestTime(const std::string& uniqueID, int64_t seconds);
  void SetRemainedTime(int64_t seconds);
  engine::Ref<TemporaryQuestsConfig> _config;
  UniversalString _formatTime{"{0}"};
  engine::Ref<engine::ui::Text> _textTimer;  // by default its own object's
  engine::Ref<TemporaryQuestController> _controller;
  engine::Connections _whileEnabled;
};

}  // namespace Kelto::QuestSystem
