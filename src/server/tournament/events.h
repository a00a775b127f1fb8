#pragma once
// One week's event on the server: an entry for each clan, with its points and the trophy that it holds just now. All
// kinds count alike here; what earns a point is for the client to see.
#include <optional>

#include "net/service/event_factory.h"
#include "net/wire/clan_tournament_records.h"
#include "server/clans/clan_manager.h"

namespace Network::Server::Clans::Tournaments {

using Common::Clans::Tournaments::ClanEntry;
using Common::Clans::Tournaments::ClanEventData;
using Common::Clans::Tournaments::Const;
using Common::Clans::Tournaments::TournamentRewardType;
class TournamentManager;

struct ServerClanEntry : ClanEntry {
  void AddScore(int32_t score);  // stops at the largest number
  void SetReward(Tournaments::TournamentRewardType type, int32_t value);
  ClanEntry ToClanEntry() const { return *this; }
  std::string ToDebugString(bool shorten) const;
};

class BaseEvent : public engine::Living {
 public:
  ~BaseEvent() override { EndLife(); }
  virtual std::string_view UniqueEventId() const = 0;

  void Initialize(TournamentManager& context, int64_t endAt);  // only the first call counts
  void StartEvent();
  void EndEvent();  // the entries stay, in their final places
  bool AddScore(const std::string& clanId, int32_t score);
  void RecalculateEntries(bool force);  // without force: only after a change

  bool IsActive() const { return m_IsActive; }
  int64_t EndAt() const { return m_EndAt; }                                              // Unix seconds
  int64_t RemainingTime() const;                                                         // below 0 after the end
  const std::vector<ServerClanEntry>& SortedEntries() const { return m_SortedEntries; }  // highest score first
  std::optional<ClanEventData> GetEventData() const;                                     // none unless it runs

  std::string ToDebugStringShort() const;
  std::string ToDebugStringEntriesOnly(bool shorten) const;
  std::string ToDebugString() const { return ToDebugStringShort() + "\n" + ToDebugStringEntriesOnly(false); }

 private:
  engine::Task<void> EventLoop(engine::CancelToken active);
  void RebuildEntries();

  TournamentManager* m_Context = nullptr;
  int64_t m_EndAt = 0;
  int32_t m_UniqueEventStartedHash = 0;
  bool m_IsActive = false, m_IsDirty = false;
  std::vector<ServerClanEntry> m_SortedEntries;
  engine::CancelSource m_Active;
};

template <const std::string_view& id> struct EventWithId : BaseEvent {
  static constexpr std::string_view Id = id;
  std::string_view UniqueEventId() const override { return Id; }
};
using ClanEventExp = EventWithId<Const::EVENT_ID_CLAN_EXP>;
using ClanEventDrift = EventWithId<Const::EVENT_ID_CLAN_DRIFT>;
using ClanEventDriver = EventWithId<Const::EVENT_ID_CLAN_DRIVER>;
using ClanEventReliable = EventWithId<Const::EVENT_ID_CLAN_RELIABLE>;
using ClanEventAdventurer = EventWithId<Const::EVENT_ID_CLAN_ADVENTURER>;
using ClanEventLowrider = EventWithId<Const::EVENT_ID_CLAN_LOWRIDER>;

using EventFactory =
    Common::Clans::Tournaments::EventFactoryOf<BaseEvent, ClanEventExp, ClanEventDrift, ClanEventDriver,
                                               ClanEventReliable, ClanEventAdventurer, ClanEventLowrider>;

}  // namespace Network::Server::Clans::Tournaments
