#pragma once
// The garage's list of tasks: a tab for each set that renews, its quests with their rewards, and the way to the
// achievements.
#include "engine/loop/tween.h"
#include "garage/ui_garage_controller.h"
#include "quests/quest_view_lists.h"

namespace Drav::Garage::UI {

class QuestsGaragePanel : public BasePanel {
  CLASS(QuestsGaragePanel, BasePanel)
 public:
  using TemporaryQuestsConfig = Kelto::QuestSystem::TemporaryQuestsConfig;
  struct TemporaryQuestsData {  // a tab
    CLASS(TemporaryQuestsData, void)
   public:
    engine::Ref<TemporaryQuestsConfig> config;
    engine::Ref<engine::ui::Button> button;
    engine::Ref<engine::SceneObject> notification;  // a reward waits there
  };

  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;
  void SetupTemporaryQuests(TemporaryQuestsConfig* config);
  void AutoSetupTemporaryQuests();  // chooses the first tab with a waiting reward
  void CreateQuestViewsUI();
  void SetupMainViewUI(Kelto::QuestSystem::QuestConfig* config);
  void SetupControllerUI(UiGarageController* controller) { _controllerUI = controller; }
  void OpenAchievements();
  void SortViewsUI();
  TemporaryQuestsConfig* CurrentTemporaryQuestsConfig() const { return _currentTemporaryQuestsConfig.get(); }
  const std::vector<engine::Ref<Kelto::QuestSystem::QuestViewUI>>& CreatedViewsUI() const { return _createdViewsUI; }

 protected:
  void OnStart() override;
  void OnEnable() override;
  void OnDisable() override;
  virtual void TrySubscribeEvents();
  virtual void TryUnsubscribeEvents();

 private:
  engine::Task<void> WaitForQuests();
  bool HasReward(const TemporaryQuestsConfig* config) const;
  void UpdateNotifications();
  void CreateView(Kelto::QuestSystem::QuestConfig* config);

  std::vector<TemporaryQuestsData> _datas;
  engine::Ref<Kelto::QuestSystem::QuestViewUI> _mainQuestView, _defaultProtoform;
  engine::Ref<engine::SceneObject> _parentViewsUI, _parentPoolDisabledObjects;
  engine::Ref<Kelto::QuestSystem::TemporaryQuestTimer> _timer;
  engine::Ref<engine::ui::CanvasGroup> _questCanvasGroup;
  engine::Ref<engine::ui::Button> m_ButtonAchievements;
  engine::Ref<engine::SceneObject> m_NotificationAchievements;

  engine::Ref<QuestController> _questController;
  engine::Ref<Kelto::QuestSystem::TemporaryQuestController> _temporaryQuestController;
  engine::Ref<TemporaryQuestsConfig> _currentTemporaryQuestsConfig;
  engine::Ref<UiGarageController> _controllerUI;
  engine::Connections _subscriptions;
  bool _inited = false, _eventsSubscribed = false;
  std::vector<engine::Ref<Kelto::QuestSystem::QuestViewUI>> _createdViewsUI;
  engine::Tween _fade;
};

// The number of waiting rewards, on the garage's button for quests.
class NotificationChecker : public engine::Component {
  CLASS(NotificationChecker, engine::Component)
 public:
  static int WaitingRewards();
  void RefreshNotifications();

 protected:
  void OnStart() override { WaitForQuests().Detach(); }

 private:
  engine::Task<void> WaitForQuests();
  engine::Ref<engine::SceneObject> m_NotificationQuest;
  engine::Ref<engine::ui::Text> m_Number;
  float m_FallbackInterval = 5;  // seconds; looks again, for what changes without telling. 0: never
};

}  // namespace Drav::Garage::UI
