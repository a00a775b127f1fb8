/*
 * Moves, turns and pulses objects, swaps pictures, adds dots to a text and counts numbers, each in
 * a coroutine that sets a state and then waits for a frame or a delay. Where a run can be started
 * again, the old one is stopped through its handle or token, so that two don't write to the same
 * object. AnimatorNumber is no component: it supplies the coroutine and its owner has to run it.
 * Counting goes by unscaled time, unlike the tweens.
 */
#include "foundation/ui/small_animations.h"

#include "engine/text/format.h"
#include "engine/text/localization.h"
#include "foundation/ui/ui_animator.h"

namespace Drav {

using engine::Vec3;

DESCRIBE(PositionTween) {
  FIELDS(m_Root, PlayOnEnable, m_Loop, m_LoopAnimation, m_From, m_To, m_EaseType, m_Duration);
  METHOD(Stop);
  d.Callable("Play", &PositionTween::PlayNow);
}
DESCRIBE(Rotator) {
  FIELDS(PlayOnEnable, m_Loop, m_From, m_To, m_EaseType, m_Duration);
  FIELD(m_Root).Optional();
  FIELD(m_SteprunCompunit).Optional();
  METHOD(Play);
  METHOD(Stop);
}
DESCRIBE(ImageAnimation) { FIELDS(m_StartingScale, m_TargetScale, m_Duration); }

void PositionTween::OnEnable() {
  if (PlayOnEnable) Play();
}
// A play cut short never reports: its callback is replaced here, and Stop leaves it uncalled.
void PositionTween::Play(std::function<void()> onEnd) {
  m_OnEnd = std::move(onEnd);
  m_Steprun.Stop();
  m_Steprun = StartRoutine(Run());
}
void PositionTween::Apply(EasingFunction::Function easing, float progress) {
  Vec3 from = m_From, to = m_To;
  if (m_LoopAnimation) {
    // The first half goes out and the second comes back: progress 0.25 becomes 0.5 on the way to
    // m_To, and 0.75 becomes 0.5 on the way back. A full play therefore ends at m_From.
    bool back = m_Progress >= 0.5f;
    if (back) std::swap(from, to);
    progress = (progress - (back ? 0.5f : 0)) * 2;
  }
  UI::SetLocalPosition(*m_Root, from + (to - from) * easing(0, 1, progress));
}
engine::Routine PositionTween::Run() {
  auto easing = EasingFunction::GetEasingFunction(m_EaseType);
  do {
    for (m_Progress = 0; m_Progress < 1;) {
      // A duration of zero counts as a thousandth of a second, which avoids dividing by zero.
      m_Progress = std::min(1.f, m_Progress + engine::loop.Time.Delta / std::max(0.001f, m_Duration));
      Apply(easing, m_Progress);
      // The last step of a single play doesn't wait, so onEnd runs in the frame that reaches the
      // end.
      if (m_Progress < 1 || m_Loop) co_await engine::NextFrame();
    }
  } while (m_Loop);
  if (auto onEnd = std::exchange(m_OnEnd, nullptr)) onEnd();
}

void Rotator::OnEnable() {
  if (PlayOnEnable) Play();
}
void Rotator::Play() {
  m_Steprun.Stop();
  engine::Component* runner = m_SteprunCompunit ? m_SteprunCompunit.get() : this;
  m_Steprun = runner->StartRoutine(Run());
}
void Rotator::Stop() {
  m_Steprun.Stop();
  m_Steprun = {};
}
void Rotator::Apply(EasingFunction::Function easing) {
  // The angles are blended as numbers, not as rotations, so going from 0 to 360 makes a full turn,
  // with 180 halfway on a linear ease. A UI rectangle uses only z.
  Vec3 angles = m_From + (m_To - m_From) * easing(0, 1, m_Progress);
  engine::SceneObject& root = m_Root ? *m_Root : Object();
  if (auto* rect = root.Get<engine::ui::RectTransform>())
    rect->SetTurn(angles.z);
  else
    root.SetRotation(engine::Quat::Euler(angles));
}
engine::Routine Rotator::Run() {
  engine::Ref<Rotator> self = this;  // the runner may outlive this
  auto easing = EasingFunction::GetEasingFunction(m_EaseType);
  m_Progress = 0;
  while (self) {
    if (!Object().Active()) {
      // A switched-off object takes its end pose and is looked at again after the delay. Once it
      // is on, progress is still 1, so a single turn finishes and a loop begins again from 0.
      m_Progress = 1;
      Apply(easing);
      co_await engine::Delay(1);
      continue;
    }
    m_Progress = std::min(1.f, m_Progress + engine::loop.Time.Delta / std::max(0.001f, m_Duration));
    Apply(easing);
    if (m_Progress >= 1) {
      if (!m_Loop) co_return;
      m_Progress = 0;
    }
    co_await engine::NextFrame();
  }
}

void ImageAnimation::OnCreate() {
  m_Image = Get<engine::ui::Graphic>();
  if (m_Image) m_InitialColor = m_Image->Color() ? m_Image->Color() : engine::ui::White;
}
void ImageAnimation::OnEnable() {
  if (m_Duration > 0) StartRoutine(Pulse());
}
void ImageAnimation::OnDisable() {
  StopRoutines();
  // A pulse cut off midway would otherwise leave the object faded.
  Show(m_StartingScale, 1);
}
void ImageAnimation::Show(float scale, float alpha) {
  UI::SetLocalScale(Object(), {scale, scale, scale});
  if (m_Image) m_Image->SetColor(Fade(m_InitialColor, alpha));
}
engine::Routine ImageAnimation::Pulse() {
  for (;;) {
    for (float passed = 0; passed < m_Duration; passed += engine::loop.Time.Delta) {
      float t = passed / m_Duration;
      // Halfway, the default scales give 0.9 and the alpha is 1 - 0.25 = 0.75, so the fading
      // speeds up towards the end.
      Show(engine::Lerp(m_StartingScale, m_TargetScale, t), 1 - t * t);
      co_await engine::NextFrame();
    }
    Show(m_StartingScale, 1);
    co_await engine::NextFrame();
  }
}

}  // namespace Drav

namespace Kelto::Utils {

DESCRIBE(ImageSpriteAnimator) { FIELDS(_image, _sprites, _delayBetweenChange); }

void ImageSpriteAnimator::StartAnimation() {
  engine::CancelToken token = _cts.Restart();
  // Animate needs at least one picture, both for its index and for its modulo.
  if (!_sprites.empty()) Animate(token).Detach();
}
engine::Task<void> ImageSpriteAnimator::Animate(engine::CancelToken token) {
  while (_image) {
    _image->Show(_sprites[_currentIndexSprite]);
    co_await engine::Delay(_delayBetweenChange, engine::Clock::Game, token);
    co_await engine::NextFrame(token);
    // Moves on only after both waits, so the index names the picture on show until then.
    _currentIndexSprite = (_currentIndexSprite + 1) % _sprites.size();
  }
}

}  // namespace Kelto::Utils

namespace Drav::UI {

DESCRIBE(ImageFrameAnimator) {
  FIELDS(m_Target, m_PlayOnEnable, m_Sprites, m_FrameRate);
  METHOD(Play);
  METHOD(Stop);
}
DESCRIBE(LoadingTextAnimator) { FIELDS(m_Target, m_key_Localization, m_PlayOnEnable, m_FrameRate); }

void ImageFrameAnimator::OnEnable() {
  if (!m_Sprites.empty()) m_Target->Show(m_Sprites[0]);
  if (m_PlayOnEnable) Play();
}
void ImageFrameAnimator::Play() {
  Stop();
  if (!m_Sprites.empty()) m_Steprun = StartRoutine(Run());
}
void ImageFrameAnimator::Stop() { m_Steprun.Stop(); }
engine::Routine ImageFrameAnimator::Run() {
  for (m_CurrentFrame = 0;; m_CurrentFrame = (m_CurrentFrame + 1) % int(m_Sprites.size())) {
    m_Target->Show(m_Sprites[size_t(m_CurrentFrame)]);
    co_await engine::Delay(m_FrameRate, engine::Clock::Real);
  }
}

void LoadingTextAnimator::OnEnable() {
  m_LanguageChanged = engine::localization.OnLanguageChanged.Add(this, [this] {
    if (m_IsRunning) Play(true);
  });
  if (m_PlayOnEnable) Play();
}
void LoadingTextAnimator::OnDisable() {
  m_LanguageChanged.Disconnect();
  Stop();
}
void LoadingTextAnimator::Play(bool force) {
  if (m_IsRunning && !force) return;
  m_IsRunning = true;
  m_Steprun.Stop();
  m_Steprun = StartRoutine(Run());
}
void LoadingTextAnimator::Stop() {
  // Clearing the flag matters for the next OnEnable, since Play ignores an unforced call while it
  // is set.
  if (!std::exchange(m_IsRunning, false)) return;
  m_Steprun.Stop();
}
void LoadingTextAnimator::SetLocalizationKey(std::string key) {
  m_key_Localization = std::move(key);
  if (m_IsRunning) Play(true);
}
engine::Routine LoadingTextAnimator::Run() {
  // Translated once per run, which is why a new language or key forces a restart.
  std::string base = engine::Translate(m_key_Localization);
  // The index goes 0, 1, 2, 3 and back to 0, so the text ends in none to three dots.
  for (m_CurrentIndex = 0;; m_CurrentIndex = (m_CurrentIndex + 1) % 4) {
    m_Target->Show(base + std::string(size_t(m_CurrentIndex), '.'));
    co_await engine::Delay(m_FrameRate, engine::Clock::Real);
  }
}

int AnimatorNumber::Step(float t) {
  CurrentNumber =
      int(double(PreviousNumber) + (double(TargetNumber) - double(PreviousNumber)) * double(engine::Clamp01(t)));
  return CurrentNumber;
}
engine::Routine AnimatorNumber::Animation(engine::ui::Text* text, int currentNumber, int targetNumber, float duration,
                                          std::string format) {
  // The text may be destroyed during the count, which then runs on without showing anything.
  engine::Ref<engine::ui::Text> label = text;
  TargetNumber = targetNumber;
  CurrentNumber = PreviousNumber = currentNumber;
  for (float t = 0; t < 1;) {
    t += duration > 0 ? engine::loop.Time.UnscaledDelta / duration : 1;
    int value = Step(t);
    if (label) label->Show(engine::FormatText(format, value));
    co_await engine::NextFrame();
  }
  if (label) label->Show(engine::FormatText(format, TargetNumber));
}
engine::Routine AnimatorNumber::Animation(int currentNumber, int targetNumber, float duration) {
  TargetNumber = targetNumber;
  CurrentNumber = PreviousNumber = currentNumber;
  for (float t = 0; t < 1;) {
    // A duration of zero or less gets to the end in one step. The last step has t at 1 or more,
    // which Step clamps, so listeners do hear the target itself.
    t += duration > 0 ? engine::loop.Time.UnscaledDelta / duration : 1;
    OnChangeNumber(Step(t));
    co_await engine::NextFrame();
  }
}

}  // namespace Drav::UI
