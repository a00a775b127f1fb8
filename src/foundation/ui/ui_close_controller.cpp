/*
 * Guards a panel's close buttons with a cancellable wait: while it is active, Press does nothing;
 * otherwise it runs the callback and then raises the event. ShowCloseUI shows the closable objects
 * at once or starts the wait, whose end swaps the timer objects for them.
 */
#include "foundation/ui/ui_close_controller.h"

#include "foundation/collections.h"

namespace Kelto::Utils {

DESCRIBE(UICloseController) { FIELDS(_timeToCanClose, _buttonsClose, _timerObjects, _closableObjects); }
DESCRIBE(UICloseControllerMono) { FIELDS(_controller); }

bool UICloseController::TryInit(std::function<void()> callbackClose) {
  if (_inited) return false;
  Init(std::move(callbackClose));
  return true;
}
void UICloseController::Init(std::function<void()> callbackClose) {
  if (_inited) return engine::LogError("Error Init!!! Controller has been Inited!!!");
  _inited = true;
  _callbackClose = std::move(callbackClose);
  // The buttons stand in the panel that holds this, so the handlers end with it.
  CollectionHelper::ForEachSafe(_buttonsClose,
                                [this](auto& button) { button->OnClick.Add(button.get(), [this] { Press(); }); });
}
void UICloseController::Press() {
  if (_ctsCloseTimer.Active()) return;
  // Called through a copy, so the callback may replace _callbackClose while it runs.
  if (auto callback = _callbackClose) callback();
  _onNeedClose();
}

void UICloseController::Show(bool timer, bool closable) {
  CollectionHelper::SetActive(_timerObjects, timer);
  CollectionHelper::SetActive(_closableObjects, closable);
}
void UICloseController::ShowCloseUI(bool needUseTimer) {
  _ctsCloseTimer.Cancel();
  // A configured time of zero counts as no timer.
  if (!needUseTimer || _timeToCanClose <= 0) return Show(false, true);
  Show(true, false);
  Wait(_ctsCloseTimer.Restart()).Detach();
}
engine::Task<void> UICloseController::Wait(engine::CancelToken token) {
  co_await engine::Delay(_timeToCanClose, engine::Clock::Game, token);
  Show(false, true);
  // The source would otherwise stay active after the wait and Press would go on refusing.
  _ctsCloseTimer.Cancel();
}
void UICloseController::HideCloseUI() {
  _ctsCloseTimer.Cancel();
  Show(false, false);
}

}  // namespace Kelto::Utils
