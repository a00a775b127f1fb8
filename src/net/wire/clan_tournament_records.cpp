/*
 * Lists the fields of the tournament records for DESCRIBE and renders each record as text for
 * debugging.
 */
#include "net/wire/clan_tournament_records.h"

namespace Network::Common::Clans::Tournaments {

// The binary form has its own list in ClanEntryConvector::Fields, so a field added only here
// doesn't reach it.
DESCRIBE(ClanEntry) { FIELDS(ClanId, Score, TournamentRewardType, RewardValue); }
DESCRIBE(ClanEventData) { FIELDS(UniqueEventId, UniqueEventStartedHash, EndAt, Entries); }
DESCRIBE(ClanEventHistoryEntry) { FIELDS(EventId, ReceivedAt, Score, RewardValue, TournamentRewardType); }

std::string ClanEntry::ToDebugString() const {
  // The reward type is printed as its number, SilverTrophy as 2.
  return fmt::format("ClanId:{}| Score:{}| RewardValue:{}| RewardType:{}", ClanId, Score, RewardValue,
                     int(TournamentRewardType));
}

std::string ClanEventData::ToDebugString() const {
  std::string text = fmt::format("EventId: {}\nEventStartedHash: {}\nEndTimestamp: {}\nEntries: {}", UniqueEventId,
                                 UniqueEventStartedHash, EndAt, Entries.size());
  // The line break goes before each entry, so the text never ends with an empty line.
  for (const ClanEntry& entry : Entries) text += "\n" + entry.ToDebugString();
  return text;
}

std::string ClanEventHistoryEntry::ToDebugString() const {
  return fmt::format("EventId: {} | ReceivedAt: {} | Score: {} | RewardType: {} | RewardValue: {}", EventId, ReceivedAt,
                     Score, int(TournamentRewardType), RewardValue);
}

}  // namespace Network::Common::Clans::Tournaments
