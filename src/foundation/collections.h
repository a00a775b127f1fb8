#pragma once
// Small operations on containers and enumerations that game code shares.
#include <algorithm>
#include <functional>
#include <map>
#include <vector>

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/scene/scene.h"

namespace Kelto::Utils {

struct CollectionHelper {
  // Calls the action for each element; skips pointers and references to nothing.
  template <class C, class F> static void ForEachSafe(C&& items, F action) {
    for (auto&& item : items) {
      if constexpr (requires { item == nullptr; })
        if (item == nullptr) continue;
      action(item);
    }
  }
  // Calls the action with each element and its index, in reverse order if wanted.
  template <class C, class F> static void ForSmart(C&& items, bool reversed, F action) {
    int count = int(std::size(items));
    for (int i = 0; i < count; ++i) {
      int index = reversed ? count - 1 - i : i;
      action(items[size_t(index)], index);
    }
  }
  template <class C> static void SetActive(const C& objects, bool active) {
    ForEachSafe(objects, [active](const auto& object) { object->SetActive(active); });
  }
  template <class C, class V> static bool Contains(const C& items, const V& value) {
    return std::find(std::begin(items), std::end(items), value) != std::end(items);
  }
  // The first element that fits, or a default one.
  template <class T, class F> static T Find(const std::vector<T>& items, F fits) {
    auto found = std::find_if(items.begin(), items.end(), fits);
    return found == items.end() ? T{} : *found;
  }
  template <class C> static void Shuffle(C& items, engine::Random& random = engine::random) { random.Shuffle(items); }
  template <class C> static void AddRange(C& to, const C& from) {
    for (const auto& item : from) {
      if constexpr (requires { to[item.first] = item.second; })
        to[item.first] = item.second;
      else
        to.insert(item);
    }
  }
  template <class M> static bool CompareKVPs(const M& first, const M& second) {
    if (first.size() != second.size()) return false;
    for (const auto& [key, value] : first) {
      auto other = second.find(key);
      if (other == second.end() || !(other->second == value)) return false;
    }
    return true;
  }
  template <class M> static std::string ToStringSafe(const M& map) {
    if (map.empty()) return "Null or Empty";
    std::string text;
    for (const auto& [key, value] : map) text += fmt::format("Key: {} - Value: {}\n", key, value);
    return text;
  }
};

struct EnumHelper {
  // One of the single bits that are set, each as likely as the others; 0 without any.
  template <class E> static E GetRandomFlag(E flags, engine::Random& random = engine::random) {
    std::vector<E> single;
    for (const engine::EnumName& name : EnumNames(static_cast<E*>(nullptr))) {
      uint32_t bit = uint32_t(name.Value);
      if (bit && !(bit & (bit - 1)) && (bit & uint32_t(flags))) single.push_back(E(name.Value));
    }
    return single.empty() ? E(0) : random.Pick(single);
  }
};

}  // namespace Kelto::Utils

namespace Drav {
using Kelto::Utils::CollectionHelper;
using Kelto::Utils::EnumHelper;
}  // namespace Drav
