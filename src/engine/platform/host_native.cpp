#include <spawn.h>
#include <sys/utsname.h>
#include <sys/wait.h>

#include <cstdlib>
#include <thread>

#include "engine/platform/host.h"

extern char** environ;

namespace engine {

const HostFacts& ThisHost() {
  static const HostFacts facts = [] {
    utsname system{};
    uname(&system);
    const char* locale = std::getenv("LC_ALL");
    if (!locale || !*locale) locale = std::getenv("LANG");
    return HostFacts{.Platform = "linux",
                     .System = system.sysname,
                     .Agent = std::string(system.sysname) + " " + system.release,
                     .Locale = locale ? locale : ""};
  }();
  return facts;
}

void Vibrate(int) {}
void KeepScreenOn(bool on) { ScreenStaysOn = on; }

bool HasNewerPage() { return false; }
void ReloadPage() {}

bool OpenInBrowser(const std::string& link) {
  std::string program = "xdg-open", address = link;
  char* arguments[] = {program.data(), address.data(), nullptr};
  pid_t process;
  if (posix_spawnp(&process, program.c_str(), nullptr, nullptr, arguments, environ) != 0) return false;
  std::thread([process] { waitpid(process, nullptr, 0); }).detach();
  return true;
}

}  // namespace engine
