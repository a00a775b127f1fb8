#pragma once
// Values by key, in the order in which they came. A worker can read a snapshot while the game changes the values.
// Taking one costs nothing, and the next change then copies only pointers.
#include <atomic>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace Drav::Data {

template <class T> class StoredValues {
 public:
  struct Entry {
    std::shared_ptr<const std::string> Key;
    std::shared_ptr<const T> Value;
  };
  using Snapshot = std::shared_ptr<const std::vector<Entry>>;

  const T* Find(std::string_view key) const {
    auto place = m_Places.find(key);
    return place == m_Places.end() ? nullptr : (*m_Entries)[place->second].Value.get();
  }
  void Set(std::string_view key, T value) {
    auto& entries = Own();
    auto stored = std::make_shared<const T>(std::move(value));
    if (auto place = m_Places.find(key); place != m_Places.end()) {
      entries[place->second].Value = std::move(stored);
      return;
    }
    auto name = std::make_shared<const std::string>(key);
    m_Places.emplace(*name, entries.size());
    entries.push_back({std::move(name), std::move(stored)});
  }
  void Erase(std::string_view key) {
    auto place = m_Places.find(key);
    if (place == m_Places.end()) return;
    size_t index = place->second;
    m_Places.erase(place);
    auto& entries = Own();
    entries.erase(entries.begin() + ptrdiff_t(index));
    for (size_t i = index; i < entries.size(); ++i) m_Places[*entries[i].Key] = i;
  }
  void Clear() {
    m_Places.clear();
    m_Entries = std::make_shared<std::vector<Entry>>();
  }
  bool Empty() const { return m_Entries->empty(); }
  std::vector<std::string> Keys() const {
    std::vector<std::string> keys;
    for (const Entry& entry : *m_Entries) keys.push_back(*entry.Key);
    return keys;
  }
  Snapshot Take() const { return m_Entries; }

 private:
  std::vector<Entry>& Own() {
    if (m_Entries.use_count() > 1) m_Entries = std::make_shared<std::vector<Entry>>(*m_Entries);
    std::atomic_thread_fence(std::memory_order_acquire);  // no worker reads it any more
    return *m_Entries;
  }
  std::shared_ptr<std::vector<Entry>> m_Entries = std::make_shared<std::vector<Entry>>();
  std::unordered_map<std::string_view, size_t> m_Places;
};

}  // namespace Drav::Data
