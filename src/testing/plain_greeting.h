#pragma once
// Stands between players and a chat, and makes the chat greet them as one of an earlier version did: it believes the
// login in the address, and doesn't answer the question there. Everything else passes unchanged.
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
