/*
 * Draws the state of the networker in a debug window, with more lines the higher the mode. Enable
 * finds or makes the single instance and keeps it through scene changes; NetworkerHost calls it
 * when it is created. DrawDebug reads everything afresh and stops at the first thing that is
 * lacking, be it client or room.
 */
#include "level/room/multipayer_debug_info.h"

#include "net/rooms/client/networker.h"

namespace Multiplayer::DebugScripts {

DESCRIBE(MultipayerDebugInfo) { FIELDS(m_ShowInStart, m_Mode); }

void MultipayerDebugInfo::Enable() {
  MultipayerDebugInfo& info = GetOrCreateInstance();
  info.Object().SetActive(true);
  info.SetDontDestroyOnLoad();
}
void MultipayerDebugInfo::DisableAndDestroy() {
  // Instance() rather than GetOrCreateInstance(), so that no window is made just to be destroyed.
  if (MultipayerDebugInfo* info = Instance()) engine::world.Destroy(&info->Object());
}

void MultipayerDebugInfo::OnStart() {
  if (m_ShowInStart) Enable();
}

void MultipayerDebugInfo::DrawDebug(engine::DebugGui& gui) {
  auto& net = Drav::Multiplayer::Bootstrap::Networker::Instance();
  if (!net.Client) return gui.Label("not connected");
  const auto& client = *net.Client;
  gui.Label("{}, tick {}", engine::EnumText(client.ClientState), net.ServerTick());
  gui.Label("waiting: {} in, {} out", net.ClientNetworkPeer.Incoming(), net.ClientNetworkPeer.Outgoing());
  if (m_Mode == DebugMode::Mini) return;
  gui.Label("lobby: {}", client.InLobby() ? client.CurrentLobby->Name : "none");
  // CurrentRoom is read only below this test.
  if (!client.InRoom()) return;
  gui.Label("room: {}, {} objects", client.CurrentRoom->Name, net.RoomController.RoomObjectViews().size());
  if (m_Mode == DebugMode::Normal) return;
  for (const auto& player : client.CurrentRoom->Players) gui.Label("  {}", player->Name);
}

}  // namespace Multiplayer::DebugScripts
