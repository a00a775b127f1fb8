/*
 * Finds blocks of free ports, and runs child programs whose output goes into a file. A Process
 * owns its child through the process id, and an id of 0 means that there is none or that its end
 * has been collected. IsRunning only looks, while End and Wait collect the status, which the
 * system gives out once, and then set the id to 0.
 */
#include "testing/process.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <random>
#include <stdexcept>
#include <thread>

// The address is left at zero, which means all interfaces, so a port that is in use on just one of
// them counts as taken too.
static bool IsFree(int port) {
  int handle = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(uint16_t(port));
  const bool bound = bind(handle, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
  close(handle);
  return bound;
}
// A server opens its ports a while after they were found free, and tests run side by side. So a block is claimed by a
// socket's name in the abstract namespace, which one process alone can hold and which ends with it.
static bool Claim(int first) {
  const int handle = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
  if (handle < 0) throw std::runtime_error("No socket to claim ports with: raise the limit of open files");
  // The zero byte left at the start of sun_path makes the name abstract, so no file appears and
  // none has to be removed.
  sockaddr_un address{};
  address.sun_family = AF_UNIX;
  ("kerbside-test-ports-" + std::to_string(first)).copy(address.sun_path + 1, sizeof address.sun_path - 1);
  // On success the handle stays open on purpose: it is the claim, and closing it would free the
  // block. Programs started later don't inherit it.
  if (bind(handle, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0) return true;
  close(handle);
  return false;
}
int FreePorts(int count) {
  // The blocks cover 10000 to 19599, below the range Linux uses by default for outgoing
  // connections. A count above 8 would reach into the next block, which isn't claimed.
  constexpr int lowest = 10000, blocks = 1200, block = 8;
  static std::atomic<unsigned> next = std::random_device()() % blocks;
  for (;;) {
    const int first = lowest + int(next++ % blocks) * block;
    int free = 0;
    while (free < count && IsFree(first + free)) ++free;
    if (free == count && Claim(first)) return first;
  }
}

Process::Process(const std::string& program, const std::vector<std::string>& arguments, const std::string& log,
                 std::vector<std::string> environment) {
  // A whole path in program replaces the folder before it.
  std::string path = std::filesystem::read_symlink("/proc/self/exe").parent_path() / program;
  std::vector<char*> words{path.data()};
  for (const std::string& word : arguments) words.push_back(const_cast<char*>(word.c_str()));
  words.push_back(nullptr);
  std::vector<char*> variables;
  // These come before the test's own variables, because getenv returns the first of two with the
  // same name.
  for (std::string& variable : environment) variables.push_back(variable.data());
  for (char** own = environ; *own; ++own) variables.push_back(*own);
  variables.push_back(nullptr);
  posix_spawn_file_actions_t output;
  posix_spawn_file_actions_init(&output);
  // Appending lets a restarted program continue the log of the one before.
  posix_spawn_file_actions_addopen(&output, 1, log.c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600);
  posix_spawn_file_actions_adddup2(&output, 1, 2);
  int fault = posix_spawn(&m_Id, path.c_str(), &output, nullptr, words.data(), variables.data());
  posix_spawn_file_actions_destroy(&output);
  if (fault) throw std::runtime_error(path + " can't be started");
}
Process::~Process() { End(SIGKILL); }

bool Process::IsRunning() const {
  siginfo_t ended{};
  // WNOWAIT leaves the status for End or Wait to collect. si_pid stays 0 while the child runs.
  return m_Id && waitid(P_PID, id_t(m_Id), &ended, WEXITED | WNOHANG | WNOWAIT) == 0 && ended.si_pid == 0;
}
void Process::Signal(int signal) {
  if (m_Id) kill(m_Id, signal);
}

int Process::End(int signal) {
  if (!m_Id) return 0;
  int status = 0;
  kill(m_Id, signal);
  // The id is forgotten as it is collected, since the system may give it to another process
  // afterwards.
  waitpid(std::exchange(m_Id, 0), &status, 0);
  return status;
}

int Process::Wait(double seconds) {
  auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
  for (int status = 0; m_Id; std::this_thread::sleep_for(std::chrono::milliseconds(10))) {
    if (waitpid(m_Id, &status, WNOHANG) == m_Id) {
      m_Id = 0;
      return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }
    // End sets the id to 0, which ends the loop and leads to the -1 below.
    if (std::chrono::steady_clock::now() > end) End(SIGKILL);
  }
  return -1;
}
