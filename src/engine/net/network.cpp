#include "engine/net/network.h"

#include <algorithm>
#include <cstring>
#include <mutex>

#include "engine/core/log.h"
#include "engine/loop/task.h"

namespace engine {

static constexpr CallId Greeting = 0;  // "KERB", then the server's tick
static constexpr uint8_t GreetingMark[4] = {'K', 'E', 'R', 'B'};
static constexpr double GreetingPause = 10, LongestSilence = 30;  // seconds

static void PutUint32(uint8_t* to, uint32_t value) {
  for (int i = 0; i < 4; ++i) to[i] = uint8_t(value >> 8 * i);
}
static uint32_t GetUint32(const uint8_t* from) {
  return from[0] | from[1] << 8 | from[2] << 16 | uint32_t(from[3]) << 24;
}

static Bytes EncodeCall(CallId call, std::span<const uint8_t> content) {
  Bytes bytes(Packet::HeadSize + content.size());
  PutUint32(bytes.data(), uint32_t(content.size()));
  bytes[4] = call;
  if (!content.empty()) std::memcpy(bytes.data() + Packet::HeadSize, content.data(), content.size());
  return bytes;
}

struct Packet::Body {
  CallId Call;
  Packet::Finish Finish;
  Bytes Content, Encoded;
  std::once_flag Once;
};
Packet::Packet(CallId call, std::span<const uint8_t> content, Finish finish)
    : m_Body(std::make_shared<Body>(call, finish)) {
  if (finish)
    m_Body->Content.assign(content.begin(), content.end());
  else
    m_Body->Encoded = EncodeCall(call, content);
}
const Bytes& Packet::Encoded(bool mayFinish) const {
  Body& body = *m_Body;
  if (body.Finish)
    std::call_once(body.Once, [&] {
      const Bytes content = std::exchange(body.Content, {});
      body.Encoded = EncodeCall(body.Call, mayFinish ? body.Finish(content) : content);
    });
  return body.Encoded;
}

bool TakePacket(std::span<const uint8_t>& frame, ConnectionId connection, std::vector<TransportEvent>& events) {
  if (frame.size() < Packet::HeadSize) return false;
  size_t size = GetUint32(frame.data());
  if (size > frame.size() - Packet::HeadSize) return false;
  auto content = frame.subspan(Packet::HeadSize, size);
  events.push_back({.What = TransportEvent::Kind::Call,
                    .Call = frame[4],
                    .Connection = connection,
                    .Content = Bytes(content.begin(), content.end())});
  frame = frame.subspan(Packet::HeadSize + size);
  return true;
}

bool SplitPackets(std::span<const uint8_t> frame, ConnectionId connection, std::vector<TransportEvent>& events) {
  while (!frame.empty())
    if (!TakePacket(frame, connection, events)) return false;
  return true;
}

// One bad call must not cost the others theirs.
template <class Handler, class... A> static void Handle(const Handler& handler, CallId call, A&&... arguments) {
  if (!handler) return LogWarning("network: nobody takes call {}", call);
  try {
    handler(std::forward<A>(arguments)...);
  } catch (...) {
    LogError("network: call {} failed: {}", call, CurrentError());
  }
}

static Packet Greet(uint32_t tick) {
  uint8_t greeting[8];
  std::memcpy(greeting, GreetingMark, 4);
  PutUint32(greeting + 4, tick);
  return Packet(Greeting, greeting);
}

NetworkServer::NetworkServer(std::unique_ptr<ServerTransport> transport) : m_Transport(std::move(transport)) {}

void NetworkServer::On(CallId call, Handler handler) { m_Handlers[call] = std::move(handler); }

void NetworkServer::Receive() {
  std::vector<TransportEvent> events = std::move(m_Events);  // a handler may call Receive again, as waiting tests do
  m_Transport->Take(events);
  for (TransportEvent& event : events) {
    switch (event.What) {
      case TransportEvent::Kind::Opened:
        m_Connections.emplace(event.Connection, event.Address);
        Send(event.Connection, Greet(Tick()));
        OnConnected(event.Connection);
        break;
      case TransportEvent::Kind::Call:
        if (IsConnected(event.Connection))
          Handle(m_Handlers[event.Call], event.Call, event.Connection, std::move(event.Content));
        break;
      case TransportEvent::Kind::Closed:
        if (m_Connections.erase(event.Connection)) OnDisconnected(event.Connection, event.Reason);
        break;
    }
  }
  events.clear();
  m_Events = std::move(events);
}

std::string NetworkServer::AddressOf(ConnectionId connection) const {
  auto found = m_Connections.find(connection);
  return found == m_Connections.end() ? "" : found->second;
}

void NetworkServer::Flush() {
  if (loop.Time.Real - m_LastGreeting >= GreetingPause) {
    m_LastGreeting = loop.Time.Real;
    const Packet greeting = Greet(Tick());
    for (const auto& [connection, address] : m_Connections) m_Transport->Send(connection, greeting);
  }
  m_Transport->Flush();
}

void NetworkServer::Call(ConnectionId connection, CallId call, std::span<const uint8_t> content) {
  if (IsConnected(connection)) m_Transport->Send(connection, Packet(call, content));
}
void NetworkServer::Send(ConnectionId connection, const Packet& packet) {
  if (IsConnected(connection)) m_Transport->Send(connection, packet);
}
void NetworkServer::Disconnect(ConnectionId connection) { m_Transport->Close(connection); }

uint32_t NetworkServer::Tick() const { return uint32_t(int64_t(loop.Time.Real * TicksPerSecond)); }

NetworkClient::NetworkClient(std::unique_ptr<ClientTransport> transport) : m_Transport(std::move(transport)) {}

void NetworkClient::On(CallId call, Handler handler) { m_Handlers[call] = std::move(handler); }

void NetworkClient::Receive() {
  if (!m_Transport) return;
  std::vector<TransportEvent> events = std::move(m_Events);
  m_Transport->Take(events);
  // After a page stood still, the messages of that time arrive only after this frame. So any pause counts as one second
  // of silence at most.
  m_Silence = events.empty() ? m_Silence + std::min(loop.Time.Real - m_LastReceive, 1.0) : 0;
  m_LastReceive = loop.Time.Real;
  for (TransportEvent& event : events) {
    if (m_State == State::Closed) break;
    if (event.What == TransportEvent::Kind::Closed)
      Closed(event.Reason);
    else if (event.What == TransportEvent::Kind::Call && event.Call == Greeting)
      Greeted(event.Content);
    else if (event.What == TransportEvent::Kind::Call)
      Handle(m_Handlers[event.Call], event.Call, event.Content);
  }
  events.clear();
  m_Events = std::move(events);
  if (m_IsGreetedAgain && m_Silence > LongestSilence && m_State == State::Connected) Closed("the server is silent");
}

void NetworkClient::Greeted(std::span<const uint8_t> content) {
  m_IsGreetedAgain = m_State == State::Connected;
  if (m_State != State::Connecting) return;
  if (content.size() != 8 || std::memcmp(content.data(), GreetingMark, 4) != 0)
    return Closed("the other side is no game server");
  m_TickZero = loop.Time.Real - TicksToTime(GetUint32(content.data() + 4));
  m_State = State::Connected;
  OnConnected();
}

void NetworkClient::Closed(const std::string& reason) {
  m_State = State::Closed;
  m_Transport.reset();
  OnDisconnected(reason);
}

void NetworkClient::Flush() {
  if (m_Transport) m_Transport->Flush();
}
void NetworkClient::Call(CallId call, std::span<const uint8_t> content) {
  if (m_State == State::Connected) m_Transport->Send(Packet(call, content));
}
void NetworkClient::Disconnect() {
  m_State = State::Closed;
  m_Transport.reset();
}
uint32_t NetworkClient::Tick() const {
  return m_State == State::Connected ? uint32_t(int64_t((loop.Time.Real - m_TickZero) * TicksPerSecond)) : 0;
}

}  // namespace engine
