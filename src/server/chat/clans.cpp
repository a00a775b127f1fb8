// Clans of the stand-in, and what the game server asks and is told about them.
#include <algorithm>

#include "engine/core/random.h"
#include "engine/net/http_client.h"
#include "engine/text/unicode.h"
#include "server/chat/chat_server.h"

namespace ChatStandIn {

using engine::JsonValue;
using TesselChat::Content;

// Goes through text: the value is saved in the wire format and parsed again, so the JsonValue has
// the same field names as what the game is sent. The result is dereferenced unchecked, because
// Save has just written it.
template <class T> static JsonValue ToJsonValue(const T& value) {
  return *engine::ParseJson(engine::Save(value, TesselChat::WireFormat));
}

// Scans the members of the clans; null if he is in none. The pointer leads into m_Clans, so it
// mustn't be used after ClansChanged, which may erase clans there.
Clan* ChatServer::ClanOf(const std::string& extId) {
  for (Clan& clan : m_Clans)
    for (auto& member : clan.MembersExt)
      if (member.ExtId == extId) return &clan;
  return nullptr;
}
// The first member with the role "owner" counts. The result is null if the player is in no clan,
// or if somebody else owns it.
Clan* ChatServer::OwnClan(const User& user) {
  Clan* clan = ClanOf(user.Kept.ExtId);
  if (!clan) return nullptr;
  auto owner = std::ranges::find(clan->MembersExt, "owner", &TesselChat::Modules::Clan::Scripts::ClanMember::Role);
  return owner != clan->MembersExt.end() && owner->ExtId == user.Kept.ExtId ? clan : nullptr;
}

// Sends three messages: all clans, the requests he has made, and the requests to the clan he owns.
// The last two are sent even when they are empty, as the third is for everyone who owns no clan.
void ChatServer::SendClans(const User& user) {
  std::vector<JoinRequest> own, incoming;
  const Clan* clan = OwnClan(user);
  for (const JoinRequest& request : m_JoinRequests) {
    if (request.From == user.Kept.ExtId) own.push_back(request);
    if (clan && request.ClanID == clan->ID) incoming.push_back(request);
  }
  Push(user, TypeMessage::CLAN_LIST, ToJsonValue(m_Clans));
  Push(user, TypeMessage::CLAN_PLAYER_JOIN_REQUEST, ToJsonValue(own));
  Push(user, TypeMessage::CLAN_ADMIN_REQUEST_LIST, ToJsonValue(incoming));
}

// Clans hold copies of their members' names and attributes, so a change to a member needs the full
// round of ClansChanged, which also saves. For a player without a clan, saving is enough.
void ChatServer::UserChanged(const User& user) {
  TellFriends(user);
  ClanOf(user.Kept.ExtId) ? ClansChanged() : SaveKept();
}

// The common end of the methods that change clans or requests. It tidies up, refreshes the
// members' copied names and attributes, saves, and only then sends the result to players and game
// server. LeaveClan relies on it to remove a clan whose last member has gone.
void ChatServer::ClansChanged() {
  std::erase_if(m_Clans, [](const Clan& clan) { return clan.MembersExt.empty(); });
  // Must follow the removal of empty clans, so that requests to those go in the same round.
  std::erase_if(m_JoinRequests,
                [&](auto& request) { return std::ranges::count(m_Clans, request.ClanID, &Clan::ID) == 0; });
  for (Clan& clan : m_Clans)
    for (auto& member : clan.MembersExt)
      if (const User* user = FindByExtId(member.ExtId)) {
        member.Name = user->Kept.Name;
        member.Attributes = user->Kept.Attributes;
      }
  SaveKept();
  for (auto& [id, user] : m_Users)
    if (!user.Connections.empty()) SendClans(user);
  TellGameServer();
}

// Each post carries the whole list and not just the change, so a later one makes up for one that
// got lost. Nobody waits for the answer. Without an address for the game server, nothing is sent.
void ChatServer::TellGameServer() {
  if (m_Options.GameServer.empty()) return;
  engine::HttpRequest request{m_Options.GameServer + "/clanlist", "POST",
                              engine::Save(m_Clans, TesselChat::WireFormat)};
  engine::Fetch(std::move(request)).Detach();
}

// Returns the word for the first rule that is broken, or null. The clan with the same ID is
// skipped in the search for a taken name, so DescribeClan can check a changed copy while the list
// still holds the original. A name of 2 units is refused, one of 3 or 16 passes, one of 17 is
// refused.
const char* ChatServer::FaultIn(const Clan& clan) const {
  bool taken = std::ranges::any_of(m_Clans, [&](const Clan& other) {
    return other.ID != clan.ID && engine::EqualsIgnoringCase(other.Name, clan.Name);
  });
  size_t length = engine::UnitCount(clan.Name);
  return taken || length < 3 || length > 16                       ? "CLAN_NAME_INVALID"
         : engine::UnitCount(clan.ClanTag) > 5                    ? "CLAN_TAG_TOO_LONG"
         : engine::IsBlank(clan.Description)                      ? "CLAN_DESC_EMPTY"
         : engine::UnitCount(clan.Description) > 300              ? "CLAN_DESC_TOO_LONG"
         : engine::ContainsIgnoringCase(clan.Description, "darn") ? "CLAN_DESC_OBSCENE"
                                                                  : nullptr;
}

ChatServer::Reply ChatServer::CreateClan(User& user, const Message& request) {
  if (ClanOf(user.Kept.ExtId)) return Refusal("CLAN_USER_IN_CLAN");
  Clan clan;
  clan.ID = engine::random.Guid();
  clan.Name = request.Content["clanName"].AsString();
  clan.Description = request.Content["clanDesc"].AsString();
  clan.Icon = request.Content["clanIcon"].AsString();
  clan.ClanTag = request.Content["clanTag"].AsString();
  if (const char* fault = FaultIn(clan)) return Refusal(fault);
  clan.MembersExt.push_back({user.Kept.ExtId, user.Kept.Name, "owner"});
  m_Clans.push_back(clan);
  // He can be in one clan only, so his requests to others have no more use.
  std::erase_if(m_JoinRequests, [&](const JoinRequest& old) { return old.From == user.Kept.ExtId; });
  ClansChanged();
  return Success();
}

// A player may ask several clans at once, but each of them only once at a time.
ChatServer::Reply ChatServer::AskClan(User& user, const Message& request) {
  const std::string& clanId = request.Content["clanId"].AsString();
  if (std::ranges::find(m_Clans, clanId, &Clan::ID) == m_Clans.end()) return Refusal("CLAN_NOT_FOUND");
  if (ClanOf(user.Kept.ExtId)) return Refusal("CLAN_USER_IN_CLAN");
  for (const JoinRequest& old : m_JoinRequests)
    if (old.From == user.Kept.ExtId && old.ClanID == clanId) return Refusal("CLAN_REQUEST_ACTIVE");
  m_JoinRequests.push_back({engine::random.Guid(), clanId, user.Kept.ExtId, user.Kept.Name});
  ClansChanged();
  return Success();
}
// Nothing is answered. The new lists that ClansChanged sends show him the result.
ChatServer::Reply ChatServer::WithdrawFromClan(User& user, const Message& request) {
  const std::string& clanId = request.Content["clanId"].AsString();
  std::erase_if(m_JoinRequests,
                [&](const JoinRequest& old) { return old.From == user.Kept.ExtId && old.ClanID == clanId; });
  ClansChanged();
  return {};
}

ChatServer::Reply ChatServer::LeaveClan(User& user, const Message&) {
  Clan* clan = ClanOf(user.Kept.ExtId);
  if (!clan) return {};
  // Has to be found out before he is erased, since OwnClan looks for him among the members.
  // Afterwards the first of those who remain becomes the owner.
  bool owned = OwnClan(user) == clan;
  std::erase_if(clan->MembersExt, [&](auto& member) { return member.ExtId == user.Kept.ExtId; });
  if (owned && !clan->MembersExt.empty()) clan->MembersExt.front().Role = "owner";
  ClansChanged();
  return {};
}
ChatServer::Reply ChatServer::AddClanXp(User& user, const Message& request) {
  Clan* clan = ClanOf(user.Kept.ExtId);
  int64_t xp = request.Content["xp"].AsInteger();
  if (!clan || xp < 1 || xp > INT32_MAX) return {};
  // The sum is made in 64 bits and then capped: 2147483640 + 100 becomes 2147483647 instead of
  // overflowing. The member's own experience below is treated the same way.
  clan->Experience = int32_t(std::min<int64_t>(clan->Experience + xp, INT32_MAX));
  for (auto& member : clan->MembersExt)
    if (member.ExtId == user.Kept.ExtId)
      member.Experience = int32_t(std::min<int64_t>(member.Experience + xp, INT32_MAX));
  ClansChanged();
  return {};
}

ChatServer::Reply ChatServer::AcceptMember(User& user, const Message& request) {
  Clan* clan = OwnClan(user);
  auto asked = std::ranges::find(m_JoinRequests, request.Content["requestId"].AsString(), &JoinRequest::ID);
  if (!clan || asked == m_JoinRequests.end() || asked->ClanID != clan->ID) return {};
  // Copied, because the next line erases the request that `asked` points to, along with his
  // requests to other clans.
  std::string member = asked->From, name = asked->FromName;
  std::erase_if(m_JoinRequests, [&](const JoinRequest& old) { return old.From == member; });
  if (!ClanOf(member)) clan->MembersExt.push_back({member, name, "member"});
  ClansChanged();
  return {};
}
ChatServer::Reply ChatServer::DeclineMember(User& user, const Message& request) {
  Clan* clan = OwnClan(user);
  const std::string& id = request.Content["requestId"].AsString();
  // The clan's ID is compared as well, so an owner can't decline a request to another clan by its
  // ID.
  if (clan)
    std::erase_if(m_JoinRequests, [&](const JoinRequest& old) { return old.ID == id && old.ClanID == clan->ID; });
  ClansChanged();
  return {};
}
ChatServer::Reply ChatServer::KickMember(User& user, const Message& request) {
  Clan* clan = OwnClan(user);
  const std::string& extId = request.Content["userId"].AsString();
  // The owner can't remove himself this way; LeaveClan is the way out that hands on his role.
  if (!clan || extId == user.Kept.ExtId) return {};
  std::erase_if(clan->MembersExt, [&](auto& member) { return member.ExtId == extId; });
  // The clan's ID is also the ID of the room that he has to leave.
  if (User* kicked = FindByExtId(extId)) LeaveRoom(*kicked, clan->ID);
  ClansChanged();
  return {};
}
ChatServer::Reply ChatServer::DescribeClan(User& user, const Message& request) {
  Clan* clan = OwnClan(user);
  if (!clan) return Refusal("CLAN_NOT_OWNER");
  // The new text is checked on a copy, so a refused one never reaches the list.
  Clan changed = *clan;
  changed.Description = request.Content["clanDesc"].AsString();
  if (changed.Description == clan->Description) return Refusal("CLAN_NO_CHANGES");
  if (const char* fault = FaultIn(changed)) return Refusal(fault);
  *clan = changed;
  ClansChanged();
  return Success();
}
ChatServer::Reply ChatServer::TransferClan(User& user, const Message& request) {
  Clan* clan = OwnClan(user);
  const std::string& extId = request.Content["newOwnerExtId"].AsString();
  if (!clan) return Refusal("CLAN_NOT_OWNER");
  if (extId == user.Kept.ExtId) return Refusal("CLAN_TRANSFER_TO_SELF");
  // Also refuses an unknown player, for whom ClanOf gives null.
  if (ClanOf(extId) != clan) return Refusal("CLAN_USER_NOT_MEMBER");
  // One pass gives the new owner his role and takes it from the old one, so there is no moment
  // with two owners or none between calls.
  for (auto& member : clan->MembersExt) member.Role = member.ExtId == extId ? "owner" : "member";
  ClansChanged();
  return Success();
}

// ---- Over HTTP ----

engine::HttpReply ChatServer::Serve(const engine::HttpHead& head, const std::string& body) {
  // This and the leaderboard come before the body is parsed, so they don't need a JSON body.
  // Whatever gets past them must be a POST with valid JSON, or the answer is 400.
  if (head.Method == "GET" && head.Path.ends_with("/clans"))
    return {200, engine::Save(m_Clans, TesselChat::WireFormat)};
  if (head.Path.find("/leaderboard/") != std::string::npos) return ServeLeaderboard(head, body);
  std::optional<JsonValue> change = engine::ParseJson(body);
  if (head.Method != "POST" || !change) return {400, ""};
  const std::string &key = (*change)["key"].AsString(), &value = (*change)["value"].AsString();
  if (head.Path.ends_with("/clan/attribute")) {
    auto clan = std::ranges::find(m_Clans, (*change)["clanId"].AsString(), &Clan::ID);
    if (clan == m_Clans.end()) return {404, ""};
    clan->Attributes[key] = value;
    ClansChanged();
  } else if (head.Path.ends_with("/user/attribute")) {
    // Here userId is the key of m_Users, while the userId in KickMember is an external ID.
    auto user = m_Users.find((*change)["userId"].AsString());
    if (user == m_Users.end()) return {404, ""};
    user->second.Kept.Attributes[key] = value;
    // UserChanged rather than a plain save, because his clan may hold a copy of the attributes.
    UserChanged(user->second);
  } else {
    return {404, ""};
  }
  return {200, R"({"ok":true})"};
}

}  // namespace ChatStandIn
