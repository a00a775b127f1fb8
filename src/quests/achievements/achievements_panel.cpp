#include "quests/achievements/achievements_panel.h"

#include "foundation/helpers.h"
#include "foundation/object_pool_system.h"

namespace Kelto::AchievementsSystem {

using Kelto::QuestSystem::QuestHelper;
using Kelto::QuestSystem::QuestViewUI;

DESCRIBE(ButtonFilterData) { FIELDS(icon, title, filter); }
DESCRIBE(AchievementButtonFilterUI) { FIELDS(_button, _textTitle); }
DESCRIBE(AchievementsControllerUI) {
  FIELDS(m_ProtoformQuestViewUI, m_ParentQuestViewsUI, m_ParentPoolUI, m_ProtoformButtonFilterUI,
         m_ParentButtonsFilterUI, m_ButtonFilterDatas);
  FIELDS(m_IconSelectedFilter, m_TextSelectedFilter, m_Empty, m_ScrollRect);
}

void AchievementButtonFilterUI::OnCreate() {
  _button->OnClick.Add(this, [this] {
    if (!_selected) OnSelect(_data.filter);
  });
}
void AchievementButtonFilterUI::Display(const ButtonFilterData& data) {
  _data = data;
  std::string title = data.title.ToString();
  _textTitle->Show(data.icon.empty() ? title : "<icon=" + data.icon + ">  " + title);
}
void AchievementButtonFilterUI::SetSelected(bool selected) {
  _selected = selected;
  _button->SetSelected(selected);
}

void AchievementsControllerUI::OnCreate() { WaitForAchievements().Detach(); }

engine::Task<void> AchievementsControllerUI::WaitForAchievements() {
  m_Controller = co_await Drav::Ready<AchievementsController>();
  m_QuestController = co_await Drav::Ready<QuestController>();
  for (const ButtonFilterData& data : m_ButtonFilterDatas) {
    auto& button = Drav::ObjectPoolSystem::Instantiate(*m_ProtoformButtonFilterUI, m_ParentButtonsFilterUI.get());
    button.Display(data);
    button.OnSelect.Add(this, &AchievementsControllerUI::ShowFilter);
    m_ButtonsFilter.push_back(button);
  }
  m_Controller->OnUpdateAchievement.Add(this, [this](const AchievementData&) { SortQuestViewsUI(); });
  m_Inited = true;
  if (IsOpen()) ShowFilter(AchievementFilter::All);
}

Drav::UI::BasePanel& AchievementsControllerUI::Open() {
  if (IsOpen()) return *this;
  BasePanel::Open();
  if (m_Inited) ShowFilter(AchievementFilter::All);
  return *this;
}
void AchievementsControllerUI::Close() {
  if (!IsOpen()) return;
  ReturnRows();
  BasePanel::Close();
}
engine::Task<void> AchievementsControllerUI::ScrollToTop() {
  co_await engine::NextFrame();
  m_ScrollRect->SetVerticalPosition(1);
}

void AchievementsControllerUI::ReturnRows() {
  for (const auto& row : std::exchange(m_ActiveQuestViewUIs, {})) {
    if (!row) continue;
    row->Object().SetParent(m_ParentPoolUI.get(), false);
    Drav::ObjectPoolSystem::Disable(row.get());
  }
}

void AchievementsControllerUI::ShowFilter(AchievementFilter filter) {
  ReturnRows();
  for (const AchievementData& data : m_Controller->FindAchievementDatasByFilter(filter)) {
    QuestViewUI& row = Drav::ObjectPoolSystem::Instantiate(*m_ProtoformQuestViewUI, m_ParentPoolUI.get());
    row.Object().SetParent(m_ParentQuestViewsUI.get(), false);
    row.Object().SetActive(true);
    row.SetupQuest(data.config.get());
    m_ActiveQuestViewUIs.push_back(row);
  }
  if (auto data = std::ranges::find(m_ButtonFilterDatas, filter, &ButtonFilterData::filter);
      data != m_ButtonFilterDatas.end()) {
    m_IconSelectedFilter->ShowWords("#" + data->icon);
    m_TextSelectedFilter->Show(data->title.ToString());
  }
  for (const auto& button : m_ButtonsFilter) button->SetSelected(button->Filter() == filter);
  m_Empty->SetActive(m_ActiveQuestViewUIs.empty());
  SortQuestViewsUI();
  ScrollToTop().Detach();
}

void AchievementsControllerUI::SortQuestViewsUI() {
  using enum QuestHelper::SortPriorityMode;
  QuestHelper::SortQuestViewsUI(m_ActiveQuestViewUIs, m_QuestController.get(), Descending, Descending);
}

}  // namespace Kelto::AchievementsSystem
