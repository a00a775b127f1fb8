/*
 * Declares a panel and the two kinds of rows it fills. A tab knows its tournament and reports a
 * click through a callback, so it doesn't need to know the panel. An entry draws one line of a
 * leaderboard and serves both for the list and for the player's own place. The panel owns the
 * loading and decides when either is filled.
 */
#pragma once
// The tournaments in the garage: a tab for each, and for the chosen one its leaders and prizes.
#include "economy/reward_views.h"
#include "engine/ui/compound_widgets.h"
#include "engine/ui/scroll.h"
#include "foundation/ui/base_panel.h"
#include "social/tournaments/tournaments_controller.h"

namespace Kelto::TournamentsSystem {

class TournamentTypeOptionButtonUI : public engine::Component {
  CLASS(TournamentTypeOptionButtonUI, engine::Component)
 public:
  using Select = std::function<void(TournamentType)>;
  void Display(TournamentConfig* config, Select callbackSelect);
  bool IsSelected() const { return _isSelected; }
  void SetSelected(bool selected);
  TournamentConfig* Config() const { return _config.get(); }
  void OnButtonClick();

 private:
  engine::Ref<engine::ui::Image> _imageIcon;
  engine::Ref<engine::ui::Text> _textName;
  engine::Ref<TournamentConfig> _config;
  Select _callbackSelect;
  // Set by the panel through SetSelected; a click doesn't change it directly.
  bool _isSelected = false;
};

class TournamentEntryUI : public engine::Component {
  CLASS(TournamentEntryUI, engine::Component)
 public:
  // rewardsConfig may be null, and no prize is shown then. The highlight needs both selfPlayer and
  // useHighlight.
  void Display(const LeaderboardEntry& entry, const TournamentConfig& tournamentConfig,
               const TournamentRewardsConfig* rewardsConfig, bool selfPlayer, bool useHighlight, bool useImagePosition);

 private:
  engine::Ref<engine::ui::Image> _imagePosition;
  // Index 0 is for the first place. The length decides how many places get the image instead of a
  // number.
  std::vector<engine::ui::Tint> _imageColorsAtPosition;
  engine::Ref<engine::ui::Text> _textPosition, _textName, _textScore;
  engine::Ref<RewardSystem::RewardUI> _rewardUI;
  engine::Ref<engine::SceneObject> _selfPlayerHighlight;
};

class TournamentsControllerUI : public Drav::UI::BasePanel {
  CLASS(TournamentsControllerUI, BasePanel)
 public:
  // Measured on engine::loop.Time.Real, the clock that NeedSynchronize compares with.
  static constexpr double DELAY_SYNCHRONIZE_LEADERBOARDS = 15;
  using BasePanel::Open;
  BasePanel& Open() override;
  void ShowInfo(bool showed) { _panelInfo->SetActive(showed); }
  void DisplayPanel();
  void DisplayTournament(TournamentType type);
  void StopDisplayPanelAsync() { _ctsDisplay.Cancel(); }
  void StopDisplayTournamentAsync();
  void GotoClans();
  // Null while a board is loading and after the panel has been disabled.
  ClientTournamentData* SelectedTournament() const { return _selectedTournament.get(); }
  static bool NeedSynchronize(const ClientTournamentData& tournament);

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  engine::Task<void> DisplayPanelAsync(engine::CancelToken token);
  engine::Task<void> DisplayTournamentAsync(TournamentType type, engine::CancelToken token);
  void DisplayButtons();
  void UpdateTimer();

  engine::Ref<engine::ui::Rows> _parentButtonsUI;
  engine::Ref<engine::ui::Tabs> _tabs;
  engine::Ref<engine::ui::List> _parentEntriesUI;
  engine::Ref<TournamentEntryUI> _selfEntryUI;
  engine::Ref<engine::ui::Text> _textTournamentName, _textTimer;
  Utils::UniversalString _textTimerFormat;
  // After a board has loaded, at most one of _empty and _unanswered is shown.
  engine::Ref<engine::SceneObject> _panelInfo, _panelSynchronizing, _empty, _unanswered;
  engine::Ref<engine::ui::CanvasGroup> _header;

  engine::Ref<TournamentsController> _controller;
  TournamentsController::Tournament _selectedTournament;
  // Two sources, so that choosing another tab cancels the loading of a board without cancelling
  // that of the panel.
  engine::CancelSource _ctsDisplay, _ctsDisplayTournament;
  engine::Connections _whileOpen;
};

}  // namespace Kelto::TournamentsSystem
