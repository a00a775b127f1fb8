#include "foundation/ui/small_animations.h"

#include "engine/input/display.h"
#include "engine/text/unicode.h"
#include "foundation/ui/ui_animator.h"
#include "foundation/utility.h"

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
DESCRIBE(AlphanumericInputField) { FIELD(m_GlykInputField).Optional(); }
DESCRIBE(ClampedRectScreenBounds) { FIELDS(m_OffsetViewRightLeft, m_OffsetViewTopButton); }

// ---- Positions ----

void PositionTween::OnEnable() {
  if (PlayOnEnable) Play();
}
void PositionTween::Play(std::function<void()> onEnd) {
  m_OnEnd = std::move(onEnd);
  m_Steprun.Stop();
  m_Steprun = StartRoutine(Run());
}
void PositionTween::Apply(EasingFunction::Function easing, float progress) {
  Vec3 from = m_From, to = m_To;
  if (m_LoopAnimation) {
    bool back = m_Progress >= 0.5f;
    if (back) std::swap(from, to);
    progress = (progress - (back ? 0.5f : 0)) * 2;
  }
  if (m_Root) UI::SetLocalPosition(*m_Root, from + (to - from) * easing(0, 1, progress));
}
engine::Routine PositionTween::Run() {
  auto easing = EasingFunction::GetEasingFunction(m_EaseType);
  do {
    for (m_Progress = 0; m_Progress < 1;) {
      m_Progress = std::min(1.f, m_Progress + engine::loop.Time.Delta / std::max(0.001f, m_Duration));
      Apply(easing, m_Progress);
      if (m_Progress < 1 || m_Loop) co_await engine::NextFrame();
    }
  } while (m_Loop);
  if (auto onEnd = std::exchange(m_OnEnd, nullptr)) onEnd();
}

// ---- Turns ----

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

// ---- Pulse ----

void ImageAnimation::OnCreate() {
  m_Image = Get<engine::ui::Graphic>();
  if (m_Image) m_InitialColor = m_Image->Color() ? m_Image->Color() : engine::ui::White;
}
void ImageAnimation::OnEnable() {
  if (m_Duration > 0) StartRoutine(Pulse());
}
void ImageAnimation::OnDisable() {
  StopRoutines();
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
      Show(engine::Lerp(m_StartingScale, m_TargetScale, t), 1 - t * t);
      co_await engine::NextFrame();
    }
    Show(m_StartingScale, 1);
    co_await engine::NextFrame();
  }
}

// ---- The rest ----

void AlphanumericInputField::OnStart() {
  if (!m_GlykInputField) m_GlykInputField = Get<engine::ui::InputField>();
  if (!m_GlykInputField) return;
  m_GlykInputField->SetContentType(engine::ui::ContentType::Custom);
  m_GlykInputField->Validate = [](const std::string&, int, char32_t typed) {
    return engine::IsLetter(typed) || engine::IsDigit(typed) ? typed : U'\0';
  };
}

engine::Rect ClampedRectScreenBounds::CalculateOffsetViewRect() {
  float width = float(engine::display.Width), height = float(engine::display.Height);
  m_OffsetRightLeft = Utility::CalculatePercentage(width, m_OffsetViewRightLeft);
  m_OffsetTopButton = Utility::CalculatePercentage(height, m_OffsetViewTopButton);
  return {m_OffsetRightLeft / 2, m_OffsetTopButton / 2, width - m_OffsetRightLeft, height - m_OffsetTopButton};
}
engine::Vec2 ClampedRectScreenBounds::Clamp(engine::Vec2 at, const engine::ui::RectTransform& rectTransform) {
  engine::Rect bounds = BoundsRect();
  auto clamp = [](float value, float low, float high) { return value < low ? low : value > high ? high : value; };
  float x = rectTransform.Width() / 2, y = rectTransform.Height() / 2;
  return {clamp(at.x, bounds.x + x, bounds.Max().x - x), clamp(at.y, bounds.y + y, bounds.Max().y - y)};
}

}  // namespace Drav
