#pragma once
// Files that must survive whatever happens to the program, and the folder they live in.
#include <optional>
#include <string>
#include <string_view>

namespace engine {

// The player's data folder: saves, preferences, keys, caches. Set once at start, before anything reads it.
const std::string& DataFolder();
void SetDataFolder(std::string folder);

// Claims a folder for this process alone; the claim ends with the process, however that ends.
class FolderClaim {
 public:
  FolderClaim() = default;
  explicit FolderClaim(const std::string& folder);  // creates what is missing
  FolderClaim(FolderClaim&& other) noexcept;
  FolderClaim& operator=(FolderClaim&& other) noexcept;
  ~FolderClaim();
  explicit operator bool() const { return m_File >= 0; }  // false: another program has it, or it can't be written

 private:
  int m_File = -1;
};
// The first free one of `root`/profile1, profile2 and so on, so that several programs can run side by side.
std::string ClaimProfile(const std::string& root);

enum class FileState { Missing, Read, Unreadable };
FileState ReadFile(const std::string& path, std::string& content);  // logs why a file is unreadable

// The file holds either its old content or all of the new, also when the program or the machine stops in between.
// False, with a line in the log, when that failed; the old content is still there then. Any thread may call it.
bool WriteFile(const std::string& path, std::string_view content);

// Moves a damaged file out of the way under a name that isn't taken, and returns that; "" when it can't be moved.
std::string SetFileAside(const std::string& path, std::string_view reason = "damaged");
bool DeleteFile(const std::string& path);

}  // namespace engine
