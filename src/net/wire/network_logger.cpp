/*
 * Puts prefix, level and message together into one line and hands it to the engine's log.
 */
#include "net/wire/network_logger.h"

#include <ctime>

#include "engine/core/log.h"

namespace Drav::Multiplayer::Common {
namespace {

std::string NetworkLine(std::string_view level, std::string_view message) {
  return NetworkLogger::Prefix().append(level).append(message);
}

}  // namespace

std::string NetworkLogger::Prefix() {
  if (!TellsTime) return "[Network] ";
  time_t now = time(nullptr);
  tm local{};
  // Fills the caller's own structure; localtime would return one that all threads share.
  localtime_r(&now, &local);
  // The finished text has 30 characters and a terminator, so 31 of the 40 bytes are used.
  char text[40];
  strftime(text, sizeof text, "[Network %m/%d/%Y %H:%M:%S] ", &local);
  return text;
}

void NetworkLogger::Log(std::string_view message) { engine::LogInfo(NetworkLine("", message)); }
void NetworkLogger::LogDetailed(std::string_view message) { engine::LogInfo(NetworkLine(PrefixDetailed, message)); }
void NetworkLogger::LogWarning(std::string_view message) { engine::LogInfo(NetworkLine(PrefixWRN, message)); }
void NetworkLogger::LogError(std::string_view message) { engine::LogError(NetworkLine(PrefixERR, message)); }

}  // namespace Drav::Multiplayer::Common
