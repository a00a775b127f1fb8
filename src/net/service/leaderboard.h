#pragma once
// One row of a leaderboard, as the leaderboard service sends it.
#include <optional>
#include <string>

#include "engine/types/type.h"

namespace Kelto::Leaderboard {

struct LeaderboardEntry {
  CLASS(LeaderboardEntry, void)
  std::optional<std::string> id;
  std::string leaderboardName, userName, userId;
  int64_t points = 0;
  std::optional<std::string> avatarUrl;
  int32_t position = 0;  // from 1; 0 or less: not ranked
};

}  // namespace Kelto::Leaderboard
