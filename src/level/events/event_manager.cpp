#include "level/events/event_manager.h"

#include "app/loader.h"
#include "data/player_data.h"
#include "economy/privileges.h"
#include "foundation/extensions.h"
#include "foundation/utility.h"
#include "level/map/agents.h"
#include "level/map/routes.h"
#include "level/ui/ui_controller_input.h"
#include "quests/map/quest_hud.h"

namespace Drav::Multiplayer::Client::GameEvents {

using Drav::Gameplay::Minimap::Navigation::MinimapNavigationControler;

DESCRIBE(EventManager) { FIELDS(m_Panels); }

static EventManager* s_Current() { return engine::world.FindFirst<EventManager>(); }

// What others ask about the events of the room that the player is in.
static void Connect() {
  static bool connected = false;
  if (std::exchange(connected, true)) return;
  Drav::Gameplay::Minimap::MultiplayerVehicleMapObject::CarriesCargo = [](const std::string& userId) {
    return s_Current() && s_Current()->IsPlayerWithCargo(userId);
  };
  auto panels = [] { return engine::world.FindFirst<GameEventsPanels>(); };
  Kelto::QuestSystem::QuestHUDInfo::IsNeedReplaceQuest = [panels] { return panels() && panels()->IsStatusShown(); };
  Drav::Gameplay::UI::UiControllerInput::OtherPanels.push_back([panels] { return panels() && panels()->NeedCursor(); });
}

engine::Task<void> EventManager::InitializeAsync(Gameplay::Room::LevelRoomManager& manager) {
  Connect();
  m_LevelRoomManager = manager;
  if (manager.LocalPlayer()) m_UserId = manager.LocalPlayer()->UserId;
  m_SyncHandler = std::make_unique<EventsSyncHandler>(m_UserId);
  m_SyncHandler->OnStateChanged.Add(this, &EventManager::ChangeState);
  auto& room = manager.Net().ClientRoomEvents;
  room.OnGameEventsSync.Add(this, [this](const ValueMap& data) { m_SyncHandler->Sync(data); });
  room.OnGameEventReward.Add(this, &EventManager::OnReward);
  m_Panels->Initialize(*this);
  RegisterAsMember().Detach();
  co_return;
}

engine::Task<void> EventManager::RegisterAsMember() {
  co_await engine::Until([] { return !Loader::Instance().IsLoading(); }, LifeToken());
  co_await engine::Delay(1, engine::Clock::Real, LifeToken());
  m_LevelRoomManager->Net().GameEventsRegisterPlayerAsMember();
}

void EventManager::OnDestroy() {
  m_CurrentEvent.reset();
  if (!m_LevelRoomManager || !m_SyncHandler) return;
  auto& net = m_LevelRoomManager->Net();
  if (net.Client && net.Client->InRoom()) net.GameEventsUnregisterPlayerAsMember();
}

void EventManager::OnUpdate() {
  if (m_CurrentEvent) m_CurrentEvent->UpdateEvent();
}

void EventManager::ChangeState(State state) {
  m_CurrentEvent.reset();
  m_Panels->ShowState(state);
  if (state != State::Gameplay) return;
  if (const EventKind* kind = EventKind::Provide(m_SyncHandler->UniqueEventId)) m_CurrentEvent = kind->Create(*this);
  ClientGameEvents::OnEventStarted();
}

// The reward comes before the message that ends the event.
void EventManager::OnReward(const std::string& eventUnqueId, EventRewardType rewardType, int rewardValue) {
  if (eventUnqueId != m_SyncHandler->UniqueEventId || m_SyncHandler->CurrentState != State::Gameplay) return;
  if (rewardType == EventRewardType::Soft && rewardValue > 0)
    PlayerData::Money().Add(PrivilegePremiumHelper::GetMultipliedSoft(rewardValue), true);
}

bool EventManager::IsPlayerWithCargo(const std::string& userId) const {
  if (!m_SyncHandler || m_SyncHandler->UniqueEventId != Const::UNQUIE_ID_EVENT_DELIVERY || !m_CurrentEvent)
    return false;
  return !userId.empty() && !m_SyncHandler->Props.empty() && m_SyncHandler->Props[0].OwnerUserId == userId;
}

// ---- For the kinds of events ----

bool EventManager::SendEventData(const ValueMap& payload) {
  return m_LevelRoomManager->Net().GameEventsSendEventData(m_SyncHandler->UniqueEventId, payload);
}
bool EventManager::SendEventCmd(EventClientCmdFlags flag, Nox::Serialization::Value value) {
  return m_LevelRoomManager->Net().GameEventsSendEventCmd(m_SyncHandler->UniqueEventId, flag, std::move(value));
}
void EventManager::SetNavigationDestination(std::string_view uniqueID, const engine::Vec3& position) {
  if (auto* routes = EntryPoint::Get<MinimapNavigationControler>())
    routes->SetDestination(std::string(uniqueID), position, 0, Const::DEFAULT_NAVIGATION_LINE_COLOR);
}
void EventManager::ClearNavigationDestination(std::string_view uniqueID) {
  if (auto* routes = EntryPoint::Get<MinimapNavigationControler>()) routes->ClearDestination(std::string(uniqueID));
}
void EventManager::SetStatus(const std::string& text, float seconds) {
  if (m_Panels) m_Panels->SetStatus(text, seconds);
}

// ---- Texts ----

static const std::string s_Nothing = "—";

std::string EventManager::GetDescReward(EventRewardType rewardType, int rewardValue) const {
  if (rewardType != EventRewardType::Soft || rewardValue <= 0) return s_Nothing;
  int paid = PrivilegePremiumHelper::GetMultipliedSoft(rewardValue);
  return "<sprite name=Soft> " + IntExtensions::ToNumberString(paid);
}
std::string EventManager::GetDescScore(int score) const {
  if (score <= 0) return s_Nothing;
  if (m_SyncHandler->UniqueEventId != Const::UNQUIE_ID_EVENT_DELIVERY) return IntExtensions::ToNumberString(score);
  if (score == Const::EVENT_DELIVERY_POINT_PER_DELIVERY) return engine::Translate("key_cargo_delivered");
  return Utility::FormatTimeCompact(score);  // each second with the cargo is a point
}
std::string EventManager::GetDescRank(int rank) { return rank < 1 ? s_Nothing : std::to_string(rank); }

}  // namespace Drav::Multiplayer::Client::GameEvents
