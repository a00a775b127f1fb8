#pragma once
// However a program is told to end, it stores everything first.
#include <atomic>
#include <csignal>

inline std::atomic<bool> StopRequested = false;

inline void StopOnSignals() {
  auto stop = [](int) { StopRequested = true; };
  std::signal(SIGINT, stop);
  std::signal(SIGTERM, stop);
  if (std::signal(SIGHUP, stop) == SIG_IGN) std::signal(SIGHUP, SIG_IGN);  // nohup lets it outlive its terminal
  std::signal(SIGPIPE, SIG_IGN);
}
