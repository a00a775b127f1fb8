#ifndef NDEBUG
#include <dlfcn.h>
#include <execinfo.h>
#include <unistd.h>

#include <cstdlib>

#include "engine/core/expect.h"
#include "engine/core/log.h"

namespace engine {

// Functions and lines, as the toolchain's own program reads them out of the running one.
static void PrintCallers() {
  void* calls[32];
  std::string command = fmt::format("addr2line -Cfpie /proc/{}/exe >&2", getpid());
  Dl_info self, caller;
  dladdr(reinterpret_cast<void*>(&PrintCallers), &self);
  for (int i = 0, count = backtrace(calls, 32); i < count; ++i)
    if (dladdr(calls[i], &caller) && caller.dli_fbase == self.dli_fbase)
      command += fmt::format(" {:#x}", uintptr_t(calls[i]) - uintptr_t(self.dli_fbase) - 1);
  if (std::system(command.c_str()) != 0) LogError("Without addr2line the calls can't be named.");
}

void StopAtMistake(const char* text, const char* detail) {
  LogError("A mistake in the program: {}{}. It was called by", text, detail);
  PrintCallers();
  std::abort();
}

void ExpectMainThread(const char* what) {
  if (!OnMainThread()) StopAtMistake(what, " belongs to the main thread, and was made on another");
}

}  // namespace engine
#endif
