#pragma once
// For tests that start built programs as a player or a host would.
#include <sys/types.h>

#include <string>
#include <utility>
#include <vector>

// The first of so many in a row, which neither another test nor an outgoing connection will take meanwhile.
int FreePorts(int count);

class Process {
 public:
  // A program beside the test's own, or by its whole path, with what it says going into a file.
  Process(const std::string& program, const std::vector<std::string>& arguments, const std::string& log = "/dev/null",
          std::vector<std::string> environment = {});  // NAME=VALUE, beside the own
  ~Process();
  Process(Process&& other) noexcept : m_Id(std::exchange(other.m_Id, 0)) {}
  Process& operator=(Process&& other) noexcept { return std::swap(m_Id, other.m_Id), *this; }

  bool IsRunning() const;
  void Signal(int signal);
  pid_t Id() const { return m_Id; }
  int End(int signal);       // its status
  int Wait(double seconds);  // its exit code; -1 and its end when it takes longer

 private:
  pid_t m_Id = 0;
};
