#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <utility>

#include "engine/core/log.h"
#include "engine/platform/files.h"
#include "engine/platform/host.h"

namespace engine {

FolderClaim::FolderClaim(const std::string& folder) {
  std::error_code error;
  std::filesystem::create_directories(folder, error);
  m_File = open((folder + "/claim").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  if (m_File < 0) {
    LogError("The folder {} can't be used: {}", folder, error ? error.message() : std::strerror(errno));
  } else if (flock(m_File, LOCK_EX | LOCK_NB) != 0) {
    close(m_File);
    m_File = -1;
  }
}
FolderClaim::FolderClaim(FolderClaim&& other) noexcept : m_File(std::exchange(other.m_File, -1)) {}
FolderClaim& FolderClaim::operator=(FolderClaim&& other) noexcept {
  std::swap(m_File, other.m_File);
  return *this;
}
FolderClaim::~FolderClaim() {
  if (m_File >= 0) close(m_File);
}

std::string ClaimProfile(const std::string& root) {
  static FolderClaim s_Claim;
  for (int number = 1; number <= 64; ++number) {
    std::string folder = fmt::format("{}/profile{}", root, number);
    if (FolderClaim claim(folder); claim) {
      s_Claim = std::move(claim);
      return folder;
    }
    if (access((folder + "/claim").c_str(), W_OK) != 0) break;  // it isn't taken: nobody can write here
  }
  return {};
}

// The content is on the disk already; the folder's list of names must get there too.
void MakeLasting(const std::string& path) {
  std::filesystem::path folder = std::filesystem::path(path).parent_path();
  int list = open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (list < 0) return;
  fsync(list);
  close(list);
}

bool MoveOver(const std::string& from, const std::string& to) { return rename(from.c_str(), to.c_str()) == 0; }

}  // namespace engine
