#include "engine/store/move.h"

#include <filesystem>

#include "engine/core/log.h"
#include "engine/store/identity.h"

namespace engine {

static StoreStatus Count(DocumentStore& store, const KeptCollections& collections, size_t& documents) {
  StoreStatus status = StoreStatus::Ok;
  for (size_t i = 0; i < collections.size() && status == StoreStatus::Ok; ++i) {
    status = store.Open(collections[i].Name, collections[i].Keys);
    if (status == StoreStatus::Ok) status = store.ReadAll(collections[i].Name, [&](const JsonValue&) { ++documents; });
  }
  return status;
}

static KeptCollections WithIdentity(KeptCollections collections) {
  collections.push_back({IdentityCollection, {}});
  return collections;
}

std::string CopyDatabase(const std::string& from, const std::string& database, DocumentStore& to,
                         const KeptCollections& collections) {
  const bool isFile = from.find("://") == from.npos;
  if (isFile && !std::filesystem::exists(from)) return "There is no file " + from + ".";
  std::string fault;
  const auto source = isFile ? OpenSqlite(from, false, fault) : OpenMongo(from, database, fault);
  if (!source) return fault;
  size_t there = 0, copied = 0;
  if (Count(to, collections, there) != StoreStatus::Ok)
    return "The new database can't be read; the lines above say why.";
  if (there > 0)
    return fmt::format(
        "The new database isn't empty: it has {} documents. Name another one in its address, or empty it first.",
        there);
  for (const KeptCollection& kept : WithIdentity(collections)) {
    StoreStatus written = to.Open(kept.Name, kept.Keys);
    const bool isRead =
        source->Open(kept.Name, kept.Keys) == StoreStatus::Ok && source->ReadAll(kept.Name, [&](JsonValue document) {
          if (written == StoreStatus::Ok) written = to.Put(kept.Name, document);
          ++copied;
        }) == StoreStatus::Ok;
    if (!isRead || written != StoreStatus::Ok)
      return fmt::format("{} can't be {}; the lines above say why. The old database is as it was.", kept.Name,
                         isRead ? "written" : "read");
  }
  if (copied == 0) return "The old database is empty. Look whether its address is right.";
  LogInfo("{} documents are in the new database now. The old one isn't used any more.", copied);
  return {};
}

std::string FindLeftBehind(const std::string& file, DocumentStore& used, const KeptCollections& collections) {
  size_t documents = 0;
  if (!std::filesystem::exists(file) || Count(used, WithIdentity(collections), documents) != StoreStatus::Ok ||
      documents > 0)
    return {};
  return fmt::format(
      "The database is new, and what players have lies in {0}. To bring it over, start once with --move-from {0} "
      "added to the usual settings; to begin without it, move that file away.",
      file);
}

}  // namespace engine
