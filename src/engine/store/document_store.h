#pragma once
// Documents in collections, kept in a SQLite file or in a MongoDB database. A document is a record; its "_id" is 24 hex
// digits. Calls block, and may come from any thread at any time.
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/types/json.h"

namespace engine {

enum class StoreStatus : uint8_t {
  Ok,
  NotFound,     // the only one after which a document may be created
  Duplicate,    // another document holds this value of a key
  Unavailable,  // no connection, disk full: it may work later
  Refused,      // the login failed: it works once somebody has corrected it
  Failed,
};

class DocumentStore {
 public:
  virtual ~DocumentStore() = default;

  // To be called once before a collection is used. No two documents share a text under one of its keys, and documents
  // are found by their keys.
  virtual StoreStatus Open(const std::string& collection, const std::vector<std::string>& keys) = 0;
  virtual StoreStatus Find(const std::string& collection, const std::string& key, const std::string& value,
                           JsonValue& document) = 0;
  virtual StoreStatus Insert(const std::string& collection, JsonValue& document) = 0;  // fills "_id"
  virtual StoreStatus Replace(const std::string& collection, const std::string& key, const std::string& value,
                              const JsonValue& document) = 0;
  virtual StoreStatus Remove(const std::string& collection, const std::string& key, const std::string& value) = 0;
  // Hands over one document after another. Unless it answers Ok, some may be missing.
  virtual StoreStatus ReadAll(const std::string& collection, const std::function<void(const JsonValue&)>& take) = 0;

  // Stores all that the function writes at once, so that it waits for the disk only once. If the function gives false
  // or the disk is full, this gives false, and nothing of it is stored. MongoDB stores each change by itself.
  virtual bool Together(const std::function<bool()>& write) { return write(); }

  // When several callers ask for the same new document at once, all get the one that was first.
  StoreStatus FindOrInsert(const std::string& collection, const std::string& key, const std::string& value,
                           const JsonValue& fresh, JsonValue& document);
  // Replaces the document that has this one's "_id", or inserts it.
  StoreStatus Put(const std::string& collection, JsonValue& document);
};

// None, and the reason, when the file is no database or can't be opened. `durable` also survives a power cut, at half
// the speed; without it a crash of the program loses nothing, a power cut perhaps the last seconds.
std::unique_ptr<DocumentStore> OpenSqlite(const std::string& file, bool durable, std::string& error);

// The address may hold a password and is never logged. None when it is malformed; a server that doesn't answer shows in
// the calls. `database` counts where the address names none.
std::unique_ptr<DocumentStore> OpenMongo(const std::string& address, const std::string& database, std::string& error);

std::string NewDocumentId();

}  // namespace engine
