#pragma once
// The settings that a program is started with. The table in options.cpp lists them all; a value comes from the command
// line (--port 7777), else from a variable (KERBSIDE_PORT=7777), else from config.json in the data folder
// ({"port": 7777}), else from the table.
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

class Options {
 public:
  // Returns a text for the user that says what is wrong; "" when all is well. Sets the data folder.
  std::string Read(const std::vector<std::string>& arguments);
  std::string Read(int count, char** arguments) { return Read({arguments + 1, arguments + count}); }

  // Names that the table lacks are faults of the program.
  const std::string& Text(std::string_view name) const;
  int Number(std::string_view name) const;
  bool Flag(std::string_view name) const;
  bool Given(std::string_view name) const;  // somebody set it
  void Set(std::string_view name, std::string value);

  // Returns the text that a program prints instead of running, for --help or --tell; else "". The programs share a file
  // of settings, so each ignores the settings of the others, and leaves them out of its help.
  enum Program { Game = 1, Server = 2, Chat = 4 };
  std::string Answer(Program program, std::string_view fault) const;  // what Read said

 private:
  static std::string Help(Program program);
  std::string ReadArguments(const std::vector<std::string>& arguments);
  std::string ReadConfiguration(const std::string& path);
  std::map<std::string, std::string, std::less<>> m_Values;
};
extern Options options;

}  // namespace engine
