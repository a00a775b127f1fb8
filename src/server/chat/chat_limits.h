#pragma once
// What the chat lets one player cause and keep. Each list that it sends is made of these, so that all of them together
// fit into what a connection may leave unread (1 MB). Costs are counted in bytes, with a price for what takes time.
#include <algorithm>
#include <string_view>

#include "net/service/address_budget.h"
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
constexpr Allowance Writing{20, 2};

// The players of one address may send this much into one room of the chat: lines, and names of those who enter it.
// Thirty who talk to each other write three lines a second.
constexpr Allowance IntoRoom{60, 4};

// They may add so many bytes to the disk: at once, and then on each day. 300 new players, who found a few gangs, use
// ten of the sixteen megabytes. One address can't take all places for gangs, as those without visitors give way.
constexpr Allowance OntoDisk{16 * 1024 * KB, 8 * 1024 * KB / 86400.0};
constexpr size_t DiskOfPlayer = 2 * KB, DiskOfScore = 2 * KB, DiskOfMember = 16 * KB, DiskOfGang = 256 * KB;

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
