/*
 * Turns the phases reported by SyncHandler into state objects, of which one at a time is current
 * and updated in each frame. The states and the current event borrow panels, map dots and pointers
 * from here and must give them back; the panels exist once, while the markers come from growing
 * pools. Whether the player takes part is kept in m_IsShown, which decides if the gameplay panel
 * and the routes are visible. His answer and the last begun event are stored in the networker
 * instead, so they don't depend on the life of this object. Rewards are paid as they arrive, apart
 * from the panels that show them.
 */
#include "level/events/event_manager.h"

#include "app/loader.h"
#include "data/player_data.h"
#include "economy/privileges.h"
#include "foundation/extensions.h"
#include "foundation/game_settings.h"
#include "foundation/ui/toast.h"
#include "foundation/utility.h"
#include "level/clear_road.h"
#include "level/events/delivery_event.h"
#include "level/map/agents.h"
#include "level/map/routes.h"
#include "level/quests/quest_hud.h"
#include "level/ui/ui_controller_input.h"
#include "level/ui/ui_manager.h"
#include "platform/ads_manager.h"
#include "records/text_formats.h"

namespace Drav::Multiplayer::Client::GameEvents {

using Drav::Gameplay::Minimap::Navigation::MinimapNavigationControler;
using engine::Translate;

DESCRIBE(EventManager) { FIELDS(m_Panels); }

engine::Task<void> EventManager::InitializeAsync(Gameplay::Room::LevelRoomManager& manager) {
  // Comes before the first co_await, so the panels exist while the rest of the setup is still
  // waiting.
  CreatePanels();
  co_await Characters::ChUtility::PreloadIconsAsync();
  LevelManager = EntryPoint::Get<Drav::LevelManager>();
  UiManager = EntryPoint::Get<Drav::Gameplay::UI::UiManager>();
  LevelRoomManager = manager;
  if (manager.LocalPlayer()) m_UserId = manager.LocalPlayer()->UserId;

  // Pays what was won before this manager listened. Later rewards get a toast only when no event
  // is current, because otherwise the results panel names the sum.
  PayRewards(manager.Net(), true);
  manager.Net().ClientGameEvents.OnRewardReceived.Add(this,
                                                      [this] { PayRewards(LevelRoomManager->Net(), !CurrentEvent); });
  // Listens before Init, so that a state change raised during Init is not missed.
  SyncHandler.OnStateChanged.Add(this, [this](State state) { ChangeState(state); });
  SyncHandler.Init(m_UserId, manager.Net().ClientGameEvents.OnDataReceived);
  // Detached, so that the setup doesn't wait for the end of the loading screen.
  RegisterAfterLoading().Detach();
}

void EventManager::Dispose() {
  // The order matters: first no new phase can arrive, then the state exits while CurrentEvent is
  // still set, then the event is disposed. The markers are released last, when neither of them
  // needs its own any more.
  SyncHandler.Dispose();
  RealeseCurrentState();
  RealeseCurrentEvent();
  m_EndStateDisplay.Cancel();
  for (EventMinimapAgent& agent : MinimapAgentPool) agent.Release();
  for (EventPointer& pointer : EventPointerPool) pointer.Release();
}

void EventManager::OnUpdate() {
  if (CurrentState) CurrentState->UpdateState();
}

void EventManager::ChangeState(State state) {
  // Checked before anything changes, because the value is used as an index below. After a throw
  // the old phase is still in force.
  if (state > State::End) throw std::out_of_range("state");
  CurrentStateEnum = state;
  // The order must follow the values of State. The null at index 0 stands for State::none, which
  // leaves the current state without entering another.
  EventState* states[] = {nullptr, &m_Waiting, &m_Start, &m_Gameplay, &m_End};
  EventState* next = states[int(state)];
  if (!next) return RealeseCurrentState();
  next->Context = this;
  ChangeState(*next);
}
void EventManager::RealeseCurrentState() {
  // The pointer is cleared before Exit runs, so a nested call from Exit finds nothing and can't
  // exit the state twice.
  if (EventState* state = std::exchange(CurrentState, nullptr)) state->Exit();
}

// Null is allowed and just drops the former event. The initialization is detached, so it may still
// be running when this returns.
void EventManager::SetCurrentEvent(ClientBaseEvent* event) {
  RealeseCurrentEvent();
  CurrentEvent = event;
  if (event) event->InitializeAsync(*this).Detach();
}
void EventManager::RealeseCurrentEvent() {
  if (ClientBaseEvent* event = std::exchange(CurrentEvent, nullptr)) event->Dispose();
}

void EventManager::PayRewards(Bootstrap::Networker& net, bool tell) {
  // The list is swapped for an empty one before anything is paid, so each reward is handled once
  // even if this is called again meanwhile. An unknown type is logged and dropped with the rest of
  // the list, not kept for later.
  for (const EventReward& reward : std::exchange(net.ClientGameEvents.Unpaid, {})) {
    if (reward.Type > EventRewardType::Soft) engine::LogError("GiveReward: Unknown reward type: {}", int(reward.Type));
    if (reward.Type != EventRewardType::Soft || reward.Value <= 0) continue;
    // The premium multiplier is applied here, so reward.Value must be the plain sum. GetDescReward
    // applies the same multiplier to the same plain sum for the text.
    PlayerData::Money().Add(PrivilegePremiumHelper::GetMultipliedSoft(reward.Value), true);
    if (tell) Toast::Show(Translate("key_event_finished"), GetDescReward(reward.Type, reward.Value));
  }
}

engine::Task<void> EventManager::RegisterAfterLoading() {
  co_await engine::Until([] { return !Loader::Instance().IsLoading(); });
  co_await engine::Delay(1, engine::Clock::Real);
  // Asked after both waits, because the player may have begun to leave in the meantime.
  if (LevelRoomManager->IsPlayerStaying()) LevelRoomManager->Net().GameEventsRegisterPlayerAsMember();
}

// Returns false without a request if the event is inactive or finished, or if there is nothing in
// the payload.
bool EventManager::TrySendEventData(const ClientBaseEvent& event, const ValueMap& payload) {
  return MaySend(event) && !payload.Empty() &&
         LevelRoomManager->Net().GameEventsSendEventData(std::string(event.UniqueEventId()), payload);
}
bool EventManager::TrySendEventCmd(const ClientBaseEvent& event, EventClientCmdFlags flag, Value value) {
  return MaySend(event) &&
         LevelRoomManager->Net().GameEventsSendEventCmd(std::string(event.UniqueEventId()), flag, std::move(value));
}

void EventManager::SetNavigationDestination(std::string_view uniqueID, const engine::Vec3& position,
                                            const engine::Color& color, int priority) {
  // Remembered even while the event is hidden, so that ShowEvent can draw the route later. The
  // same id overwrites its former destination.
  m_Destinations.insert_or_assign(std::string(uniqueID), Destination{position, color, priority});
  const engine::Ref routes = EntryPoint::Get<MinimapNavigationControler>();
  if (m_IsShown) routes->SetDestination(std::string(uniqueID), position, priority, color);
}
// The map may be gone already when the level ends.
void EventManager::ClearNavigationDestination(std::string_view uniqueID) {
  if (auto known = m_Destinations.find(uniqueID); known != m_Destinations.end()) m_Destinations.erase(known);
  if (auto* routes = EntryPoint::Get<MinimapNavigationControler>()) routes->ClearDestination(std::string(uniqueID));
}
// For example, room "7" with event "race" gives "7/race", and without a room the key is "/race".
// Answers and begun events are matched by this key, so an answer from one room doesn't count in
// another.
std::string EventManager::RoomAndEvent() const {
  const auto* room = LevelRoomManager->CurrentRoom();
  return (room ? room->Id : "") + "/" + SyncHandler.UniqueEventId;
}
std::optional<bool> EventManager::Answer() const {
  const EventAnswer& answer = LevelRoomManager->Net().ClientGameEvents.Answer;
  // An answer holds for one room and event, and only until that event's end. Given at real time
  // 100 with 60 seconds left, it expires at 160, and from then on the player counts as not having
  // answered.
  if (answer.RoomAndEvent != RoomAndEvent() || answer.Until <= engine::loop.Time.Real) return std::nullopt;
  return answer.TakesPart;
}
void EventManager::TakePart(bool takesPart) {
  LevelRoomManager->Net().ClientGameEvents.Answer = {RoomAndEvent(),
                                                     engine::loop.Time.Real + SyncHandler.EndRemainingTime, takesPart};
  ShowEvent(takesPart);
}
void EventManager::ShowEvent(bool shown) {
  // The flag changes before UpdateVisble, because the gameplay panel's condition reads it. An
  // unchanged value returns early, so the routes aren't set again.
  if (std::exchange(m_IsShown, shown) == shown) return;
  m_CachedGameplayPanel->UpdateVisble();
  const engine::Ref routes = EntryPoint::Get<MinimapNavigationControler>();
  for (const auto& [id, to] : m_Destinations)
    if (shown)
      routes->SetDestination(id, to.Place, to.Priority, to.Color);
    else
      routes->ClearDestination(id);
}

bool EventManager::Begin() {
  // The end time tells two runs of one event apart, and 30 seconds of slack absorb small
  // differences in the reported time. Begun at 100 with 300 seconds left, the event ends at 400.
  // Coming back at 250 with 152 left gives 402, which is the same run; a start at 500 with 300
  // left gives 800, which is a new one.
  const BegunEvent now{RoomAndEvent(), engine::loop.Time.Real + SyncHandler.EndRemainingTime};
  const BegunEvent before = std::exchange(LevelRoomManager->Net().ClientGameEvents.Begun, now);
  // The room's next event of the same kind ends much later.
  return now.RoomAndEvent != before.RoomAndEvent || now.End > before.End + 30;
}

// Reuses the first released marker and adds one only if there is none. The pool has to be a deque:
// callers keep pointers to the markers, and emplace_back on a deque leaves its elements in place,
// while a vector could move them.
template <class T> static T& TakeFrom(std::deque<T>& pool) {
  auto free = std::ranges::find_if(pool, &T::IsReleased);
  T& taken = free == pool.end() ? pool.emplace_back() : *free;
  taken.IsReleased = false;
  return taken;
}

EventMinimapAgent& EventManager::GetMinimapAgent(bool preSetup) {
  EventMinimapAgent& agent = TakeFrom(MinimapAgentPool);
  if (!preSetup) return agent;
  const engine::Ref map = Drav::Gameplay::Minimap::MinimapControler::Instance();
  return agent.SetMapIcon(map->CirclePlayerIcon)
      .SetIconColor(Const::MINIMAP_ICON_COLOR_DEFAULT)
      .SetName(Translate("key_target"));
}
void EventManager::ReleaseMinimapAgent(EventMinimapAgent*& agent) {
  // The caller's pointer is emptied as well, so a second release can't hit a marker that has since
  // been lent to someone else.
  if (agent) std::exchange(agent, nullptr)->Release();
}
EventPointer& EventManager::GetPointer() { return TakeFrom(EventPointerPool); }
void EventManager::ReleasePointer(EventPointer*& pointer) {
  if (pointer) std::exchange(pointer, nullptr)->Release();
}

void EventManager::CreatePanels() {
  auto create = [this]<class T>(engine::Ref<T>& panel, std::string_view address) {
    panel = engine::content.New<T>(address, m_Panels.get());
    // Panels start inactive; whether one appears is decided by UpdateVisble once it is in use.
    panel->Object().SetActive(false);
  };
  const bool isMobile = Kiv::GameSettings::IsMobilePlatform();
  create(m_CachedStartPanel,
         isMobile ? Const::RESOURCE_NAME_CANVAS_START_MOBILE : Const::RESOURCE_NAME_CANVAS_START_PC);
  create(m_CachedGameplayPanel,
         isMobile ? Const::RESOURCE_NAME_CANVAS_GAMEPLAY_MOBILE : Const::RESOURCE_NAME_CANVAS_GAMEPLAY_PC);
  create(m_CachedStatusPanel, Const::RESOURCE_NAME_CANVAS_STATUS);
  create(m_CachedStartedInfoPanel, Const::RESOURCE_NAME_CANVAS_STARTED_INFO);
  create(m_CachedEndedInfoPanel, Const::RESOURCE_NAME_CANVAS_ENDED_INFO);
}

void EventManager::Release(BaseGameEventPanel* panel) {
  if (!IsUsed(panel)) return;
  // IsUsed has to be false before Close, so that a visibility check during the closing can't open
  // the panel again.
  panel->ResetPanel();
  panel->Close();
}

bool EventManager::NeedCursor() const {  // called in each frame, also before the room is set up
  auto isOpen = [](const auto& panel) { return panel && panel->IsOpen(); };
  return isOpen(m_CachedStartedInfoPanel) || isOpen(m_CachedEndedInfoPanel);
}

BaseGameEventsEventInfoPanel* EventManager::GetStartPanel() {
  // The condition is set before Initiliaze, which ends with a visibility check. ResetPanel clears
  // it, so each use must set it anew.
  m_CachedStartPanel->SetFucnShouldBeOpened([this] { return !GameplayPanelUsed(); });  // both use one place
  m_CachedStartPanel->Initiliaze(*this);
  return m_CachedStartPanel.get();
}

GameEventsGameplayPanel* EventManager::GetGameplayPanel() {
  m_EndStateDisplay.Cancel();  // otherwise it would close this event's panel
  // Has to come before the new condition is set, because the release would wipe it.
  ReleaseGameplayPanel();
  m_CachedGameplayPanel->SetFucnShouldBeOpened([this] { return m_IsShown; });
  m_CachedGameplayPanel->Initiliaze(*this);
  return m_CachedGameplayPanel.get();
}
void EventManager::ShowEndState() { EndStateDisplay(m_EndStateDisplay.Restart()).Detach(); }
engine::Task<void> EventManager::EndStateDisplay(engine::CancelToken token) {
  // Waits only if there is a score to look at. Otherwise the end is announced at once.
  if (GameplayPanelUsed()) co_await engine::Delay(Const::DURATION_SHOW_UI_END_PANEL, engine::Clock::Real, token);
  ReleaseGameplayPanel();
  ClientGameEvents::OnUIEventEnded();
}
void EventManager::ReleaseLastScore() {
  m_EndStateDisplay.Cancel();
  ReleaseGameplayPanel();
  ClientGameEvents::OnUIEventEnded();
}

GameEventsStatusPanel* EventManager::GetStatusPanel() {
  // A panel that only waits for its delayed release may be taken over, and Initiliaze then cancels
  // that release. Otherwise the caller gets null and must check for it.
  if (StatusPanelUsed() && !m_CachedStatusPanel->IsBeingReleased()) {
    engine::LogWarning("GetStatusPanel: status panel already used");
    return nullptr;
  }
  // Using the status panel counts as joining, so it overrides an earlier refusal.
  TakePart(true);
  m_CachedStatusPanel->Initiliaze(*this);
  ClientGameEvents::OnStatusPanelStateChanged();
  return m_CachedStatusPanel.get();
}
void EventManager::ReleaseStatusPanel(GameEventsStatusPanel* panel) {
  if (!IsUsed(panel)) return;
  Release(panel);
  // Raised after the release, so that listeners already see StatusPanelUsed() as false.
  ClientGameEvents::OnStatusPanelStateChanged();
}

void EventManager::ShowAtNextStop(BaseCharacterEventPanel& panel) {
  // The token belongs to the present use of the panel. ResetPanel cancels it, so a request left
  // over from a former use can't open the panel in a later one.
  const auto isUsed = [use = panel.UseToken()] { return !use.Cancelled(); };
  panel.SetFucnShouldBeOpened([] { return false; });
  // Closes the panel if it is open, which is the case when PutAway queues the results again.
  panel.UpdateVisble();
  Drav::Gameplay::ClearRoad::Show({.Owner = panel,
                                   .Open =
                                       [&panel] {
                                         // An empty condition sets no limit of its own, so only
                                         // the general rules of ShouldBeOpened remain.
                                         panel.SetFucnShouldBeOpened({});
                                         panel.UpdateVisble();
                                       },
                                   .IsOpen = isUsed,
                                   .PutAway =
                                       [this, &panel] {
                                         if (&panel == m_CachedEndedInfoPanel.get())
                                           ShowAtNextStop(panel);  // until the player presses the results' button
                                         else
                                           Release(&panel);
                                       },
                                   .IsWanted = isUsed});
}
void EventManager::Introduce(BaseCharacterEventPanel& panel, bool asked) {
  // Has to precede Initiliaze: its check would otherwise open the panel at once, while the player
  // is still driving. A panel that he asked for skips this and may open immediately.
  if (!asked) ShowAtNextStop(panel);
  panel.Initiliaze(*this);
  panel.SetCharacterAsync(CurrentEvent ? CurrentEvent->Publisher() : ChVariant::Nica).Detach();
}
std::function<void()> EventManager::ReleaseAfterAd(BaseGameEventPanel& panel, std::string placement) {
  return [panel = engine::Ref(panel), placement = std::move(placement)] {
    // The same function serves as both callbacks, so the panel is released whichever of them runs.
    // If both run, the second finds the panel unused and does nothing.
    auto release = [panel] { Release(panel.get()); };
    engine::Ref(AdsManager::Instance())->Interstitial.Show(placement, release, release);
  };
}

void EventManager::GetStartedInfoPanel(bool asked) {
  // The panel refuses to open while the phone is open.
  if (asked) UiManager->GamePhone->Close();
  if (StartedInfoPanelUsed() && asked) ReleaseStartedInfoPanel();  // the panel still waits until the player stops
  if (StartedInfoPanelUsed()) return engine::LogWarning("GetStartedInfoPanel: started panel already used");
  GameEventsStartedInfoPanel& panel = *m_CachedStartedInfoPanel;
  Introduce(panel, asked);
  // Must follow Introduce, because Initiliaze drops the listeners of the former use and would drop
  // this button's too.
  panel.SetInfoEvent(
      Translate("key_event_started") + "!", CurrentEvent ? CurrentEvent->EventDescription() : "",
      Translate("key_complete_event_conditions_and_get_cash") + " " + GameConstants::Glyk_TAG_EMOJI_MONEY,
      Translate("key_participate"), [this, release = ReleaseAfterAd(panel, "event_start_info_panel")] {
        // Joins before the ad, so the event is already shown while the panel waits for its
        // release.
        TakePart(true);
        release();
      });
  panel.AddDeclineCallback([this] {
    ReleaseStartedInfoPanel();
    // A player who has already joined stays in. With no answer yet, or a refusal, the refusal is
    // stored with a new end time.
    if (!Answer().value_or(false)) TakePart(false);  // he may only have read the rules again
  });
}

// Shows the results. The button doesn't pay anything: the reward was paid when the results came.
void EventManager::GetEndedInfoPanel() {
  if (EndedInfoPanelUsed()) return;           // the last event's results still wait, and this event was called off
  if (!m_IsShown) return ReleaseLastScore();  // the player has declined the event
  GameEventsEndedInfoPanel& panel = *m_CachedEndedInfoPanel;
  Introduce(panel, false);
  panel.SetInfoEvent(
      Translate("key_event_finished") + "!",
      engine::FormatText(Translate("key_event_{0}_finished"), CurrentEvent ? CurrentEvent->EventName() : ""),
      Translate("key_leaderboard_and_rewards"),
      Translate("key_collect") + "\n" + GetDescReward(SyncHandler.RewardType, SyncHandler.RewardValue),
      ReleaseAfterAd(panel, "event_ended_info_panel"));
  panel.SetEntries(CalculateEndedEntries());
}
// Ranks follow the order of SyncHandler.Members. Once somebody has a reward type, members without
// one count as having left, but they still use up a number: with Soft, None, Soft the list shows
// 1, the text for a player who left, and 3. While nobody has a reward type, nobody is marked as
// having left.
std::vector<EndedEntryData> EventManager::CalculateEndedEntries() const {
  std::vector<EndedEntryData> entries;
  auto isPaid = [](const auto& member) { return member.RewardType != EventRewardType::None; };
  const bool arePrizesPaid = std::ranges::any_of(SyncHandler.Members, isPaid);
  for (const auto& member : SyncHandler.Members) {
    const bool hasLeft = arePrizesPaid && !isPaid(member);
    entries.push_back({hasLeft ? Translate("level_event_left") : GetDescRank(int(entries.size()) + 1), member.UserName,
                       GetDescScore(member.ScoreValue), member.EqualsByUserId(m_UserId)});
  }
  return entries;
}

static constexpr const char* s_Nothing = GameConstants::Glyk_SYMBOL_DASH;

std::string EventManager::GetDescReward(EventRewardType rewardType, int rewardValue) {
  if (rewardType > EventRewardType::Soft) engine::LogError("GetDescReward: Unknown reward type: {}", int(rewardType));
  if (rewardType != EventRewardType::Soft || rewardValue <= 0) return s_Nothing;
  return IntExtensions::ToNumberString(PrivilegePremiumHelper::GetMultipliedSoft(rewardValue)) + " " +
         GameConstants::Glyk_TAG_EMOJI_MONEY;
}
std::string EventManager::GetDescScore(int score) const {
  if (score <= 0 || !CurrentEvent) return s_Nothing;
  if (CurrentEvent->UniqueEventId() != Const::UNQUIE_ID_EVENT_DELIVERY) return IntExtensions::ToNumberString(score);
  // Only this exact score means a finished delivery; other positive scores are shown as a time, so
  // 75 is formatted as 75 seconds.
  if (score == Const::EVENT_DELIVERY_POINT_PER_DELIVERY) return Translate("key_cargo_delivered");
  return Utility::FormatTimeCompact(score);  // in this event a point is a second with the cargo
}
std::string EventManager::GetDescRank(int rank) { return rank < 1 ? s_Nothing : std::to_string(rank); }
std::string EventManager::GetDescTime(int seconds) {
  // A countdown that has run past its end shows zero, so -3 is formatted like 0.
  return Utility::ConvertSecondsToMiutesFormat(std::max(seconds, 0));
}
std::pair<std::string, std::string> EventManager::GetDescEventEnd(EventRewardType rewardType, int rewardValue) {
  return {Translate("key_event_ended"), Translate("key_received") + " " + GetDescReward(rewardType, rewardValue)};
}

}  // namespace Drav::Multiplayer::Client::GameEvents
