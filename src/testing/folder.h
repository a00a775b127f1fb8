#pragma once
#include <string>

// An empty folder for one test. It goes, with all that is in it, when the test ends.
class TestFolder {
 public:
  TestFolder();
  ~TestFolder();
  TestFolder(const TestFolder&) = delete;
  void Clear() const;

  const std::string Path;
};
