#pragma once
// Limits a server's log while it exists: only so many lines of one kind, and none that is long or has a line break. So
// strangers can't fill the disk, and can't hide or forge other lines. The log says how many lines were left out.
#include <map>

#include "engine/core/log.h"
#include "net/wire/allowance.h"

namespace Drav {

class LogLimit {
 public:
  using Writer = std::function<void(std::string_view line)>;
  explicit LogLimit(Writer write = WriteToStandardError);

 private:
  struct Kind {
    Multiplayer::Common::Allowance Lines{30, 1.0 / 60};
    size_t LeftOut = 0;
  };
  static void WriteToStandardError(std::string_view line);
  void Take(engine::LogLevel level, std::string_view text);  // the log lets one thread in at a time

  Writer m_Write;
  std::map<std::string, Kind> m_Kinds;  // by their first letters
  engine::LogObserver m_Observer{[this](engine::LogLevel level, std::string_view text) { Take(level, text); }, true};
};

}  // namespace Drav
