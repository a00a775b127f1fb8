/*
 * Binds a quest config to the widgets that draw it, and offers the ranking that lists use.
 * SetupQuest sets the config at any time, even before the controller is there, and the view
 * listens for changes only while it is enabled. The protected virtual methods are the points where
 * a derived view adds its own work after calling the base. QuestHelper keeps no state; it ranks by
 * what the controller knows of each config.
 */
#pragma once
// The widget that shows a quest everywhere: its picture, name, goal, progress and reward. It follows the quest by
// itself. The claimable variant has a button that takes the reward.
#include "engine/ui/graphics.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/view_states.h"
#include "quests/quest_controller.h"

namespace Kelto::QuestSystem {

// A view calls Apply at each redraw of its fixed parts, so the same status can arrive many times
// in a row.
class QuestViewStateController : public Kelto::ViewState::ViewStateController<QuestStatus> {
  CLASS(QuestViewStateController, engine::Component)
 public:
  void Apply(QuestStatus status) override;

 private:
  engine::States<QuestStatus> m_Look;
};

class QuestRewardUI {
  CLASS(QuestRewardUI, void)
 public:
  void Display(const QuestConfig* config, const QuestController* controller);
  // Empties the texts and the icon but doesn't hide the panel.
  void Clear();

 private:
  engine::Ref<engine::SceneObject> _panelReward;
  engine::Ref<engine::ui::Text> _textRewardFull, _textReward;
  bool _needSpace = false;
  engine::Ref<engine::ui::Image> _iconReward;
};

class QuestViewUI : public engine::Component {
  CLASS(QuestViewUI, engine::Component)
 public:
  QuestConfig* CurrentConfig() const { return _currentConfig.get(); }
  virtual void SetupQuest(QuestConfig* config);
  // Only the config is kept, so the view later shows whichever instance the controller finds for
  // it.
  void SetupQuest(const QuestInstance* instance) { SetupQuest(instance ? instance->Config() : nullptr); }
  // Draws from the stored texts, so a new language needs CacheLocalized first.
  void UpdateAllUI();

 protected:
  void OnStart() override;
  void OnEnable() override;
  void OnDisable() override {
    TryUnsubscribeEvents();
    _whileSeen.Clear();
  }
  // Runs once the controller has arrived. An override must call the base, which marks the view as
  // ready and subscribes it.
  virtual void Init();
  virtual void OnQuestUpdate(QuestInstance& instance, const QuestUpdateResult& result);
  virtual void OnQuestLifestyle(QuestInstance& instance, QuestLifecycleType type);
  virtual void UpdateStaticUI();   // draws the parts that don't change with the progress
  virtual void UpdateDynamicUI();  // draws the progress
  void CacheLocalized();
  QuestStatus ShownStatus() const;  // the quest's status, or the simulated one if there is no quest

  bool _inited = false;
  // It may change only while the view is unsubscribed, because unsubscribing looks up the quest by
  // it.
  engine::Ref<QuestConfig> _currentConfig;
  engine::Ref<QuestController> _controller;

 private:
  engine::Task<void> WaitForQuests();
  void Refresh();
  void TrySubscribeEvents();
  void TryUnsubscribeEvents();
  QuestInstance* Instance() const;
  // True if the target text of a multi quest holds its description instead of the current goal.
  bool ShowsDescription() const { return _isMulti && _ifMultiSetDescription; }
  void SetTextWithProgress(const engine::Ref<engine::ui::Text>& text, const std::string& baseText,
                           const std::string& current, const std::string& target) const;

  // Used while the controller finds no instance; Completed, for instance, fills the progress bar.
  QuestStatus _ifInstanceNullSimulateStatus = QuestStatus::Inactive;
  engine::Ref<engine::ui::Image> _icon;
  engine::Ref<engine::ui::Text> _textName, _textTarget, _textProgress;
  // The first two move the writing of their text from the static to the dynamic update.
  bool _addProgressToName = false, _addProgressToTarget = false, _ifMultiSetDescription = false;
  // {0} is the current value and {1} the target.
  UniversalString _progressTextFormat{"[{0}/{1}]"};
  engine::Ref<engine::ui::Progress> _sliderProgress;
  engine::Ref<engine::ui::Image> _imageFillProgress;
  QuestRewardUI _rewardUI;
  engine::Ref<QuestViewStateController> _viewController;
  bool _eventsSubscribed = false, _isMulti = false;
  // Filled by CacheLocalized, so that a mere change of value needn't fetch the texts again.
  std::string _cachedName, _cachedTarget, _cachedDescription;
  engine::Connections _whileSeen;
};

class ClaimableQuestViewUI : public QuestViewUI {
  CLASS(ClaimableQuestViewUI, QuestViewUI)
 public:
  engine::Event<> OnSuccessClaim;
  // This hides the overload for an instance when called on this type; through QuestViewUI that
  // overload still ends up here.
  void SetupQuest(QuestConfig* config) override;

 protected:
  void OnEnable() override;
  void Init() override;
  void OnQuestUpdate(QuestInstance& instance, const QuestUpdateResult& result) override;
  void OnQuestLifestyle(QuestInstance& instance, QuestLifecycleType type) override;

 private:
  void UpdateButtonState();
  void Claim();
  engine::Ref<engine::ui::Button> _buttonClaim;
  engine::Ref<engine::SceneObject> _scenodeNotClaimed, _scenodeClaimed;
};

// Sorts quests for lists: those with a waiting reward first, then active ones, then finished ones, then all others.
struct QuestHelper {
  enum class SortPriorityMode : int32_t { None, Ascending, Descending };

  static int GetWeight(const QuestInstance* instance);
  // Without a controller each config gets the weight of a missing instance, 99.
  static int GetWeight(const QuestController* controller, const QuestConfig* config) {
    return GetWeight(controller ? controller->FindAnyQuestInstance(config) : nullptr);
  }
  static int Compare(const QuestController* controller, const QuestConfig* a, const QuestConfig* b);
  static void SortConfigs(const QuestController* controller, std::vector<engine::Ref<QuestConfig>>& configs);
  // Sorts the views, and moves their objects inside their parent.
  static bool SortQuestViewsUI(std::vector<engine::Ref<QuestViewUI>>& views, const QuestController* controller,
                               SortPriorityMode sortPriorityMode, SortPriorityMode sortProgressMode);
  // The inner quests, if this one shows them separately; otherwise none.
  static std::vector<engine::Ref<SingleQuestConfig>> GetChildQuestsIfNeeded(const QuestConfig* config);

  // The elements must not be null, here and in the next two. An empty list gives false.
  template <class Quests> static bool HasQuestWithStatus(const Quests& quests, QuestStatus status) {
    return std::ranges::any_of(quests, [=](const auto& quest) { return quest->Status() == status; });
  }
  template <class Quests> static bool HasQuestWithDifferentStatus(const Quests& quests, QuestStatus status) {
    return std::ranges::any_of(quests, [=](const auto& quest) { return quest->Status() != status; });
  }
  // True for an empty list, as no quest in it differs.
  template <class Quests> static bool AllQuestsHaveStatus(const Quests& quests, QuestStatus status) {
    return !HasQuestWithDifferentStatus(quests, status);
  }
};

}  // namespace Kelto::QuestSystem
