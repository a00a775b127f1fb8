#pragma once
// Moves, fades, tints and scales things through keys that content writes. The keys cut the time of a run into equal
// parts. Real time, except Scaler, which stands still while the game does.
#include <functional>
#include <vector>

#include "engine/ui/graphics.h"
#include "foundation/attributes.h"
#include "foundation/math_e.h"
#include "foundation/ui/bound_event.h"

namespace Drav::UI {

using Ease = engine::Ease;

// A pose of a rectangle. Only the groups whose flag is set are driven.
struct AnimationKey {
  CLASS(AnimationKey, void)
 public:
  bool UseBaseEasing = true;
  Ease Easing = Ease::Linear;  // of the part that starts at this key
  bool UseRotation = true, UsePosition = true, UseScale = true, UseAnchors = true, UseAnchoredPosition = true,
       UseSizeDelta = true, UsePivot = true;
  engine::Vec3 localEulerAngles, LocalPosition, LocalScale;
  engine::Vec2 AnchorMin, AnchorMax, AnchoredPosition, SizeDelta, Pivot;
  float Delay = 0;  // seconds that the run holds before it leaves this key
  float Progress = 0;

  AnimationKey() = default;
  explicit AnimationKey(const engine::ui::RectTransform& rectTransform);
  static AnimationKey Lerp(EasingFunction::Function easing, const AnimationKey& from, const AnimationKey& to, float t);
};
struct AnimatorRectTransformExtension {
  static void SetDataFromKey(engine::ui::RectTransform& rectTransform, const AnimationKey& key);
  static AnimationKey GetDataForKey(const engine::ui::RectTransform& rectTransform) {
    return AnimationKey(rectTransform);
  }
};

struct ColorAnimatorKey {
  CLASS(ColorAnimatorKey, void)
 public:
  engine::Color Color;
  float Progress = 0;
  static engine::Color Lerp(EasingFunction::Function easing, const ColorAnimatorKey& from, const ColorAnimatorKey& to,
                            float t);
};

// How a progress from 0 to 1 walks over the keys.
struct KeyWalk {
  int Count;       // of keys
  bool LoopsBack;  // the last part leads to the first key
  int Segments() const { return std::max(1, Count - 1 + (LoopsBack ? 1 : 0)); }
  int KeyAt(float progress) const { return std::clamp(int(std::floor(progress * float(Segments()))), 0, Count - 1); }
  int KeyAfter(int key) const { return LoopsBack ? (key + 1) % Count : std::min(key + 1, Count - 1); }
  float Fraction(float progress, int key) const { return progress * float(Segments()) - float(key); }
  int LastKey() const { return LoopsBack ? 0 : Count - 1; }
};

class UiAnimator : public engine::Component {
  CLASS(UiAnimator, engine::Component)
 public:
  BoundEvent<> OnPlay, OnEnd, OnEnableEvent, OnDisableEvent;
  BoundEvent<float> OnProgress;
  BoundEvent<int> OnChangeIndex;
  float Progress() const { return m_Progress; }
  bool IsPlaying() const { return m_IsPlaying; }

  void Play() { Play(Delay); }
  void Play(float delay);
  void PlayNow() { Play(); }  // for calls from content
  void Play(std::function<void()> onPlay, std::function<void(float)> onProgress, std::function<void()> onEnd);
  void Play(float delay, std::function<void()> onPlay, std::function<void(float)> onProgress,
            std::function<void()> onEnd);
  void Stop();  // back to the first key

 protected:
  void OnEnable() override;
  void OnStart() override;
  void OnDisable() override;

 private:
  engine::Routine Run(float delay);
  void SetAlphaInGroup(float alpha);

  engine::Ref<engine::ui::RectTransform> m_Target;
  bool PlayOnEnable = false, SkipFirstEnable = true, PlayOnStart = false, Loop = false, LoopAnimation = true,
       SetInFirstFrameOnEnable = true, InvertProgressForAlpha = false;
  RangeValidationAttribute<float, 0> Delay = 0;
  RangeValidationAttribute<float, 0.001> Duration = 1;
  Ease BaseEasing = Ease::Linear;
  std::vector<engine::Ref<engine::ui::CanvasGroup>> m_AlphaGroup;
  std::vector<AnimationKey> m_Keys;
  float m_Progress = 0;
  bool m_IsPlaying = false, m_IsInit = false;
  std::function<void()> m_OnPlay, m_OnEnd;
  std::function<void(float)> m_OnProgress;
  engine::RoutineHandle m_Steprun;
};

// The base of the animations that fade and tint.
class KeyAnimation : public engine::Component {
  CLASS(KeyAnimation, engine::Component)
 public:
  float Progress() const { return m_Progress; }
  bool IsPlaying() const { return m_IsPlaying; }
  void Play(float delay = -1);  // negative: its own delay
  void Play(std::function<void()> onEnd);
  void PlayNow() { Play(); }  // for calls from content
  void Stop();
  void SetPlayOnEnable(bool playOnEnable) { m_PlayOnEnable = playOnEnable; }

 protected:
  virtual int KeyCount() const = 0;
  virtual void Show(int key) = 0;
  virtual void Show(EasingFunction::Function easing, int from, int to, float fraction) = 0;
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;

  Ease m_Easing = Ease::Linear;
  bool m_Loop = false, m_LoopAnimation = true, m_PlayOnEnable = false;
  float m_Delay = 0, m_Duration = 0.5f;

 private:
  engine::Routine Run(float delay);
  void End();
  float m_Progress = 0;
  bool m_IsPlaying = false;
  engine::RoutineHandle m_Steprun;
  std::function<void()> m_OnEnd;
};

class CanvasGroupAnimation : public KeyAnimation {
  CLASS(CanvasGroupAnimation, KeyAnimation)
 protected:
  void OnEnable() override;
  int KeyCount() const override { return int(m_Keys.size()); }
  void Show(int key) override { m_Target->SetAlpha(m_Keys[size_t(key)]); }
  void Show(EasingFunction::Function easing, int from, int to, float fraction) override;

 private:
  engine::Ref<engine::ui::CanvasGroup> m_Target;
  bool m_OnEnableSetFirstKey = true;
  std::vector<float> m_Keys;
};

class ImageColorAnimation : public KeyAnimation {
  CLASS(ImageColorAnimation, KeyAnimation)
 protected:
  int KeyCount() const override { return int(m_Keys.size()); }
  void Show(int key) override { m_Target->SetColor(m_Keys[size_t(key)].Color); }
  void Show(EasingFunction::Function easing, int from, int to, float fraction) override;

 private:
  engine::Ref<engine::ui::Graphic> m_Target;
  std::vector<ColorAnimatorKey> m_Keys;
};

class Scaler : public engine::Component {
  CLASS(Scaler, engine::Component)
 public:
  void Play(std::function<void()> onEnd = {});
  void Stop();

 protected:
  void OnEnable() override;

 private:
  engine::Routine Run();
  void Show(EasingFunction::Function easing, float progress);
  engine::Ref<engine::SceneObject> m_Root;
  bool PlayOnEnable = false, m_Loop = false;
  engine::Vec3 m_From, m_To{1, 1, 1};
  Ease m_EaseType = Ease::Linear;
  float m_Duration = 1, m_Progress = 0;
  engine::RoutineHandle m_Steprun;
  std::function<void()> m_OnEnd;
};

// These work for things in the world and in the interface alike.
void SetLocalScale(engine::SceneObject& object, const engine::Vec3& scale);
void SetLocalPosition(engine::SceneObject& object, const engine::Vec3& position);

}  // namespace Drav::UI
