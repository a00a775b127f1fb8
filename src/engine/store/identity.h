#pragma once
// The identity of a database, under whatever address it is served: a key that is made with it and moves with it.
#include "engine/net/token.h"
#include "engine/store/document_store.h"

namespace engine {

inline const std::string IdentityCollection = "ServerData";  // for texts that belong to the server itself

// The first call makes it.
StoreStatus ReadIdentity(DocumentStore& store, std::optional<AccountKey>& key);

}  // namespace engine
