#pragma once
// Stands before a chat and makes it greet as one of an earlier version: that one knows no question in the address,
// can't say who it is, and takes the login that the address names. Whatever else is said passes.
#include <cstdint>
#include <thread>

class EarlierGreeting {
 public:
  EarlierGreeting(uint16_t port, uint16_t chat);  // listens on the first, on this machine
  ~EarlierGreeting();

 private:
  void Serve(uint16_t chat);

  int m_Listener = -1, m_End[2] = {};
  std::thread m_Thread;
};
