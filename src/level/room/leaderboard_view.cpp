/*
 * Registers the two leaderboard components and their fields with the engine; the header holds
 * their behaviour.
 */
#include "level/room/leaderboard_view.h"

namespace Drav::Multiplayer::Client::Rooms::Leaderboard::UI {

DESCRIBE(LeaderboardEntryItem) { FIELDS(m_TextName, m_TextScore); }
DESCRIBE(LeaderboardTableViewPanel) { FIELDS(EntryTemplate, ContainerEntry); }

}  // namespace Drav::Multiplayer::Client::Rooms::Leaderboard::UI
