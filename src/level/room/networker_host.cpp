/*
 * Drives the one Networker from the engine's loop. OnCreate connects it to the transport, the
 * player's name, and the pause, focus and quit events of the application. After that, messages are
 * received in physics steps and updates, dispatched in one of two places depending on the time
 * scale, and sent at the end of the frame. Two Absence counters decide when a player has been away
 * for too long.
 */
#include "level/room/networker_host.h"

#include "app/services.h"
#include "data/player_data.h"
#include "engine/core/reset.h"
#include "engine/platform/application.h"
#include "foundation/utility.h"
#include "level/room/multipayer_debug_info.h"
#include "net/service/network_config.h"
#include "social/clans/nickname_manager.h"

namespace Drav::Multiplayer::Bootstrap {

DESCRIBE(NetworkerHost) {
  FIELDS(m_ConnectedOnAwake);
  d.Order(-1000);
}

static engine::Task<std::unique_ptr<engine::ClientTransport>> ConnectToRegion() {
  std::string url = co_await NetwotkConfig::Current().GetRoomsUrl();
  // Without an address there is no transport: the caller gets null.
  co_return url.empty() ? nullptr : engine::ConnectTo(url);
}

static bool DispatchesInPhysicsSteps() {
  // OnPhysicsStep and OnLateUpdate both ask this, with opposite answers, so dispatching moves to
  // the late update when time runs too slowly for physics steps to keep up with it.
  return engine::loop.Time.Scale > Client::ClientNetworkPeer::MinimalTimeScaleToDispatchInFixedUpdate;
}

engine::Task<void> NetworkerHost::ConnectAsync() {
  using Data::PlayerData;
  const std::string login = PlayerData::GetUserIdentifier();
  const Common::ConnectionOptions options{.UserId = login.empty() ? "" : Common::RoomUserId(login),
                                          .ExtId = PlayerData::GetUserExtId(),
                                          .NickName = PlayerData::GetNickName(),
                                          .ChatUserId = login};
  co_await Networker::Instance().ConnectClientWitthOptionsAsync(options);
}

static const engine::AtReset s_AtReset{[] { Networker::Instance().AppQuits = false; }};

void NetworkerHost::OnCreate() {
  // A surplus host must return before it subscribes, or each event would be handled twice.
  if (RemoveIfSurplus()) return;
  SetDontDestroyOnLoad();
  ::Multiplayer::DebugScripts::MultipayerDebugInfo::Enable();
  Networker& net = Networker::Instance();
  net.OpenTransport = ConnectToRegion;
  net.ClientRoomEvents.OnNotification.Add(this, [](const std::string& text, const std::string& additional) {
    services.ShowToast(additional.empty() ? text : text + "\n" + additional, 2);
  });
  Data::PlayerData::OnNickNameChanged.Add(this, [](const std::string& name) {
    if (auto& client = Networker::Instance().Client) client->LocalPlayer->SetName(name);
  });
  engine::application.OnPauseChanged.Add(this, &NetworkerHost::SetAppPause);
  engine::application.OnFocusChanged.Add(this, [this](bool focused) { SetAppOutOfFocus(!focused); });
  engine::world.OnQuit.Add(this, [] {
    // Set before the disconnect, so that whatever the disconnect sets off can already see it. The
    // cause ApplicationQuit also keeps DisconectHandlerModule from showing its panel.
    Networker::Instance().AppQuits = true;
    Networker::Instance().Disconect(DisconnectCause::ApplicationQuit);
  });
  if (m_ConnectedOnAwake) ConnectAsync().Detach();
}

void NetworkerHost::OnPhysicsStep() {
  Networker::Instance().Receive();
  if (DispatchesInPhysicsSteps()) Networker::Instance().Dispatch();
}

// Sets the name over the player's car, with his gang's tag and his colour. These may change while he drives.
static void UpdateModifiedName(Client::PlayerClientView& player) {
  const std::string name = Kelto::Nickname::NicknameManager::GetClientModifiedNickname();
  if (!name.empty() && name != player.ModifiedName) player.SetModifiedName(name);
}

void NetworkerHost::OnUpdate() {
  Networker& net = Networker::Instance();
  net.Receive();  // no physics steps run while the game is paused
  const NetwotkConfig& config = NetwotkConfig::Current();
  // Both counters have to be measured in each frame, because Measure also clears an absence that
  // has ended. std::max evaluates both, which a short-circuiting test wouldn't. With 40 seconds
  // paused, 10 unfocused and a limit of 30, the player counts as away.
  bool away = std::max(m_Paused.Measure(), m_Unfocused.Measure()) > config.GetDisconnectOnLoseFocusTimeout();
  if (away && config.DisconnectOnLoseFocus() && net.IsConnected()) net.Disconect(DisconnectCause::UnknownClientError);
  if (net.Client && net.Client->InRoom() && Utility::IsCooldownPassed("MODIFIED_NAME", 1, false))
    UpdateModifiedName(*net.Client->LocalPlayer);
}

void NetworkerHost::OnLateUpdate() {
  // Dispatched before Send, so what the handlers want to send can go out in the same frame.
  if (!DispatchesInPhysicsSteps()) Networker::Instance().Dispatch();
  Networker::Instance().Send();
}

void NetworkerHost::Absence::Set(bool away) {
  m_Lasts = away;
  // A repeated Set(true) keeps the earlier start. Set(false) leaves m_Since alone, so that Measure
  // can still report the absence.
  if (away && m_Since < 0) m_Since = engine::loop.Time.Real;
}

double NetworkerHost::Absence::Measure() {
  const double seconds = m_Since < 0 ? 0 : engine::loop.Time.Real - m_Since;
  // Cleared only after the seconds were taken. Away at 100 and back at 160, the next call at 160
  // returns 60 and the one after it 0.
  if (!m_Lasts) m_Since = -1;
  return seconds;
}

}  // namespace Drav::Multiplayer::Bootstrap
