#pragma once
// How much the chat serves, sends and keeps. Each list that it sends is made of these, so that all of them together fit
// into what a connection may leave unread (1 MB).
#include <algorithm>
#include <string_view>

#include "net/service/address_budget.h"
#include "records/clan_rules.h"
#include "records/nickname_rules.h"

namespace ChatHost::Limits {

namespace GameConstants = Drav::GameConstants;
using Drav::Multiplayer::Common::Allowance;

constexpr size_t KB = 1024;

constexpr size_t MaxFrame = 8 * KB, MaxValues = 256, MaxBody = 4 * KB;
constexpr size_t MaxWaiting = 128 * KB;  // frames of one connection; more of them end it
constexpr size_t FrameInMemory = 256;    // a waiting frame takes so much beside its text

constexpr Allowance Writing{20, 2};  // lines of one player
constexpr size_t MaxAnswers = 20;    // that a player may ask for again; he writes no more before his line is given up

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
constexpr size_t MaxNews = 4096 * KB;                                          // of all the game's rooms
constexpr size_t MaxNamedMembers = 200;  // a larger room doesn't tell who comes and goes
constexpr size_t MaxGangs = 2000, MaxGangMembers = 100, MaxMembersOfAllGangs = 15000;
constexpr size_t MaxRequestsOfGang = 100, MaxGangRequestsOfUser = 20;
constexpr size_t MaxKeptGifts = 100;  // of a gang; these count no second time, however late they are asked for again
// The list of gangs for everybody, with the share of new ones in it; and beside it a player's own and his friends'.
constexpr size_t MaxGangList = 256 * KB, MaxNewGangs = 32 * KB, MaxOwnGangs = 128 * KB;

// Bytes of lists for one connection. Others can change these lists all the time; what is above the budget comes later.
// A player who has just been sent the longest list of gangs still sees at once what he changes in his own.
constexpr Allowance BeingToldOfPeople{128 * KB, 8 * KB}, BeingToldOfGangs{2 * MaxGangList, 16 * KB};
constexpr size_t ListsOfStep = 1024 * KB;  // for everybody
// The list of gangs for players whom a change doesn't concern: all of them together, and no more often than this.
constexpr Allowance TellingBystanders{256 * KB, 2048 * KB};
constexpr double TellingBystandersAgain = 60;  // seconds
constexpr size_t MaxScoresOfUser = 64, MaxScores = 1000000, MaxTop = 200;

// Without control characters, which take six times their length in JSON.
constexpr bool IsPlain(std::string_view text, size_t mostBytes) {
  return text.size() <= mostBytes && std::ranges::none_of(text, [](char c) { return c >= 0 && c < ' '; });
}

}  // namespace ChatHost::Limits
