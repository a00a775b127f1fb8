#pragma once
// A timed event of a room as the server runs it: who takes part, what they scored, and what they win. The kinds differ
// in how points are made.
#include "net/rooms/server/player_server_view.h"
#include "net/wire/game_event_records.h"

namespace Drav::Multiplayer::Server::GameEvents {

class EventManager;
using Common::GameEvents::EventClientCmdFlags;
using Common::GameEvents::EventClientDataFlags;
using Common::GameEvents::EventCustomDataFlags;
using Common::GameEvents::EventProp;
using Common::GameEvents::EventPropFlags;
using Common::GameEvents::EventSetup;
using Common::GameEvents::ValueMap;

struct EventMemberServer : Common::GameEvents::EventMember {
  bool IsAlive = true;  // false once he has left; he keeps the reward that he had then
  ConnectionId Connection{};
  std::string ToDebugString() const;
};

struct EventServerProp : EventProp {
  void SetFlagValue(EventPropFlags flag, Value value) { PropData[uint8_t(flag)] = std::move(value); }
  bool Is(EventPropFlags flag) const { return GetFlagValue<bool>(flag); }
};

// Rewards by place, for everybody who still takes part. Members stand in ranking order.
void CalculateRewards(const Common::GameEvents::EventSystemSetup& setup, std::vector<EventMemberServer>& members);

class ServerBaseEvent : public Common::GameEvents::IEvent {
 public:
  explicit ServerBaseEvent(EventManager& context) : Context(context) {}
  const std::string& UniqueEventId() const final { return Setup().UnqueEventId; }
  virtual std::string_view Kind() const = 0;
  const EventSetup& Setup() const;

  // In this order; Update once a frame in between.
  virtual void Initialize();  // everybody who is registered takes part
  virtual void StartEvent();
  virtual void UpdateEvent();
  virtual void EndEvent();  // the final ranking, and the rewards

  // What members report. True when it changed something.
  virtual bool SetClientData(const std::string& userId, const ValueMap& payload);
  virtual bool SetClientCmd(const std::string& userId, EventClientCmdFlags flag, const Value& value);
  void LeaveMember(std::string_view userId);

  const std::vector<EventMemberServer>& Members() const { return m_SortedMembers; }  // best first
  const EventMemberServer* TryGetMemberById(std::string_view userId) const;
  virtual std::string ToDebugString() const;

  EventManager& Context;
  int EventRemainingTime = 0;  // whole seconds of play
  bool IsActive = false, IsFinished = false;
  ValueMap CustomEventData;  // by EventCustomDataFlags, for the members

 protected:
  bool IsRunning() const { return IsActive && !IsFinished; }
  bool AddScore(std::string_view userId, int32_t score);
  bool SetScore(std::string_view userId, int32_t score);
  void SetCustomFlagValue(EventCustomDataFlags flag, Value value) { CustomEventData[uint8_t(flag)] = std::move(value); }
  void Publish(const std::vector<EventProp>& props) { SetCustomFlagValue(EventCustomDataFlags::Props, props); }

 private:
  EventMemberServer* FindMember(std::string_view userId);
  void Rank();
  float m_TimerOneSecond = 0;
  std::vector<EventMemberServer> m_SortedMembers;
};

// Counts whole seconds out of frames. What is left of a long frame is dropped, so it never counts for more than one.
inline bool SecondPassed(float& timer, float deltaTime) {
  timer += deltaTime;
  if (timer < 1) return false;
  timer = 0;
  return true;
}

// The value that a payload holds under a flag, if it has the right type.
template <class T, class Flag> const T* TryExtract(const ValueMap& payload, Flag flag) {
  const Value* value = payload.Find(uint8_t(flag));
  return value ? value->If<T>() : nullptr;
}

}  // namespace Drav::Multiplayer::Server::GameEvents
