#include "testing/folder.h"

#include <stdlib.h>

#include <filesystem>

static std::string MakeFolder() {
  std::string path = std::filesystem::temp_directory_path() / "kerbside-test-XXXXXX";
  if (!mkdtemp(path.data())) throw std::system_error(errno, std::generic_category(), "can't make " + path);
  return path;
}

static void Remove(const std::string& path) {
  std::error_code error;
  do std::filesystem::remove_all(path, error);  // a worker may be writing or taking a file away just now
  while (error == std::errc::no_such_file_or_directory || error == std::errc::directory_not_empty);
}

TestFolder::TestFolder() : Path(MakeFolder()) {}
TestFolder::~TestFolder() { Remove(Path); }

void TestFolder::Clear() const {
  Remove(Path);
  std::filesystem::create_directory(Path);
}
