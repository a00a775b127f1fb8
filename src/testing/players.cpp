#include "testing/players.h"

#include <doctest/doctest.h>
#include <signal.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>

namespace Played {

static std::string TextOf(const std::string& path) {
  std::ifstream stream(path);
  return {std::istreambuf_iterator<char>(stream), {}};
}
static std::string EndOf(const std::string& log) { return log.substr(log.size() - std::min<size_t>(log.size(), 2000)); }

// A program that plays at another date keeps two files in shared memory. They outlive it when it is killed, and the
// next one with its process id would end at once.
static void RemoveForgottenClocks() {
  std::vector<std::filesystem::path> forgotten;
  for (auto& file : std::filesystem::directory_iterator("/dev/shm")) {
    const std::string name = file.path().filename();
    const bool isClock = name.find("faketime_") != std::string::npos;
    if (isClock && !std::filesystem::exists("/proc/" + name.substr(name.rfind('_') + 1)))
      forgotten.push_back(file.path());
  }
  std::error_code ignored;  // another test may be faster
  for (const std::filesystem::path& file : forgotten) std::filesystem::remove(file, ignored);
}

// Starts it, and comes back when it can be asked.
static Process Server(const char* program, const std::vector<std::string>& settings, const std::string& log,
                      std::vector<std::string> environment = {}) {
  const size_t before = TextOf(log).size();
  Process server(program, settings, log, std::move(environment));
  while (server.IsRunning() && TextOf(log).find(" runs", before) == std::string::npos)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  return server;
}

Servers::Servers(bool start) {
  if (start) Start();
}
Servers::~Servers() {
  if (const std::string deaths = Deaths(); !deaths.empty()) MESSAGE(deaths);
}
void Servers::Start() {
  StartChatServer();
  StartGameServer();
}
std::vector<std::string> Servers::Clock() const {
  if (Date.empty()) return {};
  RemoveForgottenClocks();
  return {"LD_PRELOAD=/usr/$LIB/faketime/libfaketimeMT.so.1", "FAKETIME=@" + Date, "DONT_FAKE_MONOTONIC=1"};
}
void Servers::StartGameServer() {
  Game.reset();
  std::vector<std::string> settings = Settings("servers");
  settings.push_back("--local");
  Game = Server("kerbside-server", settings, Folder.Path + "/server.log", Clock());
}
void Servers::StartChatServer(bool isOfEarlierVersion) {
  Chat.reset();
  m_Greeting.reset();
  m_ServiceGreeting.reset();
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
    deaths +=
        log + (" ended with " + std::to_string((*server)->End(SIGKILL))) + ": " + EndOf(TextOf(Folder.Path + log));
    server->reset();
  }
  return deaths;
}
std::vector<std::string> Servers::Settings(const std::string& who) const { return Settings(who, 2); }
std::vector<std::string> Servers::Settings(const std::string& who, int chatPort) const {
  std::filesystem::create_directories(Folder.Path + "/" + who);
  std::vector<std::string> settings{"--data", Folder.Path + "/" + who, "--service-key", "0123456789abcdef"};
  for (auto [name, number] :
       {std::pair("--port", 0), {"--http-port", 1}, {"--chat-port", chatPort}, {"--chat-events-port", 4}})
    settings.insert(settings.end(), {name, std::to_string(m_FirstPort + number)});
  return settings;
}

Player::Player(const Servers& servers, std::string name, const std::string& steps, const std::string& content)
    : m_Name(std::move(name)), m_Folder(servers.Folder.Path + "/" + m_Name) {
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
  for (; seconds > 0 && !hasSaid() && IsPlaying(); seconds -= 0.05)
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
  return hasSaid();
}
std::vector<std::string> Player::Lines(const std::string& beginning) const {
  std::vector<std::string> found;
  std::istringstream lines(Read());
  for (std::string line; std::getline(lines, line);)
    if (line.starts_with(beginning)) found.push_back(line.substr(beginning.size()));
  return found;
}
void Player::GoOn(const std::string& name) const {
  std::filesystem::create_directories(Profile() + "/pictures");
  std::ofstream(Profile() + "/pictures/" + name);
}

bool Player::Ends(double seconds) {
  const bool success = m_Process->Wait(seconds) == 0;
  const std::string pictures = "build/pictures/game/" + m_Name;
  std::filesystem::create_directories(pictures);
  std::ofstream(pictures + "/log.txt") << Read();
  for (auto& file : std::filesystem::recursive_directory_iterator(m_Folder))
    if (file.path().extension() == ".png")
      std::filesystem::copy(file, pictures, std::filesystem::copy_options::overwrite_existing);
  return success;
}
bool Player::Finish(double seconds) {
  const bool success = Ends(seconds);
  if (!success) MESSAGE(LastWords());
  return success;
}
std::string Player::LastWords() const { return m_Name + ": " + EndOf(Read()); }

void PlaySideBySide(const std::vector<std::function<std::string()>>& stories) {
  std::vector<std::string> faults(stories.size());
  std::atomic<size_t> next = 0;
  std::vector<std::thread> threads(std::clamp(std::thread::hardware_concurrency() / 2, 2u, 6u));
  for (std::thread& thread : threads)
    thread = std::thread([&] {
      for (size_t i; (i = next++) < stories.size();) faults[i] = stories[i]();
    });
  for (std::thread& thread : threads) thread.join();
  for (const std::string& fault : faults) CHECK_MESSAGE(fault.empty(), fault);
}

bool IsLongTest() { return std::getenv("KERBSIDE_TEST_LONG"); }

}  // namespace Played
