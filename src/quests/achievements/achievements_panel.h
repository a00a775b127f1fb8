/*
 * Declares the panel that lists achievements as quest rows, and the buttons that filter them. A
 * button holds a copy of its entry and raises OnSelect with its filter; the panel answers by
 * rebuilding the rows and marking the button that matches. Rows are borrowed from an object pool
 * and held only while they are listed.
 */
#pragma once
// The list of achievements, with buttons that choose which ones are seen.
#include "engine/ui/scroll.h"
#include "foundation/ui/base_panel.h"
#include "quests/achievements/achievements_controller.h"
#include "quests/quest_view.h"

namespace Kelto::AchievementsSystem {

struct ButtonFilterData {
  CLASS(ButtonFilterData, void)
 public:
  std::string icon;  // of the theme
  Kelto::Utils::UniversalString title;
  AchievementFilter filter{};
};

class AchievementButtonFilterUI : public engine::Component {
  CLASS(AchievementButtonFilterUI, engine::Component)
 public:
  engine::Event<AchievementFilter> OnSelect;
  AchievementFilter Filter() const { return _data.filter; }
  bool IsSelected() const { return _selected; }
  // Only the panel sets this, after it has shown the filter; a click doesn't select the button by
  // itself.
  void SetSelected(bool selected);
  void Display(const ButtonFilterData& data);

 protected:
  void OnCreate() override;
  // Builds the title again from the kept data each time the button is enabled.
  void OnEnable() override { Display(_data); }

 private:
  engine::Ref<engine::ui::Button> _button;
  engine::Ref<engine::ui::Text> _textTitle;
  ButtonFilterData _data;
  bool _selected = false;
};

class AchievementsControllerUI : public Drav::UI::BasePanel {
  CLASS(AchievementsControllerUI, Drav::UI::BasePanel)
 public:
  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;
  void SortQuestViewsUI();
  // Needs both controllers, so it may be called only after the wait in WaitForAchievements has
  // ended.
  void ShowFilter(AchievementFilter filter);
  const std::vector<engine::Ref<Kelto::QuestSystem::QuestViewUI>>& Rows() const { return _activeQuestViewUIs; }

 protected:
  void OnCreate() override;

 private:
  engine::Task<void> WaitForAchievements();
  engine::Task<void> ScrollToTop();
  void ReturnRows();
  engine::Ref<Kelto::QuestSystem::QuestViewUI> _protoformQuestViewUI;
  // Rows in use sit under the first parent, and returned ones under the second.
  engine::Ref<engine::SceneObject> _parentQuestViewsUI, _parentPoolUI;
  engine::Ref<AchievementButtonFilterUI> _protoformButtonFilterUI;
  engine::Ref<engine::SceneObject> _parentButtonsFilterUI;
  std::vector<ButtonFilterData> _buttonFilterDatas;
  engine::Ref<engine::ui::Text> _iconSelectedFilter, _textSelectedFilter;
  engine::Ref<engine::SceneObject> _empty;  // instead of the rows when there are none
  engine::Ref<engine::ui::ScrollView> m_ScrollRect;

  // True once the controllers are there and the buttons are made; until then Open shows the panel
  // without filling it.
  bool _inited = false;
  engine::Ref<AchievementsController> _controller;
  engine::Ref<QuestController> _questController;
  std::vector<engine::Ref<Kelto::QuestSystem::QuestViewUI>> _activeQuestViewUIs;
  std::vector<engine::Ref<AchievementButtonFilterUI>> _buttonsFilter;
};

}  // namespace Kelto::AchievementsSystem
