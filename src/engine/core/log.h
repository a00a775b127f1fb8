#pragma once
// The log. Lines go to standard error, or to an observer: a file, a test, a window. Any thread may write.
#include <fmt/core.h>

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

enum class LogLevel { Info, Warning, Error };
inline LogLevel LowestPrinted = LogLevel::Info;  // only observers get the lines below this level

void Log(LogLevel level, std::string_view text);
void Log(LogLevel level, fmt::string_view format, fmt::format_args arguments);

inline void LogInfo(std::string_view text) { Log(LogLevel::Info, text); }
inline void LogWarning(std::string_view text) { Log(LogLevel::Warning, text); }
inline void LogError(std::string_view text) { Log(LogLevel::Error, text); }
template <class First, class... A> void LogInfo(fmt::format_string<First, A...> format, First&& first, A&&... rest) {
  Log(LogLevel::Info, format, fmt::make_format_args(first, rest...));
}
template <class First, class... A> void LogWarning(fmt::format_string<First, A...> format, First&& first, A&&... rest) {
  Log(LogLevel::Warning, format, fmt::make_format_args(first, rest...));
}
template <class First, class... A> void LogError(fmt::format_string<First, A...> format, First&& first, A&&... rest) {
  Log(LogLevel::Error, format, fmt::make_format_args(first, rest...));
}

// Returns the line to print for `text`. A part of that may come from a stranger, and terminals obey control characters.
// So each of them becomes a blank. That includes line breaks, which could forge another line.
std::string PrintedLine(LogLevel level, std::string_view text);

// The text of the exception that is being handled.
std::string CurrentError();

// Sees every line while it lives. `exclusive` keeps the lines from standard error.
class LogObserver {
 public:
  using Function = std::function<void(LogLevel, std::string_view)>;
  explicit LogObserver(Function function, bool exclusive = false);
  ~LogObserver();
  LogObserver(const LogObserver&) = delete;

 private:
  friend void Log(LogLevel, std::string_view);
  Function m_Function;
  bool m_Exclusive;
};

// For tests: keeps what is logged, and keeps it from standard error.
class LogCapture {
 public:
  std::vector<std::string> Lines;
  bool Contains(std::string_view text) const;
  int Count(LogLevel level) const { return m_Counts[int(level)]; }

 private:
  int m_Counts[3] = {};
  LogObserver m_Observer{[this](LogLevel level, std::string_view text) {
                           ++m_Counts[int(level)];
                           Lines.emplace_back(text);
                         },
                         true};
};

}  // namespace engine
