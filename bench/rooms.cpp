// A busy game server on two cores, over real sockets: rooms of ten players, each of whom sends the changing state of
// his car twelve times a second. Every third room plays a timed event. TLS is the proxy's work, and isn't measured.
// Prints whether all states arrive and how late, the bytes, and what the server's threads and the bots use.
//   bench_rooms [rooms] [seconds] [socket threads] [slowness]
// On a busy machine a slowness of 8 lets the clock run eight times slower: counts and processor time stay true.
#include <arpa/inet.h>
#include <fmt/core.h>
#include <netinet/tcp.h>
#include <sched.h>
#include <sys/epoll.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <csignal>
#include <deque>
#include <filesystem>
#include <fstream>
#include <map>
#include <thread>

#include "engine/core/random.h"
#include "engine/loop/task.h"
#include "net/game_events/event_manager.h"
#include "net/rooms/server/server_manager.h"
#include "net/rooms/server/testing.h"

namespace {

using namespace Drav::Multiplayer;
using namespace Common::GameEvents;
using Nox::Serialization::BinarySerializer;
using Nox::Serialization::Bytes;

constexpr int RoomSize = 10, StatesPerSecond = 12, Processes = 3;

// Has to be set before the processes fork, since each goes on with its own copy. With 8, eight
// real seconds count as one, and Sleep(0.01) takes 80 real milliseconds.
double s_Slowness = 1;
double Seconds() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count() / s_Slowness;
}
void Sleep(double seconds) { std::this_thread::sleep_for(std::chrono::duration<double>(seconds * s_Slowness)); }
std::string_view TextOf(std::span<const uint8_t> bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// Lies in memory that main maps before it forks. Each bot process writes just its own Tally, so
// those need no atomics; main reads them after the bot processes have ended.
struct Shared {  // between the processes. A state counts when it was sent between From and To.
  std::atomic<int> Port, Driving;
  std::atomic<double> From, To;
  struct Tally {
    size_t Sent, BytesUp, BytesDown;
    // The last slot also takes whatever was slower: 1999 ms and more.
    size_t Delays[2000];  // how many states took so many milliseconds
    double ProcessorTime;
  } Tallies[Processes];
  // Both times are zero until main sets them, To before From. Without the test of From > 0, states
  // sent between those two stores would count.
  bool Counts(double time) const { return From > 0 && time >= From && time < To; }
};

// A real client would cost more than the server does. A bot that drives only looks for the times in what he is sent.
class Bot {
 public:
  // Connects, asks for the upgrade and sends the first commands without waiting for an answer. The
  // rest follows from what arrives: Read hands batches to Take, Take to Enter, and once Enter has
  // learnt the view, Drive begins to send.
  Bot(int number, Shared& shared, Shared::Tally& tally, int poll)
      : m_Number(number), m_As(nullptr, fmt::format("bot{}", number)), m_Shared(shared), m_Tally(tally) {
    const sockaddr_in address{AF_INET, htons(uint16_t(shared.Port)), {htonl(INADDR_LOOPBACK)}};
    const int yes = 1;
    // Otherwise the system could hold small frames back until earlier ones are acknowledged, and
    // the delays would show that instead of the server.
    setsockopt(m_Handle, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
    if (connect(m_Handle, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) std::perror("bot");
    epoll_event wanted{EPOLLIN, {this}};
    epoll_ctl(poll, EPOLL_CTL_ADD, m_Handle, &wanted);
    Write(
        "GET / HTTP/1.1\r\nHost: x\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
        "Sec-WebSocket-Key: AAAAAAAAAAAAAAAAAAAAAA==\r\nSec-WebSocket-Version: 13\r\n\r\n");
    m_As.Room = fmt::format("room{}", number / RoomSize);
    RoomOptions options = Testing::UsualRoom(m_As.Room);  // whoever comes first makes it
    if (Scores()) {
      options.EventSystemSetup.Events = {{std::string(ScoreEvent), true, 1, 600, 1}};
      options.EventSystemSetup.DurationCooldownBetweenEvents = 2;
    }
    Send({m_As.JoinLobby(), m_As.Create(options), m_As.Join()});
  }

  // Does nothing until the server has given the bot's car a view. RunBots calls it at the bot's
  // turn, twelve times a second.
  void Drive() {
    if (!m_View) return;
    auto any = [] { return engine::random.Range(-1.0f, 1.0f); };
    m_Place += {any(), any() / 10, any()};
    const double now = Seconds();
    Common::NetworkStream state(true);
    // Take finds a state by this mark and reads the time that was written right after it, so the
    // two must stay neighbours and in this order.
    state.WriteNext(StateMark, now);  // in place of the number of its parts, and of the fuel in both tanks
    state.WriteNext(any(), any(), 0.0f, false, false, uint8_t(m_States), 0.0f, m_Place,
                    engine::Quat{any(), any(), any(), any()}, engine::Vec3{any(), any(), any()}, false, false);
    std::vector<CommandMessage> commands{m_As.InRoom(OpCode::RoomEventObjectStream, PayloadFlag::RoomObjectData,
                                                     std::vector<SerializeViewData>{{m_View, state.Serialize()}})};
    // Every sixth state, so twice a second. The count is raised before Scores is asked, because
    // the state above uses it in the other rooms too.
    if (++m_States % (StatesPerSecond / 2) == 0 && Scores()) {  // as often as a drifting player
      commands.push_back(m_As.InRoom(OpCode::RoomClientEventData_GE, PayloadFlag::Data,
                                     ValueMap{{uint8_t(EventClientDataFlags::AddScore), 30}}));
      commands.back().AddPayload(PayloadFlag::UnqueEventId, std::string(ScoreEvent));
    }
    // Judged by the very time that travels in the state, so that Sent and the receivers' Delays
    // are about the same states.
    m_Tally.Sent += m_Shared.Counts(now);
    Send(std::move(commands));
  }

  // Takes one portion per call; what is left in the socket makes epoll report it again. Frames may
  // come in pieces or several at once, so bytes wait in m_Unread until a frame is whole.
  void Read() {
    char part[65536];
    const ssize_t size = recv(m_Handle, part, sizeof part, 0);
    if (size <= 0) return void(close(m_Handle));
    if (m_Shared.Counts(Seconds())) m_Tally.BytesDown += size_t(size);
    m_Unread.append(part, size_t(size));
    if (m_Unread.starts_with("HTTP")) m_Unread.erase(0, m_Unread.find("\r\n\r\n") + 4);
    while (m_Unread.size() >= 2) {
      // A length of 126 means that two more bytes hold the real one, 127 that eight do, highest
      // byte first. With 126, 1, 44 the head grows to 4 and the length is 1 * 256 + 44 = 300. An
      // incomplete head also ends at the return below, since fewer bytes than the head are there.
      size_t length = m_Unread[1] & 127, head = 2;
      if (length >= 126) head += std::exchange(length, 0) == 126 ? 2 : 8;
      for (size_t i = 2; i < std::min(head, m_Unread.size()); ++i) length = length << 8 | uint8_t(m_Unread[i]);
      if (m_Unread.size() < head + length) return;
      std::vector<engine::TransportEvent> calls;
      engine::SplitPackets({reinterpret_cast<const uint8_t*>(m_Unread.data()) + head, length}, 1, calls);
      for (const engine::TransportEvent& call : calls)
        if (call.Call == engine::CallId(RoomCall::ReceiveCommandFromServerRPC)) Take(call.Content);
      m_Unread.erase(0, head + length);
    }
  }

 private:
  static constexpr int32_t StateMark = 0x21524143;
  static constexpr std::string_view ScoreEvent = Const::UNQUIE_ID_EVENT_DRIFT;

  // Goes by room, so that all ten bots of a room agree: bots 0 to 9 score, 10 to 29 don't, 30 to
  // 39 do.
  bool Scores() const { return m_Number / RoomSize % 3 == 0; }
  void Write(std::string_view bytes) {
    if (m_Shared.Counts(Seconds())) m_Tally.BytesUp += bytes.size();
    // Without MSG_NOSIGNAL, a connection closed by the server would end the whole process with all
    // its bots.
    send(m_Handle, bytes.data(), bytes.size(), MSG_NOSIGNAL);
  }
  void Send(std::vector<CommandMessage> commands) {
    const Bytes packet =
        engine::Packet(engine::CallId(RoomCall::ReceiveCommandsFromClientRPC), Testing::Batch(std::move(commands)))
            .Encoded();
    // One final binary frame with the mask bit that WebSocket demands of clients. A packet of 300
    // bytes gets the length byte 0x80 | 126 and then 1 and 44. The eight-byte form isn't written,
    // so a packet has to stay below 65536 bytes.
    std::string frame{'\x82', char(0x80 | std::min<size_t>(packet.size(), 126))};
    if (packet.size() >= 126) frame += {char(packet.size() >> 8), char(packet.size())};
    // The four bytes are the mask. XOR with zeros changes nothing, so the packet can follow as it
    // is.
    Write(frame.append(4, '\0').append(TextOf(packet)));
  }

  // Until the bot has his view, commands are read properly so that Enter can act on them. From
  // then on batches are only searched for marks, which keeps the bots cheap.
  void Take(const Bytes& batch) {
    if (!m_View)
      return Common::CommandTransfer::ReceiveIncomingCommands(batch, [this](auto command) { Enter(command); });
    // One buffer for all bots of a process, which works because RunBots drives them on a single
    // thread.
    static Bytes unpacked;
    Nox::Serialization::ReadBudget budget;
    const bool isCompressed = batch[3] & Nox::Serialization::Header::FLAG_COMPRESSED;
    // The mark can't be looked for in compressed bytes.
    if (isCompressed) BinarySerializer::Unpack(batch, unpacked, budget);
    const std::string_view text = TextOf(isCompressed ? unpacked : batch);
    const std::string_view mark(reinterpret_cast<const char*>(&StateMark), sizeof StateMark);
    const double now = Seconds();
    for (size_t at = 0; (at = text.find(mark, at)) != text.npos; ++at) {
      double sent = 0;
      // Copies from position 1, as one byte stands between the mark and the time.
      text.substr(at + mark.size()).copy(reinterpret_cast<char*>(&sent), sizeof sent, 1);
      // The time of sending decides, so a state sent just before To counts even if it arrives
      // later. One that took 34.5 ms goes to slot 34.
      if (m_Shared.Counts(sent)) ++m_Tally.Delays[std::min(size_t((now - sent) * 1000), std::size(m_Tally.Delays) - 1)];
    }
  }
  // After joining, the bot asks for a car under an id of his own, his number plus one. Cars of
  // others are announced too, so that id picks out his; the view that comes with it lets Drive
  // start, and Driving tells main how many have got so far.
  void Enter(const CommandMessage& command) {
    if (command.OpCode == OpCode::RoomJoin)
      Send({m_As.Instantiate("car", m_Number + 1), m_As.InRoom(OpCode::RoomRegAsMember_GE).Build()});
    if (command.OpCode != OpCode::RoomEventObjectInstantiate) return;
    if (command.GetFlagValue<int32_t>(PayloadFlag::InstantiateId) != m_Number + 1) return;
    m_View = command.GetFlagValue<int32_t>(PayloadFlag::RoomObjectViewId);
    ++m_Shared.Driving;
  }

  const int m_Number, m_Handle = socket(AF_INET, SOCK_STREAM, 0);
  Testing::BareClient m_As;  // words his commands
  Shared& m_Shared;
  Shared::Tally& m_Tally;
  std::string m_Unread;
  int32_t m_View = 0, m_States = 0;
  engine::Vec3 m_Place;
};

// Bots of one room are far apart in the round, so that their states leave at different times, as those of players do.
void RunBots(int firstRoom, int rooms, Shared& shared, Shared::Tally& tally) {
  while (shared.Port == 0) Sleep(0.01);
  const int poll = epoll_create1(0), count = rooms * RoomSize;
  // Epoll holds pointers to the bots, and a deque doesn't move its elements when it grows at the
  // end.
  std::deque<Bot> bots;
  size_t turn = 0;
  // Goes on for two seconds after To, so that late states can still arrive. While To is zero, main
  // hasn't fixed the period yet.
  for (const double start = Seconds(); shared.To == 0 || Seconds() < shared.To + 2; Sleep(0.001)) {
    // At most one room's worth of bots connects in a pass.
    for (int i = 0; i < RoomSize && std::ssize(bots) < count; ++i)
      bots.emplace_back(firstRoom * RoomSize + int(bots.size()), shared, tally, poll);
    // Makes up all turns that are due by now, so a slow pass loses none. Turns of bots that don't
    // exist yet pass unused, which keeps the rhythm of the others.
    for (; double(turn) < (Seconds() - start) * StatesPerSecond * count; ++turn) {
      // With 100 rooms, turns 0, 1 and 2 go to bots 0, 10 and 20, turn 100 to bot 1 and turn 1000
      // to bot 0 again. Neighbours in a room are thus 100 turns apart, 1/120 of a second.
      const size_t bot = turn % rooms * RoomSize + turn / rooms % RoomSize;
      if (bot < bots.size()) bots[bot].Drive();
    }
    epoll_event ready[1024];
    // A failed epoll_wait returns -1, which would become a huge span without the max.
    for (epoll_event& event : std::span(ready, size_t(std::max(epoll_wait(poll, ready, std::size(ready), 0), 0))))
      static_cast<Bot*>(event.data.ptr)->Read();
    const double used = double(std::clock()) / CLOCKS_PER_SEC;
    static double before = used;
    if (shared.Counts(Seconds())) tally.ProcessorTime += used - before;
    // Renewed in every pass, also outside the period, so that the first pass that counts doesn't
    // add the whole time of joining.
    before = used;
  }
}

struct ThreadTime {
  double Running = 0, Waiting = 0;  // seconds on a processor, and in the queue for one
};
// Keyed by thread id. The kernel's totals are in nanoseconds since the thread began, so main takes
// the difference of two readings.
std::map<int, ThreadTime> ThreadTimes() {
  std::map<int, ThreadTime> times;
  for (auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
    double running = 0, waiting = 0;
    std::ifstream(thread.path() / "schedstat") >> running >> waiting;
    times[std::stoi(thread.path().filename())] = {running / 1e9, waiting / 1e9};
  }
  return times;
}
double Megabytes() {
  double total = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> total >> resident;
  // The second number in statm is the resident memory in pages: 25000 pages of 4096 bytes are
  // 102.4 MB.
  return resident * double(sysconf(_SC_PAGESIZE)) / 1e6;
}

void KeepToCores(bool ofServer) {  // the first two are the server's; the bots have the others, if there are any
  cpu_set_t cores;
  sched_getaffinity(0, sizeof cores, &cores);
  // Counts just the cores this process may use. Of cores 0 to 7 the server keeps 0 and 1, the bots
  // 2 to 7. With two cores or fewer the bots' set ends up empty; the system refuses that and they
  // stay where they were.
  for (int core = 0, seen = 0; core < CPU_SETSIZE; ++core)
    if (CPU_ISSET(core, &cores) && (++seen <= 2) != ofServer) CPU_CLR(core, &cores);
  sched_setaffinity(0, sizeof cores, &cores);
}

void Report(const Shared& shared, int players, double seconds) {
  Shared::Tally all{};
  size_t arrived = 0;
  for (const Shared::Tally& tally : shared.Tallies) {
    all.Sent += tally.Sent;
    all.BytesUp += tally.BytesUp;
    all.BytesDown += tally.BytesDown;
    all.ProcessorTime += tally.ProcessorTime;
    for (size_t i = 0; i < std::size(all.Delays); ++i) all.Delays[i] += tally.Delays[i];
    for (size_t count : tally.Delays) arrived += count;
  }
  // The first slot up to which the share has arrived, plus one, as slot 3 holds delays from 3 to
  // under 4 ms. With 60 states in slot 0 and 40 in slot 3, half arrived within 1 ms and 99 %
  // within 4.
  auto within = [&](double share) {
    size_t delay = 0;
    for (size_t count = all.Delays[0]; double(count) < share * double(arrived);) count += all.Delays[++delay];
    return delay + 1;
  };
  const double playerSeconds = shared.Driving * seconds;
  fmt::print("{} of {} players drive, with {:.1f} states a second each; {} of {} deliveries arrived\n",
             shared.Driving.load(), players, double(all.Sent) / playerSeconds, arrived,
             all.Sent * (RoomSize - 1));  // the server sends nobody his own
  fmt::print("delay: half within {} ms, 99 % within {} ms, all within {} ms\n", within(0.5), within(0.99), within(1));
  fmt::print("a player sends {:.1f} KB a second and is sent {:.1f}\n", double(all.BytesUp) / playerSeconds / 1000,
             double(all.BytesDown) / playerSeconds / 1000);
  fmt::print("bots: {:.2f} cores\n", all.ProcessorTime / seconds);
}

}  // namespace

int main(int count, char** arguments) {
  // At least one room per process, since RunBots divides by its number of rooms.
  const int rooms = std::max(count > 1 ? std::atoi(arguments[1]) : 300, Processes);
  const double seconds = count > 2 ? std::atof(arguments[2]) : 10;
  const int threads = count > 3 ? std::atoi(arguments[3]) : 2;  // as the game server has
  if (count > 4) s_Slowness = std::atof(arguments[4]);
  Common::RegisterGameTypes();
  rlimit files{};
  getrlimit(RLIMIT_NOFILE, &files);
  // The server needs a socket for each player, 3000 with 300 rooms, which can exceed the usual
  // soft limit. The bot processes inherit the raised one.
  files.rlim_cur = files.rlim_max;
  setrlimit(RLIMIT_NOFILE, &files);
  Shared& shared =
      *new (mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Shared();
  // Forked before Listen, because a fork carries over just the calling thread.
  for (int i = 0; i < Processes; ++i) {
    if (fork() != 0) continue;
    // Bots would wait for a port forever if main ended early, as it does when Listen fails.
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    KeepToCores(false);
    // Shares differ by one room at most: ten rooms are split into 3, 3 and 4.
    const int first = rooms * i / Processes;
    RunBots(first, rooms * (i + 1) / Processes - first, shared, shared.Tallies[i]);
    _exit(0);
  }

  // Before Listen, so that threads started from here on inherit the cores.
  KeepToCores(true);
  std::string error;
  uint16_t port = 0;
  auto transport = engine::Listen({.LoopbackOnly = true, .Threads = threads}, error, &port);
  if (!transport) {
    fmt::print("{}\n", error);
    return 1;
  }
  Server::ServerManager server(std::move(transport));
  server.CreateRoomEvents = Server::GameEvents::TimedEventsOf(server);
  server.EventLimits.DurationCooldownBetweenEvents = 1;
  const double empty = Megabytes(), start = Seconds();
  // Lets the waiting bots connect, so the server has to be ready and the empty memory measured by
  // now.
  shared.Port = port;
  auto serveUntil = [&, next = start](auto isDone) mutable {
    while (!isDone()) {
      engine::loop.Time.Real = engine::loop.Time.Game = Seconds() - start;
      server.Receive();
      server.Update();
      server.Send();
      // Keeps an even beat, but after a stall falls at most one tick behind the clock, so missed
      // ticks aren't all run in a burst. The lambda keeps next from one call to the following one.
      next = std::max(next + 1 / engine::TicksPerSecond, Seconds() - 1 / engine::TicksPerSecond);
      Sleep(next - Seconds());
    }
  };
  // Gives up after 30 seconds, so that a server which can't take all players still gets a report.
  serveUntil([&] { return shared.Driving == rooms * RoomSize || Seconds() > start + 30; });
  constexpr double untilEventsRun = 9;
  shared.To = Seconds() + untilEventsRun + seconds;
  shared.From = shared.To - seconds;
  serveUntil([&] { return Seconds() > shared.From; });
  auto before = ThreadTimes();
  serveUntil([&] { return Seconds() > shared.To; });
  const auto after = ThreadTimes();
  const double full = Megabytes();
  // The server keeps serving while the last states arrive. waitpid gives 0 while bots run, the id
  // of each process that ended, and -1 when none is left; then the tallies are final.
  serveUntil([] { return waitpid(-1, nullptr, WNOHANG) < 0; });

  Report(shared, rooms * RoomSize, seconds);
  double longestWait = 0;
  for (auto& [thread, time] : after) {
    // Waiting is a share of real time, hence the slowness; running time is set against the slowed
    // seconds. With slowness 8 and 10 seconds, 4 s of running print as 0.40 of a core and 8 s of
    // waiting as 0.10.
    const double waited = (time.Waiting - before[thread].Waiting) / seconds / s_Slowness;
    longestWait = std::max(longestWait, waited);
    fmt::print("{} thread: {:.2f} of a core, and waited for one {:.2f} of the time\n",
               thread == getpid() ? "game" : "socket", (time.Running - before[thread].Running) / seconds, waited);
  }
  fmt::print("memory: {:.1f} MB, {:.1f} KB a player\n", full, (full - empty) * 1000 / shared.Driving);
  if (longestWait > 0.3)
    fmt::print(
        "Other programs kept the server from running, so this says little about it. A slower clock helps:\n"
        "  tools/bench rooms {} {} {} 8\n",
        rooms, seconds, threads);
}
