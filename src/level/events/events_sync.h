#pragma once
// The client's copy of how a room's timed events stand. The server sends it whole, about once a second; listeners hear
// only of what changed.
#include "engine/core/event.h"
#include "net/wire/game_event_records.h"

namespace Drav::Multiplayer::Client {

class EventsSyncHandler {
 public:
  using State = GameEvents::State;
  using EventMember = Common::GameEvents::EventMember;
  using EventProp = Common::GameEvents::EventProp;
  using EventRewardType = Common::GameEvents::EventRewardType;
  using ValueMap = Common::GameEvents::ValueMap;

  explicit EventsSyncHandler(std::string localUserId) : m_LocalUserId(std::move(localUserId)) {}

  std::string UniqueEventId, NextUniqueEventId;
  State CurrentState = State::none;
  int Rank = -1;  // the local player's, from 1; -1 without points
  int Score = -1;
  EventRewardType RewardType = EventRewardType::None;
  int RewardValue = -1;
  int WaitRemainingTime = -1, StartRemainingTime = -1, EndRemainingTime = -1;  // seconds; -1: doesn't apply
  std::vector<EventMember> Members;                                            // best first
  std::vector<EventProp> Props;

  engine::Event<int> OnRemainingTimeChanged;  // of the current state
  engine::Event<> OnMembersChanged, OnPropsChanged, OnRankChanged, OnScoreChanged, OnRewardChanged;
  engine::Event<State> OnStateChanged;  // last, when everything else of the message is known

  void Sync(const ValueMap& data);
  int RemainingTime() const { return std::max({WaitRemainingTime, StartRemainingTime, EndRemainingTime}); }
  int BestScore() const { return Members.empty() ? 0 : Members[0].ScoreValue; }
  // From the part of the last message that belongs to the running kind of event.
  template <class T> T ExtractCustomData(Common::GameEvents::EventCustomDataFlags flag, const T& defaultValue) const {
    const auto* value = m_CustomData.Find(uint8_t(flag));
    const T* held = value ? value->template If<T>() : nullptr;
    return held ? *held : defaultValue;
  }

 private:
  void SetTime(int& time, int value);
  void UpdateMembersRankAndScore();
  void ChangeState(State state);
  const std::string m_LocalUserId;
  ValueMap m_CustomData;
};

}  // namespace Drav::Multiplayer::Client
