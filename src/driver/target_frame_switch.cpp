#include "driver/target_frame_switch.h"

#include "engine/input/display.h"
#include "foundation/game_settings.h"

namespace Kiv {

using namespace engine;
DESCRIBE(TargetFrameSwitch) {
  FIELD(CurrentFpsText);
  METHOD(Switch);
}

void TargetFrameSwitch::OnStart() { Set(GameSettings::IsMobilePlatform() ? 30 : 60); }
void TargetFrameSwitch::Switch() { Set(display.TargetFrameRate == 60 ? 30 : 60); }
void TargetFrameSwitch::Set(int rate) {
  display.TargetFrameRate = rate;
  CurrentFpsText->ShowPlain(fmt::format("Max FPS: {}", rate));
}

}  // namespace Kiv
