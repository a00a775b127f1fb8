#include "engine/net/loopback.h"

#include <algorithm>
#include <deque>

#include "engine/loop/task.h"

namespace engine {

struct LoopbackNetwork::Pipe {
  struct Item {
    double Due;
    TransportEvent Event;
  };
  std::deque<Item> Items;
  std::vector<Packet> Unflushed;

  void Take(std::vector<TransportEvent>& events) {
    for (; !Items.empty() && Items.front().Due <= loop.Time.Real; Items.pop_front())
      events.push_back(std::move(Items.front().Event));
  }
};

struct LoopbackNetwork::Line {
  ConnectionId Id;
  Pipe ToServer, ToClient;
  bool Open = true;
};

void LoopbackNetwork::Put(Pipe& pipe, TransportEvent event) {
  double due = loop.Time.Real + Delay + Jitter * double(m_Random.Value());
  if (!pipe.Items.empty()) due = std::max(due, pipe.Items.back().Due);
  pipe.Items.push_back({due, std::move(event)});
}

static TransportEvent ClosedEvent(ConnectionId connection, std::string reason) {
  return {.What = TransportEvent::Kind::Closed, .Connection = connection, .Reason = std::move(reason)};
}

class LoopbackNetwork::Server final : public ServerTransport {
 public:
  explicit Server(LoopbackNetwork& network) : m_Network(network) { network.m_Server = this; }
  ~Server() override {
    m_Network.m_Server = nullptr;
    Flush();
    for (auto& [id, line] : m_Network.m_Lines)
      if (line->Open) m_Network.Put(line->ToClient, ClosedEvent(id, "the server stopped"));
    m_Network.m_Lines.clear();
  }

  void Take(std::vector<TransportEvent>& events) override {
    events.clear();
    for (auto at = m_Network.m_Lines.begin(); at != m_Network.m_Lines.end();) {
      at->second->ToServer.Take(events);
      bool ended = !events.empty() && events.back().What == TransportEvent::Kind::Closed &&
                   events.back().Connection == at->first;
      at = ended ? m_Network.m_Lines.erase(at) : std::next(at);
    }
  }
  void Send(ConnectionId connection, const Packet& packet) override {
    auto found = m_Network.m_Lines.find(connection);
    if (found != m_Network.m_Lines.end() && found->second->Open) found->second->ToClient.Unflushed.push_back(packet);
  }
  void Close(ConnectionId connection, uint16_t) override {
    auto found = m_Network.m_Lines.find(connection);
    if (found == m_Network.m_Lines.end() || !found->second->Open) return;
    Line& line = *found->second;
    FlushLine(line);
    line.Open = false;
    m_Network.Put(line.ToClient, ClosedEvent(connection, "closed by the server"));
    m_Network.Put(line.ToServer, ClosedEvent(connection, "closed by the server"));
  }
  void Flush() override {
    for (auto& [id, line] : m_Network.m_Lines) FlushLine(*line);
  }

 private:
  void FlushLine(Line& line) {
    std::vector<TransportEvent> events;
    for (const Packet& packet : line.ToClient.Unflushed) SplitPackets(packet.Encoded(), line.Id, events);
    line.ToClient.Unflushed.clear();
    for (TransportEvent& event : events) m_Network.Put(line.ToClient, std::move(event));
  }

  LoopbackNetwork& m_Network;
};

class LoopbackNetwork::Client final : public ClientTransport {
 public:
  Client(LoopbackNetwork& network, std::shared_ptr<Line> line) : m_Network(network), m_Line(std::move(line)) {}
  ~Client() override {
    if (!m_Line->Open) return;
    Flush();
    m_Line->Open = false;
    m_Network.Put(m_Line->ToServer, ClosedEvent(m_Line->Id, "closed by the client"));
  }

  void Take(std::vector<TransportEvent>& events) override {
    events.clear();
    m_Line->ToClient.Take(events);
  }
  void Send(const Packet& packet) override {
    if (m_Line->Open) m_Line->ToServer.Unflushed.push_back(packet);
  }
  void Flush() override {
    std::vector<TransportEvent> events;
    for (const Packet& packet : m_Line->ToServer.Unflushed) SplitPackets(packet.Encoded(), m_Line->Id, events);
    m_Line->ToServer.Unflushed.clear();
    for (TransportEvent& event : events) m_Network.Put(m_Line->ToServer, std::move(event));
  }

 private:
  LoopbackNetwork& m_Network;
  std::shared_ptr<Line> m_Line;
};

LoopbackNetwork::LoopbackNetwork() = default;
LoopbackNetwork::~LoopbackNetwork() = default;

std::unique_ptr<ServerTransport> LoopbackNetwork::Listen() { return std::make_unique<Server>(*this); }

std::unique_ptr<ClientTransport> LoopbackNetwork::Connect() {
  auto line = std::make_shared<Line>();
  line->Id = ++m_Last;
  if (Refuses || !m_Server) {
    line->Open = false;
    Put(line->ToClient, ClosedEvent(line->Id, "connection refused"));
  } else {
    m_Lines.emplace(line->Id, line);
    Put(line->ToServer, {.Connection = line->Id, .Address = From});
    Put(line->ToClient, {.Connection = line->Id});
  }
  return std::make_unique<Client>(*this, line);
}

void LoopbackNetwork::Cut() {
  for (auto& [id, line] : m_Lines) {
    if (!line->Open) continue;
    line->Open = false;
    Put(line->ToServer, ClosedEvent(id, "the connection broke"));
    Put(line->ToClient, ClosedEvent(id, "the connection broke"));
  }
}

}  // namespace engine
