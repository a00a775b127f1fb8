/*
 * Lists the fields by which the tournament content is described to the engine, and holds the two
 * lookups that need more than a getter.
 */
#include "social/tournaments/tournament_configs.h"

namespace Kelto::TournamentsSystem {

DESCRIBE(TournamentRewardsSlot) { FIELDS(minPosition, maxPosition, _rewards); }
DESCRIBE(TournamentRewardsConfig) { FIELDS(_uniqueID, _slots); }
DESCRIBE(TournamentConfig) { FIELDS(_type, _maxPlayers, _interval, _defaultRewardsConfig, _name, _icon, _formatScore); }
DESCRIBE(ListTournamentConfigs) { FIELD(_objects); }
DESCRIBE(ListTournamentRewardsConfigs) { FIELD(_objects); }

// The first matching slot wins, so order matters if ranges overlap. With slots 1–1 and 2–10,
// position 5 gets the second and 11 gets null.
const TournamentRewardsSlot* TournamentRewardsConfig::GetSlotForPosition(int position) const {
  for (const TournamentRewardsSlot& slot : _slots)
    if (slot.IsInRange(position)) return &slot;
  return nullptr;
}

std::string TournamentConfig::GetFormattedScore(int64_t score) const {
  static const Utils::KiloFormatter kilo;
  engine::FormatValue value(score);
  return _formatScore.FormatWithArgs({&value, 1}, &kilo);
}

}  // namespace Kelto::TournamentsSystem
