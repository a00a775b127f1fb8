/*
 * Property changes pass both ways here, through handlers that the two constructors attach. A
 * change made locally goes to the networker, and one from the server is merged into the local
 * view; both are then reported through ClientRoomEvents, so listeners need not know where a change
 * began. One class serves the local player, the other the room and its other members.
 */
#include "net/rooms/client/property_sync.h"

namespace Drav::Multiplayer::Client {

LocalPlayerSync::LocalPlayerSync(Networker& networker)
    : m_Networker(networker), m_LocalPlayer(networker.Client->LocalPlayer) {
  m_Connections += m_LocalPlayer->CustomProperties.OnPropertiesChanged.Add([this](PropertyContainer& properties) {
    if (!m_Networker.IsConnected() || !*m_LocalPlayer) return;
    m_Networker.SendPlayerProperies(properties);
    m_Networker.ClientRoomEvents.OnRoomPlayerPropertiesChanged(*m_LocalPlayer);
  });
  m_Connections += m_Networker.ClientEvents.OnInPlayingRoomPlayerProperiesChanged.Add(
      [this](const std::string& userId, const PropertyContainer& properties) {
        if (!m_Networker.IsConnected() || userId != m_LocalPlayer->UserId) return;
        m_LocalPlayer->SyncByProperties(properties, false, false);
        m_Networker.ClientRoomEvents.OnRoomPlayerPropertiesChanged(*m_LocalPlayer);
      });
  // This comes last, so that the handler above is already attached when the answers arrive.
  m_Networker.GetBufferedCommands();
}

LocalRoomSync::LocalRoomSync(Networker& networker)
    : m_Networker(networker), m_Room(networker.Client->CurrentRoom), m_OfServer(m_Room->CustomProperties.Properties()) {
  m_Connections += m_Room->CustomProperties.OnPropertiesChanged.Add([this](PropertyContainer& properties) {
    // The sync stays with the room it was made for, so a late change to a former room is not sent
    // to the next one.
    if (!m_Networker.IsConnected() || m_Networker.Client->CurrentRoom != m_Room) return;
    Hashtables::PropertyMap own;  // without the others' changes, which came from the server
    // If the server last sent a=1 and b=2, and b is now 3, only b=3 goes out. Sending does not
    // update m_OfServer, so b counts as own until the server sends it back.
    for (const auto& [key, value] : properties.Properties())
      if (const Value* known = m_OfServer.Find(key); !known || !known->IsSame(value)) own[key] = value;
    if (!own.Empty()) m_Networker.SendRoomProperies(own);
    m_Networker.ClientRoomEvents.OnRoomPropertiesChanged(properties);
  });
  m_Connections +=
      m_Networker.ClientEvents.OnInPlayingRoomPropertiesChanged.Add([this](const PropertyContainer& properties) {
        if (!m_Networker.IsConnected() || !*m_Room) return;
        TakeOver(properties);
        m_Networker.ClientRoomEvents.OnRoomPropertiesChanged(properties);
      });
  m_Connections += m_Networker.ClientEvents.OnInPlayingRoomPlayerProperiesChanged.Add(
      [this](const std::string& userId, const PropertyContainer& properties) {
        if (!m_Networker.IsConnected() || m_Networker.Client->LocalPlayer->UserId == userId) return;
        PlayerPointer player = m_Room->TryGetPlayerByUserId(userId);
        if (!player) return;
        player->SyncByProperties(properties, true, false);  // the list is complete, so missing ones were removed
        m_Networker.ClientRoomEvents.OnRoomPlayerPropertiesChanged(*player);
      });
}

// Also removes the properties that the server has dropped. Otherwise this client would send them all back.
void LocalRoomSync::TakeOver(const PropertyContainer& properties) {
  Hashtables::PropertyMap changes = properties.Properties();
  // The loop runs over the former list while m_OfServer already holds the new one. With a and b
  // before and only a now, b gets an empty value in the changes. A property that the server never
  // sent is in neither list and stays untouched.
  for (const auto& [key, value] : std::exchange(m_OfServer, changes))
    if (!changes.Contains(key)) changes[key] = Value();
  m_Room->CustomProperties.Merge(changes, false, false);
}

}  // namespace Drav::Multiplayer::Client
