#pragma once
// Marks a name by which code asks for content: content.New("phone_menu/frame"_inContent). content_check reports a
// name that no file defines. It may be that of a template, asset, label, picture, sound or recipe, or a file's path.
#include <algorithm>
#include <cstddef>
#include <utility>

namespace engine {

class NameInContent {
 public:
  explicit NameInContent(const char* text) : Text(text), Next(std::exchange(s_Last, this)) {}
  static const NameInContent* Last() { return s_Last; }
  const char* const Text;
  const NameInContent* const Next;  // none after the last one

 private:
  static inline const NameInContent* s_Last = nullptr;
};

template <size_t Size> struct Letters {
  consteval Letters(const char (&text)[Size]) { std::ranges::copy(text, Text); }
  char Text[Size];
};
template <Letters Name> struct Marked {
  static inline const NameInContent s_Name{Name.Text};  // made when the program starts, even if that code never runs
};

}  // namespace engine

template <engine::Letters Name> constexpr const char* operator""_inContent() {
  static_cast<void>(&engine::Marked<Name>::s_Name);
  return Name.Text;
}
