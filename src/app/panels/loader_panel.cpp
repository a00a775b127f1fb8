/*
 * Covers the view by fading an image in, changes what lies beneath, and fades the image out again.
 * Show and Hide share one fade routine and differ in the two callbacks they give it: the first
 * runs while the view is covered, the second when it is clear. One handle holds the current fade,
 * so a new call replaces the one before.
 */
#include "app/panels/loader_panel.h"

#include "engine/text/localization.h"

namespace Drav::SceneManagment::Ui {

using engine::Clock;

DESCRIBE(UiLoaderPanel) {
  FIELDS(m_Content, m_TextTitle, m_TextTips, m_TextLoading, FadeImage, FadeInTime, FadeTime, FadeOutTime,
         m_TipChangeInterval);
}

void UiLoaderPanel::OnCreate() {
  m_Content->SetActive(false);
  FadeImage->Object().SetActive(false);
  UpdateLocalization();
}
void UiLoaderPanel::OnEnable() {
  m_WhileEnabled += engine::localization.OnLanguageChanged.Add(this, [this] { UpdateLocalization(); });
}
void UiLoaderPanel::OnDisable() {
  m_WhileEnabled.Clear();
  StopTips();
}

void UiLoaderPanel::UpdateLocalization() {
  m_TextTitle->ShowTerm("key_hint_from_nika");
  m_TextLoading->Show(engine::Translate("key_loading") + "...");
}

void UiLoaderPanel::Show(const std::string& tip, Action onFadeComplete, bool force) {
  UpdateLocalization();
  FadeImage->Object().SetActive(true);
  m_TextTips->Show(tip);
  auto uncover = [this, onFadeComplete] {
    m_Content->SetActive(true);
    StartTips();
    if (onFadeComplete) onFadeComplete();
  };
  // A stopped fade doesn't reach its remaining callbacks, so a Show that interrupts a Hide isn't
  // undone by it later.
  m_Fade.Stop();
  if (!force) {
    m_Fade = StartRoutine(FadeInOut(uncover, {}));
    return;
  }
  // Without a fade, the content appears and onFadeComplete runs before Show returns.
  FadeImage->SetAlpha(0);
  uncover();
}

void UiLoaderPanel::Hide(Action onComplete) {
  StopTips();
  m_Fade.Stop();
  m_Fade = StartRoutine(FadeInOut([this] { m_Content->SetActive(false); },
                                  [this, onComplete] {
                                    FadeImage->Object().SetActive(false);
                                    if (onComplete) onComplete();
                                  }));
}

engine::Routine UiLoaderPanel::FadeInOut(Action inComplete, Action outComplete) {
  for (float t = 0; t < 1;) {
    // Unscaled time keeps the fade going while the game is paused. With FadeInTime 0.5 and frames
    // of 0.125 s, t grows by 0.25 and reaches 1 in four frames; the clamp catches an overshoot in
    // the last one.
    t += engine::loop.Time.UnscaledDelta / FadeInTime;
    FadeImage->SetAlpha(engine::Clamp01(t));
    co_await engine::NextFrame();
  }
  if (inComplete) inComplete();
  co_await engine::Delay(double(FadeTime), Clock::Real);
  for (float t = 0; t < 1;) {
    t += engine::loop.Time.UnscaledDelta / FadeOutTime;
    FadeImage->SetAlpha(1 - engine::Clamp01(t));
    co_await engine::NextFrame();
  }
  if (outComplete) outComplete();
}

void UiLoaderPanel::StartTips() {
  // Keeps a second call from leaving two rotations that write to the same text.
  StopTips();
  m_TipSteprun = StartRoutine(RotateTips());
}
engine::Routine UiLoaderPanel::RotateTips() {
  // Has no end of its own: Hide and OnDisable stop it through StopTips.
  for (;;) {
    m_TextTips->Show(LoadingTip::GetNextTip());
    co_await engine::Delay(double(m_TipChangeInterval), Clock::Real);
  }
}

}  // namespace Drav::SceneManagment::Ui
