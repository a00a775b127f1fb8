#pragma once
// Where the calls of clients enter the game server. Each client pays for what he costs (room_limits.h) and has to go
// when he can't. Cheap calls run as they come; dear ones, and those of an address that has had much in this frame, wait
// for their turn, so that many clients together can't hold up a frame either. The next turn is always for the address
// that has spent least in turns. There, calls that need much stand in other queues than those that need little, and the
// queues share alike; the first in each is who has asked least lately. So nobody waits behind hundreds who ask for
// much. The calls of one client keep their order.
#include <list>
#include <map>
#include <optional>
#include <unordered_map>

#include "net/rooms/room_calls.h"
#include "net/rooms/server/room_limits.h"

namespace Drav::Multiplayer::Server {

class Intake {
 public:
  using Handler = std::function<void(ConnectionId, TransferReader&)>;

  explicit Intake(engine::NetworkServer& network);
  void Serve(RoomCall call, Handler handler);
  void Receive();  // once a frame

  // False: he has had too much, and nothing more is done for him.
  bool Charge(ConnectionId client, size_t cost);
  bool ChargeRelay(ConnectionId client, size_t cost);
  // False: too many new names came from his address, and these can't be looked at now.
  bool ChargeNames(ConnectionId client, size_t cost);

 private:
  struct WaitingCall {
    engine::CallId Call;
    Nox::Serialization::Bytes Content;
    size_t Need;  // of memory, as far as it is known
  };
  struct Means {
    Common::Allowance Asking = Limits::Asking, Relaying = Limits::Relaying;
  };
  struct Account {
    std::string Address;
    Means Left;
    uint64_t Frame = 0;
    size_t SpentInFrame = 0, WaitingBytes = 0;
    std::list<WaitingCall> Waiting;
    bool IsDismissed = false;
  };
  struct Queue {
    size_t Spent;
    std::multimap<double, ConnectionId> Clients;  // by when each will have his whole allowance again
  };
  struct Turns {  // of an address
    size_t Spent;
    std::map<size_t, Queue> Queues;  // by what the next calls of those in it need
  };
  Account* Find(ConnectionId client);  // none for one who has gone or has to
  void Take(ConnectionId client, engine::CallId call, std::span<const uint8_t> content);
  void Enqueue(Turns& turns, ConnectionId client);
  void TakeTurns();
  void TakeTurn(Turns& turns);
  // False: it unpacks to more than that, and wasn't run.
  bool Run(ConnectionId client, engine::CallId call, std::span<const uint8_t> content, size_t most);
  void Dismiss(ConnectionId client, Account& account, const char* why);
  void Keep(const Account& account);

  engine::NetworkServer& m_Network;
  std::unordered_map<engine::CallId, Handler> m_Handlers;
  std::unordered_map<ConnectionId, Account> m_Accounts;
  std::unordered_multimap<std::string, Means> m_Kept;           // by address, for who comes from there next
  std::unordered_map<std::string, Turns> m_Turns;               // by address
  size_t m_LastTurn = 0;                                        // what the address had spent that took it
  std::unordered_map<std::string, Common::Allowance> m_Naming;  // by address
  std::unordered_map<std::string, size_t> m_SpentInFrame;       // by address, on what ran at once
  uint64_t m_Frame = 0;
  size_t m_Spent = 0;  // by all, ever
};

}  // namespace Drav::Multiplayer::Server
