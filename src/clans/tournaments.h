#pragma once
// The running clan tournament on the player's side: what the server says of it, and the points that he earns for his
// clan while he plays.
#include <memory>
#include <optional>

#include "clans/clan_info.h"
#include "engine/core/event.h"
#include "engine/loop/task.h"

namespace Drav::Clans {
class ClanManager;
}

namespace Network::Client::Clans::Tournaments {

using Common::Clans::Tournaments::ClanEntry;
using Common::Clans::Tournaments::ClanEventData;

// Whoever sees a player do something that a tournament may count raises one of these.
struct ClanTournamentTriggers {
  static inline engine::Event<int32_t> OnAddClanExp, OnDriftScoreReceived, OnLowriderScoreReceived;
  static inline engine::Event<int32_t> OnVehicleDrivingDistance;
  static inline engine::Event<int32_t> OnAnyQuestCompleted, OnGameEventStarted;  // always 1
};

class TournamentManager;

// One kind of event, running or past.
class BaseEvent final : public engine::Tracked {
 public:
  struct Kind {
    std::string_view Id, Title, Description;  // terms
    engine::Event<int32_t>* Trigger;
  };
  explicit BaseEvent(const Kind& kind) : m_Kind(kind) {}

  std::string UniqueEventId() const { return std::string(m_Kind.Id); }
  std::string EventName() const;
  std::string EventDescription() const;
  int64_t EndAt() const { return m_Data.EndAt; }
  int64_t RemainingTime() const;  // seconds, by the device's clock
  bool IsFinished() const { return RemainingTime() < 1; }
  bool IsActive() const { return m_Active; }
  const std::vector<ClanEntry>& Entries() const { return m_Data.Entries; }  // highest score first
  int32_t GetScoreOrDefaultByClanId(const std::string& clanId, int32_t defaultValue) const;

 private:
  friend class TournamentManager;
  Kind m_Kind;
  ClanEventData m_Data;
  engine::Connections m_Listening;
  bool m_Active = false;
};

struct EventFactory {
  static std::unique_ptr<BaseEvent> Create(const std::string& eventId);  // none for an unknown one
};

class TournamentManager final : public engine::Living {
 public:
  explicit TournamentManager(Drav::Clans::ClanManager& clans) : m_Clans(clans) {}
  ~TournamentManager() override { EndLife(); }
  engine::Task<void> Initialize();
  bool IsReady() const { return m_Initialized; }

  engine::Event<BaseEvent&> OnEventChanged;  // also when only scores have changed
  BaseEvent* CurrentEvent() const { return m_CurrentEvent.get(); }
  engine::Task<void> RefreshEvent() { return Refresh(false); }

  std::vector<Drav::Clans::ClanPtr> OrderByClanScore(std::vector<Drav::Clans::ClanPtr> clans) const;
  std::string GetOrDefaultScoreByClan(const Drav::Clans::ClanInfo& clan, const std::string& defaultText) const;

  static engine::Task<bool> AddScore(std::string clanId, std::string eventId, int32_t score, std::string extId);
  static engine::Task<std::optional<ClanEventData>> GetEventData();

 private:
  engine::Task<void> Refresh(bool waitForNewEvent);
  engine::Task<void> WatchEnd(engine::CancelToken token);
  void Start(BaseEvent& event);

  Drav::Clans::ClanManager& m_Clans;
  std::unique_ptr<BaseEvent> m_CurrentEvent;
  std::optional<ClanEventData> m_LastData;
  engine::CancelSource m_Watch;
  bool m_Initialized = false, m_Initializing = false;
};

}  // namespace Network::Client::Clans::Tournaments
