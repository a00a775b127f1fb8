#pragma once
// For tests and fuzzers: a chat server without sockets or disk, and players whose requests the test writes.
#include "engine/store/testing.h"
#include "server/chat/chat_server.h"

namespace ChatHost::Testing {

inline int64_t Today() { return UnixMilliseconds() / 86400000; }  // days since 1970

struct Player {
  engine::ConnectionId Connection = 0;
  std::string Login, ExtId, Address;
  std::vector<engine::Packet> Frames;  // everything that he was sent
  uint16_t CloseCode = 0;

  static std::string_view TextOf(const engine::Packet& frame) {
    const engine::Bytes& bytes = frame.Encoded();
    return std::string_view(reinterpret_cast<const char*>(bytes.data()), bytes.size()).substr(engine::Packet::HeadSize);
  }
  engine::JsonValue Last(TypeMessage type) const {  // the content of the last frame of this type
    const std::string mark = fmt::format(R"("type":"{}")", engine::EnumText(type));
    for (size_t i = Frames.size(); i-- > 0;)
      if (TextOf(Frames[i]).rfind(mark) != std::string::npos)
        return engine::ParseJson(TextOf(Frames[i])).value()["content"];
    return {};
  }
  size_t Bytes() const {
    size_t bytes = 0;
    for (const engine::Packet& frame : Frames) bytes += frame.Encoded().size();
    return bytes;
  }
};

struct ChatRig {
  struct Transport final : engine::ServerTransport {
    explicit Transport(ChatRig& rig) : Rig(rig) {}
    void Take(std::vector<engine::TransportEvent>& events) override { events = std::exchange(Rig.Events, {}); }
    void Send(engine::ConnectionId to, const engine::Packet& frame) override {
      if (!Rig.Players[to - 1].CloseCode) Rig.Players[to - 1].Frames.push_back(frame);
    }
    void Close(engine::ConnectionId connection, uint16_t code) override {
      Rig.HangUp(Rig.Players[connection - 1], code);
    }
    void Flush() override {}
    ChatRig& Rig;
  };

  std::shared_ptr<engine::MemoryStore> Store = std::make_shared<engine::MemoryStore>();
  std::deque<Player> Players;
  std::vector<engine::TransportEvent> Events;
  std::unique_ptr<ChatServer> Server;

  explicit ChatRig(Options options = {}) { Restart(std::move(options)); }
  void Restart(Options options = {}) {
    Server.reset();
    Events.clear();
    options.SecondsOfStep = 1000;  // so that a busy machine changes nothing
    Server = std::make_unique<ChatServer>(std::move(options));
    if (std::string fault = Server->StartWith(Store, std::make_unique<Transport>(*this)); !fault.empty())
      throw std::runtime_error(fault);
  }
  void Step(double seconds = 0.02) {
    engine::loop.Time.Real += seconds;
    Server->Step();
  }
  Player& Connect(const std::string& login = "", const std::string& address = "") {  // "": one of his own
    Player& player = Players.emplace_back(Players.size() + 1);
    player.Address = address.empty() ? "10.0.0." + std::to_string(Players.size()) : address;
    const std::string target = "/ws/?userId=" + login;
    Events.push_back(
        {.Connection = player.Connection, .Content = {target.begin(), target.end()}, .Address = player.Address});
    Step();
    const engine::JsonValue model = player.Last(TypeMessage::LOGIN_SUCCESS);
    player.Login = model["id"].AsString();
    player.ExtId = model["extId"].AsString();
    return player;
  }
  void HangUp(Player& player, uint16_t code = 1000) {
    player.CloseCode = code;
    Events.push_back({.What = engine::TransportEvent::Kind::Closed, .Connection = player.Connection});
  }
  void Send(const Player& from, std::string_view frame) {
    Events.push_back({engine::TransportEvent::Kind::Call, 0, from.Connection, {frame.begin(), frame.end()}});
  }
  engine::HttpReply Http(const std::string& target, const std::string& body,
                         std::map<std::string, std::string> headers = {}, const std::string& remote = "127.0.0.1") {
    auto header = [&](const char* name) { return headers[name]; };
    return Server->Serve({body.empty() ? "GET" : "POST", target.substr(0, target.find('?')), remote, 0, header, target},
                         body);
  }
};

}  // namespace ChatHost::Testing
