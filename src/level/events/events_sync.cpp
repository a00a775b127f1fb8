#include "level/events/events_sync.h"

#include "net/wire/binary_serializer.h"

namespace Drav::Multiplayer::Client {

using Common::GameEvents::EventCustomDataFlags;
using Common::GameEvents::EventDataFlags;

namespace {

template <class T> T Extract(const EventsSyncHandler::ValueMap& data, EventDataFlags flag, T defaultValue = {}) {
  const auto* value = data.Find(uint8_t(flag));
  const T* held = value ? value->template If<T>() : nullptr;
  return held ? *held : defaultValue;
}

bool Equal(const EventsSyncHandler::EventMember& a, const EventsSyncHandler::EventMember& b) {
  return a.UserId == b.UserId && a.ScoreValue == b.ScoreValue && a.RewardType == b.RewardType &&
         a.RewardValue == b.RewardValue;
}
bool Equal(const EventsSyncHandler::EventProp& a, const EventsSyncHandler::EventProp& b) {
  if (a.UniquePropId != b.UniquePropId || a.OwnerUserId != b.OwnerUserId || a.PropData.Count() != b.PropData.Count())
    return false;
  for (const auto& [flag, value] : a.PropData) {
    const auto* other = b.PropData.Find(flag);
    if (!other || other->Type() != value.Type() || other->ToString() != value.ToString()) return false;
  }
  return true;
}
template <class T> bool Equal(const std::vector<T>& a, const std::vector<T>& b) {
  return std::ranges::equal(a, b, [](const T& x, const T& y) { return Equal(x, y); });
}

template <class T, class... A> void Set(T& field, T value, const engine::Event<A...>& changed, A... arguments) {
  if (field == value) return;
  field = std::move(value);
  changed(arguments...);
}

}  // namespace

void EventsSyncHandler::Sync(const ValueMap& data) {
  m_CustomData = Extract<ValueMap>(data, EventDataFlags::CustomEventData);
  auto state = Extract<State>(data, EventDataFlags::ClientState);
  UniqueEventId = Extract<std::string>(data, EventDataFlags::UniqueEventId);
  NextUniqueEventId = Extract<std::string>(data, EventDataFlags::NextUniqueEventId);
  auto time = [&](EventDataFlags flag, State holds) { return state == holds ? Extract<int32_t>(data, flag, -1) : -1; };
  SetTime(WaitRemainingTime, time(EventDataFlags::WaitRemainingTime, State::waiting));
  SetTime(StartRemainingTime, time(EventDataFlags::StartRemainingTime, State::Start));
  SetTime(EndRemainingTime, time(EventDataFlags::EndRemainingTime, State::Gameplay));

  if (auto members = Extract<std::vector<EventMember>>(data, EventDataFlags::EventMembers); !Equal(members, Members)) {
    Members = std::move(members);
    OnMembersChanged();
    // Also in the message that ends the event: it tells what the player has won.
    if (CurrentState == State::Gameplay) UpdateMembersRankAndScore();
  }
  if (auto props = ExtractCustomData<std::vector<EventProp>>(EventCustomDataFlags::Props, {}); !Equal(props, Props)) {
    Props = std::move(props);
    OnPropsChanged();
  }
  if (state != CurrentState) ChangeState(state);
}

void EventsSyncHandler::SetTime(int& time, int value) {
  if (time == value) return;
  time = value;
  if (value != -1) OnRemainingTimeChanged(value);
}

void EventsSyncHandler::UpdateMembersRankAndScore() {
  auto me = std::ranges::find(Members, m_LocalUserId, &EventMember::UserId);
  if (me == Members.end() || m_LocalUserId.empty()) return;
  Set(Rank, me->ScoreValue > 0 ? int(me - Members.begin()) + 1 : -1, OnRankChanged);
  Set(Score, int(me->ScoreValue), OnScoreChanged);
  if (RewardType == me->RewardType && RewardValue == me->RewardValue) return;
  RewardType = me->RewardType;
  RewardValue = me->RewardValue;
  OnRewardChanged();
}

void EventsSyncHandler::ChangeState(State state) {
  CurrentState = state;
  if (state == State::Gameplay)
    UpdateMembersRankAndScore();
  else
    Rank = Score = -1;
  OnStateChanged(state);
}

}  // namespace Drav::Multiplayer::Client
