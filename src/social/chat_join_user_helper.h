#pragma once
// Takes the player into the multiplayer room of a friend.
#include "engine/scene/scene.h"
#include "net/wire/room_records.h"
#include "social/chat/messages.h"

namespace Drav::Chat {

// What it needs of the garage's lobby.
struct ILobbyGate {
  virtual ~ILobbyGate() = default;
  virtual engine::Task<bool> ConnectAndJoinLobbyIfNeed() = 0;
  virtual engine::Task<bool> JoinRoomAsync(Multiplayer::Common::RoomInfo room) = 0;
  virtual engine::Task<bool> LeaveLobbyAsync() = 0;
};

class ChatJoinUserHelper : public engine::Component {
  CLASS(ChatJoinUserHelper, engine::Component)
 public:
  struct IJoinUserCallback {
    virtual ~IJoinUserCallback() = default;
    virtual void OnJoinError(int code, const std::string& message) = 0;
    virtual void OnJoinSuccess() = 0;
  };
  void SetJoinUserCallback(IJoinUserCallback* callback) { m_JoinUserCallback = callback; }
  engine::Task<void> JoinToUser(TesselChat::User user);

 protected:
  void OnStart() override;

 private:
  void OnRoomListUpdate(const std::vector<Multiplayer::Common::RoomInfo>& roomList);
  engine::Task<void> EnterFriendsRoom(std::optional<Multiplayer::Common::RoomInfo> room);

  ILobbyGate* m_Controller = nullptr;
  IJoinUserCallback* m_JoinUserCallback = nullptr;
  std::optional<TesselChat::User> m_JoinToUser;
  engine::Connections m_AwaitingRooms;
};

}  // namespace Drav::Chat
