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

static const std::string s_UsersCollection = "ChatUsers", s_GangsCollection = "ChatClans";

struct FormerFile {  // users.json, in which earlier versions kept everything, and the logins themselves
  CLASS(FormerFile, void)
  std::vector<UserRecord> Users;
  std::vector<Clan> Clans;
  std::vector<JoinRequest> JoinRequests;
  std::vector<LeaderboardEntry> Scores;
};
DESCRIBE(FormerFile) { FIELDS(Users, Clans, JoinRequests, Scores); }

static void KeepWhatFits(Attributes& attributes, size_t most) {
  for (auto& [key, value] : std::exchange(attributes, {})) SetAttribute(attributes, key, value, most);
}
template <class T> static void KeepFirst(std::vector<T>& list, size_t most) {
  list.resize(std::min(list.size(), most));
}

static const engine::KeptCollections s_Kept{
    {s_UsersCollection, {}}, {s_GangsCollection, {}}, {Leaderboards::Collection, {}}};
constexpr const char* s_DatabaseName = "quenda2-chat";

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

std::string ChatServer::Load() {
  bool isSound = true;
  auto reader = [&]<class Record>(Record record) {
    return [&, record](const JsonValue& document) mutable {
      if (engine::FromJson(record, document, engine::PlainFormat)) return void(Adopt(std::move(record)));
      engine::LogError("chat: the document {} has another form", document["_id"].AsString());
      isSound = false;
    };
  };
  // A chat that knew only some of its players would give the others new identities.
  if (!m_Archive->ReadAll(s_UsersCollection, reader(UserRecord())) ||
      !m_Archive->ReadAll(s_GangsCollection, reader(GangRecord())) || !m_Leaderboards->Load() || !isSound)
    return "The chat's database can't be read; the lines above say why.";
  int64_t lastVisit = 0;
  for (auto& [id, user] : m_Users) lastVisit = std::max(lastVisit, user.Kept.LastVisit);
  if (lastVisit > 0) m_Date.Resume((lastVisit + 1) * 86400);
  ReadDate();
  std::string fault = m_Options.Folder.empty() ? "" : Import(m_Options.Folder + "/users.json");
  Connect();
  return fault;
}

std::string ChatServer::Import(const std::string& file) {
  std::string text;
  FormerFile former;
  if (engine::ReadFile(file, text) == engine::FileState::Missing) return {};
  if (!engine::Load(former, text, engine::PlainFormat, file)) return file + " can't be read: mend it, or move it away.";
  for (UserRecord& record : former.Users) {
    record.Id = engine::Fingerprint(record.Id);
    if (const User* user = Adopt(std::move(record))) Store(*user);
  }
  for (Clan& clan : former.Clans) {
    GangRecord record{std::move(clan)};
    for (const JoinRequest& request : former.JoinRequests)
      if (request.ClanID == record.Clan.ID) record.Requests.push_back(request);
    if (const Gang* gang = Adopt(std::move(record))) Store(*gang);
  }
  for (LeaderboardEntry& score : former.Scores)
    if (Leaderboards::IsValid(score)) m_LastChange = std::max(m_LastChange, m_Leaderboards->Save(score, 0).value_or(0));
  if (!m_Archive->WaitFor(m_LastChange, std::chrono::minutes(10))) return file + " can't be copied into the database.";
  engine::LogInfo("chat: {} is in the database now, and may be deleted", engine::SetFileAside(file, "imported"));
  return {};
}

User* ChatServer::Adopt(UserRecord record) {
  if (m_Users.contains(record.Id) || m_UsersByExtId.contains(record.ExtId)) return nullptr;
  KeepWhatFits(record.Attributes, Limits::MaxUserAttributes);
  KeepFirst(record.FriendIds, Limits::MaxFriends);
  KeepFirst(record.Ignored, Limits::MaxIgnored);
  KeepFirst(record.Asked, Limits::MaxFriendRequests);
  User& user = m_Users[record.Id];
  user.Kept = std::move(record);
  m_UsersByExtId[user.Kept.ExtId] = &user;
  m_Names.Add(user.Kept.Name);
  return &user;
}

Gang* ChatServer::Adopt(GangRecord record) {
  Clan& clan = record.Clan;
  // A stop between two writes may have left a player in the gang that he was leaving, too.
  std::erase_if(clan.MembersExt, [&](const ClanMember& member) {
    const User* user = FindByExtId(member.ExtId);
    return user && user->InGang;
  });
  if (m_Gangs.contains(clan.ID) || clan.MembersExt.empty()) return nullptr;
  if (!Limits::IsPlain(clan.Icon, Limits::LongestIcon)) clan.Icon.clear();
  KeepWhatFits(clan.Attributes, Limits::MaxGangAttributes);
  KeepFirst(clan.MembersExt, Limits::MaxGangMembers);
  KeepFirst(record.Requests, Limits::MaxRequestsOfGang);
  Gang& gang = m_Gangs[clan.ID];
  static_cast<GangRecord&>(gang) = std::move(record);
  for (const std::string& name : ShownNames(gang.Clan)) m_GangNames.Add(name);
  m_GangMembers += gang.Clan.MembersExt.size();
  for (const ClanMember& member : gang.Clan.MembersExt)
    if (User* user = FindByExtId(member.ExtId)) user->InGang = &gang;
  Describe(gang);
  return &gang;
}

// What takes two documents counts only when both were written.
void ChatServer::Connect() {
  for (auto& [id, user] : m_Users) {
    if (user.Kept.LastVisit == 0) NoteVisit(user);  // an earlier version didn't
    std::erase_if(user.Kept.FriendIds, [&](const std::string& extId) {
      const User* other = FindByExtId(extId);
      return !other || std::ranges::count(other->Kept.FriendIds, user.Kept.ExtId) == 0;
    });
    std::erase_if(user.Kept.Asked, [&](const std::string& extId) {
      User* other = FindByExtId(extId);
      if (!other || other->AskedBy.size() >= Limits::MaxFriendRequests) return true;
      other->AskedBy.push_back(&user);
      return false;
    });
  }
  for (auto& [id, gang] : m_Gangs)
    std::erase_if(gang.Requests, [&](const JoinRequest& request) {
      User* asker = FindByExtId(request.From);
      if (!asker || asker->InGang) return true;
      asker->AskedGangs.push_back(&gang);
      return false;
    });
}

void ChatServer::Store(const User& user) {
  if (user.IsVisitor) return;
  m_LastChange = m_Archive->Put(s_UsersCollection, user.Kept.Id, engine::Save(user.Kept, engine::PlainFormat));
}

void ChatServer::Unstore(const User& user) { m_LastChange = m_Archive->Remove(s_UsersCollection, user.Kept.Id); }

void ChatServer::Store(const Gang& gang) {
  m_LastChange = m_Archive->Put(s_GangsCollection, gang.Clan.ID, engine::Save<GangRecord>(gang, engine::PlainFormat));
}

void ChatServer::Unstore(const Gang& gang) { m_LastChange = m_Archive->Remove(s_GangsCollection, gang.Clan.ID); }

}  // namespace ChatHost
