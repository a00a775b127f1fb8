#include "engine/net/main_calls.h"

#include <condition_variable>
#include <exception>
#include <memory>
#include <mutex>
#include <vector>

#include "engine/core/expect.h"
#include "engine/loop/task.h"

namespace engine {
namespace {

struct MainCall {
  const std::function<void()>* Function;
  enum { Waiting, Running, Done, Dropped } State = Waiting;
  std::exception_ptr Error;
};

std::mutex callsMutex;
std::condition_variable callsArrived, callsChanged;
std::vector<std::shared_ptr<MainCall>> calls;
bool isPosted = false;  // the loop serves them in its next frame

void ServePosted() {
  {
    std::lock_guard lock(callsMutex);
    isPosted = false;
  }
  ServeMainCalls();
}

}  // namespace

bool RunOnMain(const std::function<void()>& function, std::chrono::milliseconds limit) {
  if (OnMainThread()) {
    function();
    return true;
  }
  auto call = std::make_shared<MainCall>();
  call->Function = &function;
  std::unique_lock lock(callsMutex);
  calls.push_back(call);
  if (!std::exchange(isPosted, true)) loop.Post(ServePosted);
  callsArrived.notify_one();
  callsChanged.wait_for(lock, limit, [&] { return call->State != MainCall::Waiting; });
  if (call->State == MainCall::Waiting) {
    call->State = MainCall::Dropped;
    return false;
  }
  callsChanged.wait(lock, [&] { return call->State == MainCall::Done; });
  if (call->Error) std::rethrow_exception(call->Error);
  return true;
}

void ServeMainCalls() {
  std::unique_lock lock(callsMutex);
  for (auto& call : std::exchange(calls, {})) {
    if (call->State != MainCall::Waiting) continue;
    call->State = MainCall::Running;
    lock.unlock();
    try {
      (*call->Function)();
    } catch (...) {
      call->Error = std::current_exception();
    }
    lock.lock();
    call->State = MainCall::Done;
  }
  lock.unlock();
  callsChanged.notify_all();
}

void ServeMainCallsUntil(std::chrono::steady_clock::time_point end) {
  auto hasArrived = [end] {
    std::unique_lock lock(callsMutex);
    return callsArrived.wait_until(lock, end, [] { return !calls.empty(); });
  };
  while (std::chrono::steady_clock::now() < end && hasArrived()) ServeMainCalls();
}

}  // namespace engine
