#include "engine/store/lease.h"

#include <fmt/format.h>

#include <thread>

namespace engine {

using Clock = std::chrono::steady_clock;

static const std::string s_Collection = "ServerLease", s_LeaseId = "000000000000000000000002", s_Free = "free ";

static JsonValue Document(const std::string& text) {
  JsonValue document = JsonValue::Record();
  document.Set("_id", s_LeaseId);
  document.Set("Data", text);
  return document;
}

StoreLease::StoreLease(std::shared_ptr<DocumentStore> store, Seconds pause)
    : m_Store(std::move(store)), m_Pause(pause) {}

StoreLease::~StoreLease() {
  if (!m_Text.empty()) Replace(m_Text, s_Free + m_Name);
}

// Writes only if the document is unchanged, so that only one of two programs gets the lease.
StoreStatus StoreLease::Replace(const std::string& seen, const std::string& text) {
  return m_Store->Replace(s_Collection, "Data", seen, Document(text));
}

StoreStatus StoreLease::Take() {
  constexpr int patience = 4;  // times the pause
  const std::string own = m_Name + " 0";
  JsonValue document;
  std::string seen;
  for (int silence = 0;; std::this_thread::sleep_for(m_Pause)) {
    StoreStatus status = m_Store->FindOrInsert(s_Collection, "_id", s_LeaseId, Document(own), document);
    if (status != StoreStatus::Ok) return status;
    const std::string& text = document["Data"].AsString();
    const bool isFree = text.starts_with(s_Free);
    if (!seen.empty() && text != seen && !isFree) return StoreStatus::Duplicate;
    silence = text == seen ? silence + 1 : 0;
    seen = text;
    if (text != own) {
      if (!isFree && silence < patience) continue;
      status = Replace(text, own);
      if (status == StoreStatus::NotFound) return StoreStatus::Duplicate;  // somebody was quicker
      if (status != StoreStatus::Ok) return status;
    }
    m_Text = own;
    m_Renewed = Clock::now();
    return status;
  }
}

bool StoreLease::Renew() {
  if (m_Text.empty()) return false;
  if (Clock::now() - m_Renewed < m_Pause) return true;
  const std::string next = fmt::format("{} {}", m_Name, ++m_Count);
  const StoreStatus status = Replace(m_Text, next);
  if (JsonValue document; status == StoreStatus::NotFound) {  // the answer to an earlier change may have been lost
    if (m_Store->Find(s_Collection, "_id", s_LeaseId, document) != StoreStatus::Ok) return true;
    m_Text = document["Data"].AsString().starts_with(m_Name) ? document["Data"].AsString() : "";
    return !m_Text.empty();
  }
  if (status != StoreStatus::Ok) return true;  // while it is away, nobody else gets it either
  m_Text = next;
  m_Renewed = Clock::now();
  return true;
}

}  // namespace engine
