// kerbside-chat: the chat server of a region.
#include <sys/stat.h>

#include <cstdio>
#include <thread>

#include "engine/core/log.h"
#include "engine/platform/files.h"
#include "engine/platform/options.h"
#include "engine/platform/stop_signals.h"
#include "engine/scene/scene.h"
#include "net/service/log_limit.h"
#include "server/chat/chat_server.h"

static ChatHost::Options ReadSettings() {
  using engine::options;
  return {.Folder = options.Text("data") + "/chat",
          .DataFolder = options.Text("data"),
          .Database = options.Text("chat-database"),
          .Durable = options.Flag("durable"),
          .Port = uint16_t(options.Number("chat-port")),
          .ServicePort = uint16_t(options.Number("chat-port") + 1),
          .GameServer = "http://127.0.0.1:" + options.Text("chat-events-port"),
          .Secret = options.Text("chat-secret"),
          .LoopbackOnly = options.Flag("local")};
}

static std::string Run() {  // returns why the chat couldn't run, or ""
  using Clock = std::chrono::steady_clock;
  Drav::LogLimit logLimit;
  const ChatHost::Options settings = ReadSettings();
  const engine::FolderClaim folder(settings.Folder);
  if (!folder)
    return "The folder " + settings.Folder +
           " can't be written, or another chat uses it, such as that of a running game.";
  ChatHost::ChatServer server(settings);
  if (engine::options.Given("move-from")) return server.MoveFrom(engine::options.Text("move-from"));
  if (std::string fault = server.Start(); !fault.empty()) return StopRequested ? "" : fault;
  engine::LogInfo("The chat runs on port {}, its service on {}", server.Port(), server.ServicePort());
  for (Clock::time_point last = Clock::now(); !StopRequested && !server.IsTakenOver();
       std::this_thread::sleep_for(std::chrono::milliseconds(16))) {
    const Clock::time_point now = Clock::now();
    engine::world.Frame(std::chrono::duration<double>(now - std::exchange(last, now)).count());
    server.Step();
  }
  if (server.IsTakenOver()) return ChatHost::TakenOver;
  engine::LogInfo("The chat stops.");
  return "";
}

int main(int count, char** arguments) {
  std::string fault = engine::options.Read(count, arguments);
  if (std::string answer = engine::options.Answer(engine::Options::Chat, fault); !answer.empty()) {
    std::fputs(answer.c_str(), stdout);
    return 0;
  }
  StopOnSignals();
  umask(077);
  if (fault.empty()) fault = Run();
  engine::world.Quit();
  if (!fault.empty()) std::fprintf(stderr, "%s\n", fault.c_str());
  return fault.empty() ? 0 : 1;
}
