// The chat and the gangs, which belong to every scene but to none of their contents.
#include "client/client.h"
#include "engine/scene/content.h"
#include "garage/ui_garage_controller.h"
#include "level/level_manager.h"
#include "platform/statwell.h"
#include "social/chat/people_modules.h"
#include "social/clans/clan_manager.h"

namespace Drav {

void ConnectSocial() {
  TesselChat::BlacklistModule::OnIgnoreAdd.Add([] { StatwellSender::SendEvent("ignore_add"); });
  engine::content.OnSceneLoaded.Add([](const std::string&) {
    if (engine::world.FindFirst<Garage::UI::UiGarageController>()) engine::content.New("chat/garage");
    if (engine::world.FindFirst<LevelManager>()) engine::content.New("chat/level");
    Clans::ClanManager::GetOrCreateInstance();
  });
}

}  // namespace Drav
