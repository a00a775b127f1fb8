// The dedicated server.
#include <sys/stat.h>

#include <cstdio>

#include "engine/core/log.h"
#include "engine/net/main_calls.h"
#include "engine/net/network.h"
#include "engine/platform/options.h"
#include "engine/platform/stop_signals.h"
#include "engine/scene/scene.h"
#include "net/service/log_limit.h"
#include "net/service/network_config.h"
#include "server/game_server.h"

static std::string Run() {  // returns why the server couldn't run, or ""
  using Clock = std::chrono::steady_clock;
  Drav::LogLimit logLimit;
  Drav::GameServer server;
  if (engine::options.Given("move-from")) return server.MoveSavesFrom(engine::options.Text("move-from"));
  if (std::string fault = server.Start(); !fault.empty()) return fault;
  engine::LogInfo("The server runs: rooms on port {}, service on {}, chat events on {}, data in {}, network version {}",
                  server.RoomsPort(), server.ServicePort(), server.ChatEventsPort(), engine::options.Text("data"),
                  Drav::NetwotkConfig::Current().GetNetVersion());
  constexpr std::chrono::nanoseconds step(int64_t(1e9 / engine::TicksPerSecond));
  Clock::time_point last = Clock::now(), next = last;
  while (!StopRequested) {
    Clock::time_point now = Clock::now();
    server.Frame(std::chrono::duration<double>(now - last).count());
    last = now;
    next = std::max(next + step, Clock::now() - step);  // late frames aren't made up for
    engine::ServeMainCallsUntil(next);
  }
  engine::LogInfo("The server stops.");
  return {};
}

int main(int count, char** arguments) {
  std::string fault = engine::options.Read(count, arguments);
  if (std::string answer = engine::options.Answer(engine::Options::Server, fault); !answer.empty()) {
    std::fputs(answer.c_str(), stdout);
    return 0;
  }
  StopOnSignals();
  umask(077);  // other users of this machine mustn't read saves and keys
  if (fault.empty()) fault = Run();
  engine::world.Quit();
  if (!fault.empty()) std::fprintf(stderr, "%s\n", fault.c_str());
  return fault.empty() ? 0 : 1;
}
