// How much of a core the network costs: a thousand players in rooms of ten who send twelve batches a second; requests
// against a bare echo; and documents of the size of a save.
#include <fmt/core.h>
#include <sys/wait.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "engine/net/http_server.h"
#include "engine/net/network.h"
#include "engine/store/document_store.h"
#include "http_load.h"

using namespace engine;
using Clock = std::chrono::steady_clock;

constexpr int Players = 1000, RoomSize = 10, BatchesPerSecond = 12, BatchSize = 200;
constexpr double Seconds = 6;

static void PlayAsClients(uint16_t port) {
  std::vector<std::unique_ptr<ClientTransport>> clients;
  std::string address = "ws://127.0.0.1:" + std::to_string(port) + "/";
  for (int i = 0; i < Players; ++i) clients.push_back(ConnectTo(address));
  std::this_thread::sleep_for(std::chrono::seconds(2));
  Packet batch(1, Bytes(BatchSize));
  std::vector<TransportEvent> events;
  size_t received = 0;
  Clock::time_point start = Clock::now();
  for (int tick = 0; tick < int(Seconds * 60); ++tick) {
    std::this_thread::sleep_until(start + std::chrono::microseconds(tick * 1000000ll / 60));
    for (int i = tick % (60 / BatchesPerSecond); i < Players; i += 60 / BatchesPerSecond) {
      clients[size_t(i)]->Send(batch);
      clients[size_t(i)]->Flush();
    }
    if (tick % 6) continue;
    for (auto& client : clients) {
      client->Take(events);
      received += events.size();
    }
  }
  fmt::print("  {:.0f} batches a second arrived\n", double(received) / Seconds);
  std::fflush(stdout);
  std::_Exit(0);
}

static void MeasureRooms(const char* program) {
  std::string error;
  uint16_t port = 0;
  auto server = Listen({.LoopbackOnly = true}, error, &port);
  pid_t child = fork();
  if (child == 0) {
    std::string text = std::to_string(port);
    execl(program, program, "clients", text.c_str(), nullptr);
  }
  std::vector<TransportEvent> events;
  std::vector<ConnectionId> players;
  std::map<ConnectionId, size_t> seats;
  double busy = 0, own = 0;
  Clock::time_point first, next = Clock::now();
  for (int status; waitpid(child, &status, WNOHANG) == 0; std::this_thread::sleep_until(next)) {
    next += std::chrono::microseconds(1000000 / 60);
    server->Take(events);
    for (TransportEvent& event : events) {
      if (event.What == TransportEvent::Kind::Opened) {
        seats[event.Connection] = players.size();
        players.push_back(event.Connection);
      } else if (event.What == TransportEvent::Kind::Call) {
        if (busy == 0) {
          first = Clock::now();
          busy = ProcessSeconds();
          own = ProcessSeconds(CLOCK_THREAD_CPUTIME_ID);
        }
        Packet packet(1, event.Content);
        size_t room = seats[event.Connection] / RoomSize * RoomSize;
        for (size_t i = room; i < std::min(room + RoomSize, players.size()); ++i) server->Send(players[i], packet);
      }
    }
    server->Flush();
  }
  double seconds = std::chrono::duration<double>(Clock::now() - first).count();
  own = ProcessSeconds(CLOCK_THREAD_CPUTIME_ID) - own;
  busy = ProcessSeconds() - busy - own;
  fmt::print("{} players: sockets {:.2f} of a core, game thread {:.2f}\n", players.size(), busy / seconds,
             own / seconds);
}

// The least that can answer a request: one thread a connection, no parsing.
static void Echo(int listener) {
  for (int handle; (handle = accept(listener, nullptr, nullptr)) >= 0;)
    std::thread([handle] {
      char part[65536];
      static const std::string answer = "HTTP/1.1 200 OK\r\nContent-Length: 200\r\n\r\n" + std::string(200, 'x');
      while (recv(handle, part, sizeof part, 0) > 0) send(handle, answer.data(), answer.size(), MSG_NOSIGNAL);
      close(handle);
    }).detach();
}

static void MeasureHttp() {
  std::string error;
  auto server = HttpServer::Start(
      {.LoopbackOnly = true}, [](const HttpHead&) { return 0; },
      [](const HttpHead&, std::string body) { return HttpReply{200, std::move(body)}; }, error);
  int listener = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof address;
  bind(listener, reinterpret_cast<sockaddr*>(&address), size);
  listen(listener, 64);
  getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
  std::thread(Echo, listener).detach();
  std::string request = PostText("/", std::string(200, 'x'));
  for (auto [name, port] : {std::pair{"service", server->Port()}, std::pair{"bare echo", ntohs(address.sin_port)}}) {
    double before = ProcessSeconds();
    LoadResult result = Load(port, 32, 3, 0, [&](int, int) { return request; });
    double each = (ProcessSeconds() - before) * 1e6 / (result.PerSecond * 3);
    fmt::print("{}: {:.0f} requests a second, {:.0f} us of processor time each with the client, 99 % in {:.1f} ms\n",
               name, result.PerSecond, each, result.Late);
  }
}

static void MeasureStore() {
  std::string folder = "/tmp/bench_store", error;
  std::filesystem::remove_all(folder);
  std::filesystem::create_directories(folder);
  auto store = OpenSqlite(folder + "/bench.db", false, error);
  store->Open("Saves", {"Id"});
  JsonValue document = JsonValue::Record(), found;
  document.Set("Id", "0");
  for (int i = 0; i < 400; ++i) document.Set("key" + std::to_string(i), std::string(40, 'x'));
  for (int player = 0; player < 200; ++player) {
    document.Set("Id", std::to_string(player));
    document.Remove("_id");
    store->Insert("Saves", document);
  }
  int count = 0;
  Clock::time_point end = Clock::now() + std::chrono::seconds(3);
  for (; Clock::now() < end; ++count) {
    std::string id = std::to_string(count % 200);
    store->Find("Saves", "Id", id, found);
    found.Set("key1", std::to_string(count));
    store->Replace("Saves", "Id", id, found);
  }
  fmt::print("SQLite: {} saves of 20 KB a second found and replaced\n", count / 3);
  std::filesystem::remove_all(folder);
}

int main(int count, char** arguments) {
  if (count == 3) PlayAsClients(uint16_t(std::atoi(arguments[2])));
  MeasureRooms(arguments[0]);
  MeasureHttp();
  MeasureStore();
  std::_Exit(0);
}
