#include "net/service/version.h"

#include <filesystem>
#include <fstream>

namespace Drav {

int64_t Version() {
  static const int64_t version = [] {
    std::error_code none;  // a page has no such file
    int64_t seconds = 0;
    std::ifstream(std::filesystem::read_symlink("/proc/self/exe", none).parent_path() / "version") >> seconds;
    return seconds;
  }();
  return version;
}

}  // namespace Drav
