#include "net/rooms/client/room_object_view.h"

#include "net/rooms/client/room_manager.h"

namespace Drav::Multiplayer::Client::Gameplay::Room {

DESCRIBE(RoomObjectView) { FIELDS(ObservedComponents); }

void RoomObjectView::Initialize(int32_t viewId, std::string_view userId, ObjectSourceData source, PlayerPointer owner,
                                Client::Rooms::RoomMamager& roomMamager) {
  if (IsInitialized()) return;
  m_ViewId = viewId;
  m_Owner = std::move(owner);
  m_Source = std::move(source);
  m_RoomMamager = &roomMamager;
  m_IsMine = m_Owner && *m_Owner && m_Owner->UserId == userId;
}

void RoomObjectView::RPC(std::string_view methodName, RPCTarget target, std::vector<Value> parameters) {
  if (m_RoomMamager) m_RoomMamager->RPC(*this, methodName, target, std::move(parameters));
}
void RoomObjectView::DestroyRoomObject() {
  if (m_RoomMamager) m_RoomMamager->DestroyRoomObjectView(*this, false);
}
void RoomObjectView::OnDestroy() { OnDestroyObject(*this); }

// The stream has no marks between the components, so one that is gone would shift the values of all others.
bool RoomObjectView::Exchange(Common::NetworkStream& stream) {
  std::vector<INetworkSerialize*> parts;
  for (auto& component : ObservedComponents) {
    auto* part = dynamic_cast<INetworkSerialize*>(component.get());
    if (component && !part)
      NetworkLogger::LogErrorFormat(Object().Name, "Observed scripts have to implement INetworkSerialize. {} does not.",
                                    component->Type().Name);
    if (!part) return false;
    parts.push_back(part);
  }
  for (INetworkSerialize* part : parts) part->Serialize(stream);
  return true;
}

void RoomObjectView::SerializeView(Common::NetworkStream& stream) {
  if (ObservedComponents.empty()) return;
  stream.WriteNext(int32_t(ObservedComponents.size()));
  if (!Exchange(stream)) stream.Clear();
}

void RoomObjectView::DeserializeView(Common::NetworkStream& stream) {
  if (ObservedComponents.empty()) return;
  try {
    if (stream.ReadNext<int32_t>() == int32_t(ObservedComponents.size())) Exchange(stream);
  } catch (const std::exception& error) {
    NetworkLogger::LogError("[DeserializeView] Failed to deserialize ViewId: {}, Exception: {}", m_ViewId,
                            error.what());
  }
}

std::string RoomObjectView::ToDebugString() const {
  return fmt::format("ViewId: {}\nIsInitialized: {}\nIsMide: {}\nOwner: {}", m_ViewId, IsInitialized(), m_IsMine,
                     m_Owner ? m_Owner->ToDebugString() : "");
}

}  // namespace Drav::Multiplayer::Client::Gameplay::Room
