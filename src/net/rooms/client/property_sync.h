#pragma once
// These classes keep the properties of the room and of its players the same on the client and on the server. They send
// what changes here. What the server sends is merged without an event, or they would send it back. Of the room's
// properties, the server accepts only the players' scores.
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
  Hashtables::PropertyMap m_OfServer;  // the room's properties as the server sent them last
  engine::Connections m_Connections;
};

}  // namespace Drav::Multiplayer::Client
