#pragma once
// The server's one database: a MongoDB server when its address is configured, else a file in the data folder.
#include <atomic>
#include <memory>
#include <mutex>
#include <optional>

#include "engine/net/token.h"
#include "engine/store/move.h"

namespace Network::Server {

// A collection of the database. It is opened when it is first needed, and again until that works, so that a database
// which starts after the game server is picked up.
class Collection {
 public:
  Collection(std::shared_ptr<engine::DocumentStore> store, std::string name, std::vector<std::string> keys)
      : m_Store(std::move(store)), m_Name(std::move(name)), m_Keys(std::move(keys)) {}

  engine::StoreStatus Find(const std::string& key, const std::string& value, engine::JsonValue& document);
  engine::StoreStatus FindOrInsert(const std::string& key, const std::string& value, const engine::JsonValue& fresh,
                                   engine::JsonValue& document);
  engine::StoreStatus Replace(const std::string& key, const std::string& value, const engine::JsonValue& document);

  engine::StoreStatus Open();

 private:
  std::shared_ptr<engine::DocumentStore> m_Store;
  std::string m_Name;
  std::vector<std::string> m_Keys;
  std::atomic<bool> m_Opened{false};
};

class ServerDatabase {
 public:
  static bool IsConnected() { return s_Store != nullptr; }
  static bool IsInitialized() { return s_IsInitialized; }

  // Call this once. Returns "", or a text for the operator that says why it failed. A MongoDB server that doesn't
  // answer yet is asked again later.
  static std::string Initialize();
  // `keys` are the members by which documents are found. Without a database it returns nothing and writes a line in the
  // log.
  static std::unique_ptr<Collection> GetCollection(const std::string& name, std::vector<std::string> keys);

  // Copies everything from another database, a file or a MongoDB server. Returns "", or why it failed.
  static std::string MoveFrom(const std::string& address, const engine::KeptCollections& collections);
  // Returns a warning if the operator forgot to copy them from the file, else "".
  static std::string FindLeftBehind(const engine::KeptCollections& collections);

  // The key of this database, which stays the same when it is served at another address. Nothing while it doesn't
  // answer. Any thread may ask.
  static std::optional<engine::AccountKey> Identity();

  static void Use(std::shared_ptr<engine::DocumentStore> store);  // for tests
  static void Dispose();                                          // when nobody uses it any more

 private:
  static inline std::shared_ptr<engine::DocumentStore> s_Store;
  static inline bool s_IsInitialized = false;
  static inline std::mutex s_IdentityMutex;
  static inline std::optional<engine::AccountKey> s_Identity;
};

// A collection for the server's own texts. Nothing opens it yet, as engine::ReadIdentity reads the only text in it.
struct ServerData {
  std::string Id;
  std::string Data;
};
class SaveSytemServer {
 public:
  static bool IsInitialized() { return s_DataCollection != nullptr; }
  static void Initialize();
  static void Dispose() { s_DataCollection.reset(); }

 private:
  static inline std::unique_ptr<Collection> s_DataCollection;
};

}  // namespace Network::Server
