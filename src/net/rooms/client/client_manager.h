#pragma once
// The client's state: whether it is connected, its player, lobby and room, and the request that waits for an answer.
// The state decides which commands the client may send, and which answers it accepts.
#include "net/rooms/client/client_views.h"

namespace Drav::Multiplayer::Client {

enum class ClientState : uint8_t {
  None,
  Connected,
  JoiningOnLobby,
  JoinedOnLobby,
  LeavingLobby,  // unused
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
  // False while the player has no level, because it loads or he is in the workshop. Then the room's commands wait, in
  // both directions, but the client drops notifications and news about objects. Requests and their answers never wait.
  bool IsQueueRunning = true;
  bool RoomWaits() const { return InRoom() && !IsQueueRunning; }
  ServerResponse Joined;  // the answer to the latest request to join a room; None: it hasn't come

  bool InLobby() const { return CurrentLobby && *CurrentLobby; }
  bool InRoom() const { return CurrentRoom && *CurrentRoom; }
  bool IsRoomOwner() const { return InRoom() && LocalPlayer && LocalPlayer->UserId == CurrentRoom->OwnerUserId; }
  void SetClientState(Client::ClientState state) { ClientState = state; }

  bool CanSendCommandsToServer(OpCode opCode) const;
  bool CanExecuteCommand(OpCode opCode) const;
  void AwaitAnswer(OpCode opCode);       // of a request that was sent
  static bool IsRequest(OpCode opCode);  // one that has an answer
};

}  // namespace Drav::Multiplayer::Client
