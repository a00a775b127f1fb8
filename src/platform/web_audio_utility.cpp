#include "platform/web_audio_utility.h"

#include <fmt/format.h>

#include <algorithm>
#include <filesystem>

#include "engine/text/unicode.h"

namespace Web::Audio {

constexpr std::string_view SUPPORTED_TESSEL_AUDIO_EXTENSIONS[] = {".mp3", ".wav", ".ogg", ".aiff", ".au", ".flac",
                                                                  ".m4a", ".mid", ".mod", ".s3m",  ".it", ".xm",
                                                                  ".aac", ".mp2", ".mp1", ".wma"};

// The keywords of the language that "public enum" belongs to.
// clang-format off
constexpr std::string_view LANGUAGE_KEYWORDS[] = {
    "abstract", "as", "base", "bool", "break", "byte", "case", "catch", "char", "checked", "class", "const",
    "continue", "decimal", "default", "delegate", "do", "double", "else", "enum", "event", "explicit", "extern",
    "false", "finally", "fixed", "float", "for", "foreach", "goto", "if", "implicit", "in", "int", "interface",
    "internal", "is", "lock", "long", "namespace", "new", "null", "object", "operator", "out", "override", "params",
    "private", "protected", "public", "readonly", "ref", "return", "sbyte", "sealed", "short", "sizeof",
    "stackalloc", "static", "string", "struct", "switch", "this", "throw", "true", "try", "typeof", "uint", "ulong",
    "unchecked", "unsafe", "ushort", "using", "virtual", "void", "volatile", "while"};
// clang-format on

std::vector<std::string> Utility::GetAudioFilesFrom(const std::string& folderPath) {
  std::vector<std::string> files;
  if (!std::filesystem::is_directory(folderPath)) return files;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folderPath)) {
    std::string extension = engine::ToLower(entry.path().extension().string());
    if (entry.is_regular_file() && std::ranges::count(SUPPORTED_TESSEL_AUDIO_EXTENSIONS, extension))
      files.push_back(entry.path().lexically_relative(folderPath).generic_string());
  }
  std::ranges::sort(files);
  return files;
}

bool Utility::IsLanguageKeyword(std::string_view name) { return std::ranges::count(LANGUAGE_KEYWORDS, name) > 0; }

std::string Utility::CleanEnumName(std::string originalName, const std::vector<std::pair<char, char>>& replaceRules) {
  for (auto [from, to] : replaceRules) std::ranges::replace(originalName, from, to);
  std::erase_if(originalName, [](uint8_t c) { return c > 127 || !(std::isalnum(c) || c == '_'); });
  bool forbidden = (!originalName.empty() && std::isdigit(originalName[0])) || IsLanguageKeyword(originalName);
  return forbidden ? "_" + originalName : originalName;
}

std::string Utility::CreateEnumFromStrings(const std::vector<std::string>& stringCollection,
                                           std::string_view enumName) {
  std::string source =
      fmt::format("//Automatically generated\n//Do not use as fields in the inspector\npublic enum {}\n{{\n", enumName);
  for (const std::string& name : stringCollection) source += "    " + name + ",\n";
  return source + "}\n";
}

}  // namespace Web::Audio
