/*
 * Shows a completion notice that reports its closing once, and a progress banner that fades in,
 * fills its bar, waits and closes itself; the parent panel only closes both.
 */
#include "level/challenges/quest_panels.h"

namespace Drav::Gameplay::Quests::Ui {

DESCRIBE(CompletedPanel) {
  FIELDS(m_TextTitle, m_TextHint, m_ButtonClose);
  METHOD(Close);
}
DESCRIBE(QuestMiniPanel) { FIELDS(m_TextTitle, m_TextProgress, m_ProgressBar); }
DESCRIBE(QuestPanel) { FIELDS(MiniPanel, CompletedPanel); }

void CompletedPanel::Open(const std::string& title, const std::string& hint, std::function<void()> onClosed) {
  m_TextTitle->Show(title);
  m_TextHint->Show(hint);
  m_OnClosed = std::move(onClosed);
  BasePanel::Open();
}
void CompletedPanel::Close() {
  // The callback is emptied before it runs, so a Close from inside it or a later Close can't run
  // it again.
  if (auto closed = std::exchange(m_OnClosed, nullptr)) closed();
  BasePanel::Close();
}

void QuestMiniPanel::OpenWith(const std::string& title, const std::string& textProgress, float progress,
                              float showTime) {
  // An earlier banner may still be running, and its last step would close this one.
  m_Run.Stop();
  m_TextTitle->Show(title);
  m_TextProgress->Show(textProgress);
  Open();
  auto fade = [group = engine::Ref(Get<engine::ui::CanvasGroup>())](float alpha) { group->SetAlpha(alpha); };
  m_Run = engine::Tween(this);
  m_Run.Then(0.25f, engine::Ease::EaseOutQuad, 0.f, 1.f, fade)
      .Call([this, progress] { m_ProgressBar->Set(progress, 1); })
      .Wait(showTime)
      .Then(0.25f, engine::Ease::EaseInQuad, 1.f, 0.f, fade)
      .Call([this] { Close(); })
      .Play();
}

void QuestPanel::Close() {
  MiniPanel->Close();
  CompletedPanel->Close();
}

}  // namespace Drav::Gameplay::Quests::Ui
