// A page has no threads. Jobs run whole and in order, as many in a frame as fit into a part of it.
#include <chrono>
#include <deque>

#include "engine/loop/task.h"

namespace engine {
namespace {

struct BackgroundJob {
  std::function<void()> Work;
  Completion<void> Done;
};
std::deque<BackgroundJob> s_BackgroundJobs;
bool s_JobsArePosted = false;

void RunJob(BackgroundJob job) {
  try {
    job.Work();
  } catch (...) {
    job.Done.Fail(std::current_exception());
    return;
  }
  job.Done.Set();
}

void RunSomeJobs() {
  const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(8);
  do {
    BackgroundJob job = std::move(s_BackgroundJobs.front());
    s_BackgroundJobs.pop_front();
    RunJob(std::move(job));
  } while (!s_BackgroundJobs.empty() && std::chrono::steady_clock::now() < end);
  s_JobsArePosted = !s_BackgroundJobs.empty();
  if (s_JobsArePosted) loop.Post(RunSomeJobs);
}

}  // namespace

void StopBackground() { s_BackgroundJobs.clear(); }

Task<void> Background(std::function<void()> work) {
  s_BackgroundJobs.push_back({std::move(work), {}});
  if (!std::exchange(s_JobsArePosted, true)) loop.Post(RunSomeJobs);
  return s_BackgroundJobs.back().Done.Get();
}

}  // namespace engine
