#pragma once
// The way from the garage into rooms: connects to the game server, enters the lobby, creates or joins a room, and loads
// the room's level once the server has let the player in.
#include "app/entry_point.h"
#include "net/rooms/client/networker.h"
#include "records/vehicle_tuning_data.h"
#include "social/chat_join_user_helper.h"

namespace Drav::Garage::Lobby {

using Multiplayer::DisconnectCause;
using Multiplayer::RoomInfo;
class LobbyMainPanel;

class LobbyController : public engine::Component, public IInitializable, public Chat::ILobbyGate {
  CLASS(LobbyController, engine::Component)
 public:
  bool IsInGameplay = false;  // in a level, where there is no car on a stand
  // The game's own; tests set another before Initialize.
  Multiplayer::Networker* Networker = nullptr;
  Multiplayer::Networker& Net() const { return Networker ? *Networker : Multiplayer::Networker::Instance(); }

  void Initialize() override;
  bool IsInitialized() const override { return m_IsInitialized; }
  bool IsConnected() const { return Net().IsConnected(); }
  bool InLobby() const { return Net().Client && Net().Client->InLobby(); }

  // Connects, enters the lobby and gets the list of rooms. A second call while one is running waits for the same
  // result.
  engine::Task<bool> ConnectAndJoinLobbyIfNeed() override;
  engine::Task<bool> ConnectedToServerAsync();
  engine::Task<bool> JoinLobbyAsync();
  engine::Task<bool> LeaveLobbyAsync();

  // Ok: the player is in the room, and its level loads. While one request runs, others are refused.
  engine::Task<bool> CreateAndJoinNewRoomAsync(std::string name, int maxPlayers, std::string levelId);
  engine::Task<Multiplayer::ServerResponse> JoinRoomAsync(RoomInfo room) override;
  bool IsEntering() const { return m_Entering.Active(); }
  // The player has changed his mind: he doesn't enter the new room, and the server doesn't keep him there. If he was in
  // a room before, he is in that one afterwards.
  engine::Task<void> GiveUpEntering() override;

  void ReturnAndLoadCurrentRoom();  // after a visit to the garage that kept the room
  void StartLoadingLevel(const std::string& levelId);
  void StartLoadingLevel(const Multiplayer::Client::RoomClientView& room);
  void SetPlayerCustomProperties();  // his name, and how his car looks

 private:
  static constexpr int TIME_TO_LOAD = 30;    // seconds until the server gives up on the player
  static constexpr float CHAT_TIMEOUT = 10;  // seconds, for its login
  void OnCreate() override;
  void OnDestroy() override { GiveUpEntering().Detach(); }
  engine::Task<Multiplayer::ServerResponse> Enter(std::string roomId, std::optional<Multiplayer::RoomOptions> toCreate);
  engine::Task<void> StayInRoom(std::string roomId);
  engine::Task<bool> ConnectAndJoin();
  engine::Task<void> ChatLogin();
  void TryLoadLevel(const std::string& levelId);
  void LeaveRoomWithoutLevel();
  static void SetupLocalChat(const Multiplayer::Client::RoomClientView& room);
  void LoseRoomInBackground();
  static void EndVisit();  // the player has lost his room

  bool m_IsInitialized = false;
  engine::Task<bool> m_Joining;
  engine::CancelSource m_Entering;
  engine::Task<Multiplayer::ServerResponse> m_Answer;  // the server's answer about the last room that he asked for
  // True: the player has given up joining, so he stays in his own room, also if the server lets him into the other one.
  bool m_StaysInRoom = false;
  int64_t m_StartingTimestamp = 0, m_BackgroundTime = 0;
  static inline Drav::VehicleManagment::VehicleTuningData
      _cachedTuningData;  // of the garage, for controllers in levels
};

}  // namespace Drav::Garage::Lobby
