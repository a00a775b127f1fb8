#pragma once
// The program as its platform sees it: whether it has the player's attention, how it ends, and what it may open.
#include <string>

#include "engine/core/event.h"

namespace engine {

class Application {
 public:
  // The platform reports these; game code listens. A program in the background still runs, a paused one doesn't.
  Event<bool> OnFocusChanged, OnPauseChanged;
  bool Focused() const { return m_Focused; }
  bool Paused() const { return m_Paused; }
  void SetFocused(bool focused);
  void SetPaused(bool paused);

  Event<> OnFullscreenWanted;  // the owner of the window listens

  // The loop ends after this frame; World::Quit then lets everybody save.
  void Quit(int exitCode = 0);
  bool QuitRequested() const { return m_QuitRequested; }
  int ExitCode() const { return m_ExitCode; }

  const std::string& Version() const;
  // In the system's browser. Links come from outside, so only http and https are opened, and never through a shell.
  bool OpenLink(const std::string& link);
  std::function<bool(const std::string& link)> LinkOpener;  // for tests and for platforms that have their own

 private:
  bool m_Focused = true, m_Paused = false, m_QuitRequested = false;
  int m_ExitCode = 0;
};
extern Application application;

}  // namespace engine
