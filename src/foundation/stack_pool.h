#pragma once
// Stacks that hot code borrows instead of allocating them. For the main thread.
//
//   std::vector<uint8_t>* path;
//   auto borrowed = StackPool<uint8_t>::Get(path);   // given back at the end of the scope
#include <algorithm>
#include <memory>
#include <stdexcept>
#include <vector>

namespace Nox::Utility {

template <class T> class StackPool {
 public:
  using Stack = std::vector<T>;  // its back is the top; unlike a std::stack it keeps its memory when it is emptied
  static constexpr size_t MostKept = 10000;

  static Stack* Get() {  // an empty one, which is the caller's until he releases it
    if (s_Pool.empty()) return new Stack;
    Stack* stack = s_Pool.back().release();
    s_Pool.pop_back();
    return stack;
  }
  [[nodiscard]] static std::unique_ptr<Stack, void (*)(Stack*)> Get(Stack*& value) { return {value = Get(), &Release}; }

  static void Release(Stack* toRelease) {
    if (std::ranges::find(s_Pool, toRelease, &std::unique_ptr<Stack>::get) != s_Pool.end())
      throw std::logic_error("the stack has been released already");
    std::unique_ptr<Stack> stack(toRelease);
    stack->clear();
    if (s_Pool.size() < MostKept) s_Pool.push_back(std::move(stack));
  }
  static size_t FreeCount() { return s_Pool.size(); }

 private:
  static inline std::vector<std::unique_ptr<Stack>> s_Pool;
};

}  // namespace Nox::Utility
