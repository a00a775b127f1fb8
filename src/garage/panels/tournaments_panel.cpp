/*
 * Fills the panel in two stages, each a coroutine with its own cancel source. Opening clears what
 * was shown, waits for the controller, builds the tabs and chooses the first active tournament.
 * Choosing one, here or by a click on a tab, fetches its leaderboard if it is stale and then fills
 * the player's own entry and the list. The selected tournament is set only when its board is
 * ready, and the timer reads it. When the controller has put another tournament in its place, the
 * timer's update starts the second stage again.
 */
#include "garage/panels/tournaments_panel.h"

#include "foundation/text_helper.h"
#include "foundation/time_formatter.h"
#include "garage/ui_garage_controller.h"

namespace Kelto::TournamentsSystem {

DESCRIBE(TournamentTypeOptionButtonUI) {
  FIELDS(_imageIcon, _textName);
  METHOD(OnButtonClick);
}
DESCRIBE(TournamentEntryUI) {
  FIELDS(_imagePosition, _imageColorsAtPosition, _textPosition, _textName, _textScore, _rewardUI, _selfPlayerHighlight);
}
DESCRIBE(TournamentsControllerUI) {
  FIELDS(_parentButtonsUI, _tabs, _parentEntriesUI, _selfEntryUI, _textTournamentName, _textTimer, _textTimerFormat);
  FIELDS(_panelInfo, _panelSynchronizing, _empty, _unanswered, _header);
  METHOD(ShowInfo);
  METHOD(GotoClans);
}

// The config is read at once and must not be null; DisplayButtons leaves out tournaments that have
// none.
void TournamentTypeOptionButtonUI::Display(TournamentConfig* config, Select callbackSelect) {
  _config = config;
  _callbackSelect = std::move(callbackSelect);
  _imageIcon->Show(config->Icon());
  _textName->Show(config->Name());
}
// The button of the selected tab is switched off, so its board isn't loaded again by another
// click.
void TournamentTypeOptionButtonUI::SetSelected(bool selected) {
  _isSelected = selected;
  Get<engine::ui::Button>()->SetInteractable(!selected);
}
void TournamentTypeOptionButtonUI::OnButtonClick() {
  if (!_isSelected && _config && _callbackSelect) _callbackSelect(_config->Type());
}

void TournamentEntryUI::Display(const LeaderboardEntry& entry, const TournamentConfig& tournamentConfig,
                                const TournamentRewardsConfig* rewardsConfig, bool selfPlayer, bool useHighlight,
                                bool useImagePosition) {
  _textName->Show(Drav::TextHelper::SafeName(entry.userName));
  _textScore->Show(tournamentConfig.GetFormattedScore(entry.points));
  const int position = entry.position;
  // With three colours, position 3 takes the colour at index 2, position 4 is written as a number,
  // and position 0 as a dash. The test for more than 0 keeps index -1 from being read.
  const bool usesImage = useImagePosition && position > 0 && size_t(position) <= _imageColorsAtPosition.size();
  _imagePosition->Object().SetActive(usesImage);
  _textPosition->Object().SetActive(!usesImage);
  if (usesImage)
    _imagePosition->SetColor(_imageColorsAtPosition[size_t(position - 1)]);
  else
    _textPosition->Show(position < 1 ? "-" : std::to_string(position));
  _selfPlayerHighlight->SetActive(selfPlayer && useHighlight);
  // Only the first reward of the slot is shown. A position without a slot, or a slot without
  // rewards, hides the prize.
  const TournamentRewardsSlot* slot = rewardsConfig ? rewardsConfig->GetSlotForPosition(position) : nullptr;
  const bool earns = slot && !slot->Rewards().empty();
  _rewardUI->Object().SetActive(earns);
  if (earns) _rewardUI->Display(slot->Rewards().front(), 1);
}

Drav::UI::BasePanel& TournamentsControllerUI::Open() {
  // A second call while the panel is open must not clear the board and load it again.
  if (IsOpen()) return *this;
  BasePanel::Open();
  ShowInfo(false);
  DisplayPanel();
  UpdateTimer();
  return *this;
}
void TournamentsControllerUI::OnEnable() {
  BasePanel::OnEnable();
  _controller = Drav::EntryPoint::Get<TournamentsController>();
  // Kept in _whileOpen, which OnDisable clears, so a closed panel gets no more ticks.
  if (_controller) _whileOpen += _controller->OnTimePassed.Add(this, [this] { UpdateTimer(); });
}
// Both loads are cancelled, so an answer that comes late doesn't fill a closed panel.
void TournamentsControllerUI::OnDisable() {
  _whileOpen.Clear();
  StopDisplayPanelAsync();
  StopDisplayTournamentAsync();
  BasePanel::OnDisable();
}
void TournamentsControllerUI::GotoClans() {
  const engine::Ref garage = Drav::EntryPoint::Get<Drav::Garage::UI::UiGarageController>();
  // The clans' tournament opens over this panel, whose header would show between its buttons. So the header is hidden.
  _header->SetAlpha(0);
  // The callback holds its own reference to the header and not this panel, and tests it, as the
  // header may be gone by then.
  garage->TournamentClanPanel->Open([header = _header] {
    if (header) header->SetAlpha(1);
  });
}

// Clearing the selection also stops the timer: UpdateTimer takes no selection as 0 seconds and
// hides the text.
void TournamentsControllerUI::StopDisplayTournamentAsync() {
  _ctsDisplayTournament.Cancel();
  _selectedTournament.reset();
}

void TournamentsControllerUI::DisplayPanel() {
  // A board still loading from before would otherwise be filled into the panel that is being
  // reset.
  StopDisplayTournamentAsync();
  DisplayPanelAsync(_ctsDisplay.Restart(closeCancellationToken())).Detach();
}

// Everything old is cleared before the wait, which can last for many frames. The tabs must be
// built before a tournament is displayed, because displaying marks its tab as selected.
engine::Task<void> TournamentsControllerUI::DisplayPanelAsync(engine::CancelToken token) {
  _panelSynchronizing->SetActive(true);
  for (auto& notice : {_empty, _unanswered}) notice->SetActive(false);
  _selfEntryUI->Object().SetActive(false);
  _parentEntriesUI->Fill<TournamentEntryUI>(0, [](TournamentEntryUI&, int) {});
  _textTournamentName->Show("");
  co_await engine::Until([this] { return _controller && _controller->IsInited(); }, token);
  _controller->SynchronizeRemainingTimes();
  DisplayButtons();
  if (!_controller->ActiveTournaments().empty()) DisplayTournament(_controller->ActiveTournaments().front()->type);
}

void TournamentsControllerUI::DisplayButtons() {
  std::vector<TournamentConfig*> shown;
  for (auto& tournament : _controller->ActiveTournaments())
    if (auto* config = _controller->FindTournamentConfig(tournament->type)) shown.push_back(config);
  if (shown.empty()) engine::LogError("Error Display Buttons!!! No Active Tournaments");
  _parentButtonsUI->Fill<TournamentTypeOptionButtonUI>(
      int(shown.size()), [&](TournamentTypeOptionButtonUI& tab, int index) {
        tab.Display(shown[size_t(index)], [this](TournamentType type) { DisplayTournament(type); });
      });
}

// A time of 0 or less means never synchronized. With the delay of 15, a board fetched at 100 is
// stale from 115 on, but a score changed at 108 makes it stale at once.
bool TournamentsControllerUI::NeedSynchronize(const ClientTournamentData& tournament) {
  auto isOld = [](double time) { return time <= 0 || engine::loop.Time.Real >= time + DELAY_SYNCHRONIZE_LEADERBOARDS; };
  return tournament.lastTimeChangeScore > tournament.lastTimeEntriesSynchronized ||
         isOld(tournament.lastTimeSelfSynchronized) || isOld(tournament.lastTimeEntriesSynchronized);
}

void TournamentsControllerUI::DisplayTournament(TournamentType type) {
  if (!_controller || !_controller->IsInited()) return;
  StopDisplayTournamentAsync();
  DisplayTournamentAsync(type, _ctsDisplayTournament.Restart(closeCancellationToken())).Detach();
}
// The selection stays empty until the board is ready, so the timer can't start a second load
// meanwhile.
engine::Task<void> TournamentsControllerUI::DisplayTournamentAsync(TournamentType type, engine::CancelToken token) {
  _panelSynchronizing->SetActive(true);
  for (auto& notice : {_empty, _unanswered}) notice->SetActive(false);
  const auto& tabs = _parentButtonsUI->All();
  for (size_t i = 0; i < tabs.size(); ++i) {
    auto* tab = tabs[i]->Get<TournamentTypeOptionButtonUI>();
    tab->SetSelected(tab->Config() && tab->Config()->Type() == type);
    if (tab->IsSelected()) _tabs->Select(int(i), false);
  }
  _parentEntriesUI->Fill<TournamentEntryUI>(0, [](TournamentEntryUI&, int) {});
  auto tournament = _controller->FindActiveClientTournamentData(type);
  TournamentConfig* config = _controller->FindTournamentConfig(type);
  if (!tournament || !config) {
    engine::LogError("Error Display Tournament!!! No Active Tournament - {}", engine::EnumText(type));
    co_return;
  }
  _textTournamentName->Show(config->Name());
  if (NeedSynchronize(*tournament)) {
    co_await _controller->SynchronizeLeaderboardAsync(tournament, true);
    // Another tab was chosen or the panel closed during the wait. The widgets now belong to the
    // newer run, so nothing may be written.
    if (token.Cancelled()) co_return;
  }
  _selectedTournament = tournament;
  TournamentRewardsConfig* rewards = _controller->GetTournamentRewardsConfig(type);
  _selfEntryUI->Object().SetActive(true);
  // Only this entry is highlighted; in the list below the player's own row gets useHighlight as
  // false.
  _selfEntryUI->Display(*tournament->selfLeaderboardEntry, *config, rewards, true, true, true);
  // Rows are filled while the player scrolls, and a late answer may replace the tournament's list meanwhile.
  const auto entries = tournament->leaderboardEntries.value_or(std::vector<LeaderboardEntry>());
  const int count = int(entries.size());
  _parentEntriesUI->Fill<TournamentEntryUI>(count,
                                            [=, id = _controller->SelfPlayerID()](TournamentEntryUI& row, int index) {
                                              const LeaderboardEntry& entry = entries[size_t(index)];
                                              row.Display(entry, *config, rewards, entry.userId == id, false, true);
                                            });
  _parentEntriesUI->ShowRow(0, 0);
  // An empty optional means that no answer came, an empty list that nobody has a score yet. The
  // copy above turns both into 0 rows, so the optional itself is asked again.
  _empty->SetActive(count == 0 && tournament->leaderboardEntries);
  _unanswered->SetActive(!tournament->leaderboardEntries);
  _panelSynchronizing->SetActive(false);
  UpdateTimer();
}

void TournamentsControllerUI::UpdateTimer() {
  const auto shown = _selectedTournament;
  // Compares the objects, not the types: a new tournament of the same type is another object.
  // DisplayTournament clears the selection, so the next tick doesn't start it once more.
  if (shown && _controller->FindActiveClientTournamentData(shown->type) != shown)  // the next one runs
    return DisplayTournament(shown->type);
  const int64_t seconds = shown ? shown->remainedTime : 0;
  _textTimer->Object().SetActive(seconds > 0);
  if (seconds <= 0) return;
  // Named because the call below passes its address.
  engine::FormatValue time(Utils::TimeFormatter::FormatTime(seconds));
  _textTimer->Show(_textTimerFormat.FormatWithArgs({&time, 1}));
}

}  // namespace Kelto::TournamentsSystem
