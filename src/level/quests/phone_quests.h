#pragma once
// The phone's page of quests: the job that is on, with whoever gave it on the line, and today's tasks. It opens by
// itself when a job starts, after one was paid, and when somebody has news for the player, while the car stands.
#include "data/saved_document.h"
#include "foundation/ui/window_groups.h"
#include "level/quests/map_quests.h"
#include "quests/dialogues/messenger_view.h"
#include "quests/quest_view_lists.h"

namespace Kelto::GamePhoneSystem {

using Kelto::DialogueSystem::DialogueConfig;
using Kelto::QuestSystem::MapQuestController;
using Kelto::QuestSystem::QuestController;
using Kelto::QuestSystem::QuestViewUI;
class GamePhoneController;
class GamePhoneQuestsController;

class GamePhoneQuestsButtonSource : public engine::Component {  // chooses one of the page's panels
  CLASS(GamePhoneQuestsButtonSource, engine::Component)
 public:
  int Index() const { return _index; }
  bool IsSelected() const { return _isSelected; }
  void Init(GamePhoneQuestsController& controller, int index);
  void Select(bool selected);
  void AnimateScale();

 private:
  float _defaultScale = 1, _selectedScale = 1.2f;
  int _index = 0;
  bool _isSelected = false;
  engine::Ref<engine::ui::Button> _button;
  engine::Tween _scale;
};

class GamePhoneQuestsPanel : public engine::Component {
  CLASS(GamePhoneQuestsPanel, engine::Component)
 public:
  bool IsSelected() const { return _isSelected; }
  virtual void Init(GamePhoneQuestsController& controller, QuestController& questController);
  virtual void Select(bool selected);
  virtual bool HasActiveQuests() = 0;
  using Talks = std::vector<engine::Ref<DialogueConfig>>;
  virtual void AskAfterJob() {}                // what else the player wants, now that he was paid
  virtual Talks Missed() const { return {}; }  // news that nobody has called about
  virtual void Tell(DialogueConfig&) {}
  virtual void Hear(Kelto::DialogueSystem::DialoguePhraseConfig&) {}  // to be read again while the job is on
  void EndTalk() { SetupDialogueSession(nullptr, true); }             // the next look at the panel begins a new one

 protected:
  void OnEnable() override { TrySubscribeEvents(); }
  void OnDisable() override { TryUnsubscribeEvents(); }
  void TrySubscribeEvents();
  void TryUnsubscribeEvents();
  virtual void SubscribeEvents() {}
  virtual void UnsubscribeEvents() { _subscriptions.Clear(); }
  virtual void OnDialogueSelectResponse(const std::string& message) {}
  void SetupMainViewUI(Kelto::QuestSystem::QuestConfig* config);  // null hides the view
  // `missed`: the player wasn't looking, so all that needs no answer counts as said.
  void SetupDialogueSession(DialogueConfig* dialogueConfig, bool force, bool missed = false);
  bool IsTalking() const { return bool(_dialogueSession); }

  engine::Ref<engine::SceneObject> _objectPanel;
  engine::Ref<engine::ui::CanvasGroup> _canvasGroup;
  engine::Ref<QuestViewUI> _mainQuestView;
  engine::Ref<Kelto::DialogueSystem::DialogueMessengerView> _messenger;
  engine::Ref<GamePhoneQuestsController> _controller;
  engine::Ref<QuestController> _questController;
  engine::Connections _subscriptions;

 private:
  std::shared_ptr<Kelto::DialogueSystem::DialogueSession> _dialogueSession;
  engine::Connections _answers;
  engine::Tween _fade;
  bool _inited = false, _eventsSubscribed = false, _isFirstSelect = true, _isSelected = false;
};

class GamePhoneQuestsMapPanel : public GamePhoneQuestsPanel {  // the job that is on
  CLASS(GamePhoneQuestsMapPanel, GamePhoneQuestsPanel)
 public:
  static constexpr const char* SAVE_KEY = "STORY_TALKS";
  void Init(GamePhoneQuestsController& controller, QuestController& questController) override;
  void Select(bool selected) override;
  void AskAfterJob() override;
  Talks Missed() const override;
  void Tell(DialogueConfig& news) override;
  void Hear(Kelto::DialogueSystem::DialoguePhraseConfig& comment) override;
  bool HasActiveQuests() override { return _mapQuestController->CurrentStartedQuest(); }

 protected:
  void SubscribeEvents() override;
  void OnDialogueSelectResponse(const std::string& message) override;

 private:
  Talks StorySoFar() const;  // what came of each step that is done
  void OnEndQuestSuccess(bool success);
  void UpdateMessengerSize();
  void SetupCurrentMapQuest();
  using GamePhoneQuestsPanel::SetupDialogueSession;
  void SetupDialogueSession(bool force);
  engine::Ref<DialogueConfig> _dialogueWithoutQuest, _dialogueCompletedQuest;
  engine::Ref<Kelto::QuestSystem::MultiQuestConfig> _story;
  std::vector<std::string> _told;  // ids of the story's talks that he has heard
  Drav::Data::SavedDocument<std::vector<std::string>> _document{SAVE_KEY, "Story Talks"};
  float _messengerHeightWithQuest = 450, _messengerHeightWithoutQuest = 550;
  engine::Ref<MapQuestController> _mapQuestController;
};

class GamePhoneQuestsTemporaryPanel : public GamePhoneQuestsPanel {  // a set that renews
  CLASS(GamePhoneQuestsTemporaryPanel, GamePhoneQuestsPanel)
 public:
  void Init(GamePhoneQuestsController& controller, QuestController& questController) override;
  void Select(bool selected) override;
  bool HasActiveQuests() override;
  bool TryCreateQuestViewsUI();  // false: the views stay as they are
  void CreateQuestView(Kelto::QuestSystem::QuestConfig* config);
  void HideQuestView(QuestViewUI& view);
  void HideAllQuestViews();
  void SetupDialogueSession(bool show, bool force);  // the closing words
  void SortViewsUI();

 protected:
  void SubscribeEvents() override;
  void UnsubscribeEvents() override;

 private:
  void Refresh();
  void SetCameOrWent(Kelto::QuestSystem::QuestInstance&, Kelto::QuestSystem::QuestLifecycleType) { Renew(); }
  void Renew();
  Kelto::QuestSystem::MultiQuestInstance* Set() const;
  engine::Ref<Kelto::QuestSystem::TemporaryQuestsConfig> _temporaryQuestsConfig;
  engine::Ref<Kelto::QuestSystem::TemporaryQuestTimer> _timer;
  engine::Ref<QuestViewUI> _defaultProtoform;
  engine::Ref<engine::SceneObject> _parentViewsUI, _parentPoolDisabledObjects;
  engine::Ref<DialogueConfig> _dialogueQuestCompleted;
  engine::Ref<Kelto::QuestSystem::TemporaryQuestController> _temporaryQuestController;
  std::vector<engine::Ref<QuestViewUI>> _createdViewsUI;
};

class GamePhoneQuestsController : public engine::Component, public Kelto::WindowSystem::IWindow {
  CLASS(GamePhoneQuestsController, engine::Component)
 public:
  struct QuestsSourceConfig {
    CLASS(QuestsSourceConfig, void)
   public:
    engine::Ref<GamePhoneQuestsPanel> panel;
    engine::Ref<GamePhoneQuestsButtonSource> button;
  };

  bool IsOpened() const override { return _isOpened; }
  void OnOpen() override;
  void OnClose() override { _isOpened = _openedItself = false; }
  void AutoSelect();  // the first panel that has news or something to do
  void Select(int index);
  void TryOpenMapQuests();

 protected:
  void OnStart() override { WaitForQuests().Detach(); }

 private:
  engine::Task<void> WaitForQuests();
  void OpenAtNextStop(float reading, std::function<void()> then = {});
  engine::Task<void> TryOpenMapQuestsDeley();
  engine::Task<void> TellNews();
  void Close();
  float _briefingSeconds = 8;  // for reading what the person who gives the job says
  std::string _windowsGroupType = "Quests";
  std::vector<QuestsSourceConfig> _configs;  // jobs first
  bool _inited = false, _isOpened = false, _openedItself = false;
  GamePhoneQuestsPanel::Talks _untold;  // in the order of what came to pass
};

}  // namespace Kelto::GamePhoneSystem
