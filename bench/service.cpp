// The game server's service as players load it: a thousand changing saves of 20 KB a second through the whole path on
// two cores, and how its short answers compare with a handler that does nothing.
#include <fmt/core.h>
#include <sched.h>

#include <ctime>
#include <filesystem>

#include "engine/core/log.h"
#include "engine/net/token.h"
#include "engine/platform/options.h"
#include "foundation/json_packer.h"
#include "http_load.h"
#include "net/rooms/server/server_manager.h"
#include "server/game_server.h"

constexpr const char* Key = "0123456789abcdef";
// Makes 1024 accounts. At 1000 saves a second, each is saved about once a second.
constexpr int Clients = 64, AccountsOfClient = 16;
constexpr double Seconds = 5;

static void Report(const char* name, const LoadResult& result) {
  fmt::print("{}: {:.0f} a second, half in {:.1f} ms, 99 % in {:.1f} ms, {} failed\n", name, result.PerSecond,
             result.Median, result.Late, result.Failed);
}

int main() {
  const std::string folder = std::filesystem::temp_directory_path() / fmt::format("bench_service{}", getpid());
  engine::LogObserver quiet([](engine::LogLevel, std::string_view) {}, true);
  // Port 0 lets the system choose a free one, so the load asks ServicePort for it. The options
  // have to be read before the server starts.
  engine::options.Read({"--data", folder, "--port", "0", "--http-port", "0", "--chat-events-port", "0", "--local",
                        "--service-key", Key});
  cpu_set_t all, two;
  sched_getaffinity(0, sizeof all, &all);
  CPU_ZERO(&two);
  // Takes the first two cores that this process may use, which needn't be 0 and 1. The full set
  // stays in all for the load.
  for (int cpu = 0; CPU_COUNT(&two) < 2 && cpu < CPU_SETSIZE; ++cpu)
    if (CPU_ISSET(cpu, &all)) CPU_SET(cpu, &two);
  sched_setaffinity(0, sizeof two, &two);  // the server's threads stay there
  Drav::GameServer server;
  if (std::string fault = server.Start(); !fault.empty()) return fmt::print("{}\n", fault), 1;
  std::string error;
  // Runs on the same two cores as the game server, so that the last two reports differ by what
  // answers, not by the processors.
  auto bare = engine::HttpServer::Start(
      {.LoopbackOnly = true}, [](const engine::HttpHead&) { return std::nullopt; },
      [](const engine::HttpHead&, std::string) {
        return engine::HttpReply{200, "IaZ/hK0WgPUuIacslj7yaaCOqE+gAzo8LsFnhA=="};
      },
      error);
  std::atomic<bool> done{false};
  // The load needs a thread of its own, because main has to keep calling Frame meanwhile. It
  // inherits the two cores and widens its set again at once, so that it can move out of the
  // server's way.
  std::thread load([&] {
    sched_setaffinity(0, sizeof all, &all);
    std::vector<engine::AccountKey> accounts;
    for (int i = 0; i < Clients * AccountsOfClient; ++i) accounts.push_back(engine::AccountKey::Generate());
    std::string values;
    // The 400 entries make 20,690 bytes. Each begins with a comma because they follow the change
    // entry.
    for (int i = 0; i < 400; ++i) values += fmt::format(R"(,"key{}":"{}")", i, std::string(40, 'x'));
    std::atomic<int> count = 0;
    auto save = [&](int client, int number) {  // none is like an earlier one, and no token has been seen before
      // Every client has 16 accounts to himself and goes round them: client 2 uses account 33 for
      // number 17. Two clients don't save the same account.
      const engine::AccountKey& account = accounts[size_t(client * AccountsOfClient + number % AccountsOfClient)];
      // Clients may call this at the same time, hence the atomic count. It also shifts the expiry,
      // 605 seconds ahead for change 5 and 606 for 6, so that saves within one second ask for
      // different tokens.
      const int change = ++count;
      const std::string json = fmt::format(
          R"({{"platformId":"{}","platformIndex":4,"token":"{}","saveData":{{"change":"{}"{}}}}})", account.Id(),
          account.MakeToken(account.Id(), 4, std::time(nullptr) + 600 + change % 2000), change, values);
      return PostText("/setsaves", Kelto::Utils::XXTEA::Encrypt(json, Key));
    };
    Report("saves of 20 KB, as many as go", Load(server.ServicePort(), Clients, Seconds, 0, save));
    const double before = ProcessSeconds();
    const LoadResult paced = Load(server.ServicePort(), Clients, Seconds, 1000, save);
    Report("saves of 20 KB, 1000 a second wanted", paced);
    // The load runs in this process too, so its own share is taken off. If 3 s were used, 1 of
    // them by the load, 5000 saves would cost 2 * 1000 / 5000 = 0.4 ms each. The frames that main
    // runs meanwhile are included.
    fmt::print("  a save costs the server {:.2f} ms of processor time\n",
               (ProcessSeconds() - before - paced.OwnSeconds) * 1000 / (paced.PerSecond * Seconds));
    auto get = [](int, int) { return GetText("/servertime"); };
    Report("server time", Load(server.ServicePort(), 32, 3, 0, get));
    Report("bare handler", Load(bare->Port(), 32, 3, 0, get));
    done = true;
  });
  // Frames go on until the last report is out, as in a server at work.
  while (!done) {
    server.Frame(1 / 60.0);
    std::this_thread::sleep_for(std::chrono::milliseconds(16));
  }
  load.join();
  std::filesystem::remove_all(folder);
}
