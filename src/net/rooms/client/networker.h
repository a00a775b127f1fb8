#pragma once
// A game client's way into lobbies and rooms. The program has one and steps it once a frame; tests have as many as they
// want. Requests are refused, with a line in the log, when they make no sense at the moment; every wait ends with the
// answer, with its time-out, or with the connection.
#include "net/rooms/client/client_events.h"
#include "net/rooms/client/client_manager.h"
#include "net/rooms/client/client_network_peer.h"
#include "net/rooms/client/room_manager.h"

namespace Drav::Multiplayer::Bootstrap {

class Networker : public engine::Living {
 public:
  Networker();
  ~Networker() override;
  static Networker& Instance();  // the game's own

  // Finds the server and begins to connect to it. None: there is no server to go to.
  std::function<engine::Task<std::unique_ptr<engine::ClientTransport>>()> OpenTransport;

  // Each frame: Receive first, Dispatch in each physics step, Send late.
  void Receive();
  void Dispatch() { ClientNetworkPeer.DispatchIncomingCommands(); }
  void Send();
  void SendNow();  // all waiting commands, even while IsQueueRunning is false

  engine::Task<ServerResponse> ConnectClientWitthOptionsAsync(Common::ConnectionOptions options);
  void Disconect(DisconnectCause cause);
  bool IsConnected() const { return Client && Client->IsConnected; }
  bool AppQuits = false;  // then nobody is told of the disconnection
  uint32_t ServerTick() const { return m_Network ? m_Network->Tick() : 0; }

  // Requests to the server. A bool is true if the request was sent, and a Task<bool> if it was also answered.
  engine::Task<bool> LobbyJoinOrCreateAsync(std::string lobbyName);
  bool RequestCurrentLobbyUpdateRoomsData();
  engine::Task<ServerResponse> LeaveLobbyAsync();
  engine::Task<bool> CreateRoomAsync(RoomOptions roomOptions);
  // Ok: the player is in that room, and has left his former one. RoomJoinTimeout: the client has disconnected. Any
  // other answer: nothing has changed.
  engine::Task<ServerResponse> JoinRoomAsync(std::string roomId);
  engine::Task<bool> LeaveRoomAsync();
  void AbandonRoom();  // leaves the room, if there is one; nobody waits for it
  bool GetBufferedCommands();
  bool SendRoomProperies(const PropertyContainer& container);
  bool SendPlayerProperies(const PropertyContainer& container);
  bool GameEventsRegisterPlayerAsMember();
  bool GameEventsUnregisterPlayerAsMember();
  bool GameEventsSendEventData(const std::string& unqueEventId, const Common::GameEvents::ValueMap& payload);
  bool GameEventsSendEventCmd(const std::string& unqueEventId, Common::GameEvents::EventClientCmdFlags flag,
                              Value value);
  bool ClanTournamentSendScore(const std::string& clanId, const std::string& eventId, int32_t score);
  bool ClanTournamentGetData();
  engine::Task<Client::Rooms::ResponsePropertyContainers> GetPlayersInRoom();
  engine::Task<Client::Rooms::ResponsePropertyContainer> GetPropertiesRoom();
  engine::Task<Client::Rooms::ResponceInstantiateRoomObject> InstantiateRoomObjectAsync(ObjectSourceData data,
                                                                                        engine::Vec3 position,
                                                                                        engine::Quat rotation);

  std::unique_ptr<Client::ClientManager> Client;  // none while there is no connection
  Common::CommandTransfer CommandTransfer;
  Client::ClientNetworkPeer ClientNetworkPeer;
  Client::Rooms::RoomMamager RoomController;
  Client::ClientEvents ClientEvents;
  Client::ClientRoomEvents ClientRoomEvents;
  Client::GameEvents::ClientGameEvents ClientGameEvents;
  Client::ClientNetworkEvents ClientNetworkEvents;

  // Waits until the test holds. False: the time is over, or the connection has ended. Use game time for the results of
  // commands, because these run in physics steps, and a paused game has none.
  engine::Task<bool> Answered(std::function<bool()> test, double seconds, engine::Clock clock = engine::Clock::Real);

 private:
  struct Refusal {
    bool Holds;
    ResponseCode Code;
  };
  struct Question {  // a call that awaits its answer
    RoomCall AnsweredBy;
    std::string Key;                        // lobby name or room id; the answer begins with it
    std::optional<TransferReader> Content;  // none: the time is over
    ServerResponse Response = {};
  };
  // Logs and returns the code of the first refusal that holds, or returns Ok.
  static ResponseCode Check(const char* request, std::initializer_list<Refusal> refusals);
  bool MayInRoom(const char* request, std::initializer_list<Refusal> refusals = {}) const;
  bool InLobby() const { return Client && Client->InLobby(); }
  bool InRoom() const { return Client && Client->InRoom(); }

  engine::Task<std::shared_ptr<Question>> Ask(RoomCall call, RoomCall answer, std::string key,
                                              TransferBuilder arguments, double seconds, ResponseCode timeout);
  engine::Task<std::shared_ptr<Question>> AskAboutRoom(const char* request, RoomCall call, RoomCall answer,
                                                       double seconds, ResponseCode timeout, const char* subject);
  engine::Task<bool> AnsweredOrDisconnect(std::function<bool()> test, double seconds);
  void Listen();
  engine::Task<void> BecomeUsable();

  std::shared_ptr<engine::NetworkClient> m_Network;
  std::vector<std::shared_ptr<void>> m_Retired;  // kept until the next frame, as one of them may have called Disconect
  std::vector<std::shared_ptr<Question>> m_Questions;
  int m_Connection = 0;  // grows when a connection begins or ends, so that a task notices when its own has ended
};

}  // namespace Drav::Multiplayer::Bootstrap

namespace Drav::Multiplayer {
using Bootstrap::Networker;
}
