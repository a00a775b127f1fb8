#include "engine/net/network.h"

#include <doctest/doctest.h>

#include "engine/core/log.h"
#include "engine/loop/task.h"
#include "engine/net/loopback.h"

using namespace engine;

static Bytes TextBytes(std::string_view text) { return Bytes(text.begin(), text.end()); }
static std::string BytesText(std::span<const uint8_t> bytes) { return std::string(bytes.begin(), bytes.end()); }

TEST_CASE("a server and its clients exchange calls in order, in spite of jitter") {
  LoopbackNetwork network;
  network.Delay = 0.05;
  network.Jitter = 0.04;
  loop.Time.Real = 10;
  auto server = std::make_unique<NetworkServer>(network.Listen());
  NetworkClient client(network.Connect()), other(network.Connect());
  std::string log;
  int left = 0;
  server->OnConnected.Add([&](ConnectionId) { log += '+'; });
  server->OnDisconnected.Add([&](ConnectionId, const std::string&) { ++left; });
  server->On(1, [&](ConnectionId from, std::span<const uint8_t> text) {
    if (text.empty()) throw std::runtime_error("nothing to say");
    server->Call(from, 2, text);
  });
  client.OnDisconnected.Add([&](const std::string& reason) { log += "(" + reason + ")"; });
  client.On(2, [&](std::span<const uint8_t> text) { log += BytesText(text); });
  auto step = [&](int frames = 40) {
    for (int i = 0; i < frames; ++i) {
      loop.Time.Real += 0.0167;
      server->Receive();
      client.Receive();
      other.Receive();
      if (server->ConnectionCount() == 2 && log == "++" && client.CurrentState() == NetworkClient::State::Connected) {
        for (const char* word : {"a", "b", "", "c", "d"}) client.Call(1, TextBytes(word));
        log += ':';
      }
      server->Flush();
      client.Flush();
    }
  };
  LogCapture errors;
  client.Call(1, TextBytes("before the greeting: goes nowhere"));
  step();
  CHECK(log == "++:abcd");
  CHECK(errors.Contains("call 1 failed: nothing to say"));
  CHECK(std::abs(int(client.Tick()) - int(server->Tick())) < 8);

  other.Disconnect();
  step();
  CHECK(left == 1);
  server->Call(1, 2, TextBytes("bye"));
  server->Disconnect(1);
  step();
  CHECK(log == "++:abcdbye(closed by the server)");
  CHECK(left == 2);
  CHECK(server->ConnectionCount() == 0);

  log.clear();
  NetworkClient late(network.Connect());
  late.OnDisconnected.Add([&](const std::string& reason) { log += reason; });
  server.reset();
  loop.Time.Real += 1;
  late.Receive();
  CHECK(log == "the server stopped");
  NetworkClient refused(network.Connect());
  refused.OnDisconnected.Add([&](const std::string& reason) { log = reason; });
  loop.Time.Real += 1;
  refused.Receive();
  CHECK(log == "connection refused");
}

TEST_CASE("a client leaves a server that has fallen silent, but not one that has nothing to say") {
  LoopbackNetwork network;
  NetworkServer server(network.Listen());
  NetworkClient client(network.Connect());
  std::string log;
  client.OnDisconnected.Add([&](const std::string& reason) { log = reason; });
  auto pass = [&](int seconds, bool answers) {
    for (int i = 0; i < seconds * 10; ++i) {
      loop.Time.Real += 0.1;
      if (answers) {
        server.Receive();
        server.Flush();
      }
      client.Receive();
    }
  };
  pass(100, true);
  CHECK(client.CurrentState() == NetworkClient::State::Connected);
  loop.Time.Real += 50;  // the page stood still
  client.Receive();
  pass(15, false);
  CHECK(client.CurrentState() == NetworkClient::State::Connected);
  pass(20, false);
  CHECK(log == "the server is silent");
}

TEST_CASE("frames that lie about their calls are refused") {
  std::vector<TransportEvent> events;
  Bytes frame = Packet(7, TextBytes("hello")).Encoded(), two = frame;
  two.insert(two.end(), frame.begin(), frame.end());
  CHECK(SplitPackets(two, 1, events));
  CHECK(events.size() == 2);
  CHECK(!SplitPackets(std::span(two).first(two.size() - 1), 1, events));
  CHECK(!SplitPackets(std::span(frame).first(3), 1, events));
  auto twice = [](std::span<const uint8_t> content) { return TextBytes(BytesText(content) + BytesText(content)); };
  CHECK(SplitPackets(Packet(7, TextBytes("ho"), twice).Encoded(), 1, events));
  CHECK(BytesText(events.back().Content) == "hoho");
  frame[3] = 0xFF;
  CHECK(!SplitPackets(frame, 1, events));
}
