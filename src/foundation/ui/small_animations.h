#pragma once
// Components that need no code: things that move, turn and pulse, a field for letters and digits, and elements that
// stay inside the screen.
#include <functional>

#include "engine/ui/widgets.h"
#include "foundation/attributes.h"
#include "foundation/math_e.h"

namespace Drav {

class PositionTween : public engine::Component {
  CLASS(PositionTween, engine::Component)
 public:
  void Play(std::function<void()> onEnd = {});
  void PlayNow() { Play(); }
  void Stop() { m_Steprun.Stop(); }

 protected:
  void OnEnable() override;

 private:
  engine::Routine Run();
  void Apply(EasingFunction::Function easing, float progress);
  engine::Ref<engine::SceneObject> m_Root;
  bool PlayOnEnable = false, m_Loop = false;
  bool m_LoopAnimation = false;  // there and back in one play
  engine::Vec3 m_From, m_To;
  engine::Ease m_EaseType = engine::Ease::Linear;
  float m_Duration = 1, m_Progress = 0;
  engine::RoutineHandle m_Steprun;
  std::function<void()> m_OnEnd;
};

class Rotator : public engine::Component {
  CLASS(Rotator, engine::Component)
 public:
  void Play();
  void Stop();

 protected:
  void OnEnable() override;

 private:
  engine::Routine Run();
  void Apply(EasingFunction::Function easing);
  engine::Ref<engine::SceneObject> m_Root;
  bool PlayOnEnable = false, m_Loop = false;
  engine::Vec3 m_From, m_To;  // degrees
  engine::Ease m_EaseType = engine::Ease::Linear;
  float m_Duration = 3, m_Progress = 0;
  engine::Ref<engine::Component> m_SteprunCompunit;  // runs it while this object is switched off
  engine::RoutineHandle m_Steprun;
};

// Grows and fades, again and again.
class ImageAnimation : public engine::Component {
  CLASS(ImageAnimation, engine::Component)
 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  engine::Routine Pulse();
  void Show(float scale, float alpha);
  float m_StartingScale = 0.5f, m_TargetScale = 1.3f, m_Duration = 1.5f;
  engine::Ref<engine::ui::Graphic> m_Image;
  engine::ui::Tint m_InitialColor;
};

class AlphanumericInputField : public engine::Component {
  CLASS(AlphanumericInputField, engine::Component)
 protected:
  void OnStart() override;

 private:
  engine::Ref<engine::ui::InputField> m_GlykInputField;
};

// The screen without margins, in pixels from its lower left corner.
class ClampedRectScreenBounds : public engine::Component {
  CLASS(ClampedRectScreenBounds, engine::Component)
 public:
  engine::Rect BoundsRect() { return CalculateOffsetViewRect(); }
  engine::Rect CalculateOffsetViewRect();
  engine::Vec2 Clamp(engine::Vec2 positionInScreenSpace, const engine::ui::RectTransform& rectTransform);
  bool IsPositionWithinBounds(engine::Vec2 position) { return BoundsRect().Contains(position); }

 private:
  RangeValidationAttribute<float, 0, 100> m_OffsetViewRightLeft = 10, m_OffsetViewTopButton = 10;  // percent
  float m_OffsetRightLeft = 0, m_OffsetTopButton = 0;                                              // pixels
};

}  // namespace Drav
