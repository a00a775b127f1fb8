/*
 * Describes two components that work on a skeleton graphic, one of which hides its listed slots
 * once, when it starts.
 */
#include "foundation/ui/skeleton_helper.h"

namespace Kelto::Utils {

DESCRIBE(SkeletonAnimationLauncherEditor) {
  FIELDS(_skeletonGraphic, _animationName);
  METHOD(PlayAnimation);
}
DESCRIBE(SkeletonSlotsDisabler) { FIELDS(_skeletonGraphic, _slotsDisabled); }

void SkeletonSlotsDisabler::OnStart() {
  for (const std::string& slot : _slotsDisabled) _skeletonGraphic->SetSlotVisible(slot, false);
}

}  // namespace Kelto::Utils
