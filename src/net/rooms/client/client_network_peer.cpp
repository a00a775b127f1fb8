/*
 * Carries commands between the client and the server through two queues. An incoming command is
 * taken from a pool and is executed at once, dropped, or queued until DispatchIncomingCommands
 * runs it, and whichever path it takes must release it once. An outgoing command is checked
 * against the client's state, encoded and queued, and SendInFrame later sends the queue in
 * batches. While the room waits, dispatch and SendInFrame both stand still, so the incoming queue
 * is thinned out and requests are sent by a way of their own.
 */
#include "net/rooms/client/client_network_peer.h"

#include "net/rooms/client/networker.h"
#include "net/rooms/client/room_object_view.h"
#include "net/wire/command_handlers.h"

namespace Drav::Multiplayer::Client {

// True for notifications and for news about objects. A game that loads a level drops these: a notification would come
// too late, and the game asks for all objects anew.
static bool IsOfLevel(const NetworkCommand& command) {
  switch (command.OpCode) {
    case OpCode::RoomEventObjectInstantiate:
    case OpCode::RoomEventObjectStream:
    case OpCode::RoomEventObjectDestroy:
    case OpCode::RoomEventRPC:
    case OpCode::RoomNotification: return true;
    default: return false;
  }
}

void ClientNetworkPeer::ReceiveIncomingCommands(std::span<const uint8_t> batch) {
  Common::CommandTransfer::ReceiveIncomingCommands(batch, [this](CommandMessage message) {
    if (message.OpCode == OpCode::None)
      return NetworkLogger::LogError("[ReceiveIncomingCommands] OpCode is None. ignoring command.../nCommand: {}",
                                     message.ToDebugString());
    // From here on the command belongs to the pool. ExecuteCommand releases it, and so does each
    // path that drops it. A queued command is released when it leaves the queue.
    NetworkCommand& command = m_CommandPool.Get(std::move(message), m_Networker.ServerTick());
    const bool roomWaits = m_Networker.Client && m_Networker.Client->RoomWaits();
    // The player may never come back to this level, so he is paid at once.
    const bool isReward = command.OpCode == OpCode::RoomReceiveReward_GE;
    // These overtake whatever is already queued. An answer to a request has to, because the queue
    // doesn't move while the room waits, and the player may be asking to leave just then.
    if (command.ExecuteImmediately() || ClientManager::IsRequest(command.OpCode) || (roomWaits && isReward))
      return ExecuteCommand(command);
    // These would pile up while the player is in the workshop, perhaps for an hour.
    if (roomWaits && (IsOfLevel(command) || HasComeAndGone(command))) return command.Release();
    // Commands are executed in physics steps, of which a paused game has none.
    const bool isPaused = engine::loop.Time.Scale == 0;
    // This must come before the push, or the search would find the new command itself and drop it.
    // During a pause only object streams are thinned out; while the room waits, each kind that has
    // a subject is.
    if (roomWaits || (isPaused && command.OpCode == OpCode::RoomEventObjectStream)) DropOlderState(command);
    CommandQueueToExecute.push_back(&command);
  });
}

// Returns null both when the payload lacks the flag and when its value has another type, so
// callers need a single check.
template <class T> static const T* Find(const NetworkCommand& command, PayloadFlag flag) {
  const Value* value = command.Payload.Find(uint8_t(flag));
  return value ? value->If<T>() : nullptr;
}

// Returns the object, player or room whose whole state the command holds; "" if it tells of something that happened.
static std::string SubjectOf(const NetworkCommand& command) {
  switch (command.OpCode) {
    case OpCode::RoomEventObjectStream: {
      auto* views = Find<std::vector<SerializeViewData>>(command, PayloadFlag::RoomObjectData);
      // A stream about several objects has no single subject and is kept whole. With one view of
      // id 7 the subject is "7"; with views 7 and 8 it is "", and nothing older is dropped for it.
      return views && views->size() == 1 ? std::to_string(views->front().ViewId) : "";
    }
    case OpCode::RoomEventUserPropertiesChanged: {
      auto* player = Find<std::string>(command, PayloadFlag::UserId);
      return player ? *player : "";
    }
    case OpCode::RoomEventPropertiesChanged:
    // Both kinds may share one name, because DropOlderState compares the OpCode too. A RoomSync_GE
    // never replaces a change of the room's properties.
    case OpCode::RoomSync_GE: return "room";
    default: return "";
  }
}

// While commands wait to be executed, only the newest state of each subject is kept. But the player's own properties
// come in parts, which are all needed. The search begins at the end, because the last state came not long ago.
void ClientNetworkPeer::DropOlderState(const NetworkCommand& newest) {
  const std::string subject = SubjectOf(newest);
  const bool isOwn = m_Networker.Client && subject == m_Networker.Client->LocalPlayer->UserId;
  if (subject.empty() || isOwn) return;
  // Removes at most one command. The new one then goes to the end of the queue, not to the place
  // of the old one.
  auto older = std::find_if(CommandQueueToExecute.rbegin(), CommandQueueToExecute.rend(), [&](auto* queued) {
    return queued->OpCode == newest.OpCode && SubjectOf(*queued) == subject;
  });
  if (older == CommandQueueToExecute.rend()) return;
  (*older)->Release();
  // The base of a reverse iterator points one element further on, hence the step. In a queue A, B,
  // C with B found, older.base() is C, while std::next(older) stands at A and its base is B.
  CommandQueueToExecute.erase(std::next(older).base());
}

// std::erase_if asks about each element once, so a dropped command is released once. The question
// comes before the release, while the payload can still be read.
template <class F> void ClientNetworkPeer::Drop(F isOld) {
  std::erase_if(CommandQueueToExecute, [&](NetworkCommand* command) {
    const bool drops = isOld(*command);
    if (drops) command->Release();
    return drops;
  });
}

// When another player leaves, the waiting commands about him are dropped. Returns true if he had also come while
// commands waited. Then this one isn't needed either.
bool ClientNetworkPeer::HasComeAndGone(const NetworkCommand& leave) {
  const std::string* player = Find<std::string>(leave, PayloadFlag::UserId);
  if (leave.OpCode != OpCode::RoomEventUserLeave || !player) return false;
  // The leave command isn't queued yet, so this can't release it, and the id that player points to
  // stays valid during the search.
  Drop([&](const NetworkCommand& queued) {
    const std::string* about = Find<std::string>(queued, PayloadFlag::UserId);
    return about && *about == *player;
  });
  // The caller has checked that the room waits, so Client and CurrentRoom exist. If the room's
  // view doesn't know the player, his entering was still in the queue and has just been dropped.
  // If it knows him, the leave command must be kept, or he would stay in the view for good.
  return !m_Networker.Client->CurrentRoom->TryGetPlayerByUserId(*player);
}

void ClientNetworkPeer::DispatchIncomingCommands() {
  // A handler may disconnect, pause the queue or empty it.
  for (size_t left = CommandQueueToExecute.size(); left > 0 && !CommandQueueToExecute.empty(); --left) {
    // Asked anew before each command, because the one before may have changed the answer. What is
    // left stays queued in its order for a later call. The count taken at the start keeps handlers
    // that queue more commands from prolonging the loop endlessly.
    if (!m_Networker.IsConnected() || m_Networker.Client->RoomWaits()) return;
    NetworkCommand* command = CommandQueueToExecute.front();
    // Taken out before it is executed. If the handler empties the queue, DropIncoming would
    // otherwise release this command, and ExecuteCommand would release it a second time.
    CommandQueueToExecute.pop_front();
    ExecuteCommand(*command);
  }
}

void ClientNetworkPeer::ExecuteCommand(NetworkCommand& command) {
  std::string_view opCode = engine::EnumText(command.OpCode);
  try {
    ClientManager* client = m_Networker.Client.get();
    // The state is checked now and not on arrival, since commands executed in between may have
    // changed it. For example, a room's command that waited is refused once the player has left
    // the room.
    if (!client || !client->CanExecuteCommand(command.OpCode))
      NetworkLogger::LogWarning("[ExecuteCommand] OpCode {}, can't execute command, client state: {}command: {}",
                                opCode, client ? engine::EnumText(client->ClientState) : "", command.ToDebugString());
    else if (auto handler = Common::CommandHandlerProvider::ProvideForClient(command.OpCode))
      handler(m_Networker, command);
  } catch (const std::exception& error) {
    // One command that fails is logged and given up, and the caller goes on with the next.
    NetworkLogger::LogError("[ExecuteCommand] Failed to execute OpCode: {}, Exception: {}", opCode, error.what());
  }
  // Reached as well when the command was refused, had no handler or threw a std::exception.
  command.Release();
}

void ClientNetworkPeer::SendInFrame() {
  ClientManager* client = m_Networker.Client.get();
  // While the room waits, outgoing commands stay in their queue. Requests don't depend on this
  // method then; see the end of Queue.
  if (!m_Networker.IsConnected() || !client->LocalPlayer || client->RoomWaits()) return;
  const double now = engine::loop.Time.Real;
  // The views are written before the queue is sent, and m_SendAsap makes their data leave in this
  // same frame instead of waiting for UpdateInterval.
  if (now - m_LastViewUpdate >= UpdateIntervalOnSerialize()) {
    UpdateViews();
    m_LastViewUpdate = now;
    m_SendAsap = true;
  }
  if (!m_SendAsap && now - m_LastSend < UpdateInterval()) return;
  int batches = 0;
  for (; batches < MaxDatagrams && !m_OutgoingCommandQueue.empty(); ++batches) SendOutgoingCommands();
  // If the limit was reached, commands may be left over, so the next frame sends again without
  // waiting for the interval. If the queue happened to be just used up, that frame sends nothing
  // and clears the flag.
  m_SendAsap = batches == MaxDatagrams;
  m_LastSend = now;
}

void ClientNetworkPeer::SendOutgoingCommands() {
  m_OutgoingCommandListForSend.clear();
  // One batch takes at most MaxCommandsToServer commands, oldest first. The rest stay for the next
  // call, so the order is kept across batches.
  while (!m_OutgoingCommandQueue.empty() &&
         m_OutgoingCommandListForSend.size() < Common::CommandTransfer::MaxCommandsToServer) {
    m_OutgoingCommandListForSend.push_back(std::move(m_OutgoingCommandQueue.front()));
    m_OutgoingCommandQueue.pop_front();
  }
  m_Networker.CommandTransfer.SendCommnadsToServer(m_OutgoingCommandListForSend, m_Networker.ServerTick());
}

void ClientNetworkPeer::UpdateViews() {
  const ClientManager& client = *m_Networker.Client;
  // Alone in the room, the player has nobody to send his objects to.
  if (!client.InRoom() || client.CurrentRoom->PlayerCount < 2) return;
  std::vector<SerializeViewData> batch;
  for (auto& [viewId, view] : m_Networker.RoomController.RoomObjectViews()) {
    if (!view || !view->IsMine() || !view->Running()) continue;
    // All views write to the same stream, so it must be empty before each one, or a view's data
    // would include that of the view before.
    StreamWrite.Clear();
    view->SerializeView(StreamWrite);
    // A view that wrote nothing is left out. If this holds for all of them, no command is queued.
    if (StreamWrite.Length() > 0) batch.push_back({viewId, StreamWrite.Serialize()});
  }
  StreamWrite.Clear();
  if (!batch.empty()) CmdRoomEventObjectStream(std::move(batch));
}

void ClientNetworkPeer::DropIncoming() {
  // std::exchange empties the member first, so the loop runs over a list of its own and the queue
  // holds no command that is already released.
  for (NetworkCommand* command : std::exchange(CommandQueueToExecute, {})) command->Release();
}
void ClientNetworkPeer::Reset() {
  DropIncoming();
  // These are encoded messages and not commands of the pool, so they need no release.
  m_OutgoingCommandQueue.clear();
}

// Returns false so that callers can log and fail in one statement.
bool ClientNetworkPeer::Refuse(const char* request, const std::string& why) {
  NetworkLogger::LogWarning("[{}] {}", request, why);
  return false;
}

// Either queues the whole command and returns true, or queues nothing and returns false. True
// means that it waits to be sent, not that the server has it.
bool ClientNetworkPeer::Queue(const char* request, OpCode opCode, const std::vector<Entry>& entries) {
  ClientManager* client = m_Networker.Client.get();
  if (!client || !client->CanSendCommandsToServer(opCode))
    return Refuse(request, fmt::format("Can't send command: {}, to server", engine::EnumText(opCode)));
  CommandMessageBuilder builder(opCode);
  for (const Entry& entry : entries) {
    // Required is the name to show in the log, and null for a value that may be empty. A required
    // value is read as a string, so just texts should be marked so.
    if (entry.Required && entry.Content.As<std::string>().empty())
      return Refuse(request, fmt::format("{} is null or empty", entry.Required));
    builder.WithFlagValue(entry.Flag, entry.Content);
  }
  try {
    // Encoded now: what the values refer to may change before they leave.
    m_OutgoingCommandQueue.push_back(Common::Encode(builder.Build()));
  } catch (const std::exception& error) {
    NetworkLogger::LogError("[{}] Preparing send commands failed: {}", request, error.what());
    return false;
  }
  // Comes after the encoding, which can fail. Otherwise the client would await an answer to a
  // request that was never queued.
  client->AwaitAnswer(opCode);
  // SendInFrame sends nothing while the room waits, but a player in the workshop must still be
  // able to leave or to join another room.
  if (ClientManager::IsRequest(opCode) && client->RoomWaits()) m_Networker.SendNow();
  return true;
}

// Puts the current lobby and room in front of the entries, so the callers below give just what is
// particular to their command. CmdRoomLeave gives nothing, and its message holds these two alone.
bool ClientNetworkPeer::QueueInRoom(const char* request, OpCode opCode, std::vector<Entry> entries) {
  ClientManager* client = m_Networker.Client.get();
  if (!client || !client->InLobby() || !client->InRoom()) return Refuse(request, "not in a room");
  entries.insert(entries.begin(), {{PayloadFlag::LobbyName, client->CurrentLobby->Name, "lobbyName"},
                                   {PayloadFlag::RoomId, client->CurrentRoom->Id, "roomId"}});
  return Queue(request, opCode, entries);
}

bool ClientNetworkPeer::CmdLobbyJoinOrCreate(const std::string& userId, const std::string& userName,
                                             const std::string& lobbyName, const std::string& chatUserId) {
  return Queue("CmdLobbyJoinOrCreate", OpCode::LobbyJoinOrCreate,
               {{PayloadFlag::UserId, userId, "userId"},
                {PayloadFlag::UserName, userName, "userName"},
                {PayloadFlag::LobbyName, lobbyName, "lobbyName"},
                {PayloadFlag::ChatUserId, chatUserId, "chatUserId"}});
}
bool ClientNetworkPeer::CmdLobbyEventUpdate(const std::string& lobbyName) {
  return Queue("CmdLobbyEventUpdate", OpCode::LobbyEventUpdate, {{PayloadFlag::LobbyName, lobbyName, "lobbyName"}});
}
bool ClientNetworkPeer::CmdRoomCreate(const std::string& lobbyName, const RoomOptions& options) {
  return Queue("CmdRoomCreate", OpCode::RoomCreate,
               {{PayloadFlag::LobbyName, lobbyName, "lobbyName"}, {PayloadFlag::RoomOptions, options}});
}
bool ClientNetworkPeer::CmdRoomJoin(const std::string& lobbyName, const std::string& roomId,
                                    const PropertyContainer& userProperties) {
  // Queue checks texts only, so an empty container has to be refused here. The methods below do
  // the same for theirs.
  if (userProperties.Count() == 0) return Refuse("CmdRoomJoin", "userProperties is null or empty");
  // Doesn't go through QueueInRoom: the room meant is the one to enter, and the player may be in
  // none yet or still in another.
  return Queue("CmdRoomJoin", OpCode::RoomJoin,
               {{PayloadFlag::LobbyName, lobbyName, "lobbyName"},
                {PayloadFlag::RoomId, roomId, "roomId"},
                {PayloadFlag::UserProperties, userProperties}});
}
bool ClientNetworkPeer::CmdRoomLeave() { return QueueInRoom("CmdRoomLeave", OpCode::RoomLeave, {}); }
bool ClientNetworkPeer::CmdRoomEventPropertiesChanged(const PropertyContainer& roomProperties) {
  if (roomProperties.Count() == 0)
    return Refuse("CmdRoomEventPropertiesChanged", "roomProperties is null or empty or has no values");
  return QueueInRoom("CmdRoomEventPropertiesChanged", OpCode::RoomEventPropertiesChanged,
                     {{PayloadFlag::RoomProperties, roomProperties}});
}
bool ClientNetworkPeer::CmdRoomEventUserPropertiesChanged(const PropertyContainer& userProperties) {
  if (userProperties.Count() == 0)
    return Refuse("CmdRoomEventUserPropertiesChanged", "userProperties is null or empty or has no values");
  return QueueInRoom("CmdRoomEventUserPropertiesChanged", OpCode::RoomEventUserPropertiesChanged,
                     {{PayloadFlag::UserProperties, userProperties}});
}
bool ClientNetworkPeer::CmdRoomEventObjectInstantiate(const std::string& userId, int32_t instantiateId,
                                                      const ObjectSourceData& sourceData, const engine::Vec3& position,
                                                      const engine::Quat& rotation) {
  if (!sourceData.IsValid()) return Refuse("CmdRoomEventObjectInstantiate", "Source data is invalid");
  return QueueInRoom("CmdRoomEventObjectInstantiate", OpCode::RoomEventObjectInstantiate,
                     {{PayloadFlag::OwnerUserId, userId, "userId"},
                      {PayloadFlag::InstantiateId, instantiateId},
                      {PayloadFlag::Data, sourceData},
                      {PayloadFlag::Position, position},
                      {PayloadFlag::Rotation, rotation}});
}
bool ClientNetworkPeer::CmdRoomEventObjectStream(std::vector<SerializeViewData> roomObjectData) {
  return QueueInRoom("CmdRoomEventObjectStream", OpCode::RoomEventObjectStream,
                     {{PayloadFlag::RoomObjectData, std::move(roomObjectData)}});
}
// The key isn't marked as required, so an empty one is sent too.
bool ClientNetworkPeer::CmdRoomEventObjectDestroy(int32_t roomObjectViewId, const std::string& bufferedKey) {
  return QueueInRoom("CmdRoomEventObjectDestroy", OpCode::RoomEventObjectDestroy,
                     {{PayloadFlag::RoomObjectViewId, roomObjectViewId}, {PayloadFlag::BufferedKey, bufferedKey}});
}
bool ClientNetworkPeer::CmdRoomGetBufferedCommands(const std::string& userId) {
  // If the request is refused, the waiting commands are kept, since no new set of objects has been
  // asked for.
  if (!QueueInRoom("CmdRoomGetBufferedCommands", OpCode::RoomGetBufferedCommands,
                   {{PayloadFlag::UserId, userId, "userId"}}))
    return false;
  // Waiting notifications and news about objects were meant for the former level.
  Drop(IsOfLevel);
  return true;
}
bool ClientNetworkPeer::CmdRoomEventRPC(Nox::Serialization::Bytes rpcData) {
  return QueueInRoom("CmdRoomEventRPC", OpCode::RoomEventRPC, {{PayloadFlag::RoomRpcData, std::move(rpcData)}});
}
bool ClientNetworkPeer::CmdGameEventsRegisterPlayerAsMember() {
  return QueueInRoom("CmdGameEventsRegisterPlayerAsMember", OpCode::RoomRegAsMember_GE, {});
}
bool ClientNetworkPeer::CmdGameEventsUnregisterPlayerAsMember() {
  return QueueInRoom("CmdGameEventsUnregisterPlayerAsMember", OpCode::RoomUnregAsMember_GE, {});
}
bool ClientNetworkPeer::CmdGameEventsSendData(const std::string& unqueEventId,
                                              const Common::GameEvents::ValueMap& payload) {
  return QueueInRoom("CmdGameEventsSendData", OpCode::RoomClientEventData_GE,
                     {{PayloadFlag::UnqueEventId, unqueEventId}, {PayloadFlag::Data, payload}});
}
bool ClientNetworkPeer::CmdGameEventsSendCmd(const std::string& unqueEventId,
                                             Common::GameEvents::EventClientCmdFlags flag, Value value) {
  return QueueInRoom(
      "CmdGameEventsSendCmd", OpCode::RoomClientEventCommand_GE,
      {{PayloadFlag::UnqueEventId, unqueEventId}, {PayloadFlag::Type, flag}, {PayloadFlag::Value, std::move(value)}});
}
bool ClientNetworkPeer::CmdClanTournamentSendScore(const std::string& clanId, const std::string& eventId,
                                                   int32_t score) {
  // A score of 0 or -5 is refused, and 1 is the least that is sent.
  if (score < 1) return Refuse("CmdClanTournamentSendScore", "score is less or equal to 0");
  // Needs no room or lobby: its gate is open in any state as long as the client is connected.
  return Queue(
      "CmdClanTournamentSendScore", OpCode::CT_SendScore,
      {{PayloadFlag::Id, clanId, "clanId"}, {PayloadFlag::AdditionalId, eventId}, {PayloadFlag::Value, score}});
}
// Doesn't count as a request, since its gate names no awaiting state. The client's state stays as
// it is, and the answer takes its turn in the queue unless the command asks to be executed
// immediately.
bool ClientNetworkPeer::CmdClanTournamentGetData() {
  return Queue("CmdClanTournamentGetData", OpCode::CT_GetData, {{PayloadFlag::Value, int32_t(0)}});
}

}  // namespace Drav::Multiplayer::Client
