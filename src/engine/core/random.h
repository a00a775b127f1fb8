#pragma once
// Random numbers that can be repeated from a seed.
#include <cstdint>
#include <string>

namespace engine {

class Random {
 public:
  Random();  // seeded from the system
  explicit Random(uint64_t seed) : m_State(seed) {}

  uint64_t Next();
  int Range(int low, int high);  // low <= result < high; low when the range is empty
  float Range(float low, float high) { return low + (high - low) * Value(); }
  float Value();  // 0 to 1, both included
  bool Chance(float probability) { return Value() < probability; }
  std::string Guid();                        // 36 characters, lower case, with hyphens
  template <class C> auto& Pick(C& items) {  // not for empty containers
    return items[size_t(Range(0, int(items.size())))];
  }
  template <class C> void Shuffle(C& items) {
    for (int i = int(items.size()) - 1; i > 0; --i) std::swap(items[size_t(i)], items[size_t(Range(0, i + 1))]);
  }

 private:
  uint64_t m_State;
};

extern Random random;  // the game's shared generator; tests seed it

}  // namespace engine
