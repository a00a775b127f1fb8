/*
 * Draws one reward chain slot by slot and turns presses into actions, while the progress itself
 * stays in RewardChainController. Opening the window updates the chains and then fills the rows; a
 * later OnUpdateChain redraws it. A pressed slot either asks the controller to perform the chain's
 * current step or raises an event, on which the window closes and clicks another garage button.
 * The button component listens to the same event to show itself and its notification.
 */
#include "economy/reward_chains/chain_panel.h"

#include "engine/text/localization.h"
#include "foundation/clock.h"
#include "foundation/helpers.h"
#include "garage/ui_garage_controller.h"

namespace Kelto::RewardChainSystem {

using Drav::EntryPoint;
using Drav::Garage::UI::ButtonKey;
using Drav::Garage::UI::UiGarageController;

DESCRIBE(RewardChainSlotUI) {
  // What Display sets at run time, such as _controller and _indexSlot, is left out of the
  // description.
  FIELDS(_textTitle, _textNumber, _textProgress, m_Progress, _buttonPerform, _rewardUI, m_View);
}
DESCRIBE(RewardChainGridUIController) { FIELDS(_chainConfig, _textTitle, m_TextDescription, _slotsUI); }
DESCRIBE(RewardChainGridUIButtonShow) { FIELDS(_notification); }

// ---- Slots ----

void RewardChainSlotUI::Display(RewardChainController& controller, const RewardChainConfig& chainConfig,
                                int indexSlot) {
  // Display runs again on each redraw, and an empty _controller marks the first run. Without this
  // test, one press would call Press several times. It must stay ahead of the assignment below.
  if (!_controller) _buttonPerform->OnClick.Add(this, &RewardChainSlotUI::Press);
  _controller = &controller;
  _currentChainConfig = &chainConfig;
  _indexSlot = indexSlot;
  const RewardChainData* chain = controller.FindActiveChain(chainConfig);
  if (!chain) {
    engine::LogError("Error Display Reward Chain Slot!!! Active Chain is Null!!!");
    return;
  }
  // The index isn't checked here: the caller has to keep it within Slots, as the window does by
  // filling one row per slot.
  const RewardChainSlotConfig& slot = chainConfig.Slots[size_t(indexSlot)];
  SlotProgressData progress = controller.GetProgressForSlot(chainConfig, indexSlot);
  _textNumber->Show(std::to_string(indexSlot + 1));
  _textTitle->ShowWords(slot.Title.Text);
  _textProgress->Show(progress.stringCurrentValue + " / " + progress.stringTargetValue);
  m_Progress->Set(progress.progress);
  // Only the first reward is drawn, even if the slot gives several. A slot without rewards leaves
  // the reward view as it was.
  if (!slot.Rewards.empty()) _rewardUI->Display(slot.Rewards[0]);
  m_View = RewardChainController::GetViewType(chainConfig, *chain, indexSlot);
}
void RewardChainSlotUI::Press() {
  const RewardChainData* chain =
      _controller && _currentChainConfig ? _controller->FindActiveChain(*_currentChainConfig) : nullptr;
  if (!chain) return;
  const RewardChainSlotConfig& slot = _currentChainConfig->Slots[size_t(_indexSlot)];
  // With the chain at slot 1 on an unfinished quest, pressing slot 1 or 2 raises the event. Once
  // that quest is ready to claim, slot 1 goes to Perform instead, as does an unlocked advert slot.
  // Perform takes no slot number, since it works on the chain's current slot.
  bool elsewhere = _indexSlot > chain->currentSlotIndex ||
                   (_indexSlot == chain->currentSlotIndex && slot.Type == SlotViewType::Quest &&
                    chain->currentSlotStatus == RewardChainSlotStatus::Unlocked);
  if (elsewhere)
    OnNeedOpenReceivePanel(slot.ReceivePanel);
  else
    _controller->Perform(*_currentChainConfig);
}

// ---- The window ----

RewardChainConfig* RewardChainGridUIController::Chain() const {
  // Null before the controller has loaded its data, so an early call is treated like an unknown
  // id.
  auto* controller = EntryPoint::Get<RewardChainController>();
  return controller && controller->IsInitialized() ? controller->FindChainConfig(_chainConfig) : nullptr;
}
bool RewardChainGridUIController::IsValid() const {
  RewardChainConfig* config = Chain();
  const RewardChainData* chain = config ? EntryPoint::Get<RewardChainController>()->FindActiveChain(*config) : nullptr;
  return chain && !chain->completed;
}
Drav::UI::BasePanel& RewardChainGridUIController::Open() {
  // Returns before the flag is set, so a refused opening doesn't use up the popup of this visit.
  if (IsOpen() || !IsValid()) return *this;
  _wasAlreadyOpening = true;
  BasePopupPanel::Open();
  auto* controller = EntryPoint::Get<RewardChainController>();
  // The connection outlives closing, so it is made once and the handler checks IsOpen() itself.
  if (!m_Updates.Connected())
    m_Updates = controller->OnUpdateChain.Add(this, [this](const RewardChainData& chain) {
      if (IsOpen() && chain.uniqueID == _chainConfig) Display();
    });
  // The event comes only for chains that changed, so Display must follow in any case.
  controller->UpdateActiveChains();
  Display();
  return *this;
}
void RewardChainGridUIController::Display() {
  RewardChainConfig* config = Chain();
  if (!config) return;
  auto* controller = EntryPoint::Get<RewardChainController>();
  _textTitle->ShowWords(config->Title.Text);
  m_TextDescription->ShowWords(config->Description.Text);
  _slotsUI->Fill<RewardChainSlotUI>(int(config->Slots.size()), [&](RewardChainSlotUI& slot, int i) {
    // Fill may hand over a slot that is already subscribed; a second handler would run
    // OpenReceivePanel twice for one press.
    if (!slot.OnNeedOpenReceivePanel.Has(this, &RewardChainGridUIController::OpenReceivePanel))
      slot.OnNeedOpenReceivePanel.Add(this, &RewardChainGridUIController::OpenReceivePanel);
    slot.Display(*controller, *config, i);
  });
}
// By itself at most once a visit, and not in the player's first minutes.
bool RewardChainGridUIController::CanShowPopup() const {
  if (_wasAlreadyOpening) return false;
  int64_t now = Drav::ServerClock::Timestamp(),
          from = Drav::GameData::Current().GetLong(SAVE_KEY_CAN_SHOW_UNIX_TIME, 0);
  // Asking has a side effect: the first call stores the start of the allowed time. If now is 1000,
  // it saves 1480 and returns false, because from still holds the 0 read before. Calls from 1480
  // on may return true.
  if (from < 1) Drav::GameData::Current().SetLong(SAVE_KEY_CAN_SHOW_UNIX_TIME, now + 480);
  return from >= 1 && now >= from && IsValid();
}
void RewardChainGridUIController::OpenReceivePanel(RewardReceivePanel panel) {
  // Indexed by the number of the panel, so the order must follow RewardReceivePanel. None returns
  // before the lookup.
  static constexpr ButtonKey keys[] = {{}, ButtonKey::Tuning, ButtonKey::RewardPrize, ButtonKey::Play};
  if (panel == RewardReceivePanel::None) return;
  Close();
  if (auto* garage = EntryPoint::Get<UiGarageController>()) garage->Click(keys[int(panel)]);
}

// ---- In the garage ----

void RewardChainGridUIButtonShow::OnCreate() { Begin().Detach(); }
engine::Task<void> RewardChainGridUIButtonShow::Begin() {
  engine::CancelToken token = LifeToken();
  // The subscription needs the controller to exist. The second wait is for the garage panel, after
  // which Show runs once even if no chain has changed.
  co_await Drav::Ready<RewardChainController>(token);
  engine::world.FindFirst<RewardChainController>()->OnUpdateChain.Add(this, [this](const RewardChainData&) { Show(); });
  auto garage = [] { return EntryPoint::Get<UiGarageController>(); };
  co_await engine::Until([garage] { return garage() && garage()->PanelIsInited; }, token);
  Show();
}
void RewardChainGridUIButtonShow::Show() {
  auto* grid = engine::world.FindFirst<RewardChainGridUIController>();
  auto* controller = engine::world.FindFirst<RewardChainController>();
  // OnEnable can come before everything is ready. Then only the notification is hidden, and the
  // button keeps its state until a later Show.
  if (!grid || !controller || !controller->IsInitialized()) return _notification->SetActive(false);
  Object().SetActive(grid->IsValid());
  // The same id as the default of _chainConfig in the window; both must name one chain for the
  // notification to match what the window shows.
  auto* config = controller->FindChainConfig("first steps");
  const RewardChainData* chain = config ? controller->FindActiveChain(*config) : nullptr;
  _notification->SetActive(chain && chain->currentSlotStatus == RewardChainSlotStatus::ReadyToClaim);
}

}  // namespace Kelto::RewardChainSystem
