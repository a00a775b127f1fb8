#pragma once
// Components that need no code: things that move, turn and pulse, picture sequences, dots that grow, numbers that
// count.
#include <functional>
#include <string>
#include <vector>

#include "engine/render/effects.h"
#include "engine/ui/widgets.h"
#include "foundation/attributes.h"
#include "foundation/math_e.h"

namespace Drav {

// Ready, but no scene has it yet.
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
// Ready, but no scene has it yet.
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

}  // namespace Drav

namespace Kelto::Utils {

// Ready, but no scene has it yet.
class ImageSpriteAnimator : public engine::Component {  // shows pictures in turn
  CLASS(ImageSpriteAnimator, engine::Component)
 public:
  void StartAnimation();
  void StopAnimation() { _cts.Cancel(); }

 protected:
  void OnEnable() override { StartAnimation(); }
  void OnDisable() override { StopAnimation(); }

 private:
  engine::Task<void> Animate(engine::CancelToken token);
  engine::Ref<engine::ui::Image> _image;
  std::vector<std::string> _sprites;
  Drav::RangeValidationAttribute<float, 0.01> _delayBetweenChange = 0.1f;
  size_t _currentIndexSprite = 0;  // it goes on from there when it is switched on again
  engine::CancelSource _cts;
};

}  // namespace Kelto::Utils

namespace Drav::UI {

// Ready, but no scene has it yet.
class ImageFrameAnimator : public engine::Component {
  CLASS(ImageFrameAnimator, engine::Component)
 public:
  void Play();
  void Stop();

 protected:
  void OnEnable() override;

 private:
  engine::Routine Run();
  engine::Ref<engine::ui::Image> m_Target;
  bool m_PlayOnEnable = true;
  std::vector<engine::ui::Picture> m_Sprites;
  float m_FrameRate = 0.1f;  // seconds a picture
  int m_CurrentFrame = 0;
  engine::RoutineHandle m_Steprun;
};

// Ready, but no scene has it yet.
class LoadingTextAnimator : public engine::Component {
  CLASS(LoadingTextAnimator, engine::Component)
 public:
  void Play(bool force = false);
  void Stop();
  void SetLocalizationKey(std::string key);

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  engine::Routine Run();
  engine::Ref<engine::ui::Text> m_Target;
  std::string m_key_Localization = "key_loading";
  bool m_PlayOnEnable = true, m_IsRunning = false;
  float m_FrameRate = 0.5f;  // seconds a dot
  int m_CurrentIndex = 0;
  engine::RoutineHandle m_Steprun;
  engine::Connection m_LanguageChanged;
};

// Counts from one number to another. The owner runs the routine on one of its components.
class AnimatorNumber {
 public:
  int TargetNumber = 0, CurrentNumber = 0, PreviousNumber = 0;
  engine::Event<int> OnChangeNumber;
  engine::Routine Animation(engine::ui::Text* text, int currentNumber, int targetNumber, float duration,
                            std::string format);
  engine::Routine Animation(int currentNumber, int targetNumber, float duration);

 private:
  int Step(float t);
};

}  // namespace Drav::UI
