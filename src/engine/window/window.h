#pragma once
// The program's window: a real one, one that only draws into memory, or none. Everything else asks `display` for its
// size and `input` for the player's hands, and so runs the same with any of the three. In a browser it is the
// page's canvas.
#include <memory>
#include <string>

namespace engine {

enum class WindowMode { Window, Offscreen, None };

struct WindowOptions {
  WindowMode Mode = WindowMode::Window;
  std::string Title = "Kerbside";
  int Width = 1280, Height = 720;
  bool FitsScreen = false;  // on a screen that is too small for this size, the window is smaller
  bool Fullscreen = false;
};

class Window {
 public:
  ~Window();

  // Returns why there is no window, in words for a player; empty on success. A window that was asked for never becomes
  // an invisible one.
  std::string Open(const WindowOptions& options);
  void Close();

  bool HasGraphics() const { return m_Handle != nullptr; }  // OpenGL ES may be called
  WindowMode Mode() const { return m_Mode; }
  bool Hidden() const;  // nobody can see it: the game goes on, without a picture
  bool Poll();          // feeds `input`; false when the player closed the window
  void Present();
  void LimitFrameRate();  // after a frame: sleeps as the frame cap asks for, or until a hidden window hears something

  int HiddenFrameRate = 12;  // in a browser, the page decides

  void SetTitle(const std::string& title);
  void SetFullscreen(bool fullscreen);
  bool Fullscreen() const { return m_Fullscreen; }

 private:
  struct Handle;
  void FollowWishes();

  std::unique_ptr<Handle> m_Handle;
  WindowMode m_Mode = WindowMode::None;
  bool m_Fullscreen = false;
  double m_NextFrame = 0;
};
extern Window window;

}  // namespace engine
