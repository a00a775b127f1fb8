#pragma once
// The names that are taken. Who looks as if he had one of them may not have it either.
#include <algorithm>
#include <functional>
#include <string>
#include <unordered_set>

#include "engine/text/unicode.h"

namespace ChatHost {

class NameBook {
 public:
  void Add(const std::string& name) {
    for (const std::string& look : engine::LooksOf(name)) m_Looks.insert(Hash(look));
  }
  void Remove(const std::string& name) {
    for (const std::string& look : engine::LooksOf(name))
      if (auto found = m_Looks.find(Hash(look)); found != m_Looks.end()) m_Looks.erase(found);
  }
  bool Holds(const std::string& name) const {
    return std::ranges::any_of(engine::LooksOf(name), [&](auto& look) { return m_Looks.contains(Hash(look)); });
  }

 private:
  static constexpr std::hash<std::string> Hash{};
  std::unordered_multiset<size_t> m_Looks;  // two of each name
};

}  // namespace ChatHost
