/*
 * Keeps the players in memory, writes their documents, and handles names, friendships, requests
 * and ignored players. Load adopts the stored records; then Connect has to run once, as it
 * rebuilds the AskedBy pointers, which no document holds. A new login starts as a visitor, whom
 * Store skips until Keep has found room for him. Most changes follow one path: alter the record,
 * store it, and mark the lists of those who see it as due in the outbox. Other code holds pointers
 * to the users, so an entry may go only when nobody refers to it.
 */
#include "server/chat/people.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "net/service/word_filter.h"

namespace ChatHost {

using engine::JsonValue;
using TesselChat::Content;

static bool Holds(const std::vector<std::string>& ids, const std::string& id) {
  return std::ranges::count(ids, id) > 0;
}

DESCRIBE(UserRecord) { FIELDS(Id, ExtId, Name, FriendIds, Ignored, Asked, Attributes, FirstVisit, LastVisit, Address); }

People::People(Outbox& outbox, Archive& archive, const Leaderboards& leaderboards, const StepTime& time,
               const std::string& dataFolder)
    : m_Outbox(outbox), m_Archive(archive), m_Leaderboards(leaderboards), m_Time(time), m_Banned(dataFolder) {
  // The writer keeps a pointer to this object, so the outbox may not ask for lists after the
  // object is gone.
  m_Outbox.Provide(FriendRequests, [this](const User& user) { return FriendRequestsOf(user); });
}

// ---- The database ----

bool People::Load() {
  return ReadRecords<UserRecord>(m_Archive, Collection, [this](UserRecord record) { Adopt(std::move(record)); });
}

User* People::Adopt(UserRecord record) {
  // Both ids are checked before anything is changed, so a rejected record leaves no trace in the
  // maps or the name book.
  if (m_Users.contains(record.Id) || m_UsersByExtId.contains(record.ExtId)) return nullptr;
  KeepWhatFits(record.Attributes, Limits::MaxUserAttributes);
  // References to the elements of an unordered_map survive later insertions. The second map,
  // AskedBy and the rooms rely on that when they hold pointers to users.
  User& user = m_Users[record.Id];
  user.Kept = std::move(record);
  m_UsersByExtId[user.Kept.ExtId] = &user;
  m_Names.Add(user.Kept.Name);
  LastVisit = std::max(LastVisit, user.Kept.LastVisit);
  return &user;
}

// A friendship counts even if only one player's document has it: a chat that was killed may not have written the other.
void People::Connect() {
  for (auto& [id, user] : m_Users) {
    // Today becomes the last visit, so ForgetPassersBy doesn't take such a player for one who has
    // been away since day 0.
    if (user.Kept.LastVisit == 0) NoteVisit(user, user.Kept.Address);  // an earlier version noted no visits
    // Unknown friends are dropped and one-sided friendships completed: if A lists B but B doesn't
    // list A, B gets A here. The second loop needs the finished lists, as it drops requests
    // between friends. The completed list isn't stored at once; the next Store of the player
    // writes it.
    std::erase_if(user.Kept.FriendIds, [&](const std::string& extId) {
      User* other = FindByExtId(extId);
      if (other && !Holds(other->Kept.FriendIds, user.Kept.ExtId)) other->Kept.FriendIds.push_back(user.Kept.ExtId);
      return !other;
    });
  }
  for (auto& [id, user] : m_Users)
    std::erase_if(user.Kept.Asked, [&](const std::string& extId) {
      // From here on, each id left in Asked belongs to an existing player whose AskedBy points
      // back. Changed, FriendRequestsOf and AskFriend use the result of FindByExtId without a
      // check because of this.
      User* other = FindByExtId(extId);
      if (!other || Holds(user.Kept.FriendIds, extId) || other->AskedBy.size() >= Limits::MaxFriendRequests)
        return true;
      other->AskedBy.push_back(&user);
      return false;
    });
}

void People::Store(const User& user) {
  if (!user.IsVisitor) m_Archive.Put(Collection, user.Kept.Id, engine::Save(user.Kept, engine::PlainFormat));
}

// ---- Who there is ----

User* People::Find(const std::string& id) {
  auto found = m_Users.find(id);
  return found == m_Users.end() ? nullptr : &found->second;
}

User* People::FindByExtId(const std::string& extId) const {
  auto found = m_UsersByExtId.find(extId);
  return found == m_UsersByExtId.end() ? nullptr : found->second;
}

User& People::AddVisitor(const std::string& login) {
  // The login may not have a player yet, or Adopt would return null below. Callers look with
  // FindByLogin first.
  UserRecord record{engine::Fingerprint(login)};
  do record.ExtId = engine::random.Guid().substr(0, 8);
  while (m_UsersByExtId.contains(record.ExtId));
  // An external id of 1a2b3c4d gives "Player 1a2b", or "Player 1a2b3c4d" if the short name is
  // taken.
  record.Name = "Player " + record.ExtId.substr(0, 4);
  if (m_Names.Holds(record.Name)) record.Name = "Player " + record.ExtId;
  record.FirstVisit = m_Time.Today;
  User& user = *Adopt(std::move(record));
  user.IsVisitor = true;
  return user;
}

void People::Forget(User& user) {
  // The entry goes last, as the lines before it read their keys from the user. Pointers to him in
  // sessions, rooms, gangs and AskedBy aren't cleared here, so there may be none left.
  m_Names.Remove(user.Kept.Name);
  m_UsersByExtId.erase(user.Kept.ExtId);
  m_Users.erase(m_Users.find(user.Kept.Id));
}

bool People::Keep(User& user) {
  if (!user.IsVisitor) return true;
  // The visitor is in m_Users already, so the limit itself is still allowed: with a limit of 1000,
  // he is kept as the 1000th entry and refused when there are 1001. Other visitors count, too.
  if (m_Users.size() > Limits::MaxUsers) {
    engine::LogWarning("chat: there are {} players, and no room for more", Limits::MaxUsers);
    return false;
  }
  if (!TakeDisk(user, Limits::DiskOfPlayer)) return false;
  // The flag has to change before Store, which would skip him otherwise.
  user.IsVisitor = false;
  Store(user);
  return true;
}

void People::NoteVisit(User& user, const std::string& address) {
  // A player who logs in ten times on one day from one address causes one write, not ten.
  const bool isKnown = user.Kept.LastVisit == m_Time.Today && user.Kept.Address == address;
  user.Kept.LastVisit = m_Time.Today;
  user.Kept.Address = address;
  if (!isKnown) Store(user);
}

bool People::TakeDisk(const User& user, size_t bytes) {
  if (m_Disk.Take(user.Kept.Address, double(bytes), m_Time.Now)) return true;
  engine::LogWarning("chat: the players at {} have used up their room on the disk", user.Kept.Address);
  return false;
}

// Most players come once, and leave neither a name of their own nor anybody who knows them. Such a player misses
// nothing if he gets a new login, as his game sets his attributes each time. But a player with a score may still win a
// prize, and a banned player would be free with a new login.
bool People::IsPasserBy(const User& user) const {
  const UserRecord& kept = user.Kept;
  // Besides showing that he has nothing to lose, these conditions make sure that nobody refers to
  // him. Friendships stand on both sides, and an empty AskedBy means that no other player's Asked
  // holds his id. He may still stand in somebody's Ignored, where PeopleList skips ids it can't
  // find.
  return TesselChat::IsGivenName(kept.Name, kept.ExtId) && user.Sessions.empty() && !user.InGang &&
         user.AskedGangs.empty() && user.AskedBy.empty() && kept.Asked.empty() && kept.FriendIds.empty() &&
         kept.Ignored.empty() && !m_Leaderboards.HasScoreOf(kept.Id) && !m_Banned.Holds(kept.Id);
}

void People::ForgetPassersBy() {
  if (m_Time.Now < m_NextForgetting) return;
  constexpr size_t mostAtOnce = 1000;  // so that no step takes long
  size_t forgotten = 0;
  for (auto next = m_Users.begin(); next != m_Users.end() && forgotten < mostAtOnce;) {
    // The iterator moves on before Forget erases the entry, which would make it invalid.
    User& user = next++->second;
    // With 30 days for LongAway, a player last seen on day 100 stays through day 130 and may go
    // from day 131. The cheap test of the date comes first.
    if (user.Kept.LastVisit + Limits::LongAway >= m_Time.Today || !IsPasserBy(user)) continue;
    m_Archive.Remove(Collection, user.Kept.Id);
    Forget(user);
    ++forgotten;
  }
  // A full batch of 1000 suggests that more are waiting, so the next round follows after 10
  // seconds instead of a day.
  m_NextForgetting = m_Time.Now + (forgotten < mostAtOnce ? 86400 : 10);
}

// ---- Bans ----

bool People::IsBanned(const User* user, const std::string& address) const {
  // Before the login there is no user, and the address alone decides.
  return m_Banned.Holds(address) || (user && m_Banned.Holds(user->Kept.Id));
}

// A banned address hides only players who have come on a single day. The others may share the address by chance.
bool People::IsHidden(const User& user) const {
  // First and last visit on day 100: a banned address hides him. Last visit on day 101: only a ban
  // of his own id does.
  const bool cameAgain = user.Kept.LastVisit > user.Kept.FirstVisit;
  return m_Banned.Holds(user.Kept.Id) || (!cameAgain && m_Banned.Holds(user.Kept.Address));
}

// ---- Names ----

void People::Changed(User& user) {
  // His name and attributes stand in his friends' lists and in the requests on both sides, so all
  // of these become due. OnChanged must be set before the first call, as calling an empty
  // std::function throws.
  Store(user);
  TellFriends(user);
  for (const User* asker : user.AskedBy) m_Outbox.MakeDue(*asker, FriendRequests);
  for (const std::string& extId : user.Kept.Asked) m_Outbox.MakeDue(*FindByExtId(extId), FriendRequests);
  OnChanged(user);
}

void People::TellFriends(const User& user, uint8_t lists) {
  for (const std::string& extId : user.Kept.FriendIds)
    if (const User* other = FindByExtId(extId)) m_Outbox.MakeDue(*other, lists);
}

// Every game logs in to the chat before its player drives with others. An unknown player might be a cheat who claims
// somebody else's name, so he is named by his id.
Drav::PlayerNames People::NamesOf(const Drav::PlayerNames& claimed) {
  // The claimed name is not used. An unknown id 9f8e7d6c gives "Player 9f8e", and a claimed
  // decoration passes through ShownName, which falls back to the plain name if it shows anything
  // else.
  const User* user = Find(claimed.Id);
  Drav::PlayerNames names{claimed.Id, user ? user->Kept.ExtId : claimed.Id,
                          user ? user->Kept.Name : "Player " + claimed.Id.substr(0, 4)};
  const std::string tag = user && user->InGang ? user->InGang->Clan.ClanTag : "";
  if (!claimed.Decorated.empty()) names.Decorated = ShownName(names.Name, tag, claimed.Decorated);
  return names;
}

Reply People::CheckName(User& user, const Message& request) {
  // Cutting at four times the limit bounds the work on huge input, yet leaves enough for TOO_LONG
  // to be found.
  const std::string name(
      engine::FirstUnits(engine::Trim(request.Content["userName"].AsString()), 4 * Limits::LongestName));
  JsonValue invalid = JsonValue::List();
  for (char32_t c : engine::Characters(name))
    if (!engine::IsLetter(c) && !engine::IsDigit(c) &&
        std::u32string_view(U" _-.").find(c) == std::u32string_view::npos)
      invalid.Add(engine::FromCharacters({&c, 1}));
  // No path may return between this line and the Add below, or his name would be free for others.
  // The Add puts back either the old name or the new one.
  m_Names.Remove(user.Kept.Name);  // he may write his own name in another way
  auto findFault = [&]() -> const char* {
    if (invalid.Size() > 0) return "INVALID_CHARACTERS";
    if (engine::UnitCount(name) < Limits::ShortestName || engine::LooksOf(name)[0].empty()) return "TOO_SHORT";
    if (engine::UnitCount(name) > Limits::LongestName) return "TOO_LONG";
    if (LooksLikeAdmin(name)) return "FORBIDDEN_WORD";
    if (CleanSpeak::CleanSpeakFilter::HidesBadWord(name)) return "OBSCENT";
    if (m_Names.Holds(name)) return "OTHER";  // somebody has it
    return nullptr;
  };
  const char* fault = findFault();
  JsonValue answer = fault ? Refusal(fault) : Success();
  answer.Set("userName", name);
  answer.Set("invalid", invalid);
  // Other request types get the same verdict without a change. A new spelling of his own name does
  // count as a renaming, but the identical name stores nothing.
  const bool isRenamed = !fault && request.Type == TypeMessage::UPDATE_USER_INFO && name != user.Kept.Name;
  if (isRenamed) user.Kept.Name = name;
  m_Names.Add(user.Kept.Name);
  if (isRenamed) Changed(user);
  return answer;
}

// ---- Friends, and the ignored ----

// The lists of both players name a request alike: "who>whom", by external ids.
static JsonValue FriendRequestRecord(const UserRecord& from, const UserRecord& to) {
  return Content({{"id", from.ExtId + ">" + to.ExtId},
                  {"fromName", from.Name},
                  {"fromExtId", from.ExtId},
                  {"toExtId", to.ExtId},
                  {"toName", to.Name},
                  {"fromAttributes", ToJson(from.Attributes)},
                  {"toAttributes", ToJson(to.Attributes)}});
}
static std::pair<std::string, std::string> PartiesOf(const Message& request) {
  const std::string& id = request.Content["requestId"].AsString();
  // "1a2b>3c4d" gives 1a2b as the asker and 3c4d as the asked. Without the mark both are empty.
  const size_t mark = id.find('>');
  if (mark == id.npos) return {};
  return {id.substr(0, mark), id.substr(mark + 1)};
}

std::vector<engine::Packet> People::FriendRequestsOf(const User& user) const {
  JsonValue asking = JsonValue::List(), asked = JsonValue::List();
  // Requests of ignored players are hidden, not deleted, so they show up again after StopIgnoring.
  for (const User* other : user.AskedBy)
    if (!user.Ignores(other->Kept.ExtId)) asking.Add(FriendRequestRecord(other->Kept, user.Kept));
  for (const std::string& extId : user.Kept.Asked) asked.Add(FriendRequestRecord(user.Kept, FindByExtId(extId)->Kept));
  return {Frame(TypeMessage::GET_FRIENDS_REQUEST, engine::WriteJson(asking)),
          Frame(TypeMessage::GET_SEND_FRIENDS_REQUEST, engine::WriteJson(asked))};
}

User& People::FirstToGiveWay(const std::vector<User*>& askers) {
  std::map<std::string_view, int> ofAddress;
  for (const User* asker : askers) ++ofAddress[asker->Kept.Address];
  ofAddress[""] = 1;  // players who came only to an earlier version have no address, and nothing in common
  // Among equal counts max_element gives the first, and askers stand in the order in which they
  // asked. Addresses x, y, y, z count 1, 2, 2, 1, so the first one from y gives way. The list may
  // not be empty.
  return **std::ranges::max_element(askers, {}, [&](const User* asker) { return ofAddress[asker->Kept.Address]; });
}

Reply People::AskFriend(User& user, const Message& request) {
  User* other = FindByExtId(request.To);
  // Being asked turns a visitor into a stored player, as the request in the asker's document names
  // him and would point to nobody after a restart.
  if (!other || !Keep(*other)) return Refusal("USER_NOT_FOUND");
  if (other == &user) return Refusal("CANT_ADD_YOURSELF");
  if (Holds(user.Kept.FriendIds, request.To) || Holds(user.Kept.Asked, request.To)) return Success();
  if (user.Kept.FriendIds.size() >= Limits::MaxFriends) return Refusal("TOO_MANY_FRIENDS");
  if (std::ranges::count(user.AskedBy, other)) return Befriend(*other, user);  // both want it
  // New requests go to the end, so the front is his oldest. This limit concerns what he sent, the
  // next one what the other has received.
  if (user.Kept.Asked.size() >= Limits::MaxFriendRequests) DropRequest(user, *FindByExtId(user.Kept.Asked.front()));
  if (other->AskedBy.size() >= Limits::MaxFriendRequests) DropRequest(FirstToGiveWay(other->AskedBy), *other);
  user.Kept.Asked.push_back(request.To);
  other->AskedBy.push_back(&user);
  Store(user);
  m_Outbox.MakeDue(user, FriendRequests);
  m_Outbox.MakeDue(*other, FriendRequests);
  return Success();
}

void People::DropRequest(User& asker, User& asked) {
  // The asker's list decides whether there is a request, so callers may try without looking first.
  // Only the asker is stored, as AskedBy is rebuilt from his document.
  if (std::erase(asker.Kept.Asked, asked.Kept.ExtId) == 0) return;
  std::erase(asked.AskedBy, &asker);
  Store(asker);
  m_Outbox.MakeDue(asker, FriendRequests);
  m_Outbox.MakeDue(asked, FriendRequests);
}

Reply People::AcceptFriend(User& user, const Message& request) {
  auto [who, whom] = PartiesOf(request);
  User* asker = FindByExtId(who);
  // Only the asked player may accept. Befriend then checks that the request really exists, as the
  // id comes from the game.
  return asker && whom == user.Kept.ExtId ? Befriend(*asker, user) : Refusal("OTHER");
}

// If one of them has no room for a friend, the request stands until he has.
JsonValue People::Befriend(User& asker, User& asked) {
  if (!Holds(asker.Kept.Asked, asked.Kept.ExtId)) return Refusal("OTHER");
  // Both sides are checked before either is changed, so a refusal leaves no half of a friendship.
  if (std::max(asker.Kept.FriendIds.size(), asked.Kept.FriendIds.size()) >= Limits::MaxFriends)
    return Refusal("TOO_MANY_FRIENDS");
  for (auto [one, other] : {std::pair(&asked, &asker), std::pair(&asker, &asked)}) {
    if (!Holds(one->Kept.FriendIds, other->Kept.ExtId)) one->Kept.FriendIds.push_back(other->Kept.ExtId);
    Store(*one);
    // His list of gangs holds his friends' gangs, too.
    m_Outbox.MakeDue(*one, other->InGang && !other->InGang->IsListed ? Friends | GangList : Friends);
  }
  // The request goes last, or a chat that is killed in between would have neither it nor the friendship.
  DropRequest(asker, asked);
  // Both may have asked each other. Between friends that request is pointless, too; without one,
  // the call does nothing.
  DropRequest(asked, asker);
  return Success();
}

Reply People::EndFriendRequest(User& user, const Message& request) {
  auto [who, whom] = PartiesOf(request);
  User *asker = FindByExtId(who), *asked = FindByExtId(whom);
  // The asker withdraws it and the asked player declines it by the same request. Anybody else's
  // attempt is passed over without an answer.
  if (asker && asked && (asker == &user || asked == &user)) DropRequest(*asker, *asked);
  return {};
}

Reply People::RemoveFriend(User& user, const Message& request) {
  User* former = FindByExtId(request.Content["userExtId"].AsString());
  if (!former || !Holds(user.Kept.FriendIds, former->Kept.ExtId)) return {};
  for (auto [one, other] : {std::pair(&user, former), std::pair(former, &user)}) {
    std::erase(one->Kept.FriendIds, other->Kept.ExtId);
    Store(*one);
    m_Outbox.MakeDue(*one, Friends);
  }
  return {};
}

Reply People::Ignore(User& user, const Message& request) {
  const std::string& extId = request.Content["userExtId"].AsString();
  std::vector<std::string>& ignored = user.Kept.Ignored;
  User* other = FindByExtId(extId);
  if (!other) return Refusal("USER_NOT_FOUND");
  DropRequest(user, *other);  // or he could still accept it
  if (Holds(ignored, extId)) return Success();
  // The longest ignored player makes way for the new one.
  if (ignored.size() >= Limits::MaxIgnored) ignored.erase(ignored.begin());
  ignored.push_back(extId);
  Store(user);
  m_Outbox.MakeDue(user, Ignored | FriendRequests | GangRequests);
  return Success();
}

Reply People::StopIgnoring(User& user, const Message& request) {
  // He isn't looked up, so an id can be removed even if its player has been forgotten.
  if (std::erase(user.Kept.Ignored, request.Content["userExtId"].AsString()) == 0) return {};
  Store(user);
  m_Outbox.MakeDue(user, Ignored | FriendRequests | GangRequests);
  return {};
}

}  // namespace ChatHost
