#pragma once
// The chat's records: what it knows of players and gangs, and small functions that all its parts need.
#include <chrono>
#include <set>
#include <utility>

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
  std::string Id;  // the fingerprint of his login; nobody else knows the login itself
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
  std::array<std::string, 2> Names() const { return {Clan.Name, "[" + Clan.ClanTag + "] " + Clan.Name}; }
};

struct Room;
struct Session;

struct GivenAnswer {     // to a request that mustn't count twice
  size_t RequestId = 0;  // its hash
  uint64_t Change = 0;   // the answer is sent once this change is stored; 0: at once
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
  Allowance Writing = Limits::Writing;

  // Written by ChatServer:
  std::vector<Session*> Sessions;    // the oldest first
  std::vector<GivenAnswer> Answers;  // the newest last

  // Written by Rooms, and by ChatServer when he comes or goes:
  TesselChat::UserLocation Location = TesselChat::UserLocation::Offline();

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
  GangNews = 32,  // the same as GangList, for players who are in none of the changed gangs: it may come late
};

using Reply = std::optional<engine::JsonValue>;  // none: nobody waits for it, or it comes later
inline engine::JsonValue Success() { return TesselChat::Content({{"status", "SUCCESS"}, {"desc", ""}}); }
inline engine::JsonValue Refusal(const char* word) {
  return TesselChat::Content({{"status", "ERROR"}, {"desc", word}});
}

inline int64_t UnixMilliseconds() {
  return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::system_clock::now().time_since_epoch())
      .count();
}

inline engine::JsonValue ToJson(const Attributes& attributes) {
  engine::JsonValue json = engine::JsonValue::Record();
  for (auto& [key, value] : attributes) json.Set(key, value);
  return json;
}

// False, and nothing changes, for a key that is no word or for more than `most` bytes in all.
inline bool SetAttribute(Attributes& attributes, const std::string& key, const std::string& value, size_t most) {
  auto isOfWord = [](char c) { return std::isalnum(uint8_t(c)) || c == '_' || c == '-'; };
  if (key.empty() || key.starts_with('_') || !std::ranges::all_of(key, isOfWord)) return false;
  Attributes changed = attributes;
  changed[key] = value;
  if (engine::WriteJson(ToJson(changed)).size() > most) return false;
  attributes = std::move(changed);
  return true;
}

// An earlier version may have stored more than this one sends.
inline void KeepWhatFits(Attributes& attributes, size_t most) {
  for (auto& [key, value] : std::exchange(attributes, {})) SetAttribute(attributes, key, value, most);
}

}  // namespace ChatHost
