// How the chat starts: it opens its database and its ports, and reads everything into memory.
#include <filesystem>

#include "engine/core/log.h"
#include "engine/net/token.h"
#include "engine/platform/files.h"
#include "engine/platform/stop_signals.h"
#include "engine/store/identity.h"
#include "engine/store/move.h"
#include "net/service/word_filter.h"
#include "server/chat/chat_server.h"

namespace ChatHost {

// Brings the chat up in a fixed order: the store, a lease if the store is a database server, the
// port for players, the parts in memory with their records, and last the HTTP service. Each step
// gives back an empty string when it went well, or else a sentence that ends the start. The store
// is an SQLite file in the chat's folder unless a database is named, which is then opened as
// MongoDB. While loading, a users.json in the folder is copied into the store through the type
// below and then set aside.
struct FormerFile {  // users.json, in which earlier versions kept everything; a player's id there is his login
  CLASS(FormerFile, void)
  std::vector<UserRecord> Users;
  std::vector<Clan> Clans;
  std::vector<JoinRequest> JoinRequests;
  std::vector<LeaderboardEntry> Scores;
};
DESCRIBE(FormerFile) { FIELDS(Users, Clans, JoinRequests, Scores); }

// Both the search for records left behind and MoveFrom go by this list, so a new collection has to
// be added here to be covered by them.
static const engine::KeptCollections s_Kept{{People::Collection}, {Gangs::Collection}, {Leaderboards::Collection}};
constexpr const char* s_DatabaseName = "quenda2-chat";

// Callers look at fault, not at the pointer, so fault must be empty before the call. It is filled
// whenever no store is returned.
std::shared_ptr<engine::DocumentStore> ChatServer::OpenStore(std::string& fault) const {
  const std::string file = m_Options.Folder + "/chat.db";
  std::error_code ignored;  // opening the file says what is wrong
  std::filesystem::create_directories(m_Options.Folder, ignored);
  std::shared_ptr store = m_Options.Database.empty() ? engine::OpenSqlite(file, m_Options.Durable, fault)
                                                     : engine::OpenMongo(m_Options.Database, s_DatabaseName, fault);
  if (!store) fault = "The chat's database can't be opened: " + fault;
  return store;
}

// After a start of the machine the database may come later than the chat.
static std::string WaitUntilItAnswers(engine::DocumentStore& store) {
  using Clock = std::chrono::steady_clock;
  // Starts at the clock's epoch, so the first failed try is logged at once. After that there is a
  // line each minute, though it tries about every second.
  Clock::time_point nextLine;
  engine::JsonValue ignored;
  while (!StopRequested) {
    // Only the status matters, not whether the record exists.
    const engine::StoreStatus status = store.Find(People::Collection, "_id", "none", ignored);
    if (status == engine::StoreStatus::Refused)
      return "The chat's database refuses the login: check user, password and authSource in chat-database.";
    // Any other status ends the wait, even an error: the steps that follow report it.
    if (status != engine::StoreStatus::Unavailable) return {};
    if (Clock::now() >= nextLine) {
      engine::LogWarning("chat: waiting for the database, which doesn't answer");
      nextLine = Clock::now() + std::chrono::minutes(1);
    }
    std::this_thread::sleep_for(std::chrono::seconds(1));
  }
  return "The chat was stopped while it waited for its database.";
}

// Returns an empty string once everything runs. TakenOver is given back only when the lease is a
// duplicate, apart from other failures to take it.
std::string ChatServer::Start() {
  std::string fault;
  auto store = OpenStore(fault);
  if (!fault.empty()) return fault;
  std::unique_ptr<engine::StoreLease> lease;
  if (!m_Options.Database.empty()) {
    fault = WaitUntilItAnswers(*store);
    if (fault.empty()) fault = engine::FindLeftBehind(m_Options.Folder + "/chat.db", *store, s_Kept);
    if (!fault.empty()) return fault;
    // Taken before any records are loaded, so a chat that doesn't get the lease stops before it
    // builds on them. With SQLite the lease stays null.
    lease = std::make_unique<engine::StoreLease>(store);
    const engine::StoreStatus status = lease->Take();
    if (status == engine::StoreStatus::Duplicate) return TakenOver;
    if (status != engine::StoreStatus::Ok) return "The chat's database can't be written; the lines above say why.";
  }

  const engine::ListenOptions listen{
      .Port = m_Options.Port, .LoopbackOnly = m_Options.LoopbackOnly, .Texts = true, .MaxFrame = Limits::MaxFrame};
  auto transport = engine::Listen(listen, fault, &m_Port);
  if (!transport) return fault + "; --chat-port takes another";
  fault = StartWith(std::move(store), std::move(transport), std::move(lease));
  if (!fault.empty()) return fault;

  // Comes last, because Judge and Serve use the parts that StartWith makes and Load fills, and a
  // request may arrive as soon as the service runs.
  engine::HttpServerOptions service;
  service.Port = m_Options.ServicePort;
  service.LoopbackOnly = m_Options.LoopbackOnly;
  service.AnyOrigin = true;
  // WhenStored can keep a worker for ten seconds, so eight slow saves at once occupy them all.
  service.Workers = 8;  // most of the time they wait for the database
  // The bound for the game server's news, the longest body. Judge and Serve set narrower ones for
  // others.
  service.MaxBody = Limits::MaxNews;
  m_Service = engine::HttpServer::Start(
      service, [this](const engine::HttpHead& head) { return Judge(head); },
      [this](const engine::HttpHead& head, const std::string& body) { return Serve(head, body); }, fault);
  return m_Service ? "" : fault + "; it is the one after --chat-port";
}

std::string ChatServer::StartWith(std::shared_ptr<engine::DocumentStore> store,
                                  std::unique_ptr<engine::ServerTransport> transport,
                                  std::unique_ptr<engine::StoreLease> lease) {
  using CleanSpeak::CleanSpeakFilter;
  // The patterns are shared by the whole process and read only if there are none yet. If there are
  // still none, the start fails rather than run without a word filter.
  if (CleanSpeakFilter::BadWordPatterns.empty())
    CleanSpeakFilter::BadWordPatterns = CleanSpeakFilter::GetBadWordPatterns();
  if (CleanSpeakFilter::BadWordPatterns.empty())
    return "The word lists are missing: --content names the folder with social/.";
  // Has to come before the store is moved into the archive below.
  if (engine::ReadIdentity(*store, m_Identity) != engine::StoreStatus::Ok)
    return "The chat's database can't be read; the lines above say why.";
  m_Transport = std::move(transport);
  // The order matters: each part takes references to parts made before it, as Gangs does to Rooms
  // and Rooms to People. A line moved up would dereference an empty pointer.
  m_Outbox = std::make_unique<Outbox>(*m_Transport, m_Time);
  m_Archive = std::make_unique<Archive>(std::move(store), std::move(lease));
  m_Leaderboards = std::make_unique<Leaderboards>(*m_Archive);
  m_People = std::make_unique<People>(*m_Outbox, *m_Archive, *m_Leaderboards, m_Time, m_Options.DataFolder);
  m_Rooms = std::make_unique<Rooms>(*m_Outbox, *m_People, m_Time, m_Options.Folder);
  m_Gangs = std::make_unique<Gangs>(*m_Outbox, *m_People, *m_Rooms, *m_Archive, m_Time);
  return Load();
}

// Needs only the store of the present options. It builds no parts and opens no port.
std::string ChatServer::MoveFrom(const std::string& address) {
  std::string fault;
  auto store = OpenStore(fault);
  return fault.empty() ? engine::CopyDatabase(address, s_DatabaseName, *store, s_Kept) : fault;
}

std::string ChatServer::Load() {
  // A chat that knew only some of its players would give the others new identities.
  if (!m_People->Load() || !m_Gangs->Load() || !m_Leaderboards->Load())
    return "The chat's database can't be read; the lines above say why.";
  // LastVisit counts days and Resume takes seconds: day 20000 gives 20001 * 86400 = 1728086400. At
  // 0 no visit is known, and the date is left alone.
  if (m_People->LastVisit > 0) m_Date.Resume((m_People->LastVisit + 1) * 86400);  // the end of that day
  ReadTime();
  // Stands after loading, so that Adopt meets the players and gangs already known, and before
  // Connect, so that the imported ones are there too. Without a folder nothing is imported.
  std::string fault = m_Options.Folder.empty() ? "" : Import(m_Options.Folder + "/users.json");
  m_People->Connect();
  m_Gangs->Connect();
  return fault;
}

std::string ChatServer::Import(const std::string& file) {
  std::string text;
  FormerFile former;
  // No such file is the usual case and no fault.
  if (engine::ReadFile(file, text) == engine::FileState::Missing) return {};
  if (!engine::Load(former, text, engine::PlainFormat, file)) return file + " can't be read: mend it, or move it away.";
  for (UserRecord& record : former.Users) {
    // The former id is a login, so only its fingerprint is kept as the id.
    record.Id = engine::Fingerprint(record.Id);
    // Adopt may turn a record down by returning null; then it isn't stored either.
    if (const User* user = m_People->Adopt(std::move(record))) m_People->Store(*user);
  }
  for (Clan& clan : former.Clans) {
    // The clan is moved here, so the loop below must compare with record.Clan.ID and not with the
    // emptied clan. A request whose clan isn't in the file goes nowhere.
    GangRecord record{std::move(clan)};
    for (const JoinRequest& request : former.JoinRequests)
      if (request.ClanID == record.Clan.ID) record.Requests.push_back(request);
    if (const Gang* gang = m_Gangs->Adopt(std::move(record))) m_Gangs->Store(*gang);
  }
  for (LeaderboardEntry& score : former.Scores)
    if (Leaderboards::IsValid(score)) m_Leaderboards->Save(score, 0);  // day 0: deletes no old leaderboards
  // The file is set aside only after everything is stored. If the chat stops earlier, users.json
  // is still in its place and the next start imports it again.
  if (!m_Archive->WaitFor(m_Archive->LastChange(), std::chrono::minutes(10)))
    return file + " can't be copied into the database.";
  engine::LogInfo("chat: {} is in the database now, and may be deleted", engine::SetFileAside(file, "imported"));
  return {};
}

}  // namespace ChatHost
