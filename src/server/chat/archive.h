#pragma once
// Writes the chat's documents into the database, on a thread of its own, so that players don't wait for it. Each
// change has a number, and a player is told of his success once all changes up to that number are stored. Waiting
// changes are written in any order, and tried again if they fail. Any thread may call.
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>
#include <thread>

#include "engine/core/log.h"
#include "engine/store/lease.h"
#include "engine/types/document.h"

namespace ChatHost {

class Archive {
 public:
  explicit Archive(std::shared_ptr<engine::DocumentStore> store, std::unique_ptr<engine::StoreLease> lease = {});
  ~Archive();  // tries once more to write what is left

  bool ReadAll(const std::string& collection, const std::function<void(const engine::JsonValue&)>& take);

  // Both return the number of the change. If a document changes again before it is written, only the last change is
  // written.
  uint64_t Put(const std::string& collection, std::string_view key, std::string json);
  uint64_t Remove(const std::string& collection, std::string_view key) { return Put(collection, key, ""); }

  uint64_t LastChange() const { return m_Last; }
  bool IsStored(uint64_t change) const { return m_Stored >= change; }  // and all before it
  bool WaitFor(uint64_t change, std::chrono::seconds most) const;
  bool IsFailing() const { return m_IsFailing; }
  bool IsTakenOver() const { return m_IsTakenOver; }  // another chat has the database now, and this one writes no more

 private:
  using Changes = std::map<std::pair<std::string, std::string>, std::string>;  // by collection and id; "" removes
  void Run();
  void Write(Changes& changes);  // removes them once they are stored
  engine::StoreStatus Write(const Changes::value_type& change);
  bool AcceptsDocuments();

  std::shared_ptr<engine::DocumentStore> m_Store;
  std::unique_ptr<engine::StoreLease> m_Lease;  // keeps other chats out; none for a file, which only this machine has
  mutable std::mutex m_Mutex;
  mutable std::condition_variable m_Changed, m_Written;
  Changes m_Pending;
  std::atomic<uint64_t> m_Last = 0, m_Stored = 0;
  std::atomic<bool> m_IsFailing = false, m_IsTakenOver = false;
  bool m_Ends = false;
  std::thread m_Thread{[this] { Run(); }};
};

// False: the database can't be read, or a document has another form.
template <class Record, class Take> bool ReadRecords(Archive& archive, const std::string& collection, Take take) {
  bool isSound = true;
  const bool isRead = archive.ReadAll(collection, [&](const engine::JsonValue& document) {
    Record record;
    if (engine::FromJson(record, document, engine::PlainFormat)) return void(take(std::move(record)));
    engine::LogError("chat: the document {} has another form", document["_id"].AsString());
    isSound = false;
  });
  return isRead && isSound;
}

}  // namespace ChatHost
