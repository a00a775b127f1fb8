#pragma once
// A network inside one process, for tests: a server and any number of clients play together without sockets. Its time
// is loop.Time.Real, so a test that steps frames by hand steps the network too.
#include <map>

#include "engine/core/random.h"
#include "engine/net/transport.h"

namespace engine {

class LoopbackNetwork {  // outlives the transports it gives
 public:
  LoopbackNetwork();
  ~LoopbackNetwork();

  double Delay = 0, Jitter = 0;    // seconds one way; order is kept
  bool Refuses = false;            // new connections fail
  std::string From = "127.0.0.1";  // where the next ones come from

  std::unique_ptr<ServerTransport> Listen();  // one at a time; another may follow when it is gone
  std::unique_ptr<ClientTransport> Connect();
  void Cut();  // every connection breaks, and both ends notice

 private:
  struct Pipe;
  struct Line;
  class Server;
  class Client;
  void Put(Pipe& pipe, TransportEvent event);

  Random m_Random{1};
  std::map<ConnectionId, std::shared_ptr<Line>> m_Lines;
  ConnectionId m_Last = 0;
  Server* m_Server = nullptr;
};

}  // namespace engine
