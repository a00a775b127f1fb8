#pragma once
// The timed events of one room: a pause, a countdown, play, the rewards, and again. Tells everybody each second how it
// stands.
#include <functional>
#include <memory>

#include "net/rooms/events/event_kinds.h"
#include "net/rooms/server/room_server_view.h"
#include "net/wire/text_type.h"

namespace Drav::Multiplayer::Server::GameEvents {

enum class State : uint8_t { None, Waiting, Preparing, Start, Gameplay, End };

struct RegisteredMember {  // a player who wants to take part
  std::string UserId, UserName;
  ConnectionId Connection{};
};

class EventManager final : public IRoomEvents {
 public:
  EventManager(RoomServerView& room, ServerManager& server, Common::GameEvents::EventSystemSetup setup);
  ~EventManager() override;

  void Update() override;
  void RegisterPlayerAsMember(PlayerServerView& player) override;
  void UnregisterPlayerAsMember(PlayerServerView& player) override;
  std::string_view CurrentEventId() const override;
  void SetClientEventData(PlayerServerView& player, const ValueMap& payload) override;
  void SetClientEventCmd(PlayerServerView& player, EventClientCmdFlags flag, const Value& value) override;

  void SendData();                                                  // how it stands, to everybody
  void SendNotification(TextType text);                             // to those who take part
  void SendRewards(const std::vector<EventMemberServer>& members);  // to each his own

  const std::vector<RegisteredMember>& RegisteredMembers() const { return m_RegisteredMembers; }
  const std::vector<RegisteredMember>& RegisterMembersQueue() const { return m_RegisterMembersQueue; }
  std::string ToDebugString() const;

  const Common::GameEvents::EventSystemSetup Setup;
  std::unique_ptr<ServerBaseEvent> CurrentEvent, NextEvent;  // the next one is announced while the current one runs
  State CurrentState = State::None;
  int RemainingTime = 0;  // whole seconds of the pause or the countdown
  float DeltaTime = 0;    // real seconds since the last frame

 private:
  void ChangeState(State state);
  void Enter(State state);
  void Prepare();
  void SendWaiting();
  void SendMembers();

  const std::string m_RoomId;
  ServerManager& m_Server;
  EventFactory m_EventFactory;
  double m_LastUpdateTime;
  float m_TimerRemaining = 0;
  bool m_Changed = false;  // by players: told once a frame, however much they report
  std::vector<RegisteredMember> m_RegisteredMembers;
  std::vector<RegisteredMember> m_RegisterMembersQueue;  // who left an event and came back waits here for the next one
};

// What a server needs to give its rooms timed events.
std::function<std::unique_ptr<IRoomEvents>(RoomServerView&, const Common::GameEvents::EventSystemSetup&)> TimedEventsOf(
    ServerManager& server);

}  // namespace Drav::Multiplayer::Server::GameEvents
