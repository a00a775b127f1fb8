/*
 * Runs the built servers and the game as child processes for tests, and learns what they do by
 * reading their log files. A Servers object claims a block of ports, starts the two servers in its
 * own folder and at its end kills them and hands the folder to Remains, a doctest listener that
 * keeps the copies only if the test case failed. A Player takes its settings from the same
 * Servers, so both sides agree on the ports. PlaySideBySide runs several such stories in threads
 * and checks their answers once all have ended.
 */
#include "testing/players.h"

#include <doctest/doctest.h>
#include <signal.h>

#include <algorithm>
#include <atomic>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <sstream>
#include <thread>

namespace fs = std::filesystem;

namespace Played {

static std::string TextOf(const std::string& path) {
  std::ifstream stream(path);
  return {std::istreambuf_iterator<char>(stream), {}};
}
// The last 2000 bytes. The min keeps the subtraction from going below zero: a log of 5000 bytes is
// cut at 3000, one of 500 is returned whole.
static std::string EndOf(const std::string& log) { return log.substr(log.size() - std::min<size_t>(log.size(), 2000)); }

// When a test fails, this prints the end of its programs' logs, and keeps the logs and pictures. They are copied from
// the test's folder first, because the folder is gone before the test's result is known.
class Remains : public doctest::IReporter {
 public:
  explicit Remains(const doctest::ContextOptions& options) : m_Output(*options.cout) {}

  // ~Servers calls this, perhaps several times in a test case and from several threads. It can't
  // know the verdict yet, so it copies in any case and test_case_end decides what stays.
  static void Keep(const fs::path& folder) {
    const fs::path kept = "build/pictures/game/failed" / folder.filename();
    for (auto& file : fs::recursive_directory_iterator(folder)) {
      if (file.path().extension() != ".log" && file.path().extension() != ".png") continue;
      // The path below the folder is kept, so pictures with the same name from two players don't
      // meet: anna/profile1/a.png stays apart from ben/profile1/a.png.
      const fs::path to = kept / file.path().lexically_relative(folder);
      fs::create_directories(to.parent_path());
      fs::copy(file, to);
    }
    // The lock covers only the list. Copying goes on outside it, so stories that end together
    // don't wait for each other's files.
    std::scoped_lock turn(s_Lock);
    s_Folders.push_back(kept);
  }

  void test_case_end(const doctest::CurrentTestCaseStats& test) override {
    // The exchange empties the list, so the next test case starts with no folders of this one. For
    // a failed test only the logs directly in the folder are printed; those further down are kept
    // but not shown.
    for (const fs::path& folder : std::exchange(s_Folders, {})) {
      if (!test.failure_flags)
        fs::remove_all(folder);
      else
        for (auto& file : fs::directory_iterator(folder))
          if (file.path().extension() == ".log")
            m_Output << "\n--- The end of " << file.path().string() << ":\n" << EndOf(TextOf(file.path())) << std::endl;
    }
  }
  // doctest declares all of these as pure virtual, so they must exist even though this listener
  // needs none of them.
  void report_query(const doctest::QueryData&) override {}
  void test_run_start() override {}
  void test_run_end(const doctest::TestRunStats&) override {}
  void test_case_start(const doctest::TestCaseData&) override {}
  void test_case_reenter(const doctest::TestCaseData&) override {}
  void test_case_exception(const doctest::TestCaseException&) override {}
  void subcase_start(const doctest::SubcaseSignature&) override {}
  void subcase_end() override {}
  void log_assert(const doctest::AssertData&) override {}
  void log_message(const doctest::MessageData&) override {}
  void test_case_skipped(const doctest::TestCaseData&) override {}

 private:
  static inline std::mutex s_Lock;  // stories play side by side
  static inline std::vector<fs::path> s_Folders;
  std::ostream& m_Output;
};
// A listener works beside whichever reporter is chosen on the command line, so the logs appear
// with every output format.
REGISTER_LISTENER("remains", 0, Remains);

// A program that plays at another date keeps two files in shared memory. They outlive it when it is killed, and the
// next one with its process id would end at once.
static void RemoveForgottenClocks() {
  // The files are collected first and removed afterwards, because it is unspecified whether a
  // directory iterator notices entries that are deleted under it.
  std::vector<fs::path> forgotten;
  for (auto& file : fs::directory_iterator("/dev/shm")) {
    const std::string name = file.path().filename();
    const bool isClock = name.find("faketime_") != std::string::npos;
    // The process id stands behind the last underscore: a name that ends in _4711 is looked up as
    // /proc/4711, and the file stays while that process exists.
    if (isClock && !fs::exists("/proc/" + name.substr(name.rfind('_') + 1))) forgotten.push_back(file.path());
  }
  std::error_code ignored;  // another test may be faster
  for (const fs::path& file : forgotten) fs::remove(file, ignored);
}

// Starts a server, and waits until its log says that it runs.
static Process Server(const char* program, const std::vector<std::string>& settings, const std::string& log,
                      std::vector<std::string> environment = {}) {
  // Logs are appended to, so one of a restarted server still holds the " runs" of its predecessor.
  // The search starts behind the old text; a log that doesn't exist yet counts as 0 bytes.
  const size_t before = TextOf(log).size();
  Process server(program, settings, log, std::move(environment));
  // The wait also ends when the server does, so the process returned here may be dead already.
  // Deaths() finds that out.
  while (server.IsRunning() && TextOf(log).find(" runs", before) == std::string::npos)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  return server;
}

Servers::Servers(bool start) {
  if (start) Start();
}
// The order matters: deaths are looked up before the servers are killed here, or each would seem
// to have run to the end. The logs are copied after the kill, when nobody writes to them, and
// while Folder still exists.
Servers::~Servers() {
  if (const std::string deaths = Deaths(); !deaths.empty()) MESSAGE(deaths);
  Game.reset();
  Chat.reset();
  Remains::Keep(Folder.Path);
}
void Servers::Start() {
  StartChatServer();
  StartGameServer();
}
std::vector<std::string> Servers::Clock() const {
  if (Date.empty()) return {};
  RemoveForgottenClocks();
  // The @ lets the clock start at the date and run on instead of standing still, and the monotonic
  // clock stays real, so that waiting times keep their length. $LIB is filled in by the dynamic
  // loader, not by a shell.
  return {"LD_PRELOAD=/usr/$LIB/faketime/libfaketimeMT.so.1", "FAKETIME=@" + Date, "TZ=UTC", "DONT_FAKE_MONOTONIC=1"};
}
void Servers::StartGameServer() {
  // The old server has to be gone before the new one starts, since both use the same ports and
  // data. Resetting kills it and waits for its end.
  Game.reset();
  std::vector<std::string> settings = Settings("servers");
  settings.push_back("--local");
  Game = Server("kerbside-server", settings, Folder.Path + "/server.log", Clock());
}
void Servers::StartChatServer(bool isOfEarlierVersion) {
  Chat.reset();
  // These may hold the ports that the new chat is about to open, so they go before it starts.
  m_Greeting.reset();
  m_ServiceGreeting.reset();
  // Players are told port 2 of the block in both cases. With a first port of 10000 an earlier chat
  // gets 10005 and 10006, and the greetings on 10002 and 10003 lead there.
  const int port = isOfEarlierVersion ? 5 : 2;
  Chat = Server("kerbside-chat", Settings("servers", port), Folder.Path + "/chat.log", Clock());
  if (!isOfEarlierVersion) return;
  m_Greeting.emplace(m_FirstPort + 2, m_FirstPort + port);
  m_ServiceGreeting.emplace(m_FirstPort + 3, m_FirstPort + port + 1);
}
std::string Servers::Deaths() {
  std::string deaths;
  for (auto [server, log] : {std::pair(&Game, "/server.log"), {&Chat, "/chat.log"}}) {
    if (!*server || (*server)->IsRunning()) continue;
    // The process has ended already, so the signal does nothing and End only collects the raw wait
    // status: exit code 1 shows as 256, a plain death by signal 11 as 11. The reset below makes
    // each death reported once.
    deaths +=
        log + (" ended with " + std::to_string((*server)->End(SIGKILL))) + ": " + EndOf(TextOf(Folder.Path + log));
    server->reset();
  }
  return deaths;
}
std::vector<std::string> Servers::Settings(const std::string& who) const { return Settings(who, 2); }
std::vector<std::string> Servers::Settings(const std::string& who, int chatPort) const {
  fs::create_directories(Folder.Path + "/" + who);
  std::vector<std::string> settings{"--data", Folder.Path + "/" + who, "--service-key", "0123456789abcdef"};
  // With a first port of 10000 these are 10000, 10001, the chat's port and 10004. The name decides
  // the data folder, so both servers share one and each player has his own.
  for (auto [name, number] :
       {std::pair("--port", 0), {"--http-port", 1}, {"--chat-port", chatPort}, {"--chat-events-port", 4}})
    settings.insert(settings.end(), {name, std::to_string(m_FirstPort + number)});
  return settings;
}

Player::Player(const Servers& servers, std::string name, const std::string& steps, const std::string& content)
    : m_Name(std::move(name)), m_Folder(servers.Folder.Path + "/" + m_Name) {
  // This must come before the start. m_LogBefore is still 0 here, so Read() returns the whole log
  // of earlier players with this name, and its length becomes the point from which this one's
  // words count.
  m_LogBefore = Read().size();
  std::vector<std::string> settings = servers.Settings(m_Name);
  settings.insert(settings.end(),
                  {"--offscreen", "--mute", "--language", "en", "--content", content, "--steps", steps});
  m_Process.emplace("kerbside", settings, m_Folder + ".log");
}
void Player::Kill() { m_Process->End(SIGKILL); }

std::string Player::Read() const { return TextOf(m_Folder + ".log").substr(m_LogBefore); }
bool Player::Says(const std::string& words, double seconds) const {
  auto hasSaid = [&] { return Read().find(words) != std::string::npos; };
  // With 0 seconds this looks just once. A player that ends stops the wait early, and the look
  // after the loop still catches what it wrote last.
  for (; seconds > 0 && !hasSaid() && IsPlaying(); seconds -= 0.05)
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
  return hasSaid();
}
// While the player is still writing, the last line found may be incomplete.
std::vector<std::string> Player::Lines(const std::string& beginning) const {
  std::vector<std::string> found;
  std::istringstream lines(Read());
  for (std::string line; std::getline(lines, line);)
    if (line.starts_with(beginning)) found.push_back(line.substr(beginning.size()));
  return found;
}
// The empty file itself is the sign. Its folder is made first, because the player may not have
// saved a picture yet.
void Player::GoOn(const std::string& name) const {
  fs::create_directories(Profile() + "/pictures");
  std::ofstream(Profile() + "/pictures/" + name);
}

bool Player::Finish(double seconds) {
  const bool success = m_Process->Wait(seconds) == 0;
  const std::string pictures = "build/pictures/game/" + m_Name;
  fs::create_directories(pictures);
  std::ofstream(pictures + "/log.txt") << Read();
  // Pictures from all subfolders land in one folder, so of two with the same name only one
  // remains, and a later player of this name replaces those of an earlier one.
  for (auto& file : fs::recursive_directory_iterator(m_Folder))
    if (file.path().extension() == ".png") fs::copy(file, pictures, fs::copy_options::overwrite_existing);
  return success;
}
std::string Player::LastWords() const { return m_Name + ": " + EndOf(Read()); }

void PlaySideBySide(const std::vector<std::function<std::string()>>& stories) {
  std::vector<std::string> faults(stories.size());
  std::atomic<size_t> next = 0;
  // Half the processor's threads, but 2 to 6: 8 give 4, 32 give 6, and an unknown number, reported
  // as 0, gives 2.
  std::vector<std::thread> threads(std::clamp(std::thread::hardware_concurrency() / 2, 2u, 6u));
  for (std::thread& thread : threads)
    thread = std::thread([&] {
      // The shared counter hands each index to one thread, and each story writes only its own
      // slot, so no lock is needed. A story must return its fault: an exception that leaves the
      // thread would end the whole program.
      for (size_t i; (i = next++) < stories.size();) faults[i] = stories[i]();
    });
  for (std::thread& thread : threads) thread.join();
  for (const std::string& fault : faults) CHECK_MESSAGE(fault.empty(), fault);
}

// Being set is enough, even to 0 or to nothing.
bool IsLongTest() { return std::getenv("KERBSIDE_TEST_LONG"); }

void PassMidnight(int seconds) {
  // Days in Unix time have 86400 seconds. At 23:59:30 there are 30 left, so PassMidnight(60)
  // sleeps for 30 seconds; at midnight itself 86400 are left and it returns at once.
  const int left = int(86400 - std::time(nullptr) % 86400);
  if (left < seconds) std::this_thread::sleep_for(std::chrono::seconds(left));
}

}  // namespace Played
