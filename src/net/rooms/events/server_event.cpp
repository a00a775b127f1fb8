/*
 * Holds what the events share: who takes part, the clock, the points and the rewards. Initialize
 * copies the registered players and the playing time, StartEvent makes the event active,
 * UpdateEvent counts down each second, and EndEvent pays. Changes of score or presence go through
 * Rank, which sorts the members and works out the rewards anew. Sorting moves members around, so a
 * pointer to one is good only until the next Rank.
 */
#include "net/rooms/events/server_event.h"

#include "net/rooms/events/event_manager.h"

namespace Drav::Multiplayer::Server::GameEvents {

using Common::GameEvents::Const;
using Common::GameEvents::EventRewardType;

std::string EventMemberServer::ToDebugString() const {
  return fmt::format("{} Name:{} | score:{} | reward:{} [{}]", IsAlive ? "[ALIVE]" : "[DEAD]", UserName, ScoreValue,
                     RewardValue, RewardType == EventRewardType::Soft ? "Soft(1)" : "None(0)");
}

// Expects members in ranking order, since the index is the place. Scores of 50, 20 and 0 earn the
// rewards for first, second and other places. The check i > 2 also keeps places[i] inside its
// three entries.
void CalculateRewards(const Common::GameEvents::EventSystemSetup& setup, std::vector<EventMemberServer>& members) {
  const int32_t places[] = {setup.RewardForFirstPlace, setup.RewardForSecondPlace, setup.RewardForThirdPlace};
  for (size_t i = 0; i < members.size(); ++i) {
    if (!members[i].IsAlive) continue;
    members[i].RewardType = EventRewardType::Soft;
    members[i].RewardValue = members[i].ScoreValue < 1 || i > 2 ? setup.RewardForOtherPlaces : places[i];
  }
}

const EventSetup& ServerBaseEvent::Setup() const {
  const EventSetup* own = Context.Setup.TryGetEventById(Kind());
  // Relies on the default setup having an entry for every kind.
  return own ? *own : *Const::DEFAULT_SETUP().TryGetEventById(Kind());
}

// ---- Its life ----

void ServerBaseEvent::Initialize() {
  EventRemainingTime = Setup().DurationGameplay;
  // A copy at the start of the countdown: players who register later aren't in this event.
  for (const RegisteredMember& member : Context.RegisteredMembers()) {
    EventMemberServer made;
    made.UserId = member.UserId;
    made.UserName = member.UserName;
    made.Connection = member.Connection;
    m_SortedMembers.push_back(std::move(made));
  }
}

void ServerBaseEvent::StartEvent() { IsActive = true; }

void ServerBaseEvent::UpdateEvent() {
  if (!SecondPassed(m_TimerOneSecond, Context.DeltaTime)) return;
  --EventRemainingTime;
  Context.SendData();
  if (EventRemainingTime < 1) IsFinished = true;
}

void ServerBaseEvent::EndEvent() {
  IsActive = false;
  // Needed even if nobody scored, because only Rank fills in the rewards.
  Rank();
  Context.SendRewards(m_SortedMembers);
}

// ---- Points ----

bool ServerBaseEvent::SetClientData(const std::string& userId, const ValueMap& payload) {
  const auto* total = TryExtract<int32_t>(payload, EventClientDataFlags::SetScore);
  // A positive total wins, and an AddScore in the same payload is then ignored.
  if (total && *total > 0) return SetScore(userId, *total);
  const auto* more = TryExtract<int32_t>(payload, EventClientDataFlags::AddScore);
  return more && *more > 0 && AddScore(userId, *more);
}

bool ServerBaseEvent::SetClientCmd(const std::string&, EventClientCmdFlags, const Value&) { return false; }

bool ServerBaseEvent::AddScore(std::string_view userId, int32_t score) {
  EventMemberServer* member = FindMember(userId);
  // Added in 64 bits and capped: 2147483000 plus 1000 becomes 2147483646 rather than overflowing.
  return member && score &&
         SetScore(userId, int32_t(std::min<int64_t>(int64_t(member->ScoreValue) + score, INT32_MAX - 1)));
}
bool ServerBaseEvent::SetScore(std::string_view userId, int32_t score) {
  EventMemberServer* member = FindMember(userId);
  if (!member || !score) return false;
  member->ScoreValue = score;
  Rank();
  return true;
}

void ServerBaseEvent::LeaveMember(std::string_view userId) {
  EventMemberServer* member = FindMember(userId);
  if (!member) return;
  // Marked, not removed, so that RegisterPlayerAsMember can recognize a player who comes back.
  member->IsAlive = false;
  if (std::ranges::none_of(m_SortedMembers, &EventMemberServer::IsAlive)) IsFinished = true;
  Rank();
}

void ServerBaseEvent::Rank() {
  // Those who are still there come first, then the higher score: 10, 30 and a leaver with 90
  // become 30, 10, 90. A tie keeps its order, so whoever had the score first stays ahead.
  std::ranges::stable_sort(m_SortedMembers, std::greater(), [](const EventMemberServer& member) {
    return std::pair(member.IsAlive, member.ScoreValue);
  });
  CalculateRewards(Context.Setup, m_SortedMembers);
}

EventMemberServer* ServerBaseEvent::FindMember(std::string_view userId) {
  auto found = std::ranges::find(m_SortedMembers, userId, &EventMemberServer::UserId);
  return found == m_SortedMembers.end() ? nullptr : &*found;
}
const EventMemberServer* ServerBaseEvent::TryGetMemberById(std::string_view userId) const {
  // The cast only lets both share one search; FindMember itself changes nothing.
  return const_cast<ServerBaseEvent*>(this)->FindMember(userId);
}

std::string ServerBaseEvent::ToDebugString() const {
  const EventSetup& setup = Setup();
  std::string text = fmt::format(
      "UniqueId: {},\nIsActive: {},\nIsFinished: {},\nEventRemainingTime: {}\nMinPlayers: {}\nStartCountdownTime: {}\n"
      "EventDuration: {}\nMembers: ({})\n",
      setup.UnqueEventId, IsActive, IsFinished, EventRemainingTime, setup.MinPlayersForLaunch,
      setup.DurationPreparation, setup.DurationGameplay, m_SortedMembers.size());
  for (const EventMemberServer& member : m_SortedMembers) text += "   " + member.ToDebugString() + ",\n";
  return text;
}

}  // namespace Drav::Multiplayer::Server::GameEvents
