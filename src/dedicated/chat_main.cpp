// kerbside-chat: the chat server for one machine or a network of friends.
#include <csignal>
#include <cstdio>
#include <thread>

#include "engine/core/log.h"
#include "engine/platform/options.h"
#include "engine/scene/scene.h"
#include "server/chat/chat_server.h"

static volatile std::sig_atomic_t s_ChatStops = 0;

int main(int count, char** arguments) {
  std::string fault = engine::options.Read(count, arguments);
  if (engine::options.Flag("help")) return std::fputs(engine::Options::Help().c_str(), stdout), 0;
  ChatStandIn::Options options;
  options.File = engine::options.Text("data") + "/chat/users.json";
  options.Port = uint16_t(engine::options.Number("chat-port"));
  options.ServicePort = uint16_t(options.Port + 1);
  options.GameServer = "http://127.0.0.1:" + engine::options.Text("chat-events-port");
  options.LoopbackOnly = engine::options.Flag("local");
  ChatStandIn::ChatServer server(options);
  if (fault.empty()) fault = server.Start();
  if (!fault.empty()) {
    std::fprintf(stderr, "%s\n", fault.c_str());
    return 1;
  }
  for (int signal : {SIGINT, SIGTERM}) std::signal(signal, [](int) { s_ChatStops = 1; });
  engine::LogInfo("The chat runs on port {}", server.Port());
  while (!s_ChatStops) {
    server.Step();
    engine::world.Frame(0.016);
    std::this_thread::sleep_for(std::chrono::milliseconds(16));
  }
  engine::world.Quit();
  return 0;
}
