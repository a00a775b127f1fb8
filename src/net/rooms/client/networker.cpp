/*
 * Runs the client's connection from opening to closing, and the requests made over it. A request
 * is checked against the client's state, then goes out either as a command through
 * ClientNetworkPeer or as a direct call whose answer is matched with a waiting Question. The
 * waiting methods are coroutines that test a condition until it holds, the time runs out or the
 * connection changes. Both connecting and disconnecting raise m_Connection, so a coroutine that
 * remembers an older number knows that the Client and m_Network it began with are no longer
 * current.
 */
#include "net/rooms/client/networker.h"

namespace Drav::Multiplayer::Bootstrap {

using Client::ClientState;
using Client::Rooms::ResponceInstantiateRoomObject;
using Client::Rooms::ResponsePropertyContainer;
using Client::Rooms::ResponsePropertyContainers;
using Common::ConnectionOptions;
using engine::Clock;
using engine::Task;

namespace {

constexpr double TimeToConnect = 30;  // seconds; a transport usually gives up earlier
constexpr double TimeToSettle = 1;    // until a new connection counts as usable

}  // namespace

Networker::Networker() : ClientNetworkPeer(*this), RoomController(*this) {
  Common::RegisterGameTypes();
  CommandTransfer.IsConnected = [this] { return IsConnected(); };
  CommandTransfer.ReceiveCommandsFromClientRPC = [this](std::span<const uint8_t> batch) {
    // m_Network is used without a test, so a batch may only be handed over while there is a
    // connection.
    m_Network->Call(engine::CallId(RoomCall::ReceiveCommandsFromClientRPC), batch);
  };
}

Networker::~Networker() {
  // Set first, because Disconect then doesn't call the listeners of OnDisconnected.
  AppQuits = true;
  Disconect(DisconnectCause::ApplicationQuit);
  EndLife();
}

Networker& Networker::Instance() {
  static Networker* game = new Networker;  // outlives everybody who listens to it
  return *game;
}

void Networker::Receive() {
  // Disconect puts the old network and client here instead of destroying them, since it may be
  // called from one of their own handlers. By the next Receive those handlers have returned.
  m_Retired.clear();
  // The local pointer keeps the network alive until its Receive returns, even if a handler
  // disconnects and empties m_Network.
  if (auto network = m_Network) network->Receive();
}

void Networker::Send() {
  // Commands are handed to the network before the flush, so that they leave in this frame and not
  // in the next.
  ClientNetworkPeer.SendInFrame();
  if (m_Network) m_Network->Flush();
}

// Sends batch after batch until no command waits, without regard to the send rate.
void Networker::SendNow() {
  if (!IsConnected()) return;
  while (ClientNetworkPeer.Outgoing() > 0) ClientNetworkPeer.SendOutgoingCommands();
  m_Network->Flush();
}

// Connecting.

Task<ServerResponse> Networker::ConnectClientWitthOptionsAsync(ConnectionOptions options) {
  // The options come by value, as a reference could be dead once the coroutine has been suspended.
  ResponseCode code = Check("ConnectClientWitthOptionsAsync",
                            {{Client != nullptr, ResponseCode::ClientAlreadyConnected},
                             {Extensions::IsBlank(options.UserId), ResponseCode::ClientUserIdIsNullOrWhiteSpace}});
  if (code != ResponseCode::Ok) co_return code;
  const int connection = ++m_Connection;
  // Made before the first wait, so that a second call in the meantime is refused with
  // ClientAlreadyConnected.
  Client = std::make_unique<Client::ClientManager>(options);
  std::unique_ptr<engine::ClientTransport> transport;
  if (OpenTransport) transport = co_await OpenTransport();
  // Somebody disconnected while the transport was being opened, and may have connected anew.
  // Client and m_Network are then not this call's to touch.
  if (m_Connection != connection) co_return ResponseCode::ClientNotConnected;
  if (!transport) {
    NetworkLogger::LogError("[Networker] Failed to get domain");
    // Takes Client away again. Otherwise each later attempt would be refused as already connected.
    Disconect(DisconnectCause::UnknownServerError);
    co_return ResponseCode::TimeoutConnectionToServer;
  }
  m_Network = std::make_shared<engine::NetworkClient>(std::move(transport));
  Listen();
  // The 30 seconds also cover the second that BecomeUsable waits after the transport has
  // connected.
  bool usable = co_await Answered([this] { return IsConnected(); }, TimeToConnect);
  if (usable) co_return ResponseCode::Ok;
  // With another number the connection has been ended already, and disconnecting here could hit
  // its successor.
  if (m_Connection == connection) Disconect(DisconnectCause::ServerTimeout);
  co_return ResponseCode::TimeoutConnectionToServer;
}

void Networker::Listen() {
  m_Network->OnConnected.Add([this] { BecomeUsable().Detach(); });
  m_Network->OnDisconnected.Add([this](const std::string& reason) {
    engine::LogWarning("[Networker] Disconnected: {}", reason);  // the player reads it in his terminal
    Disconect(DisconnectCause::ServerDisconnected);
  });
  m_Network->On(engine::CallId(RoomCall::ReceiveCommandFromServerRPC),
                [this](std::span<const uint8_t> batch) { ClientNetworkPeer.ReceiveIncomingCommands(batch); });
  m_Network->On(engine::CallId(RoomCall::TargetDisconnectPlayer), [this](std::span<const uint8_t> content) {
    Disconect(DisconnectCause(TransferReader(content).ReadNext<uint8_t>()));
  });
  for (RoomCall answer :
       {RoomCall::TargetLeaveLobbyResult, RoomCall::TargetGetPlayersResult, RoomCall::TargetGetPropertiesRoomResult})
    m_Network->On(engine::CallId(answer), [this, answer](std::span<const uint8_t> content) {
      TransferReader reader(content);
      auto key = reader.ReadNext<std::string>();
      // An answer goes to the oldest open question of its kind with the same key, so two equal
      // questions are answered in the order they were asked. An answer that fits none is dropped.
      for (auto& question : m_Questions)
        if (question->AnsweredBy == answer && question->Key == key && !question->Content) {
          // The reader has passed the key, so Ask goes on with the response code.
          question->Content = std::move(reader);
          return;
        }
    });
}

// Lets a new connection settle for a second of real time before requests are allowed and the
// listeners are told.
Task<void> Networker::BecomeUsable() {
  const int connection = m_Connection;
  co_await engine::Delay(TimeToSettle, Clock::Real);
  // If the connection ended during the delay, Client may be null or belong to another connection.
  // With the same number it is still the one from before.
  if (m_Connection != connection) co_return;
  Client->IsConnected = true;
  Client->SetClientState(ClientState::Connected);
  ClientNetworkEvents.OnConnectedToServer();
}

void Networker::Disconect(DisconnectCause cause) {
  // Raised before anything is torn down, so that every waiting coroutine finds its number out of
  // date and leaves Client alone.
  ++m_Connection;
  if (m_Network) {
    m_Network->Disconnect();
    m_Retired.push_back(std::exchange(m_Network, {}));
  }
  if (Client) {
    Client->SetClientState(ClientState::Disconnected);
    Client->IsConnected = false;
    m_Retired.push_back(std::shared_ptr<Client::ClientManager>(std::move(Client)));
  }
  ClientNetworkPeer.Reset();
  // Comes last, when Client and m_Network are empty, so a listener may start a new connection at
  // once.
  if (!AppQuits) ClientNetworkEvents.OnDisconnected(cause);
}

// Waiting.

Task<bool> Networker::Answered(std::function<bool()> test, double seconds, Clock clock) {
  // The number of the connection at the start. If it changes, the wait ends at once and the answer
  // is false.
  const int connection = m_Connection;
  double last = engine::loop.Time.Now(clock);
  co_await engine::Until([&] {
    // A browser may have paused the page for long. The answers that came meanwhile are read only now, so the pause
    // counts as a short moment.
    const double now = engine::loop.Time.Now(clock);
    // Takes the time since the last test off what is left, but at most one second. With 30 seconds
    // left, a pause of 60 leaves 29, while a frame of 0.02 leaves 29.98.
    seconds -= std::min(now - std::exchange(last, now), 1.0);
    // The order matters: tests read through Client, which may be null once the connection has
    // changed, so the number is compared first.
    return m_Connection != connection || seconds <= 0 || test();
  });
  // Tested once more, so that an answer which arrives just as the time runs out still counts.
  co_return m_Connection == connection&& test();
}

// For requests after which the client can't know where it stands if no answer comes: it gives up
// the connection. One that has ended or been replaced meanwhile is left alone.
Task<bool> Networker::AnsweredOrDisconnect(std::function<bool()> test, double seconds) {
  const int connection = m_Connection;
  bool answered = co_await Answered(test, seconds);
  if (!answered && m_Connection == connection) Disconect(DisconnectCause::ServerTimeout);
  co_return answered;
}

Task<std::shared_ptr<Networker::Question>> Networker::Ask(RoomCall call, RoomCall answer, std::string key,
                                                          TransferBuilder arguments, double seconds,
                                                          ResponseCode timeout) {
  auto question = std::make_shared<Question>(Question{answer, std::move(key), {}});
  // Listed before the call goes out, so that the answer can find it.
  m_Questions.push_back(question);
  m_Network->Call(engine::CallId(call), arguments.Build());
  co_await Answered([&] { return question->Content.has_value(); }, seconds);
  // From here on a late answer finds no question. The caller keeps this one alive through the
  // shared pointer.
  std::erase(m_Questions, question);
  // Takes only the code. What follows it in Content is left for the caller to read, and without an
  // answer Content stays empty.
  question->Response = question->Content ? question->Content->ReadNext<ResponseCode>() : timeout;
  co_return question;
}

// Logs and returns the first refusal that holds, so their order decides which code is reported.
// All conditions are worked out before the call, so an earlier one doesn't shield a later one from
// a null Client.
ResponseCode Networker::Check(const char* request, std::initializer_list<Refusal> refusals) {
  for (const Refusal& refusal : refusals) {
    if (!refusal.Holds) continue;
    NetworkLogger::LogError("[{}] Failed, Code: {}", request, engine::EnumText(refusal.Code));
    return refusal.Code;
  }
  return ResponseCode::Ok;
}

// The general refusals come first, and the caller's own are only looked at if none of those holds.
bool Networker::MayInRoom(const char* request, std::initializer_list<Refusal> refusals) const {
  ResponseCode code = Check(request, {{!Client, ResponseCode::ClientIsNull},
                                      {!IsConnected(), ResponseCode::ClientNotConnected},
                                      {!InLobby(), ResponseCode::ClientLobbyIsNull},
                                      {!InRoom(), ResponseCode::ClientNotInRoom}});
  return code == ResponseCode::Ok && Check(request, refusals) == ResponseCode::Ok;
}

// Lobbies.

Task<bool> Networker::LobbyJoinOrCreateAsync(std::string lobbyName) {
  // Being in a lobby already is enough, whatever its name is.
  if (InLobby()) co_return true;
  ResponseCode code =
      Check("LobbyJoinOrCreateAsync", {{!IsConnected(), ResponseCode::ClientNotConnected},
                                       {Extensions::IsBlank(lobbyName), ResponseCode::LobbyNameIsNullOrWhiteSpace}});
  if (code != ResponseCode::Ok) co_return false;
  const auto& player = *Client->LocalPlayer;
  // The version becomes part of the name: "Race" with version "0.1" asks for "Race0.1".
  bool isSent = ClientNetworkPeer.CmdLobbyJoinOrCreate(player.UserId, player.Name, lobbyName + Client->AppVersion,
                                                       Client->ChatUserId);
  if (!isSent) {
    NetworkLogger::LogError("[LobbyJoinOrCreateAsync] Failed, isSend: False");
    co_return false;
  }
  bool joined = co_await AnsweredOrDisconnect([this] { return InLobby(); }, Keys::SERVER_TIMEOUT_JOIN_OR_CREATE_LOBBY);
  // Its result is ignored, because the lobby has been joined even if this request is refused.
  if (joined) RequestCurrentLobbyUpdateRoomsData();
  co_return joined;
}

bool Networker::RequestCurrentLobbyUpdateRoomsData() {
  return Check("RequestCurrentLobbyUpdateRoomsData",
               {{!IsConnected(), ResponseCode::ClientNotConnected}, {!InLobby(), ResponseCode::ClientNotInLobby}}) ==
             ResponseCode::Ok &&
         ClientNetworkPeer.CmdLobbyEventUpdate(Client->CurrentLobby->Name);
}

Task<ServerResponse> Networker::LeaveLobbyAsync() {
  ResponseCode code = Check("LeaveLobbyAsync", {{!IsConnected(), ResponseCode::ClientNotConnected},
                                                {!InLobby(), ResponseCode::ClientNotInLobby}});
  if (code != ResponseCode::Ok) co_return code;
  // A copy, since CurrentLobby may vanish during the wait. The name is also the key by which the
  // answer is found.
  std::string lobbyName = Client->CurrentLobby->Name;
  TransferBuilder arguments;
  arguments.Write(lobbyName).Write(Client->LocalPlayer->UserId);
  auto question = co_await Ask(RoomCall::ServerLeaveLobby, RoomCall::TargetLeaveLobbyResult, lobbyName,
                               std::move(arguments), Keys::SERVER_TIMEOUT_LEAVE_LOBBY, ResponseCode::LevaeLobbyTimeout);
  const ServerResponse response = question->Response;
  if (!question->Content)
    NetworkLogger::LogWarning("Timeout leave lobby: {}", Client::LobbyClientView{lobbyName}.ToDebugString());
  if (response.IsOk && Client) {
    Client->CurrentLobby.reset();
    Client->SetClientState(ClientState::Connected);  // so that another lobby can be joined
    ClientEvents.OnLeaveLobby();
  } else {
    NetworkLogger::LogError("[LeaveLobbyAsync] Failed, Response: {}", response.ToDebugString());
  }
  co_return response;
}

// Rooms.

Task<bool> Networker::CreateRoomAsync(RoomOptions roomOptions) {
  ResponseCode code =
      Check("CreateRoomAsync", {{Extensions::IsBlank(roomOptions.Name), ResponseCode::RoomNameIsNullOrWhiteSpace},
                                {!Client, ResponseCode::ClientIsNull},
                                {!IsConnected(), ResponseCode::ClientNotConnected},
                                {!InLobby(), ResponseCode::ClientLobbyIsNull},
                                {InRoom(), ResponseCode::ClientAlreadyInRoom}});
  if (code != ResponseCode::Ok) co_return false;
  if (!ClientNetworkPeer.CmdRoomCreate(Client->CurrentLobby->Name, roomOptions)) {
    NetworkLogger::LogError("[CreateRoomAsync] Failed, IsSend: False");
    co_return false;
  }
  const int connection = m_Connection;
  // True means that the state has moved on from CreatingRoom in time, not that a room exists.
  bool answered = co_await Answered([this] { return Client->ClientState != ClientState::CreatingRoom; },
                                    Keys::SERVER_TIMEOUT_CREATE_ROOM);
  // Unlike joining or leaving, a timeout here keeps the connection and only puts the state back to
  // the lobby.
  if (!answered && m_Connection == connection) Client->SetClientState(ClientState::JoinedOnLobby);
  co_return answered;
}

Task<ServerResponse> Networker::JoinRoomAsync(std::string roomId) {
  ResponseCode code =
      Check("JoinRoomAsync", {{Extensions::IsBlank(roomId), ResponseCode::RoomIdIsNullOrWhiteSpace},
                              {!Client, ResponseCode::ClientIsNull},
                              {!IsConnected(), ResponseCode::ClientNotConnected},
                              {!InLobby(), ResponseCode::ClientLobbyIsNull},
                              {InRoom() && Client->CurrentRoom->Id == roomId, ResponseCode::ClientAlreadyInRoom}});
  // Being in another room isn't refused here, only joining the same one again.
  if (code != ResponseCode::Ok) co_return code;
  if (!ClientNetworkPeer.CmdRoomJoin(Client->CurrentLobby->Name, roomId, Client->LocalPlayer->CustomProperties)) {
    NetworkLogger::LogError("[JoinRoomAsync] Failed, IsSend: False");
    co_return ResponseCode::SendError;
  }
  bool answered = co_await AnsweredOrDisconnect([this] { return Client->Joined.Code != ResponseCode::None; },
                                                Keys::SERVER_TIMEOUT_JOIN_ROOM);
  // Answered means that the connection hasn't changed, so Client is there to be read. Joined may
  // still hold a refusal.
  if (answered) co_return Client->Joined;
  co_return ResponseCode::RoomJoinTimeout;
}

Task<bool> Networker::LeaveRoomAsync() {
  ResponseCode code = Check("LeaveRoomAsync", {{!IsConnected(), ResponseCode::ClientNotConnected},
                                               {!InRoom(), ResponseCode::ClientNotInRoom}});
  if (code != ResponseCode::Ok) co_return false;
  if (!ClientNetworkPeer.CmdRoomLeave()) {
    NetworkLogger::LogError("[LeaveRoomAsync] Failed, isSend: False");
    // The leave command couldn't be queued, so the client gets out of the room by ending the
    // connection.
    Disconect(DisconnectCause::UnknownClientError);
    co_return false;
  }
  bool left = co_await AnsweredOrDisconnect([this] { return Client->ClientState != ClientState::LeavingRoom; },
                                            Keys::SERVER_TIMEOUT_LEAVE_ROOM);
  co_return left;
}

// Leaves without waiting for the outcome. Any state but JoinedOnRoom is passed over, so a leave
// that is under way isn't started twice.
void Networker::AbandonRoom() {
  if (!IsConnected() || Client->ClientState != ClientState::JoinedOnRoom) return;
  LeaveRoomAsync().Detach();
  // Follows the leave request, so that its command goes out now instead of waiting for the next
  // batch.
  SendNow();
}

bool Networker::GetBufferedCommands() {
  return MayInRoom("GetBufferedCommands") && ClientNetworkPeer.CmdRoomGetBufferedCommands(Client->LocalPlayer->UserId);
}
bool Networker::SendRoomProperies(const PropertyContainer& container) {
  return MayInRoom("SendRoomProperies", {{container.Count() == 0, ResponseCode::DataNotValid}}) &&
         ClientNetworkPeer.CmdRoomEventPropertiesChanged(container);
}
bool Networker::SendPlayerProperies(const PropertyContainer& container) {  // refused quietly: the next join sends them
  // The star asks the player's view itself, which counts as true only if it has a user id.
  // IsConnected comes first, as the rest reads through Client.
  return IsConnected() && container.Count() > 0 && *Client->LocalPlayer && InRoom() && InLobby() &&
         ClientNetworkPeer.CmdRoomEventUserPropertiesChanged(container);
}

Task<std::shared_ptr<Networker::Question>> Networker::AskAboutRoom(const char* request, RoomCall call, RoomCall answer,
                                                                   double seconds, ResponseCode timeout,
                                                                   const char* subject) {
  // Every refusal is given as ClientNotInRoom, and the exact code is only in the log. Content is
  // empty here, so callers must look at Response before they read on.
  if (!MayInRoom(request)) co_return std::make_shared<Question>(Question{.Response = ResponseCode::ClientNotInRoom});
  // Copied for the same reason as a lobby's name: it is the key of the answer and is still needed
  // after the wait.
  const std::string roomId = Client->CurrentRoom->Id;
  TransferBuilder arguments;
  arguments.Write(Client->CurrentLobby->Name).Write(roomId);
  auto question = co_await Ask(call, answer, roomId, std::move(arguments), seconds, timeout);
  if (!question->Content) NetworkLogger::LogWarning("Timeout get {}: {}", subject, roomId);
  if (!question->Response.IsOk)
    NetworkLogger::LogError("[{}] Failed, Response: {}", request, question->Response.ToDebugString());
  co_return question;
}

Task<ResponsePropertyContainers> Networker::GetPlayersInRoom() {
  auto question = co_await AskAboutRoom("GetPlayersInRoom", RoomCall::ServerGetPlayersInRoom,
                                        RoomCall::TargetGetPlayersResult, Keys::SERVER_TIMEOUT_GET_PLAYERS_IN_ROOM,
                                        ResponseCode::GetPlayerRoomTimeout, "player in room");
  ResponsePropertyContainers result{{}, question->Response};
  // After the response code come the number of players and then one container for each. A number
  // of 0 or less gives an empty list.
  if (result.Response.IsOk)
    for (int left = question->Content->ReadNext<int32_t>(); left > 0; --left)
      result.Containers.push_back(question->Content->ReadNext<PropertyContainer>());
  co_return result;
}

Task<ResponsePropertyContainer> Networker::GetPropertiesRoom() {
  auto question = co_await AskAboutRoom(
      "GetPropertiesRoom", RoomCall::ServerGetPropertiesRoom, RoomCall::TargetGetPropertiesRoomResult,
      Keys::SERVER_TIMEOUT_GET_PROPERTIES_ROOM, ResponseCode::GetPropertiesRoomTimeout, "properties room");
  ResponsePropertyContainer result{{}, question->Response};
  if (result.Response.IsOk) result.Container = question->Content->ReadNext<PropertyContainer>();
  co_return result;
}

Task<ResponceInstantiateRoomObject> Networker::InstantiateRoomObjectAsync(ObjectSourceData data, engine::Vec3 position,
                                                                          engine::Quat rotation) {
  ResponceInstantiateRoomObject result;
  if (!MayInRoom("InstantiateRoomObjectAsync", {{!data.IsValid(), ResponseCode::DataNotValid}})) {
    // MayInRoom only says no, so the code is chosen again here. Data that isn't valid gives
    // DataNotValid, even outside a room, and any other refusal gives ClientNotInRoom.
    result.Response = data.IsValid() ? ResponseCode::ClientNotInRoom : ResponseCode::DataNotValid;
    co_return result;
  }
  result = co_await RoomController.InstantiateRoomObjectAsync(std::move(data), position, rotation);
  if (!result.Response.IsOk)
    NetworkLogger::LogError("[InstantiateRoomObjectAsync] Failed, Response: {}", result.Response.ToDebugString());
  co_return result;
}

// Events and tournaments.

bool Networker::GameEventsRegisterPlayerAsMember() {
  return MayInRoom("GameEventsRegisterPlayerAsMember") && ClientNetworkPeer.CmdGameEventsRegisterPlayerAsMember();
}
bool Networker::GameEventsUnregisterPlayerAsMember() {
  // When the game quits outside a room there is nothing to unregister from, so this returns before
  // MayInRoom would log an error.
  if (AppQuits && !InRoom()) return false;
  return MayInRoom("GameEventsUnregisterPlayerAsMember") && ClientNetworkPeer.CmdGameEventsUnregisterPlayerAsMember();
}
bool Networker::GameEventsSendEventData(const std::string& unqueEventId, const Common::GameEvents::ValueMap& payload) {
  return MayInRoom("GameEventsSendEventData",
                   {{Extensions::IsBlank(unqueEventId), ResponseCode::IdIsNullOrWhiteSpace}}) &&
         ClientNetworkPeer.CmdGameEventsSendData(unqueEventId, payload);
}
bool Networker::GameEventsSendEventCmd(const std::string& unqueEventId, Common::GameEvents::EventClientCmdFlags flag,
                                       Value value) {
  return MayInRoom("GameEventsSendEventCmd",
                   {{Extensions::IsBlank(unqueEventId), ResponseCode::IdIsNullOrWhiteSpace}}) &&
         ClientNetworkPeer.CmdGameEventsSendCmd(unqueEventId, flag, std::move(value));
}
// Needs a connection but neither lobby nor room. A score of 0 or less is refused, so 1 is the
// lowest that is sent.
bool Networker::ClanTournamentSendScore(const std::string& clanId, const std::string& eventId, int32_t score) {
  return Check("ClanEventsSendScoreCmd", {{!IsConnected(), ResponseCode::ClientNotConnected},
                                          {Extensions::IsBlank(clanId), ResponseCode::IdIsNullOrWhiteSpace},
                                          {score < 1, ResponseCode::DataNotValid}}) == ResponseCode::Ok &&
         ClientNetworkPeer.CmdClanTournamentSendScore(clanId, eventId, score);
}
// True only means that the request was queued. The data isn't returned here.
bool Networker::ClanTournamentGetData() {
  return Check("ClanTournamentGetData", {{!IsConnected(), ResponseCode::ClientNotConnected}}) == ResponseCode::Ok &&
         ClientNetworkPeer.CmdClanTournamentGetData();
}

}  // namespace Drav::Multiplayer::Bootstrap
