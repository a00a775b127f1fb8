#include "engine/store/document_store.h"

#include <bson/bson.h>

namespace engine {

std::string NewDocumentId() {
  bson_oid_t id;
  char text[25];
  bson_oid_init(&id, nullptr);
  bson_oid_to_string(&id, text);
  return text;
}

StoreStatus DocumentStore::FindOrInsert(const std::string& collection, const std::string& key, const std::string& value,
                                        const JsonValue& fresh, JsonValue& document) {
  StoreStatus status = Find(collection, key, value, document);
  if (status != StoreStatus::NotFound) return status;
  document = fresh;
  status = Insert(collection, document);
  return status == StoreStatus::Duplicate ? Find(collection, key, value, document) : status;
}

StoreStatus DocumentStore::Put(const std::string& collection, JsonValue& document) {
  StoreStatus status = Replace(collection, "_id", document["_id"].AsString(), document);
  return status == StoreStatus::NotFound ? Insert(collection, document) : status;
}

}  // namespace engine
