#pragma once
// Keeps the properties of the local player, of the other players and of the room in step with the server, from the
// entry into a room until they are destroyed. Changes made here are sent; what the server sends is merged quietly, so
// that nothing goes in circles. Of the room's properties, the server accepts only the players' scores.
#include "net/rooms/client/networker.h"

namespace Drav::Multiplayer::Client {

class LocalPlayerSync {
 public:
  explicit LocalPlayerSync(Networker& networker);  // also asks for everything that is in the room already

 private:
  Networker& m_Networker;
  PlayerPointer m_LocalPlayer;
  engine::Connections m_Connections;
};

class LocalRoomSync {
 public:
  explicit LocalRoomSync(Networker& networker);

 private:
  void TakeOver(const PropertyContainer& properties);

  Networker& m_Networker;
  std::shared_ptr<RoomClientView> m_Room;
  Hashtables::PropertyMap m_OfServer;  // as it told them last
  engine::Connections m_Connections;
};

}  // namespace Drav::Multiplayer::Client
