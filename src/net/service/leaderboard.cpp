#include "net/service/leaderboard.h"

namespace Kelto::Leaderboard {

DESCRIBE(LeaderboardEntry) { FIELDS(id, leaderboardName, userName, userId, points, avatarUrl, position); }

}  // namespace Kelto::Leaderboard
