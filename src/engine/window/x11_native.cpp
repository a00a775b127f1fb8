// An X server may go away, or take the player's keys, and the window's library notices neither.
#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <thread>

#define SDL_DISABLE_IMMINTRIN_H
#define SDL_DISABLE_MMINTRIN_H
#define SDL_DISABLE_XMMINTRIN_H
#define SDL_DISABLE_EMMINTRIN_H
#define SDL_DISABLE_PMMINTRIN_H
#include <SDL2/SDL.h>
#include <SDL2/SDL_syswm.h>

namespace engine {

static std::atomic<bool> s_IsClosing;

void ClosesItself() { s_IsClosing = true; }

// When an X server ends while a picture is on its way to it, the graphics driver may wait for it for ever, and no
// signal gets through. So a thread watches the connection, and ends the program.
void EndWithDisplay(SDL_Window& window) {
  s_IsClosing = false;
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (!SDL_GetWindowWMInfo(&window, &info) || info.subsystem != SDL_SYSWM_X11) return;
  std::thread([connection = ConnectionNumber(info.info.x11.display)] {
    pollfd end{connection, 0, 0};
    while (poll(&end, 1, -1) < 0) {
    }
    if (s_IsClosing) return;
    std::fputs("The display has gone, and the game ends with it.\n", stderr);
    sleep(2);  // mostly the window's library ends the program by itself
    _exit(1);
  }).detach();
}

// GNOME's overview takes the player's keys, and tells X11 programs neither of that nor of the keys that he lets go of
// there. But the server knows when none is down.
void LetGoOfLostKeys(SDL_Window& window) {
  int count = 0;
  const Uint8* held = SDL_GetKeyboardState(&count);
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (std::find(held, held + count, SDL_PRESSED) == held + count || !SDL_GetWindowWMInfo(&window, &info) ||
      info.subsystem != SDL_SYSWM_X11)
    return;
  char keys[32];
  XQueryKeymap(info.info.x11.display, keys);
  if (std::ranges::count(keys, 0) == std::size(keys)) SDL_ResetKeyboard();
}

}  // namespace engine
