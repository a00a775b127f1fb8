/*
 * Answers a lost connection with a panel whose callback takes the player out of the room. The
 * module subscribes while the room is being set up; each disconnect other than the quitting of the
 * game then starts a detached Tell. After its wait, Tell asks the room manager whether there is
 * still somebody to inform.
 */
#include "level/room/disconect_handler_module.h"

#include "app/loader.h"
#include "app/panels/disconect_panel.h"
#include "engine/text/localization.h"

namespace Drav::Gameplay::Multiplayer {

using Drav::Multiplayer::DisconnectCause;

DESCRIBE(DisconectHandlerModule) {}

engine::Task<void> DisconectHandlerModule::InitializeAsync(LevelRoomManager& manager) {
  m_LevelRoomManager = manager;
  manager.Net().ClientNetworkEvents.OnDisconnected.Add(this, &DisconectHandlerModule::Disconnected);
  co_return;
}

void DisconectHandlerModule::Disconnected(DisconnectCause cause) {
  if (cause != DisconnectCause::ApplicationQuit) Tell(cause).Detach();
}

// Waits until a load has ended. A player who is leaving already, or whose room failed to load, is told elsewhere.
engine::Task<void> DisconectHandlerModule::Tell(DisconnectCause cause) {
  co_await engine::Until([] { return !Loader::Instance().IsLoading(); });
  if (!m_LevelRoomManager->IsPlayerStaying()) co_return;
  // The callback runs later, when the level and this component may be gone, so it holds a Ref and
  // tests it instead of using a bare this.
  UI::DisconectingHandler::ShowPanel(UI::DisconectingHandler::Reason(cause), engine::Translate("key_garage"),
                                     [self = engine::Ref(this)] {
                                       if (self) self->ExitToGarage();
                                     });
}
void DisconectHandlerModule::ExitToGarage() { m_LevelRoomManager->LeaveRoom(true, true); }

}  // namespace Drav::Gameplay::Multiplayer
