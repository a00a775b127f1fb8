#pragma once
// The weekly tournament of the clans: each week another event, in which members collect points for their clan. Scores
// are stored as they come, so a server that starts again goes on where it was. What a clan has won stays with it, as an
// attribute on the chat server.
#include "engine/text/date.h"
#include "server/clans/clan_manager.h"
#include "server/clans/tournament_manager.h"

namespace Network::Server::Clans::Tournaments {

struct StateSnapshot {  // of the running event, as it is stored
  CLASS(StateSnapshot, void)
  std::string EventId;
  int64_t EndAt = 0;                       // Unix seconds
  std::map<std::string, int32_t> Entries;  // points by clan; also of clans that the chat server doesn't list just now
  bool IsValid() const { return !EventId.empty() && EndAt > 0; }
};

class WeeklyTournament final : public TournamentManager, public engine::Living {
 public:
  static constexpr const char* SAVE_KEY_SNAPSHOT_STATE = "clan_tournament_snapshot_state";
  explicit WeeklyTournament(ClanManager& clans, std::function<engine::DateTime()> utcNow = &engine::DateTime::UtcNow);
  ~WeeklyTournament() override;

  void AddScore(const std::string& clanId, const std::string& eventId, int32_t score) override;
  std::optional<ClanEventData> GetEventData() override;
  void Step();  // once a second: places, and the change from one week to the next
  static std::string GetEventIdByWeekIndex(int week);

 private:
  engine::Task<void> Run();
  void LoadSnapshot();
  void SaveSnapshot() const;
  void ResumeOrStart();
  void Rank();
  void AddEventInHistoryClans();

  ClanManager& m_Clans;
  std::function<engine::DateTime()> m_UtcNow;
  StateSnapshot m_Snapshot;
  ClanEventData m_Event;  // highest score first
  bool m_IsDirty = false;
};

}  // namespace Network::Server::Clans::Tournaments
