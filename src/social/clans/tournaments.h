#pragma once
// The running clan tournament as the player sees it: its state on the server, and the points that he earns for his clan
// while he plays.
#include <memory>
#include <optional>

#include "engine/core/event.h"
#include "engine/loop/task.h"
#include "social/clans/clan_info.h"

namespace Drav::Clans {
class ClanManager;
}

namespace Network::Client::Clans::Tournaments {

using Common::Clans::Tournaments::ClanEntry;
using Common::Clans::Tournaments::ClanEventData;

// Game code raises these events when the player does something that a tournament may count.
struct ClanTournamentTriggers {
  static inline engine::Event<int32_t> OnAddClanExp, OnDriftScoreReceived, OnLowriderScoreReceived;
  static inline engine::Event<int32_t> OnVehicleDrivingDistance;
  static inline engine::Event<> OnAnyQuestCompleted, OnGameEventStarted;

  static void InvokeAddClamExp(int32_t exp) { OnAddClanExp(exp); }
  static void InvokeDriftScoreReceived(int32_t score) { OnDriftScoreReceived(score); }
  static void InvokeLowriderScoreReceived(int32_t score) { OnLowriderScoreReceived(score); }
  static void InvokeVehicleDrivingDistance(int32_t distance) { OnVehicleDrivingDistance(distance); }
  static void InvokeAnyQuestCompleted() { OnAnyQuestCompleted(); }
  static void InvokeGameEventStarted() { OnGameEventStarted(); }
};

class TournamentManager;

// One event, running or past. Its kind says what it is called, and what earns points in it.
class BaseEvent {
 public:
  virtual ~BaseEvent() = default;
  void Initialize(TournamentManager& context, ClanEventData data);  // only the first call counts
  void StartEvent();
  void EndEvent();
  void AddScore(int32_t score) const;  // for the player's clan; the total changes with the server's next answer

  std::string UniqueEventId() const { return std::string(m_Id); }
  std::string EventName() const;
  std::string EventDescription() const;
  int64_t EndAt() const { return m_Data.EndAt; }
  int64_t RemainingTime() const;  // seconds, by the server's clock
  bool IsFinished() const { return RemainingTime() < 1; }
  bool IsActive() const { return m_IsActive; }
  const std::vector<ClanEntry>& Entries() const { return m_Data.Entries; }  // highest score first
  int32_t GetScoreOrDefaultByClanId(const std::string& clanId, int32_t defaultValue) const;

  std::string ToDebugStringShort() const;
  std::string ToDebugStringEntriesOnly() const;
  std::string ToDebugString() const { return ToDebugStringShort() + "\n" + ToDebugStringEntriesOnly(); }

 protected:
  BaseEvent(std::string_view id, const char* nameTerm, const char* descriptionTerm)
      : m_Id(id), m_NameTerm(nameTerm), m_DescriptionTerm(descriptionTerm) {}
  virtual void OnStartEvent() = 0;
  // Adds these points to the clan's score until the event ends.
  void Count(engine::Event<int32_t>& points);
  void Count(engine::Event<>& happening);  // a point each time

 private:
  std::string_view m_Id;
  const char *m_NameTerm, *m_DescriptionTerm;
  TournamentManager* m_Context = nullptr;
  ClanEventData m_Data;
  engine::Connections m_Listening;
  bool m_IsActive = false;
};

class TournamentManager final : public engine::Living {
 public:
  static constexpr const char *pathAddScore = "/ctaddscore", *pathGetEventData = "/ctgeteventdata";

  explicit TournamentManager(Drav::Clans::ClanManager& clans) : ClanManager(clans) {}
  ~TournamentManager() override { EndLife(); }
  engine::Task<void> Initialize();  // waits until the player is in a clan
  bool IsReady() const { return m_Initialized; }

  Drav::Clans::ClanManager& ClanManager;
  engine::Event<BaseEvent&> OnEventChanged;  // also when only scores have changed
  BaseEvent* CurrentEvent() const { return m_CurrentEvent.get(); }
  engine::Task<void> RefreshEvent() { co_await ReadEvent(); }
  engine::Task<void> Report(std::string eventId, int32_t score);               // for the player's clan
  static std::unique_ptr<BaseEvent> GetEventById(const std::string& eventId);  // a new one; none for an unknown id
  static int64_t UnixNow();

  std::vector<Drav::Clans::ClanPtr> OrderByClanScore(std::vector<Drav::Clans::ClanPtr> clans) const;
  std::string GetOrDefaultScoreByClan(const Drav::Clans::ClanInfo& clan, const std::string& defaultText) const;

  static engine::Task<bool> AddScore(std::string clanId, std::string eventId, int32_t score, std::string extId);
  struct EventAnswer {
    bool IsAnswered = false;
    std::optional<ClanEventData> Data;  // none if no event runs, or if the server hasn't answered
  };
  static engine::Task<EventAnswer> GetEventData();

 private:
  engine::Task<bool> ReadEvent();  // whether the server has answered
  void Follow(const ClanEventData& data);
  engine::Task<void> WatchEnd(engine::CancelToken token);
  engine::Task<void> CountExperience(int32_t experience);

  std::unique_ptr<BaseEvent> m_CurrentEvent;
  std::optional<ClanEventData> m_LastData;
  std::map<std::pair<std::string, std::string>, int32_t> m_Unsent;  // points, by clan and event
  bool m_IsSending = false;
  engine::CancelSource m_Watch;
  bool m_Initialized = false, m_Initializing = false;
};

}  // namespace Network::Client::Clans::Tournaments
