#pragma once
// Takes the player into the multiplayer room of a friend.
#include "engine/scene/scene.h"
#include "net/rooms/room_calls.h"
#include "net/service/chat_messages.h"

namespace Drav::Chat {

// What it needs of the scene's lobby controller.
struct ILobbyGate {
  virtual ~ILobbyGate() = default;
  virtual engine::Task<bool> ConnectAndJoinLobbyIfNeed() = 0;
  virtual engine::Task<Multiplayer::ServerResponse> JoinRoomAsync(Multiplayer::Common::RoomInfo room) = 0;
  virtual engine::Task<void> GiveUpEntering() = 0;
};

std::string TextOfRefusal(const Multiplayer::ServerResponse& answer);  // why a room doesn't take the player

// He leaves the room where he is only when the other one takes him.
class ChatJoinUserHelper : public engine::Component {
  CLASS(ChatJoinUserHelper, engine::Component)
 public:
  static constexpr int GivenUp = 0, RoomNotFound = -1, FailedToJoin = -2;  // the codes of errors
  static constexpr int Refused = -3;                                       // the message says why
  struct IJoinUserCallback {
    virtual ~IJoinUserCallback() = default;
    virtual void OnJoinError(int code, const std::string& message) = 0;
    virtual void OnJoinSuccess() = 0;
    virtual void OnGiveUp() {}  // and waits until he is sure to stay where he was
  };
  void SetJoinUserCallback(IJoinUserCallback* callback) { m_JoinUserCallback = callback; }
  engine::Task<void> JoinToUser(TesselChat::User user);  // however it ends, the callback hears of it
  engine::Task<void> GiveUp();

 protected:
  void OnStart() override;

 private:
  engine::Task<void> Join(engine::CancelToken token);
  void Fail(int code, const std::string& message);

  ILobbyGate* m_Controller = nullptr;
  IJoinUserCallback* m_JoinUserCallback = nullptr;
  std::optional<TesselChat::User> m_JoinToUser;
  engine::CancelSource m_Joining;
};

}  // namespace Drav::Chat
