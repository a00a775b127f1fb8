#pragma once
// For developers who fill the page's sound database: lists sound files, and turns their names into an enumeration. The
// game itself calls none of it.
#include <string>
#include <string_view>
#include <vector>

namespace Web::Audio {

struct Utility {
  // Also those of subfolders, by their paths within the folder, sorted. None when there is no such folder.
  static std::vector<std::string> GetAudioFilesFrom(const std::string& folderPath);
  // Replaces characters by the rules, in their order; drops what a name can't hold; and puts "_" before a digit or a
  // keyword.
  static std::string CleanEnumName(std::string originalName,
                                   const std::vector<std::pair<char, char>>& replaceRules = {});
  static bool IsLanguageKeyword(std::string_view name);
  static std::string CreateEnumFromStrings(const std::vector<std::string>& stringCollection, std::string_view enumName);
};

}  // namespace Web::Audio
