/*
 * Collects changes to documents in a map and lets one background thread write them in batches. Put
 * replaces a waiting change of the same document and hands out a rising number; Run takes the
 * whole map, writes it without holding the lock, and then raises m_Stored to the last number it
 * took. A failed batch goes back into the map and is tried again. If the lease can't be renewed,
 * the thread ends for good and nothing more is written.
 */
#include "server/chat/archive.h"

#include <utility>

#include "engine/core/log.h"
#include "engine/net/token.h"

namespace ChatHost {

using engine::StoreStatus;

// m_Thread is the last member of the class, so Run starts when the mutex, the map and the flags
// already exist. Keep it last.
Archive::Archive(std::shared_ptr<engine::DocumentStore> store, std::unique_ptr<engine::StoreLease> lease)
    : m_Store(std::move(store)), m_Lease(std::move(lease)) {}

Archive::~Archive() {
  {
    // Set under the lock, or Run could test m_Ends, miss the signal and then sleep, and join would
    // wait for it.
    std::lock_guard lock(m_Mutex);
    m_Ends = true;
  }
  m_Changed.notify_one();
  m_Thread.join();
  // The thread has ended, so m_Pending needs no lock here. Write empties it on success, and what
  // remains is counted as lost.
  if (!m_IsTakenOver) Write(m_Pending);
  if (!m_Pending.empty()) engine::LogError("chat: {} changes couldn't be stored, and are lost", m_Pending.size());
}

bool Archive::ReadAll(const std::string& collection, const std::function<void(const engine::JsonValue&)>& take) {
  return m_Store->Open(collection, {}) == StoreStatus::Ok && m_Store->ReadAll(collection, take) == StoreStatus::Ok;
}

uint64_t Archive::Put(const std::string& collection, std::string_view key, std::string json) {
  constexpr size_t idLength = 24;
  // The document's id is the start of the key's fingerprint, so the same key leads to the same
  // document.
  std::string id = engine::Fingerprint(key).substr(0, idLength);
  std::lock_guard lock(m_Mutex);
  m_Pending.insert_or_assign({collection, std::move(id)}, std::move(json));
  m_Changed.notify_one();
  return ++m_Last;
}

bool Archive::WaitFor(uint64_t change, std::chrono::seconds most) const {
  std::unique_lock lock(m_Mutex);
  // A failure ends the wait early, so false means either too late or failing. A change stored
  // before the failure still gives true.
  m_Written.wait_for(lock, most, [&] { return m_Stored >= change || m_IsFailing; });
  return m_Stored >= change;
}

void Archive::Run() {
  constexpr std::chrono::milliseconds pauseAfterFailure(500);
  std::unique_lock lock(m_Mutex);
  for (;;) {
    auto isWanted = [this] { return m_Ends || !m_Pending.empty(); };
    // With a lease the thread also wakes when nothing has changed, because the lease must be
    // renewed regularly.
    if (m_Lease)
      m_Changed.wait_for(lock, m_Lease->Pause(), isWanted);
    else
      m_Changed.wait(lock, isWanted);
    if (m_Ends) return;
    lock.unlock();
    const bool isOurs = !m_Lease || m_Lease->Renew();
    lock.lock();
    // Failing is set too, so that those in WaitFor don't wait out their time.
    if (!isOurs) m_IsTakenOver = m_IsFailing = true;
    if (m_IsTakenOver) return m_Written.notify_all();
    if (m_Pending.empty()) continue;
    Changes changes = std::exchange(m_Pending, {});
    // Read under the same lock as the exchange, so it covers just the changes taken. If 7 is the
    // last of them and 8 arrives during the write, m_Stored becomes 7.
    const uint64_t last = m_Last;
    lock.unlock();
    Write(changes);
    lock.lock();
    if (!changes.empty() && !m_IsFailing)
      engine::LogError("chat: changes can't be stored; they wait, and new ones are refused");
    if (changes.empty() && m_IsFailing) engine::LogInfo("chat: all changes are stored again");
    m_IsFailing = !changes.empty();
    if (!m_IsFailing) m_Stored = last;
    m_Pending.merge(changes);  // a newer change stays
    m_Written.notify_all();
    if (m_IsFailing) m_Changed.wait_for(lock, pauseAfterFailure, [this] { return m_Ends; });
  }
}

// Inserts a document as a trial. A database that is over its quota refuses this, but still finds and removes documents.
bool Archive::AcceptsDocuments() {
  constexpr const char* trials = "ChatTrials";
  engine::JsonValue trial;
  trial.Set("_id", engine::NewDocumentId());
  if (m_Store->Open(trials, {}) != StoreStatus::Ok || m_Store->Insert(trials, trial) != StoreStatus::Ok) return false;
  m_Store->Remove(trials, "_id", trial["_id"].AsString());
  return true;
}

// If the database refuses one document and takes others, that document is given up, or all others would wait for it.
// But perhaps the database has only just begun to take any, so the document is tried again first.
void Archive::Write(Changes& changes) {
  const bool areStored = m_Store->Together([&] {
    for (const auto& change : changes) {
      StoreStatus status = Write(change);
      if (status == StoreStatus::Failed && AcceptsDocuments()) {
        status = Write(change);
        if (status == StoreStatus::Failed) {
          const auto& [collection, id] = change.first;
          engine::LogError("chat: the database refuses the document {} of {}, and keeps it as it was", id, collection);
          continue;
        }
      }
      // NotFound is fine: a document to be removed was already gone. Any other failure ends the
      // batch, and all of its changes stay for the next try.
      if (status != StoreStatus::Ok && status != StoreStatus::NotFound) return false;
    }
    return true;
  });
  if (areStored) changes.clear();
}

StoreStatus Archive::Write(const Changes::value_type& change) {
  const auto& [collection, id] = change.first;
  if (change.second.empty()) return m_Store->Remove(collection, "_id", id);
  std::optional<engine::JsonValue> document = engine::ParseJson(change.second);
  if (!document) return StoreStatus::Failed;
  // Set last, so that an _id within the JSON can't replace the one from the map.
  document->Set("_id", id);
  return m_Store->Put(collection, *document);
}

}  // namespace ChatHost
