#pragma once
// The timed events of one room: a pause, a countdown, play, the rewards, and the pause again. Each second the server
// tells the registered players how the event stands.
#include <functional>
#include <memory>

#include "engine/core/ref.h"
#include "net/game_events/event_kinds.h"
#include "net/game_events/event_states.h"
#include "net/rooms/server/room_server_view.h"
#include "net/wire/text_type.h"

namespace Drav::Multiplayer::Server::GameEvents {

struct RegisteredMember {  // a player who wants to take part
  std::string UserId;
  ConnectionId Connection{};
};

class EventManager final : public IRoomEvents,
                           public Nox::StateMachine::IStateMachine<EventManager>,
                           public engine::Tracked {
 public:
  // With a setup that isn't valid it logs an error and runs no events.
  EventManager(const RoomServerView& currentRoom, ServerManager& server, Common::GameEvents::EventSystemSetup setup);
  ~EventManager() override { Dispose(); }
  void Dispose();  // for good; an event that is being played still pays

  void Update() override;
  void ChangeState(State state);  // throws std::out_of_range for None

  // A player who comes back to an event keeps the points that he had when he left.
  void RegisterMember(PlayerServerView& user) override;
  void UnregisterMember(PlayerServerView& user) override;
  void RenameMember(const std::string& userId, const std::string& name) override;
  bool UserContainsInRegisteredMembers(const PlayerServerView& user) const;
  void ClearRegisteredMembers() { m_RegisteredMembers.clear(); }
  const std::vector<RegisteredMember>& RegisteredMembers() const { return m_RegisteredMembers; }

  std::unique_ptr<ServerBaseEvent> GetRaddomEventForCurrentRoom() { return m_EventFactory.Create(*this); }
  std::string_view CurrentEventId() const override { return CurrentEvent ? CurrentEvent->UniqueEventId() : ""; }
  void SetClientEventData(PlayerServerView& player, const ValueMap& payload) override;
  void SetClientEventCmd(PlayerServerView& player, EventClientCmdFlags flag, const Value& value) override;

  void SendData();  // how the event stands, to all registered players
  // To all members of the current event, also those who have left it, or to one of them.
  void SendNotification(TextType text, const std::vector<Value>& args = {}, TextType additionalText = TextType::None,
                        const std::vector<Value>& additionalArgs = {});
  void SendNotification(const EventMemberServer& member, TextType text, const std::vector<Value>& args = {},
                        TextType additionalText = TextType::None, const std::vector<Value>& additionalArgs = {});
  void SendRewards(const std::vector<EventMemberServer>& members);  // to each his own

  const RoomServerView& CurrentRoom;
  const Common::GameEvents::EventSystemSetup Setup;
  std::unique_ptr<ServerBaseEvent> CurrentEvent, NextEvent;  // the next one is announced while the current one runs
  State CurrentStateEnum = State::None;
  float DeltaTime = 0;  // real seconds since the last frame

 private:
  using IStateMachine::ChangeState;
  using ClientState = Client::GameEvents::State;
  void SendAllUsersInRoomData();
  void SendMembersData(ClientState clientState);

  ServerManager& m_Server;
  EventFactory m_EventFactory;
  // The states are members, because most of them change to the next one while their own code still runs.
  StateWaiting m_Waiting;
  StatePreparing m_Preparing;
  StateStart m_Start;
  StateGameplay m_Gameplay;
  StateEnd m_End;
  double m_LastUpdateTime;
  bool m_Changed = false;  // players have reported something; all hear of it once a frame
  bool m_Disposed = false;
  std::vector<RegisteredMember> m_RegisteredMembers;
};

// Returns the function that makes the timed events of a server's rooms.
std::function<std::unique_ptr<IRoomEvents>(RoomServerView&, const Common::GameEvents::EventSystemSetup&)> TimedEventsOf(
    ServerManager& server);

}  // namespace Drav::Multiplayer::Server::GameEvents
