#pragma once
// An input is a script: steps with a mark between them. Each fuzzer has sound steps to begin with, so that it needn't
// find out the protocol by itself; the mutator adds them, and damages one step at a time.
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <random>
#include <string>
#include <vector>

#include "engine/core/log.h"

std::vector<std::string> SoundSteps();  // of each fuzzer

inline constexpr std::string_view StepMark = "\n~~\n";
inline constexpr size_t MostSteps = 40;

inline std::vector<std::string> StepsOf(const uint8_t* data, size_t size) {
  static const engine::LogObserver quiet([](engine::LogLevel, std::string_view) {}, true);
  std::vector<std::string> steps;
  for (std::string_view rest(reinterpret_cast<const char*>(data), size); !rest.empty() && steps.size() < MostSteps;) {
    const size_t end = std::min(rest.find(StepMark), rest.size());
    if (end > 0) steps.emplace_back(rest.substr(0, end));
    rest.remove_prefix(std::min(end + StepMark.size(), rest.size()));
  }
  return steps;
}

inline void Fill(std::string& text, std::string_view gap, const std::string& value) {  // for ids that differ each time
  for (size_t at = 0; (at = text.find(gap, at)) != text.npos; at += value.size()) text.replace(at, gap.size(), value);
}

inline void Require(bool holds, const char* what) {
  if (holds) return;
  std::fprintf(stderr, "It isn't true that %s.\n", what);
  std::abort();
}

// The sanitizer keeps every call stack that ever allocated, and those through code without frame pointers all differ:
// hundreds of megabytes in ten minutes. ASAN_OPTIONS=malloc_context_size=30 shows them for a finding.
extern "C" const char* __asan_default_options() { return "malloc_context_size=2:quarantine_size_mb=128"; }

extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t maxSize);
extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t maxSize, unsigned seed) {
  static const std::vector<std::string> sound = SoundSteps();
  std::minstd_rand random(seed);
  std::vector<std::string> steps = StepsOf(data, size);
  const unsigned choice = random() % 8;
  if (steps.empty() || choice < 2) {
    steps.insert(steps.begin() + ptrdiff_t(random() % (steps.size() + 1)), sound[random() % sound.size()]);
  } else if (choice == 2) {
    steps.erase(steps.begin() + ptrdiff_t(random() % steps.size()));
  } else {
    std::string& step = steps[random() % steps.size()];
    const size_t length = step.size();
    step.resize(length + 200);
    step.resize(LLVMFuzzerMutate(reinterpret_cast<uint8_t*>(step.data()), length, step.size()));
  }
  std::string script;
  for (const std::string& step : steps) script.append(step).append(StepMark);
  size = std::min(script.size(), maxSize);
  std::memcpy(data, script.data(), size);
  return size;
}
