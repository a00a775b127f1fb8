#pragma once
// The names of players and gangs: which are taken, and which look like somebody else's.
#include <algorithm>
#include <functional>
#include <string>
#include <unordered_set>

#include "engine/text/unicode.h"

namespace ChatHost {

// The names that are taken. A name that looks like one of them is taken, too.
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
  std::unordered_multiset<size_t> m_Looks;  // each name adds two, which may be equal
};

bool LooksLikeAdmin(const std::string& name);  // of a player, a gang or its tag

// A game may decorate its player's name: with his gang's tag, the mark of premium players and a colour. Gives the
// decorated name if it shows the player's own name and no more, else the plain one.
std::string ShownName(const std::string& name, const std::string& gangTag, const std::string& decorated);

}  // namespace ChatHost
