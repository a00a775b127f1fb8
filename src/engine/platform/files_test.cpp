#include "engine/platform/files.h"

#include <doctest/doctest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

#include "engine/core/log.h"
#include "testing/folder.h"

using namespace engine;

TEST_CASE("files are replaced whole or not at all") {
  TestFolder folder;
  std::string path = folder.Path + "/deep/file", content;
  CHECK(ReadFile(path, content) == FileState::Missing);
  REQUIRE(WriteFile(path, "old"));
  // A disk that is full, in a process of its own since limits can't be lifted again.
  if (fork() == 0) {
    LogCapture log;
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit limit{1000, 1000};
    setrlimit(RLIMIT_FSIZE, &limit);
    _exit(WriteFile(path, std::string(5000, 'x')) || !log.Contains("can't be written"));
  }
  int status = -1;
  wait(&status);
  CHECK(status == 0);
  CHECK(ReadFile(path, content) == FileState::Read);
  CHECK(content == "old");
  CHECK(std::distance(std::filesystem::directory_iterator(folder.Path + "/deep"), {}) == 1);  // nothing is left over

  if (geteuid() == 0) {  // root has played with a user's folder
    constexpr uid_t user = 12345;
    REQUIRE(chown((folder.Path + "/deep").c_str(), user, user) == 0);
    REQUIRE(WriteFile(path, "old"));
    struct stat file{};
    stat(path.c_str(), &file);
    CHECK(file.st_uid == user);
  }

  CHECK(SetFileAside(path) == path + ".damaged1");
  REQUIRE(WriteFile(path, "new"));
  CHECK(SetFileAside(path) == path + ".damaged2");
  CHECK(ReadFile(path + ".damaged1", content) == FileState::Read);
  CHECK(content == "old");
  LogCapture log;
  CHECK(ReadFile(folder.Path, content) == FileState::Unreadable);
}

TEST_CASE("two programs never share a profile") {
  TestFolder folder;
  FolderClaim first(folder.Path + "/profile1");
  CHECK(first);
  CHECK_FALSE(FolderClaim(folder.Path + "/profile1"));
  CHECK(ClaimProfile(folder.Path) == folder.Path + "/profile2");
  first = FolderClaim();
  CHECK(FolderClaim(folder.Path + "/profile1"));
}
