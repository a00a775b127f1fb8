/*
 * A view ties a scene object to its id, its owner and the room manager, and moves the state of its
 * observed components through a stream. Calls and destruction are passed on to the manager, which
 * Initialize must have set; before that they do nothing. Writing and reading share Exchange, so
 * both sides handle the components in the same order.
 */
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
  // This pointer is also the mark of an initialized view, so a second call returns at the top and
  // can't change the owner or the id.
  m_RoomMamager = &roomMamager;
  // The parameter was moved from above, so the test has to use the member.
  m_IsMine = m_Owner && *m_Owner && m_Owner->UserId == userId;
}

void RoomObjectView::RPC(std::string_view methodName, RPCTarget target, std::vector<Value> parameters) {
  if (m_RoomMamager) m_RoomMamager->RPC(*this, methodName, target, std::move(parameters));
}
void RoomObjectView::DestroyRoomObject() {
  if (m_RoomMamager) m_RoomMamager->DestroyRoomObjectView(*this, false);
}
void RoomObjectView::OnDestroy() { OnDestroyObject(*this); }

// Stops if a component is gone. The stream has no marks between components, so the values of the others would shift.
bool RoomObjectView::Exchange(Common::NetworkStream& stream, size_t count) {
  // All parts are collected before the first is serialized, so a missing one is noticed while the
  // stream is still untouched.
  std::vector<INetworkSerialize*> parts;
  for (auto& component : ObservedComponents) {
    auto* part = dynamic_cast<INetworkSerialize*>(component.get());
    if (component && !part)
      NetworkLogger::LogErrorFormat(Object().Name, "Observed scripts have to implement INetworkSerialize. {} does not.",
                                    component->Type().Name);
    if (!part) return false;
    parts.push_back(part);
  }
  // With 3 components here, a count of 5 gives 3 parts and a count of 2 gives the first 2.
  parts.resize(std::min(parts.size(), count));
  for (INetworkSerialize* part : parts) part->Serialize(stream);
  return true;
}

void RoomObjectView::SerializeView(Common::NetworkStream& stream) {
  if (ObservedComponents.empty()) return;
  stream.WriteNext(int32_t(ObservedComponents.size()));
  // Clearing also removes the count just written, which would otherwise promise parts that don't
  // follow.
  if (!Exchange(stream, ObservedComponents.size())) stream.Clear();
}

// Another version of the game may send more or fewer parts. What both know comes first.
void RoomObjectView::DeserializeView(Common::NetworkStream& stream) {
  if (ObservedComponents.empty()) return;
  auto note = [this](std::string_view what) {
    // One warning per object is enough, as state keeps arriving and each update would repeat it.
    if (!std::exchange(m_HasWarned, true))
      NetworkLogger::LogWarning("[DeserializeView] '{}' of {} comes from another version of the game: {}",
                                Object().Name, m_Owner ? m_Owner->Name : "", what);
  };
  try {
    const int32_t count = stream.ReadNext<int32_t>(), known = int32_t(ObservedComponents.size());
    // A negative count from the stream is read as 0, because as a size_t it would become huge and
    // let every part read.
    Exchange(stream, size_t(std::max(count, 0)));
    if (count != known)
      note(fmt::format("it sends {} parts of its state, and this one knows {}", count, known));
    else if (stream.Position() < stream.Length())
      note(fmt::format("{} values of its state are unknown here", stream.Length() - stream.Position()));
  } catch (const std::exception& error) {
    // The error stops here, so the manager's loop goes on to the other objects. Parts read before
    // it keep their new values.
    note(error.what());
  }
}

std::string RoomObjectView::ToDebugString() const {
  return fmt::format("ViewId: {}\nIsInitialized: {}\nIsMide: {}\nOwner: {}", m_ViewId, IsInitialized(), m_IsMine,
                     m_Owner ? m_Owner->ToDebugString() : "");
}

}  // namespace Drav::Multiplayer::Client::Gameplay::Room
