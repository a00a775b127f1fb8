/*
 * Runs one event of a room, from the list of its members to their prizes. Initialize must come
 * first, as it fills the list and creates the calculator that each ranking uses. Reports change a
 * score, and each change sorts the members again and gives them the prizes of their new places.
 * Meanwhile the timer counts whole seconds, sends the state to the members, and sets IsFinished
 * when time or players run out. EndEvent ranks once more and sends the rewards. Sorting moves
 * members within the list, so a pointer or reference taken before it may show somebody else
 * afterwards.
 */
#include "net/game_events/server_event.h"

#include "net/game_events/event_manager.h"

namespace Drav::Multiplayer::Server::GameEvents {

using Common::GameEvents::FindFlag;

void EventMemberServer::SetScore(int64_t score) {
  // The sum comes in as 64 bits, so 7 + INT32_MAX is cut to the limit here and can't wrap to a
  // negative score.
  ScoreValue = int32_t(std::clamp<int64_t>(score, INT32_MIN, Const::EVENT_DELIVERY_POINT_PER_DELIVERY - 1));
}

std::string EventMemberServer::ToDebugString() const {
  return fmt::format("{} Name:{} | score:{} | reward:{} [{}]", IsAlive ? "[ALIVE]" : "[DEAD]", UserName, ScoreValue,
                     RewardValue, RewardType == EventRewardType::Soft ? "Soft(1)" : "None(0)");
}

// The index in the list is the place, so the members must be sorted already, with those who left
// at the end.
bool SimpleEventRewardCalculator::CalculateRewards(const EventManager& context,
                                                   std::span<EventMemberServer> members) const {
  const auto& setup = context.Setup;
  const int32_t places[] = {setup.RewardForFirstPlace, setup.RewardForSecondPlace, setup.RewardForThirdPlace};
  for (size_t i = 0; i < members.size(); ++i) {
    // With scores 50, 30 and 0, the third gets the prize for the other places although he is
    // third. The second condition keeps the index inside the three prizes.
    bool placed = members[i].ScoreValue > 0 && i < std::size(places);
    if (members[i].IsAlive)
      members[i].SetReward(EventRewardType::Soft, placed ? places[i] : setup.RewardForOtherPlaces);
    else
      members[i].SetReward(EventRewardType::None, 0);
  }
  return std::ranges::any_of(members, &EventMemberServer::IsAlive);
}

const EventSetup& ServerBaseEvent::Setup() const {
  const EventSetup* own = Context.Setup.TryGetEventById(UniqueEventId());
  // The built-in entry isn't checked, so each kind of event needs one in DEFAULT_SETUP.
  return own ? *own : *Const::DEFAULT_SETUP().TryGetEventById(UniqueEventId());
}

void ServerBaseEvent::Initialize() {
  EventRemainingTime = EventDuration();
  m_SortedMembers.clear();
  // Somebody who is registered but not in the room at this moment is left out.
  for (const RegisteredMember& member : Context.RegisteredMembers())
    for (const PlayerServerView* player : Context.CurrentRoom.Players)  // with the name that he has now
      if (player->UserId == member.UserId)
        m_SortedMembers.push_back({{player->UserId, player->NameInLists()}, true, player->ClientId});
  m_RewardCalculator = CreateRewardCalculator();
}

void ServerBaseEvent::CalculateTimer() {
  constexpr int patience = 30;  // seconds in which a player may reconnect
  if (!SecondPassed(m_TimerOneSecond, Context.DeltaTime)) return;
  SpendRemainingTime();
  // Counts seconds in a row. A player who is away for 20, back for a counted second and away for
  // 20 more never brings it to 30.
  m_SecondsWithTooFew = Playing() < MinPlaying() ? m_SecondsWithTooFew + 1 : 0;
  if (m_SecondsWithTooFew >= patience) {
    IsFinished = true;
    // Only those who are still here are told why it ends.
    for (const EventMemberServer& left : m_SortedMembers)
      if (left.IsAlive) Context.SendNotification(left, TextType::NotEnoughPlayers);
  }
  if (EventRemainingTime < 1) IsFinished = true;
}
void ServerBaseEvent::SpendRemainingTime() {
  if (EventRemainingTime > 0) --EventRemainingTime;
  // Goes out each second, even when the time is already at 0.
  Context.SendData();
}

void ServerBaseEvent::EndEvent() {
  IsActive = false;
  CalculateRewardMembers();
  Context.SendRewards(m_SortedMembers);
}

bool ServerBaseEvent::SetClientData(const std::string& userId, const ValueMap& payload) {
  EventMemberServer* member = TryGetMemberById(userId);
  if (!member) return false;
  const auto* total = FindFlag<int32_t>(payload, EventClientDataFlags::SetScore);
  // A total of 0 or less counts as missing, and the added amount is looked at next. With both
  // above 0, only the total is used.
  if (total && *total > 0) return SetScore(*member, *total);
  const auto* more = FindFlag<int32_t>(payload, EventClientDataFlags::AddScore);
  return more && *more > 0 && AddScore(*member, *more);
}

bool ServerBaseEvent::AddScore(EventMemberServer& member, int32_t score) {
  if (!score) return false;
  member.AddScore(score);
  // From here on, member may refer to another player, because the list has been sorted.
  CalculateRewardMembers();
  return true;
}
bool ServerBaseEvent::SetScore(EventMemberServer& member, int32_t score) {
  if (!score) return false;
  member.SetScore(score);
  CalculateRewardMembers();
  return true;
}

// Limits how fast a player can reach targets or packages, which lie 90 m apart. A bad connection may deliver several
// reports at once, but none too early.
bool ServerBaseEvent::Reach(EventMemberServer& member) const {
  // After 6 seconds of play, 5 + 6 / 3 = 7 are allowed, and the eighth is refused without being
  // counted.
  constexpr int atOnce = 5, secondsForEach = 3;
  if (member.Reached >= atOnce + (EventDuration() - EventRemainingTime) / secondsForEach) return false;
  ++member.Reached;
  return true;
}

void ServerBaseEvent::SetAliveMember(std::string_view userId, bool isAlive) {
  EventMemberServer* member = TryGetMemberById(userId);
  if (!member) return;
  // The score stays as it is, so he can go on with it when he returns.
  member->IsAlive = isAlive;
  CalculateRewardMembers();
}

int ServerBaseEvent::Playing() const {
  return int(std::ranges::count_if(m_SortedMembers, &EventMemberServer::IsAlive));
}

void ServerBaseEvent::TakeBack(const PlayerServerView& player) {
  EventMemberServer* member = TryGetMemberById(player.UserId);
  if (!member) return;
  // He may come back on a new connection. It is written first, because the next call sorts the
  // list and the pointer may then show another member.
  member->Connection = player.ClientId;
  SetAliveMember(player.UserId, true);
}

// When two players have the same score, the one who had it first stays ahead.
void ServerBaseEvent::SortMembers() {
  // The sort puts greater values first. For an ascending order the sign turns 10 and 30 into -10
  // and -30, so 10 leads. In 64 bits even INT32_MIN can change its sign.
  const int64_t sign = SortType() == GameEvents::SortType::Descending ? 1 : -1;
  std::ranges::stable_sort(m_SortedMembers, std::greater(), [sign](const EventMemberServer& member) {
    // Presence is compared before the score, so no score lifts an absent member above a present
    // one.
    return std::pair(member.IsAlive, sign * member.ScoreValue);
  });
}

std::unique_ptr<IEventRewardCalculator> ServerBaseEvent::CreateRewardCalculator() const {
  return std::make_unique<SimpleEventRewardCalculator>();
}
void ServerBaseEvent::CalculateRewardMembers() {
  SortMembers();
  m_RewardCalculator->CalculateRewards(Context, m_SortedMembers);
}

EventMemberServer* ServerBaseEvent::TryGetMemberById(std::string_view userId) {
  auto found = std::ranges::find(m_SortedMembers, userId, &EventMemberServer::UserId);
  return found == m_SortedMembers.end() ? nullptr : &*found;
}

std::string ServerBaseEvent::ToDebugString() const {
  return fmt::format(
      "UniqueId: {},\nIsActive: {},\nIsFinished: {},\nEventRemainingTime: {}\nMinPlayers: {}\nStartCountdownTime: {}\n"
      "EventDuration: {}\nMembers: ({})\n{}",
      UniqueEventId(), IsActive, IsFinished, EventRemainingTime, MinPlayers(), DurationPreparation(), EventDuration(),
      m_SortedMembers.size(), DebugList(m_SortedMembers));
}

}  // namespace Drav::Multiplayer::Server::GameEvents
