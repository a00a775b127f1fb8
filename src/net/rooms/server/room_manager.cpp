/*
 * Carries out what clients ask of rooms: creating, joining and leaving them, and passing objects,
 * states, remote calls and properties on to the other members. Requests to create, join or leave
 * are checked step by step into a ResponseCode, which goes back to the client. The methods that
 * take the sender as a PlayerServerView use his Room without a check, so he must be in one. What a
 * sender causes is mostly charged to his allowance before it is passed on, and a failed charge
 * ends the call. A join that passes its checks ends in the room's join queue, without an answer
 * from here.
 */
#include "net/rooms/server/room_manager.h"

#include <algorithm>
#include <ranges>

#include "engine/text/unicode.h"
#include "net/rooms/server/server_manager.h"
#include "net/service/chat_messages.h"
#include "net/service/word_filter.h"
#include "net/wire/binary_serializer.h"

namespace Drav::Multiplayer::Server::Rooms {
namespace {

using Nox::Serialization::BinarySerializer;
using Nox::Serialization::ReadBudget;

// Returns null for an unknown id as well as for somebody else's object, so callers treat both
// alike. The sender must be in a room.
const RoomObjectServerInfo* OwnObject(const PlayerServerView& sender, int32_t viewId) {
  const RoomObjectServerInfo* object = sender.Room->GetRoomObjectById(viewId);
  return object && object->OwnerUserId == sender.UserId ? object : nullptr;
}

// Says what is wrong with the state of an object that a client sends; "" if nothing is.
std::string FaultOf(const SerializeViewData& view, const RoomServerView& room) {
  if (view.ViewId == 0) return "RoomObjectViewId is 0";
  if (view.Data.empty()) return "Data is null or empty";
  return room.GetRoomObjectById(view.ViewId) ? "" : fmt::format("RoomObject not found, viewId: {}", view.ViewId);
}

bool IsWithinLimits(const RoomOptions& options) {
  // Where char is signed, the bytes of UTF-8 letters beyond ASCII are negative. Without the test
  // for c >= 0 they would count as control characters, and such an id would be refused.
  const bool isPlain = std::ranges::none_of(options.id, [](char c) { return c >= 0 && c < ' '; });
  // The chat knows rooms by their ids alone, so a room here can't have the id of the chat's global
  // room.
  return isPlain && options.id.size() <= Limits::MaxRoomId && options.id != TesselChat::GlobalRoomId &&
         options.Name.size() <= Limits::MaxText &&
         BinarySerializer::CostOf(options.CustomRoomPropertiesForLobby, Limits::RoomSetup) &&
         BinarySerializer::CostOf(options.EventSystemSetup, Limits::RoomSetup);
}

// Makes a name one short line, as the game's own forms do. A name that hides a bad word is masked as a whole.
std::string Shown(std::string_view name, size_t most) {
  // The filter must see the line just as the others will, so cutting, trimming and replacing come
  // before it. As the cut comes before the trim, blanks at the start use up part of the permitted
  // length.
  std::string line(engine::Trim(engine::FirstUnits(name, most)));
  std::ranges::replace_if(line, [](char c) { return c >= 0 && c < ' '; }, ' ');
  return CleanSpeak::CleanSpeakFilter::HidesBadWord(line) ? "***" : line;
}

// Returns the memory that the others need to read a player's properties. If it is too much, returns none and logs it.
std::optional<size_t> CostOfProperties(const PlayerServerView& player, const PropertyContainer& properties) {
  // The cost stays empty if there are too many keys or the name is too long, so these cases end
  // like properties that exceed the budget.
  std::optional<size_t> cost;
  if (properties.Count() <= Limits::MaxKeys &&
      properties.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_NAME).size() <= Limits::MaxText)
    cost = BinarySerializer::CostOf(properties, Limits::PlayerProperties);
  if (!cost) NetworkLogger::LogError("[RoomMamager] The properties of player {} are too large", player.UserId);
  return cost;
}

}  // namespace

// Sets the code in every case, so callers may pass it uninitialised. The first check that fails
// decides: blank names come before a missing lobby, and that before a missing room. A room is
// returned only together with Ok.
RoomServerView* RoomMamager::FindRoom(std::string_view lobbyName, std::string_view roomId, ResponseCode& code) const {
  LobbyServerView* lobby = m_Server.LobbyController.GetLobbyByName(lobbyName);
  RoomServerView* room = lobby ? lobby->GetRoomById(roomId) : nullptr;
  code = Extensions::IsBlank(lobbyName) ? ResponseCode::LobbyNameIsNullOrWhiteSpace
         : Extensions::IsBlank(roomId)  ? ResponseCode::RoomIdIsNullOrWhiteSpace
         : !lobby                       ? ResponseCode::LobbyNotFound
         : !room                        ? ResponseCode::RoomNotFound
                                        : ResponseCode::Ok;
  return code == ResponseCode::Ok ? room : nullptr;
}

// The command must name the lobby and the room in which the server has the player now. If he has
// moved from one room to another while a command for the first was under way, that command finds
// no member.
PlayerServerView* RoomMamager::FindMember(ConnectionId connection, const NetworkCommand& command) const {
  PlayerServerView* player = m_Server.LobbyController.ServerGetPlayerByClientId(connection);
  bool named = player && player->Room &&
               player->Lobby.Name == command.GetFlagValue<std::string>(PayloadFlag::LobbyName) &&
               player->Room->Id == command.GetFlagValue<std::string>(PayloadFlag::RoomId);
  return named ? player : nullptr;
}

// The id must be new in all lobbies, not just in this one. The maker isn't put into the room here;
// he has to join it like the others.
void RoomMamager::CmdServerRoomCreate(ConnectionId connection, const std::string& lobbyName,
                                      const RoomOptions& options) {
  LobbyServerView* lobby = m_Server.LobbyController.GetLobbyByName(lobbyName);
  PlayerServerView* player = m_Server.LobbyController.ServerGetPlayerByClientId(connection);
  ResponseCode code = ResponseCode::Ok;
  if (Extensions::IsBlank(lobbyName))
    code = ResponseCode::LobbyNameIsNullOrWhiteSpace;
  else if (Extensions::IsBlank(options.id))
    code = ResponseCode::RoomIdIsNullOrWhiteSpace;
  else if (!lobby)
    code = ResponseCode::LobbyNotFound;
  else if (m_Server.LobbyController.FindRoom(options.id))
    code = ResponseCode::RoomAlreadyExist;
  else if (!player || &player->Lobby != lobby)
    code = ResponseCode::PlayerServerViewNotFound;
  else if (!IsWithinLimits(options))
    code = ResponseCode::DataNotValid;
  if (code == ResponseCode::Ok) {
    const std::string address = m_Server.Intake.AddressOf(connection);
    // A new room is empty at first. If this came after AddRoom(), it would already count among the
    // empty rooms that are to make way.
    m_Server.LobbyController.MakeWayForRoom(address);
    RoomOptions own = options;
    // The owner is taken from the server's own record, whatever the client wrote into its options.
    // Later this id decides who counts as the room's maker and can't be kicked.
    own.OwnerUserId = player->UserId;
    own.Name = Shown(options.Name, Keys::ROOM_NAME_MAX_LENGTH);
    lobby->AddRoom(own).MakersAddress = address;
  }
  m_Server.ServerNetworkPeer.CmdRoomCreate(connection, code);
}

void RoomMamager::CmdServerRoomJoin(ConnectionId connection, const std::string& lobbyName, const std::string& roomId,
                                    const PropertyContainer& userProperties) {
  ResponseCode code;
  RoomServerView* room = FindRoom(lobbyName, roomId, code);
  PlayerServerView* player = m_Server.LobbyController.ServerGetPlayerByClientId(connection);
  // Each of these checks needs a room, and FindRoom() returns one only with Ok. So they never
  // overwrite an error that it has found.
  if (room && room->RemovedFromList)
    code = ResponseCode::RoomRemovedFromList;
  else if (room && (!player || player->Lobby.Name != lobbyName))
    code = ResponseCode::PlayerServerViewNotFound;
  else if (room && player->Room == room)
    code = ResponseCode::PlayerAlreadyInRoom;
  else if (room && room->SecondsBarred(player->UserId) > 0)
    code = ResponseCode::PlayerIsBarred;
  else if (room && room->IsFull())
    code = ResponseCode::RoomIsFull;
  // After this return both pointers are set: without a room the code isn't Ok, and a room without
  // a player gives PlayerServerViewNotFound.
  if (code != ResponseCode::Ok)
    return m_Server.ServerNetworkPeer.CmdRoomJoin(connection, code, {}, {}, {},
                                                  room && player ? room->SecondsBarred(player->UserId) : 0);

  // The new properties are merged into a copy, so a refused join leaves the player as he was. The
  // cost is checked before and after merging, because two sets can each be small enough alone: 100
  // keys and 100 others make 200, and MaxKeys is 128.
  PropertyContainer merged = player->CustomProperties;
  std::optional<size_t> cost = CostOfProperties(*player, userProperties);
  if (cost) {
    merged.Merge(userProperties, false, false);
    // Set after the merge, so that an id sent by the client can't stay. SyncByProperties() below
    // ignores properties with any other id than his.
    merged.SetProperty(Keys::PROPERTY_PLAYER_USER_ID, player->UserId);
    CleanNames(*player, merged);
    cost = CostOfProperties(*player, merged);
  }
  if (!cost) return SendPlayerJoinRoomResult(*player, *room, ResponseCode::DataNotValid);
  // When the room's maker comes or goes, the host changes, and the others are sent all properties of the room.
  const bool isMaker = player->UserId == room->OwnerUserId;
  const size_t ofRoom = isMaker ? 2 * BinarySerializer::CostOf(room->CustomProperties, {}).value_or(0) : 0;
  // For a maker with 1,000 bytes of properties, in a room with 3,000, this charges 2,048 + 6,000 +
  // 2,000 = 10,048. If it fails he gets no answer, as a client that uses up its allowance is
  // disconnected.
  if (!ChargeRelay(*player, Limits::RelayCost + ofRoom + 2 * *cost)) return;  // the others hear of his leaving, too
  // Others at his address may have used up nearly all of the allowance that they share with him. So he may enter if
  // anything is left of it.
  Common::Allowance& share = room->ShareOf(*player);
  if (share.Left(engine::loop.Time.Real) <= 0)
    return SendPlayerJoinRoomResult(*player, *room, ResponseCode::RoomIsFull);
  // The same maker owes 6,000 + 1,000 = 7,000 here. His own properties count only once, because
  // those sent at his leaving are charged to the address when he goes.
  share.Owe(double(ofRoom + *cost), engine::loop.Time.Real);
  player->SyncByProperties(merged);
  // Comes after SyncByProperties(), because the answer and the news to the others are made from
  // his stored properties.
  room->AddPlayerToJoinQueue(*player);
}

// A success lists whoever is in room.Players at this moment. So if the newcomer is to find himself
// in the answer, he must have been added before the call.
void RoomMamager::SendPlayerJoinRoomResult(const PlayerServerView& user, const RoomServerView& room,
                                           ResponseCode code) {
  if (code != ResponseCode::Ok) return m_Server.ServerNetworkPeer.CmdRoomJoin(user.ClientId, code);
  std::vector<PropertyContainer> players;
  for (const PlayerServerView* player : room.Players) players.push_back(player->PublicProperties());
  m_Server.ServerNetworkPeer.CmdRoomJoin(user.ClientId, code, room.CloneAsRoomInfo(), room.CustomProperties,
                                         std::move(players));
}

void RoomMamager::ServerRoomEventUserEnter(const RoomServerView& room, const PlayerServerView& player) {
  // Sent without a charge, because CmdServerRoomJoin() has already charged the player and his
  // address for it.
  room.SendToOthers(player, ServerNetworkPeer::RoomEventUserEnter(player.UserId, player.PublicProperties()));
}

// He may have got more properties since he entered. So what the others are sent is charged only now.
void RoomMamager::ServerRoomEventUserLeave(RoomServerView& room, const PlayerServerView& player) {
  // The last argument is the same as mustArrive in CmdServerRoomEventRPC(). The news has to get
  // through even when the address has used up its allowance, or the others would still take him
  // for a member.
  room.Relay(player, ServerNetworkPeer::RoomEventUserLeave(player.UserId, player.PublicProperties()), true);
}

void RoomMamager::ServerRoomNotification(const RoomServerView& room, TextType text, const std::vector<Value>& args,
                                         TextType additionalText, const std::vector<Value>& additionalArgs) {
  room.SendToAll(ServerNetworkPeer::CrateCmdRoomNotification(text, args, additionalText, additionalArgs));
}

void RoomMamager::CmdServerRoomLeave(ConnectionId connection, const std::string& lobbyName, const std::string& roomId) {
  ResponseCode code;
  RoomServerView* room = FindRoom(lobbyName, roomId, code);
  PlayerServerView* player = m_Server.LobbyController.ServerGetPlayerByClientId(connection);
  if (room && (!player || player->Lobby.Name != lobbyName))
    code = ResponseCode::PlayerServerViewNotFound;
  else if (room && player->Room != room)
    code = ResponseCode::PlayerNotFoundInRoom;
  // Ok means that both pointers are set and that he is in this very room. The client gets an
  // answer in the other cases, too.
  if (code == ResponseCode::Ok) room->RemovePlayer(*player);
  m_Server.ServerNetworkPeer.CmdRoomLeave(connection, code);
}

// Each refusal is silent. The user is barred before he is looked up, so the host can also bar
// somebody who has just left, and CmdServerRoomJoin() then turns him away until the time is over.
void RoomMamager::Kick(RoomServerView& room, const std::string& byUserId, const std::string& userId) {
  // Without the test for an empty id, a caller without one would pass for the host whenever the
  // room's host id is empty.
  if (byUserId.empty() || byUserId != room.HostUserId() || userId == byUserId || !Common::IsRoomUserId(userId)) return;
  if (userId == room.OwnerUserId) return;  // the host only stands in for the room's maker, so he can't bar him
  room.Bar(userId, m_Server.KickSeconds);
  PlayerServerView* player = room.Lobby.GetPlayerByUserId(userId);
  if (!player || player->Room != &room) return;
  room.RemovePlayer(*player);
  // The client gets this answer to a leave that it never asked for, and the code tells it why. The
  // player can still be used here, as his lobby owns the object and the room only lets go of him.
  m_Server.ServerNetworkPeer.CmdRoomLeave(player->ClientId, ResponseCode::PlayerIsBarred);
}

void RoomMamager::CmdServerRoomGetBufferedCommands(PlayerServerView& sender) {
  for (EncodedCommand& command : sender.Room->GetAllBufferedCommands(sender))
    m_Server.Answer(sender.ClientId, std::move(command));
}

void RoomMamager::CmdServerRoomEventObjectInstantiate(PlayerServerView& sender, RoomObjectServerInfo object) {
  RoomServerView& room = *sender.Room;
  const ObjectSourceData& source = object.SourceData;
  if (!source.IsValid() || object.OwnerUserId != sender.UserId) return;
  if (source.Path.size() > Limits::MaxText || source.BufferedKey.size() > Limits::MaxText) return;
  // Charged before an earlier object is destroyed, so a failed charge changes nothing in the room.
  if (!ChargeRelay(sender, Limits::ObjectRelayCost)) return;
  // A player has one car, and one of everything else: a second takes the place of the first.
  for (const RoomObjectServerInfo* earlier : room.ObjectsOf(sender))
    if (earlier->SourceData.Path == source.Path) DestroyObject(sender, *earlier);
  // Counted after the replacement. A player with four objects can thus still swap one for another
  // of the same path, as three are left by now, but a fifth path is refused.
  if (int(room.ObjectsOf(sender).size()) >= Limits::MaxObjectsOfPlayer)
    return NetworkLogger::LogError("[CmdServerRoomEventObjectInstantiate] Player {} has too many objects",
                                   sender.UserId);
  // The server gives the id, whatever the client sent. This must come before encoding, so that the
  // command carries the id to everybody.
  object.ViewId = room.AllocateViewId();
  EncodedCommand command = ServerNetworkPeer::CreareResponceRoomEventObjectInstantiate(object);
  room.BufferedCommand(sender, source.BufferedKey, command);
  // Must be the last use of the object. `source` refers into it, so its path and key can't be
  // relied on after the move.
  room.AddRoomObject(std::move(object));
  room.SendToAll(command);  // doesn't use the allowance of his address, as ObjectRelayCost already keeps objects rare
}

void RoomMamager::CmdServerRoomEventObjectDestroy(PlayerServerView& sender, int32_t viewId,
                                                  const std::string& bufferedKey) {
  const RoomObjectServerInfo* object = OwnObject(sender, viewId);
  if (!object) return;
  // This is the key that the client names. DestroyObject() also removes the command under the key
  // that the object was made with, so the object's own command goes even if this one is blank.
  if (!Extensions::IsBlank(bufferedKey)) sender.Room->RemoveBufferedCommand(sender, bufferedKey);
  DestroyObject(sender, *object);
}

void RoomMamager::DestroyObject(PlayerServerView& owner, const RoomObjectServerInfo& object) {
  RoomServerView& room = *owner.Room;
  room.RemoveBufferedCommand(owner, object.SourceData.BufferedKey);  // late joiners must not see it
  room.SendToOthers(owner, ServerNetworkPeer::CreateResponceRoomEventObjectDestroy(object.ViewId));
  // Comes last, because `object` refers to the room's own entry, and its key and id are needed
  // above.
  room.RemoveRoomObject(object.ViewId);
}

// Only the last state of each object is passed on, and only when the others can read it.
void RoomMamager::CmdServerRoomObjectStream(PlayerServerView& sender,
                                            const std::vector<SerializeViewData>& serializeViewBatches) {
  std::vector<SerializeViewData> own;
  std::string fault;  // only one is logged for each command
  // Going backwards meets the newest state of each object first, and inserting at the front
  // restores the order. From states for 7, 9 and 7 again, the second 7 is taken, then 9 goes
  // before it, and the first 7 is skipped: 9, 7 remain.
  for (const SerializeViewData& view : serializeViewBatches | std::views::reverse) {
    if (fault.empty()) fault = FaultOf(view, *sender.Room);
    // A state for somebody else's object is dropped without a log entry, because FaultOf() only
    // looks whether the object exists.
    if (!view.Data.empty() && OwnObject(sender, view.ViewId) &&
        !std::ranges::count(own, view.ViewId, &SerializeViewData::ViewId))
      own.insert(own.begin(), view);
  }
  if (!fault.empty()) NetworkLogger::LogWarning("[CmdServerRoomObjectStream] {}", fault);
  for (const SerializeViewData& view : own) {
    // Unpacking only shows whether the state can be read and what memory it takes. The others are
    // sent the original bytes.
    auto unpack = [&](ReadBudget& budget) { BinarySerializer::Unpack(view.Data, m_State, budget); };
    // A state of 100 bytes that unpacks to 300 costs 500 + 100 + 300 = 900. One unreadable state
    // drops the whole command, and the states before it stay charged.
    if (!ChargePackedRelay(sender, Limits::StateRelayCost + view.Data.size(), unpack)) return;
  }
  if (!own.empty()) sender.Room->Relay(sender, ServerNetworkPeer::CreateResponceRoomEventObjectStream(std::move(own)));
}

void RoomMamager::CmdServerRoomEventRPC(PlayerServerView& sender, const Nox::Serialization::Bytes& rpcData) {
  std::vector<Value> values;
  auto unpack = [&](ReadBudget& budget) { values = BinarySerializer::DeserializeArray(rpcData, budget); };
  // If unpacking throws, `values` stays empty. The charge comes first in the condition, so an
  // empty call is paid for as well.
  if (!ChargePackedRelay(sender, Limits::RelayCost + rpcData.size(), unpack) || values.empty()) return;
  // The receivers can't know who sent the call, so the server checks that the object belongs to him.
  const RpcData& call = values.front().As<RpcData>();
  if (call.OwnerUserId != sender.UserId || !OwnObject(sender, call.ViewId)) return;
  // A kick is carried out by the server and isn't passed on. If the first parameter is missing or
  // no string, Kick() gets an empty id.
  if (call.MethodName == Keys::RPC_KICK) {
    const std::string* whom = call.RpcParameters.empty() ? nullptr : call.RpcParameters.front().If<std::string>();
    return Kick(*sender.Room, sender.UserId, whom ? *whom : "");
  }
  // A call of 160 bytes must arrive if its sender has at least three quarters of his allowance
  // left, which is 384 KB of 512. With 161 bytes, or with less left, Relay() may refuse it.
  const bool mustArrive =
      rpcData.size() <= Limits::ShortCall && m_Server.Intake.ShareLeft(sender.ClientId) >= Limits::LeftForShortCalls;
  EncodedCommand news = ServerNetworkPeer::CreateResponceRoomEventRPC(rpcData);
  // While LateCalls exists, the others still lack his newest properties, and a call that builds on
  // them would reach them too early. So it waits here in the order of sending. Other calls go on
  // at once.
  if (mustArrive && sender.LateCalls) return sender.LateCalls->push_back(std::move(news));
  sender.Room->Relay(sender, news, mustArrive);
}

// The sender always gets back all properties of the room, because another player may have changed them at the same
// time. So he is charged for them even if the server refuses his change.
void RoomMamager::CmdServerRoomEventPropertiesChanged(PlayerServerView& sender,
                                                      const PropertyContainer& roomProperties) {
  RoomServerView& room = *sender.Room;
  const bool isNew = room.TakeScores(sender, roomProperties);
  // Measured after TakeScores(), because the answer holds the room's properties as they are after
  // the change.
  const size_t cost = BinarySerializer::CostOf(room.CustomProperties, {}).value_or(0);
  if (!ChargeRelay(sender, Limits::RelayCost + cost)) return;
  const EncodedCommand answer = ServerNetworkPeer::RoomEventPropertiesChanged(room.CustomProperties);
  m_Server.ServerNetworkPeer.EnqueueCommand(sender.ClientId, answer);
  // The others are told only if something has changed. If Relay() refuses, the room keeps a note
  // that they still miss these scores.
  if (isNew && !room.Relay(sender, answer)) room.AreScoresLate = true;
}

void RoomMamager::CmdServerRoomEventUserPropertiesChanged(PlayerServerView& sender,
                                                          const PropertyContainer& userProperties) {
  if (userProperties.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_USER_ID) != sender.UserId) return;
  const std::optional<size_t> cost = CostOfProperties(sender, userProperties);
  // Properties that are too large are charged as if they filled the budget, 2,048 + 12,288 =
  // 14,336 bytes, and then dropped. So they are never cheaper than the largest that are accepted.
  if (!ChargeRelay(sender, Limits::RelayCost + cost.value_or(Limits::PlayerProperties.Memory)) || !cost) return;
  PropertyContainer cleaned = userProperties;
  // Must come before SyncByProperties(), which overwrites the claimed names that CleanNames()
  // compares with.
  CleanNames(sender, cleaned);
  sender.SyncByProperties(cleaned);
  // Done before the news is encoded, so that the others get his properties as this call leaves
  // them.
  sender.Room->DropTakenExternalId(sender);
  const bool isTold = sender.Room->Relay(
      sender, ServerNetworkPeer::RoomEventUserPropertiesChanged(sender.UserId, sender.PublicProperties()));
  // From now on his short calls wait. An existing list is left alone, because emplace() would
  // throw away the calls in it.
  if (!isTold && !sender.LateCalls) sender.LateCalls.emplace();
}

// The decorated name is the plain one with colours and marks around it.
void RoomMamager::CleanNames(const PlayerServerView& owner, PropertyContainer& properties) {
  auto clean = [&](std::string_view key, const std::string& known) {
    const auto name = properties.GetPropertyOr<std::string>(key);
    // A missing name stays missing, and one that equals the claimed name doesn't go through the
    // filter again.
    if (!name.empty() && name != known) properties.SetProperty(key, Shown(name, 2 * Limits::MaxText));
  };
  clean(Keys::PROPERTY_PLAYER_NAME, owner.Claimed.Name);
  clean(Keys::PROPERTY_PLAYER_MODIFIED_NAME, owner.Claimed.Decorated);
}

bool RoomMamager::ChargeRelay(const PlayerServerView& sender, size_t cost) {
  return m_Server.Intake.Charge(sender.ClientId, cost);
}

// Unpacks first, to learn from the rest of the budget how much memory the receivers will need, and
// adds this to the cost. Returns true only if the data can be read and the sender could pay.
template <class F> bool RoomMamager::ChargePackedRelay(const PlayerServerView& sender, size_t cost, F unpack) {
  constexpr ReadBudget most = Nox::Serialization::Constants::StateBudget;
  ReadBudget left = most;
  bool isReadable = true;
  try {
    unpack(left);
  } catch (const Nox::Serialization::WireError& error) {
    NetworkLogger::LogError("[RoomMamager] Player {} sends what nobody can read: {}", sender.UserId, error.what());
    isReadable = false;
    // Nobody knows how far the reading would have gone, so unreadable data costs the whole memory
    // budget.
    left.Memory = 0;
  }
  const size_t unpacked = most.Memory - left.Memory;
  // The charge stands before isReadable, or unreadable data would cost nothing.
  return ChargeRelay(sender, cost + unpacked) && isReadable;
}

// Reads the lobby's name before the room's id, as the client must write them. The answer always
// starts with the id and the code, and callers add more only if they get a room. A blank id is
// reported even when the lobby's name is blank, too, unlike in FindRoom().
RoomServerView* RoomMamager::BeginAnswer(TransferReader& question, TransferBuilder& answer) const {
  std::string lobbyName = question.ReadNext<std::string>(), roomId = question.ReadNext<std::string>();
  ResponseCode code = ResponseCode::RoomIdIsNullOrWhiteSpace;
  RoomServerView* room = Extensions::IsBlank(roomId) ? nullptr : FindRoom(lobbyName, roomId, code);
  answer.Write(roomId).Write(code);
  return room;
}

void RoomMamager::ServerGetPlayersInRoom(ConnectionId connection, TransferReader& transfer) {
  TransferBuilder answer;
  if (RoomServerView* room = BeginAnswer(transfer, answer)) {
    // The count goes first, so that the client knows how many sets of properties follow.
    answer.Write(int32_t(room->Players.size()));
    for (const PlayerServerView* player : room->Players) answer.Write(player->PublicProperties());
  }
  m_Server.Answer(connection, RoomCall::TargetGetPlayersResult, answer);
}

void RoomMamager::ServerGetPropertiesRoom(ConnectionId connection, TransferReader& transfer) {
  TransferBuilder answer;
  if (RoomServerView* room = BeginAnswer(transfer, answer)) answer.Write(room->CustomProperties);
  m_Server.Answer(connection, RoomCall::TargetGetPropertiesRoomResult, answer);
}

// Returns the room's events only for a report on the event that is running now. One that comes
// after its event has ended is ignored and costs nothing, because the charge is the last
// condition.
IRoomEvents* RoomMamager::TakeReport(const PlayerServerView& sender, const std::string& unqueEventId) {
  IRoomEvents* events = sender.Room->Events();
  const bool isCurrent = events && !unqueEventId.empty() && events->CurrentEventId() == unqueEventId;
  return isCurrent && ChargeRelay(sender, Limits::RelayCost) ? events : nullptr;
}

// Joining names no event and isn't charged; a room without events ignores it. The reports further
// down go through TakeReport() instead.
void RoomMamager::ServerRegisterPlayerAsMemberOfEvents(PlayerServerView& sender) {
  if (IRoomEvents* events = sender.Room->Events()) events->RegisterMember(sender);
}
void RoomMamager::ServerUnregisterPlayerAsMemberOfEvents(PlayerServerView& sender) {
  if (IRoomEvents* events = sender.Room->Events()) events->UnregisterMember(sender);
}
void RoomMamager::ServerGameEventsReceiveClientEventData(PlayerServerView& sender, const std::string& unqueEventId,
                                                         const Common::GameEvents::ValueMap& payload) {
  if (IRoomEvents* events = TakeReport(sender, unqueEventId)) events->SetClientEventData(sender, payload);
}
void RoomMamager::ServerGameEventsReceiveClientEventCmd(PlayerServerView& sender, const std::string& unqueEventId,
                                                        Common::GameEvents::EventClientCmdFlags flag,
                                                        const Value& value) {
  if (IRoomEvents* events = TakeReport(sender, unqueEventId)) events->SetClientEventCmd(sender, flag, value);
}

}  // namespace Drav::Multiplayer::Server::Rooms
