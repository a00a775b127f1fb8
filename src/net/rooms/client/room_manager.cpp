/*
 * A table from view id to view holds the room's objects, and the server's commands are applied to
 * it. An object requested here is not built at once: the request waits under a random id until the
 * server announces the object, and the handler that also builds other players' objects hands over
 * the result. Streamed state and remote calls find their object by view id and are dropped if it
 * is absent. Whichever way an object goes, its table entry goes too, either here or through its
 * OnDestroyObject event.
 */
#include "net/rooms/client/room_manager.h"

#include "engine/core/random.h"
#include "net/rooms/client/networker.h"
#include "net/wire/binary_serializer.h"

namespace Drav::Multiplayer::Client::Rooms {

using Nox::Serialization::BinarySerializer;

RoomMamager::View* RoomMamager::TryGetRoomObjectViewByViewId(int32_t viewId) const {
  auto found = m_RoomObjectViews.find(viewId);
  return found == m_RoomObjectViews.end() ? nullptr : found->second.get();
}

// Sends the request, then sleeps until CmdClientRoomEventObjectInstantiate stores a result under
// the same instantiate id. The result may also be a failure, which ends the wait just as early.
engine::Task<ResponceInstantiateRoomObject> RoomMamager::InstantiateRoomObjectAsync(ObjectSourceData data,
                                                                                    engine::Vec3 position,
                                                                                    engine::Quat rotation) {
  constexpr double instantiateTimeout = 10;  // seconds
  int32_t instantiateId;
  // Draws again while the id belongs to another waiting request, because two requests with one id
  // would share an entry and the first to finish would erase it.
  do instantiateId = int32_t(engine::random.Next());
  while (m_WaitingInstantiateIds.contains(instantiateId));
  const std::string userId = m_Networker.Client->LocalPlayer->UserId;
  ResponceInstantiateRoomObject result{{}, ResponseCode::SendError};
  // The entry is made only after a successful send, so a refused request leaves nothing behind to
  // clean up.
  if (!m_Networker.ClientNetworkPeer.CmdRoomEventObjectInstantiate(userId, instantiateId, data, position, rotation))
    co_return result;
  m_WaitingInstantiateIds[instantiateId] = {};
  auto room = m_Networker.Client->CurrentRoom;
  co_await m_Networker.Answered(
      [&] {
        // A change of room also ends the wait, as the announcement belonged to the room that was
        // left.
        return m_WaitingInstantiateIds[instantiateId].Response.Code != ResponseCode::None ||
               m_Networker.Client->CurrentRoom != room;
      },
      instantiateTimeout, engine::Clock::Game);
  result = m_WaitingInstantiateIds[instantiateId];
  m_WaitingInstantiateIds.erase(instantiateId);
  // Code None means that no result was stored. The time-out, a lost connection and a change of
  // room all end up here and give the same ClientTimeout.
  if (!result.Response.IsOk && result.Response.Code == ResponseCode::None)
    result.Response = ResponseCode::ClientTimeout;
  // Whoever gets Ok can rely on a view being there when the task returns.
  if (result.Response.IsOk && !result.RoomObjectView) result.Response = ResponseCode::RoomObjectNotFound;
  co_return result;
}

void RoomMamager::CmdClientRoomEventObjectInstantiate(const RoomObjectServerInfo& object) {
  PlayerPointer owner = m_Networker.Client->CurrentRoom->TryGetPlayerByUserId(object.OwnerUserId);
  if (!owner)
    return NetworkLogger::LogError("CmdClientRoomEventObjectInstantiate, player {} not found", object.OwnerUserId);
  // The first copy stays as it is when an announcement is repeated. A second one would take over
  // its table entry and leave the first in the world, out of reach of commands.
  if (TryGetRoomObjectViewByViewId(object.ViewId))
    return NetworkLogger::LogWarning("CmdClientRoomEventObjectInstantiate, viewId {} already instantiated, ignoring..",
                                     object.ViewId);
  ResponceInstantiateRoomObject made = LoacalInstantiateRoomObjectAsync(owner, object);
  auto waiting = m_WaitingInstantiateIds.find(object.InstantiateId);
  // Each client draws its instantiate ids by itself, so another player's id may equal one that
  // waits here. Only an object of the local player may answer the request.
  if (waiting != m_WaitingInstantiateIds.end() && owner == m_Networker.Client->LocalPlayer) waiting->second = made;
}

ResponceInstantiateRoomObject RoomMamager::LoacalInstantiateRoomObjectAsync(PlayerPointer owner,
                                                                            const RoomObjectServerInfo& object) {
  const ObjectSourceData& source = object.SourceData;
  if (!source.IsValid()) return {{}, ResponseCode::DataNotValid};
  // The path comes from another player: it names a template for room objects, and never a file.
  const engine::SceneObject* prototype =
      engine::content.Has(source.Path) ? engine::content.FindTemplate(source.Path) : nullptr;
  if (!prototype || !prototype->Get<View>()) {
    NetworkLogger::LogError("[LoacalInstantiateRoomObjectAsync] No template for a room object: {}", source.Path);
    return {{}, ResponseCode::ProtoformNotFound};
  }
  // The earlier object goes only after the data and the template have passed their checks, so an
  // announcement that can't be carried out doesn't cost the player the object he has.
  DestroyEarlierObject(*owner, source.Path);
  engine::SceneObject& copy = engine::world.Instantiate(*prototype, object.StartedPosition, object.StartedRotation);
  View* view = copy.Get<View>();
  if (!view) return {{}, ResponseCode::RoomObjectNotFound};
  // The id passed is the local player's, not the owner's. The view compares the two to learn
  // whether it is the player's own.
  view->Initialize(object.ViewId, m_Networker.Client->LocalPlayer->UserId, source, std::move(owner), *this);
  m_RoomObjectViews[object.ViewId] = view;
  // This covers objects that are destroyed without DestroyRoomObjectView, for instance by the
  // scene. An entry that already holds another view under the same id must stay, hence the
  // comparison.
  view->OnDestroyObject.Add(&m_Networker, [this](View& gone) {
    auto found = m_RoomObjectViews.find(gone.ViewId());
    if (found != m_RoomObjectViews.end() && (!found->second || found->second == &gone)) m_RoomObjectViews.erase(found);
  });
  return {view, ResponseCode::Ok};
}

// A player has one car, and one of everything else.
void RoomMamager::DestroyEarlierObject(const PlayerClientView& owner, const std::string& path) {
  // The loop has to end with the first match, because DestroyRoomObjectView erases the entry that
  // the iterator stands on. The destruction is local, as every client that handles the
  // announcement does the same for itself.
  for (auto& [viewId, view] : m_RoomObjectViews)
    if (view && view->Owner()->UserId == owner.UserId && view->Path() == path)
      return DestroyRoomObjectView(*view, true);
}

void RoomMamager::CmdClientRoomEventObjectDestroy(int32_t viewId) {
  if (View* view = TryGetRoomObjectViewByViewId(viewId)) return DestroyRoomObjectView(*view, true);
  // This is no fault: a player who has just come may never have had the object.
  NETWORK_LOG("CmdClientRoomEventObjectDestroy, RoomObject ViewId:{} not found", viewId);
}

void RoomMamager::DestroyRoomObjectView(View& view, bool localOnly) {
  if (m_Networker.AppQuits) return;
  if (!localOnly) {
    if (!view.IsMine())
      return NetworkLogger::LogError("[RemoveInstantiatedGO] Only its owner may destroy {}", view.ToDebugString());
    // The server is told while the view is still whole, since its id and buffered key are read
    // from it.
    m_Networker.ClientNetworkPeer.CmdRoomEventObjectDestroy(view.ViewId(), view.BufferedKey());
  }
  // With the entry gone first, later commands for this id find no view, and the OnDestroyObject
  // handler has nothing left to remove.
  m_RoomObjectViews.erase(view.ViewId());
  engine::world.Destroy(&view.Object());
}

void RoomMamager::DestroyAll() {
  // The table is emptied before the loop, because destroying an object can call the handler that
  // erases from m_RoomObjectViews. The loop walks its own map, which that handler doesn't touch.
  auto views = std::exchange(m_RoomObjectViews, {});
  for (auto& [viewId, view] : views)
    if (view) engine::world.Destroy(&view->Object());
}

void RoomMamager::CmdClientRoomObjectStream(const std::vector<SerializeViewData>& viewData) {
  for (const SerializeViewData& state : viewData) {
    View* view = TryGetRoomObjectViewByViewId(state.ViewId);
    // The state of the player's own objects is made here, so an incoming copy could only set them
    // back to older values.
    if (!view || view->IsMine()) continue;
    StreamRead.Deserialize(state.Data);
    view->DeserializeView(StreamRead);
  }
  StreamRead.Clear();
}

void RoomMamager::RPC(View& view, std::string_view methodName, RPCTarget target, std::vector<Value> parameters) {
  ClientManager* client = m_Networker.Client.get();
  if (!client || !client->LocalPlayer || !client->InRoom() || !client->InLobby()) return;
  if (target != RPCTarget::All && target != RPCTarget::Others)
    return NetworkLogger::LogError("Unsupported target enum: {}", int(target));
  RpcData call{view.ViewId(), client->LocalPlayer->UserId, std::string(methodName), std::move(parameters)};
  // The method called on the next line may be one that leaves the room. This copy keeps the room
  // alive for the count that follows.
  auto room = client->CurrentRoom;
  if (target == RPCTarget::All) ExecuteRpc(call);
  // With a PlayerCount of 1 there is nobody else to call, so nothing is serialized or sent.
  if (room->PlayerCount >= 2) m_Networker.ClientNetworkPeer.CmdRoomEventRPC(BinarySerializer::Serialize(call, true));
}

void RoomMamager::CmdClientRoomEventRPC(std::span<const uint8_t> rpcData) {
  ExecuteRpc(BinarySerializer::Deserialize<RpcData>(rpcData));
}

void RoomMamager::ExecuteRpc(const RpcData& rpcData) {
  if (!rpcData.IsValid()) return NetworkLogger::LogError("[ExecuteRpc], this should never occur.");
  if (Extensions::IsBlank(rpcData.MethodName))
    return NetworkLogger::LogError("[ExecuteRpc], methodName IsNullOrWhiteSpace");
  View* view = TryGetRoomObjectViewByViewId(rpcData.ViewId);
  // This is no fault: a player who has just come may get calls before he gets their objects.
  if (!view) return NetworkLogger::Log("[ExecuteRpc], room object not found");
  // Named counts the methods of that name on the object's own components, and Called those that
  // ran. Named 2 with Called 1 is fine, Named 1 with Called 0 means that the parameters didn't
  // fit, and Called 2 is reported as an error although both have run.
  auto result = NetworkRPC::Invoke(view->Object().Components(), rpcData.MethodName, rpcData.RpcParameters);
  if (result.Called == 1) return;
  // This is no fault either: a call may come while the object's car is being built.
  if (result.Named == 0 && result.IsKnown) return NetworkLogger::Log("[ExecuteRpc], the object isn't complete yet");
  if (result.Named == 0)
    return NetworkLogger::LogError(
        "RPC method '{}' not found on object with RoomObjectViewImplement as non-static. Apply [NetworkRPC]. "
        "Components on children are not found.RPCs are a one-way message.",
        rpcData.ToDebugString());
  if (result.Called == 0)
    return NetworkLogger::LogError("RPC method '{}' found on object with RoomObjectViewbut has wrong parameters.",
                                   rpcData.ToDebugString());
  NetworkLogger::LogError("RPC method '{}' was called {} times, on {} methods of that name", rpcData.ToDebugString(),
                          result.Called, result.Named);
}

// Serves references, optionals and pointers alike, as it needs only a test and an arrow. Without a
// view, the text ends after the label.
static std::string TextOfResult(const ServerResponse& response, const char* label, const auto& view) {
  return fmt::format("{}, {}: {}", response.ToDebugString(), label, view ? view->ToDebugString() : "");
}
std::string ResponceInstantiateRoomObject::ToStringDebug() const {
  return TextOfResult(Response, "RoomObjectView", RoomObjectView);
}
std::string ResponseClientLobbyView::ToStringDebug() const {
  return TextOfResult(Response, "LobbyClientView", LobbyClientView);
}
std::string ResponseClientPlayerView::ToStringDebug() const {
  return TextOfResult(Response, "PlayerClientView", PlayerClientView);
}
std::string ResponseClientRoomView::ToDebugString() const {
  return TextOfResult(Response, "RoomClientView", RoomClientView);
}

}  // namespace Drav::Multiplayer::Client::Rooms
