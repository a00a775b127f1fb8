/*
 * Runs the timed events of a room and tells its players about them. Update is the pulse: it
 * measures the frame, sends what players have changed, then lets the current state act, and the
 * states call back into ChangeState and SendData. Reports from players go to the current event,
 * which says whether they are worth a sync. A sync has two audiences: live members of the current
 * event get its full standing, and the other registered players get what comes next.
 */
#include "net/game_events/event_manager.h"

#include "engine/loop/task.h"
#include "net/rooms/server/server_manager.h"
#include "net/wire/network_logger.h"

namespace Drav::Multiplayer::Server::GameEvents {

using Common::NetworkLogger;
using Common::GameEvents::EventDataFlags;
using Common::GameEvents::EventMember;

namespace {

bool Lists(const std::vector<RegisteredMember>& members, const std::string& userId) {
  return std::ranges::find(members, userId, &RegisteredMember::UserId) != members.end();
}

void Pack(ValueMap& data, EventDataFlags flag, Value value) { data[uint8_t(flag)] = std::move(value); }

EncodedCommand SyncMessage(const ValueMap& data) {
  CommandMessageBuilder builder(OpCode::RoomSync_GE);
  builder.WithFlagValue(PayloadFlag::Data, data);
  return ServerNetworkPeer::Build(builder);
}

// Added in 64 bits first, since two large int32 values would overflow: 2147483647 + 10 comes out
// as 2147483647, and a negative sum as 0.
int32_t SumOfTimes(int64_t a, int64_t b) {  // the player who made the room has chosen them, so they may be huge
  return int32_t(std::clamp<int64_t>(a + b, 0, INT32_MAX));
}

}  // namespace

EventManager::EventManager(const RoomServerView& currentRoom, ServerManager& server,
                           Common::GameEvents::EventSystemSetup setup)
    : CurrentRoom(currentRoom),
      Setup(std::move(setup)),
      m_Server(server),
      m_LastUpdateTime(engine::loop.Time.Real),
      m_Disposed(!Setup.IsValid()) {
  if (m_Disposed) NetworkLogger::LogError("[Events Manager] initialize failed, Setup is null or invalid");
  // Comes last, because entering a state already sends data through the members set up above. If
  // m_Disposed was just set it returns at once, and the manager stays in State::None.
  ChangeState(State::Waiting);
}

void EventManager::Dispose() {
  // The state is left while CurrentEvent still exists, because StateGameplay::Exit ends the event
  // through it. Emptying CurrentState first keeps a second call, such as the destructor's after an
  // explicit Dispose, from leaving it twice.
  if (auto* state = std::exchange(CurrentState, nullptr)) state->Exit();
  m_Disposed = true;
  CurrentStateEnum = State::None;
  CurrentEvent.reset();
  NextEvent.reset();
  m_RegisteredMembers.clear();
}

void EventManager::Update() {
  DeltaTime = float(engine::loop.Time.Real - m_LastUpdateTime);
  m_LastUpdateTime = engine::loop.Time.Real;
  // Ten reports in one frame cost one sync. It goes out before the state acts, and so before that
  // can move on to another phase.
  if (std::exchange(m_Changed, false)) SendData();
  if (CurrentState) CurrentState->UpdateState();
}

void EventManager::ChangeState(State state) {
  if (state < State::Waiting || state > State::End) throw std::out_of_range("state");
  if (m_Disposed) return;
  // Only a developer skips phases. Without an event there is nothing to count down to or to play.
  if (!CurrentEvent && (state == State::Start || state == State::Gameplay)) {
    // This runs the Enter of Preparing, which may itself go on to Start. If there is still no
    // event, it fell back to Waiting; if there is one, a wish for Start is already met, and only
    // Gameplay has a step left.
    ChangeState(State::Preparing);
    if (!CurrentEvent || state == State::Start) return;
  }
  EventState* states[] = {&m_Waiting, &m_Preparing, &m_Start, &m_Gameplay, &m_End};
  // The array follows the enum's order without None: Gameplay is 4, less 1 for Waiting gives index
  // 3, m_Gameplay.
  EventState& next = *states[int(state) - int(State::Waiting)];
  next.Context = this;
  // Set before the switch, since Enter of the new state may call SendData, which picks the message
  // by this value.
  CurrentStateEnum = state;
  ChangeState(next);
}

bool EventManager::UserContainsInRegisteredMembers(const PlayerServerView& user) const {
  return Lists(m_RegisteredMembers, user.UserId);
}

void EventManager::RegisterMember(PlayerServerView& user) {
  if (m_Disposed || user.UserId.empty() || UserContainsInRegisteredMembers(user)) return;
  m_RegisteredMembers.push_back({user.UserId, user.ClientId});
  if (CurrentEvent) CurrentEvent->TakeBack(user);
}

void EventManager::UnregisterMember(PlayerServerView& user) {
  std::erase_if(m_RegisteredMembers, [&](const RegisteredMember& member) { return member.UserId == user.UserId; });
  // The event keeps him as a member who isn't alive, so his points are still there when
  // RegisterMember hands him to TakeBack.
  if (CurrentEvent) CurrentEvent->SetAliveMember(user.UserId, false);
}

void EventManager::RenameMember(const std::string& userId, const std::string& name) {
  if (EventMemberServer* member = CurrentEvent ? CurrentEvent->TryGetMemberById(userId) : nullptr)
    member->UserName = name;
}

void EventManager::SetClientEventData(PlayerServerView& player, const ValueMap& payload) {
  if (CurrentEvent && CurrentEvent->SetClientData(player.UserId, payload)) m_Changed = true;
}
void EventManager::SetClientEventCmd(PlayerServerView& player, EventClientCmdFlags flag, const Value& value) {
  if (CurrentEvent && CurrentEvent->SetClientCmd(player.UserId, flag, value)) m_Changed = true;
}

void EventManager::SendData() {
  // Preparing passes on to Waiting or Start within its own Enter, and both send when they begin.
  if (CurrentStateEnum == State::Preparing) return;
  SendAllUsersInRoomData();
  if (CurrentStateEnum == State::Start) SendMembersData(ClientState::Start);
  if (CurrentStateEnum == State::Gameplay) SendMembersData(ClientState::Gameplay);
  if (CurrentStateEnum == State::End) SendMembersData(ClientState::End);
}

// Registered players who aren't in the current event learn what comes next, and when.
void EventManager::SendAllUsersInRoomData() {
  if (!NextEvent) return;
  std::vector<ConnectionId> receivers;
  for (const RegisteredMember& player : m_RegisteredMembers) {
    const EventMemberServer* member = CurrentEvent ? CurrentEvent->TryGetMemberById(player.UserId) : nullptr;
    if (!(member && member->IsAlive)) receivers.push_back(player.Connection);
  }
  if (receivers.empty()) return;

  ValueMap data;
  Pack(data, EventDataFlags::ClientState, ClientState::waiting);
  Pack(data, EventDataFlags::NextUniqueEventId, std::string(NextEvent->UniqueEventId()));
  // The time until play: with 20 seconds of pause left and 10 of preparation, 30 is sent.
  if (CurrentStateEnum == State::Waiting)
    Pack(data, EventDataFlags::WaitRemainingTime,
         SumOfTimes(m_Waiting.RemainingTime, NextEvent->DurationPreparation()));
  // The rest of play and the pause after it: 90 and 30 give 120. ChangeState doesn't enter
  // Gameplay without a CurrentEvent, so it can be read here. Start and End send no time.
  if (CurrentStateEnum == State::Gameplay)
    Pack(data, EventDataFlags::WaitRemainingTime,
         SumOfTimes(CurrentEvent->EventRemainingTime, Setup.DurationCooldownBetweenEvents));
  EncodedCommand message = SyncMessage(data);
  for (ConnectionId receiver : receivers) m_Server.ServerNetworkPeer.EnqueueCommand(receiver, message);
}

void EventManager::SendMembersData(ClientState clientState) {
  if (!CurrentEvent || CurrentEvent->Members().empty()) return;
  const auto& members = CurrentEvent->Members();
  ValueMap data;
  Pack(data, EventDataFlags::ClientState, clientState);
  Pack(data, EventDataFlags::UniqueEventId, std::string(CurrentEvent->UniqueEventId()));
  Pack(data, EventDataFlags::NextUniqueEventId, NextEvent ? Value(std::string(NextEvent->UniqueEventId())) : Value());
  // Those who left are listed too, though only live members receive the list. Copying into
  // EventMember leaves out what only EventMemberServer holds.
  Pack(data, EventDataFlags::EventMembers, std::vector<EventMember>(members.begin(), members.end()));
  Pack(data, EventDataFlags::CustomEventData, CurrentEvent->CustomEventData);
  if (clientState == ClientState::Start) Pack(data, EventDataFlags::StartRemainingTime, int32_t(m_Start.RemainingTime));
  if (clientState == ClientState::Gameplay)
    Pack(data, EventDataFlags::EndRemainingTime, int32_t(CurrentEvent->EventRemainingTime));
  EncodedCommand message = SyncMessage(data);
  for (const EventMemberServer& member : members)
    if (member.IsAlive) m_Server.ServerNetworkPeer.EnqueueCommand(member.Connection, message);
}

void EventManager::SendNotification(TextType text, const std::vector<Value>& args, TextType additionalText,
                                    const std::vector<Value>& additionalArgs) {
  if (!CurrentEvent) return;
  for (const EventMemberServer& member : CurrentEvent->Members())
    SendNotification(member, text, args, additionalText, additionalArgs);
}
void EventManager::SendNotification(const EventMemberServer& member, TextType text, const std::vector<Value>& args,
                                    TextType additionalText, const std::vector<Value>& additionalArgs) {
  if (text == TextType::None || !CurrentEvent) return;
  if (EncodedCommand message = ServerNetworkPeer::CrateCmdRoomNotification(text, args, additionalText, additionalArgs))
    m_Server.ServerNetworkPeer.EnqueueCommand(member.Connection, message);
  else
    NetworkLogger::LogError("[EventManager SendNotification] Sending notification failed: Create failed, roomId: {}",
                            CurrentRoom.Id);
}

void EventManager::SendRewards(const std::vector<EventMemberServer>& members) {
  if (!CurrentEvent) return;
  const std::string eventId(CurrentEvent->UniqueEventId());
  for (const EventMemberServer& member : members) {
    if (!member.IsAlive) continue;
    if (EncodedCommand message =
            ServerNetworkPeer::CrateCmdGameEventsSendReward(eventId, member.RewardType, member.RewardValue))
      m_Server.ServerNetworkPeer.EnqueueCommand(member.Connection, message);
    else
      NetworkLogger::LogError("[EventManager SendRewards] Sending reward failed: Create failed, roomId: {}",
                              CurrentRoom.Id);
  }
}

std::function<std::unique_ptr<IRoomEvents>(RoomServerView&, const Common::GameEvents::EventSystemSetup&)> TimedEventsOf(
    ServerManager& server) {
  // The server must outlive the returned function and the managers it makes, and a room must
  // outlive its manager, because they are held by reference. The setup is copied for each room.
  return [&server](RoomServerView& room, const Common::GameEvents::EventSystemSetup& setup) {
    return std::make_unique<EventManager>(room, server, setup);
  };
}

}  // namespace Drav::Multiplayer::Server::GameEvents
