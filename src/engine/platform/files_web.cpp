// A page's files lie in memory. web/page/storage.js has claimed a profile and read its files before the game starts,
// and copies each change into the browser's database.
#include <emscripten.h>
#include <unistd.h>

#include <cstdio>

#include "engine/core/log.h"
#include "engine/platform/files.h"
#include "engine/platform/host.h"

// clang-format off
EM_JS(int, PageProfile, (), { return Module.page.storage.profile; });
EM_JS(void, PageKeepFile, (const char* path), { Module.page.storage.keep(UTF8ToString(path)); });
// clang-format on

namespace engine {

std::string ClaimProfile(const std::string& root) { return fmt::format("{}/profile{}", root, PageProfile()); }

void MakeLasting(const std::string& path) { PageKeepFile(path.c_str()); }

// Emscripten's rename() keeps the file that it replaces, and finds it again once the new one is deleted. Nothing can
// come between the two calls.
bool MoveOver(const std::string& from, const std::string& to) {
  unlink(to.c_str());
  return rename(from.c_str(), to.c_str()) == 0;
}

}  // namespace engine
