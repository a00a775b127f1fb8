#pragma once
// The player's side of the timed events that the server runs in a room: takes part in them, plays their kinds, and pays
// what he wins.
#include "level/events/client_events.h"
#include "level/events/event_panels.h"
#include "level/events/events_sync.h"
#include "net/rooms/level/level_room_manager.h"

namespace Drav::Multiplayer::Client::GameEvents {

using Common::GameEvents::EventRewardType;

struct ClientGameEvents {
  static inline engine::Event<> OnEventStarted;
};

class EventManager : public engine::Component, public Gameplay::Room::ILevelRoomModule {
  CLASS(EventManager, engine::Component)
 public:
  engine::Task<void> InitializeAsync(Gameplay::Room::LevelRoomManager& manager) override;

  EventsSyncHandler& Sync() { return *m_SyncHandler; }
  const std::string& UserId() const { return m_UserId; }
  const ClientBaseEvent* CurrentEvent() const { return m_CurrentEvent.get(); }
  bool IsPlayerWithCargo(const std::string& userId) const;

  // For the running event.
  bool SendEventData(const ValueMap& payload);
  bool SendEventCmd(EventClientCmdFlags flag, Nox::Serialization::Value value);
  void SetNavigationDestination(std::string_view uniqueID, const engine::Vec3& position);
  void ClearNavigationDestination(std::string_view uniqueID);
  void SetStatus(const std::string& text, float seconds = 0);  // "" hides it; 0: until then

  std::string GetDescReward(EventRewardType rewardType, int rewardValue) const;
  std::string GetDescScore(int score) const;
  static std::string GetDescRank(int rank);

 protected:
  void OnUpdate() override;
  void OnDestroy() override;

 private:
  engine::Task<void> RegisterAsMember();
  void ChangeState(State state);
  void OnReward(const std::string& eventUnqueId, EventRewardType rewardType, int rewardValue);

  engine::Ref<GameEventsPanels> m_Panels;
  engine::Ref<Gameplay::Room::LevelRoomManager> m_LevelRoomManager;
  std::string m_UserId;
  std::unique_ptr<EventsSyncHandler> m_SyncHandler;
  std::unique_ptr<ClientBaseEvent> m_CurrentEvent;
};

}  // namespace Drav::Multiplayer::Client::GameEvents
