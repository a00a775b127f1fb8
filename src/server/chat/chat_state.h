#pragma once
// The chat's records: what it knows of players and gangs, and small functions that all its parts need.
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

struct StepTime {     // is read once in each step, and the same for all that the step does
  double Now = 0;     // seconds since the start
  int64_t Today = 0;  // days since 1970; a clock that jumps for a while doesn't change it
};

struct UserRecord {  // the stored part of a player
  CLASS(UserRecord, void)
  std::string Id;  // the fingerprint of his login, which only he knows
  std::string ExtId, Name;
  std::vector<std::string> FriendIds, Ignored, Asked;  // external ids; Asked: players whose friend he wants to be
  ChatHost::Attributes Attributes;
  int64_t FirstVisit = 0, LastVisit = 0;  // days since 1970
  std::string Address;                    // from which he came last
};

struct GangRecord {  // the stored part of a gang
  CLASS(GangRecord, void)
  ChatHost::Clan Clan;
  std::vector<JoinRequest> Requests;  // the oldest first
  std::vector<std::string> Gifts;  // fingerprints of requests that gave experience, the newest last: none counts twice
  int64_t Founded = 0;             // Unix milliseconds
};

struct Gang : GangRecord {
  std::string Text;       // its JSON in lists
  bool IsListed = false;  // in the list that everybody is sent
};

struct Room;
struct Session;

struct GivenAnswer {     // to a request that mustn't count twice
  size_t RequestId = 0;  // its hash
  uint64_t Change = 0;   // has to be stored before the answer is sent; 0: nothing has
  std::string Refusal;   // "" for success
};

struct User {
  UserRecord Kept;

  // Written by People:
  bool IsVisitor = false;      // he has asked for nothing yet, so he isn't stored
  std::vector<User*> AskedBy;  // players who want to be his friends, the oldest request first

  // Written by Gangs:
  Gang* InGang = nullptr;
  std::vector<Gang*> AskedGangs;  // the oldest request first

  // Written by Rooms:
  std::vector<Room*> Rooms;
  std::vector<std::string> LeftRooms;  // rooms of the game in which he was, the newest last
  TesselChat::UserLocation Location = TesselChat::UserLocation::Offline();
  Allowance Writing = Limits::Writing;

  // Written by ChatServer:
  std::vector<Session*> Sessions;    // the oldest first
  std::vector<GivenAnswer> Answers;  // the newest last

  // He isn't shown the requests of players whom he ignores. Their lines in rooms are hidden by his game.
  bool Ignores(const std::string& extId) const { return std::ranges::count(Kept.Ignored, extId) > 0; }
};

enum List : uint8_t {  // the lists that a player is sent
  Friends = 1,
  Ignored = 2,
  FriendRequests = 4,  // to him and from him
  GangList = 8,
  GangRequests = 16,  // his own, and those to his gang
  AllLists = 31,
  ListsOfPeople = Friends | FriendRequests | GangRequests,  // other players can change these all the time
};

int64_t UnixMilliseconds();
int64_t Today();  // days since 1970, by the machine's clock

using Reply = std::optional<engine::JsonValue>;  // none: nobody waits for it, or it comes later
engine::JsonValue Success();
engine::JsonValue Refusal(const char* word);
std::array<std::string, 2> ShownNames(const Clan& clan);  // alone, and behind the gang's tag

engine::JsonValue ToJson(const Attributes& attributes);
// False, and nothing changes, for a key that is no word or for more than `most` bytes in all.
bool SetAttribute(Attributes& attributes, const std::string& key, const std::string& value, size_t most);

// An earlier version may have stored more than this one sends.
void KeepWhatFits(Attributes& attributes, size_t most);
template <class T> void KeepFirst(std::vector<T>& list, size_t most) { list.resize(std::min(list.size(), most)); }

}  // namespace ChatHost
