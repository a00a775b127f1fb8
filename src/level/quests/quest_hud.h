#pragma once
// The quest that matters most, at the edge of the screen while the player drives.
#include "engine/core/hook.h"
#include "foundation/ui/base_panel.h"
#include "level/interaction.h"
#include "quests/quest_view.h"

namespace Kelto::QuestSystem {

class QuestHUDInfo : public Drav::UI::BasePanel {
  CLASS(QuestHUDInfo, Drav::UI::BasePanel)
 public:
  // A timed event may need the place of the quest on the screen. The code that runs the event connects these.
  static inline engine::Hook<bool()> IsNeedReplaceQuest{"QuestHUDInfo::IsNeedReplaceQuest"};
  static inline engine::Event<> OnStatusPanelStateChanged;

  void SetupActiveQuest();
  bool IsShown() const { return _canvas->ActiveSelf() && _canvas->Get<engine::ui::CanvasGroup>()->Alpha() > 0; }

 protected:
  void OnStart() override { WaitForQuests().Detach(); }
  void OnEnable() override;
  void OnDisable() override;
  void OnUpdate() override;

 private:
  engine::Task<void> WaitForQuests();
  void TrySubscribeEvent();
  void AutoCanvalEnable();
  const char* WhySlidesDontCount() const;  // none: they do, or the goal wants none
  engine::Ref<engine::SceneObject> _canvas;
  engine::Ref<engine::SceneObject> _statusRoom;  // an empty row, on which the event shows its line
  engine::Ref<QuestViewUI> _questView;
  engine::Ref<engine::ui::Text> _note;
  float _noteLeft = 0;  // seconds
  engine::Ref<QuestController> _controller;
  engine::Ref<Kelto::InteractionSystem::InteractionController> _interactionController;
  engine::Connections _whileEnabled;
  bool _inited = false;
};

// Tells a driver that a task, an achievement or a step is done, where his reward waits, and what somebody
// says to that.
class QuestDoneToast : public engine::Component {
  CLASS(QuestDoneToast, engine::Component)
 protected:
  void OnStart() override { WaitForQuests().Detach(); }

 private:
  engine::Task<void> WaitForQuests();
  void Tell(const QuestInstance& quest) const;
  void TellReward(const QuestInstance& quest) const;
  void TellChapter(const SingleQuestConfig& step) const;
  UniversalString _text, _textOnPhone;     // {0}: the reward
  engine::Ref<MultiQuestConfig> _onPhone;  // its rewards can be taken on the phone, too
  UniversalString _chapterDone;            // after the last step of a chapter; its steps share a name
  engine::Connections _connections;
};

}  // namespace Kelto::QuestSystem
