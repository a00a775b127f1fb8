#include "garage/panels/quests_garage_panel.h"

#include "engine/ui/compound_widgets.h"
#include "foundation/helpers.h"
#include "foundation/object_pool_system.h"
#include "garage/main_panel.h"
#include "platform/statwell.h"
#include "quests/achievements/achievements_controller.h"

namespace Drav::Garage::UI {

using Kelto::QuestSystem::ClaimableQuestViewUI;
using Kelto::QuestSystem::MultiQuestInstance;
using Kelto::QuestSystem::QuestConfig;
using Kelto::QuestSystem::QuestHelper;
using Kelto::QuestSystem::QuestInstance;
using Kelto::QuestSystem::QuestStatus;
using Kelto::QuestSystem::QuestViewUI;
using Kelto::QuestSystem::TemporaryQuestController;

DESCRIBE_AS(QuestsGaragePanel::TemporaryQuestsData, "QuestsGarageTab") { FIELDS(config, button, notification); }
DESCRIBE(QuestsGaragePanel) {
  FIELDS(m_Tabs, m_MainQuestView, m_DefaultProtoform, m_ParentViewsUI, m_ParentPoolDisabledObjects, m_Timer,
         m_QuestCanvasGroup, m_ButtonAchievements, m_NotificationAchievements);
  METHOD(Close);
}
DESCRIBE(NotificationChecker) { FIELDS(m_NotificationQuest, m_Number, m_FallbackInterval); }

void QuestsGaragePanel::OnStart() {
  m_ButtonAchievements->OnClick.Add(this, &QuestsGaragePanel::OpenAchievements);
  WaitForQuests().Detach();
}
engine::Task<void> QuestsGaragePanel::WaitForQuests() {
  m_QuestController = co_await Ready<QuestController>();
  m_TemporaryQuestController = co_await Ready<TemporaryQuestController>();
  if (!m_ControllerUI) m_ControllerUI = engine::world.FindFirst<UiGarageController>();
  for (const TemporaryQuestsData& tab : m_Tabs)
    tab.button->OnClick.Add(this, [this, config = tab.config] { SetupTemporaryQuests(config.get()); });
  m_Inited = true;
  TrySubscribeEvents();
  if (IsOpen()) AutoSetupTemporaryQuests();
}

void QuestsGaragePanel::OnEnable() {
  BasePanel::OnEnable();
  TrySubscribeEvents();
}
void QuestsGaragePanel::OnDisable() {
  BasePanel::OnDisable();
  m_Fade.Stop();
  TryUnsubscribeEvents();
}
void QuestsGaragePanel::TrySubscribeEvents() {
  if (!m_Inited || m_EventsSubscribed || !Object().Active()) return;
  m_EventsSubscribed = true;
  auto& sets = *m_TemporaryQuestController;
  m_Subscriptions += sets.OnCreateTemporaryQuests.Add(this, &QuestsGaragePanel::CreateQuestViewsUI);
  m_Subscriptions += sets.OnRemoveTemporaryQuests.Add(this, &QuestsGaragePanel::CreateQuestViewsUI);
  m_Subscriptions += m_QuestController->OnQuestUpdateStatus.Add(this, [this](QuestInstance&) { SortViewsUI(); });
}
void QuestsGaragePanel::TryUnsubscribeEvents() {
  m_Subscriptions.Clear();
  m_EventsSubscribed = false;
}

static void ShowCurrencies(bool shown) {
  const engine::Ref main = engine::world.FindFirst<MainPanel>();
  if (shown)
    main->ShowCurrencies();
  else
    main->HideCurrencies();
}

BasePanel& QuestsGaragePanel::Open() {
  if (IsOpen()) return *this;
  ShowCurrencies(false);
  StatwellSender::SendEvent("tasks_main_open");
  BasePanel::Open();
  if (m_Inited) AutoSetupTemporaryQuests();
  return *this;
}
void QuestsGaragePanel::Close() {
  if (!IsOpen()) return;
  ShowCurrencies(true);
  BasePanel::Close();
}
void QuestsGaragePanel::OpenAchievements() {
  Close();
  m_ControllerUI->AchievementsPanel->Open([this] { Open(); });
}

bool QuestsGaragePanel::HasReward(const TemporaryQuestsConfig* config) const {
  MultiQuestInstance* set = config ? m_QuestController->FindMultiQuestInstance(config->MultiQuest()) : nullptr;
  return set && QuestHelper::HasQuestWithStatus(set->SingleQuests(), QuestStatus::CompletedWaitingReward);
}
void QuestsGaragePanel::AutoSetupTemporaryQuests() {
  if (m_Tabs.empty()) return;
  auto chosen = std::ranges::find_if(m_Tabs, [this](const auto& tab) { return HasReward(tab.config.get()); });
  SetupTemporaryQuests(chosen == m_Tabs.end() ? m_Tabs.front().config.get() : chosen->config.get());
  SortViewsUI();
}

void QuestsGaragePanel::SetupTemporaryQuests(TemporaryQuestsConfig* config) {
  if (!config || m_CurrentTemporaryQuestsConfig == config) return;
  m_CurrentTemporaryQuestsConfig = config;
  m_Timer->ChangeConfig(config);
  CreateQuestViewsUI();
  for (size_t i = 0; i < m_Tabs.size(); ++i) {
    if (m_Tabs[i].config != config) continue;
    if (auto* tabs = m_Tabs[i].button->Object().GetInParents<engine::ui::Tabs>()) tabs->Select(int(i), false);
  }
}
void QuestsGaragePanel::SetupMainViewUI(QuestConfig* config) { m_MainQuestView->SetupQuest(config); }

void QuestsGaragePanel::CreateQuestViewsUI() {
  for (const auto& view : std::exchange(m_CreatedViewsUI, {})) {
    if (!view) continue;
    view->Object().SetParent(m_ParentPoolDisabledObjects.get(), false);
    ObjectPoolSystem::Disable(view.get());
  }
  auto* config = m_CurrentTemporaryQuestsConfig.get();
  MultiQuestInstance* set = config ? m_QuestController->FindMultiQuestInstance(config->MultiQuest()) : nullptr;
  SetupMainViewUI(set ? config->MultiQuest() : nullptr);
  m_MainQuestView->Object().SetActive(set);
  if (!set) return;
  auto fade = [this](float alpha) { m_QuestCanvasGroup->SetAlpha(alpha); };
  m_Fade.Stop();
  fade(0);
  (m_Fade = engine::Tween(this)).Wait(0.02f).Then(0.2f, engine::Ease::EaseInCubic, 0.f, 1.f, fade).Play();
  for (const auto& quest : set->SingleQuests()) CreateView(quest->Config());
  SortViewsUI();
}

void QuestsGaragePanel::CreateView(QuestConfig* config) {
  if (!config) return;
  QuestViewUI* protoform = config->OverrideQuestViewUI() ? config->OverrideQuestViewUI() : m_DefaultProtoform.get();
  QuestViewUI& view = ObjectPoolSystem::Instantiate(*protoform, m_ParentPoolDisabledObjects.get());
  view.Object().SetParent(m_ParentViewsUI.get(), false);
  view.SetupQuest(config);
  if (auto* claimable = dynamic_cast<ClaimableQuestViewUI*>(&view)) {
    claimable->OnSuccessClaim.RemoveAll(this);
    claimable->OnSuccessClaim.Add(this, [] { StatwellSender::SendEvent("tasks_reward_claim"); });
  }
  m_CreatedViewsUI.push_back(view);
}

void QuestsGaragePanel::SortViewsUI() {
  using enum QuestHelper::SortPriorityMode;
  QuestHelper::SortQuestViewsUI(m_CreatedViewsUI, m_QuestController.get(), None, None);
  UpdateNotifications();
}
void QuestsGaragePanel::UpdateNotifications() {
  for (const TemporaryQuestsData& tab : m_Tabs) tab.notification->SetActive(HasReward(tab.config.get()));
  auto* achievements = engine::world.FindFirst<AchievementsController>();
  if (m_NotificationAchievements)
    m_NotificationAchievements->SetActive(achievements &&
                                          achievements->HasReadyToClaimAchievements(AchievementFilter::ReadyToClaim));
}

int NotificationChecker::WaitingRewards() {
  auto* quests = engine::world.FindFirst<QuestController>();
  int count = 0;
  if (!quests || !quests->IsInitialized()) return 0;
  for (auto* config : engine::content.FindAll<Kelto::QuestSystem::TemporaryQuestsConfig>())
    if (MultiQuestInstance* set = quests->FindMultiQuestInstance(config->MultiQuest()))
      count += int(std::ranges::count_if(set->SingleQuests(), [](const auto& quest) {
        return quest->Status() == QuestStatus::CompletedWaitingReward;
      }));
  if (auto* achievements = engine::world.FindFirst<AchievementsController>())
    count += int(achievements->FindAchievementDatasByFilter(AchievementFilter::ReadyToClaim).size());
  return count;
}

engine::Task<void> NotificationChecker::WaitForQuests() {
  m_NotificationQuest->SetActive(false);
  AchievementsController* achievements = co_await Ready<AchievementsController>();
  QuestController* quests = co_await Ready<QuestController>();
  auto refresh = [this](auto&&) { RefreshNotifications(); };
  quests->OnQuestUpdateStatus.Add(this, refresh);
  quests->OnRemoveQuest.Add(this, refresh);
  achievements->OnHasReadyToClaimChanged.Add(this, refresh);
  RefreshNotifications();
  while (m_FallbackInterval > 0) {
    co_await engine::Delay(m_FallbackInterval);
    RefreshNotifications();
  }
}
void NotificationChecker::RefreshNotifications() {
  int count = WaitingRewards();
  m_NotificationQuest->SetActive(count > 0);
  if (count > 0) m_Number->Show(std::to_string(count));
}

}  // namespace Drav::Garage::UI
