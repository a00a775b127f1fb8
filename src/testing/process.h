#pragma once
// For tests that start built programs as a player or a host would.
#include <sys/types.h>

#include <string>
#include <utility>
#include <vector>

// The first of `count` free ports in a row. Neither another test nor an outgoing connection takes them meanwhile.
int FreePorts(int count);

class Process {
 public:
  // A program beside the test's own, or by its whole path, with what it says going into a file.
  Process(const std::string& program, const std::vector<std::string>& arguments, const std::string& log = "/dev/null",
          std::vector<std::string> environment = {});  // NAME=VALUE, added to the test's own
  ~Process();
  Process(Process&& other) noexcept : m_Id(std::exchange(other.m_Id, 0)) {}
  Process& operator=(Process&& other) noexcept { return std::swap(m_Id, other.m_Id), *this; }

  bool IsRunning() const;
  void Signal(int signal);
  pid_t Id() const { return m_Id; }
  int End(int signal);       // its status
  int Wait(double seconds);  // its exit code; -1 if it crashed, or took longer and was killed

 private:
  pid_t m_Id = 0;
};
