#pragma once
// Takes the player into the multiplayer room of a friend.
#include "engine/scene/scene.h"
#include "net/rooms/room_calls.h"
#include "net/service/chat_messages.h"

namespace Drav::Chat {

// The part of the scene's lobby controller that ChatJoinUserHelper uses.
struct ILobbyGate {
  virtual ~ILobbyGate() = default;
  virtual engine::Task<bool> ConnectAndJoinLobbyIfNeed() = 0;
  virtual engine::Task<Multiplayer::ServerResponse> JoinRoomAsync(Multiplayer::Common::RoomInfo room) = 0;
  virtual engine::Task<void> GiveUpEntering() = 0;
};

std::string TextOfRefusal(const Multiplayer::ServerResponse& answer);  // tells the player why a room doesn't take him

// Takes the player to a friend's room. He leaves his own room only when the other one accepts him.
class ChatJoinUserHelper : public engine::Component {
  CLASS(ChatJoinUserHelper, engine::Component)
 public:
  // The codes of errors. With Refused, the message says why.
  static constexpr int GivenUp = 0, RoomNotFound = -1, FailedToJoin = -2, Refused = -3;
  struct IJoinUserCallback {
    virtual ~IJoinUserCallback() = default;
    virtual void OnJoinError(int code, const std::string& message) = 0;
    virtual void OnJoinSuccess() = 0;
    virtual void OnGiveUp() {}  // OnJoinError follows once it is certain that the player stays where he is
  };
  void SetJoinUserCallback(IJoinUserCallback* callback) { m_JoinUserCallback = callback; }
  engine::Task<void> JoinToUser(TesselChat::User user);  // the callback hears of every ending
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
