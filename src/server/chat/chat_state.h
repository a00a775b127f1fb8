#pragma once
// What the chat knows of its players, their connections, rooms and gangs.
#include <deque>
#include <set>

#include "engine/net/transport.h"
#include "net/service/chat_messages.h"
#include "net/service/clan.h"
#include "net/service/room_news.h"
#include "server/chat/chat_limits.h"

namespace ChatHost {

using Limits::Allowance;
using TesselChat::GlobalRoomId;
using TesselChat::Message;
using TesselChat::TypeMessage;
using TesselChat::Modules::Clan::Scripts::Clan;
using TesselChat::Modules::Clan::Scripts::ClanMember;
using TesselChat::Modules::Clan::Scripts::JoinRequest;
using Attributes = std::map<std::string, std::string>;

// What a step and all that it calls take for the present. Seconds since the start, and days since 1970.
struct StepTime {
  double Now = 0;
  int64_t Today = 0;
};

struct UserRecord {  // what is stored of a player
  CLASS(UserRecord, void)
  std::string Id;  // the fingerprint of his login, which only he knows
  std::string ExtId, Name;
  std::vector<std::string> FriendIds, Ignored, Asked;  // by external id; Asked: whom he wants as a friend
  ChatHost::Attributes Attributes;
  int64_t FirstVisit = 0, LastVisit = 0;  // in days since 1970
  std::string Address;                    // from which he came last
};

struct GangRecord {  // and of a gang
  CLASS(GangRecord, void)
  ChatHost::Clan Clan;
  std::vector<JoinRequest> Requests;  // the oldest first
  std::vector<std::string> Gifts;     // that count, by the fingerprints of their requests; the newest last
  int64_t Founded = 0;                // in Unix milliseconds
};

struct Gang : GangRecord {
  std::string Text;  // the clan as lists hold it
  bool IsListed = false;
};

struct Room;
struct Session;

struct GivenAnswer {     // to a request that counts each time
  size_t RequestId = 0;  // its hash
  uint64_t Change = 0;   // that has to be stored before it is said
  std::string Refusal;   // "" for success
};

struct User {
  UserRecord Kept;
  // Isn't stored: he has asked for nothing that lasts, and may only look whether anybody answers.
  bool IsVisitor = false;
  Gang* InGang = nullptr;
  std::vector<Gang*> AskedGangs;  // these three: the oldest first
  std::vector<User*> AskedBy;
  std::vector<Room*> Rooms;
  std::vector<Session*> Sessions;
  std::vector<std::string> LeftRooms;  // of the game, the newest last
  std::vector<GivenAnswer> Answers;    // the newest last
  TesselChat::UserLocation Location = TesselChat::UserLocation::Offline();
  Allowance Writing = Limits::Writing;
  // Then he isn't shown that player's requests. The game hides that player's lines in rooms; private ones are shown.
  bool Ignores(const std::string& extId) const { return std::ranges::count(Kept.Ignored, extId) > 0; }
};

// The lists that a player is sent whole, whenever they have changed.
enum List : uint8_t {
  Friends = 1,
  Ignored = 2,
  FriendRequests = 4,  // to him and from him
  GangList = 8,
  GangRequests = 16,  // his own, and those to his gang
  AllLists = 31,
  ListsOfPeople = Friends | FriendRequests | GangRequests,  // which strangers can change all the time
};

int64_t UnixMilliseconds();
int64_t Today();  // in days since 1970

using Reply = std::optional<engine::JsonValue>;  // to a request; none when nobody waits for it, or not yet
engine::JsonValue Success();
engine::JsonValue Refusal(const char* word);
std::array<std::string, 2> ShownNames(const Clan& clan);  // alone, and with the tag before it

engine::JsonValue ToJson(const Attributes& attributes);
// False, and nothing changes, for a key that is no word or for more than `most` bytes in all.
bool SetAttribute(Attributes& attributes, const std::string& key, const std::string& value, size_t most);

// What an earlier version stored may be longer than what this one sends.
void KeepWhatFits(Attributes& attributes, size_t most);
template <class T> void KeepFirst(std::vector<T>& list, size_t most) { list.resize(std::min(list.size(), most)); }

}  // namespace ChatHost
