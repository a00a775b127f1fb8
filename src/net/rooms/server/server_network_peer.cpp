/*
 * Runs the commands that clients send and collects what goes back to them. A batch is split into
 * messages, and each runs the handler registered for its op code, which gets the whole
 * ServerManager and may queue new messages here while the batch is still running. Queued messages
 * wait in one queue for all clients until ServerManager::Send has them sorted into one list per
 * connection and sent. The functions that build messages come in two kinds: those with a
 * connection pass the result to ServerManager::Answer, which charges the client and then queues it
 * here, while the static ones return it for the caller to queue.
 */
#include "net/rooms/server/server_network_peer.h"

#include "net/rooms/server/server_manager.h"
#include "net/wire/command_handlers.h"

namespace Drav::Multiplayer::Server {

using Common::PayloadFlag;

// Only stores the reference. ServerManager builds this peer before its LobbyController and
// RoomController, so neither may be used here.
ServerNetworkPeer::ServerNetworkPeer(ServerManager& server) : m_Server(server) {}

void ServerNetworkPeer::ReceiveIncomingCommands(ConnectionId connection, TransferReader& batch) {
  using Common::CommandTransfer;
  // Each message borrows a command from the pool, stamped with the current tick, and
  // ExecuteCommand gives it back before the next message runs.
  auto execute = [&](CommandMessage message) {
    ExecuteCommand(connection, m_CommandPool.Get(std::move(message), m_Server.Network.Tick()));
  };
  // All other clients wait while the server runs a batch. So it refuses a longer one than the game sends.
  CommandTransfer::ReceiveIncomingCommands(batch, execute, CommandTransfer::MaxCommandsToServer);
}

void ServerNetworkPeer::ExecuteCommand(ConnectionId connection, NetworkCommand& command) {
  // The destructor gives the command back on each way out: after the handler, without a handler,
  // or when the handler throws. The caller must not use the command afterwards.
  struct Release {
    NetworkCommand& Command;
    ~Release() { Command.Release(); }
  } release{command};
  if (auto handler = Common::CommandHandlerProvider::ProvideForServer(command.OpCode))
    handler(m_Server, connection, command);
}

void ServerNetworkPeer::EnqueueCommand(ConnectionId connection, EncodedCommand command) {
  if (!command) return;
  // Counts a message once for each receiver: 200 bytes queued for 50 clients add 10,000.
  // HasFullFrame compares this sum with MaxBytesInFrame.
  m_QueuedBytes += command->size();
  m_OutgoingCommandQueue.push_back({connection, std::move(command)});
}

void ServerNetworkPeer::SendOutgoingCommands() {
  auto send = [this](ConnectionId connection, std::vector<EncodedCommand>& list) {
    m_Server.CommandTransfer.ServerSendCommandsToClient(connection, list, m_Server.Network.Tick());
    list.clear();
  };
  // Takes messages from the front, so each client gets its own in the order in which they were
  // queued. The limit counts messages for all clients together: of 30,000 queued, 25,500 leave now
  // and 4,500 stay for the next call. Bytes don't end this loop; they only hold back new calls
  // through HasFullFrame.
  for (size_t moved = 0; moved < MaxCommandsInFrame && !m_OutgoingCommandQueue.empty(); ++moved) {
    Outgoing& next = m_OutgoingCommandQueue.front();
    // Has to come before the move below, which takes the message out of the queue's entry.
    m_QueuedBytes -= next.Command->size();
    std::vector<EncodedCommand>& list = m_OutgoingCommandListForSend[next.Connection];
    list.push_back(std::move(next.Command));
    // A full list leaves at once and starts again empty, so one client may get several batches in
    // a frame.
    if (list.size() == Common::CommandTransfer::MaxCommandsToClient) send(next.Connection, list);
    m_OutgoingCommandQueue.pop_front();
  }
  // Drops the list of a client that gets nothing now. The others keep their memory for the next frame.
  std::erase_if(m_OutgoingCommandListForSend, [&](auto& client) { return client.second.empty(); });
  // The lists left here hold at least one message. A client whose messages just filled its batches
  // has lost its empty list above, but all of them are already sent. After this loop each list is
  // empty again.
  for (auto& [connection, list] : m_OutgoingCommandListForSend) send(connection, list);
}

// The queue and its sum must be cleared together. A sum left over could keep HasFullFrame true,
// and ServerManager::Receive would go on holding calls back. The lists per client are already
// empty between two sends.
void ServerNetworkPeer::Reset() {
  m_OutgoingCommandQueue.clear();
  m_QueuedBytes = 0;
}

EncodedCommand ServerNetworkPeer::Build(CommandMessageBuilder& builder) {
  CommandMessage message = builder.Build();
  try {
    // If a value can't be encoded, only this message is lost and the frame goes on. Callers
    // needn't test the empty result: EnqueueCommand and Answer both skip it, and Answer doesn't
    // charge for it.
    return Common::Encode(message);
  } catch (const std::exception& error) {
    NetworkLogger::LogError("[ServerNetworkPeer {}] Creating commands failed: {}", engine::EnumText(message.OpCode),
                            error.what());
    return {};
  }
}

void ServerNetworkPeer::CmdLobbyJoinOrCreate(ConnectionId connection, ResponseCode code, const std::string& lobbyName) {
  m_Server.Answer(connection, Build(CommandMessageBuilder(OpCode::LobbyJoinOrCreate)
                                        .WithFlagValue(PayloadFlag::ServerReponceCode, code)
                                        .WithFlagValue(PayloadFlag::LobbyName, lobbyName)));
}
void ServerNetworkPeer::CmdRoomCreate(ConnectionId connection, ResponseCode code) {
  m_Server.Answer(connection,
                  Build(CommandMessageBuilder(OpCode::RoomCreate).WithFlagValue(PayloadFlag::ServerReponceCode, code)));
}
void ServerNetworkPeer::CmdRoomJoin(ConnectionId connection, ResponseCode code, Value info, Value roomProperties,
                                    Value playerProperties, int32_t secondsBarred) {
  CommandMessageBuilder builder(OpCode::RoomJoin);
  builder.WithFlagValue(PayloadFlag::ServerReponceCode, code)
      .WithFlagValue(PayloadFlag::RoomInfo, std::move(info))
      .WithFlagValue(PayloadFlag::RoomProperties, std::move(roomProperties))
      .WithFlagValue(PayloadFlag::RoomUsersProperties, std::move(playerProperties));
  // The other flags are written even for a refused join, with default values. Time appears only
  // when there is a wait to tell, so 0 sends no flag.
  if (secondsBarred > 0) builder.WithFlagValue(PayloadFlag::Time, secondsBarred);
  m_Server.Answer(connection, Build(builder));
}
void ServerNetworkPeer::CmdRoomLeave(ConnectionId connection, ResponseCode code) {
  m_Server.Answer(connection,
                  Build(CommandMessageBuilder(OpCode::RoomLeave).WithFlagValue(PayloadFlag::ServerReponceCode, code)));
}

EncodedCommand ServerNetworkPeer::CreateResponceLobbyEventUpdate(std::vector<RoomInfo> rooms) {
  return Build(CommandMessageBuilder(OpCode::LobbyEventUpdate).WithFlagValue(PayloadFlag::RoomInfo, std::move(rooms)));
}
EncodedCommand ServerNetworkPeer::RoomEventUserLeave(const std::string& userId, const PropertyContainer& properties) {
  return Build(CommandMessageBuilder(OpCode::RoomEventUserLeave)
                   .WithFlagValue(PayloadFlag::UserId, userId)
                   .WithFlagValue(PayloadFlag::UserProperties, properties));
}
EncodedCommand ServerNetworkPeer::RoomEventUserEnter(const std::string& userId, const PropertyContainer& properties) {
  return Build(CommandMessageBuilder(OpCode::RoomEventUserEnter)
                   .WithFlagValue(PayloadFlag::UserId, userId)
                   .WithFlagValue(PayloadFlag::UserProperties, properties));
}
EncodedCommand ServerNetworkPeer::RoomEventPropertiesChanged(const PropertyContainer& roomProperties) {
  return Build(CommandMessageBuilder(OpCode::RoomEventPropertiesChanged)
                   .WithFlagValue(PayloadFlag::RoomProperties, roomProperties));
}
EncodedCommand ServerNetworkPeer::RoomEventUserPropertiesChanged(const std::string& userId,
                                                                 const PropertyContainer& properties) {
  return Build(CommandMessageBuilder(OpCode::RoomEventUserPropertiesChanged)
                   .WithFlagValue(PayloadFlag::UserId, userId)
                   .WithFlagValue(PayloadFlag::UserProperties, properties));
}
EncodedCommand ServerNetworkPeer::CreareResponceRoomEventObjectInstantiate(const RoomObjectServerInfo& object) {
  return Build(CommandMessageBuilder(OpCode::RoomEventObjectInstantiate)
                   .WithFlagValue(PayloadFlag::InstantiateId, object.InstantiateId)
                   .WithFlagValue(PayloadFlag::OwnerUserId, object.OwnerUserId)
                   .WithFlagValue(PayloadFlag::RoomObjectViewId, object.ViewId)
                   .WithFlagValue(PayloadFlag::Data, object.SourceData)
                   .WithFlagValue(PayloadFlag::Position, object.StartedPosition)
                   .WithFlagValue(PayloadFlag::Rotation, object.StartedRotation));
}
EncodedCommand ServerNetworkPeer::CreateResponceRoomEventObjectStream(std::vector<SerializeViewData> views) {
  return Build(CommandMessageBuilder(OpCode::RoomEventObjectStream)
                   .WithFlagValue(PayloadFlag::RoomObjectData, std::move(views)));
}
EncodedCommand ServerNetworkPeer::CreateResponceRoomEventObjectDestroy(int32_t viewId) {
  return Build(
      CommandMessageBuilder(OpCode::RoomEventObjectDestroy).WithFlagValue(PayloadFlag::RoomObjectViewId, viewId));
}
EncodedCommand ServerNetworkPeer::CreateResponceRoomEventRPC(const Nox::Serialization::Bytes& rpcData) {
  return Build(CommandMessageBuilder(OpCode::RoomEventRPC).WithFlagValue(PayloadFlag::RoomRpcData, rpcData));
}

EncodedCommand ServerNetworkPeer::CrateCmdRoomNotification(TextType text, const std::vector<Value>& args,
                                                           TextType additionalText,
                                                           const std::vector<Value>& additionalArgs) {
  CommandMessageBuilder builder(OpCode::RoomNotification);
  builder.WithFlagValue(PayloadFlag::Text, text);
  if (!args.empty()) builder.WithFlagValue(PayloadFlag::FormatedArgs, args);
  // Additional arguments count only together with an additional text; given with TextType::None,
  // they are dropped.
  if (additionalText != TextType::None) {
    builder.WithFlagValue(PayloadFlag::AdditionalText, additionalText);
    if (!additionalArgs.empty()) builder.WithFlagValue(PayloadFlag::AdditionalFormatedArgs, additionalArgs);
  }
  return Build(builder);
}

EncodedCommand ServerNetworkPeer::CrateCmdGameEventsSendReward(const std::string& eventUnqueId,
                                                               Common::GameEvents::EventRewardType type,
                                                               int32_t rewardValue) {
  return Build(CommandMessageBuilder(OpCode::RoomReceiveReward_GE)
                   .WithFlagValue(PayloadFlag::Data, eventUnqueId)
                   .WithFlagValue(PayloadFlag::Type, type)
                   .WithFlagValue(PayloadFlag::Value, rewardValue));
}

EncodedCommand ServerNetworkPeer::CrateCmdClanTournamentSendData(
    const Network::Common::Clans::Tournaments::ClanEventData& event) {
  // Time holds the end of the event here, but a number of seconds in CmdRoomJoin. A reader has to
  // know the op code first.
  return Build(CommandMessageBuilder(OpCode::CT_GetData)
                   .WithFlagValue(PayloadFlag::Id, event.UniqueEventId)
                   .WithFlagValue(PayloadFlag::Time, event.EndAt)
                   .WithFlagValue(PayloadFlag::Data, event.Entries));
}

}  // namespace Drav::Multiplayer::Server
