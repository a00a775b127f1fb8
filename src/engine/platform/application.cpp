#include "engine/platform/application.h"

#include <algorithm>
#include <utility>

#include "engine/core/log.h"
#include "engine/platform/host.h"

namespace engine {

Application application;

void Application::SetFocused(bool focused) {
  if (std::exchange(m_Focused, focused) != focused) OnFocusChanged(focused);
}
void Application::SetPaused(bool paused) {
  if (std::exchange(m_Paused, paused) != paused) OnPauseChanged(paused);
}
void Application::Quit(int exitCode) {
  m_QuitRequested = true;
  m_ExitCode = exitCode;
}

const std::string& Application::Version() const {
  static const std::string version = "0.1";
  return version;
}

bool Application::OpenLink(const std::string& link) {
  bool web = link.starts_with("https://") || link.starts_with("http://");
  bool clean = std::ranges::none_of(link, [](char c) { return uint8_t(c) <= ' ' || c == 127; });
  if (!web || !clean) {
    LogWarning("this is no web address: '{}'", link);
    return false;
  }
  if (LinkOpener ? LinkOpener(link) : OpenInBrowser(link)) return true;
  LogWarning("no browser opens '{}'", link);
  return false;
}

}  // namespace engine
