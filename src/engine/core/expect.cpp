#include "engine/core/expect.h"

#include <atomic>
#include <mutex>
#include <thread>

namespace engine {

// Static objects that are made before it find an empty id; there is only one thread then.
static std::atomic<std::thread::id> s_MainThread = std::this_thread::get_id();

bool OnMainThread() {
  const std::thread::id main = s_MainThread;
  return main == std::thread::id() || main == std::this_thread::get_id();
}

static std::mutex s_Acting;
static std::thread::id s_Waits;
AsMainThread::AsMainThread() {
  s_Acting.lock();
  s_Waits = s_MainThread.exchange(std::this_thread::get_id());
}
AsMainThread::~AsMainThread() {
  s_MainThread = s_Waits;
  s_Acting.unlock();
}

}  // namespace engine
