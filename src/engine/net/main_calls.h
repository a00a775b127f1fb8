#pragma once
// Lets a worker thread ask the game thread something and wait for the answer:
//
//   std::optional<int> players = CallMain([] { return CountPlayers(); });
#include <chrono>
#include <functional>
#include <optional>

namespace engine {

// False: the game thread didn't begin in time; then the call never runs. On the game thread it runs at once.
bool RunOnMain(const std::function<void()>& call, std::chrono::milliseconds limit);

template <class F>
auto CallMain(F call, std::chrono::milliseconds limit = std::chrono::seconds(5)) -> std::optional<decltype(call())> {
  std::optional<decltype(call())> result;
  RunOnMain([&] { result = call(); }, limit);
  return result;
}

void ServeMainCalls();  // the loop does this in each frame; code that blocks it to wait for workers must, too
void ServeMainCallsUntil(std::chrono::steady_clock::time_point end);  // in place of sleeping, so that no worker waits

}  // namespace engine
