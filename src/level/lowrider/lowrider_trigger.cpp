#include "level/lowrider/lowrider_trigger.h"

#include "level/ui/ui_manager.h"
#include "platform/statwell.h"

namespace Drav::Gameplay::LowriderGame {

using Gameplay::UI::ButtonKey;
using Gameplay::UI::UiManager;

DESCRIBE(LowriderTrigger) {}

bool LowriderTrigger::PrepareInteraction(engine::Collider&) {
  return EntryPoint::Get<UiManager>() && UiManager::Lowrider();
}
Kelto::InteractionSystem::InteractionData LowriderTrigger::Interact(engine::Collider&, bool) {
  auto* hud = EntryPoint::Get<UiManager>();
  if (!hud || !UiManager::Lowrider()) return {false, true};
  hud->Click(ButtonKey::LowriderGame);
  bool playing = UiManager::IsLowriderPlaying();
  if (playing) StatwellSender::SendEvent("lowride_bridge");
  return {playing, playing};
}

}  // namespace Drav::Gameplay::LowriderGame
