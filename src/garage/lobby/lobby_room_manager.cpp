/*
 * Keeps the server's list of rooms and the player's selection, and runs the ways into a room.
 * Joining, creating and quick play share one task and one cancel source, so a second request is
 * dropped while one is under way. All three settle the typed nickname, may show an ad and then ask
 * the controller. The second class listens for lost connections, empties the cached list and
 * offers a retry or the way back. Both subscribe in OnStart, which needs the controller found in
 * OnCreate.
 */
#include "garage/lobby/lobby_room_manager.h"

#include "app/data_transfer.h"
#include "app/loader.h"
#include "app/panels/disconect_panel.h"
#include "app/services.h"
#include "engine/text/localization.h"
#include "foundation/ui/toast.h"
#include "garage/lobby/lobby_panels.h"
#include "garage/modes.h"
#include "level/room/multiplayer_utility.h"
#include "platform/statwell.h"

namespace Drav::Garage::Lobby {

using engine::Task;
using Multiplayer::ResponseCode;
using Multiplayer::Client::ClientState;
using ::Multiplayer::UtilityScripts::MultiplayerUtility;

DESCRIBE(LobbyRoomManager) {
  METHOD(ConnectSelectedRoom);
  METHOD(QuickPlay);
}
DESCRIBE(DisconectHandler) {}

void LobbyRoomManager::OnCreate() {
  m_LobbyController = Get<LobbyController>();
  m_LobbyUiController = Get<LobbyMainPanel>();
}
void LobbyRoomManager::OnStart() {
  m_LobbyController->Net().ClientEvents.OnLobbyUpdateRooms.Add(this, &LobbyRoomManager::UpdateRooms);
}

// The result points into m_CachedRoomList and holds only until the next UpdateRooms, so
// StartUpdateRooms copies it.
const RoomInfo* LobbyRoomManager::FindListed(const RoomInfo& room) const {
  auto known = std::ranges::find(m_CachedRoomList, room.Id, &RoomInfo::Id);
  return known == m_CachedRoomList.end() ? nullptr : &*known;
}

void LobbyRoomManager::UpdateRooms(const std::vector<RoomInfo>& rooms) {  // all that there are
  m_CachedRoomList = rooms;
  std::erase_if(m_CachedRoomList, [](const RoomInfo& room) { return room.RemovedFromList; });
  // Set even when the panel is closed; PlayQuickly waits for this flag, not for the rows.
  m_awaitUpdateRooms = true;
  if (m_LobbyUiController->IsOpen()) StartUpdateRooms();
}

void LobbyRoomManager::StartUpdateRooms() {
  // The selection is a copy, so it is renewed by id: a chosen room that went from 4 to 5 players
  // shows 5, and one that has left the list is deselected.
  if (m_SelectedRoomInfo) {
    const RoomInfo* now = FindListed(*m_SelectedRoomInfo);
    m_SelectedRoomInfo = now ? std::optional(*now) : std::nullopt;
  }
  m_LobbyUiController->RoomListPanel->UpdateRoomListView(m_CachedRoomList);
  RefreshSelection();
}

void LobbyRoomManager::StopUpdateRooms(bool leavelLobby) {
  if (leavelLobby) m_LobbyController->LeaveLobbyAsync().Detach();
  m_SelectedRoomInfo.reset();
  RefreshSelection();
  m_LobbyUiController->RoomListPanel->Clear();
}

void LobbyRoomManager::SelectRoom(const RoomInfo& room) {
  if (!FindListed(room) || (m_SelectedRoomInfo && m_SelectedRoomInfo->Id == room.Id)) return;
  m_SelectedRoomInfo = room;
  RefreshSelection();
}
void LobbyRoomManager::RefreshSelection() {
  m_LobbyUiController->RoomListPanel->ShowSelected(m_SelectedRoomInfo ? &*m_SelectedRoomInfo : nullptr);
}

void LobbyRoomManager::ConnectSelectedRoom(bool isShowAd) {
  if (!IsOnTheWay()) m_Way = Join(isShowAd, m_CtsWay.Restart());
}

Task<void> LobbyRoomManager::Join(bool isShowAd, engine::CancelToken token) {
  if (!m_SelectedRoomInfo || !co_await m_LobbyUiController->CreateRoomPanel->TakeTypedNickname().With(token)) co_return;
  if (isShowAd) co_await services.ShowInterstitial("connect_to_selected_room").With(token);
  if (!m_SelectedRoomInfo) {  // it closed meanwhile
    Toast::Show(engine::Translate("lobby_room_closed"), 2);
    co_return;
  }
  StatwellSender::SendEvent("room_other_join");
  DataTransfer::SetStatwellEventNameLoadedScene("room_other_spawn");
  // Taken out of the selection before the wait, because list updates can change or clear that
  // member meanwhile. The request itself doesn't get the token; closing the lobby ends it through
  // GiveUpEntering.
  const RoomInfo room = *std::exchange(m_SelectedRoomInfo, {});
  RefreshSelection();
  const auto answer = co_await m_LobbyController->JoinRoomAsync(room);
  if (!answer.IsOk) Toast::Show(Chat::TextOfRefusal(answer), 3);
}

void LobbyRoomManager::CreateRoom(std::string name, int maxPlayers, bool isShowAd) {
  if (!IsOnTheWay()) m_Way = Create(std::move(name), maxPlayers, isShowAd, m_CtsWay.Restart());
}

Task<void> LobbyRoomManager::Create(std::string name, int maxPlayers, bool isShowAd, engine::CancelToken token) {
  if (!co_await m_LobbyUiController->CreateRoomPanel->TakeTypedNickname().With(token)) co_return;
  if (isShowAd) co_await services.ShowInterstitial("create_new_room").With(token);
  StatwellSender::SendEvent("room_create");
  DataTransfer::SetStatwellEventNameLoadedScene("room_own_join");
  co_await m_LobbyController->CreateAndJoinNewRoomAsync(std::move(name), maxPlayers, FirstLevelId());
}

std::string LobbyRoomManager::FirstLevelId() {
  // A missing config and an empty list of levels are both caught before front(), which an empty
  // container doesn't allow.
  const engine::Ref modes = EntryPoint::Get<Mode::ModeManager>();
  const Mode::ModeConfig* config = modes->GetModeConfig(SceneMode::Multiplayer);
  return config && !config->Levels.empty() ? config->Levels.front()->Id : "";
}

void LobbyRoomManager::QuickPlay(bool isShowAd) {
  if (!IsOnTheWay()) m_Way = PlayQuickly(isShowAd, m_CtsWay.Restart());
}

Task<void> LobbyRoomManager::PlayQuickly(bool isShowAd, engine::CancelToken token) {
  if (!co_await m_LobbyUiController->CreateRoomPanel->TakeTypedNickname().With(token)) co_return;
  if (isShowAd) co_await services.ShowInterstitial("quick_play").With(token);

  // Cleared before connecting, not after: a list that arrives while ConnectAndJoinLobbyIfNeed
  // still runs must count, or the wait below could run into its timeout.
  m_awaitUpdateRooms = false;
  bool joined = co_await m_LobbyController->ConnectAndJoinLobbyIfNeed().With(token);
  if (!joined) co_return;
  Multiplayer::Networker& net = m_LobbyController->Net();
  auto isListed = [self = engine::Ref(this)] { return !self || self->m_awaitUpdateRooms; };
  constexpr double longest = Multiplayer::Keys::SERVER_TIMEOUT_JOIN_OR_CREATE_LOBBY;
  bool listed = co_await net.Answered(isListed, longest, engine::Clock::Game).With(token);
  // No list came in time although the connection stands: it is closed here with a timeout as the
  // cause, which DisconectHandler can then show. If the connection has gone by itself, there is
  // nothing left to close.
  if (!listed && net.IsConnected()) net.Disconect(DisconnectCause::ServerTimeout);
  if (!listed) co_return;

  // A copy, because UpdateRooms may replace the cached list during the waits in the loop. Full
  // rooms drop out and the fullest come first: 4/10, 10/10, 9/10 is tried as 9/10, then 4/10.
  std::vector<RoomInfo> rooms = m_CachedRoomList;
  std::erase_if(rooms, [](const RoomInfo& room) { return room.PlayerCount >= room.MaxPlayers; });
  std::ranges::stable_sort(rooms, std::greater(), &RoomInfo::PlayerCount);
  std::string removed;
  int withoutLevel = 0;
  for (const RoomInfo& room : rooms) {  // a room may have become full, or its host may have removed the player
    const auto answer = co_await m_LobbyController->JoinRoomAsync(room);
    if (answer.Code == ResponseCode::PlayerIsBarred)
      removed = engine::ui::Escaped(room.Name) + ": " + Chat::TextOfRefusal(answer);
    // Being let in isn't enough; the room counts only if its level has started to load. A lost
    // connection also ends quick play, without a room of one's own.
    const bool hasLevel = answer.IsOk && Loader::Instance().IsLoading();
    if (hasLevel) StatwellSender::SendEvent("room_other_join");
    if (hasLevel || !net.IsConnected()) co_return;
    // A changed game can open a room in a level that nobody has. The player leaves it, and then tries the next one. But
    // there may be many, and the server disconnects a client that it has to send too many large rooms.
    co_await net.Answered([&net] { return net.Client->ClientState != ClientState::LeavingRoom; }, longest).With(token);
    // Refusals don't count, since the increment runs only after an accepted answer. Accepted
    // without level, refused, accepted without level makes 2, and the player then gets a room of
    // his own.
    if (answer.IsOk && ++withoutLevel == 2) break;
  }
  if (!removed.empty()) Toast::Show(removed, 10);  // otherwise he would wonder why he is alone
  StatwellSender::SendEvent("room_create");
  co_await m_LobbyController->CreateAndJoinNewRoomAsync(MultiplayerUtility::GetRandomRoomName(),
                                                        Multiplayer::Keys::ROOM_MAX_PLAYERS, FirstLevelId());
}

void DisconectHandler::OnCreate() {
  m_LobbyController = Get<LobbyController>();
  m_LobbyUiController = Get<LobbyMainPanel>();
  m_Rooms = Get<LobbyRoomManager>();
}
void DisconectHandler::OnStart() {
  m_LobbyController->Net().ClientNetworkEvents.OnDisconnected.Add(this, &DisconectHandler::Disconect);
}

static void GoBack() {
  if (auto* garage = EntryPoint::Get<UI::UiGarageController>()) garage->Click(UI::ButtonKey::Back);
}

void DisconectHandler::Disconect(DisconnectCause cause) {
  m_Rooms->ClearCachedRooms();  // these rooms may be gone when the player comes back
  // If loading fails, the loader tells the player. A message from here would stay, and its button would do nothing.
  if (!Running() || Loader::Instance().IsLoading()) return;
  if (!m_LobbyUiController->RoomListPanel->IsOpen() || cause == DisconnectCause::ApplicationQuit) return;
  const std::string reason = Drav::UI::DisconectingHandler::Reason(cause);
  if (cause == DisconnectCause::Banned)  // another try would end the same
    Drav::UI::DisconectingHandler::ShowPanel(reason, engine::Translate("key_garage"), GoBack);
  else
    ServerError(reason, engine::Translate("key_retry"), [self = engine::Ref(this)] {
      // The panel may outlive this handler, so the button holds a Ref and does nothing once the
      // handler is gone.
      if (self) self->ReConntect();
    });
  // ReConntect only connects. This new wait is what fills the list again once the client is back
  // in the lobby.
  m_LobbyUiController->StartWait();
  services.LeaveLocalChatRoom();
}
void DisconectHandler::ServerError(const std::string& description, const std::string& textButton,
                                   std::function<void()> buttons) {
  Drav::UI::DisconectingHandler::ShowPanel(description, textButton, std::move(buttons), GoBack);
}
void DisconectHandler::ReConntect() { m_LobbyController->ConnectAndJoinLobbyIfNeed().Detach(); }

}  // namespace Drav::Garage::Lobby
