#pragma once
// The two ends of the game's network: numbered calls, who is connected, and the server's tick.
//
//   NetworkServer server(Listen(options, error));
//   server.On(Calls::Chat, [&](ConnectionId from, Bytes text) { server.Call(from, Calls::Chat, text); });
//   server.Receive();  // at the start of each frame; at its end server.Flush()
#include <array>
#include <functional>
#include <unordered_map>

#include "engine/core/event.h"
#include "engine/net/transport.h"

namespace engine {

constexpr double TicksPerSecond = 60;
inline double TicksToTime(uint32_t tick) { return tick / TicksPerSecond; }

class NetworkServer {
 public:
  using Handler = std::function<void(ConnectionId, Bytes)>;
  explicit NetworkServer(std::unique_ptr<ServerTransport> transport);

  Event<ConnectionId> OnConnected;
  Event<ConnectionId, const std::string&> OnDisconnected;  // with the reason
  void On(CallId call, Handler handler);                   // one handler a call

  void Receive();  // start of the frame: raises the events and runs the handlers
  void Flush();    // end of the frame: everything sent leaves together

  void Call(ConnectionId connection, CallId call, std::span<const uint8_t> content);
  void Send(ConnectionId connection, const Packet& packet);  // for what many get
  void Disconnect(ConnectionId connection);                  // after what was sent before
  bool IsConnected(ConnectionId connection) const { return m_Connections.contains(connection); }
  std::string AddressOf(ConnectionId connection) const;  // "" when it has gone
  size_t ConnectionCount() const { return m_Connections.size(); }
  uint32_t Tick() const;

 private:
  std::unique_ptr<ServerTransport> m_Transport;
  std::array<Handler, 256> m_Handlers;
  std::unordered_map<ConnectionId, std::string> m_Connections;  // with their addresses
  std::vector<TransportEvent> m_Events;
  double m_LastGreeting = 0;  // repeated, or a page couldn't notice that its connection has died
};

// One connection to a server; make a new one to connect again.
class NetworkClient {
 public:
  using Handler = std::function<void(std::span<const uint8_t>)>;
  enum class State : uint8_t { Connecting, Connected, Closed };
  explicit NetworkClient(std::unique_ptr<ClientTransport> transport);

  Event<> OnConnected;                       // the server has greeted: calls may go both ways
  Event<const std::string&> OnDisconnected;  // once, also after a failed attempt; not after Disconnect()
  void On(CallId call, Handler handler);

  void Receive();
  void Flush();

  void Call(CallId call, std::span<const uint8_t> content);  // no effect unless connected
  void Disconnect();
  State CurrentState() const { return m_State; }
  uint32_t Tick() const;  // the server's tick, as far as it is known here

 private:
  void Greeted(std::span<const uint8_t> content);
  void Closed(const std::string& reason);

  std::unique_ptr<ClientTransport> m_Transport;
  std::array<Handler, 256> m_Handlers;
  std::vector<TransportEvent> m_Events;
  State m_State = State::Connecting;
  double m_TickZero = 0;  // local time at which the server's tick was 0
  double m_Silence = 0, m_LastReceive = 0;
  bool m_IsGreetedAgain = false;  // older servers greet once, and may have nothing to say for long
};

}  // namespace engine
