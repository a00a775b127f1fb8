/*
 * Keeps gangs, their members and the requests to join, and brings each change to the archive, the
 * players and the game server. Players have to be known before Load, since Adopt links them to
 * their gangs; Connect follows, once all gangs are there. Most requests of players end in Changed
 * or RequestsChanged, which store the gang and mark lists as due, and the functions given to the
 * outbox in the constructor build those lists. A request to join stands in both Gang::Requests and
 * User::AskedGangs, and the two must change together.
 */
#include "server/chat/gangs.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/net/token.h"
#include "net/service/word_filter.h"

namespace ChatHost {

DESCRIBE(GangRecord) { FIELDS(Clan, Requests, Gifts, Founded); }

static constexpr const char *s_Owner = "owner", *s_Member = "member";

Gangs::Gangs(Outbox& outbox, People& people, Rooms& rooms, Archive& archive, const StepTime& time)
    : m_Outbox(outbox), m_People(people), m_Rooms(rooms), m_Archive(archive), m_Time(time) {
  // Both lists have the same content and differ only in how soon they are sent. The functions hold
  // `this`, so the object must stay in place while the outbox and People can call them.
  for (List list : {GangList, GangNews})
    m_Outbox.Provide(list, [this](const User& user) { return std::vector{ListFor(user)}; });
  m_Outbox.Provide(GangRequests, [this](const User& user) { return RequestsOf(user); });
  // A player's name and attributes are copied into his gang's text, and his name is shown to the
  // owners of the gangs he has asked, so both have to be renewed.
  m_People.OnChanged = [this](User& user) {
    if (user.InGang) Changed(*user.InGang);
    for (const Gang* gang : user.AskedGangs) TellOwner(*gang);
  };
}

// ---- The database ----

bool Gangs::Load() {
  return ReadRecords<GangRecord>(m_Archive, Collection, [this](GangRecord record) { Adopt(std::move(record)); });
}

// Takes a stored gang into memory, or returns null if its ID is already there or no member is
// left. What is too long for today's limits is cut: the icon is emptied, and attributes are kept
// as far as they fit.
Gang* Gangs::Adopt(GangRecord record) {
  Clan& clan = record.Clan;
  // If the chat was killed while a player changed gangs, both may be stored with him. Only the first one keeps him.
  std::erase_if(clan.MembersExt, [&](const ClanMember& member) {
    // A member whom People doesn't know stays in the record; only one who already belongs to an
    // adopted gang is taken out.
    const User* user = m_People.FindByExtId(member.ExtId);
    return user && user->InGang;
  });
  if (m_Gangs.contains(clan.ID) || clan.MembersExt.empty()) return nullptr;
  if (!Limits::IsPlain(clan.Icon, Limits::LongestIcon)) clan.Icon.clear();
  KeepWhatFits(clan.Attributes, Limits::MaxGangAttributes);
  Gang& gang = m_Gangs[clan.ID];
  // The cast assigns the stored part alone. After the move `clan` refers to an emptied record, so
  // everything below reads gang.Clan instead.
  static_cast<GangRecord&>(gang) = std::move(record);
  for (const std::string& name : gang.Names()) m_Names.Add(name);
  m_Members += gang.Clan.MembersExt.size();
  for (const ClanMember& member : gang.Clan.MembersExt)
    if (User* user = m_People.FindByExtId(member.ExtId)) user->InGang = &gang;
  WriteText(gang);
  return &gang;
}

// Can run only after all gangs are adopted, because a gang that is read later may hold an asker as
// its member. Requests from unknown players and from members of a gang are dropped. RequestsOf,
// Delete and AnswerRequest rely on this and use the asker without a check for null.
void Gangs::Connect() {
  for (auto& [id, gang] : m_Gangs)
    std::erase_if(gang.Requests, [&](const JoinRequest& request) {
      User* asker = m_People.FindByExtId(request.From);
      if (!asker || asker->InGang) return true;
      asker->AskedGangs.push_back(&gang);
      return false;
    });
}

void Gangs::Store(const Gang& gang) {
  // Saving as a GangRecord leaves out Text and IsListed, which are made anew in memory.
  m_Archive.Put(Collection, gang.Clan.ID, engine::Save<GangRecord>(gang, engine::PlainFormat));
}

// ---- Gangs and their members ----

Gang* Gangs::Find(const std::string& id) {
  auto found = m_Gangs.find(id);
  return found == m_Gangs.end() ? nullptr : &found->second;
}

// If nobody has the owner's role, the first member counts as owner. There must be at least one
// member: Adopt takes no empty gang, and Remove deletes a gang rather than emptying it.
static const std::string& OwnerOf(const Gang& gang) {
  const std::vector<ClanMember>& members = gang.Clan.MembersExt;
  auto owner = std::ranges::find(members, s_Owner, &ClanMember::Role);
  return (owner == members.end() ? members.front() : *owner).ExtId;
}

Gang* Gangs::OwnGang(const User& user) {
  return user.InGang && OwnerOf(*user.InGang) == user.Kept.ExtId ? user.InGang : nullptr;
}

// Refreshes the members' copied data and then the JSON that the lists are put together from, so a
// change to gang.Clan isn't seen by players until this has run. An unknown member keeps his last
// name but loses his attributes.
void Gangs::WriteText(Gang& gang) {
  for (ClanMember& member : gang.Clan.MembersExt) {
    const User* user = m_People.FindByExtId(member.ExtId);
    if (user) member.Name = user->Kept.Name;
    member.Attributes = user ? user->Kept.Attributes : Attributes();
  }
  gang.Text = engine::Save(gang.Clan, TesselChat::WireFormat);
}

// WriteText comes before Store, so that the refreshed names are what is stored. Only the members
// are told here; everybody else gets the news through SendNews.
void Gangs::Changed(Gang& gang, bool concernsGameServer) {
  ListChanged(concernsGameServer);
  WriteText(gang);
  Store(gang);
  for (const ClanMember& member : gang.Clan.MembersExt)
    if (const User* user = m_People.FindByExtId(member.ExtId)) m_Outbox.MakeDue(*user, GangList | GangRequests);
}

// The loop at the end stops because EndRequest takes the gang out of AskedGangs. That holds only
// while each gang in there really has a request from him.
void Gangs::AddMember(Gang& gang, User& user, const char* role) {
  gang.Clan.MembersExt.push_back({user.Kept.ExtId, user.Kept.Name, role});
  user.InGang = &gang;
  ++m_Members;
  Changed(gang);
  // His requests go last, or a chat that is killed in between would have neither them nor the member.
  while (!user.AskedGangs.empty()) EndRequest(*user.AskedGangs.back(), user);
}

void Gangs::Remove(Gang& gang, const std::string& extId) {
  std::vector<ClanMember>& members = gang.Clan.MembersExt;
  const auto member = std::ranges::find(members, extId, &ClanMember::ExtId);
  if (member == members.end()) return;
  if (members.size() == 1) return Delete(gang);
  // Read before the erasure, because OwnerOf would name somebody else afterwards.
  const bool wasOwner = OwnerOf(gang) == extId;
  members.erase(member);
  --m_Members;
  if (wasOwner) members.front().Role = s_Owner;
  // Changed reaches only those who are still members, so the one who left gets his lists here.
  MemberLeft(extId, gang);
  Changed(gang);
}

// The order matters. Requests end first, since EndRequest stores the gang and looks up its owner;
// the archive entry goes after that, or it would be written again. The erasure comes last, and
// from then on the reference is invalid, also for the caller.
void Gangs::Delete(Gang& gang) {
  while (!gang.Requests.empty()) EndRequest(gang, *m_People.FindByExtId(gang.Requests.back().From));
  m_Members -= gang.Clan.MembersExt.size();
  for (const ClanMember& member : gang.Clan.MembersExt) MemberLeft(member.ExtId, gang);
  for (const std::string& name : gang.Names()) m_Names.Remove(name);
  m_Archive.Remove(Collection, gang.Clan.ID);
  m_Gangs.erase(m_Gangs.find(gang.Clan.ID));
  ListChanged();
}

void Gangs::MemberLeft(const std::string& extId, const Gang& gang) {
  User* user = m_People.FindByExtId(extId);
  if (!user) return;
  user->InGang = nullptr;
  // The gang's ID is also the ID of its room.
  m_Rooms.Leave(*user, gang.Clan.ID);
  m_Outbox.MakeDue(*user, GangList | GangRequests);
}

// If all places are taken, this deletes the gang whose members have stayed away for the longest time. But a gang stays
// if one of its members came within the last month.
bool Gangs::MakeRoom(bool isForGang) {
  const bool hasRoomForGang = !isForGang || m_Gangs.size() < Limits::MaxGangs;
  if (hasRoomForGang && m_Members < Limits::MaxMembersOfAllGangs) return true;
  // The latest day on which one of the members was there. A player who is connected counts as
  // there today, whatever his stored LastVisit says, and an unknown one doesn't count. A gang of
  // unknown members alone gets day 0 and so goes first.
  auto lastVisit = [this](const auto& entry) {
    int64_t last = 0;
    for (const ClanMember& member : entry.second.Clan.MembersExt)
      if (const User* user = m_People.FindByExtId(member.ExtId))
        last = std::max(last, user->Sessions.empty() ? user->Kept.LastVisit : m_Time.Today);
    return last;
  };
  auto forsaken = std::ranges::min_element(m_Gangs, {}, lastVisit);
  // The gang stays as long as the last visit plus LongAway reaches today, so it can go on the day
  // after that at the earliest.
  if (lastVisit(*forsaken) + Limits::LongAway >= m_Time.Today) {
    engine::LogWarning("chat: there are {} gangs with {} members, and no room for more", m_Gangs.size(), m_Members);
    return false;
  }
  Delete(forsaken->second);
  return true;
}

// ---- Requests to join ----

void Gangs::EndRequest(Gang& gang, User& asker) {
  // Does nothing if there is no such request, so Withdraw can call it for whatever gang the player
  // names.
  if (std::erase_if(gang.Requests, [&](auto& request) { return request.From == asker.Kept.ExtId; }) == 0) return;
  std::erase(asker.AskedGangs, &gang);
  RequestsChanged(gang, asker);
}

// The asker and the owner each see the request in a list of their own. The list of gangs doesn't
// contain requests, so neither WriteText nor ListChanged is needed.
void Gangs::RequestsChanged(Gang& gang, const User& asker) {
  m_Outbox.MakeDue(asker, GangRequests);
  Store(gang);
  TellOwner(gang);
}

void Gangs::TellOwner(const Gang& gang) {
  if (const User* owner = m_People.FindByExtId(OwnerOf(gang))) m_Outbox.MakeDue(*owner, GangRequests);
}

std::vector<engine::Packet> Gangs::RequestsOf(const User& user) {
  std::vector<JoinRequest> own, incoming;
  // The result of the search is used unchecked, since each gang in AskedGangs holds a request from
  // him.
  for (const Gang* gang : user.AskedGangs)
    own.push_back(*std::ranges::find(gang->Requests, user.Kept.ExtId, &JoinRequest::From));
  if (const Gang* gang = OwnGang(user)) incoming = gang->Requests;
  // Only this copy is thinned out. The request of an ignored player still stands and takes up a
  // place in the gang.
  std::erase_if(incoming, [&](const JoinRequest& request) { return user.Ignores(request.From); });
  // The stored name dates from when he asked, so the copies get his present one.
  for (auto* requests : {&own, &incoming})
    for (JoinRequest& request : *requests) request.FromName = m_People.FindByExtId(request.From)->Kept.Name;
  return {Frame(TypeMessage::CLAN_PLAYER_JOIN_REQUEST, engine::Save(own, TesselChat::WireFormat)),
          Frame(TypeMessage::CLAN_ADMIN_REQUEST_LIST, engine::Save(incoming, TesselChat::WireFormat))};
}

// ---- The list of gangs ----

bool Gangs::IsHidden(const Gang& gang) const {
  // One member who is visible or unknown is enough to show the gang.
  return std::ranges::all_of(gang.Clan.MembersExt, [this](const ClanMember& member) {
    const User* user = m_People.FindByExtId(member.ExtId);
    return user && m_People.IsHidden(*user);
  });
}

void Gangs::ListChanged(bool concernsGameServer) {
  m_ListIsOld = m_HasNewsForPlayers = true;
  // With |= a change that doesn't concern the game server can't cancel earlier news that still has
  // to go out.
  HasNewsForGameServer |= concernsGameServer;
}

// The list holds all gangs while they fit. Later it holds the newest ones that still take members, and the largest.
void Gangs::WriteList() {
  // Many changes cost one rebuilding: the flag is cleared here, and the list is written again only
  // after the next ListChanged.
  if (!std::exchange(m_ListIsOld, false)) return;
  std::vector<Gang*> gangs;
  for (auto& [id, gang] : m_Gangs) {
    gang.IsListed = false;
    if (!IsHidden(gang)) gangs.push_back(&gang);
  }
  m_List = "[";
  // Adds gangs from the highest rank down while the list stays below `most` bytes. One that
  // doesn't fit is passed over, and a shorter one after it may still get in. With 700 bytes in the
  // list and a limit of 1000, a text of 299 bytes is added and one of 300 isn't.
  auto fillUpTo = [&](size_t most, auto rank) {
    std::ranges::stable_sort(gangs, std::greater(), rank);
    for (Gang* gang : gangs) {
      if (gang->IsListed || m_List.size() + gang->Text.size() >= most) continue;
      gang->IsListed = true;
      m_List.append(m_List.size() > 1 ? "," : "").append(gang->Text);
    }
  };
  // Full gangs get rank 0 and so come after all that have places, the newest of which lead. The
  // second call goes on with the same list up to its own limit and skips what is already in it.
  fillUpTo(Limits::MaxNewGangs,
           [](const Gang* gang) { return gang->Clan.MembersExt.size() < Limits::MaxGangMembers ? gang->Founded : 0; });
  fillUpTo(Limits::MaxGangList,
           [](const Gang* gang) { return std::pair(gang->Clan.MembersExt.size(), gang->Clan.Experience); });
  // m_List itself stays without the closing bracket, so that ListFor can add gangs behind it.
  m_ListFrame = Frame(TypeMessage::CLAN_LIST, m_List + "]");
}

// Unlike the list for players, this one has no limit on its size. It relies on Text being up to
// date, which Changed and Adopt see to.
std::string Gangs::AllText() const {
  std::string text = "[";
  for (auto& [id, gang] : m_Gangs)
    if (!IsHidden(gang)) text.append(text.size() > 1 ? "," : "").append(gang.Text);
  return text + "]";
}

engine::Packet Gangs::ListFor(const User& user) {
  // Has to come first, because it sets the IsListed marks and the m_List that are used below.
  WriteList();
  // If the list lacks his own gang, those that he has asked, or his friends' gangs, he gets them behind it.
  std::vector<Gang*> gangs = user.InGang ? std::vector{user.InGang} : user.AskedGangs;
  // Friends' gangs that are hidden are left out, but his own and those he has asked are not tested
  // for that.
  for (const std::string& extId : user.Kept.FriendIds)
    if (const User* other = m_People.FindByExtId(extId); other && other->InGang && !IsHidden(*other->InGang))
      if (!std::ranges::count(gangs, other->InGang)) gangs.push_back(other->InGang);
  std::string own;
  // The additions have a limit of their own for each player. m_List always holds at least "[", so
  // a comma is needed as soon as the two sizes together exceed 1.
  for (const Gang* gang : gangs)
    if (!gang->IsListed && own.size() + gang->Text.size() < Limits::MaxOwnGangs)
      own.append(m_List.size() + own.size() > 1 ? "," : "").append(gang->Text);
  // Without additions, the frame that WriteList made once serves all players.
  return own.empty() ? *m_ListFrame : Frame(TypeMessage::CLAN_LIST, m_List + own + "]");
}

// A gang's members are sent the list at once when it changes, everybody else at most once a minute. While a player
// drives with others, a long list comes less often.
void Gangs::SendNews() {
  // If it is too early, the flag stays set, so the news is only put off and goes out in a later
  // call.
  if (!m_HasNewsForPlayers || m_Time.Now < m_NextNews) return;
  m_HasNewsForPlayers = false;
  m_NextNews = m_Time.Now + Limits::GangNewsAgain;
  for (auto& [id, session] : m_Outbox.Sessions)
    if (session.Who) m_Outbox.MakeDue(session, GangNews);
}

// ---- What players ask ----

static const char* FaultInDescription(const std::string& description) {
  // Bytes of characters beyond ASCII are negative where char is signed, and c >= 0 lets them pass.
  // Line breaks and tabs are allowed.
  auto isControl = [](char c) { return c >= 0 && c < ' ' && c != '\n' && c != '\r' && c != '\t'; };
  if (engine::IsBlank(description)) return "CLAN_DESC_EMPTY";
  if (engine::UnitCount(description) > Limits::LongestDescription) return "CLAN_DESC_TOO_LONG";
  if (std::ranges::any_of(description, isControl) || CleanSpeak::CleanSpeakFilter::HidesBadWord(description))
    return "CLAN_DESC_OBSCENE";
  return nullptr;
}

// The gang is a local value until all checks are passed, so a refusal leaves nothing behind in
// m_Gangs or m_Names.
Reply Gangs::Create(User& user, const Message& request) {
  if (user.InGang) return Refusal("CLAN_USER_IN_CLAN");
  Gang gang;
  gang.Founded = UnixMilliseconds();
  const Clan& clan = gang.Clan = {.ID = engine::random.Guid(),
                                  .Name = std::string(engine::Trim(request.Content["clanName"].AsString())),
                                  .Icon = request.Content["clanIcon"].AsString(),
                                  .ClanTag = request.Content["clanTag"].AsString(),
                                  .Description = request.Content["clanDesc"].AsString()};
  // m_Names holds each gang's name both alone and with its tag in front, so both forms of the new
  // one are looked up.
  auto isTaken = [this](const std::string& name) { return m_Names.Holds(name); };
  const size_t length = engine::UnitCount(clan.Name);
  if (length < Limits::ShortestName || length > Limits::LongestName || !Limits::IsPlain(clan.Name, Limits::LongestId) ||
      engine::LooksOf(clan.Name)[0].empty() || std::ranges::any_of(gang.Names(), isTaken) ||
      LooksLikeAdmin(clan.Name) || CleanSpeak::CleanSpeakFilter::HidesBadWord(clan.Name))
    return Refusal("CLAN_NAME_INVALID");
  if (engine::UnitCount(clan.ClanTag) > Limits::LongestTag) return Refusal("CLAN_TAG_TOO_LONG");
  if (!Limits::IsPlain(clan.ClanTag, Limits::LongestId) || LooksLikeAdmin(clan.ClanTag) ||
      CleanSpeak::CleanSpeakFilter::HidesBadWord(clan.ClanTag))
    return Refusal("CLAN_TAG_OBSCENE");
  if (const char* fault = FaultInDescription(clan.Description)) return Refusal(fault);
  if (!Limits::IsPlain(clan.Icon, Limits::LongestIcon)) return Refusal("OTHER");
  // MakeRoom may delete another gang, so it comes after everything that could refuse the request.
  if (!m_People.TakeDisk(user, Limits::DiskOfGang) || !MakeRoom(true)) return Refusal("CLAN_TOO_MANY");
  // The names are read before the next line moves the gang away. `clan` refers into that local
  // gang, so it mustn't be used after the move either.
  for (const std::string& name : gang.Names()) m_Names.Add(name);
  AddMember(m_Gangs.emplace(clan.ID, std::move(gang)).first->second, user, s_Owner);
  // His friends and the players in his room may be waiting to join.
  m_People.TellFriends(user, GangList);
  // Changed tells only the founder, who is the sole member so far. Players in the global room
  // aren't told here; they get the list through SendNews.
  for (const Room* room : user.Rooms)
    if (room->Id != GlobalRoomId)
      for (const User* member : room->Members) m_Outbox.MakeDue(*member, GangList);
  return Success();
}

Reply Gangs::Ask(User& user, const Message& request) {
  Gang* gang = Find(request.Content["clanId"].AsString());
  if (!gang) return Refusal("CLAN_NOT_FOUND");
  if (user.InGang) return Refusal("CLAN_USER_IN_CLAN");
  if (std::ranges::count(user.AskedGangs, gang)) return Refusal("CLAN_REQUEST_ACTIVE");
  // At his limit, his oldest request gives way to the new one instead of the new one being
  // refused.
  if (user.AskedGangs.size() >= Limits::MaxGangRequestsOfUser) EndRequest(*user.AskedGangs.front(), user);
  if (gang->Requests.size() >= Limits::MaxRequestsOfGang) {
    // If the gang has no place for another request, People chooses among the askers whose request
    // ends.
    std::vector<User*> askers;
    for (const JoinRequest& earlier : gang->Requests) askers.push_back(m_People.FindByExtId(earlier.From));
    EndRequest(*gang, People::FirstToGiveWay(askers));
  }
  gang->Requests.push_back({engine::random.Guid(), gang->Clan.ID, user.Kept.ExtId, user.Kept.Name});
  user.AskedGangs.push_back(gang);
  RequestsChanged(*gang, user);
  return Success();
}

Reply Gangs::Withdraw(User& user, const Message& request) {
  if (Gang* gang = Find(request.Content["clanId"].AsString())) EndRequest(*gang, user);
  return {};
}

// If he is the owner, Remove hands the role on, and if he is the last member, it deletes the gang.
Reply Gangs::Leave(User& user, const Message&) {
  if (user.InGang) Remove(*user.InGang, user.Kept.ExtId);
  return {};
}

Reply Gangs::AddExperience(User& user, const Message& request) {
  const int64_t xp = request.Content["xp"].AsInteger();
  const std::string& gangId = request.Content["clanId"].AsString();
  const std::string gift = engine::Fingerprint(request.RequestId);
  Gang* gang = gangId.empty() ? user.InGang : Find(gangId);  // games of earlier versions don't name it
  // A game that missed the answer asks again, perhaps after the chat has started anew.
  if (gang && std::ranges::count(gang->Gifts, gift) > 0) return Success();
  // Comes after the search for the gift, so a repeated request still gets its success if he has
  // left the gang in the meantime.
  if (!gang || gang != user.InGang) return Refusal("CLAN_USER_NOT_MEMBER");
  if (xp < 1 || xp > INT32_MAX) return Refusal("OTHER");
  Clan& clan = gang->Clan;
  // InGang is set only for players who are in the member list, so the search finds him.
  ClanMember& member = *std::ranges::find(clan.MembersExt, user.Kept.ExtId, &ClanMember::ExtId);
  // Refused only when both are at the maximum. If just one is, the other can still grow, and the
  // sum in 64 bits is capped: 2147483000 + 1000 becomes 2147483647.
  if (clan.Experience == INT32_MAX && member.Experience == INT32_MAX) return Refusal("OTHER");
  for (int32_t* experience : {&clan.Experience, &member.Experience})
    *experience = int32_t(std::min<int64_t>(*experience + xp, INT32_MAX));
  std::vector<std::string>& gifts = gang->Gifts;
  if (gifts.size() >= Limits::MaxKeptGifts) gifts.erase(gifts.begin());
  // Requests without an ID would all have the same fingerprint, and the second would be taken for
  // a repetition of the first, so they aren't kept.
  if (!request.RequestId.empty()) gifts.push_back(gift);
  // The new experience is stored and goes to players, but isn't news for the game server.
  Changed(*gang, false);
  return Success();
}

Reply Gangs::AnswerRequest(User& user, const Message& answer) {
  Gang* gang = OwnGang(user);
  if (!gang) return {};
  const auto request = std::ranges::find(gang->Requests, answer.Content["requestId"].AsString(), &JoinRequest::ID);
  if (request == gang->Requests.end()) return {};
  User& asker = *m_People.FindByExtId(request->From);
  // For an acceptance, the gang's own limit is tested before MakeRoom, so a full gang never causes
  // another one to be deleted. AddMember then ends all requests of the asker, including this one.
  if (answer.Type == TypeMessage::CLAN_ADMIN_REQUEST_DECLINE)
    EndRequest(*gang, asker);
  else if (gang->Clan.MembersExt.size() < Limits::MaxGangMembers && MakeRoom(false) &&
           m_People.TakeDisk(asker, Limits::DiskOfMember))
    AddMember(*gang, asker, s_Member);
  else
    m_Outbox.MakeDue(user, GangRequests);  // the owner sees that the request still stands
  return {};
}

Reply Gangs::RemoveMember(User& user, const Message& request) {
  const std::string& extId = request.Content["userId"].AsString();
  // The owner can't remove himself here; he goes through Leave, which hands on his role.
  if (Gang* gang = OwnGang(user); gang && extId != user.Kept.ExtId) Remove(*gang, extId);
  return {};
}

Reply Gangs::SetDescription(User& user, const Message& request) {
  Gang* gang = OwnGang(user);
  const std::string& description = request.Content["clanDesc"].AsString();
  if (!gang) return Refusal("CLAN_NOT_OWNER");
  if (description == gang->Clan.Description) return Refusal("CLAN_NO_CHANGES");
  // Tested before anything is written, by the same rules as in Create.
  if (const char* fault = FaultInDescription(description)) return Refusal(fault);
  gang->Clan.Description = description;
  Changed(*gang);
  return Success();
}

Reply Gangs::HandOver(User& user, const Message& request) {
  Gang* gang = OwnGang(user);
  const std::string& extId = request.Content["newOwnerExtId"].AsString();
  if (!gang) return Refusal("CLAN_NOT_OWNER");
  if (extId == user.Kept.ExtId) return Refusal("CLAN_TRANSFER_TO_SELF");
  if (!std::ranges::count(gang->Clan.MembersExt, extId, &ClanMember::ExtId)) return Refusal("CLAN_USER_NOT_MEMBER");
  // Sets all roles in one pass, so the old owner becomes a member in the same step. The check
  // above makes sure that the new one is in the list, or nobody would have the role.
  for (ClanMember& member : gang->Clan.MembersExt) member.Role = member.ExtId == extId ? s_Owner : s_Member;
  Changed(*gang);
  return Success();
}

}  // namespace ChatHost
