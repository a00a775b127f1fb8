#pragma once
// An object that exists once in a room and has a copy on each member's client: who owns it, which of its components
// send their state, and how its owner calls their functions on the copies.
#include "engine/scene/content.h"
#include "engine/scene/scene.h"
#include "net/rooms/client/client_views.h"
#include "net/rooms/client/network_rpc.h"

namespace Drav::Multiplayer::Common::Rooms {

struct INetworkSerialize {
  virtual ~INetworkSerialize() = default;
  virtual void Serialize(NetworkStream& stream) = 0;  // writes or reads, as the stream says
};

}  // namespace Drav::Multiplayer::Common::Rooms

namespace Drav::Multiplayer::Client {
namespace Rooms {
class RoomMamager;
}

enum class RPCTarget : int32_t { All, Others };  // All: the caller, too

namespace Gameplay::Room {

using Common::Rooms::INetworkSerialize;

class RoomObjectView : public engine::Component {
  CLASS(RoomObjectView, engine::Component)
 public:
  // Once, by the room manager that made the object.
  void Initialize(int32_t viewId, std::string_view userId, ObjectSourceData source, PlayerPointer owner,
                  Client::Rooms::RoomMamager& roomMamager);

  int32_t ViewId() const { return m_ViewId; }
  bool IsMine() const { return m_IsMine; }
  bool IsInitialized() const { return m_RoomMamager != nullptr; }
  const PlayerPointer& Owner() const { return m_Owner; }
  const std::string& BufferedKey() const { return m_Source.BufferedKey; }
  const std::string& Path() const { return m_Source.Path; }  // of its template
  Client::Rooms::RoomMamager* RoomController() const { return m_RoomMamager; }

  std::vector<engine::Ref<engine::Component>> ObservedComponents;  // in the order of the stream
  engine::Event<RoomObjectView&> OnDestroyObject;                  // for whatever reason

  // Calls this function on the copies of this object. Only the owner's calls arrive.
  void RPC(std::string_view methodName, RPCTarget target, std::vector<Value> parameters = {});
  void DestroyRoomObject();  // for everybody in the room; only its owner may
  void SerializeView(Common::NetworkStream& stream);
  void DeserializeView(Common::NetworkStream& stream);
  Common::RoomObjectClientInfo ToClientInfo() const { return {0, m_ViewId, m_Owner ? m_Owner->UserId : ""}; }
  std::string ToDebugString() const;

 protected:
  void OnDestroy() override;

 private:
  bool Exchange(Common::NetworkStream& stream, size_t count);  // writes or reads the first `count` components

  int32_t m_ViewId = 0;
  bool m_IsMine = false, m_HasWarned = false;
  PlayerPointer m_Owner;
  ObjectSourceData m_Source;
  Client::Rooms::RoomMamager* m_RoomMamager = nullptr;
};

}  // namespace Gameplay::Room
using Gameplay::Room::RoomObjectView;

}  // namespace Drav::Multiplayer::Client
