#pragma once
// For tests in which scripted players (client/scripted_player.h) play the built game against the built servers. What
// they saw is left in build/pictures/game, and all logs of a test that fails. Any number of them may run side by side,
// also in threads.
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "testing/folder.h"
#include "testing/plain_greeting.h"
#include "testing/process.h"

namespace Played {

class Servers {
 public:
  explicit Servers(bool start = true);
  ~Servers();  // reports servers that ended by themselves, unless Deaths() has
  void Start();
  void StartGameServer();  // anew
  void StartChatServer(bool isOfEarlierVersion = false);
  std::string Deaths();  // which servers have ended by themselves, how, and the end of their logs
  std::vector<std::string> Settings(const std::string& who) const;
  int Port() const { return m_FirstPort; }  // of the rooms; then come the service and the chat

  std::string Date;  // such as "2040-01-17 12:00:00": UTC on a server's clock at its next start
  TestFolder Folder;
  std::optional<Process> Game, Chat;

 private:
  std::vector<std::string> Settings(const std::string& who, int chatPort) const;
  std::vector<std::string> Clock() const;  // for a server's environment

  const int m_FirstPort = FreePorts(7);                        // the chat takes two: its own and the next one
  std::optional<PlainGreeting> m_Greeting, m_ServiceGreeting;  // stand before a chat of an earlier version
};

constexpr double Patience = 600;  // seconds for anything; only a test that fails waits so long

class Player {
 public:
  // A later player of the same name goes on with the data of the earlier one.
  Player(const Servers& servers, std::string name, const std::string& steps, const std::string& content = "content");
  void Kill();
  void Signal(int signal) { m_Process->Signal(signal); }
  bool IsPlaying() const { return m_Process->IsRunning(); }
  bool Says(const std::string& words, double seconds = 0) const;       // in its log, within this time
  std::vector<std::string> Lines(const std::string& beginning) const;  // of its log, without that beginning
  void GoOn(const std::string& name) const;                            // after the step "pause NAME"
  bool Finish(double seconds = Patience);                              // true when all steps succeeded
  std::string LastWords() const;
  std::string Profile() const { return m_Folder + "/profile1"; }

 private:
  std::string Read() const;  // what it has said; a player before it doesn't count
  std::string m_Name, m_Folder;
  size_t m_LogBefore = 0;
  std::optional<Process> m_Process;
};

// Each story answers what went wrong in it, or "". A few run at a time.
void PlaySideBySide(const std::vector<std::function<std::string()>>& stories);

bool IsLongTest();

// Waits for midnight UTC if it is less than so many seconds away. Then the day's tasks and the week's cups end, so a
// test that needs them begins after it.
void PassMidnight(int seconds);

inline const std::string IntoLobby =
    "until scenes/garage 90; recover 90; click buttonPlay; click With others; until LobbyController 20;";
// Joins the room of another player, however long his machine takes to open it.
inline const std::string QuickPlay = "until 1/10 600; click buttonQuickPlay; until scenes/town 90;";

}  // namespace Played
