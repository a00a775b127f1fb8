#pragma once
// How a table of scores is ordered, and when a new score replaces a player's old one.
#include <cstdint>

namespace Drav::Multiplayer::Client::Rooms::Leaderboard {

enum class SortType : uint8_t { Ascending, Descending };
enum class EntryUpdateRule : int32_t { IfDifferent, IfGreater, IfLess };

}  // namespace Drav::Multiplayer::Client::Rooms::Leaderboard
