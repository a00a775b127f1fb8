#pragma once
// The objects of the room that this client is in: made when the server announces them, fed with the state that their
// owners send, and gone when they or the room are gone.
#include "engine/loop/task.h"
#include "net/rooms/client/room_object_view.h"

namespace Drav::Multiplayer::Bootstrap {
class Networker;
}

namespace Drav::Multiplayer::Client::Rooms {

struct ResponceInstantiateRoomObject {
  engine::Ref<Gameplay::Room::RoomObjectView> RoomObjectView;
  ServerResponse Response;
  std::string ToStringDebug() const;
};
struct ResponseClientLobbyView {
  std::optional<Lobbies::LobbyClientView> LobbyClientView;
  ServerResponse Response;
  std::string ToStringDebug() const;
};
struct ResponseClientPlayerView {
  PlayerPointer PlayerClientView;
  ServerResponse Response;
  std::string ToStringDebug() const;
};
struct ResponseClientRoomView {
  const Rooms::RoomClientView* RoomClientView = nullptr;
  ServerResponse Response;
  std::string ToDebugString() const;
};
struct ResponsePropertyContainers {
  std::vector<PropertyContainer> Containers;
  ServerResponse Response;
};
struct ResponsePropertyContainer {
  PropertyContainer Container;
  ServerResponse Response;
};

class RoomMamager {
 public:
  using View = Gameplay::Room::RoomObjectView;
  explicit RoomMamager(Bootstrap::Networker& networker) : m_Networker(networker) {}
  Bootstrap::Networker& GetNetworker() const { return m_Networker; }

  const std::map<int32_t, engine::Ref<View>>& RoomObjectViews() const { return m_RoomObjectViews; }
  View* TryGetRoomObjectViewByViewId(int32_t viewId) const;

  // Asks the server for an object that everybody in the room sees.
  engine::Task<ResponceInstantiateRoomObject> InstantiateRoomObjectAsync(ObjectSourceData data, engine::Vec3 position,
                                                                         engine::Quat rotation);
  // Handles the server's news about the room's objects.
  void CmdClientRoomEventObjectInstantiate(const RoomObjectServerInfo& object);
  void CmdClientRoomEventObjectDestroy(int32_t viewId);
  void CmdClientRoomObjectStream(const std::vector<SerializeViewData>& viewData);
  void CmdClientRoomEventRPC(std::span<const uint8_t> rpcData);

  void RPC(View& view, std::string_view methodName, RPCTarget target, std::vector<Value> parameters);
  void ExecuteRpc(const RpcData& rpcData);
  void DestroyRoomObjectView(View& view, bool localOnly);  // not localOnly: for everybody, if it is the player's own
  void DestroyAll();                                       // the room is left

 private:
  ResponceInstantiateRoomObject LoacalInstantiateRoomObjectAsync(PlayerPointer owner,
                                                                 const RoomObjectServerInfo& object);
  void DestroyEarlierObject(const PlayerClientView& owner, const std::string& path);

  Bootstrap::Networker& m_Networker;
  std::map<int32_t, engine::Ref<View>> m_RoomObjectViews;
  std::map<int32_t, ResponceInstantiateRoomObject>
      m_WaitingInstantiateIds;  // by instantiate id; Code None: no answer yet
  Common::NetworkStream StreamRead{false};
};

}  // namespace Drav::Multiplayer::Client::Rooms
