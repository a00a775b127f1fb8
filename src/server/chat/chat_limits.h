#pragma once
// What the chat lets one player cause and keep. Each list that it sends is made of these, so that all of them together
// fit into what a connection may leave unread (1 MB). Costs are counted in bytes, with a price for what takes time.
#include <algorithm>
#include <array>
#include <string_view>

#include "net/wire/allowance.h"
#include "records/clan_rules.h"
#include "records/nickname_rules.h"

namespace ChatHost::Limits {

namespace GameConstants = Drav::GameConstants;
using Drav::Multiplayer::Common::Allowance;

constexpr size_t KB = 1024;

// Of a player: who asks more is disconnected. There is room for what two devices have gathered without a connection.
constexpr Allowance Asking{2048 * KB, 64 * KB};
constexpr size_t MaxFrame = 8 * KB, MaxValues = 256, MaxBody = 4 * KB;
constexpr size_t FrameCost = 300, StoreCost = 2 * KB, ReceiverCost = 8;

// Up to a share in a step he is served at once; the rest takes turns with that of all others.
constexpr size_t ShareOfStep = 8 * KB, TurnsOfStep = 256 * KB, MaxWaiting = 64 * KB, ListsOfStep = 1024 * KB;
constexpr Allowance TellingBystanders{256 * KB, 2048 * KB};  // all of them, of gangs that aren't theirs
constexpr double TellingBystandersAgain = 60;                // seconds, as each time they get the whole list

// Lines: that a player writes, and that reach one room or one player from all writers together.
constexpr size_t MaxAnswers = 20;  // that a player may ask for again; he writes no more before his line is given up
constexpr Allowance Writing{20, 2}, Hearing{60, 15}, Reporting{5, 1.0 / 60};

// All players of an address share these. Of them, and of what a room or a player hears, who comes for the first day
// leaves half to whom the chat has known for longer.
struct ShareOfAddress {
  Allowance Writing{40, 5}, Reporting{20, 1.0 / 60}, Founding{40, 1.0 / 600};
  Allowance Ranking{1000, 1.0 / 60};  // the first score of a player in a tournament
  Allowance Changing{200, 2};         // attributes, of which all his friends and mates are told
  Allowance Entering{1000, 4};        // rooms, of which all in them are told
  Allowance Coming{1000, 0.2};        // for the first time, to stay
  Allowance Greeting{20, 0.25};       // lines to everybody on the first day, as nobody can ignore who always comes anew
  Allowance Chatting{40, 1};          // such lines of all others: who came before midnight isn't new after it
  bool IsFull(double now) {           // and so as good as a new one
    return std::ranges::all_of(
        std::array{&Writing, &Reporting, &Founding, &Ranking, &Changing, &Entering, &Coming, &Greeting, &Chatting},
        [now](Allowance* store) { return store->Left(now) >= store->Most(); });
  }
};

// Texts in 16-bit units, as the game counts them; ids in bytes.
constexpr size_t ShortestName = GameConstants::PLAYER_NICKNAME_MIN_LENGTH,
                 LongestName = GameConstants::CLAN_MAX_LENGTH_NAME, LongestTag = GameConstants::CLAN_MAX_LENGTH_TAG,
                 LongestDescription = GameConstants::CLAN_MAX_LENGTH_DESCRIPTION, LongestMessage = 500;
constexpr size_t LongestId = 64, LongestPlace = 96, LongestIcon = 16, LongestScoreName = 200;
constexpr size_t MaxUserAttributes = 256, MaxGangAttributes = 16 * KB;  // bytes of them all, as JSON

constexpr int LongAway = 30;             // days, after which a player or a gang may have to make room for another
constexpr double DateLasts = 20 * 3600;  // before anybody is forgotten by a date that has jumped
constexpr size_t MaxUsers = 500000, MaxConnectionsOfUser = 4;
constexpr size_t MaxFriends = 150, MaxIgnored = 150, MaxFriendRequests = 100;  // requests: in each direction
constexpr size_t MaxKeptLines = 50;                                            // of a room, for reports
constexpr size_t MaxReports = 8 * 1024 * KB;                                   // in a file; then another one begins
constexpr size_t MaxLeftRooms = 8;                                             // that he may still be reported in
constexpr double KnockSeconds = 6;                                             // the game waits for 10
constexpr size_t MaxNews = 2048 * KB;                                          // of all the game's rooms
constexpr size_t MaxNamedMembers = 200;  // a larger room doesn't tell who comes and goes
constexpr size_t MaxGangs = 2000, MaxGangMembers = 100, MaxMembersOfAllGangs = 15000;
constexpr size_t MaxRequestsOfGang = 100, MaxGangRequestsOfUser = 20;
constexpr size_t MaxKeptGifts = 100;  // of a gang; these count no second time, however late they are asked for again
// The list of gangs for everybody, with the share of new ones in it; and beside it a player's own and his friends'.
constexpr size_t MaxGangList = 256 * KB, MaxNewGangs = 32 * KB, MaxOwnGangs = 128 * KB;

// Of a connection: lists that it can't afford come later. Others can change the latter two all the time. Who has just
// come, and has been sent the longest list of gangs, still sees at once what he changes in his own.
constexpr Allowance BeingTold{256 * KB, 128 * KB}, BeingToldOfPeople{128 * KB, 8 * KB},
    BeingToldOfGangs{2 * MaxGangList, 16 * KB};
constexpr size_t MaxScoresOfUser = 64, MaxScores = 1000000, MaxTop = 200;

// Without control characters, which take six times their length in JSON.
constexpr bool IsPlain(std::string_view text, size_t mostBytes) {
  return text.size() <= mostBytes && std::ranges::none_of(text, [](char c) { return c >= 0 && c < ' '; });
}

}  // namespace ChatHost::Limits
