#pragma once
// How much the chat serves, sends and keeps. These limits keep a player's lists below 1 MB together, because the server
// closes a connection that has more unread data.
#include <algorithm>
#include <string_view>

#include "net/service/address_budget.h"
#include "records/clan_rules.h"
#include "records/nickname_rules.h"

namespace ChatHost::Limits {

namespace GameConstants = Drav::GameConstants;
using Drav::Multiplayer::Common::Allowance;

constexpr size_t KB = 1024;

// ---- Requests, in bytes ----
constexpr size_t MaxFrame = 8 * KB, MaxBody = 4 * KB;
constexpr size_t MaxValues = 256;        // in the JSON of one request; not bytes
constexpr size_t MaxNews = 4096 * KB;    // what the game server sends about all its rooms
constexpr size_t MaxWaiting = 128 * KB;  // requests of one connection; if more of them wait, it is closed
constexpr size_t FrameInMemory = 256;    // what a waiting request takes beside its text

// ---- Budgets: {so much at once, so much more each second} ----
constexpr Allowance Writing{20, 2};  // lines of one player

// The players of one address together may send so much into one room: lines, and the names of those who enter it. A
// class of 30 who talk to each other writes three lines a second.
constexpr Allowance IntoRoom{60, 4};

// They may add so many bytes to the disk: 16 MB, and then 8 MB a day. A school of 300 new players uses 10 MB on its
// first day. A gang and its members count for more than they take, so that one address can't have all places for gangs.
constexpr Allowance OntoDisk{16 * 1024 * KB, 8 * 1024 * KB / 86400.0};
constexpr size_t DiskOfPlayer = 2 * KB, DiskOfScore = 2 * KB, DiskOfMember = 16 * KB, DiskOfGang = 256 * KB;

// One connection is sent so many bytes of lists, and the rest later. Other players can change the player's friends and
// requests all the time, so each of the two has a PeopleBudget. OwnBudget is for gangs and ignored players. It is
// large, so that a player who has just come sees at once what he changes in his gang.
constexpr size_t MaxGangList = 256 * KB;
constexpr Allowance PeopleBudget{64 * KB, 8 * KB}, OwnBudget{2 * MaxGangList, 16 * KB};
constexpr size_t MaxListsOfStep = 1024 * KB;  // to all connections; the other lists wait for the next step

// When a gang changes, players outside it get the new list of gangs later than its members.
constexpr Allowance GangNews{256 * KB, 2048 * KB};  // bytes to all of them together
constexpr double GangNewsAgain = 60;                // seconds from one such list to the next
// While a player's line takes a long list, the cars of the others in his room stand still on his screen.
constexpr double GangNewsInRoom = 512;  // bytes a second to him, on average

// ---- Texts ----
// In 16-bit units, as the game counts them:
constexpr size_t ShortestName = GameConstants::PLAYER_NICKNAME_MIN_LENGTH,
                 LongestName = GameConstants::CLAN_MAX_LENGTH_NAME, LongestTag = GameConstants::CLAN_MAX_LENGTH_TAG,
                 LongestDescription = GameConstants::CLAN_MAX_LENGTH_DESCRIPTION, LongestMessage = 500;
// In bytes:
constexpr size_t LongestId = 64, LongestPlace = 96, LongestIcon = 16, LongestScoreName = 200;
constexpr size_t MaxUserAttributes = 256, MaxGangAttributes = 16 * KB;  // of all attributes, as JSON

// ---- Players ----
constexpr size_t MaxUsers = 500000;
constexpr size_t MaxFriends = 150, MaxIgnored = 150, MaxFriendRequests = 100;  // requests to him, and as many from him
constexpr size_t MaxAnswers = 20;  // the latest answers to a player, in case his game repeats a request
constexpr int LongAway = 30;       // days after which a player may be forgotten, and a gang make room for another
constexpr double DatePatience = 20 * 3600;  // seconds for which the old date goes on after the clock has jumped

// ---- Rooms ----
constexpr size_t MaxNamedMembers = 200;       // a larger room doesn't tell who comes and goes
constexpr size_t MaxKeptLines = 50;           // of each room, for reports
constexpr size_t MaxReports = 8 * 1024 * KB;  // bytes of a file of reports; then another one begins
constexpr size_t MaxLeftRooms = 8;            // rooms of the game in which a player can still be reported
constexpr double KnockSeconds = 6;  // for which a player waits to be let into a room; his game gives up after 10

// ---- Gangs ----
constexpr size_t MaxGangs = 2000, MaxGangMembers = 100, MaxMembersOfAllGangs = 15000;
constexpr size_t MaxRequestsOfGang = 100, MaxGangRequestsOfUser = 20;
constexpr size_t MaxKeptGifts = 100;      // the latest gifts of experience, none of which counts twice
constexpr size_t MaxNewGangs = 32 * KB;   // bytes of MaxGangList that are for the newest gangs
constexpr size_t MaxOwnGangs = 128 * KB;  // bytes beside that list, for gangs of the player and his friends

// ---- Scores ----
constexpr size_t MaxScores = 1000000, MaxTop = 200;

// True for a short text without control characters, as each of these takes six bytes in JSON.
constexpr bool IsPlain(std::string_view text, size_t mostBytes) {
  return text.size() <= mostBytes && std::ranges::none_of(text, [](char c) { return c >= 0 && c < ' '; });
}

}  // namespace ChatHost::Limits
