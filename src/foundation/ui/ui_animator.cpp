/*
 * Drives poses, alphas, colours and scales from routines that turn frame time into a progress from
 * 0 to 1. For keyed animations KeyWalk picks the two keys around that progress, an easing blends
 * them and the result goes to the target; Scaler blends just two values. Play ends an earlier run
 * before it starts the next, and m_Steprun is the handle that makes this possible. UiAnimator
 * looks up an easing for the part being played, while KeyAnimation uses one for the whole run and
 * leaves the drawing to its subclasses through Show.
 */
#include "foundation/ui/ui_animator.h"

#include "engine/core/log.h"
#include "foundation/ui/rect_transform_local_data.h"

namespace Drav::UI {

using engine::ui::RectTransform;

DESCRIBE(AnimationKey) {
  FIELDS(UseBaseEasing, Easing, UseRotation, UsePosition, UseScale, UseAnchors, UseAnchoredPosition, UseSizeDelta,
         UsePivot);
  FIELDS(localEulerAngles, LocalPosition, LocalScale, AnchorMin, AnchorMax, AnchoredPosition, SizeDelta, Pivot, Delay);
}
DESCRIBE(ColorAnimatorKey) { FIELDS(Color); }
DESCRIBE(UiAnimator) {
  FIELDS(m_Target, PlayOnEnable, SkipFirstEnable, PlayOnStart, Loop, LoopAnimation, SetInFirstFrameOnEnable);
  FIELDS(InvertProgressForAlpha, Delay, Duration, BaseEasing, m_AlphaGroup, m_Keys);
  FIELDS(OnPlay, OnEnd, OnEnableEvent, OnDisableEvent, OnProgress, OnChangeIndex);
  METHOD(Stop);
  // Play is overloaded, so its address alone would be ambiguous; content gets the name bound to
  // the form without arguments.
  d.Callable("Play", &UiAnimator::PlayNow);
}
DESCRIBE(KeyAnimation) {
  FIELDS(m_Easing, m_Loop, m_LoopAnimation, m_PlayOnEnable, m_Delay, m_Duration);
  METHOD(Stop);
  d.Callable("Play", &KeyAnimation::PlayNow);
}
DESCRIBE(CanvasGroupAnimation) { FIELDS(m_Target, m_OnEnableSetFirstKey, m_Keys); }
DESCRIBE(ImageColorAnimation) { FIELDS(m_Target, m_Keys); }
DESCRIBE(Scaler) { FIELDS(m_Root, PlayOnEnable, m_Loop, m_From, m_To, m_EaseType, m_Duration); }

// A rectangle takes only x and y, so z is dropped there; other objects get the full vector.
void SetLocalScale(engine::SceneObject& object, const engine::Vec3& scale) {
  if (auto* rect = object.Get<RectTransform>())
    rect->SetScale(engine::Vec2{scale.x, scale.y});
  else
    object.SetLocalScale(scale);
}
void SetLocalPosition(engine::SceneObject& object, const engine::Vec3& position) {
  if (auto* rect = object.Get<RectTransform>())
    rect->SetLocalPosition({position.x, position.y});
  else
    object.SetLocalPosition(position);
}

// ---- Keys ----

AnimationKey::AnimationKey(const RectTransform& rect) {
  // The flags and the easing keep their defaults, so a key taken from a rectangle drives every
  // group until flags are cleared.
  RectTransformLocalData pose(rect);
  localEulerAngles = pose.localEulerAngles;
  LocalPosition = pose.localPosition;
  LocalScale = pose.localScale;
  AnchorMin = pose.anchorMin;
  AnchorMax = pose.anchorMax;
  AnchoredPosition = pose.anchoredPosition;
  SizeDelta = pose.sizeDelta;
  Pivot = pose.pivot;
}
// Groups without their flag keep what the rectangle has. Only z of the angles and x and y of
// position and scale are used. With both position flags set, the anchored position is written
// after the local one.
void AnimatorRectTransformExtension::SetDataFromKey(RectTransform& rect, const AnimationKey& key) {
  if (key.UsePosition) rect.SetLocalPosition({key.LocalPosition.x, key.LocalPosition.y});
  if (key.UseRotation) rect.SetTurn(key.localEulerAngles.z);
  if (key.UseScale) rect.SetScale(engine::Vec2{key.LocalScale.x, key.LocalScale.y});
  if (key.UseAnchors) {
    auto anchors = rect.Anchors();
    anchors.Min = key.AnchorMin;
    anchors.Max = key.AnchorMax;
    rect.SetAnchors(anchors);
  }
  if (key.UseAnchoredPosition) rect.SetAnchoredPosition(key.AnchoredPosition);
  if (key.UseSizeDelta) rect.SetSizeDelta(key.SizeDelta);
  if (key.UsePivot) {
    // Read afresh, so that writing the pivot keeps the Min and Max set just above, or the
    // rectangle's own if anchors aren't driven.
    auto anchors = rect.Anchors();
    anchors.Pivot = key.Pivot;
    rect.SetAnchors(anchors);
  }
}

namespace {
// A long frame ends a run; it doesn't carry it beyond its last key.
float Advanced(float progress, float seconds, float duration) {
  // With a duration of 0.5 a frame of 0.1 seconds adds 0.2. The floor of 0.001 keeps a duration of
  // zero from dividing by zero; such a run ends within a frame or so.
  return std::min(progress + seconds / std::max(0.001f, duration), 1.f);
}
template <class V> V EaseVector(EasingFunction::Function easing, const V& from, const V& to, float t) {
  // The easing is asked once for a factor between 0 and 1 as its end values, and all axes share
  // it.
  return from + (to - from) * easing(0, 1, t);
}
}  // namespace

AnimationKey AnimationKey::Lerp(EasingFunction::Function easing, const AnimationKey& from, const AnimationKey& to,
                                float t) {
  AnimationKey key;
  // The flags come from the key being approached: a group is driven if that key uses it, starting
  // from the values stored in the key before, even if that one has the flag off.
  key.UseRotation = to.UseRotation;
  key.UsePosition = to.UsePosition;
  key.UseScale = to.UseScale;
  key.UseAnchors = to.UseAnchors;
  key.UseAnchoredPosition = to.UseAnchoredPosition;
  key.UseSizeDelta = to.UseSizeDelta;
  key.UsePivot = to.UsePivot;
  key.localEulerAngles = EaseVector(easing, from.localEulerAngles, to.localEulerAngles, t);
  key.LocalPosition = EaseVector(easing, from.LocalPosition, to.LocalPosition, t);
  key.LocalScale = EaseVector(easing, from.LocalScale, to.LocalScale, t);
  key.AnchorMin = EaseVector(easing, from.AnchorMin, to.AnchorMin, t);
  key.AnchorMax = EaseVector(easing, from.AnchorMax, to.AnchorMax, t);
  key.AnchoredPosition = EaseVector(easing, from.AnchoredPosition, to.AnchoredPosition, t);
  key.SizeDelta = EaseVector(easing, from.SizeDelta, to.SizeDelta, t);
  key.Pivot = EaseVector(easing, from.Pivot, to.Pivot, t);
  return key;
}
engine::Color ColorAnimatorKey::Lerp(EasingFunction::Function easing, const ColorAnimatorKey& from,
                                     const ColorAnimatorKey& to, float t) {
  const engine::Color &a = from.Color, &b = to.Color;
  return {easing(a.r, b.r, t), easing(a.g, b.g, t), easing(a.b, b.b, t), easing(a.a, b.a, t)};
}

// ---- Poses ----

void UiAnimator::SetAlphaInGroup(float alpha) {
  // Takes the progress, not the alpha itself: inverted, a progress of 0.25 gives 0.75, and the
  // start of a run is fully opaque. Empty entries are skipped.
  for (auto& group : m_AlphaGroup)
    if (group) group->SetAlpha(InvertProgressForAlpha ? 1 - alpha : alpha);
}
void UiAnimator::OnEnable() {
  OnEnableEvent();
  if (SetInFirstFrameOnEnable) {
    if (!m_Keys.empty() && m_Target) AnimatorRectTransformExtension::SetDataFromKey(*m_Target, m_Keys[0]);
    SetAlphaInGroup(0);
  }
  // m_IsInit is set in OnStart, so with SkipFirstEnable an enable that comes before it doesn't
  // play.
  if (PlayOnEnable && (!SkipFirstEnable || m_IsInit)) Play(Delay);
}
void UiAnimator::OnStart() {
  m_IsInit = true;
  if (PlayOnStart) Play(Delay);
}
void UiAnimator::OnDisable() {
  OnDisableEvent();
  Stop();
}

void UiAnimator::Play(float delay) {
  // Run uses the keys and the target without checking them, so both must hold before it starts. A
  // refused call leaves the current run alone.
  if (m_Keys.empty()) return engine::LogError("UiAnimator: Keys list is empty.");
  if (!m_Target) return engine::LogError("UiAnimator: Target is null.");
  Stop();
  m_Steprun = StartRoutine(Run(delay));
}
void UiAnimator::Play(std::function<void()> onPlay, std::function<void(float)> onProgress,
                      std::function<void()> onEnd) {
  Play(Delay, std::move(onPlay), std::move(onProgress), std::move(onEnd));
}
void UiAnimator::Play(float delay, std::function<void()> onPlay, std::function<void(float)> onProgress,
                      std::function<void()> onEnd) {
  // Stored before the start so that the new run finds them. Stop leaves them in place; they go
  // when a run reaches its end or when others replace them.
  m_OnPlay = std::move(onPlay);
  m_OnProgress = std::move(onProgress);
  m_OnEnd = std::move(onEnd);
  Play(delay);
}
void UiAnimator::Stop() {
  if (!m_Steprun) return;  // the handle of a finished run counts, too
  m_Steprun.Stop();
  m_Steprun = {};
  // Only the pose goes back; the alpha of the groups and m_Progress stay as they were.
  if (!m_Keys.empty() && m_Target) AnimatorRectTransformExtension::SetDataFromKey(*m_Target, m_Keys[0]);
  m_IsPlaying = false;
}

engine::Routine UiAnimator::Run(float delay) {
  // Set before the waits, so IsPlaying is already true during the delay.
  m_IsPlaying = true;
  co_await engine::EndOfFrame();
  m_Progress = 0;
  SetAlphaInGroup(0);
  if (delay > 0) co_await engine::Delay(delay, engine::Clock::Real);

  do {
    // Inside the loop, so listeners hear a start and an end for each round; the delay above is
    // waited for only once.
    OnPlay();
    if (m_OnPlay) m_OnPlay();
    KeyWalk walk{int(m_Keys.size()), LoopAnimation};
    int previous = -1;
    m_Progress = 0;
    SetAlphaInGroup(0);
    while (m_Progress < 1) {
      m_Progress = Advanced(m_Progress, engine::loop.Time.UnscaledDelta, Duration);
      OnProgress(m_Progress);
      if (m_OnProgress) m_OnProgress(m_Progress);
      int key = walk.KeyAt(m_Progress);
      // The hold belongs to the key being left, and progress stands still during it. The last key
      // is never left within a round, so its Delay has no effect, and a frame long enough to jump
      // over a key skips that key's hold.
      if (key != previous) {
        float hold = previous >= 0 ? m_Keys[size_t(previous)].Delay : 0;
        if (hold > 0) co_await engine::Delay(hold, engine::Clock::Real);
        OnChangeIndex(key);
        previous = key;
      }
      AnimationKey &from = m_Keys[size_t(key)], &to = m_Keys[size_t(walk.KeyAfter(key))];
      // With three keys and LoopAnimation there are three parts: progress 0.5 times 3 is 1.5, so
      // key 1 is half way to key 2. At progress 1 the key is held at 2 with a fraction of 1, which
      // is key 0 again.
      from.Progress = walk.Fraction(m_Progress, key);
      auto easing = EasingFunction::GetEasingFunction(from.UseBaseEasing ? BaseEasing : from.Easing);
      AnimatorRectTransformExtension::SetDataFromKey(*m_Target, AnimationKey::Lerp(easing, from, to, from.Progress));
      SetAlphaInGroup(m_Progress);
      co_await engine::NextFrame();
    }
    // Writes the key itself, so the end pose is exact whatever the easing returned; with
    // LoopAnimation that is the first key.
    AnimatorRectTransformExtension::SetDataFromKey(*m_Target, m_Keys[size_t(walk.LastKey())]);
    m_Progress = 1;
    SetAlphaInGroup(1);
    // The last step of the loop has already reported 1, so listeners get that value twice in a
    // round.
    OnProgress(1);
    if (m_OnProgress) m_OnProgress(1);
    OnEnd();
    if (m_OnEnd) m_OnEnd();
  } while (Loop);
  // m_Steprun stays set, which lets a later Stop or Play still put the target back to its first
  // key.
  m_IsPlaying = false;
  m_OnPlay = m_OnEnd = nullptr;
  m_OnProgress = nullptr;
}

// ---- Fades and tints ----

void KeyAnimation::OnCreate() {
  if (KeyCount() == 0) engine::LogError("[{}] Keys list is empty!", Type().Name);
}
void KeyAnimation::OnEnable() {
  if (m_PlayOnEnable) Play(m_Delay);
}
void KeyAnimation::OnDisable() { End(); }
// Ends the run without drawing, so disabling leaves the last alpha or colour in place; Stop adds
// the return to the first key.
void KeyAnimation::End() {
  m_Steprun.Stop();
  m_Steprun = {};
  m_IsPlaying = false;
}
void KeyAnimation::Play(float delay) {
  // Run and Show index the keys unchecked, so an empty list must not get past here; OnCreate has
  // already logged it.
  if (KeyCount() == 0) return;
  End();
  m_Steprun = StartRoutine(Run(delay < 0 ? m_Delay : delay));
}
void KeyAnimation::Play(std::function<void()> onEnd) {
  m_OnEnd = std::move(onEnd);
  Play(m_Delay);
}
void KeyAnimation::Stop() {
  End();
  if (KeyCount() > 0) Show(0);
}
engine::Routine KeyAnimation::Run(float delay) {
  m_IsPlaying = true;
  if (delay > 0) co_await engine::Delay(delay, engine::Clock::Real);
  // Looked up once, so a change of m_Easing counts from the next run, whereas m_Duration is read
  // every frame.
  auto easing = EasingFunction::GetEasingFunction(m_Easing);
  KeyWalk walk{KeyCount(), m_LoopAnimation};
  do {
    Show(0);
    m_Progress = 0;
    while (m_Progress < 1) {
      m_Progress = Advanced(m_Progress, engine::loop.Time.UnscaledDelta, m_Duration);
      int key = walk.KeyAt(m_Progress);
      Show(easing, key, walk.KeyAfter(key), walk.Fraction(m_Progress, key));
      co_await engine::NextFrame();
    }
    Show(walk.LastKey());
    m_Progress = 1;
  } while (m_Loop);
  m_IsPlaying = false;
  // Emptied before the call, so it fires once and may start a new run with a callback of its own.
  // A looping run never gets here.
  if (auto onEnd = std::exchange(m_OnEnd, nullptr)) onEnd();
}

void CanvasGroupAnimation::OnEnable() {
  // Comes before the base class starts a run, so that the first key is already seen while the
  // delay passes.
  if (m_OnEnableSetFirstKey && !m_Keys.empty()) Show(0);
  KeyAnimation::OnEnable();
}
void CanvasGroupAnimation::Show(EasingFunction::Function easing, int from, int to, float fraction) {
  m_Target->SetAlpha(easing(m_Keys[size_t(from)], m_Keys[size_t(to)], fraction));
}
void ImageColorAnimation::Show(EasingFunction::Function easing, int from, int to, float fraction) {
  // Kept on the key being left as a record of how far its part has come; the blend uses the
  // argument.
  m_Keys[size_t(from)].Progress = fraction;
  m_Target->SetColor(ColorAnimatorKey::Lerp(easing, m_Keys[size_t(from)], m_Keys[size_t(to)], fraction));
}

// ---- Scale ----

void Scaler::OnEnable() {
  if (PlayOnEnable) Play();
}
void Scaler::Play(std::function<void()> onEnd) {
  // Replaces an earlier callback even if the new one is empty, so a call without arguments drops
  // it.
  m_OnEnd = std::move(onEnd);
  m_Steprun.Stop();
  m_Steprun = StartRoutine(Run());
}
void Scaler::Stop() {
  // The scale stays where the run left it; the next Play begins again at m_From.
  m_Steprun.Stop();
  m_Steprun = {};
}
void Scaler::Show(EasingFunction::Function easing, float progress) {
  SetLocalScale(*m_Root, EaseVector(easing, m_From, m_To, progress));
}
engine::Routine Scaler::Run() {
  auto easing = EasingFunction::GetEasingFunction(m_EaseType);
  do {
    m_Progress = 0;
    while (m_Progress < 1) {
      m_Progress = Advanced(m_Progress, engine::loop.Time.Delta, m_Duration);
      Show(easing, m_Progress);
      co_await engine::NextFrame();
    }
    Show(easing, 1);
  } while (m_Loop);
  // The handle is dropped first, so a callback that calls Play doesn't stop the routine it runs
  // in, and the new handle isn't wiped afterwards.
  m_Steprun = {};
  if (auto onEnd = std::exchange(m_OnEnd, nullptr)) onEnd();
}

}  // namespace Drav::UI
