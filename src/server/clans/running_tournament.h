#pragma once
// The weekly clan tournament as its players and the service reach it. Main thread only, but for the three numbers.
#include <atomic>
#include <optional>

#include "net/wire/clan_tournament_records.h"

namespace Network::Server::Clans::Tournaments {

using Common::Clans::Tournaments::ClanEventData;

class ITournamentManager {
 public:
  virtual ~ITournamentManager() = default;
  // False: it doesn't count, as another event runs, say.
  virtual bool AddScore(const std::string& clanId, const std::string& eventId, int32_t score) = 0;
  // A game sends the same points again if it has missed the answer. They count only once: the server keeps
  // each player's last `scoreId`.
  virtual bool AddScoreOnce(const std::string& playerId, const std::string& scoreId, const std::string& clanId,
                            const std::string& eventId, int32_t score) = 0;
  virtual std::optional<ClanEventData> GetEventData() = 0;  // of the running event

  // The running server's, from the start of its clans to its end.
  static inline ITournamentManager* Current = nullptr;
  // Changes with whatever GetEventData would answer, so that workers can keep a finished answer.
  static inline std::atomic<uint64_t> Revision{1};
  // All scores that have counted, and how many of them are on the disk.
  static inline std::atomic<uint64_t> Counted{0}, Stored{0};
};

}  // namespace Network::Server::Clans::Tournaments
