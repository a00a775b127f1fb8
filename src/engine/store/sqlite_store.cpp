// One table a collection: the keys in columns of their own, the whole document as JSON text. Each thread that is inside
// a call has a connection from a small pool.
#include <sqlite3.h>

#include <algorithm>
#include <map>
#include <mutex>

#include "engine/core/log.h"
#include "engine/store/document_store.h"
#include "engine/text/unicode.h"

namespace engine {
namespace {

std::string QuotedName(std::string_view name) {
  std::string quoted = "\"";
  for (char c : name) quoted += c == '"' ? "\"\"" : std::string(1, c);
  return quoted + '"';
}

struct SqliteConnection {
  sqlite3* Database = nullptr;
  std::map<std::string, sqlite3_stmt*, std::less<>> Statements;
  ~SqliteConnection() {
    for (auto& [text, statement] : Statements) sqlite3_finalize(statement);
    sqlite3_close(Database);
  }
};

class SqliteStore final : public DocumentStore {
 public:
  SqliteStore(std::string file, bool durable) : m_File(std::move(file)), m_Durable(durable) {}

  bool Test(std::string& error) {
    auto connection = Take(error);
    if (!connection) return false;
    if (sqlite3_exec(connection->Database, "SELECT count(*) FROM sqlite_master", nullptr, nullptr, nullptr)) {
      error = m_File + ": " + sqlite3_errmsg(connection->Database);
      return false;
    }
    if (sqlite3_db_readonly(connection->Database, "main") == 1) {  // such as one that root has put back
      error = m_File + " can't be written; it has to belong to the user who runs the server (chown)";
      return false;
    }
    Give(std::move(connection));
    m_IsMade = true;
    return true;
  }

  StoreStatus Open(const std::string& collection, const std::vector<std::string>& keys) override {
    return WithConnection([&](SqliteConnection& connection) {
      std::string create = "CREATE TABLE IF NOT EXISTS " + QuotedName(collection) + " (\"_id\" TEXT PRIMARY KEY";
      std::string names = "\"_id\"", values = "?1", changes = "\"_id\"=?1";
      for (size_t i = 0; i < keys.size(); ++i) {
        std::string name = QuotedName(keys[i]), value = "?" + std::to_string(i + 2);
        create += ", " + name + " TEXT UNIQUE";  // documents without this key don't collide
        names += ", " + name;
        values += ", " + value;
        changes += ", " + name + "=" + value;
      }
      create += ", \"document\" TEXT NOT NULL)";
      if (sqlite3_exec(connection.Database, create.c_str(), nullptr, nullptr, nullptr)) return Failure(connection);
      std::string text = "?" + std::to_string(keys.size() + 2);
      std::lock_guard lock(m_Mutex);
      m_Collections[collection] = {keys,
                                   "INSERT INTO " + QuotedName(collection) + " (" + names + ", \"document\") VALUES (" +
                                       values + ", " + text + ")",
                                   "UPDATE " + QuotedName(collection) + " SET " + changes + ", \"document\"=" + text};
      return StoreStatus::Ok;
    });
  }

  StoreStatus Find(const std::string& collection, const std::string& key, const std::string& value,
                   JsonValue& document) override {
    return WithConnection([&](SqliteConnection& connection) {
      sqlite3_stmt* find = Prepare(
          connection, "SELECT \"document\" FROM " + QuotedName(collection) + " WHERE " + QuotedName(key) + "=?1");
      if (!find) return Failure(connection);
      Statement guard(find);
      BindText(find, 1, value);
      int result = sqlite3_step(find);
      if (result == SQLITE_DONE) return StoreStatus::NotFound;
      if (result != SQLITE_ROW) return Failure(connection);
      return ReadRow(find, collection, document);
    });
  }

  StoreStatus ReadAll(const std::string& collection, const std::function<void(const JsonValue&)>& take) override {
    return WithConnection([&](SqliteConnection& connection) {
      sqlite3_stmt* all = Prepare(connection, "SELECT \"document\" FROM " + QuotedName(collection) + " ORDER BY rowid");
      if (!all) return Failure(connection);
      Statement guard(all);
      for (int result; (result = sqlite3_step(all)) != SQLITE_DONE;) {
        if (result != SQLITE_ROW) return Failure(connection);
        JsonValue document;
        if (StoreStatus status = ReadRow(all, collection, document); status != StoreStatus::Ok) return status;
        take(document);
      }
      return StoreStatus::Ok;
    });
  }

  StoreStatus Remove(const std::string& collection, const std::string& key, const std::string& value) override {
    return WithConnection([&](SqliteConnection& connection) {
      sqlite3_stmt* remove =
          Prepare(connection, "DELETE FROM " + QuotedName(collection) + " WHERE " + QuotedName(key) + "=?1");
      if (!remove) return Failure(connection);
      Statement guard(remove);
      BindText(remove, 1, value);
      return Change(connection, remove);
    });
  }

  bool Together(const std::function<bool()>& write) override {
    const StoreStatus status = WithConnection([&](SqliteConnection& connection) {
      auto run = [&](const char* text) {
        return sqlite3_exec(connection.Database, text, nullptr, nullptr, nullptr) ? Failure(connection)
                                                                                  : StoreStatus::Ok;
      };
      std::lock_guard lock(m_Writing);
      StoreStatus status = run("BEGIN IMMEDIATE");
      if (status != StoreStatus::Ok) return status;
      s_Together = &connection;
      const bool isWritten = write();
      s_Together = nullptr;
      status = isWritten ? run("COMMIT") : StoreStatus::Failed;
      if (status != StoreStatus::Ok && !sqlite3_get_autocommit(connection.Database)) run("ROLLBACK");
      return status;
    });
    return status == StoreStatus::Ok;
  }

  StoreStatus Insert(const std::string& collection, JsonValue& document) override {
    if (!document["_id"].IsString()) {
      document.Set("_id", NewDocumentId());
      std::rotate(document.Items().begin(), document.Items().end() - 1, document.Items().end());
    }
    return Write(collection, document, nullptr, {});
  }

  StoreStatus Replace(const std::string& collection, const std::string& key, const std::string& value,
                      const JsonValue& document) override {
    return Write(collection, document, &key, value);
  }

 private:
  struct Collection {
    std::vector<std::string> Keys;
    std::string Insert, Update;
  };
  struct Statement {  // leaves it ready for the next use
    sqlite3_stmt* Used;
    explicit Statement(sqlite3_stmt* used) : Used(used) {}
    ~Statement() {
      sqlite3_reset(Used);
      sqlite3_clear_bindings(Used);
    }
  };

  static void BindText(sqlite3_stmt* statement, int index, const std::string& text) {
    sqlite3_bind_text(statement, index, text.data(), int(text.size()), SQLITE_STATIC);
  }

  std::unique_ptr<SqliteConnection> Take(std::string& error) {
    {
      std::lock_guard lock(m_Mutex);
      if (!m_Idle.empty()) {
        auto connection = std::move(m_Idle.back());
        m_Idle.pop_back();
        return connection;
      }
    }
    auto connection = std::make_unique<SqliteConnection>();
    // If an operator moves the file away while the server runs, no new one may take its place.
    int flags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX | (m_IsMade ? 0 : SQLITE_OPEN_CREATE);
    if (sqlite3_open_v2(m_File.c_str(), &connection->Database, flags, nullptr)) {
      error = m_File + ": " + sqlite3_errmsg(connection->Database);
      return nullptr;
    }
    sqlite3_busy_timeout(connection->Database, 5000);
    std::string set =
        "PRAGMA journal_mode=WAL; PRAGMA journal_size_limit=67108864; PRAGMA wal_autocheckpoint=8000; PRAGMA "
        "synchronous=";
    if (sqlite3_exec(connection->Database, (set + (m_Durable ? "FULL" : "NORMAL")).c_str(), nullptr, nullptr,
                     nullptr)) {
      error = m_File + ": " + sqlite3_errmsg(connection->Database);
      return nullptr;
    }
    return connection;
  }
  void Give(std::unique_ptr<SqliteConnection> connection) {
    std::lock_guard lock(m_Mutex);
    m_Idle.push_back(std::move(connection));
  }
  template <class F> StoreStatus WithConnection(F work) {
    if (s_Together) return work(*s_Together);
    std::string error;
    auto connection = Take(error);
    if (!connection) {
      LogError("store: {}", error);
      return StoreStatus::Unavailable;
    }
    StoreStatus status = work(*connection);
    Give(std::move(connection));
    return status;
  }

  sqlite3_stmt* Prepare(SqliteConnection& connection, const std::string& text) {
    sqlite3_stmt*& statement = connection.Statements[text];
    if (!statement)
      sqlite3_prepare_v3(connection.Database, text.c_str(), -1, SQLITE_PREPARE_PERSISTENT, &statement, nullptr);
    return statement;
  }

  StoreStatus Failure(SqliteConnection& connection) {
    int code = sqlite3_errcode(connection.Database);
    if (code == SQLITE_CONSTRAINT) return StoreStatus::Duplicate;
    LogError("store: {}: {}", m_File, sqlite3_errmsg(connection.Database));
    bool passing = code == SQLITE_BUSY || code == SQLITE_LOCKED || code == SQLITE_CANTOPEN || code == SQLITE_FULL ||
                   code == SQLITE_IOERR;
    return passing ? StoreStatus::Unavailable : StoreStatus::Failed;
  }

  StoreStatus Write(const std::string& collection, const JsonValue& document, const std::string* key,
                    const std::string& value) {
    Collection table;
    {
      std::lock_guard lock(m_Mutex);
      table = m_Collections[collection];
    }
    std::string text = WriteJson(document);
    return WithConnection([&](SqliteConnection& connection) {
      int count = int(table.Keys.size());
      std::string where = key ? " WHERE " + QuotedName(*key) + "=?" + std::to_string(count + 3) : "";
      sqlite3_stmt* write = Prepare(connection, key ? table.Update + where : table.Insert);
      if (!write) return Failure(connection);
      Statement guard(write);
      BindText(write, 1, document["_id"].AsString());
      for (int i = 0; i < count; ++i) {
        const JsonValue& member = document[table.Keys[size_t(i)]];
        if (member.IsString()) BindText(write, i + 2, member.AsString());
      }
      BindText(write, count + 2, text);
      if (key) BindText(write, count + 3, value);
      return Change(connection, write);
    });
  }

  StoreStatus Change(SqliteConnection& connection, sqlite3_stmt* statement) {
    // There is one writer at a time anyway; waiting here is fair and quick, in the database it is by chance.
    std::lock_guard lock(m_Writing);
    if (sqlite3_step(statement) != SQLITE_DONE) return Failure(connection);
    return sqlite3_changes(connection.Database) ? StoreStatus::Ok : StoreStatus::NotFound;
  }

  StoreStatus ReadRow(sqlite3_stmt* row, const std::string& collection, JsonValue& document) const {
    Problem problem;
    const std::string_view text(reinterpret_cast<const char*>(sqlite3_column_text(row, 0)),
                                size_t(sqlite3_column_bytes(row, 0)));
    // Earlier versions also stored what isn't UTF-8.
    auto read = ValidText(text) ? ParseJson(text, &problem) : ParseJson(CleanText(text), &problem);
    if (!read || !read->IsRecord()) {
      LogError("store: a damaged document in {} of {}: {}", collection, m_File, problem.What);
      return StoreStatus::Failed;
    }
    document = std::move(*read);
    return StoreStatus::Ok;
  }

  static inline thread_local SqliteConnection* s_Together = nullptr;  // while this thread is in Together
  std::string m_File;
  bool m_Durable, m_IsMade = false;
  std::mutex m_Mutex;
  std::recursive_mutex m_Writing;
  std::vector<std::unique_ptr<SqliteConnection>> m_Idle;
  std::map<std::string, Collection> m_Collections;
};

}  // namespace

std::unique_ptr<DocumentStore> OpenSqlite(const std::string& file, bool durable, std::string& error) {
  auto store = std::make_unique<SqliteStore>(file, durable);
  if (!store->Test(error)) return nullptr;
  return store;
}

}  // namespace engine
