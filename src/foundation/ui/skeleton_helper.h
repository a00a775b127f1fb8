#pragma once
// Shows a moment of a 2D figure's animation, and hides parts of the figure.
#include "engine/ui/skeleton.h"

namespace Kelto::Utils {

struct SkeletonHelper {  // an unknown animation changes nothing
  static void ApplyAnimationAtNormalizedTime(engine::ui::SkeletonGraphic& component, const std::string& animationName,
                                             float normalizedTime) {
    component.ApplyAt(animationName, normalizedTime);
  }
};

// Ready, but no scene has it yet.
class SkeletonAnimationLauncherEditor : public engine::Component {
  CLASS(SkeletonAnimationLauncherEditor, engine::Component)
 public:
  void PlayAnimation() { _skeletonGraphic->SetAnimation(_animationName); }
  void SetAnimationTime(float normalizedTime) {
    SkeletonHelper::ApplyAnimationAtNormalizedTime(*_skeletonGraphic, _animationName, normalizedTime);
  }

 private:
  engine::Ref<engine::ui::SkeletonGraphic> _skeletonGraphic;
  std::string _animationName;
};

// Ready, but no scene has it yet.
class SkeletonSlotsDisabler : public engine::Component {
  CLASS(SkeletonSlotsDisabler, engine::Component)
 protected:
  void OnStart() override;

 private:
  engine::Ref<engine::ui::SkeletonGraphic> _skeletonGraphic;
  std::vector<std::string> _slotsDisabled;
};

}  // namespace Kelto::Utils
