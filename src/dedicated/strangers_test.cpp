// Strangers misbehave against the built servers, over bare sockets, while an honest player asks again and again. He
// must be answered within 100 ms, the server may grow by less than 20 MB, and the next player must get in. A busy or
// virtual machine can delay an answer, so two times are measured. The 100 ms are the server's own work for the answer,
// and the frame that it sleeps. The time by the clock, without the threads' waits for a processor, may be 300 ms. It
// shows that the server never blocks.
#include <doctest/doctest.h>
#include <fcntl.h>
#include <sys/resource.h>

#include <csignal>
#include <ctime>
#include <deque>
#include <filesystem>
#include <fstream>
#include <thread>

#include "engine/net/token.h"
#include "engine/platform/files.h"
#include "foundation/json_packer.h"
#include "net/rooms/server/testing.h"
#include "net/testing.h"
#include "net/wire/leaderboard_table.h"
#include "testing/folder.h"
#include "testing/process.h"

namespace {

using namespace Drav::Multiplayer;
using namespace std::chrono_literals;
using namespace Bare;
using Clock = std::chrono::steady_clock;
using Nox::Serialization::BinarySerializer;
using Nox::Serialization::Bytes;
using Testing::Batch;

// s_RoomsPort is the first of five free ports in a row, and the others are counted from it, so it
// must stay first in this declaration. All tests share these numbers, so the servers of one test
// must have ended before the next test starts its own.
const int s_RoomsPort = FreePorts(5), s_ServicePort = s_RoomsPort + 1, s_ChatPort = s_RoomsPort + 2,
          s_ChatServicePort = s_RoomsPort + 3, s_ChatEventsPort = s_RoomsPort + 4;
constexpr const char* s_ServiceKey = "0123456789abcdef";

// Opens a new connection for each question, so it also shows that the service still accepts
// newcomers. Only the status line is judged.
bool TellsTime() {
  Line line(s_ServicePort);
  line.Write("GET /servertime HTTP/1.1\r\nHost: x\r\nConnection: close\r\n\r\n");
  return line.ReadHead().starts_with("HTTP/1.1 200");
}

// A player or stranger of the rooms server. `As` only builds commands, and this socket carries
// them. The tests give strangers another `machine` than the honest player, so that they come from
// another address.
struct Driver : WebSocket {
  explicit Driver(const std::string& name, int machine = 1) : WebSocket(s_RoomsPort, "/", machine), As(nullptr, name) {}
  Testing::BareClient As;  // builds the player's commands

  // The packet is encoded once and the same bytes are written `times` times, so a flood costs the
  // test little. Nothing is read here, so answers pile up until HearAnswer or Hear is called.
  void Call(engine::CallId call, const Bytes& content, int times = 1) {
    const Bytes packet = engine::Packet(call, content).Encoded();
    for (int i = 0; i < times; ++i) WriteFrame(false, {reinterpret_cast<const char*>(packet.data()), packet.size()});
  }
  void Send(std::vector<CommandMessage> commands, int times = 1) {
    Call(engine::CallId(RoomCall::ReceiveCommandsFromClientRPC), Batch(std::move(commands)), times);
  }
  void Send(OpCode opCode, PayloadFlag flag, Value value, int times = 1) {
    Send({As.InRoom(opCode, flag, std::move(value))}, times);
  }
  void Bar(const std::string& userId, int times) {  // he must be the host of a room, and have a car in it
    Common::RpcData call;
    call.ViewId = m_Car;
    call.OwnerUserId = Common::RoomUserId(As.ChatId);
    call.MethodName = Keys::RPC_KICK;
    // Each call bars another name: with "x" and 3 times, these are "x0", "x1" and "x2". The server
    // therefore can't treat them as repetitions of one bar.
    for (int i = 0; i < times; ++i) {
      call.RpcParameters = {userId + std::to_string(i)};
      Send(OpCode::RoomEventRPC, PayloadFlag::RoomRpcData, BinarySerializer::Serialize(Value(call), false));
    }
  }
  // Must come before Bar, which sends the id that is kept here. The id is taken from the server's
  // own message about the new object, so this waits until the server has handled the request.
  void TakeCar() {
    Send({As.Instantiate("car")});
    m_Car = Hear(OpCode::RoomEventObjectInstantiate).GetFlagValue<int32_t>(PayloadFlag::RoomObjectViewId);
  }
  // Asks about whatever lobby and room `As` names at the moment. He needn't be in that room:
  // AskAboutFullRoom just sets As.Room and asks from outside.
  void Ask(RoomCall question, int times = 1) {
    Call(engine::CallId(question), TransferBuilder().Write(As.Lobby).Write(As.Room).Build(), times);
  }
  bool IsAnswered() {  // then the server has also handled all that he sent before
    Ask(RoomCall::ServerGetPropertiesRoom);
    return HearAnswer();
  }
  // Reads frames until one holds the answer to ServerGetPropertiesRoom. Everything that comes
  // before it is read and dropped, so a command that a test wants to Hear must be heard before the
  // next IsAnswered. The result is false when the connection closes.
  bool HearAnswer() {
    auto isAnswer = [](auto& call) { return call.Call == engine::CallId(RoomCall::TargetGetPropertiesRoomResult); };
    for (std::vector<engine::TransportEvent> calls; IsOpen && std::ranges::none_of(calls, isAnswer);) {
      const std::string frame = ReadFrame();
      engine::SplitPackets({reinterpret_cast<const uint8_t*>(frame.data()), frame.size()}, 1, calls);
    }
    return IsOpen;
  }
  CommandMessage Hear(OpCode opCode) {  // waits for the next such command
    std::optional<CommandMessage> heard;
    // `calls` is emptied after each frame, so that no command is looked at twice. If one frame
    // holds several commands with this code, the last one is returned. If the connection closes
    // first, the result is an empty command, and the caller's check of its values has to notice
    // that.
    for (std::vector<engine::TransportEvent> calls; IsOpen && !heard; calls.clear()) {
      const std::string frame = ReadFrame();
      engine::SplitPackets({reinterpret_cast<const uint8_t*>(frame.data()), frame.size()}, 1, calls);
      for (const engine::TransportEvent& call : calls)
        if (call.Call == engine::CallId(RoomCall::ReceiveCommandFromServerRPC))
          Common::CommandTransfer::ReceiveIncomingCommands(call.Content, [&](CommandMessage command) {
            if (command.OpCode == opCode) heard = std::move(command);
          });
    }
    return heard.value_or(CommandMessage());
  }
  // Tries to join and returns the server's verdict. It sends neither JoinLobby nor Create, so the
  // tests send JoinLobby first, and the room must already have been made by somebody.
  ResponseCode Knock(const std::string& room) {
    As.Room = room;
    Send({As.Join()});
    return Hear(OpCode::RoomJoin).GetFlagValue<ResponseCode>(PayloadFlag::ServerReponceCode);
  }
  // Serves for the first player of a room and for later ones alike, since Create is sent each
  // time. True means only that the server still answers, not that the room took him. Knock tells
  // whether a room accepts a player.
  bool Enter(const std::string& room, PropertyContainer properties = {}) {
    As.Room = room;
    Send({As.JoinLobby(), As.Create(Testing::UsualRoom(room)), As.Join(std::move(properties))});
    return IsAnswered() && IsAnswered();  // the room lets him in at the end of a frame, perhaps after the first answer
  }

 private:
  // Stays 0 until TakeCar has heard the id of the car.
  int m_Car = 0;
};

struct Chatter : Bare::ChatLine {
  explicit Chatter(int machine = 1) : Bare::ChatLine(s_ChatPort, machine) {}
};

// `Kind` is the label in the printed line and in a failed check. `Do` runs in the test's thread
// while the honest player asks in another one, so it mustn't touch his connection.
struct Misdeed {
  const char* Kind;
  std::function<void()> Do;
};

// Runs one server program on a data folder of its own, and measures it from outside through /proc,
// so it needs Linux. A new Server starts with an empty folder and fresh counters, which is why the
// tests make one for each try.
class Server {
 public:
  // `port` isn't handed to the program. It is the port whose opening shows that the server is
  // ready, so it should be one that opens late enough for the test. `setting` is one further
  // argument, and its default repeats a flag that the list already has.
  Server(const char* program, int port, const std::string& setting = "--local")
      : m_Process(program,
                  {"--data", m_Folder.Path, "--local", "--content", "content", "--port", std::to_string(s_RoomsPort),
                   "--http-port", std::to_string(s_ServicePort), "--chat-port", std::to_string(s_ChatPort),
                   "--chat-events-port", std::to_string(s_ChatEventsPort), "--service-key", s_ServiceKey, setting},
                  m_Folder.Path + "/log") {
    // Tries to connect every 20 ms, for a minute at most. Running out of time isn't reported here,
    // but the first REQUIRE that talks to the server then fails.
    for (auto end = Clock::now() + 60s; !Line(port).IsOpen && Clock::now() < end;) std::this_thread::sleep_for(20ms);
  }

  // `isAnswered` is what the honest player does again and again. False: he had to wait too long.
  bool Withstand(const Misdeed& misdeed, const std::function<bool()>& isAnswered) {
    // A server that doesn't answer even in peace ends the test here, rather than being tried five
    // times as a slow one.
    REQUIRE(isAnswered());
    // The start is what the process holds now (VmRSS), but the end is the highest that it ever
    // held (VmHWM). Memory that was taken and given back in between therefore counts as well: 40
    // MB now, a peak of 65 MB and 42 MB at the end make a growth of 25 MB, which is too much.
    const double before = Megabytes("VmRSS:");
    double longestWork = 0, longestWait = 0;
    // The length of one server frame in milliseconds. A question may arrive just after a frame has
    // begun to sleep, so this much waiting is added to the work. With 50 ticks a second it would
    // be 20 ms.
    constexpr double frame = 1000 / engine::TicksPerSecond;
    bool wasAlwaysAnswered = true;
    {
      // The thread writes the three results without a lock. That works because they are read only
      // after this inner block, whose end asks the thread to stop and waits for it. Moving the
      // thread out of the block would make these reads a race.
      std::jthread honest([&](std::stop_token stop) {
        for (; !stop.stop_requested() && wasAlwaysAnswered; std::this_thread::sleep_for(10ms)) {
          const Milliseconds earlier = Spent();
          const Clock::time_point start = Clock::now();
          wasAlwaysAnswered = isAnswered();
          const double byClock = std::chrono::duration<double, std::milli>(Clock::now() - start).count();
          const Milliseconds later = Spent();
          // Suppose an answer takes 180 ms by the clock, the threads waited 100 ms for a
          // processor, they worked 30 ms, and a frame is 20 ms. Then the wait is 180 - 100 = 80
          // ms, and the work is min(80, 30 + 20) = 50 ms.
          const double wait = byClock - (later.WithoutProcessor - earlier.WithoutProcessor);
          longestWait = std::max(longestWait, wait);
          // The work is summed over all threads of the server, including what they do for the
          // strangers meanwhile, so on several processors it can exceed the time that passed. Four
          // threads with 50 ms each make 200 ms within an answer of 60 ms. The smaller number is
          // the one that the player can have felt.
          longestWork = std::max(longestWork, std::min(wait, later.Working - earlier.Working + frame));
        }
      });
      misdeed.Do();
      // The honest player goes on asking for a while, so that work which the misdeed left behind
      // is measured too.
      std::this_thread::sleep_for(300ms);
    }
    const double growth = Megabytes("VmHWM:") - before;
    fmt::print("{:<36}{:>4.0f} ms ({:.0f} by the clock, on a free processor), +{:.1f} MB\n", misdeed.Kind, longestWork,
               longestWait, growth);
    // These checks fail the test at once, even if a later try would pass, because a busy machine
    // is no excuse for a lost answer, a long log or much memory. Only the two times are returned,
    // and so may be tried again.
    CHECK(wasAlwaysAnswered);
    // Strangers mustn't be able to fill the disk by making the server log each of their misdeeds.
    CHECK(std::filesystem::file_size(m_Folder.Path + "/log") < 100000);
#if __has_feature(address_sanitizer)  // it keeps freed memory, and slows the server down
    // Neither growth nor times are judged in such a build. That the player was answered and that
    // the log stayed short has still been checked above.
    return true;
#else
    CHECK(growth < 20);
    return longestWork < 100 && longestWait < 300;
#endif
  }

  const std::string& Folder() const { return m_Folder.Path; }
  double SecondsToEnd() {
    const Clock::time_point start = Clock::now();
    m_Process.End(SIGTERM);
    return std::chrono::duration<double>(Clock::now() - start).count();
  }

 private:
  // Splits the status file at white space, so `what` must include the colon, as in "VmRSS:". The
  // number after it is in kB: 20480 gives 20 MB. If there is no such line, the result is 0.
  double Megabytes(const std::string& what) const {
    std::ifstream status(fmt::format("/proc/{}/status", m_Process.Id()));
    double kilobytes = 0;
    for (std::string word; status >> word;)
      if (word == what) status >> kilobytes;
    return kilobytes / 1024;
  }
  struct Milliseconds {
    double Working = 0, WithoutProcessor = 0;  // the server's threads; WithoutProcessor has the player's, too
  };
  // The first two numbers of schedstat are the nanoseconds that a thread ran and that it was ready
  // but waited for a processor. They count from the start of the thread, so only the difference of
  // two calls means anything.
  Milliseconds Spent() const {
    Milliseconds sum;
    auto add = [&](const std::filesystem::path& thread, bool isOfServer) {
      double running = 0, waiting = 0;
      std::ifstream(thread / "schedstat") >> running >> waiting;
      if (isOfServer) sum.Working += running / 1e6;
      sum.WithoutProcessor += waiting / 1e6;
    };
    // This is the thread that calls Spent, so Spent must be called by the thread that plays the
    // honest player. His own waits for a processor lengthen the time by the clock as well, and
    // have to be taken off.
    add("/proc/thread-self", false);
    for (auto& thread : std::filesystem::directory_iterator(fmt::format("/proc/{}/task", m_Process.Id())))
      add(thread, true);
    return sum;
  }

  // The folder must be declared before the process: its path is part of the command line, and
  // members are destroyed in reverse order, so the process goes before its data does.
  const TestFolder m_Folder;
  Process m_Process;
};

// Each misdeed may be tried five times: a fault of the server shows every time, a busy machine only sometimes.
void CheckWaits(std::span<const Misdeed> misdeeds, const std::function<bool(const Misdeed&)>& isQuick) {
  for (const Misdeed& misdeed : misdeeds) {
    CAPTURE(std::string(misdeed.Kind));
    // `tries` ends at the number of the first quick try, or at 6 if all five were slow. With two
    // slow tries and a quick third one it is 3, and the check passes.
    int tries = 1;
    while (tries <= 5 && !isQuick(misdeed)) ++tries;
    CHECK(tries <= 5);
  }
}

// Opens `count` connections that say nothing, and shows that a newcomer is served beside them.
// Which newcomer is sent depends on the port.
void HoldIdle(int port, int count) {
  rlimit files{};
  getrlimit(RLIMIT_NOFILE, &files);
  // Thousands of sockets in one process exceed the usual soft limit for open files, so it is
  // raised to the hard one, which needs no special rights. The test process keeps the raised limit
  // afterwards.
  files.rlim_cur = files.rlim_max;
  setrlimit(RLIMIT_NOFILE, &files);
  std::deque<Line> lines;
  // The lines stay in the deque until the function returns, so all of them are still open when the
  // newcomer comes.
  for (int i = 0; i < count; ++i) REQUIRE(lines.emplace_back(port).IsOpen);
  if (port == s_RoomsPort) CHECK(Driver("beside them").Enter("honest"));
  if (port == s_ChatPort) CHECK(Chatter().IsAnswered());
  if (port == s_ServicePort) CHECK(TellsTime());
}

// Strangers hang up while the server still works on their requests. These mustn't become more and more.
void ComeAndGo(const std::function<std::shared_ptr<Line>()>& comeAndAsk) {
  for (int round = 0; round < 20; ++round) {
    // The connections close when the vector goes at the end of each round, with their requests
    // still unanswered. That makes 20 rounds of 40, or 800 strangers. A shared_ptr remembers the
    // type that it was made with, so a Driver or Chatter is destroyed as such, though it is held
    // as a Line.
    std::vector<std::shared_ptr<Line>> strangers;
    for (int i = 0; i < 40; ++i) strangers.push_back(comeAndAsk());
    std::this_thread::sleep_for(50ms);  // so that the server has read it
  }
}

void LeaveAmidArrays() {
  // 40,000 elements, each an empty array of its own: as many values as possible with as little
  // content as possible.
  const Value arrays = std::vector<Value>(40000, std::vector<Value>());
  ComeAndGo([&] {
    auto he = std::make_shared<Driver>("stranger", 2);
    he->Send(OpCode::RoomLeave, PayloadFlag::Data, arrays, 40);
    return he;
  });
}

void LeaveAmidLines() {
  // size() counts bytes, and Cyrillic letters take two each in UTF-8, so the line has far fewer
  // letters than 700. The digit amid the letters gives a check for disguised words something to
  // do.
  std::string line;
  while (line.size() < 700) line += "за1е ";
  ComeAndGo([&] {
    auto he = std::make_shared<Chatter>(2);
    he->Say("CHECK_OBSCENT", '"' + line + '"', 40);
    return he;
  });
}

// Makes keys that differ only in their number: ManyKeys(3) has k0, k1 and k2, each with the value
// 1. The misdeeds use it with counts from 129 to 4096.
PropertyContainer ManyKeys(int count, int first = 0) {
  std::vector<Hashtables::PropertyMap::Entry> entries;
  for (int i = first; i < first + count; ++i) entries.push_back({fmt::format("k{}", i), uint8_t(1)});
  Hashtables::PropertyMap map;
  map.Assign(std::move(entries));
  return map;
}

// Five strangers misbehave at once, each in the honest player's room.
void FromMembers(const std::function<void(Driver&)>& misbehave) {
  // A deque doesn't move its elements when it grows at the end, so each connection stays where it
  // was made. The tests keep players in deques for this reason.
  std::deque<Driver> members;
  for (int i = 0; i < 5; ++i) members.emplace_back(fmt::format("member{}", i)).Enter("honest");
  for (Driver& member : members) misbehave(member);
  // All five have sent everything before the first one waits, so their floods overlap. Waiting for
  // each answer then makes the misdeed last until the server has worked through all of it.
  for (Driver& member : members) member.IsAnswered();
}

// The ten members of a room hold 10 x 10,000 or 10 x 29,000 = 290,000 characters of properties,
// while a question about them is tiny. The askers send 150 questions each before they read
// anything, so answers that are built in advance would show in the server's memory.
void AskAboutFullRoom() {
  std::deque<Driver> members, askers;
  for (int i = 0; i < 10; ++i)
    for (size_t length : {10000, 29000})  // two rooms: one with long properties, one with even longer ones
      members.emplace_back(fmt::format("member{} {}", i, length))
          .Enter(std::to_string(length), {{{"long", std::string(length, 'x')}}});
  for (int i = 0; i < 20; ++i) {
    askers.emplace_back("asker").As.Room = i % 2 ? "10000" : "29000";
    askers.back().Ask(RoomCall::ServerGetPlayersInRoom, 150);
  }
  for (Driver& asker : askers) asker.IsAnswered();
}

// 4 rounds of 500 makers with three rooms each make 6,000 rooms. The makers of a round hang up at
// its end, but their rooms are set to last.
void MakeThousandsOfRooms() {
  for (int round = 0; round < 4; ++round) {
    std::deque<Driver> makers;
    // Pads the maker's id with underscores to 31 characters and adds a letter: the id "ab" gives
    // "ab", 29 underscores and "a". Ids of up to 31 characters thus give room ids of 32, and the
    // letter keeps his three rooms apart.
    auto roomOf = [](const Driver& maker, char which) { return fmt::format("{:_<31}{}", maker.As.ChatId, which); };
    for (int i = 0; i < 500; ++i) {
      Driver& maker = makers.emplace_back(fmt::format("maker{} {}", round, i));
      maker.Send({maker.As.JoinLobby()});
      for (char which : {'a', 'b', 'c'}) {
        RoomOptions options = Testing::UsualRoom(roomOf(maker, which));
        // An hour for both, far longer than the test, so that rooms without players add up instead
        // of going away between the rounds.
        options.LifeTimeWaitOnEnter = options.LifeTimeWaitOnLeave = 3600;
        maker.Send({maker.As.Create(options)});
      }
    }
    std::this_thread::sleep_for(1s);  // the server counts a visit only from the next second on
    // A player visits one room at a time, so all makers join their room a, leave it after 100 ms,
    // and then go on to b and c.
    for (char which : {'a', 'b', 'c'}) {
      for (Driver& maker : makers) {
        maker.As.Room = roomOf(maker, which);
        maker.Send({maker.As.Join()});
      }
      std::this_thread::sleep_for(100ms);
      for (Driver& maker : makers) maker.Send({maker.As.InRoom(OpCode::RoomLeave).Build()});
    }
    makers.back().IsAnswered();
  }
}

void MakePaddedRooms() {
  for (int i = 0; i < 14; ++i) {
    Driver maker(fmt::format("maker{}", i));
    maker.Send({maker.As.JoinLobby()});
    for (char which : {'a', 'b', 'c'}) {
      RoomOptions options = Testing::UsualRoom(maker.As.ChatId + which);
      // resize fills the list with 100,000 empty elements. With 14 makers and three rooms each,
      // that makes 4.2 million elements in 42 rooms.
      options.CustomRoomPropertiesForLobby.resize(100000);
      maker.Send({maker.As.Create(options)});
    }
    // Without this wait the maker would hang up at once, perhaps before the server had handled his
    // rooms.
    maker.IsAnswered();
  }
}

// 60 hosts bar 40 names each, all different and about 3,950 bytes long. That is 2,400 names and
// some 9.5 MB of text, so a server that kept several copies of them would exceed the allowed
// growth.
void BarWhoIsNobody() {
  std::deque<Driver> hosts;
  for (int i = 0; i < 60; ++i) {
    Driver& host = hosts.emplace_back(fmt::format("host{}", i));
    host.Enter(host.As.ChatId);
    // Bar needs the id of a car, and a car needs a room, hence this order.
    host.TakeCar();
    host.Bar(std::string(3950, '\1'), 40);
  }
  for (Driver& host : hosts) host.IsAnswered();
  std::this_thread::sleep_for(2s);
}

// As many connections as one address may have. Each asks a question, and gets its answer.
constexpr int s_StrangersOfAddress = 250;
void AwaitAnswers(std::deque<Driver>& strangers) {
  // All questions are sent before the first answer is awaited, so they are pending at the same
  // time. In a single loop, each stranger would ask only after the one before him had been served.
  for (Driver& he : strangers) he.Ask(RoomCall::ServerGetPropertiesRoom);
  for (Driver& he : strangers) he.HearAnswer();
}

// Checks that the server shares its time among addresses rather than serving whoever came first: a
// school of 20 players at one address must get through while 250 strangers at another one are
// still being served.
void SendSmallArrays() {
  auto arrays = [](size_t count) {
    return CommandMessageBuilder(OpCode::RoomLeave)
        .WithFlagValue(PayloadFlag::Data, std::vector<Value>(count, std::vector<Value>()))
        .Build();
  };
  const Bytes packet = Batch({arrays(40000)});
  auto arrive = [](const char* name, int count, int machine) {
    std::deque<Driver> group;
    for (int i = 0; i < count; ++i) group.emplace_back(fmt::format("{}{}", name, i), machine);
    return group;
  };
  // Everybody is connected before the clock starts, so only the handling of messages is timed.
  std::deque<Driver> strangers = arrive("stranger", s_StrangersOfAddress, 2), school = arrive("pupil", 20, 3);
  const Clock::time_point start = Clock::now();
  for (Driver& he : strangers) he.Call(engine::CallId(RoomCall::ReceiveCommandsFromClientRPC), packet);
  for (Driver& he : school) he.Send({he.As.JoinLobby()}, 20);  // at once, as after a stalled connection
  // The school has to be awaited first. After the strangers' answers, its time would contain
  // theirs.
  AwaitAnswers(school);
  const Clock::duration ofSchool = Clock::now() - start;
  AwaitAnswers(strangers);
  // If all is done after 3 s, the school must have been served within the first second. In turn by
  // arrival it would have come last, since the strangers sent first.
  CHECK(ofSchool < (Clock::now() - start) / 3);
}

void MakeRoomsAtOnce() {  // each stranger in one call, in the names of five players
  std::string name;
  while (name.size() < 30) name += "за1е ";
  std::deque<Driver> strangers;
  std::vector<Bytes> calls;
  for (int i = 0; i < s_StrangersOfAddress; ++i) {
    // The connection itself needs no name, because the commands in its batch are built by the five
    // players below.
    strangers.emplace_back("", 2);
    std::vector<CommandMessage> batch;
    for (int maker = 0; maker < 5; ++maker) {
      const Testing::BareClient as(nullptr, fmt::format("maker{} {}", i, maker));
      batch.push_back(as.JoinLobby());
      for (char which : {'a', 'b', 'c'}) {
        RoomOptions options = Testing::UsualRoom(as.ChatId + which);
        options.Name = name;
        options.EventSystemSetup = {};  // keeps the call within a stranger's allowance
        batch.push_back(as.Create(options));
      }
    }
    // All batches are encoded before the first is sent, so that they reach the server close
    // together. Each has 5 x (1 + 3) = 20 commands, and all of them together ask for 3,750 rooms.
    calls.push_back(Batch(std::move(batch)));
  }
  for (size_t i = 0; i < calls.size(); ++i)
    strangers[i].Call(engine::CallId(RoomCall::ReceiveCommandsFromClientRPC), calls[i]);
  AwaitAnswers(strangers);
}

void ChangeLongNames() {  // each stranger alone in his room
  // Fills each batch up to the number of commands that may go to the server in one.
  constexpr size_t changes = Common::CommandTransfer::MaxCommandsToServer;
  std::string name;
  while (name.size() < 400) name += "за1е ";
  std::deque<Driver> strangers;
  for (int i = 0; i < s_StrangersOfAddress; ++i) {
    Driver& he = strangers.emplace_back(fmt::format("stranger{}", i), 2);
    he.As.Room = he.As.ChatId;
    he.Send({he.As.JoinLobby(), he.As.Create(Testing::UsualRoom(he.As.Room)), he.As.Join()});
  }
  // Twice for the same reason as in Enter: the rooms may let the strangers in only after the first
  // answer. The changes below need them to be in their rooms.
  for (int i = 0; i < 2; ++i) AwaitAnswers(strangers);
  std::vector<Bytes> calls;
  for (int i = 0; i < 2; ++i)
    for (const Driver& he : strangers) {
      std::vector<CommandMessage> batch;
      for (size_t change = 0; change < changes; ++change) {
        PropertyContainer properties;
        properties.SetProperty(Keys::PROPERTY_PLAYER_USER_ID, Common::RoomUserId(he.As.ChatId));
        // The two numbers in front make each name differ from the one before, so no change can be
        // passed over as a repetition.
        properties.SetProperty(Keys::PROPERTY_PLAYER_MODIFIED_NAME, fmt::format("{} {} {}", i, change, name));
        batch.push_back(
            he.As.InRoom(OpCode::RoomEventUserPropertiesChanged, PayloadFlag::UserProperties, std::move(properties)));
      }
      calls.push_back(Batch(std::move(batch)));
    }
  // The first 250 calls are one batch for each stranger, and the next 250 are their second ones.
  // The remainder finds the sender: call 250 belongs to stranger 0 again, for 250 % 250 = 0.
  for (size_t i = 0; i < calls.size(); ++i)
    strangers[i % strangers.size()].Call(engine::CallId(RoomCall::ReceiveCommandsFromClientRPC), calls[i]);
  AwaitAnswers(strangers);
}

}  // namespace

TEST_CASE("the rooms withstand strangers") {
  Common::RegisterGameTypes();
  const Value smallArrays = std::vector<Value>(40000, std::vector<Value>());
  const Client::Rooms::Leaderboard::LeaderboardTable table("drift", {}, 8000, {8000, {"id", "name", 5}});
  // The inner function copies its values, since it runs long after `often` has returned. The
  // arrays and maps are thus built once, before any server is measured.
  auto often = [](OpCode opCode, PayloadFlag flag, Value value, int times) {
    return [=] { FromMembers([&](Driver& he) { he.Send(opCode, flag, value, times); }); };
  };
  const Misdeed misdeeds[] = {
      {"packets of small arrays", often(OpCode::RoomLeave, PayloadFlag::Data, smallArrays, 120)},
      {"packets of maps with many keys",
       often(OpCode::RoomLeave, PayloadFlag::Data, std::vector<Value>(1, ManyKeys(4096)), 96)},
      {"small questions with large answers", AskAboutFullRoom},
      {"thousands of rooms", MakeThousandsOfRooms},
      {"rooms of nulls", MakePaddedRooms},
      {"states of nothing",
       often(OpCode::RoomEventObjectStream, PayloadFlag::RoomObjectData, std::vector<SerializeViewData>(50000), 6)},
      {"calls that nobody takes", [] { FromMembers([](Driver& he) { he.Call(200, {}, 20000); }); }},
      {"changes that are refused",
       often(OpCode::RoomEventPropertiesChanged, PayloadFlag::RoomProperties, ManyKeys(2100), 600)},
      {"small changes that are refused",
       often(OpCode::RoomEventPropertiesChanged, PayloadFlag::RoomProperties, ManyKeys(129), 600)},
      {"tables of 8,000 rows", often(OpCode::RoomEventPropertiesChanged, PayloadFlag::RoomProperties,
                                     PropertyContainer({{"drift", table}}), 20)},
      {"properties of nulls", often(OpCode::RoomEventPropertiesChanged, PayloadFlag::RoomProperties,
                                    PropertyContainer({{"nulls", std::vector<Value>(59000)}}), 1)},
      {"64 cars each", [] { FromMembers([](Driver& he) { he.Send({he.As.Instantiate("car")}, 64); }); }},
      {"hosts who bar long names", BarWhoIsNobody},
      {"strangers who leave amid arrays", LeaveAmidArrays},
      {"idle connections", [] { HoldIdle(s_RoomsPort, 5100); }},
  };
  CheckWaits(misdeeds, [](const Misdeed& misdeed) {
    // Each try has a server of its own, so neither memory nor rooms of an earlier misdeed distort
    // the next one. It is declared before the players, who therefore hang up before it ends.
    Server server("kerbside-server", s_RoomsPort);
    Driver honest("honest");
    REQUIRE(honest.Enter("honest"));
    const bool isQuick = server.Withstand(misdeed, [&] { return honest.IsAnswered(); });
    // Somebody who wasn't there during the misdeed must still get the list of the lobby and enter
    // the room in which the strangers were.
    Driver next("next");
    next.Send({next.As.JoinLobby(), next.As.InRoom(OpCode::LobbyEventUpdate).Build()});
    // doctest can't take a bare && apart within CHECK, hence the second pair of parentheses.
    CHECK((next.IsAnswered() && next.Enter("honest")));
    return isQuick;
  });
}

TEST_CASE("a player's lights and a new room work at once, also while 250 connections of another address ask") {
  Common::RegisterGameTypes();
  const Misdeed misdeeds[] = {{"small arrays from 250", SendSmallArrays},
                              {"250 who change long names", ChangeLongNames},
                              {"250 who make rooms", MakeRoomsAtOnce}};
  CheckWaits(misdeeds, [](const Misdeed& misdeed) {
    Server server("kerbside-server", s_RoomsPort);
    Driver ann("ann"), ben("ben");
    REQUIRE(ann.Enter("room"));
    // Knock only joins, so the lobby has to be joined before it.
    ben.Send({ben.As.JoinLobby()});
    REQUIRE(ben.Knock("room") == ResponseCode::Ok);
    // One answer consists of two things: ben sees ann's newest change, and a new player gets into
    // a room that he has just made. The measured time runs until both have happened, and includes
    // the new player's connection.
    return server.Withstand(misdeed, [&, switched = 0]() mutable {
      PropertyContainer properties({{"light", ++switched}});
      properties.SetProperty(Keys::PROPERTY_PLAYER_USER_ID, Common::RoomUserId(ann.As.ChatId));
      ann.Send(OpCode::RoomEventUserPropertiesChanged, PayloadFlag::UserProperties, properties);
      Driver next(fmt::format("next{}", switched));
      next.As.Room = next.As.ChatId;
      next.Send({next.As.JoinLobby(), next.As.Create(Testing::UsualRoom(next.As.Room)), next.As.Join()});
      // `switched` grows with each call, and the value seen must equal it. A change that arrives
      // one question late therefore counts as a failure, not as an answer.
      const auto seen =
          ben.Hear(OpCode::RoomEventUserPropertiesChanged).GetFlagValue<PropertyContainer>(PayloadFlag::UserProperties);
      const CommandMessage answer = next.Hear(OpCode::RoomJoin);
      return next.IsOpen && answer.GetFlagValue<ResponseCode>(PayloadFlag::ServerReponceCode) == ResponseCode::Ok &&
             seen.GetPropertyOr<int32_t>("light") == switched;
    });
  });
}

TEST_CASE("a new room is in the list while 400 strangers open rooms, and can be entered after a full one") {
  Server server("kerbside-server", s_RoomsPort);
  std::deque<Driver> strangers;
  for (int i = 0; i < 400; ++i) {
    // 400 connections are more than one address may have, so they take turns between two
    // addresses, with 200 each.
    Driver& he = strangers.emplace_back(fmt::format("stranger {}", i), 2 + i % 2);
    for (int k = 0; k < 4; ++k) {
      RoomOptions options = Testing::UsualRoom(fmt::format("{:_<31}{}", he.As.ChatId, k));
      options.Name = std::string(128, 'x');
      // Rooms 0 and 2 have one seat, and rooms 1 and 3 have ten. After the loop As.Room names room
      // 3, so that is the one he joins, and his other three stay empty.
      options.MaxPlayers = k % 2 ? 10 : 1;
      he.As.Room = options.id;
      he.Send({he.As.JoinLobby(), he.As.Create(options)});
    }
    he.Send({he.As.Join()});
  }
  strangers.back().IsAnswered();

  Driver ann("ann"), ben("ben"), carl("carl");
  RoomOptions small = Testing::UsualRoom("small");
  small.MaxPlayers = 1;
  ann.Send({ann.As.JoinLobby(), ann.As.Create(small)});
  // ann takes the only seat, and keeps it by staying connected. That is why ben hears below that
  // the room is full.
  CHECK(ann.Knock("small") == ResponseCode::Ok);
  REQUIRE(carl.Enter("new"));
  ben.Send({ben.As.JoinLobby(), ben.As.InRoom(OpCode::LobbyEventUpdate).Build()});
  const auto list = ben.Hear(OpCode::LobbyEventUpdate).GetFlagValue<std::vector<RoomInfo>>(PayloadFlag::RoomInfo);
  CHECK(std::ranges::count(list, "new", &RoomInfo::Id) == 1);
  // Neither a full room nor a missing one may spoil the connection: the same player must still be
  // let into the new room right afterwards.
  CHECK(ben.Knock("small") == ResponseCode::RoomIsFull);
  CHECK(ben.Knock("gone") == ResponseCode::RoomNotFound);
  CHECK(ben.Knock("new") == ResponseCode::Ok);
}

TEST_CASE("the chat's guests can't remove players from a game's room, but its host can") {
  Server game("kerbside-server", s_RoomsPort), chat("kerbside-chat", s_ChatServicePort);
  Chatter host, mate;
  // The same login is used for the chat and for the game, so that the chat can tell which of the
  // game's players a chatter is. hostDrives enters first, and therefore becomes the room's host.
  Driver hostDrives(host.Login), mateDrives(mate.Login);
  REQUIRE(hostDrives.Enter("room"));
  REQUIRE(mateDrives.Enter("room"));
  CHECK(host.Enter("room") == "");

  std::deque<Chatter> guests(12);  // more than the room has seats
  // The guests ask for places in the chat of a game room in which none of them plays. If they got
  // any, twelve of them could keep out the mate, who does play there.
  for (Chatter& guest : guests) guest.Say("CONNECT_TO_ROOM", R"({"roomId":"room","maxPlayers":"10"})");
  CHECK(mate.Enter("room") == "");
  CHECK(guests.front().Enter("room") == "OTHER");

  const std::string removal = fmt::format(R"({{"roomId":"room","kickUserExtId":"{}"}})", mate.ExtId);
  guests.front().Say("KICK_USER", removal);
  // His answer shows that the chat has dealt with the removal, so the next check doesn't come too
  // early.
  guests.front().IsAnswered();
  CHECK(mateDrives.IsAnswered());

  // It doesn't help a guest to host a room of the same id in another lobby, or to bar players who don't exist.
  Driver guestDrives(guests.front().Login);
  guestDrives.As.Lobby = "elsewhere";
  guestDrives.Enter("room");
  CHECK(guests.front().Enter("room") == "OTHER");
  guestDrives.Enter("his own");
  CHECK(guests.front().Enter("his own") == "");
  guestDrives.TakeCar();
  guestDrives.Bar(std::string(3950, '\1'), 40);
  CHECK(guestDrives.IsAnswered());
  // After many bars of players who don't exist, the chat must still learn of a room that is made
  // later, and the mate must still be let into his own.
  Driver lateDrives(guests.back().Login);
  REQUIRE(lateDrives.Enter("a later one"));
  CHECK(guests.back().Enter("a later one") == "");
  CHECK(mate.Enter("room") == "");

  // The very same request that did nothing when a guest sent it now removes the mate, so only the
  // sender makes the difference. The bar also lasts: he is refused when he knocks again.
  host.Say("KICK_USER", removal);
  const CommandMessage left = mateDrives.Hear(OpCode::RoomLeave);
  CHECK(left.GetFlagValue<ResponseCode>(PayloadFlag::ServerReponceCode) == ResponseCode::PlayerIsBarred);
  CHECK(mateDrives.Knock("room") == ResponseCode::PlayerIsBarred);
}

TEST_CASE("a room shows a player's name from the chat, not the one that his game claims, and he may rename himself") {
  using Client::Rooms::Leaderboard::LeaderboardTable;
  Server game("kerbside-server", s_RoomsPort);
  // Optional, so that the test can stop the chat halfway while the game's server runs on.
  std::optional<Server> chat(std::in_place, "kerbside-chat", s_ChatServicePort);
  Chatter mate, liar;
  Driver mateDrives(mate.Login), liarDrives(liar.Login);
  // The name of a player who hasn't chosen one is made from the first four characters of his id in
  // the chat: "7f3a91" gives "Player 7f3a".
  const std::string liarId = Common::RoomUserId(liar.Login), name = "Player " + liar.ExtId.substr(0, 4);
  auto claims = [&](const std::string& asked, const std::string& extId, const char* car) {
    PropertyContainer properties({{"vi", car}});
    properties.SetProperty(Keys::PROPERTY_PLAYER_USER_ID, liarId);
    properties.SetProperty(Keys::PROPERTY_PLAYER_NAME, asked);
    properties.SetProperty(Keys::PROPERTY_PLAYER_MODIFIED_NAME, asked);
    properties.SetProperty(Keys::PROPERTY_PLAYER_EXT_ID, extId);
    return properties;
  };
  auto claim = [&](const std::string& asked, const std::string& extId, const char* car = "") {
    liarDrives.Send(OpCode::RoomEventUserPropertiesChanged, PayloadFlag::UserProperties, claims(asked, extId, car));
  };
  PropertyContainer shown;
  auto text = [&](std::string_view key) { return shown.GetPropertyOr<std::string>(key); };
  // Skips what the room says about other players, and leaves the liar's properties in `shown`, so
  // that `text` can read more of them afterwards. The result is his id and both names in one
  // string, to be compared with `his`.
  auto hearOfLiar = [&] {  // what the mate sees
    do
      shown = mateDrives.Hear(OpCode::RoomEventUserPropertiesChanged)
                  .GetFlagValue<PropertyContainer>(PayloadFlag::UserProperties);
    while (mateDrives.IsOpen && text(Keys::PROPERTY_PLAYER_USER_ID) != liarId);
    return fmt::format("{} {} {}", text(Keys::PROPERTY_PLAYER_EXT_ID), text(Keys::PROPERTY_PLAYER_NAME),
                       text(Keys::PROPERTY_PLAYER_MODIFIED_NAME));
  };
  auto his = [&](const std::string& called) { return fmt::format("{0} {1} {1}", liar.ExtId, called); };

  REQUIRE(mateDrives.Enter("room"));
  std::this_thread::sleep_for(200ms);  // then the room admits the liar at once; before that his score wouldn't count
  liarDrives.As.Room = "room";
  const std::string board = Drav::GameConstants::MP_LEADERBOARDS[1].id;
  // The row has no name, so whatever name the room shows later on the board must have come from
  // the server.
  const LeaderboardTable score(board, {}, 30, {{liarId, "", 500}});
  liarDrives.Send({liarDrives.As.JoinLobby(), liarDrives.As.Join(claims("Admin", mate.ExtId, "")),
                   liarDrives.As.InRoom(OpCode::RoomEventPropertiesChanged, PayloadFlag::RoomProperties,
                                        PropertyContainer({{board, score}}))});
  CHECK(hearOfLiar() == his(name));
  // The mate sends an empty change again and again to hear the room's properties, because the name
  // may reach the board a little later than the player. Four seconds are allowed for it.
  auto comesToScoreAs = [&](const std::string& called) {
    std::string scorer;
    for (const Clock::time_point end = Clock::now() + 4s; scorer != called && Clock::now() < end;) {
      mateDrives.Send(OpCode::RoomEventPropertiesChanged, PayloadFlag::RoomProperties, PropertyContainer());
      const auto room = mateDrives.Hear(OpCode::RoomEventPropertiesChanged)
                            .GetFlagValue<PropertyContainer>(PayloadFlag::RoomProperties);
      const auto rows = room.GetPropertyOr<LeaderboardTable>(board).Entries;
      REQUIRE(rows.size() == 1);
      scorer = rows[0].Username;
    }
    return scorer == called;
  };
  CHECK(comesToScoreAs(name));
  const auto hisGameIsTold = liarDrives.Hear(OpCode::RoomEventUserPropertiesChanged)
                                 .GetFlagValue<PropertyContainer>(PayloadFlag::UserProperties);
  CHECK(hisGameIsTold.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_NAME) == name);
  CHECK(!hisGameIsTold.ContainsProperty("vi"));  // his game may have chosen another car by now

  for (int i = 0; i < 5; ++i) claim("Admin", mate.ExtId);
  // The car marks the last of six claims. The mate reads changes until he sees it, and each one on
  // the way must show the true name, so not even a single false one slips by.
  claim("Admin", mate.ExtId, "his last car");
  do CHECK(hearOfLiar() == his(name));
  while (mateDrives.IsOpen && text("vi") != "his last car");

  // The loop ends when the name has come or the connection is gone. Only afterwards is it judged
  // whether that took less than four seconds.
  auto comesToBe = [&](const std::string& called) {
    const Clock::time_point start = Clock::now();
    while (mateDrives.IsOpen && hearOfLiar() != his(called)) continue;
    return Clock::now() - start < 4s;
  };
  REQUIRE(liar.Ask("UPDATE_USER_INFO", R"({"userName":"Lenny"})") == "");
  claim("Lenny", liar.ExtId);
  CHECK(comesToBe("Lenny"));
  // Without the chat nobody can confirm a name, so the one that his game claims has to be taken
  // now.
  chat.reset();
  claim("Leonard", liar.ExtId);
  CHECK(comesToBe("Leonard"));
}

namespace {

// Builds an encrypted save as the game sends it, with `length` characters of ballast. Without a
// key each call makes a new account. To ask for a save again, the same key must be given, as
// AskForLargeSave does.
std::string SaveAsSent(size_t length, const engine::AccountKey& key = engine::AccountKey::Generate()) {
  constexpr int platform = 4;
  return Kelto::Utils::XXTEA::Encrypt(
      fmt::format(R"({{"platformId":"{}","platformIndex":{},"token":"{}","saveData":{{"ballast":"{}"}}}})", key.Id(),
                  platform, key.MakeToken(key.Id(), platform, std::time(nullptr) + 1000), std::string(length, 'x')),
      s_ServiceKey);
}

void ScoreForNoGang() {
  const std::string score =
      Kelto::Utils::XXTEA::Encrypt(R"({"clanId":"none","eventId":"none","score":5,"extId":"x"})", s_ServiceKey);
  // The 200 connections stay open for all 20 rounds, which makes 4,000 requests. In each round all
  // of them write before any reads, so 200 requests are pending at once.
  std::deque<Line> lines;
  for (int i = 0; i < 200; ++i) lines.emplace_back(s_ServicePort, 2);
  for (int round = 0; round < 20; ++round) {
    for (Line& line : lines) line.Write(PostHead("/ctaddscore", score.size()) + score);
    for (Line& line : lines) line.ReadHead();
  }
}

void AskForLargeSave() {
  const engine::AccountKey key = engine::AccountKey::Generate();
  // The save must be there before anybody asks for it. Without it the strangers' questions would
  // have no large answer to wait for.
  REQUIRE(Post(s_ServicePort, "/setsaves", SaveAsSent(300000, key)) == 200);
  const std::string question = SaveAsSent(0, key);
  std::deque<Line> lines;
  const Clock::time_point start = Clock::now();
  for (int i = 0; i < s_StrangersOfAddress; ++i)
    lines.emplace_back(s_ServicePort, 2).Write(PostHead("/getsaves", question.size()) + question);
  // The honest player saves after 250 strangers have asked for 300,000 characters each and read
  // none of them. Their answers are collected only once he has been served, and his time must be
  // less than a third of the whole.
  CHECK(Post(s_ServicePort, "/setsaves", SaveAsSent(20000)) == 200);
  const Clock::duration ofPlayer = Clock::now() - start;
  for (Line& line : lines) line.ReadHead();
  CHECK(ofPlayer < (Clock::now() - start) / 3);
}

}  // namespace

TEST_CASE("the service withstands strangers") {
  auto leaveUnfinished = [](size_t length) {
    // One byte less than the head promises: of 4,000,000 bytes 3,999,999 are sent, so the server
    // has to go on waiting. 100 such bodies would be 400 MB if they were kept in memory, while it
    // may grow by less than 20 MB.
    const std::string most = PostHead("/setsaves", length) + std::string(length - 1, 'A');
    std::deque<Line> lines;
    for (int i = 0; i < 100; ++i) lines.emplace_back(s_ServicePort).Write(most);
    std::this_thread::sleep_for(300ms);
  };
  const Misdeed misdeeds[] = {
      {"unfinished bodies of 4 MB", [&] { leaveUnfinished(4000000); }},
      {"unfinished bodies of 1 MB", [&] { leaveUnfinished(1000000); }},
      {"points for no gang", ScoreForNoGang},
      {"a large save that nobody reads", AskForLargeSave},
      {"idle connections", [] { HoldIdle(s_ServicePort, 2100); }},
  };
  // An account that has never saved anything. Asking for its save must still succeed each time.
  const std::string question = SaveAsSent(0);
  auto loads = [&] { return Post(s_ServicePort, "/getsaves", question) == 200; };
  CheckWaits(misdeeds,
             [&](auto& misdeed) { return Server("kerbside-server", s_ServicePort).Withstand(misdeed, loads); });
}

TEST_CASE("the chat withstands strangers") {
  const std::string global = R"({"roomId":"global","maxPlayers":"100"})", text(60000, 'x');
  auto setLongAttributes = [&] {
    Chatter founder, greeter;
    founder.Found();
    founder.Set("long", 1100000);
    for (int i = 0; i < 20; ++i) greeter.Set(fmt::format("key{}", i), 60000);
    // The greeter joins the room in which the honest player is, so that his line is sent out while
    // he has 20 x 60,000 characters of attributes.
    greeter.Say("CONNECT_TO_ROOM", global);
    greeter.Say("MSG", R"({"text":"hello"})");
    greeter.IsAnswered();
  };
  auto withdrawNothing = [] {
    std::deque<Chatter> founders(30), floods(10);
    for (Chatter& founder : founders) founder.Found();
    for (Chatter& flood : floods) flood.Say("CLAN_REMOVE_JOIN_REQUEST", R"({"clanId":"none"})", 300);
    for (Chatter& flood : floods) flood.IsAnswered();
  };
  auto postLongBodies = [] {
    // Adds two characters at a time up to 3 MB, and Post closes the list with a last zero. The
    // result is valid JSON with 1,500,001 small numbers, which take far more room as parsed values
    // than as text.
    std::string zeros = "[";
    while (zeros.size() < 3000000) zeros += "0,";
    for (int i = 0; i < 5; ++i) Post(s_ChatServicePort, "/rest/v1/public/leaderboard/save", zeros + "0]");
  };
  auto postLongAvatars = [] {
    const Chatter he;
    // Each score goes to another board, so none replaces the one before. Twelve avatars of 3 MB
    // are 36 MB, and keeping them whole would exceed the allowed growth.
    for (int i = 0; i < 12; ++i)
      Post(s_ChatServicePort, "/rest/v1/public/leaderboard/save",
           fmt::format(R"({{"leaderboardName":"b{}","userId":"{}","userName":"he","points":1,"avatarUrl":"{}"}})", i,
                       engine::Fingerprint(he.Login), std::string(3000000, 'x')),
           he.Login);
  };
  auto askForNoRooms = [&](size_t length) {
    Chatter he;
    // The number in front makes each room id a new one. At 60,000 characters, 700 ids are 42 MB,
    // so the chat mustn't remember the rooms that it has refused.
    for (int i = 0; i < 700; ++i)
      he.Say("CONNECT_TO_ROOM", fmt::format(R"({{"roomId":"{}{}","maxPlayers":"0"}})", i, text.substr(0, length)));
    he.IsAnswered();
  };
  auto writeLongLines = [&] {
    std::string line;
    while (line.size() < 490) line += "a s h i ";
    std::deque<Chatter> writers;
    while (writers.size() < 100) writers.emplace_back(2);
    // All writers are in the honest player's room, so each of their 3,000 lines concerns many
    // listeners at once.
    for (Chatter& writer : writers) writer.Say("CONNECT_TO_ROOM", global);
    for (Chatter& writer : writers) writer.Say("MSG", fmt::format(R"({{"text":"{}"}})", line), 30);
    for (Chatter& writer : writers) writer.IsAnswered();
  };
  const Misdeed misdeeds[] = {
      {"long attributes", setLongAttributes},
      {"gangs with long icons",
       [&] { std::ranges::for_each(std::deque<Chatter>(18), [&](Chatter& he) { he.Found(text); }); }},
      {"requests that change nothing", withdrawNothing},
      {"long bodies", postLongBodies},
      {"scores with long avatars", postLongAvatars},
      {"refused rooms with ids of 60 KB", [&] { askForNoRooms(60000); }},
      {"refused rooms with ids of 7 KB", [&] { askForNoRooms(7000); }},
      {"a hundred who write at once", writeLongLines},
      {"strangers who leave amid lines", LeaveAmidLines},
      {"idle connections", [] { HoldIdle(s_ChatPort, 5100); }},
  };
  CheckWaits(misdeeds, [&](const Misdeed& misdeed) {
    Server server("kerbside-chat", s_ChatServicePort);
    Chatter honest;
    honest.Say("CONNECT_TO_ROOM", global);
    const bool isQuick = server.Withstand(misdeed, [&] { return honest.IsAnswered(); });
    Chatter next;
    CHECK((next.IsAnswered() && next.IsAnswered()));  // also once he has got his first lists
    return isQuick;
  });
}

TEST_CASE("a player with a slow connection can save while one address leaves thousands of saves unfinished") {
  for (size_t sent : {0, 65000}) {
    CAPTURE(sent);
    const Server server("kerbside-server", s_ServicePort);
    // Declared after the server, so at the end of each round this thread stops and closes its
    // connections before the server goes.
    const std::jthread stranger([&](std::stop_token stop) {
      for (std::deque<Line> lines; !stop.stop_requested(); std::this_thread::sleep_for(2ms)) {
        // The head promises 65,536 bytes, but only 0 or 65,000 follow, so no request is ever
        // complete. One comes every 2 ms at most, and only the newest 200 stay open: the oldest
        // hangs up as others arrive.
        lines.emplace_back(s_ServicePort, 2).Write(PostHead("/setsaves", 65536) + std::string(sent, 'A'));
        if (lines.size() > 200) lines.pop_front();
      }
    });
    std::this_thread::sleep_for(1s);
    const std::string save = SaveAsSent(20000);
    Line player(s_ServicePort);
    player.Write(PostHead("/setsaves", save.size()));
    constexpr size_t pieces = 20;
    // Sends the save in 20 pieces over about a second. Both ends of a piece are computed from the
    // whole size, so rounding loses nothing: of 1,007 bytes the first piece is 0 to 50 and the
    // last is 956 to 1,007.
    for (size_t i = 0; i < pieces; ++i, std::this_thread::sleep_for(50ms))
      player.Write(save.substr(i * save.size() / pieces, (i + 1) * save.size() / pieces - i * save.size() / pieces));
    CHECK(StatusOf(player.ReadHead()) == 200);
  }
}

TEST_CASE("forty players at one address can't silence others") {
  const Server server("kerbside-chat", s_ChatServicePort);
  std::deque<Chatter> strangers;
  for (int i = 0; i < 40; ++i) strangers.emplace_back(2);
  Chatter player(3), friendly(3);
  const std::string global = R"({"roomId":"global","maxPlayers":"100"})";
  // The player and his friend enter before the strangers do, so that the room can't be full when
  // they come.
  for (Chatter* chatter : {&player, &friendly}) chatter->Say("CONNECT_TO_ROOM", global);
  for (Chatter& stranger : strangers) stranger.Say("CONNECT_TO_ROOM", global);
  std::jthread flood([&](std::stop_token stop) {
    for (size_t i = 0; !stop.stop_requested(); ++i, std::this_thread::sleep_for(3ms))
      strangers[i % strangers.size()].Say("MSG", R"({"text":"spam"})");
  });
  constexpr int lines = 12;
  // Gives the flood three seconds' start, so that any limits are already in effect when the player
  // speaks.
  std::this_thread::sleep_for(3s);
  for (int i = 0; i < lines; ++i, std::this_thread::sleep_for(250ms)) player.Say("MSG", R"({"text":"hello"})");
  // Assigning an empty jthread stops the flood and waits for its end. After that nobody but this
  // thread writes to the chat.
  flood = {};
  // The answer to this request marks the end of what the friend has to read. He counts the frames
  // with the player's text up to it, so a lost line fails the test instead of making it wait.
  friendly.WriteFrame(true, R"({"type":"PING_PONG","requestId":"the end"})");
  int heard = 0;
  for (std::string frame; friendly.IsOpen && frame.find("the end") == std::string::npos; frame = friendly.ReadFrame())
    heard += frame.find("hello") != std::string::npos;
  CHECK(heard == lines);
}

TEST_CASE("one address can't take all places for gangs, and no player can look like another one") {
  constexpr int founders = 20, gangsOfEach = 101;
  const Server server("kerbside-chat", s_ChatServicePort);
  std::vector<std::jthread> founding;
  for (int i = 0; i < founders; ++i)
    founding.emplace_back([] {
      // Each founder is a temporary, so he hangs up as soon as he has tried. 20 threads with 101
      // tries each make 2,020 gangs from one address.
      for (int gang = 0; gang < gangsOfEach; ++gang) Chatter(2).Found();
    });
  // Waits for all founders, so the next player comes when the address has done its worst.
  founding.clear();
  Chatter player(3), imitator(3);
  CHECK(player.Ask("CLAN_CREATE", R"({"clanName":"Night shift","clanDesc":"We drive."})") == "");
  // A space at the end, a double space, a space of no width (U+200B), and the Cyrillic letter that
  // looks like i (U+0456). The doubled backslash leaves the escape for the JSON parser to resolve.
  for (const char* name : {"Night shift ", "Night  shift", "Night\\u200b shift", "N\\u0456ght sh\\u0456ft"})
    CHECK(imitator.Ask("CLAN_CREATE", fmt::format(R"({{"clanName":"{}","clanDesc":"We drive."}})", name)) ==
          "CLAN_NAME_INVALID");
  CHECK(player.Ask("UPDATE_USER_INFO", R"({"userName":"Lilly"})") == "");
  for (auto [name, refusal] :
       {std::pair("LiIIy", "OTHER"), {"L\\u0456lly", "OTHER"}, {"\\u0410dmin", "FORBIDDEN_WORD"}})
    CHECK(imitator.Ask("UPDATE_USER_INFO", fmt::format(R"({{"userName":"{}"}})", name)) == refusal);
}

TEST_CASE("a server whose database is away refuses saves, and stops when it is told to") {
  // Nobody listens on that port, so each attempt to reach the database fails while the server
  // itself runs.
  Server server("kerbside-server", s_ServicePort, fmt::format("--database=mongodb://127.0.0.1:{}", FreePorts(1)));
  const std::string save = SaveAsSent(10);
  std::deque<Line> players;
  for (int i = 0; i < 40; ++i) players.emplace_back(s_ServicePort).Write(PostHead("/setsaves", save.size()) + save);
  std::this_thread::sleep_for(300ms);
  // 40 saves are still waiting for the database when the signal comes. The server may neither wait
  // for it without end nor just drop the players: each must find an answer with status 500 on his
  // line, though it is read only after the end.
  CHECK(server.SecondsToEnd() < 8);
  for (Line& player : players) CHECK(StatusOf(player.ReadHead()) == 500);
}

TEST_CASE("gang points that can't be stored aren't counted") {
  const Server server("kerbside-server", s_ChatEventsPort);  // the last port that it opens
  REQUIRE(Post(s_ChatEventsPort, "/clanlist", R"([{"id":"c","name":"Road","membersExt":[{"extId":"x"}]}])") == 200);
  // Fetches the current event first, because a score must name its id. The service is asked to
  // close the connection, so the body can be read until the line is no longer open.
  auto score = [] {
    Line line(s_ServicePort);
    line.Write("GET /ctgeteventdata HTTP/1.1\r\nHost: x\r\nConnection: close\r\n\r\n");
    std::string body;
    for (line.ReadHead(); line.IsOpen;) body += line.Read(1);
    body.pop_back();
    const auto event = engine::ParseJson(Kelto::Utils::XXTEA::Decrypt(body, s_ServiceKey)).value();
    return Post(s_ServicePort, "/ctaddscore",
                Kelto::Utils::XXTEA::Encrypt(fmt::format(R"({{"clanId":"c","eventId":"{}","score":5,"extId":"x"}})",
                                                         event["UniqueEventId"].AsString()),
                                             s_ServiceKey));
  };
  // Each try posts a score of its own, so waiting for 200 also adds points. The status may change
  // only some time after the file does, hence the 30 seconds.
  auto comesToBe = [&](int status) {
    const Clock::time_point end = Clock::now() + 30s;
    while (score() != status && Clock::now() < end) std::this_thread::sleep_for(100ms);
    return Clock::now() < end;
  };
  CHECK(score() == 200);
  const std::string state = server.Folder() + "/server/state.json", inTheWay = server.Folder() + "/in the way";
  std::string stored;
  REQUIRE(engine::ReadFile(state, stored) == engine::FileState::Read);
  // The quotes have backslashes because the points are JSON within a string of the state file.
  // They must be there as soon as the score has been answered with 200.
  CHECK(stored.find(R"(\"c\":5)") != std::string::npos);
  std::filesystem::create_directories(inTheWay + "/of the file");  // a folder in its place fails like a full disk
  // Exchanges the two names in one step, so there is no moment without anything at the state's
  // path, in which the server could write a new file. Both must exist for this.
  REQUIRE(renameat2(AT_FDCWD, inTheWay.c_str(), AT_FDCWD, state.c_str(), RENAME_EXCHANGE) == 0);
  CHECK(comesToBe(500));
  // Removes only the folder that was in the way. The old file isn't put back, so the server has to
  // write its state anew from what it holds in memory.
  std::filesystem::remove_all(state);
  CHECK(comesToBe(200));
}
