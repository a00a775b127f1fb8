// The chat and the gangs, which belong to every scene but to none of their contents.
#include "app/services.h"
#include "client/connect.h"
#include "engine/scene/content.h"
#include "engine/text/localization.h"
#include "garage/ui_garage_controller.h"
#include "level/level_manager.h"
#include "platform/statwell.h"
#include "social/chat/chat_module.h"
#include "social/chat/people_modules.h"
#include "social/chat_initializer.h"
#include "social/clans/clan_manager.h"

namespace Drav {

static engine::Task<void> ConnectChat(float timeout) {
  co_await Chat::ChatInitializer::Instance().TryConnectWithRegionConector(timeout);
}

// The player is in the garage.
static void LeaveLocalChatRoom() {
  using TesselChat::ChatModule, TesselChat::ChatRoom;
  if (auto* module = TesselChat::Chat::TryGetModule<ChatModule>()) module->SetLocalRoom(ChatRoom::None()).Detach();
  if (TesselChat::Chat::UserManager) TesselChat::Chat::UserManager->ChangeUserLocation({"$GARAGE$"}).Detach();
}

void FillSocialHooks() {
  services.ConnectChat = ConnectChat;
  services.LeaveLocalChatRoom = LeaveLocalChatRoom;
  Connections::RegionConnector::ChatConnector = [] { return &Chat::ChatInitializer::Instance(); };
}

void ListenInChat(engine::Connections& connections) {
  connections += TesselChat::Chat::OnBanned.Add([isTold = false]() mutable {
    if (!std::exchange(isTold, true))
      services.ShowInformation(engine::Translate("chat_banned"), engine::Translate("key_ok"), [] {});
  });
  connections += TesselChat::BlacklistModule::OnIgnoreAdd.Add([] { StatwellSender::SendEvent("ignore_add"); });
  connections += engine::content.OnSceneLoaded.Add([](const std::string&) {
    if (engine::world.FindFirst<Garage::UI::UiGarageController>()) engine::content.New("chat/garage");
    if (engine::world.FindFirst<LevelManager>()) engine::content.New("chat/level");
    Clans::ClanManager::GetOrCreateInstance();
  });
}

}  // namespace Drav
