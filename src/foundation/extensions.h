#pragma once
// Short operations on numbers, texts, scene objects and enumerations. ToNumberString writes numbers for players.
#include <charconv>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/scene.h"

namespace Drav {

enum class MatchingMode : int32_t { Exact = 0, Contain = 1, StartWith = 2, EndWith = 3 };
ENUM(MatchingMode, Exact, Contain, StartWith, EndWith)

struct IntExtensions {
  static std::string ToNumberString(int64_t value);  // "1 234 567"
};
struct FloatExtensions {
  static std::string ToShortString(float value);  // at most two decimals: "1234.5"
};

struct StringExtension {
  static bool IsMatching(std::string_view a, std::string_view b, MatchingMode mode, bool ignoreCase = true);
  // Any of them; `indexMatching` is the first that fits, or -1.
  static bool IsMatching(std::string_view a, const std::vector<std::string>& b, MatchingMode mode,
                         int* indexMatching = nullptr, bool ignoreCase = true);
  // When the text is one of the variants, replaces every variant that occurs in it. Other texts stay as they are.
  static std::string Replace(std::string s, const std::vector<std::string>& variants, std::string_view on);
  static bool ContainsDigits(std::string_view input);
};

struct ScenodeExtension {  // nothing happens to an object that is gone
  static void Enable(engine::SceneObject* object) { Set(object, true); }
  static void Disable(engine::SceneObject* object) { Set(object, false); }
  static void Enable(engine::Ref<engine::SceneObject> object) { Set(object.get(), true); }
  static void Disable(engine::Ref<engine::SceneObject> object) { Set(object.get(), false); }
  static void Enable(const std::vector<engine::Ref<engine::SceneObject>>& objects) { Set(objects, true); }
  static void Disable(const std::vector<engine::Ref<engine::SceneObject>>& objects) { Set(objects, false); }
  static void Toggle(engine::SceneObject* object) {
    if (object) object->SetActive(!object->ActiveSelf());
  }

 private:
  static void Set(engine::SceneObject* object, bool active) {
    if (object) object->SetActive(active);
  }
  static void Set(const std::vector<engine::Ref<engine::SceneObject>>& objects, bool active) {
    for (const auto& object : objects) Set(object.get(), active);
  }
};

struct ExtensionHelpers {
  // The nearest object above that has such a component; the object itself doesn't count.
  template <class T> static engine::SceneObject* GetFirstParentWithComponent(const engine::SceneObject& object) {
    for (auto* parent = object.Parent(); parent; parent = parent->Parent())
      if (parent->Get<T>()) return parent;
    return nullptr;
  }
};

struct EnumExtension {
  template <class E> static std::vector<E> ToArray() {  // by their numbers, taken as unsigned
    std::vector<E> all;
    for (const engine::EnumName& name : EnumNames(static_cast<E*>(nullptr))) all.push_back(E(name.Value));
    std::stable_sort(all.begin(), all.end(), [](E a, E b) { return uint64_t(a) < uint64_t(b); });
    return all;
  }
  template <class E> static int GetIndex(E value) {
    auto all = ToArray<E>();
    auto found = std::find(all.begin(), all.end(), value);
    return found == all.end() ? -1 : int(found - all.begin());
  }
  template <class E> static bool TryParse(std::string_view text, E& value) {  // a name, or any number
    auto parsed = engine::ParseEnum<E>(text);
    std::underlying_type_t<E> number;
    if (auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
        error == std::errc() && end == text.data() + text.size())
      parsed = E(number);
    value = parsed.value_or(E{});
    return parsed.has_value();
  }
};

struct DictonaryExtension {
  // A key that is there already throws std::invalid_argument; those before it stay.
  template <class Map, class Keys>
  static void AddRange(Map& dictionary, const Keys& keys, const typename Map::mapped_type& value) {
    for (const auto& key : keys)
      if (!dictionary.emplace(key, value).second) throw std::invalid_argument("the key is in the dictionary already");
  }
};

// An object that has no business on the server takes itself out of the scene there.
struct NetworkExtension {
  static void LogNotInitializedOnServer(engine::Component* sender) {
    if (sender) sender->Object().SetActive(false);
  }
};

}  // namespace Drav
