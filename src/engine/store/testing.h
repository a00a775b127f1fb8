#pragma once
// For tests and fuzzers: documents in memory, on a disk that can be made to fail.
#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>

#include "engine/store/document_store.h"

namespace engine {

class MemoryStore final : public DocumentStore {
 public:
  using Text = const std::string&;
  std::atomic<bool> IsFull{false}, IsOverQuota{false};  // the latter still removes
  std::atomic<int> Writes{0}, FailedWrites{0};
  std::string Refused;  // no document with this text is taken
  bool IsRefusedOnlyOnce = false;

  StoreStatus Open(Text, const std::vector<std::string>&) override { return StoreStatus::Ok; }
  StoreStatus Find(Text collection, Text key, Text value, JsonValue& document) override {
    std::lock_guard lock(m_Mutex);
    auto found = Place(collection, key, value);
    if (found == m_Documents[collection].end()) return StoreStatus::NotFound;
    document = found->second;
    return StoreStatus::Ok;
  }
  StoreStatus Insert(Text collection, JsonValue& document) override {
    if (Refuses(document)) return StoreStatus::Failed;
    if (!document["_id"].IsString()) document.Set("_id", NewDocumentId());
    return Write([&] { return m_Documents[collection].emplace(document["_id"].AsString(), document).second; });
  }
  StoreStatus Replace(Text collection, Text key, Text value, const JsonValue& document) override {
    if (Refuses(document)) return StoreStatus::Failed;
    return Write([&] {
      auto found = Place(collection, key, value);
      if (found != m_Documents[collection].end()) found->second = document;
      return found != m_Documents[collection].end();
    });
  }
  StoreStatus Remove(Text collection, Text key, Text value) override {
    return Write([&] {
      auto found = Place(collection, key, value);
      return found != m_Documents[collection].end() && m_Documents[collection].extract(found);
    });
  }
  StoreStatus ReadAll(Text collection, const std::function<void(const JsonValue&)>& take) override {
    std::lock_guard lock(m_Mutex);
    for (auto& [id, document] : m_Documents[collection]) take(document);
    return StoreStatus::Ok;
  }

 private:
  using Collection = std::map<std::string, JsonValue>;  // by id
  Collection::iterator Place(Text name, Text key, Text value) {
    Collection& collection = m_Documents[name];
    if (key == "_id") return collection.find(value);
    return std::ranges::find_if(collection, [&](auto& entry) { return entry.second[key].AsString() == value; });
  }
  bool Refuses(const JsonValue& document) {
    if (IsOverQuota) return ++FailedWrites;
    const bool isRefused = !Refused.empty() && WriteJson(document).find(Refused) != std::string::npos;
    if (isRefused && IsRefusedOnlyOnce) Refused.clear();
    return isRefused;
  }
  template <class F> StoreStatus Write(F change) {
    std::lock_guard lock(m_Mutex);
    if (IsFull) {
      ++FailedWrites;
      return StoreStatus::Unavailable;
    }
    if (!change()) return StoreStatus::NotFound;
    ++Writes;
    return StoreStatus::Ok;
  }

  std::mutex m_Mutex;
  std::map<std::string, Collection> m_Documents;
};

}  // namespace engine
