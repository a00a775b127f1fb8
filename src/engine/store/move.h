#pragma once
// For an operator who changes to another database: brings over what lies in the one before.
#include "engine/store/document_store.h"

namespace engine {

struct KeptCollection {
  std::string Name;
  std::vector<std::string> Keys;
};
using KeptCollections = std::vector<KeptCollection>;  // all that a program keeps, but for the database's identity

// `from` is a file, or the address of a MongoDB server; `database` counts where that names none. Returns "", or for the
// operator what went wrong. Copies only into an empty database, and doesn't change the old one.
std::string CopyDatabase(const std::string& from, const std::string& database, DocumentStore& to,
                         const KeptCollections& collections);

// Returns a warning for an operator who has named another database but left all data in this file; else "".
std::string FindLeftBehind(const std::string& file, DocumentStore& used, const KeptCollections& collections);

}  // namespace engine
