#pragma once
// A database that is reached over the network, and serves one program at a time. Whoever has it says so there every few
// seconds; when he falls silent, another may take it.
#include <chrono>

#include "engine/store/document_store.h"

namespace engine {

class StoreLease {
 public:
  using Seconds = std::chrono::duration<double>;
  explicit StoreLease(std::shared_ptr<DocumentStore> store, Seconds pause = Seconds(3));
  ~StoreLease();  // gives it back

  // Duplicate: another program works with this database. Waits until the lease of a killed program has run out.
  StoreStatus Take();
  // To be called often, and before each change. False: another program has it now, and nothing may be written.
  bool Renew();
  Seconds Pause() const { return m_Pause; }

 private:
  StoreStatus Replace(const std::string& seen, const std::string& text);

  std::shared_ptr<DocumentStore> m_Store;
  const Seconds m_Pause;
  std::string m_Name = NewDocumentId(), m_Text;  // m_Text: what this program wrote last; "" while it doesn't have it
  uint64_t m_Count = 0;
  std::chrono::steady_clock::time_point m_Renewed;
};

}  // namespace engine
