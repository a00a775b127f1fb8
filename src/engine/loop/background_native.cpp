#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "engine/loop/task.h"

namespace engine {
namespace {

class Workers {
 public:
  struct Job {
    std::function<void()> Work;
    std::exception_ptr Error;
    Completion<void> Done;
  };

  void Add(Job* job) {
    {
      std::lock_guard lock(m_Mutex);
      m_Jobs.push_back(job);
      if (m_Threads.size() < 2) m_Threads.emplace_back([this] { Run(); });
    }
    m_Wake.notify_one();
  }
  void Stop() {
    {
      std::lock_guard lock(m_Mutex);
      m_Quit = true;
    }
    m_Wake.notify_all();
    for (std::thread& thread : m_Threads) thread.join();
    for (Job* job : m_Jobs) delete job;
    m_Threads.clear();
    m_Jobs.clear();
    m_Quit = false;
  }
  ~Workers() { Stop(); }

 private:
  void Run() {
    for (;;) {
      std::unique_lock lock(m_Mutex);
      m_Wake.wait(lock, [this] { return m_Quit || !m_Jobs.empty(); });
      if (m_Quit) return;
      Job* job = m_Jobs.front();
      m_Jobs.pop_front();
      lock.unlock();
      try {
        job->Work();
      } catch (...) {
        job->Error = std::current_exception();
      }
      loop.Post([job] {
        std::unique_ptr<Job> own(job);
        if (own->Error)
          own->Done.Fail(own->Error);
        else
          own->Done.Set();
      });
    }
  }

  std::mutex m_Mutex;
  std::condition_variable m_Wake;
  std::deque<Job*> m_Jobs;
  std::vector<std::thread> m_Threads;
  bool m_Quit = false;
};

Workers& TheWorkers() {
  static Workers workers;
  return workers;
}

}  // namespace

void StopBackground() { TheWorkers().Stop(); }

Task<void> Background(std::function<void()> work) {
  auto* job = new Workers::Job{std::move(work), {}, {}};
  Task<void> task = job->Done.Get();
  TheWorkers().Add(job);
  return task;
}

}  // namespace engine
