#pragma once
// Windows for developers. A component that implements IDebugWindow has one while they are switched on (F10 in the
// client). This header needs no library, so components of any folder can have a window, also those that the server
// links.
#include <fmt/core.h>

#include <string>
#include <string_view>
#include <vector>

#include "engine/math/vector.h"

namespace engine {

class DebugGui {  // what a window holds, from top to bottom
 public:
  virtual ~DebugGui() = default;
  virtual void Label(std::string_view text) = 0;
  template <class First, class... A> void Label(fmt::format_string<First, A...> format, First&& first, A&&... rest) {
    Label(fmt::format(format, std::forward<First>(first), std::forward<A>(rest)...));
  }
  virtual bool Button(const char* label) = 0;  // true: pressed now
  virtual bool Toggle(const char* label, bool value) = 0;
  virtual float Slider(const char* label, float value, float min, float max) = 0;
  virtual bool TextField(const char* label, std::string& value) = 0;  // true: edited
  virtual void SameLine() = 0;
  virtual void Space() = 0;
  virtual void BeginScroll(float height) = 0;
  virtual void EndScroll() = 0;
  virtual void MoveTo(Vec2 corner) {}  // the window, in pixels from the top left; it may be dragged away again
};

class IDebugWindow {
 public:
  virtual ~IDebugWindow() = default;
  virtual std::string DebugTitle() const = 0;
  virtual void DrawDebug(DebugGui& gui) = 0;
};

// Lines in the world that fade out by themselves.
struct DebugLine {
  Vec3 From, To;
  engine::Color Color;
  double Until = 0;  // game time
};
struct DebugLines {
  static inline std::vector<DebugLine> All;
  static void Add(const Vec3& from, const Vec3& to, const Color& color, double until) {
    if (All.size() < 100000) All.push_back({from, to, color, until});
  }
};

}  // namespace engine
