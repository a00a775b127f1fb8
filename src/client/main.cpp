#include <unistd.h>

#include <cstdio>

#include "client/client.h"
#include "engine/core/log.h"
#include "engine/platform/application.h"
#include "engine/platform/options.h"
#include "engine/platform/stop_signals.h"
#include "foundation/game_settings.h"

int main(int count, char** arguments) {
  std::setvbuf(stdout, nullptr, _IOLBF, 0);  // writes each line at once, so that a log file is up to date
  std::string fault = engine::options.Read(count, arguments);
  if (std::string answer = engine::options.Answer(engine::Options::Game, fault); !answer.empty()) {
    std::fputs(answer.c_str(), stdout);
    return 0;
  }
  // In his terminal, a player only reads what is wrong. A file or a pipe gets every line. So does the terminal of a
  // developer with cheats, whose windows answer there.
  if (isatty(STDERR_FILENO) && !Kiv::GameSettings::CheatEnabled()) engine::LowestPrinted = engine::LogLevel::Warning;
  Drav::Client client;
  if (fault.empty()) fault = client.Start();
  if (!fault.empty()) {
    std::fprintf(stderr, "%s\n", fault.c_str());
    return 2;
  }
  StopOnSignals();
  while (!StopRequested && client.Frame()) {
  }
  client.Quit();
  return engine::application.ExitCode();
}
