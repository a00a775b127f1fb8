// The chat's players: their names and places, their friends, and whom they don't want to hear.
#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/net/token.h"
#include "engine/text/unicode.h"
#include "foundation/text_helper.h"
#include "net/service/word_filter.h"
#include "server/chat/chat_server.h"

namespace ChatHost {

using engine::JsonValue;
using TesselChat::Content;

static bool Holds(const std::vector<std::string>& ids, const std::string& id) {
  return std::ranges::count(ids, id) > 0;
}

User& ChatServer::AddVisitor(const std::string& login) {
  UserRecord record{engine::Fingerprint(login)};
  do record.ExtId = engine::random.Guid().substr(0, 8);
  while (m_UsersByExtId.contains(record.ExtId));
  record.Name = "Player " + record.ExtId.substr(0, 4);
  if (m_Names.Holds(record.Name)) record.Name = "Player " + record.ExtId;
  record.FirstVisit = m_Time.Today;
  User& user = *Adopt(std::move(record));
  user.IsVisitor = true;
  return user;
}

void ChatServer::RemoveVisitor(User& user) {
  m_Names.Remove(user.Kept.Name);
  m_UsersByExtId.erase(user.Kept.ExtId);
  m_Users.erase(m_Users.find(user.Kept.Id));
}

bool ChatServer::Keep(User& user) {
  if (!user.IsVisitor) return true;
  if (m_Users.size() > Limits::MaxUsers) {
    engine::LogWarning("chat: there are {} players, and no room for more", Limits::MaxUsers);
    return false;
  }
  if (!TakeDisk(user, Limits::DiskOfPlayer)) return false;
  user.IsVisitor = false;
  Store(user);
  return true;
}

void ChatServer::NoteAddress(User& user, const std::string& address) {
  if (std::exchange(user.Kept.Address, address) != address) Store(user);
}

void ChatServer::NoteVisit(User& user) {
  if (user.Kept.LastVisit == m_Time.Today) return;
  user.Kept.LastVisit = m_Time.Today;
  Store(user);
}

bool ChatServer::TakeDisk(const User& user, size_t bytes) {
  if (m_Disk.Take(user.Kept.Address, double(bytes), m_Time.Now)) return true;
  engine::LogWarning("chat: players at {} want more kept than one address may", user.Kept.Address);
  return false;
}

// One of the address from which the most come. It isn't known of those who came only to an earlier version.
User& ChatServer::FirstToGiveWay(std::vector<User*> askers) const {
  std::map<std::string_view, int> ofAddress;
  for (const User* asker : askers) ++ofAddress[asker->Kept.Address];
  ofAddress[""] = 1;
  return **std::ranges::max_element(askers, {}, [&](const User* asker) { return ofAddress[asker->Kept.Address]; });
}

bool ChatServer::IsBanned(const User* user, const std::string& address) const {
  return m_Banned.Holds(address) || (user && m_Banned.Holds(user->Kept.Id));
}

// Of a banned address only guests of one day: who has been here on others may share it by chance.
bool ChatServer::IsHidden(const User& user) const {
  return m_Banned.Holds(user.Kept.Id) || (!user.CameAgain() && m_Banned.Holds(user.Kept.Address));
}

// His own name, which may have his gang's tag, the mark of premium players and a colour around it, with a blank between
// them: more would push it out of sight.
std::string ChatServer::ShownName(const std::string& name, const Gang* gang, const std::string& asked) {
  constexpr std::pair<std::string_view, char> escaped[] = {{"&lt;", '<'}, {"&gt;", '>'}, {"&amp;", '&'}};
  std::string plain;
  for (std::string_view rest = asked; !rest.empty();) {
    if (const size_t mark = Drav::TextHelper::NameMark(rest)) {
      rest.remove_prefix(mark);
      continue;
    }
    const auto sign = std::ranges::find_if(escaped, [&](auto& entry) { return rest.starts_with(entry.first); });
    plain += sign == std::end(escaped) ? rest.front() : sign->second;
    rest.remove_prefix(sign == std::end(escaped) ? 1 : sign->first.size());
  }
  std::string_view called = engine::Trim(plain);
  const std::string tag = gang ? "[" + gang->Clan.ClanTag + "]" : "";
  if (called.starts_with(tag)) called = engine::Trim(called.substr(tag.size()));
  return called == name && plain.size() <= tag.size() + name.size() + 2 ? asked : name;
}

// Most come once, and leave neither a name of their own nor anybody who knows them. With a new login they miss nothing:
// their attributes each game tells anew. But a cup's prize may wait, and whoever is banned would be free.
bool ChatServer::IsPasserBy(const User& user) const {
  const UserRecord& kept = user.Kept;
  return TesselChat::IsGivenName(kept.Name, kept.ExtId) && user.Sessions.empty() && !user.InGang &&
         user.AskedGangs.empty() && user.AskedBy.empty() && kept.Asked.empty() && kept.FriendIds.empty() &&
         kept.Ignored.empty() && !m_Leaderboards->HasScoreOf(kept.Id) && !m_Banned.Holds(kept.Id);
}

// A few at a time, as there may be very many.
void ChatServer::ForgetPassersBy() {
  constexpr size_t mostAtOnce = 1000;
  std::vector<User*> forgotten;
  for (auto user = m_Users.begin(); user != m_Users.end() && forgotten.size() < mostAtOnce; ++user)
    if (user->second.Kept.LastVisit + Limits::LongAway < m_Time.Today && IsPasserBy(user->second))
      forgotten.push_back(&user->second);
  for (User* user : forgotten) {
    Unstore(*user);
    RemoveVisitor(*user);
  }
  m_NextForgetting = m_Time.Now + (forgotten.size() < mostAtOnce ? 86400 : 10);
}

User* ChatServer::FindByLogin(std::string_view login) {
  auto found = m_Users.find(engine::Fingerprint(login));
  return found == m_Users.end() ? nullptr : &found->second;
}

User* ChatServer::FindByExtId(const std::string& extId) const {
  auto found = m_UsersByExtId.find(extId);
  return found == m_UsersByExtId.end() ? nullptr : found->second;
}

void ChatServer::UserChanged(User& user) {
  Store(user);
  TellFriends(user);
  if (user.InGang) GangChanged(*user.InGang);
  for (const User* asker : user.AskedBy) m_Outbox->MakeDue(*asker, FriendRequests);
  for (const std::string& extId : user.Kept.Asked) m_Outbox->MakeDue(*FindByExtId(extId), FriendRequests);
  for (const Gang* gang : user.AskedGangs) TellOwner(*gang);
}

void ChatServer::TellFriends(const User& user, uint8_t lists) {
  for (const std::string& extId : user.Kept.FriendIds)
    if (const User* other = FindByExtId(extId)) m_Outbox->MakeDue(*other, lists);
}

std::string ChatServer::PeopleText(const std::vector<std::string>& extIds) const {
  std::vector<TesselChat::User> people;
  for (const std::string& extId : extIds) {
    const User* user = FindByExtId(extId);
    if (!user) continue;
    TesselChat::User& record =
        people.emplace_back(extId, user->Kept.Name, !user->Sessions.empty(), user->Location, user->Kept.Attributes);
    if (auto room = m_Rooms.find(user->Location.RoomId.value_or("")); room != m_Rooms.end() && room->second.Game) {
      record.UserLocation->PlayersCount = int(room->second.Game->Players.size());
      record.UserLocation->MaxPlayers = room->second.Game->Size;
    }
  }
  return engine::Save(people, TesselChat::WireFormat);
}

// The sender's and the receiver's lists name one request alike: "who>whom".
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
  const size_t mark = id.find('>');
  if (mark == id.npos) return {};
  return {id.substr(0, mark), id.substr(mark + 1)};
}

std::vector<engine::Packet> ChatServer::PeopleOf(const User& user, List list) const {
  if (list == Friends) return {Frame(TypeMessage::GET_FRIENDS, PeopleText(user.Kept.FriendIds))};
  if (list == Ignored) return {Frame(TypeMessage::GET_BLACK_LIST, PeopleText(user.Kept.Ignored))};
  JsonValue asking = JsonValue::List(), asked = JsonValue::List();
  for (const User* other : user.AskedBy)
    if (!user.Ignores(other->Kept.ExtId)) asking.Add(FriendRequestRecord(other->Kept, user.Kept));
  for (const std::string& extId : user.Kept.Asked) asked.Add(FriendRequestRecord(user.Kept, FindByExtId(extId)->Kept));
  return {Frame(TypeMessage::GET_FRIENDS_REQUEST, engine::WriteJson(asking)),
          Frame(TypeMessage::GET_SEND_FRIENDS_REQUEST, engine::WriteJson(asked))};
}

Reply ChatServer::ChangeLocation(User& user, const Message& request) {
  auto text = [&](const char* name, size_t most) {
    const std::string& given = request.Content[name].AsString();
    return Limits::IsPlain(given, most) ? given : "";
  };
  TesselChat::UserLocation place{text("locationId", Limits::LongestId), text("roomId", Limits::LongestId),
                                 text("name", Limits::LongestPlace)};
  const TesselChat::UserLocation& old = user.Location;
  if (place.LocationId == old.LocationId && place.RoomId == old.RoomId && place.Name == old.Name) return {};
  user.Location = std::move(place);
  TellFriends(user);
  return {};
}

Reply ChatServer::CheckNickname(User& user, const Message& request) {
  return CheckName(user, request.Content["userName"].AsString(), false);
}
Reply ChatServer::Rename(User& user, const Message& request) {
  return CheckName(user, request.Content["userName"].AsString(), true);
}

static size_t PlaceOfAdmin(const std::string& text) {
  size_t place = text.npos;
  for (const std::string& look : engine::LooksOf(text))
    for (const char* word : {"admin", "ADMIN"})
      for (const std::string& lookOfWord : engine::LooksOf(word)) place = std::min(place, look.find(lookOfWord));
  return place;
}
bool LooksLikeAdmin(const std::string& name) {
  // Nobody reads it in this word, unless it is written as in bADMINton.
  static const engine::Pattern harmless("badminton|Badminton|BADMINTON");
  if (PlaceOfAdmin(harmless.Replace(name, " ")) != name.npos) return true;
  // With anything between its letters it is read from the beginning of a word: A.d-m 1 i n, but not Mad Mini.
  std::string letters;
  const std::u32string characters = engine::Characters(name);
  for (size_t i = characters.size(); i-- > 0;) {
    if (!engine::IsLetter(characters[i])) continue;
    letters.insert(0, engine::FromCharacters({&characters[i], 1}));
    const bool isFirst = i == 0 || !engine::IsLetter(characters[i - 1]);
    if (isFirst && PlaceOfAdmin(letters) == 0) return true;
  }
  return false;
}

// A game comes here before its player drives with others. Whoever hasn't been here can't choose how they read him.
Drav::PlayerNames ChatServer::NamesOf(const Drav::PlayerNames& given) const {
  const auto user = m_Users.find(given.Id);
  const bool isKnown = user != m_Users.end();
  Drav::PlayerNames names{given.Id, isKnown ? user->second.Kept.ExtId : given.Id,
                          isKnown ? user->second.Kept.Name : "Player " + given.Id.substr(0, 4)};
  if (!given.Decorated.empty())
    names.Decorated = ShownName(names.Name, isKnown ? user->second.InGang : nullptr, given.Decorated);
  return names;
}

Reply ChatServer::CheckName(User& user, const std::string& given, bool rename) {
  const std::string name(engine::FirstUnits(engine::Trim(given), 4 * Limits::LongestName));
  JsonValue invalid = JsonValue::List();
  for (char32_t c : engine::Characters(name))
    if (!engine::IsLetter(c) && !engine::IsDigit(c) &&
        std::u32string_view(U" _-.").find(c) == std::u32string_view::npos)
      invalid.Add(engine::FromCharacters({&c, 1}));
  m_Names.Remove(user.Kept.Name);  // which he may write in another way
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
  const bool isRenamed = !fault && rename && name != user.Kept.Name;
  if (isRenamed) user.Kept.Name = name;
  m_Names.Add(user.Kept.Name);
  if (isRenamed) UserChanged(user);
  return answer;
}

Reply ChatServer::AskFriend(User& user, const Message& request) {
  User* other = FindByExtId(request.To);
  if (!other || !Keep(*other)) return Refusal("USER_NOT_FOUND");
  if (other == &user) return Refusal("CANT_ADD_YOURSELF");
  if (Holds(user.Kept.FriendIds, request.To) || Holds(user.Kept.Asked, request.To)) return Success();
  if (user.Kept.FriendIds.size() >= Limits::MaxFriends) return Refusal("TOO_MANY_FRIENDS");
  if (std::ranges::count(user.AskedBy, other)) return Befriend(*other, user);  // both want it
  // The oldest give way, so that nobody can stop up another's door.
  if (user.Kept.Asked.size() >= Limits::MaxFriendRequests)
    EndFriendRequest(user, *FindByExtId(user.Kept.Asked.front()));
  if (other->AskedBy.size() >= Limits::MaxFriendRequests) EndFriendRequest(FirstToGiveWay(other->AskedBy), *other);
  user.Kept.Asked.push_back(request.To);
  other->AskedBy.push_back(&user);
  Store(user);
  m_Outbox->MakeDue(user, FriendRequests);
  m_Outbox->MakeDue(*other, FriendRequests);
  return Success();
}

bool ChatServer::EndFriendRequest(User& asker, User& asked) {
  if (std::erase(asker.Kept.Asked, asked.Kept.ExtId) == 0) return false;
  std::erase(asked.AskedBy, &asker);
  Store(asker);
  m_Outbox->MakeDue(asker, FriendRequests);
  m_Outbox->MakeDue(asked, FriendRequests);
  return true;
}

Reply ChatServer::AcceptFriend(User& user, const Message& request) {
  auto [who, whom] = PartiesOf(request);
  User* asker = FindByExtId(who);
  return asker && whom == user.Kept.ExtId ? Befriend(*asker, user) : Refusal("OTHER");
}

// Where one of them has no room for a friend, the request stands until he has.
JsonValue ChatServer::Befriend(User& asker, User& asked) {
  if (!Holds(asker.Kept.Asked, asked.Kept.ExtId)) return Refusal("OTHER");
  if (std::max(asker.Kept.FriendIds.size(), asked.Kept.FriendIds.size()) >= Limits::MaxFriends)
    return Refusal("TOO_MANY_FRIENDS");
  EndFriendRequest(asker, asked);
  EndFriendRequest(asked, asker);
  for (auto [one, other] : {std::pair(&asked, &asker), std::pair(&asker, &asked)}) {
    if (!Holds(one->Kept.FriendIds, other->Kept.ExtId)) one->Kept.FriendIds.push_back(other->Kept.ExtId);
    Store(*one);
    m_Outbox->MakeDue(*one, other->InGang && !other->InGang->IsListed ? Friends | Gangs : Friends);
  }
  return Success();
}

Reply ChatServer::DeclineFriend(User& user, const Message& request) {
  auto [who, whom] = PartiesOf(request);
  if (User* asker = FindByExtId(who); asker && whom == user.Kept.ExtId) EndFriendRequest(*asker, user);
  return {};
}

Reply ChatServer::WithdrawFriend(User& user, const Message& request) {
  if (User* asked = FindByExtId(PartiesOf(request).second)) EndFriendRequest(user, *asked);
  return {};
}

Reply ChatServer::RemoveFriend(User& user, const Message& request) {
  User* former = FindByExtId(request.Content["userExtId"].AsString());
  if (!former || !Holds(user.Kept.FriendIds, former->Kept.ExtId)) return {};
  for (auto [one, other] : {std::pair(&user, former), std::pair(former, &user)}) {
    std::erase(one->Kept.FriendIds, other->Kept.ExtId);
    Store(*one);
    m_Outbox->MakeDue(*one, Friends);
  }
  return {};
}

Reply ChatServer::Ignore(User& user, const Message& request) {
  const std::string& extId = request.Content["userExtId"].AsString();
  std::vector<std::string>& ignored = user.Kept.Ignored;
  User* other = FindByExtId(extId);
  if (!other) return Refusal("USER_NOT_FOUND");
  EndFriendRequest(user, *other);  // or he could still accept it
  if (Holds(ignored, extId)) return Success();
  if (ignored.size() >= Limits::MaxIgnored) ignored.erase(ignored.begin());
  ignored.push_back(extId);
  Store(user);
  m_Outbox->MakeDue(user, Ignored | FriendRequests | GangRequests);
  return Success();
}

Reply ChatServer::StopIgnoring(User& user, const Message& request) {
  if (std::erase(user.Kept.Ignored, request.Content["userExtId"].AsString()) == 0) return {};
  Store(user);
  m_Outbox->MakeDue(user, Ignored | FriendRequests | GangRequests);
  return {};
}

}  // namespace ChatHost
