#pragma once
// The surroundings that the program runs in: a machine of its own (host_native.cpp) or a browser (host_web.cpp).
#include <string>

namespace engine {

struct HostFacts {
  bool IsPage = false;
  std::string Platform;           // "linux" or "web"
  std::string System, Agent;      // "Linux" and "Linux 6.1.0"; "Android" and what the browser calls itself
  std::string Locale;             // "ru_RU", or ""
  std::string Address, Referrer;  // of the page
  bool CanVibrate = false;
  bool Forgets = false;  // a browser that deletes what the page keeps once nobody has come for a week
};
const HostFacts& ThisHost();

void Vibrate(int milliseconds);
void KeepScreenOn(bool on);  // also while nobody touches it
bool HasNewerPage();         // the site offers another build by now; only a page can know
void ReloadPage();

// For the engine; the game calls KeepScreenOn, Application::OpenLink and WriteFile.
inline bool ScreenStaysOn = false;  // a wish that the window fulfils; a page does it by itself
bool OpenInBrowser(const std::string& link);
void MakeLasting(const std::string& path);                      // stores for good that a file was written or deleted
bool MoveOver(const std::string& from, const std::string& to);  // in place of the file there; errno says why not

}  // namespace engine
