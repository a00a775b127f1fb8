/*
 * Drives the round of one room's events: Waiting, Preparing, Start, Gameplay, End and back to
 * Waiting. Update counts down the pause and the countdown itself, but in Gameplay it leaves the
 * time to the event and only looks whether it has finished. State changes go through ChangeState,
 * which first closes the old state and then enters the new one, where Enter may move on at once.
 * Players' reports are passed to the current event and mark a change, which the next Update sends
 * out.
 */
#include "net/rooms/events/event_manager.h"

#include "engine/loop/task.h"
#include "net/rooms/server/server_manager.h"
#include "net/wire/network_logger.h"

namespace Drav::Multiplayer::Server::GameEvents {

using Common::NetworkLogger;
using Common::GameEvents::EventDataFlags;
using Common::GameEvents::EventMember;
using ClientShows = Client::GameEvents::State;

namespace {

auto Find(auto& members, const std::string& userId) {
  return std::ranges::find(members, userId, &RegisteredMember::UserId);
}

EncodedCommand SyncMessage(const ValueMap& data) {
  CommandMessageBuilder builder(OpCode::RoomSync_GE);
  builder.WithFlagValue(PayloadFlag::Data, data);
  return ServerNetworkPeer::Build(builder);
}

}  // namespace

EventManager::EventManager(RoomServerView& room, ServerManager& server, Common::GameEvents::EventSystemSetup setup)
    : Setup(std::move(setup)), m_RoomId(room.Id), m_Server(server), m_LastUpdateTime(engine::loop.Time.Real) {
  ChangeState(State::Waiting);
}

// A room that closes during play still pays.
EventManager::~EventManager() {
  // In Gameplay there is always a CurrentEvent: Prepare sets it before Start, and it is dropped
  // only on leaving End.
  if (CurrentState == State::Gameplay) CurrentEvent->EndEvent();
}

// ---- The cycle ----

void EventManager::Update() {
  DeltaTime = float(engine::loop.Time.Real - m_LastUpdateTime);
  m_LastUpdateTime = engine::loop.Time.Real;
  if (std::exchange(m_Changed, false)) SendData();
  if (CurrentState == State::Gameplay) {
    if (CurrentEvent->IsActive) CurrentEvent->UpdateEvent();
    // Checked after the update, so an event whose time has just run out ends in the same frame.
    // Players can also have finished it between two frames.
    if (CurrentEvent->IsFinished) ChangeState(State::End);
    return;
  }
  if (!SecondPassed(m_TimerRemaining, DeltaTime)) return;
  // A pause of 3 is told as 2, 1 and 0, and the state changes on the third tick. A duration of 0
  // still takes one tick.
  --RemainingTime;
  SendData();
  if (RemainingTime > 0) return;
  if (CurrentState == State::Waiting) return ChangeState(State::Preparing);
  // Counted again because players may have left during the countdown.
  if (int(m_RegisteredMembers.size()) >= CurrentEvent->Setup().MinPlayersForLaunch) return ChangeState(State::Gameplay);
  // The notice must go out first: End goes straight on to Waiting, which drops the CurrentEvent
  // whose members receive it.
  SendNotification(TextType::NotEnoughPlayers);
  ChangeState(State::End);
}

// EndEvent pays through CurrentEvent, so it runs while that still exists. Enter comes last because
// it may call ChangeState again; anything after it would act on a state that is already past. At
// the end of play EndEvent runs, End sends its data, and the nested change to Waiting deletes the
// event.
void EventManager::ChangeState(State state) {
  if (CurrentState == State::Gameplay) CurrentEvent->EndEvent();
  if (CurrentState == State::End) CurrentEvent.reset();
  CurrentState = state;
  m_TimerRemaining = 0;
  Enter(state);
}

void EventManager::Enter(State state) {
  switch (state) {
    case State::Waiting:
      RemainingTime = Setup.DurationCooldownBetweenEvents;
      // An event that could not start is still here and stays announced; a new one is made only if
      // there is none.
      if (!NextEvent) NextEvent = m_EventFactory.Create(*this);
      return SendData();
    case State::Preparing: return Prepare();
    case State::Start:
      RemainingTime = CurrentEvent->Setup().DurationPreparation;
      // Initialize takes in the members, so it comes before SendData, which would otherwise find
      // nobody to show the countdown to.
      CurrentEvent->Initialize();
      return SendData();
    case State::Gameplay: return CurrentEvent->StartEvent();
    // End lasts only for this call: its data is queued, then the pause begins.
    case State::End: SendData(); return ChangeState(State::Waiting);
    case State::None: break;
  }
}

void EventManager::Prepare() {
  // Those who waited join now; a player who is already registered is skipped, and clear drops the
  // leftover entry.
  for (RegisteredMember& waiting : m_RegisterMembersQueue)
    if (Find(m_RegisteredMembers, waiting.UserId) == m_RegisteredMembers.end())
      m_RegisteredMembers.push_back(std::move(waiting));
  m_RegisterMembersQueue.clear();

  int members = int(m_RegisteredMembers.size());
  if (members >= Setup.MinPlayers && !NextEvent) NextEvent = m_EventFactory.Create(*this);
  // Both limits count. If the room needs 2 players and the event 4, three are sent back to
  // Waiting.
  if (members < Setup.MinPlayers || !NextEvent || members < NextEvent->Setup().MinPlayersForLaunch)
    return ChangeState(State::Waiting);  // the announced event is tried again
  CurrentEvent = std::exchange(NextEvent, m_EventFactory.Create(*this));
  ChangeState(State::Start);
}

// ---- Players ----

void EventManager::RegisterPlayerAsMember(PlayerServerView& player) {
  if (player.UserId.empty() || Find(m_RegisteredMembers, player.UserId) != m_RegisteredMembers.end()) return;
  // LeaveMember only marks a player, so the event still knows one who left. Such a player goes to
  // the queue until Prepare and doesn't count towards the current event's start.
  bool played = CurrentEvent && CurrentEvent->TryGetMemberById(player.UserId);
  auto& list = played ? m_RegisterMembersQueue : m_RegisteredMembers;
  if (Find(list, player.UserId) == list.end()) list.push_back({player.UserId, player.Name, player.Connection});
}

void EventManager::UnregisterPlayerAsMember(PlayerServerView& player) {
  for (auto* list : {&m_RegisteredMembers, &m_RegisterMembersQueue})
    std::erase_if(*list, [&](const RegisteredMember& member) { return member.UserId == player.UserId; });
  if (CurrentEvent) CurrentEvent->LeaveMember(player.UserId);
}

std::string_view EventManager::CurrentEventId() const {
  return CurrentEvent ? std::string_view(CurrentEvent->UniqueEventId()) : std::string_view();
}

void EventManager::SetClientEventData(PlayerServerView& player, const ValueMap& payload) {
  // Only an accepted report marks a change; refused ones cost no message.
  if (CurrentEvent && CurrentEvent->SetClientData(player.UserId, payload)) m_Changed = true;
}
void EventManager::SetClientEventCmd(PlayerServerView& player, EventClientCmdFlags flag, const Value& value) {
  if (CurrentEvent && CurrentEvent->SetClientCmd(player.UserId, flag, value)) m_Changed = true;
}

// ---- Messages ----

void EventManager::SendData() {
  if (CurrentState == State::Preparing) return;
  SendWaiting();
  if (CurrentEvent && CurrentState != State::Waiting) SendMembers();
}

// Whoever doesn't take part learns what comes next, and when.
void EventManager::SendWaiting() {
  if (!NextEvent) return;
  // Someone who left and came back is known but not alive, and so gets the waiting message.
  auto plays = [&](const RegisteredMember& member) {
    const EventMemberServer* known = CurrentEvent ? CurrentEvent->TryGetMemberById(member.UserId) : nullptr;
    return known && known->IsAlive;
  };
  std::vector<ConnectionId> receivers;
  for (const auto* list : {&m_RegisteredMembers, &m_RegisterMembersQueue})
    for (const RegisteredMember& member : *list)
      if (!plays(member)) receivers.push_back(member.Connection);
  if (receivers.empty()) return;

  ValueMap data;
  data[uint8_t(EventDataFlags::ClientState)] = ClientShows::waiting;
  data[uint8_t(EventDataFlags::NextUniqueEventId)] = NextEvent->UniqueEventId();
  // With 20 seconds of pause left and a countdown of 10, players are told 30.
  if (CurrentState == State::Waiting)
    data[uint8_t(EventDataFlags::WaitRemainingTime)] = int32_t(RemainingTime + NextEvent->Setup().DurationPreparation);
  // Here the rest of play and the following pause are added, such as 45 and 60 to 105.
  if (CurrentState == State::Gameplay)
    data[uint8_t(EventDataFlags::WaitRemainingTime)] =
        int32_t(CurrentEvent->EventRemainingTime + Setup.DurationCooldownBetweenEvents);
  EncodedCommand message = SyncMessage(data);
  for (ConnectionId receiver : receivers) m_Server.ServerNetworkPeer.EnqueueCommand(receiver, message);
}

void EventManager::SendMembers() {
  const auto& members = CurrentEvent->Members();
  if (members.empty()) return;
  ValueMap data;
  // Only Start, Gameplay and End come this far, so the last case is End.
  data[uint8_t(EventDataFlags::ClientState)] = CurrentState == State::Start      ? ClientShows::Start
                                               : CurrentState == State::Gameplay ? ClientShows::Gameplay
                                                                                 : ClientShows::End;
  data[uint8_t(EventDataFlags::UniqueEventId)] = CurrentEvent->UniqueEventId();
  data[uint8_t(EventDataFlags::NextUniqueEventId)] = NextEvent ? Value(NextEvent->UniqueEventId()) : Value();
  data[uint8_t(EventDataFlags::EventMembers)] = std::vector<EventMember>(members.begin(), members.end());
  data[uint8_t(EventDataFlags::CustomEventData)] = CurrentEvent->CustomEventData;
  if (CurrentState == State::Start) data[uint8_t(EventDataFlags::StartRemainingTime)] = int32_t(RemainingTime);
  if (CurrentState == State::Gameplay)
    data[uint8_t(EventDataFlags::EndRemainingTime)] = int32_t(CurrentEvent->EventRemainingTime);
  EncodedCommand message = SyncMessage(data);
  // Members who left are passed over; if they are registered again, SendWaiting reaches them.
  for (const EventMemberServer& member : members)
    if (member.IsAlive) m_Server.ServerNetworkPeer.EnqueueCommand(member.Connection, message);
}

void EventManager::SendNotification(TextType text) {
  EncodedCommand message = ServerNetworkPeer::RoomNotification(text);
  if (!message)
    return NetworkLogger::LogError(
        "[EventManager SendNotification] Sending notification failed: Create failed, roomId: {}", m_RoomId);
  for (const EventMemberServer& member : CurrentEvent->Members())
    m_Server.ServerNetworkPeer.EnqueueCommand(member.Connection, message);
}

void EventManager::SendRewards(const std::vector<EventMemberServer>& members) {
  // CurrentEvent must still be set, which holds because EndEvent is called before it is dropped. A
  // failed message is logged and the others still get theirs.
  for (const EventMemberServer& member : members) {
    EncodedCommand message =
        ServerNetworkPeer::GameEventsReward(CurrentEvent->UniqueEventId(), member.RewardType, member.RewardValue);
    if (message)
      m_Server.ServerNetworkPeer.EnqueueCommand(member.Connection, message);
    else
      NetworkLogger::LogError("[EventManager SendRewards] Sending reward failed: Create failed, roomId: {}", m_RoomId);
  }
}

std::string EventManager::ToDebugString() const {
  return fmt::format(
      "State: {}\nRemaining Time: {}\nRoom: {}\nCurrent Event: {}\nNext Event: {}\n"
      "RegisteredMembers: {}\nRegisterMembersQueue: {}",
      int(CurrentState), RemainingTime, m_RoomId, CurrentEvent ? CurrentEvent->ToDebugString() : "null",
      NextEvent ? NextEvent->UniqueEventId() : "null", m_RegisteredMembers.size(), m_RegisterMembersQueue.size());
}

std::function<std::unique_ptr<IRoomEvents>(RoomServerView&, const Common::GameEvents::EventSystemSetup&)> TimedEventsOf(
    ServerManager& server) {
  // Keeps a reference to the server, which must outlive this function and the rooms' events; the
  // setup is copied for each room.
  return [&server](RoomServerView& room, const Common::GameEvents::EventSystemSetup& setup) {
    return std::make_unique<EventManager>(room, server, setup);
  };
}

}  // namespace Drav::Multiplayer::Server::GameEvents
