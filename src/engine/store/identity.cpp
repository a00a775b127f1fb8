#include "engine/store/identity.h"

#include "engine/core/log.h"

namespace engine {

static const std::string s_IdentityId = "000000000000000000000001";

StoreStatus ReadIdentity(DocumentStore& store, std::optional<AccountKey>& key) {
  JsonValue fresh = JsonValue::Record(), document;
  fresh.Set("_id", s_IdentityId);
  fresh.Set("Data", AccountKey::Generate().Text());
  StoreStatus status = store.Open(IdentityCollection, {});
  if (status == StoreStatus::Ok) status = store.FindOrInsert(IdentityCollection, "_id", s_IdentityId, fresh, document);
  if (status != StoreStatus::Ok) return status;
  key = AccountKey::FromText(document["Data"].AsString());
  if (key) return StoreStatus::Ok;
  LogError("store: the document {} in {} holds no key", s_IdentityId, IdentityCollection);
  return StoreStatus::Failed;
}

}  // namespace engine
