#pragma once
// Where the client stands: connected or not, in which lobby and room, as whom, and which request is under way. That
// decides which commands may leave and which answers are accepted.
#include "net/rooms/client/client_views.h"

namespace Drav::Multiplayer::Client {

enum class ClientState : uint8_t {
  None,
  Connected,
  JoiningOnLobby,
  JoinedOnLobby,
  LeavingLobby,  // never entered
  CreatingRoom,
  JoiningOnRoom,
  JoinedOnRoom,
  LeavingRoom,
  Disconnected
};
ENUM(ClientState, None, Connected, JoiningOnLobby, JoinedOnLobby, LeavingLobby, CreatingRoom, JoiningOnRoom,
     JoinedOnRoom, LeavingRoom, Disconnected)

class ClientManager {  // made anew for each connection
 public:
  explicit ClientManager(const Common::ConnectionOptions& options)
      : AppVersion(options.AppVersion),
        ChatUserId(options.ChatUserId),
        LocalPlayer(std::make_shared<PlayerClientView>(options.NickName, options.UserId, options.ExtId)) {}

  const std::string AppVersion;
  const std::string ChatUserId;  // a login: only the server sees it
  bool IsConnected = false;
  Client::ClientState ClientState = Client::ClientState::None;
  std::shared_ptr<LobbyClientView> CurrentLobby;
  std::shared_ptr<RoomClientView> CurrentRoom;
  PlayerPointer LocalPlayer;
  // False: the room's commands wait, in both directions, until its level is there. Requests and their answers never do.
  bool IsQueueRunning = true;
  bool RoomWaits() const { return InRoom() && !IsQueueRunning; }
  ServerResponse Joined;  // the last answer to a room's door; None: there is none yet

  bool InLobby() const { return CurrentLobby && *CurrentLobby; }
  bool InRoom() const { return CurrentRoom && *CurrentRoom; }
  bool IsRoomOwner() const { return InRoom() && LocalPlayer && LocalPlayer->UserId == CurrentRoom->OwnerUserId; }
  void SetClientState(Client::ClientState state) { ClientState = state; }

  bool CanSendCommandsToServer(OpCode opCode) const;
  bool CanExecuteCommand(OpCode opCode) const;
  void Sent(OpCode opCode);              // enters the state in which its answer is awaited
  static bool IsRequest(OpCode opCode);  // one that has an answer
};

}  // namespace Drav::Multiplayer::Client
