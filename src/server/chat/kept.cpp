// The chat's documents: one for each player, and one for each gang with the requests to it.
#include <algorithm>
#include <filesystem>

#include "engine/core/log.h"
#include "engine/net/token.h"
#include "engine/platform/files.h"
#include "engine/store/move.h"
#include "engine/text/unicode.h"
#include "server/chat/chat_server.h"

namespace ChatHost {

using engine::JsonValue;

static const std::string s_GangsCollection = "ChatClans";

struct FormerFile {  // users.json, in which earlier versions kept everything, and the logins themselves
  CLASS(FormerFile, void)
  std::vector<UserRecord> Users;
  std::vector<Clan> Clans;
  // Requests lie in a list of their own here, while a GangRecord holds those to its gang, so
  // Import has to sort them by ClanID.
  std::vector<JoinRequest> JoinRequests;
  std::vector<LeaderboardEntry> Scores;
};
DESCRIBE(FormerFile) { FIELDS(Users, Clans, JoinRequests, Scores); }

// FindLeftBehind and MoveFrom both hand this list on, so a new collection has to be entered here
// too.
static const engine::KeptCollections s_Kept{
    {People::Collection, {}}, {s_GangsCollection, {}}, {Leaderboards::Collection, {}}};
constexpr const char* s_DatabaseName = "quenda2-chat";

// Without a database address the documents go into SQLite in the chat's folder, otherwise into
// MongoDB. A null result comes with a filled `fault`, and MoveFrom relies on that: it uses the
// store whenever `fault` is empty.
std::shared_ptr<engine::DocumentStore> ChatServer::OpenStore(std::string& fault) const {
  const std::string file = m_Options.Folder + "/chat.db";
  std::error_code ignored;  // opening the file says what is wrong
  std::filesystem::create_directories(m_Options.Folder, ignored);
  std::shared_ptr store = m_Options.Database.empty() ? engine::OpenSqlite(file, m_Options.Durable, fault)
                                                     : engine::OpenMongo(m_Options.Database, s_DatabaseName, fault);
  if (!store) fault = "The chat's database can't be opened: " + fault;
  return store;
}

std::string ChatServer::FindLeftBehind(engine::DocumentStore& store) const {
  return m_Options.Database.empty() ? "" : engine::FindLeftBehind(m_Options.Folder + "/chat.db", store, s_Kept);
}

std::string ChatServer::MoveFrom(const std::string& address) {
  std::string fault;
  auto store = OpenStore(fault);
  return fault.empty() ? engine::CopyDatabase(address, s_DatabaseName, *store, s_Kept) : fault;
}

// Players come before gangs, because Adopt looks up each member to link him to his gang. The
// result is empty on success, otherwise it says what went wrong.
std::string ChatServer::Load() {
  // A chat that knew only some of its players would give the others new identities.
  if (!m_People->Load() ||
      !ReadRecords<GangRecord>(*m_Archive, s_GangsCollection,
                               [this](GangRecord record) { Adopt(std::move(record)); }) ||
      !m_Leaderboards->Load())
    return "The chat's database can't be read; the lines above say why.";
  // LastVisit counts days, so the date resumes at the start of the day after it: 20000 gives 20001
  // * 86400 = 1728086400. Zero leaves the date alone.
  if (const int64_t lastVisit = m_People->LastVisit()) m_Date.Resume((lastVisit + 1) * 86400);
  ReadDate();
  std::string fault = m_Options.Folder.empty() ? "" : Import(m_Options.Folder + "/users.json");
  // Waits for the import, since requests can only be matched when the players and gangs from the
  // file are there as well.
  Connect();
  return fault;
}

std::string ChatServer::Import(const std::string& file) {
  std::string text;
  FormerFile former;
  // A missing file is the normal case and no fault: there is nothing to import.
  if (engine::ReadFile(file, text) == engine::FileState::Missing) return {};
  if (!engine::Load(former, text, engine::PlainFormat, file)) return file + " can't be read: mend it, or move it away.";
  for (UserRecord& record : former.Users) {
    // The file has the login itself as the id; from here on the player is known by its
    // fingerprint.
    record.Id = engine::Fingerprint(record.Id);
    if (const User* user = m_People->Adopt(std::move(record))) m_People->Store(*user);
  }
  for (Clan& clan : former.Clans) {
    GangRecord record{std::move(clan)};
    for (const JoinRequest& request : former.JoinRequests)
      if (request.ClanID == record.Clan.ID) record.Requests.push_back(request);
    // Adopt gives null for a gang whose id is already there, so importing the same file again
    // doesn't overwrite its document.
    if (const Gang* gang = Adopt(std::move(record))) Store(*gang);
  }
  // Day 0 equals the initial m_CleanedOn, so these calls don't start the daily deletion.
  for (LeaderboardEntry& score : former.Scores)
    if (Leaderboards::IsValid(score)) m_Leaderboards->Save(score, 0);
  // The file is set aside only when the archive has confirmed the last change. Until then it stays
  // in place, and the next start imports it again.
  if (!m_Archive->WaitFor(m_Archive->LastChange(), std::chrono::minutes(10)))
    return file + " can't be copied into the database.";
  engine::LogInfo("chat: {} is in the database now, and may be deleted", engine::SetFileAside(file, "imported"));
  return {};
}

Gang* ChatServer::Adopt(GangRecord record) {
  Clan& clan = record.Clan;
  // A stop between two writes may have left a player in the gang that he was leaving, too.
  std::erase_if(clan.MembersExt, [&](const ClanMember& member) {
    // The gang adopted first keeps the player. Members whom m_People doesn't know stay in the
    // list. This runs before the check for an empty gang, so one that loses its last member here
    // isn't adopted.
    const User* user = m_People->FindByExtId(member.ExtId);
    return user && user->InGang;
  });
  if (m_Gangs.contains(clan.ID) || clan.MembersExt.empty()) return nullptr;
  if (!Limits::IsPlain(clan.Icon, Limits::LongestIcon)) clan.Icon.clear();
  KeepWhatFits(clan.Attributes, Limits::MaxGangAttributes);
  // Cut before the members are counted and linked below, so that those beyond the limit get no
  // InGang.
  KeepFirst(clan.MembersExt, Limits::MaxGangMembers);
  KeepFirst(record.Requests, Limits::MaxRequestsOfGang);
  Gang& gang = m_Gangs[clan.ID];
  // Assigns just the part that is stored; what Gang adds to it keeps its initial values.
  static_cast<GangRecord&>(gang) = std::move(record);
  for (const std::string& name : ShownNames(gang.Clan)) m_GangNames.Add(name);
  m_GangMembers += gang.Clan.MembersExt.size();
  // InGang, like AskedGangs in Connect, points into m_Gangs, so a gang must keep its address while
  // players refer to it.
  for (const ClanMember& member : gang.Clan.MembersExt)
    if (User* user = m_People->FindByExtId(member.ExtId)) user->InGang = &gang;
  Describe(gang);
  return &gang;
}

// What takes two documents counts only when both were written.
void ChatServer::Connect() {
  m_People->Connect();
  for (auto& [id, gang] : m_Gangs)
    std::erase_if(gang.Requests, [&](const JoinRequest& request) {
      // Needs every gang to be adopted, as the asker's own gang may come after the one he asked.
      // Requests dropped here go from memory only; the document changes with the next Store. A
      // second run would enter the gangs in AskedGangs twice.
      User* asker = m_People->FindByExtId(request.From);
      if (!asker || asker->InGang) return true;
      asker->AskedGangs.push_back(&gang);
      return false;
    });
}

void ChatServer::Store(const Gang& gang) {
  m_Archive->Put(s_GangsCollection, gang.Clan.ID, engine::Save<GangRecord>(gang, engine::PlainFormat));
}

void ChatServer::Unstore(const Gang& gang) { m_Archive->Remove(s_GangsCollection, gang.Clan.ID); }

}  // namespace ChatHost
