#pragma once
// The player's side of the timed events that the server runs in a room. It takes part in them, follows their phases,
// lends panels and markers to the kinds of events, and pays the player's rewards.
#include <deque>
#include <map>

#include "level/events/client_base_event.h"
#include "level/events/event_panels.h"
#include "level/events/event_states.h"
#include "level/events/events_sync.h"
#include "level/room/level_room_manager.h"

namespace Drav::Gameplay::UI {
class UiManager;
}

namespace Drav::Multiplayer::Client::GameEvents {

using Common::GameEvents::EventRewardType;

class EventManager : public engine::Component,
                     public Gameplay::Room::ILevelRoomModule,
                     public Nox::StateMachine::IStateMachine<EventManager> {
  CLASS(EventManager, engine::Component)
 public:
  EventsSyncHandler SyncHandler;
  State CurrentStateEnum = State::none;
  ClientBaseEvent* CurrentEvent = nullptr;  // set from the event's countdown to its results
  engine::Ref<Gameplay::Room::LevelRoomManager> LevelRoomManager;
  engine::Ref<Drav::LevelManager> LevelManager;
  engine::Ref<Drav::Gameplay::UI::UiManager> UiManager;

  engine::Task<void> InitializeAsync(Gameplay::Room::LevelRoomManager& manager) override;
  void ChangeState(State state);                 // throws std::out_of_range for a value without a name
  void SetCurrentEvent(ClientBaseEvent* event);  // releases the former event and initializes this one
  void RealeseCurrentEvent();
  void RealeseCurrentState();

  bool IsPlaying() const {  // the player has something to lose
    return CurrentEvent && CurrentStateEnum == State::Gameplay && SyncHandler.Score > 0;
  }

  // Pays everything that the player has won and not got yet. `tell`: shows it in a toast, because the player sees no
  // results in the workshop.
  static void PayRewards(Bootstrap::Networker& net, bool tell);

  // Requests to the server.
  const std::string& UserId() const { return m_UserId; }
  bool TrySendEventData(const ClientBaseEvent& event, const ValueMap& payload);  // returns true if it was sent
  bool TrySendEventCmd(const ClientBaseEvent& event, EventClientCmdFlags flag, Value value);

  // Markers on the maps and the screen. Release... takes a pointer, returns the marker to its pool and clears the
  // pointer; an empty pointer is allowed.
  void SetNavigationDestination(std::string_view uniqueID, const engine::Vec3& position,
                                const engine::Color& color = Const::DEFAULT_NAVIGATION_LINE_COLOR, int priority = 0);
  // False hides the event's panel and routes, until the player scores or picks up cargo.
  void TakePart(bool takesPart);
  std::optional<bool> Answer() const;  // whether the player takes part; none until he has answered
  void ShowEvent(bool shown);
  bool Begin();  // notes that the player has begun the running event; false if he only comes back to it
  void ClearNavigationDestination(std::string_view uniqueID);
  EventMinimapAgent& GetMinimapAgent(bool preSetup);  // preSetup: makes it a blue dot with the name of a target
  void ReleaseMinimapAgent(EventMinimapAgent*& agent);
  EventPointer& GetPointer();
  void ReleasePointer(EventPointer*& pointer);

  // Panels. There is one of each. Asking for a status or info panel that is in use only writes to the log.
  BaseGameEventsEventInfoPanel* GetStartPanel();
  void ReleaseStartPanel() { Release(m_CachedStartPanel.get()); }
  GameEventsGameplayPanel* GetGameplayPanel();  // releases the panel first if it is in use
  void ReleaseGameplayPanel() { Release(m_CachedGameplayPanel.get()); }
  void ShowEndState();  // shows the last score for a while
  GameEventsStatusPanel* GetStatusPanel();
  void ReleaseStatusPanel(GameEventsStatusPanel* panel);
  void GetStartedInfoPanel(bool asked = false);
  void ReleaseStartedInfoPanel() { Release(m_CachedStartedInfoPanel.get()); }
  void GetEndedInfoPanel();
  void ReleaseEndedInfoPanel() { Release(m_CachedEndedInfoPanel.get()); }

  bool GameplayPanelUsed() const { return IsUsed(m_CachedGameplayPanel.get()); }
  bool StatusPanelUsed() const { return IsUsed(m_CachedStatusPanel.get()); }
  bool StartedInfoPanelUsed() const { return IsUsed(m_CachedStartedInfoPanel.get()); }
  bool EndedInfoPanelUsed() const { return IsUsed(m_CachedEndedInfoPanel.get()); }
  bool IsNeedReplaceQuest() const { return StatusPanelUsed(); }
  bool NeedCursor() const;

  // Texts. A missing value becomes a dash.
  static std::string GetDescReward(EventRewardType rewardType, int rewardValue);
  std::string GetDescScore(int score) const;
  static std::string GetDescRank(int rank);
  static std::string GetDescTime(int seconds);
  static std::pair<std::string, std::string> GetDescEventEnd(EventRewardType rewardType, int rewardValue);  // two lines

 private:
  using IStateMachine::ChangeState;
  void OnUpdate() override;
  void OnDestroy() override { Dispose(); }
  void Dispose();
  void CreatePanels();
  std::string RoomAndEvent() const;
  engine::Task<void> RegisterAfterLoading();
  engine::Task<void> EndStateDisplay(engine::CancelToken token);
  void ReleaseLastScore();  // hides the last score before its time is over
  static bool MaySend(const ClientBaseEvent& event) { return event.IsActive && !event.IsFinished; }

  // IsUsed and Release accept null, because there are no panels before the room is set up.
  static bool IsUsed(const BaseGameEventPanel* panel) { return panel && panel->IsUsed; }
  static void Release(BaseGameEventPanel* panel);
  void Introduce(BaseCharacterEventPanel& panel, bool asked);
  void ShowAtNextStop(BaseCharacterEventPanel& panel);
  std::function<void()> ReleaseAfterAd(BaseGameEventPanel& panel, std::string placement);
  std::vector<EndedEntryData> CalculateEndedEntries() const;

  engine::Ref<engine::SceneObject> m_Panels;  // the parent of the panels
  engine::Ref<BaseGameEventsEventInfoPanel> m_CachedStartPanel;
  engine::Ref<GameEventsGameplayPanel> m_CachedGameplayPanel;
  engine::Ref<GameEventsStatusPanel> m_CachedStatusPanel;
  engine::Ref<GameEventsStartedInfoPanel> m_CachedStartedInfoPanel;
  engine::Ref<GameEventsEndedInfoPanel> m_CachedEndedInfoPanel;
  std::deque<EventMinimapAgent> MinimapAgentPool;
  std::deque<EventPointer> EventPointerPool;
  struct Destination {
    engine::Vec3 Place;
    engine::Color Color;
    int Priority;
  };
  std::map<std::string, Destination, std::less<>> m_Destinations;

  StateWaiting m_Waiting;
  StateStart m_Start;
  StateGameplay m_Gameplay;
  StateEnd m_End;
  engine::CancelSource m_EndStateDisplay;
  std::string m_UserId;
  bool m_IsShown = true;
};

}  // namespace Drav::Multiplayer::Client::GameEvents
