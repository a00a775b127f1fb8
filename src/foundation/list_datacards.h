/*
 * Searches a list of references one by one, so of several elements with the same key the first is
 * found; empty references are tolerated, skipped by Find and logged by ForEach.
 */
#pragma once
// The elements of a configuration asset, found by their key. Subclasses say how an element compares with a key.
#include <string>
#include <vector>

#include "engine/scene/scene.h"

namespace Kelto::Utils {

template <class T, class TKey> class ListDatacards {
 public:
  virtual ~ListDatacards() = default;
  const std::vector<engine::Ref<T>>& Objects() const { return _objects; }
  T* Find(const TKey& id, int* index = nullptr) const {
    // Set before the search, so that a miss leaves -1 and not the caller's old value.
    if (index) *index = -1;
    for (size_t i = 0; i < _objects.size(); ++i) {
      // The null test must come first, because Compare takes a reference to a real element.
      if (!_objects[i] || !Compare(*_objects[i], id)) continue;
      if (index) *index = int(i);
      return _objects[i].get();
    }
    return nullptr;
  }
  template <class F> void ForEach(F action) const {
    for (size_t i = 0; i < _objects.size(); ++i) {
      if (_objects[i])
        action(*_objects[i]);
      else
        engine::LogError("Error ForEach List Datacards!!! Null Ref index ({}) - Name: {}", i, ListName());
    }
  }

 protected:
  virtual bool Compare(const T& obj, const TKey& key) const = 0;
  // The class is polymorphic, so typeid names the subclass here, not this template.
  virtual std::string ListName() const { return typeid(*this).name(); }
  std::vector<engine::Ref<T>> _objects;
};

}  // namespace Kelto::Utils

namespace Drav {
using Kelto::Utils::ListDatacards;
}
