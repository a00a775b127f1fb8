#include "level/events/events_sync.h"

#include "net/wire/binary_serializer.h"

namespace Drav::Multiplayer::Client {

using Common::GameEvents::EventCustomDataFlags;
using Common::GameEvents::EventDataFlags;

namespace {

bool Equal(const std::string& a, const std::string& b) { return a == b; }
bool Equal(int a, int b) { return a == b; }
bool Equal(const EventsSyncHandler::EventMember& a, const EventsSyncHandler::EventMember& b) {
  return a.UserId == b.UserId && a.ScoreValue == b.ScoreValue && a.RewardType == b.RewardType &&
         a.RewardValue == b.RewardValue;
}
bool Equal(const EventsSyncHandler::EventProp& a, const EventsSyncHandler::EventProp& b) {
  if (a.UniquePropId != b.UniquePropId || a.OwnerUserId != b.OwnerUserId || a.PropData.Count() != b.PropData.Count())
    return false;
  for (const auto& [flag, value] : a.PropData) {
    const auto* other = b.PropData.Find(flag);
    if (!other || *other != value) return false;
  }
  return true;
}
template <class T> bool Equal(const std::vector<T>& a, const std::vector<T>& b) {
  return std::ranges::equal(a, b, [](const T& x, const T& y) { return Equal(x, y); });
}

// These set a field, and return whether it has changed.
template <class T, class A> bool Set(T& field, T value, const engine::Event<A>& changed) {
  if (Equal(field, value)) return false;
  field = std::move(value);
  changed(field);
  return true;
}
bool SetTime(int& field, int value, const engine::Event<int>& changed) {
  return value == -1 ? std::exchange(field, value) != value : Set(field, value, changed);
}

}  // namespace

void EventsSyncHandler::Init(std::string localUserId, engine::Event<const ValueMap&>& onDataReceived) {
  m_LocalUserId = std::move(localUserId);
  m_Listener += onDataReceived.Add([this](const ValueMap& data) { Sync(data); });
}

void EventsSyncHandler::Sync(const ValueMap& data) {
  using enum GameEvents::State;
  m_LastReceivedData = data;
  const auto state = Extract<GameEvents::State>(EventDataFlags::ClientState);
  auto time = [&](EventDataFlags flag, GameEvents::State holds) {
    return state == holds ? Extract<int32_t>(flag, -1) : -1;
  };

  bool changed = Set(UniqueEventId, Extract<std::string>(EventDataFlags::UniqueEventId), OnUniqueEventIdChanged);
  changed |=
      Set(NextUniqueEventId, Extract<std::string>(EventDataFlags::NextUniqueEventId), OnNextUniqueEventIdChanged);
  changed |= SetTime(WaitRemainingTime, time(EventDataFlags::WaitRemainingTime, waiting), OnWaitRemainingTimeChanged);
  changed |= SetTime(StartRemainingTime, time(EventDataFlags::StartRemainingTime, Start), OnStartRemainingTimeChanged);
  changed |= SetTime(EndRemainingTime, time(EventDataFlags::EndRemainingTime, Gameplay), OnEndRemainingTimeChanged);
  if (Set(Members, Extract<std::vector<EventMember>>(EventDataFlags::EventMembers), OnMembersChanged)) {
    changed = true;
    UpdateStateData();  // also for the message that ends the event, because it has the player's reward
  }
  changed |= Set(Props, ExtractCustomData<std::vector<EventProp>>(EventCustomDataFlags::Props), OnPropsChanged);
  if (state != State) {
    changed = true;
    ChangeState(state);
  }
  if (changed) OnSync(UniqueEventId);
}

void EventsSyncHandler::UpdateStateData() {
  if (State == GameEvents::State::Gameplay) UpdateMembersRankAndScore();
}

void EventsSyncHandler::UpdateMembersRankAndScore() {
  auto me =
      std::ranges::find_if(Members, [this](const EventMember& member) { return member.EqualsByUserId(m_LocalUserId); });
  if (me == Members.end()) return;
  Set(Rank, me->ScoreValue > 0 ? int(me - Members.begin()) + 1 : -1, OnRankChanged);
  Set(Score, int(me->ScoreValue), OnScoreChanged);
  if (RewardType == me->RewardType && RewardValue == me->RewardValue) return;
  RewardType = me->RewardType;
  RewardValue = me->RewardValue;
  OnRewardChanged(RewardType, RewardValue);
}

void EventsSyncHandler::ChangeState(GameEvents::State state) {
  // An event that is called off during its countdown pays nothing. So its results must not show an earlier reward.
  if (state == GameEvents::State::Start) {
    RewardType = EventRewardType::None;
    RewardValue = -1;
  }
  State = state;
  UpdateStateData();
  if (state != GameEvents::State::Gameplay) Rank = Score = -1;
  OnStateChanged(state);
}

}  // namespace Drav::Multiplayer::Client
