/*
 * Fills the achievements panel with pooled quest rows for the chosen filter and keeps them sorted.
 * Creation starts a wait for both controllers, after which the filter buttons are made and the
 * panel begins to react to updates. Each choice of a filter goes through ShowFilter, which returns
 * the old rows to the pool and takes new ones. Closing returns the rows too, so opening starts
 * again from the full list.
 */
#include "quests/achievements/achievements_panel.h"

#include "foundation/helpers.h"
#include "foundation/object_pool_system.h"

namespace Kelto::AchievementsSystem {

using Kelto::QuestSystem::QuestHelper;
using Kelto::QuestSystem::QuestViewUI;

DESCRIBE(ButtonFilterData) { FIELDS(icon, title, filter); }
DESCRIBE(AchievementButtonFilterUI) { FIELDS(_button, _textTitle); }
DESCRIBE(AchievementsControllerUI) {
  FIELDS(_protoformQuestViewUI, _parentQuestViewsUI, _parentPoolUI, _protoformButtonFilterUI, _parentButtonsFilterUI,
         _buttonFilterDatas);
  FIELDS(_iconSelectedFilter, _textSelectedFilter, _empty, m_ScrollRect);
}

void AchievementButtonFilterUI::OnCreate() {
  _button->OnClick.Add(this, [this] {
    // Clicking the button already chosen does nothing, which spares a rebuild of the same list.
    if (!_selected) OnSelect(_data.filter);
  });
}
void AchievementButtonFilterUI::Display(const ButtonFilterData& data) {
  _data = data;
  std::string title = data.title.ToString();
  // With the icon cup and the title Done the text becomes "<icon=cup>  Done"; without an icon it
  // is the title alone.
  _textTitle->Show(data.icon.empty() ? title : "<icon=" + data.icon + ">  " + title);
}
void AchievementButtonFilterUI::SetSelected(bool selected) {
  _selected = selected;
  _button->SetSelected(selected);
}

void AchievementsControllerUI::OnCreate() { WaitForAchievements().Detach(); }

engine::Task<void> AchievementsControllerUI::WaitForAchievements() {
  _controller = co_await Drav::Ready<AchievementsController>();
  _questController = co_await Drav::Ready<QuestController>();
  for (const ButtonFilterData& data : _buttonFilterDatas) {
    auto& button = Drav::ObjectPoolSystem::Instantiate(*_protoformButtonFilterUI, _parentButtonsFilterUI.get());
    button.Display(data);
    button.OnSelect.Add(this, &AchievementsControllerUI::ShowFilter);
    _buttonsFilter.push_back(button);
  }
  // An update only sorts the rows again. Which achievements are listed stays as it was until the
  // next ShowFilter.
  _controller->OnUpdateAchievement.Add(this, [this](const AchievementData&) { SortQuestViewsUI(); });
  _inited = true;
  // The panel may have been opened during the wait, when Open couldn't fill it yet, so that is
  // made up for here.
  if (IsOpen()) ShowFilter(AchievementFilter::All);
}

Drav::UI::BasePanel& AchievementsControllerUI::Open() {
  if (IsOpen()) return *this;
  BasePanel::Open();
  if (_inited) ShowFilter(AchievementFilter::All);
  return *this;
}
void AchievementsControllerUI::Close() {
  if (!IsOpen()) return;
  // The rows go back to the pool before the panel closes, so a closed panel holds none.
  ReturnRows();
  BasePanel::Close();
}
engine::Task<void> AchievementsControllerUI::ScrollToTop() {
  // The position is set a frame later, once ShowFilter has finished filling the list; 1 is the
  // top.
  co_await engine::NextFrame();
  m_ScrollRect->SetVerticalPosition(1);
}

void AchievementsControllerUI::ReturnRows() {
  // The exchange empties the list before the rows are touched, so a second call finds nothing to
  // return twice. A row whose object is gone is skipped.
  for (const auto& row : std::exchange(_activeQuestViewUIs, {})) {
    if (!row) continue;
    row->Object().SetParent(_parentPoolUI.get(), false);
    Drav::ObjectPoolSystem::Disable(row.get());
  }
}

void AchievementsControllerUI::ShowFilter(AchievementFilter filter) {
  ReturnRows();
  for (const AchievementData& data : _controller->FindAchievementDatasByFilter(filter)) {
    QuestViewUI& row = Drav::ObjectPoolSystem::Instantiate(*_protoformQuestViewUI, _parentPoolUI.get());
    // The row comes out under the pool's parent and is then moved into the visible list, the
    // reverse of what ReturnRows does.
    row.Object().SetParent(_parentQuestViewsUI.get(), false);
    row.Object().SetActive(true);
    row.SetupQuest(data.config.get());
    _activeQuestViewUIs.push_back(row);
  }
  // The heading comes from the first button entry with this filter. If there is none, the former
  // heading stays.
  if (auto data = std::ranges::find(_buttonFilterDatas, filter, &ButtonFilterData::filter);
      data != _buttonFilterDatas.end()) {
    _iconSelectedFilter->ShowWords("#" + data->icon);
    _textSelectedFilter->Show(data->title.ToString());
  }
  for (const auto& button : _buttonsFilter) button->SetSelected(button->Filter() == filter);
  _empty->SetActive(_activeQuestViewUIs.empty());
  SortQuestViewsUI();
  ScrollToTop().Detach();
}

void AchievementsControllerUI::SortQuestViewsUI() {
  using enum QuestHelper::SortPriorityMode;
  QuestHelper::SortQuestViewsUI(_activeQuestViewUIs, _questController.get(), Descending, Descending);
}

}  // namespace Kelto::AchievementsSystem
