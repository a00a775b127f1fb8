#pragma once
// Stores the chat's documents on a thread of its own, so that nobody's line waits for the database. Changes are
// numbered, and whoever is to be told of a success waits for his number. What can't be written stays, and is tried
// again. Any thread may call.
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
  ~Archive();  // tries all that is left once more

  bool ReadAll(const std::string& collection, const std::function<void(const engine::JsonValue&)>& take);

  // Of several changes under one key only the last is written.
  uint64_t Put(const std::string& collection, std::string_view key, std::string json);
  uint64_t Remove(const std::string& collection, std::string_view key) { return Put(collection, key, ""); }

  uint64_t LastChange() const;
  bool IsStored(uint64_t change) const;  // and all before it
  bool WaitFor(uint64_t change, std::chrono::seconds most) const;
  bool IsFailing() const;
  bool IsTakenOver() const;  // another chat works with the database now, and nothing is written here any more

 private:
  using Changes = std::map<std::pair<std::string, std::string>, std::string>;  // by collection and id; "" removes
  void Run();
  void Write(Changes& changes);  // leaves those that are still to be written
  bool TakesOthers();            // whether the store takes anything at all

  std::shared_ptr<engine::DocumentStore> m_Store;
  std::unique_ptr<engine::StoreLease> m_Lease;  // of one that other machines reach, too
  mutable std::mutex m_Mutex;
  mutable std::condition_variable m_Changed, m_Written;
  Changes m_Pending;
  uint64_t m_Last = 0, m_Stored = 0;
  bool m_IsFailing = false, m_IsTakenOver = false, m_Ends = false;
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
