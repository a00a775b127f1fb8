#pragma once
// The client's copy of the room's timed events. The server sends their whole state about once a second; listeners hear
// only of changes.
#include "engine/core/event.h"
#include "net/wire/game_event_records.h"

namespace Drav::Multiplayer::Client {

class EventsSyncHandler {
 public:
  using EventMember = Common::GameEvents::EventMember;
  using EventProp = Common::GameEvents::EventProp;
  using EventRewardType = Common::GameEvents::EventRewardType;
  using ValueMap = Common::GameEvents::ValueMap;

  std::string UniqueEventId, NextUniqueEventId;
  GameEvents::State State = GameEvents::State::none;
  int Rank = -1;  // the local player's, from 1; -1 without points
  int Score = -1;
  EventRewardType RewardType = EventRewardType::None;
  int RewardValue = -1;
  int WaitRemainingTime = -1, StartRemainingTime = -1, EndRemainingTime = -1;  // seconds; -1: doesn't apply
  std::vector<EventMember> Members;                                            // best first
  std::vector<EventProp> Props;

  // Raised in this order. So a listener to a new state finds all other values of the same message in place.
  engine::Event<const std::string&> OnUniqueEventIdChanged, OnNextUniqueEventIdChanged;
  engine::Event<int> OnWaitRemainingTimeChanged, OnStartRemainingTimeChanged,
      OnEndRemainingTimeChanged;  // never with -1
  engine::Event<const std::vector<EventMember>&> OnMembersChanged;
  engine::Event<int> OnRankChanged, OnScoreChanged;
  engine::Event<EventRewardType, int> OnRewardChanged;
  engine::Event<const std::vector<EventProp>&> OnPropsChanged;
  engine::Event<GameEvents::State> OnStateChanged;
  engine::Event<const std::string&> OnSync;  // raised after any change, with UniqueEventId

  void Init(std::string localUserId, engine::Event<const ValueMap&>& onDataReceived);
  void Dispose() { m_Listener.Clear(); }
  void Sync(const ValueMap& data);
  void UpdateStateData();  // updates the local player's rank, score and reward during an event

  // Reads a value from the last message, or from its part for the running kind of event.
  template <class T> T Extract(Common::GameEvents::EventDataFlags flag, const T& defaultValue = {}) const {
    const T* held = Common::GameEvents::FindFlag<T>(m_LastReceivedData, flag);
    return held ? *held : defaultValue;
  }
  template <class T>
  T ExtractCustomData(Common::GameEvents::EventCustomDataFlags flag, const T& defaultValue = {}) const {
    using namespace Common::GameEvents;
    const ValueMap* custom = FindFlag<ValueMap>(m_LastReceivedData, EventDataFlags::CustomEventData);
    const T* held = custom ? FindFlag<T>(*custom, flag) : nullptr;
    return held ? *held : defaultValue;
  }

 private:
  void UpdateMembersRankAndScore();
  void ChangeState(GameEvents::State state);
  std::string m_LocalUserId;
  ValueMap m_LastReceivedData;
  engine::Connections m_Listener;
};

}  // namespace Drav::Multiplayer::Client
