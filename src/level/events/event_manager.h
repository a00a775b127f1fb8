#pragma once
// The player's side of the timed events that the server runs in a room: takes part in them, follows their phases, lends
// their kinds what those show, and pays what he wins.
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
  ClientBaseEvent* CurrentEvent = nullptr;  // from its countdown to its results
  engine::Ref<Gameplay::Room::LevelRoomManager> LevelRoomManager;
  engine::Ref<Drav::LevelManager> LevelManager;
  engine::Ref<Drav::Gameplay::UI::UiManager> UiManager;

  engine::Task<void> InitializeAsync(Gameplay::Room::LevelRoomManager& manager) override;
  void ChangeState(State state);                 // throws std::out_of_range for a value without a name
  void SetCurrentEvent(ClientBaseEvent* event);  // releases the one before, and initializes this one
  void RealeseCurrentEvent();
  void RealeseCurrentState();

  bool IsPlaying() const {  // he has something to lose
    return CurrentEvent && CurrentStateEnum == State::Gameplay && SyncHandler.Score > 0;
  }

  // All that the player has won and not been paid yet. In the workshop he hears of it, since he sees no results there.
  static void PayRewards(Bootstrap::Networker& net, bool tell);

  // To the server.
  const std::string& UserId() const { return m_UserId; }
  bool TrySendEventData(const ClientBaseEvent& event, const ValueMap& payload);  // true: it is on its way
  bool TrySendEventCmd(const ClientBaseEvent& event, EventClientCmdFlags flag, Value value);

  // On the maps and the screen. Giving something back empties the pointer to it; an empty one is nothing to do.
  void SetNavigationDestination(std::string_view uniqueID, const engine::Vec3& position,
                                const engine::Color& color = Const::DEFAULT_NAVIGATION_LINE_COLOR, int priority = 0);
  // False hides the event's panel and routes, until the player scores or picks up cargo.
  void TakePart(bool takesPart);
  std::optional<bool> Answer() const;  // whether he does; none until he has said so
  void ShowEvent(bool shown);
  void ClearNavigationDestination(std::string_view uniqueID);
  EventMinimapAgent& GetMinimapAgent(bool preSetup);  // preSetup: a blue dot that is called a target
  void ReleaseMinimapAgent(EventMinimapAgent*& agent);
  EventPointer& GetPointer();
  void ReleasePointer(EventPointer*& pointer);

  // Panels. There is one of each; asking for one that is in use is logged, and changes nothing.
  BaseGameEventsEventInfoPanel* GetStartPanel();
  void ReleaseStartPanel() { Release(m_CachedStartPanel.get()); }
  GameEventsGameplayPanel* GetGameplayPanel();  // takes it back first
  void ReleaseGameplayPanel() { Release(m_CachedGameplayPanel.get()); }
  void ShowEndState();  // the last score stays for a while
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

  // Texts. What there is none of is a dash.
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
  void ReleaseLastScore();  // before its time is over
  static bool MaySend(const ClientBaseEvent& event) { return event.IsActive && !event.IsFinished; }

  // These are about panels; before the room is set up there are none.
  static bool IsUsed(const BaseGameEventPanel* panel) { return panel && panel->IsUsed; }
  static void Release(BaseGameEventPanel* panel);
  void Introduce(BaseCharacterEventPanel& panel, bool asked);
  void ShowAtNextStop(BaseCharacterEventPanel& panel);
  std::function<void()> ReleaseAfterAd(BaseGameEventPanel& panel, std::string placement);
  std::vector<EndedEntryData> CalculateEndedEntries() const;

  engine::Ref<engine::SceneObject> m_Panels;  // on the screen: their parent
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
