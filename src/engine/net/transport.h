#pragma once
// Carries calls between the game server and its clients: reliably, in order, over websockets or, in tests, inside one
// process (loopback.h). A call is a number and some bytes. Main thread only; a transport closes when it is destroyed.
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace engine {

using ConnectionId = uint64_t;  // never given twice; 0 is nobody
using CallId = uint8_t;         // 0 belongs to the engine
using Bytes = std::vector<uint8_t>;

// A call as it travels. It is encoded once and shared by everybody it is sent to.
class Packet {
 public:
  // Work on the content that the network's threads can do, such as compressing it.
  using Finish = Bytes (*)(std::span<const uint8_t> content);
  Packet(CallId call, std::span<const uint8_t> content, Finish finish = nullptr);
  // From any thread. The first caller decides whether the content is finished or stays as it is.
  const Bytes& Encoded(bool mayFinish = true) const;
  static constexpr size_t HeadSize = 5;  // length of the content, then the call

 private:
  struct Body;
  std::shared_ptr<Body> m_Body;
};

struct TransportEvent {
  enum class Kind : uint8_t { Opened, Call, Closed } What = Kind::Opened;
  CallId Call = 0;
  ConnectionId Connection = 0;
  Bytes Content;        // of Opened: the address that the client asked for, with its query
  std::string Reason;   // why it closed
  std::string Address;  // of Opened: where the client is, also behind a proxy on this machine
};

class ServerTransport {
 public:
  virtual ~ServerTransport() = default;
  virtual void Take(std::vector<TransportEvent>& events) = 0;             // what came since the last time; never waits
  virtual void Send(ConnectionId connection, const Packet& packet) = 0;   // no effect on a closed connection
  virtual void Close(ConnectionId connection, uint16_t code = 1000) = 0;  // after what was sent before
  virtual void Flush() = 0;                                               // once a frame: what was sent leaves now
};

class ClientTransport {
 public:
  virtual ~ClientTransport() = default;
  virtual void Take(std::vector<TransportEvent>& events) = 0;  // a failed attempt gives Closed alone
  virtual void Send(const Packet& packet) = 0;
  virtual void Flush() = 0;
};

struct ListenOptions {
  uint16_t Port = 0;  // 0: any free one
  bool LoopbackOnly = false;
  std::string CertificateFile, KeyFile;  // both set: TLS
  int Threads = 1;                       // one serves about a thousand busy players
  bool Texts = false;                    // for other protocols: each frame is a text and comes as one call 0
  size_t MaxConnections = 5000, MaxOfAddress = 256;  // see seats.h
  size_t MaxFrame = 64 * 1024;                       // what a client may send at once
  size_t MaxBacklog = 1024 * 1024;                   // a client that leaves more unread is dropped
  int CallsPerFlush = 64;                            // more of them, or more than MaxFrame, wait until the next Flush
  int HandshakeSeconds = 10, IdleSeconds = 30, CloseSeconds = 3, StopSeconds = 1;
};
// None, and the reason, when the port or the certificate can't be had.
std::unique_ptr<ServerTransport> Listen(const ListenOptions& options, std::string& error, uint16_t* port = nullptr);

// The address is ws://host:port/ or wss://host/. The attempt goes on in the background.
std::unique_ptr<ClientTransport> ConnectTo(const std::string& address);

// Takes the first call off what one frame carried. False: it is malformed.
bool TakePacket(std::span<const uint8_t>& frame, ConnectionId connection, std::vector<TransportEvent>& events);
// Takes all of its calls.
bool SplitPackets(std::span<const uint8_t> frame, ConnectionId connection, std::vector<TransportEvent>& events);

}  // namespace engine
