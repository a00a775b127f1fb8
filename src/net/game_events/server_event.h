#pragma once
// A timed event of a room as the server runs it: who takes part, what they scored, and what they win. The kinds differ
// in how points are made.
#include <span>

#include "net/rooms/server/player_server_view.h"
#include "net/wire/game_event_records.h"

namespace Drav::Multiplayer::Server::GameEvents {

class EventManager;
using Common::GameEvents::Const;
using Common::GameEvents::EventClientCmdFlags;
using Common::GameEvents::EventClientDataFlags;
using Common::GameEvents::EventCustomDataFlags;
using Common::GameEvents::EventProp;
using Common::GameEvents::EventPropFlags;
using Common::GameEvents::EventRewardType;
using Common::GameEvents::EventSetup;
using Common::GameEvents::ValueMap;

struct EventMemberServer : Common::GameEvents::EventMember {
  bool IsAlive = true;  // false once he has left: the next player gets his place and prize
  ConnectionId Connection{};
  int Reached = 0;  // how many targets or packages he has reached

  void AddScore(int32_t amount) { SetScore(int64_t(ScoreValue) + amount); }
  void SetScore(int64_t score);  // never as high as the score that means "delivered"
  void SetReward(EventRewardType rewardType, int32_t rewardValue) {
    RewardType = rewardType, RewardValue = rewardValue;
  }
  std::string ToDebugString() const;
};

struct EventServerProp : EventProp {
  void SetFlagValue(EventPropFlags flag, Value value) { PropData[uint8_t(flag)] = std::move(value); }
};

struct IEventRewardCalculator {
  virtual ~IEventRewardCalculator() = default;
  // Members stand in ranking order. False: there was nobody to reward.
  virtual bool CalculateRewards(const EventManager& context, std::span<EventMemberServer> members) const = 0;
};
// Gives each member who still takes part the prize of his place. A member without points gets the prize for the other
// places.
struct SimpleEventRewardCalculator final : IEventRewardCalculator {
  bool CalculateRewards(const EventManager& context, std::span<EventMemberServer> members) const override;
};

enum class SortType : uint8_t { Ascending, Descending };

// Asked in each frame, it returns true about once a second. A long frame counts for one second at most.
inline bool SecondPassed(float& timer, float deltaTime) {
  timer += deltaTime;
  if (timer < 1) return false;
  timer = 0;
  return true;
}

class ServerBaseEvent : public Common::GameEvents::IEvent {
 public:
  explicit ServerBaseEvent(EventManager& context) : Context(context) {}
  const EventSetup& Setup() const;              // the room's for this kind, or else the built-in one
  virtual int MinPlaying() const { return 1; }  // with fewer it soon ends
  int MinPlayers() const { return std::max(MinPlaying(), Setup().MinPlayersForLaunch); }
  int DurationPreparation() const { return Setup().DurationPreparation; }
  int EventDuration() const { return Setup().DurationGameplay; }
  virtual GameEvents::SortType SortType() const { return GameEvents::SortType::Descending; }

  // These are called in this order, UpdateEvent once a frame.
  virtual void Initialize();  // everybody who is registered takes part
  virtual void StartEvent() { IsActive = true; }
  virtual void UpdateEvent() { CalculateTimer(); }
  virtual void EndEvent();  // the final ranking, and the rewards

  // Takes a member's report. Returns true if it changed something.
  virtual bool SetClientData(const std::string& userId, const ValueMap& payload);
  virtual bool SetClientCmd(const std::string& userId, EventClientCmdFlags flag, const Value& value) { return false; }
  void SetAliveMember(std::string_view userId, bool isAlive);
  void TakeBack(const PlayerServerView& player);  // if he took part before

  const std::vector<EventMemberServer>& Members() const { return m_SortedMembers; }  // best first
  EventMemberServer* TryGetMemberById(std::string_view userId);                      // good until a score changes
  virtual std::string ToDebugString() const;

  EventManager& Context;
  int EventRemainingTime = 0;  // whole seconds of play
  bool IsActive = false, IsFinished = false;
  ValueMap CustomEventData;  // by EventCustomDataFlags, for the members

 protected:
  bool IsRunning() const { return IsActive && !IsFinished; }
  bool AddScore(EventMemberServer& member, int32_t score);
  bool SetScore(EventMemberServer& member, int32_t score);
  bool Reach(EventMemberServer& member) const;  // counts one more, or returns false if no car is that fast
  void SetCustomFlagValue(EventCustomDataFlags flag, Value value) { CustomEventData[uint8_t(flag)] = std::move(value); }
  virtual std::unique_ptr<IEventRewardCalculator> CreateRewardCalculator() const;

 private:
  int Playing() const;
  void CalculateTimer();
  void SpendRemainingTime();
  void SortMembers();
  void CalculateRewardMembers();

  std::unique_ptr<IEventRewardCalculator> m_RewardCalculator;
  float m_TimerOneSecond = 0;
  int m_SecondsWithTooFew = 0;
  std::vector<EventMemberServer> m_SortedMembers;
};

// The debug texts of members or props, each on a line of its own.
std::string DebugList(const auto& items) {
  std::string text;
  for (const auto& item : items) text += (text.empty() ? "" : ",\n   ") + item.ToDebugString();
  return "   " + text;
}

}  // namespace Drav::Multiplayer::Server::GameEvents
