#pragma once
// Static state that outlives a scene names the function that resets it. A test's fixture calls all these functions:
//   static const engine::AtReset s_AtReset{&Adverts::Reset};
#include <vector>

namespace engine {

class AtReset {
 public:
  explicit AtReset(void (*reset)()) { All().push_back(reset); }
  static void CallAll() {
    for (auto* reset : All()) reset();
  }

 private:
  static std::vector<void (*)()>& All() {
    static std::vector<void (*)()> resets;
    return resets;
  }
};

}  // namespace engine
