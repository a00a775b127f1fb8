#pragma once
// For tests of debug windows: reads a window's labels and presses its buttons, without a screen.
#include "engine/scene/debug_window.h"

namespace engine {

class DebugGuiProbe final : public DebugGui {
 public:
  // Draws the window with this button or toggle pressed, then again; gives the labels of the second time, one a line.
  // A window that has placed itself says so first.
  static std::string Press(IDebugWindow& window, std::string_view control = "") {
    DebugGuiProbe pressing(control), looking("");
    window.DrawDebug(pressing);
    window.DrawDebug(looking);
    return pressing.m_Moves + looking.m_Labels;
  }

 private:
  explicit DebugGuiProbe(std::string_view pressed) : m_Pressed(pressed) {}
  void Label(std::string_view text) override { m_Labels.append(text) += '\n'; }
  bool Button(const char* label) override { return label == m_Pressed; }
  bool Toggle(const char* label, bool value) override { return value != (label == m_Pressed); }
  float Slider(const char*, float value, float, float) override { return value; }
  bool TextField(const char*, std::string&) override { return false; }
  void SameLine() override {}
  void Space() override {}
  void BeginScroll(float) override {}
  void EndScroll() override {}
  void MoveTo(Vec2 corner) override { m_Moves += fmt::format("(moved to {}, {})\n", corner.x, corner.y); }

  std::string_view m_Pressed;
  std::string m_Labels, m_Moves;
};

}  // namespace engine
