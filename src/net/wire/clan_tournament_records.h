#pragma once
// The weekly clan tournament as client and server both know it. As JSON (answers of the service endpoint, the history
// that a clan keeps) the records are written with engine::PlainFormat.
#include "engine/types/type.h"
#include "net/wire/binary_converter.h"

namespace Network::Common::Clans::Tournaments {

struct Const {
  static constexpr std::string_view EVENT_ID_CLAN_EXP = "cexp";                      // experience given to the clan
  static constexpr std::string_view EVENT_ID_CLAN_DRIFT = "cdrft";                   // drift score
  static constexpr std::string_view EVENT_ID_CLAN_DRIVER = "cdrv";                   // distance driven
  static constexpr std::string_view EVENT_ID_CLAN_RELIABLE = "crel";                 // map quests finished
  static constexpr std::string_view EVENT_ID_CLAN_ADVENTURER = "cadv";               // multiplayer events started
  static constexpr std::string_view EVENT_ID_CLAN_LOWRIDER = "clow";                 // lowrider score
  static constexpr std::string_view EVENT_CLAN_HISTORY_KEY = "tournaments_history";  // attribute of a clan
};

enum class TournamentRewardType : uint8_t { None, GoldTrophy, SilverTrophy, BronzeTrophy };
ENUM(TournamentRewardType, None, GoldTrophy, SilverTrophy, BronzeTrophy)

struct ClanEntry {  // one clan's standing
  CLASS(ClanEntry, void)
  std::string ClanId;
  int32_t Score = 0;
  Tournaments::TournamentRewardType TournamentRewardType = Tournaments::TournamentRewardType::None;
  int32_t RewardValue = 0;

  bool IsEquals(const ClanEntry& other) const { return *this == other; }
  std::string ToDebugString() const;
  friend bool operator==(const ClanEntry&, const ClanEntry&) = default;
};

struct ClanEventData {  // the running event
  CLASS(ClanEventData, void)
  std::string UniqueEventId;
  int32_t UniqueEventStartedHash = 0;  // a new random number at each start
  int64_t EndAt = 0;                   // Unix seconds
  std::vector<ClanEntry> Entries;      // highest score first

  bool IsEquals(const ClanEventData& other) const { return *this == other; }
  std::string ToDebugString() const;
  friend bool operator==(const ClanEventData&, const ClanEventData&) = default;
};

struct ClanEventHistoryEntry {  // what a finished event leaves with a clan
  CLASS(ClanEventHistoryEntry, void)
  std::string EventId;
  int64_t ReceivedAt = 0;  // Unix seconds
  int32_t Score = 0, RewardValue = 0;
  Tournaments::TournamentRewardType TournamentRewardType = Tournaments::TournamentRewardType::None;

  std::string ToDebugString() const;
  friend bool operator==(const ClanEventHistoryEntry&, const ClanEventHistoryEntry&) = default;
};

struct ClanEntryConvector : Nox::Serialization::RecordConverter<ClanEntry, ClanEntryConvector> {
  static void Fields(auto& stream, auto& entry) {
    stream(entry.ClanId, entry.Score, entry.TournamentRewardType, entry.RewardValue);
  }
};

}  // namespace Network::Common::Clans::Tournaments
