#pragma once
// The players whom the operator has banned, from banned.txt in the data folder. Each line begins with a player's id, as
// a report names it, or with an address. The rest of the line is a remark. Both servers read the file again when it has
// changed.
#include <filesystem>
#include <set>
#include <string>

namespace Drav {

class BanList {
 public:
  explicit BanList(const std::string& dataFolder) : m_File(dataFolder + "/banned.txt") {}
  bool Refresh(double now);  // looks at the file now and then (seconds); true when the list has changed
  bool Holds(const std::string& idOrAddress) const { return m_Entries.contains(idOrAddress); }

 private:
  const std::filesystem::path m_File;
  std::filesystem::file_time_type m_ChangedAt{};
  double m_NextLook = 0;
  bool m_IsUnreadable = false;
  std::set<std::string> m_Entries;
};

}  // namespace Drav
