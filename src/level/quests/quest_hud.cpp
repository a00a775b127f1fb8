#include "level/quests/quest_hud.h"

#include "engine/text/localization.h"
#include "foundation/helpers.h"
#include "foundation/ui/toast.h"
#include "level/quests/map_quests.h"

namespace Kelto::QuestSystem {

DESCRIBE(QuestHUDInfo) { FIELDS(_canvas, _statusRoom, _questView); }
DESCRIBE(QuestDoneToast) { FIELD(_text); }

engine::Task<void> QuestHUDInfo::WaitForQuests() {
  _controller = co_await Drav::Ready<QuestController>();
  _inited = true;
  TrySubscribeEvent();
  SetupActiveQuest();
}

void QuestHUDInfo::OnEnable() {
  BasePanel::OnEnable();
  TrySubscribeEvent();
  SetupActiveQuest();
}
void QuestHUDInfo::OnDisable() {
  BasePanel::OnDisable();
  m_WhileEnabled.Clear();
}

void QuestHUDInfo::TrySubscribeEvent() {
  m_WhileEnabled.Clear();
  if (!_inited || !_controller || !Object().Active()) return;
  auto setup = [this](QuestInstance&) { SetupActiveQuest(); };
  m_WhileEnabled += _controller->OnCreateQuest.Add(this, setup);
  m_WhileEnabled += _controller->OnRemoveQuest.Add(this, setup);
  m_WhileEnabled += _controller->OnQuestUpdateStatus.Add(this, setup);
  m_WhileEnabled += OnStatusPanelStateChanged.Add(this, &QuestHUDInfo::AutoCanvalEnable);
  m_WhileEnabled += engine::localization.OnLanguageChanged.Add(this, &QuestHUDInfo::SetupActiveQuest);
}

void QuestHUDInfo::SetupActiveQuest() {
  if (!_inited || !_controller) return;
  _questView->SetupQuest(_controller->FindQuestWithHighestPriority(true, true));
  AutoCanvalEnable();
}
void QuestHUDInfo::AutoCanvalEnable() {
  _canvas->SetActive(!IsNeedReplaceQuest() && _questView->CurrentConfig());
  _statusRoom->SetActive(IsNeedReplaceQuest());
}

engine::Task<void> QuestDoneToast::WaitForQuests() {
  QuestController* quests = co_await Drav::Ready<QuestController>();
  m_Connections += quests->OnQuestUpdateStatus.Add(this, [this](QuestInstance& quest) { Show(quest); });
}
void QuestDoneToast::Show(const QuestInstance& quest) const {
  if (quest.Status() != QuestStatus::CompletedWaitingReward || !quest.Config()) return;
  auto* jobs = engine::world.FindFirst<MapQuestController>();
  if (jobs && jobs->CurrentStartedQuest() && jobs->CurrentStartedQuest()->MultiQuest() == quest.Config()) return;
  engine::FormatValue reward(quest.Config()->GetRewardText(true));
  Drav::Toast::Show(quest.Config()->Name(), _text.FormatWithArgs({&reward, 1}), 3.f);
}

}  // namespace Kelto::QuestSystem
