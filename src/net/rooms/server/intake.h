#pragma once
// The calls of clients enter the game server here. They wait in a fair queue, and each frame works on them for a while.
// So a client who sends much delays himself first, then the others at his address, and nobody else.
#include <optional>
#include <unordered_map>

#include "engine/core/event.h"
#include "engine/net/fair_queue.h"
#include "net/rooms/room_calls.h"
#include "net/rooms/server/room_limits.h"

namespace Drav::Multiplayer::Server {

class Intake {
 public:
  using Handler = std::function<void(ConnectionId, TransferReader&)>;

  explicit Intake(engine::NetworkServer& network);
  void Serve(RoomCall call, Handler handler);
  void Receive(const std::function<bool()>& hasToStop);  // once a frame; then the calls that are left wait

  engine::Event<ConnectionId> OnGone;                // comes after the client's last call
  std::string AddressOf(ConnectionId client) const;  // also of one who has gone while his last calls wait
  // Charges the client for data that the server sends because of him, to himself or to each of the others in his room.
  // False: it is too much, and he is disconnected.
  bool Charge(ConnectionId client, size_t cost);
  double ShareLeft(ConnectionId client);  // of his allowance for that, from 0 to 1

 private:
  struct Call {
    std::optional<engine::CallId> Id;  // none: the connection has ended
    engine::Bytes Content;
  };
  struct Client {
    std::string Address;
    Common::Allowance Sending = Limits::Sending;
    size_t WaitingBytes = 0;
    bool IsDismissed = false;  // nothing more is done for him
  };
  void Add(ConnectionId client, engine::CallId call, engine::Bytes content);
  void Run(ConnectionId client, const Call& call);  // when its turn has come
  void Handle(ConnectionId client, const Call& call);
  void Dismiss(ConnectionId client, const char* why);

  engine::NetworkServer& m_Network;
  std::unordered_map<engine::CallId, Handler> m_Handlers;
  std::unordered_map<ConnectionId, Client> m_Clients;
  engine::FairQueue<Call> m_Queue;
};

}  // namespace Drav::Multiplayer::Server
