#pragma once
// How a table of scores is ordered, when a new score replaces a player's old one, and the tables that every room has.
#include <cstdint>

namespace Drav::Multiplayer::Client::Rooms::Leaderboard {

enum class SortType : uint8_t { Ascending, Descending };
enum class EntryUpdateRule : int32_t { IfDifferent, IfGreater, IfLess };

}  // namespace Drav::Multiplayer::Client::Rooms::Leaderboard

namespace Drav::GameConstants {

struct RoomLeaderboard {
  const char* id;
  Multiplayer::Client::Rooms::Leaderboard::SortType sortType;
  int32_t maxEntries;
  Multiplayer::Client::Rooms::Leaderboard::EntryUpdateRule updateRule;
};

inline constexpr float LEADERBOARD_WRITE_DELAY = 1.1f;  // seconds between two scores of a player
inline constexpr const char* MP_LEADERBOARD_ID_LOWRIDER_GAME = "lowrider";
inline constexpr const char* MP_LEADERBOARD_ID_DRIFT = "drift";
inline constexpr RoomLeaderboard MP_LEADERBOARDS[] = {
    {MP_LEADERBOARD_ID_LOWRIDER_GAME, Multiplayer::Client::Rooms::Leaderboard::SortType::Descending, 10,
     Multiplayer::Client::Rooms::Leaderboard::EntryUpdateRule::IfGreater},
    {MP_LEADERBOARD_ID_DRIFT, Multiplayer::Client::Rooms::Leaderboard::SortType::Descending, 30,
     Multiplayer::Client::Rooms::Leaderboard::EntryUpdateRule::IfGreater}};

}  // namespace Drav::GameConstants
