#include "level/lowrider/lowrider_trigger.h"

#include "level/ui/ui_manager.h"
#include "platform/statwell.h"

namespace Drav::Gameplay::LowriderGame {

using Gameplay::UI::ButtonKey;
using Gameplay::UI::UiManager;

DESCRIBE(LowriderTrigger) {}

bool LowriderTrigger::PrepareInteraction(engine::Collider&) { return UiManager::Lowrider(); }
Kelto::InteractionSystem::InteractionData LowriderTrigger::Interact(engine::Collider&, bool) {
  engine::Ref(EntryPoint::Get<UiManager>())->Click(ButtonKey::LowriderGame);
  bool playing = UiManager::IsLowriderPlaying();
  if (playing) StatwellSender::SendEvent("lowride_bridge");
  return {playing, playing};
}

}  // namespace Drav::Gameplay::LowriderGame
