#pragma once
// Stands before a chat and makes it greet plainly, as one of an earlier version: it takes the login that the address
// names, and leaves the question there without an answer. Whatever else is said passes.
#include <cstdint>
#include <thread>

class PlainGreeting {
 public:
  PlainGreeting(uint16_t port, uint16_t chat);  // listens on the first, on this machine
  ~PlainGreeting();

 private:
  void Serve(uint16_t chat);

  int m_Listener = -1, m_End[2] = {};
  std::thread m_Thread;
};
