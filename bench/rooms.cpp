// A busy game server over real sockets: rooms of ten players, each of whom sends the state of his car twelve times a
// second. Prints what the server's threads use, how late the states arrive, and the memory per player.
//   bench_rooms [rooms] [seconds] [socket threads]
#include <fmt/core.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>

#include "engine/loop/task.h"
#include "net/rooms/server/server_manager.h"

namespace {

using namespace Drav::Multiplayer;
using Clock = std::chrono::steady_clock;

double Seconds() { return std::chrono::duration<double>(Clock::now().time_since_epoch()).count(); }

// A player reduced to his messages: a real client would cost more than the server does.
class Bot {
 public:
  Bot(int number, uint16_t port)
      : m_Number(number),
        m_ChatId(fmt::format("bot{}", number)),
        m_Room(fmt::format("room{}", number / 10)),
        m_Net(engine::ConnectTo(fmt::format("ws://127.0.0.1:{}/", port))) {
    m_Net.OnConnected.Add([this] {
      Send(CommandMessageBuilder(OpCode::LobbyJoinOrCreate)
               .WithFlagValue(PayloadFlag::UserId, Common::RoomUserId(m_ChatId))
               .WithFlagValue(PayloadFlag::UserName, m_ChatId)
               .WithFlagValue(PayloadFlag::LobbyName, "Main")
               .WithFlagValue(PayloadFlag::ChatUserId, m_ChatId));
    });
    m_Net.On(engine::CallId(RoomCall::ReceiveCommandFromServerRPC), [this](std::span<const uint8_t> batch) {
      Common::CommandTransfer::ReceiveIncomingCommands(batch, [this](CommandMessage message) { Receive(message); });
    });
  }

  void Step(std::vector<float>* delays) {
    m_Delays = delays;
    m_Net.Receive();
    const double now = Seconds();
    if (m_View && now >= m_NextState) {
      m_NextState = std::max(m_NextState + 1.0 / 12, now - 0.05);
      Common::NetworkStream state(true);
      state.WriteNext(int32_t(3));
      state.WriteNext(0.5f, 1.0f, 0.0f, false, false, uint8_t(9), 0.0f, engine::Vec3{1, 2, 3}, engine::Quat{},
                      engine::Vec3{9, 0, 9}, false);
      state.WriteNext(now);  // in place of the fuel of both tanks
      state.WriteNext(false);
      Send(
          InRoom(OpCode::RoomEventObjectStream)
              .WithFlagValue(PayloadFlag::RoomObjectData, std::vector<SerializeViewData>{{m_View, state.Serialize()}}));
    }
    m_Net.Flush();
  }
  bool Drives() const { return m_View != 0; }
  size_t Received = 0;

 private:
  CommandMessageBuilder InRoom(OpCode opCode) {
    CommandMessageBuilder builder(opCode);
    builder.WithFlagValue(PayloadFlag::LobbyName, "Main").WithFlagValue(PayloadFlag::RoomId, m_Room);
    return builder;
  }
  void Send(CommandMessageBuilder& builder) {
    std::vector<CommandMessage> commands{builder.Build()};
    m_Net.Call(engine::CallId(RoomCall::ReceiveCommandsFromClientRPC),
               TransferBuilder().Write(uint8_t(1)).Write(std::move(commands)).Build());
  }
  void Send(CommandMessageBuilder&& builder) { Send(builder); }

  void Receive(const CommandMessage& message) {
    switch (message.OpCode) {
      case OpCode::LobbyJoinOrCreate:
        if (m_Number % 10 != 0) return Join();
        {
          RoomOptions options;
          options.id = options.Name = m_Room;
          options.MaxPlayers = 10, options.LifeTimeWaitOnEnter = 60;
          options.EventSystemSetup = Common::GameEvents::Const::DEFAULT_SETUP();
          return Send(CommandMessageBuilder(OpCode::RoomCreate)
                          .WithFlagValue(PayloadFlag::LobbyName, "Main")
                          .WithFlagValue(PayloadFlag::RoomOptions, options));
        }
      case OpCode::RoomCreate: return Join();
      case OpCode::RoomJoin:
        return Send(
            InRoom(OpCode::RoomEventObjectInstantiate)
                .WithFlagValue(PayloadFlag::OwnerUserId, Common::RoomUserId(m_ChatId))
                .WithFlagValue(PayloadFlag::InstantiateId, m_Number + 1)
                .WithFlagValue(PayloadFlag::Data, ObjectSourceData{"car", "car", Common::SourcePathType::Resources})
                .WithFlagValue(PayloadFlag::Position, engine::Vec3{})
                .WithFlagValue(PayloadFlag::Rotation, engine::Quat{}));
      case OpCode::RoomEventObjectInstantiate:
        if (message.GetFlagValue<int32_t>(PayloadFlag::InstantiateId) == m_Number + 1)
          m_View = message.GetFlagValue<int32_t>(PayloadFlag::RoomObjectViewId);
        return;
      case OpCode::RoomEventObjectStream:
        for (const SerializeViewData& view :
             message.GetFlagValue<std::vector<SerializeViewData>>(PayloadFlag::RoomObjectData)) {
          ++Received;
          if (!m_Delays || Received % 16) continue;
          Common::NetworkStream state(false);
          state.Deserialize(view.Data);
          state.SetPosition(12);
          m_Delays->push_back(float(Seconds() - state.ReadNext<double>()));
        }
        return;
      default: return;
    }
  }
  void Join() {
    PropertyContainer properties;
    properties.SetProperty("p2", m_ChatId);
    Send(CommandMessageBuilder(OpCode::RoomJoin)
             .WithFlagValue(PayloadFlag::LobbyName, "Main")
             .WithFlagValue(PayloadFlag::RoomId, m_Room)
             .WithFlagValue(PayloadFlag::UserProperties, properties));
  }

  int m_Number;
  std::string m_ChatId, m_Room;
  engine::NetworkClient m_Net;
  int32_t m_View = 0;
  double m_NextState = 0;
  std::vector<float>* m_Delays = nullptr;
};

void RunBots(int first, int last, uint16_t port, double seconds, int output) {
  std::vector<std::unique_ptr<Bot>> bots;
  std::vector<float> delays;
  const double start = Seconds(), end = start + seconds;
  size_t before = 0, received = 0;
  while (Seconds() < end) {
    engine::loop.Time.Real = Seconds();
    const bool measuring = Seconds() > end - seconds / 2;
    if (int(bots.size()) < last - first && (bots.size() % 10 != 1 || bots.back()->Drives()))
      bots.push_back(std::make_unique<Bot>(first + int(bots.size()), port));  // the others follow the room's creator
    for (auto& bot : bots) bot->Step(measuring ? &delays : nullptr);
    if (!measuring) {
      before = 0;
      for (auto& bot : bots) before += bot->Received;
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  size_t driving = 0;
  for (auto& bot : bots) received += bot->Received, driving += bot->Drives();
  std::string report = fmt::format("{} {} {}", driving, double(received - before) / (seconds / 2), delays.size());
  for (float delay : delays) report += fmt::format(" {:.5f}", delay);
  report += "\n";
  for (size_t at = 0; at < report.size();)
    at += size_t(std::max<ssize_t>(0, write(output, report.data() + at, report.size() - at)));
}

std::vector<std::pair<std::string, double>> ThreadTimes() {  // seconds of processor time
  std::vector<std::pair<std::string, double>> times;
  for (auto& entry : std::filesystem::directory_iterator("/proc/self/task")) {
    std::ifstream file(entry.path() / "stat");
    std::string text((std::istreambuf_iterator<char>(file)), {});
    std::istringstream fields(text.substr(text.rfind(')') + 2));
    std::string skip;
    for (int i = 0; i < 11; ++i) fields >> skip;
    double user = 0, system = 0;
    fields >> user >> system;
    times.emplace_back(entry.path().filename(), (user + system) / double(sysconf(_SC_CLK_TCK)));
  }
  return times;
}
double Megabytes() {
  std::ifstream file("/proc/self/statm");
  double total = 0, resident = 0;
  file >> total >> resident;
  return resident * double(sysconf(_SC_PAGESIZE)) / 1e6;
}

}  // namespace

int main(int count, char** arguments) {
  const int rooms = count > 1 ? std::atoi(arguments[1]) : 100;
  const double seconds = count > 2 ? std::atof(arguments[2]) : 20;
  const int threads = count > 3 ? std::atoi(arguments[3]) : 2;  // as the game server has
  Common::RegisterGameTypes();

  constexpr int processes = 4;
  const uint16_t port = uint16_t(20000 + getpid() % 20000);
  int pipes[processes][2];
  for (int i = 0; i < processes; ++i) {
    if (pipe(pipes[i]) != 0) return 1;
    if (fork() == 0) {
      std::this_thread::sleep_for(std::chrono::milliseconds(300));  // until the server listens
      RunBots(rooms * i / processes * 10, rooms * (i + 1) / processes * 10, port, seconds, pipes[i][1]);
      _exit(0);
    }
    close(pipes[i][1]);
  }

  std::string error;
  auto transport = engine::Listen({.Port = port, .LoopbackOnly = true, .Threads = threads}, error);
  if (!transport) return fmt::print("{}\n", error), 1;
  Server::ServerManager server(std::move(transport));
  const double empty = Megabytes(), start = Seconds();
  std::vector<std::pair<std::string, double>> before;
  double half = 0, full = 0;
  size_t players = 0;
  for (double next = start; Seconds() < start + seconds + 0.5;) {
    engine::loop.Time.Real = engine::loop.Time.Game = Seconds() - start;
    server.Receive();
    server.Update();
    server.Send();
    if (before.empty() && Seconds() > start + seconds / 2 + 0.3) before = ThreadTimes(), half = Seconds();
    players = std::max(players, server.Network.ConnectionCount());
    if (half > 0 && Seconds() < start + seconds - 0.5) full = Megabytes();
    next += 1 / engine::TicksPerSecond;
    std::this_thread::sleep_for(std::chrono::duration<double>(next - Seconds()));
  }
  auto after = ThreadTimes();
  const double span = Seconds() - half;

  std::vector<float> delays;
  double perSecond = 0;
  int driving = 0;
  for (auto& pipe : pipes) {
    std::string text;
    char part[65536];
    for (ssize_t size; (size = read(pipe[0], part, sizeof part)) > 0;) text.append(part, size_t(size));
    std::istringstream fields(text);
    int drivers = 0;
    double rate = 0;
    size_t sample = 0;
    fields >> drivers >> rate >> sample;
    driving += drivers, perSecond += rate;
    for (float delay; fields >> delay;) delays.push_back(delay);
  }
  while (wait(nullptr) > 0) {
  }
  std::ranges::sort(delays);
  auto part = [&](double share) {
    return delays.empty() ? 0 : delays[size_t(double(delays.size() - 1) * share)] * 1000;
  };
  fmt::print("{} players drive in {} rooms; {:.0f} states delivered a second\n", driving, rooms, perSecond);
  fmt::print("delay: half within {:.1f} ms, 99 % within {:.1f} ms, all within {:.1f} ms\n", part(0.5), part(0.99),
             part(1));
  for (auto& [thread, time] : after)
    for (auto& [other, earlier] : before)
      if (thread == other && time - earlier > 0.01 * span)
        fmt::print("thread {}{}: {:.2f} of a core\n", thread, thread == std::to_string(getpid()) ? " (game)" : "",
                   (time - earlier) / span);
  fmt::print("memory: {:.1f} MB, {:.1f} KB a player\n", full,
             (full - empty) * 1000 / double(std::max<size_t>(players, 1)));
}
