// How much of a core the network costs: a thousand players in rooms of ten who send twelve batches a second; requests
// against a bare echo; and documents of the size of a save.
#include <fmt/core.h>
#include <sys/wait.h>

#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/http.hpp>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <map>

#include "engine/net/asio.h"
#include "engine/net/http_server.h"
#include "engine/net/network.h"
#include "engine/store/document_store.h"
#include "http_load.h"

using namespace engine;
namespace http = boost::beast::http;
using Clock = std::chrono::steady_clock;

// 60 ticks a second must divide evenly by BatchesPerSecond: here a player sends at every fifth
// tick.
constexpr int Players = 1000, RoomSize = 10, BatchesPerSecond = 12, BatchSize = 200;
constexpr double Seconds = 6;

// Plays all the clients in a process of its own and ends that process, so it doesn't return.
static void PlayAsClients(uint16_t port) {
  std::vector<std::unique_ptr<ClientTransport>> clients;
  std::string address = "ws://127.0.0.1:" + std::to_string(port) + "/";
  for (int i = 0; i < Players; ++i) clients.push_back(ConnectTo(address));
  // Gives the connections time to open before the sending starts.
  std::this_thread::sleep_for(std::chrono::seconds(2));
  Packet batch(1, Bytes(BatchSize));
  std::vector<TransportEvent> events;
  size_t received = 0;
  Clock::time_point start = Clock::now();
  for (int tick = 0; tick < int(Seconds * 60); ++tick) {
    // Each tick is due from the start and not from the tick before, so delays don't add up: tick
    // 90 comes at 1.5 s.
    std::this_thread::sleep_until(start + std::chrono::microseconds(tick * 1000000ll / 60));
    // Spreads the players over five ticks. Tick 7 serves players 2, 7, 12 and so on, 200 of the
    // thousand, which makes 12,000 batches a second.
    for (int i = tick % (60 / BatchesPerSecond); i < Players; i += 60 / BatchesPerSecond) {
      clients[size_t(i)]->Send(batch);
      clients[size_t(i)]->Flush();
    }
    // Events are collected ten times a second, at every sixth tick.
    if (tick % 6) continue;
    for (auto& client : clients) {
      client->Take(events);
      received += events.size();
    }
  }
  fmt::print("{} players get {:.0f} batches a second\n", Players, double(received) / Seconds);
  // _Exit flushes nothing and runs no destructors, so the text has to be written out first.
  std::fflush(stdout);
  std::_Exit(0);
}

static void MeasureRooms(const char* program) {
  std::string error;
  uint16_t port = 0;
  auto server = Listen({.LoopbackOnly = true}, error, &port);
  // The server listens before the fork, so the clients find it ready. They run as a fresh start of
  // this program, in another process, which keeps their processor time out of ProcessSeconds()
  // here.
  pid_t child = fork();
  if (child == 0) {
    std::string text = std::to_string(port);
    // Makes three arguments, by which main knows that it is to play the clients.
    execl(program, program, "clients", text.c_str(), nullptr);
  }
  std::vector<TransportEvent> events;
  std::vector<ConnectionId> players;
  std::map<ConnectionId, size_t> seats;
  double busy = 0, own = 0;
  Clock::time_point first, next = Clock::now();
  // waitpid gives 0 for as long as the clients run, so the loop ends with them. Between turns it
  // sleeps to keep to 60 a second.
  for (int status; waitpid(child, &status, WNOHANG) == 0; std::this_thread::sleep_until(next)) {
    next += std::chrono::microseconds(1000000 / 60);
    server->Take(events);
    for (TransportEvent& event : events) {
      if (event.What == TransportEvent::Kind::Opened) {
        // The seat is the order of arrival, and ten seats in a row are a room.
        seats[event.Connection] = players.size();
        players.push_back(event.Connection);
      } else if (event.What == TransportEvent::Kind::Call) {
        // The clocks start at the first batch, so opening a thousand connections isn't counted.
        if (busy == 0) {
          first = Clock::now();
          busy = ProcessSeconds();
          own = ProcessSeconds(CLOCK_THREAD_CPUTIME_ID);
        }
        Packet packet(1, event.Content);
        // Seat 37 belongs to the room that starts at 30, so its batch goes to seats 30 to 39, the
        // sender included, as far as they have been taken.
        size_t room = seats[event.Connection] / RoomSize * RoomSize;
        for (size_t i = room; i < std::min(room + RoomSize, players.size()); ++i) server->Send(players[i], packet);
      }
    }
    server->Flush();
  }
  double seconds = std::chrono::duration<double>(Clock::now() - first).count();
  // `own` has to be finished first, because `busy` takes it off: what remains of the process's
  // time is that of the threads other than this one.
  own = ProcessSeconds(CLOCK_THREAD_CPUTIME_ID) - own;
  busy = ProcessSeconds() - busy - own;
  fmt::print("{} players: sockets {:.2f} of a core, game thread {:.2f}\n", players.size(), busy / seconds,
             own / seconds);
}

// The least that can answer a request on this stack: it reads one and sends a text, on one thread.
class BareEcho : public std::enable_shared_from_this<BareEcho> {
 public:
  explicit BareEcho(Socket socket) : m_Stream(std::move(socket)) {
    m_Answer.body() = std::string(200, 'x');
    // Sets Content-Length, by which Exchange finds the end of the answer.
    m_Answer.prepare_payload();
  }
  // Reading and writing take turns. Each handler holds `self`, so the object lives while an
  // operation is pending; after an error none follows and the last reference goes. The request is
  // emptied for every round, but the buffer is kept, as it may hold bytes beyond the last message.
  void Read() {
    m_Request = {};
    http::async_read(m_Stream, m_Buffer, m_Request, [self = shared_from_this()](ErrorCode error, size_t) {
      if (error) return;
      http::async_write(self->m_Stream, self->m_Answer, [self](ErrorCode error, size_t) {
        if (!error) self->Read();
      });
    });
  }

 private:
  Stream m_Stream;
  boost::beast::flat_buffer m_Buffer;
  http::request<http::string_body> m_Request;
  http::response<http::string_body> m_Answer;
};

static void MeasureHttp() {
  std::string error;
  // The first handler sees just the head and answers a GET there. For other methods it gives
  // nothing, and the second one sends the body back.
  auto server = HttpServer::Start(
      {.LoopbackOnly = true},
      [](const HttpHead& head) {
        return head.Method == "GET" ? std::optional(HttpReply{200, std::string(200, 'x')}) : std::nullopt;
      },
      [](const HttpHead&, std::string body) { return HttpReply{200, std::move(body)}; }, error);
  // Static, because the detached thread goes on using them after this function has returned.
  // AcceptLoop is called before the thread starts, since run() would return at once if it had no
  // work.
  static asio::io_context context;
  static Acceptor acceptor = OpenAcceptor(context, 0, true);
  static Timer pause(context);
  AcceptLoop(acceptor, pause, [](Socket socket) { std::make_shared<BareEcho>(std::move(socket))->Read(); });
  std::thread([] { context.run(); }).detach();
  const std::string post = PostText("/", std::string(200, 'x'));
  const struct {
    const char* Name;
    uint16_t Port;
    std::string Request;
  } ways[] = {{"bare echo", acceptor.local_endpoint().port(), post},
              {"echo by a worker", server->Port(), post},
              {"answer at the gate", server->Port(), GetText("/")}};
  // In turns, and the middle one of five, since the machine's speed drifts.
  std::vector<double> rates[std::size(ways)];
  for (int round = 0; round < 5; ++round)
    for (size_t i = 0; i < std::size(ways); ++i)
      rates[i].push_back(Load(ways[i].Port, 32, 1, 0, [&](int, int) { return ways[i].Request; }).PerSecond);
  for (size_t i = 0; i < std::size(ways); ++i) {
    // After sorting, index 2 is the middle of five. The bare echo comes first in `ways`, so its
    // rates are already sorted when the others are divided by them.
    std::ranges::sort(rates[i]);
    fmt::print("{}: {:.0f} requests a second, {:.2f} of the bare echo\n", ways[i].Name, rates[i][2],
               rates[i][2] / rates[0][2]);
  }
}

static void MeasureStore() {
  std::string folder = "/tmp/bench_store", error;
  // Removes what an interrupted run may have left, so the store starts empty.
  std::filesystem::remove_all(folder);
  std::filesystem::create_directories(folder);
  auto store = OpenSqlite(folder + "/bench.db", false, error);
  store->Open("Saves", {"Id"});
  JsonValue document = JsonValue::Record(), found;
  document.Set("Id", "0");
  // As JSON a pair takes about 52 bytes with its name and punctuation, so 400 of them make roughly
  // 20 KB.
  for (int i = 0; i < 400; ++i) document.Set("key" + std::to_string(i), std::string(40, 'x'));
  for (int player = 0; player < 200; ++player) {
    document.Set("Id", std::to_string(player));
    // Keeps an `_id` from being carried over from one insert to the next.
    document.Remove("_id");
    store->Insert("Saves", document);
  }
  int count = 0;
  Clock::time_point end = Clock::now() + std::chrono::seconds(3);
  // The ids go round all 200 documents, and each turn is one find and one replace. The count is
  // divided by the three seconds afterwards.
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
  std::fflush(stdout);
  // Leaves without destructors, because the echo's thread is still running on the static context.
  std::_Exit(0);
}
