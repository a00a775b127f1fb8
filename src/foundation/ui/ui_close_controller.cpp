#include "foundation/ui/ui_close_controller.h"

#include "foundation/collections.h"

namespace Kelto::Utils {

DESCRIBE(UICloseController) { FIELDS(m_TimeToCanClose, m_ButtonsClose, m_TimerObjects, m_ClosableObjects); }
DESCRIBE(UICloseControllerMono) { FIELDS(_controller); }

bool UICloseController::TryInit(std::function<void()> callbackClose) {
  if (m_Inited) return false;
  Init(std::move(callbackClose));
  return true;
}
void UICloseController::Init(std::function<void()> callbackClose) {
  if (m_Inited) return engine::LogError("Error Init!!! Controller has been Inited!!!");
  m_Inited = true;
  m_CallbackClose = std::move(callbackClose);
  // The buttons stand in the panel that holds this, so the handlers end with it.
  CollectionHelper::ForEachSafe(m_ButtonsClose,
                                [this](auto& button) { button->OnClick.Add(button.get(), [this] { Press(); }); });
}
void UICloseController::Press() {
  if (m_CtsCloseTimer.Active()) return;
  if (auto callback = m_CallbackClose) callback();
  m_OnNeedClose();
}

void UICloseController::Show(bool timer, bool closable) {
  CollectionHelper::SetActive(m_TimerObjects, timer);
  CollectionHelper::SetActive(m_ClosableObjects, closable);
}
void UICloseController::ShowCloseUI(bool needUseTimer) {
  m_CtsCloseTimer.Cancel();
  if (!needUseTimer || m_TimeToCanClose <= 0) return Show(false, true);
  Show(true, false);
  Wait(m_CtsCloseTimer.Restart()).Detach();
}
engine::Task<void> UICloseController::Wait(engine::CancelToken token) {
  co_await engine::Delay(m_TimeToCanClose, engine::Clock::Game, token);
  Show(false, true);
  m_CtsCloseTimer.Cancel();
}
void UICloseController::HideCloseUI() {
  m_CtsCloseTimer.Cancel();
  Show(false, false);
}

}  // namespace Kelto::Utils
