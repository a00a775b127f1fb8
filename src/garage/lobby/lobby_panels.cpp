/*
 * Runs the lobby screen and turns clicks into requests to the room manager and the controller.
 * Opening the main panel starts the connection and a wait, and once the client is in the lobby the
 * wait has the room manager fill the list. Rows and the join button act through the manager's
 * single selection; the form for a new room checks the room's name itself. Both inner panels need
 * Init first, which stores the manager they use. A typed nickname is checked here, then by the
 * chat's server, and only an accepted one reaches PlayerData.
 */
#include "garage/lobby/lobby_panels.h"

#include "app/data_transfer.h"
#include "app/loader.h"
#include "app/services.h"
#include "app/settings.h"
#include "data/player_data.h"
#include "engine/input/input.h"
#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "engine/ui/meaning.h"
#include "foundation/ui/toast.h"
#include "foundation/ui/web_gl_styled_input.h"
#include "foundation/utility.h"
#include "garage/modes.h"
#include "level/room/level_room_manager.h"
#include "level/room/multiplayer_utility.h"
#include "net/service/word_filter.h"
#include "records/nickname_rules.h"
#include "social/chat/user_manager.h"
#include "social/ui/chat_view.h"

namespace Drav::Garage::Lobby {

using engine::Task;
using Multiplayer::Keys;
using ::Multiplayer::UtilityScripts::MultiplayerUtility;

DESCRIBE(RoomViewItem) {
  FIELDS(m_ButtonSelectRoom, m_ButtonConnectToRoom, m_TextSequenceNumber, m_TextName, m_TextPlayers, m_Players);
  METHOD(SelectRoom);
  METHOD(JoinToRoom);
}
DESCRIBE(LobbyRoomListPanel) {
  FIELDS(DisplayFullRooms, ButtonJoin, Content, m_TextCount, m_TextChosen, m_TextEmpty, m_ToggleDisplayFullRooms,
         m_EmptyRoomsPanel);
}
DESCRIBE(LobbyStepperMaxPlayers) {
  FIELDS(_supportSingleGame, _textValue, _buttonIncrease, _buttonDecrease, _stringSingleGame);
}
DESCRIBE(LobbyDisplayNicknames) {}
DESCRIBE(LobbySingleGameLoader) { FIELDS(_singleLevelData); }
DESCRIBE(LobbyButtonClose) {}
DESCRIBE(LobbyCreateRoomPanel) {
  FIELDS(m_NicknameInputField, m_NameRoomInputField, m_MaxPlayersStepper, m_CreateButton, _singleGameLoader);
}
DESCRIBE(LobbyMainPanel) {
  FIELDS(GeneralPanel, LoadingPanel, RoomListPanel, CreateRoomPanel, m_Boards, m_TextSearching, m_TextEntering);
}

void LobbyMainPanel::OnCreate() {
  m_LobbyController = Get<LobbyController>();
  m_LobbyRoomManager = Get<LobbyRoomManager>();
  RoomListPanel->Init(*m_LobbyRoomManager);
  CreateRoomPanel->Init(*m_LobbyRoomManager);
}

void LobbyMainPanel::CloseAll() {
  // IsOpen reads GeneralPanel, so the answer has to be taken before that object is switched off.
  // OnStart also comes through here, and a lobby that was closed already must not give up
  // anything.
  const bool wasOpen = IsOpen();
  m_ClosePanelCts.Cancel();
  GeneralPanel->SetActive(false);
  LoadingPanel->SetActive(false);
  RoomListPanel->Close();
  CreateRoomPanel->Close();
  if (!wasOpen) return;
  m_LobbyRoomManager->TurnBack();
  m_LobbyController->GiveUpEntering().Detach();
}

BasePanel& LobbyMainPanel::Open() {
  GeneralPanel->SetActive(true);
  RoomListPanel->Open();
  CreateRoomPanel->Open();
  StartWait();
  m_LobbyController->ConnectAndJoinLobbyIfNeed().Detach();
  return BasePanel::Open();
}

void LobbyMainPanel::ShowWait() {
  if (!IsOpen()) return;
  // The manager's errand begins earlier than the controller's request, with the nickname and the
  // ad, and the loading of the level comes after it, so all three are asked.
  const bool entering =
      m_LobbyController->IsEntering() || m_LobbyRoomManager->IsOnTheWay() || Loader::Instance().IsLoading();
  const bool waits = entering || !m_LobbyController->InLobby();
  LoadingPanel->SetActive(waits);
  m_Boards->SetActive(!waits);
  m_TextEntering->Object().SetActive(entering);
  m_TextSearching->Object().SetActive(!entering);
}
void LobbyMainPanel::StartWait() { WaitForConnection(m_ClosePanelCts.Restart(LifeToken())).Detach(); }

Task<void> LobbyMainPanel::WaitForConnection(engine::CancelToken token) {
  auto isThere = [this] { return m_LobbyController->IsConnected() && m_LobbyController->InLobby(); };
  // Drops the shown list and the selection but stays in the lobby. The manager keeps its cached
  // rooms, so StartUpdateRooms below can show them at once, and a later update from the server
  // refreshes them.
  m_LobbyRoomManager->StopUpdateRooms(false);
  ShowWait();
  co_await engine::Until(isThere, token);
  ShowWait();
  CreateRoomPanel->CheckPlayerNickName();
  m_LobbyRoomManager->StartUpdateRooms();
}

bool LobbyMainPanel::IsRoomInBackground() const {
  auto* background = ::Multiplayer::Gameplay::BackgroundMultiplayerManager::Instance();
  return background && background->IsRunning;
}
void LobbyMainPanel::ReturnAndLoadCurrentRoom() { m_LobbyController->ReturnAndLoadCurrentRoom(); }

void LobbyButtonClose::OnCreate() {
  Get<engine::ui::Button>()->OnClick.Add(this, [] {
    if (auto* garage = EntryPoint::Get<UI::UiGarageController>()) garage->Click(UI::ButtonKey::Back);
  });
}

void RoomViewItem::SetData(int sequenceNumber, LobbyRoomManager& roomManager, const RoomInfo& room, bool selected) {
  m_RoomManager = roomManager;
  m_ButtonConnectToRoom->Object().GetOrAdd<engine::ui::Meaning>().StandFor(room.Id);
  m_RoomInfo = room;
  m_TextSequenceNumber->Show(std::to_string(sequenceNumber));
  m_TextName->ShowPlain(room.Name);
  m_TextPlayers->Show(fmt::format("{}/{}", room.PlayerCount, room.MaxPlayers));
  m_Players->Set(room.PlayerCount, room.MaxPlayers);
  m_ButtonSelectRoom->SetSelected(selected);
  m_ButtonConnectToRoom->SetInteractable(room.PlayerCount < room.MaxPlayers && !room.RemovedFromList);
}
void RoomViewItem::SelectRoom() { m_RoomManager->SelectRoom(m_RoomInfo); }
// ConnectSelectedRoom takes no room and works on the manager's selection, so the row has to select
// its own first.
void RoomViewItem::JoinToRoom() {
  SelectRoom();
  m_RoomManager->ConnectSelectedRoom(true);
}

void LobbyRoomListPanel::Init(LobbyRoomManager& lobbyRoomManager) {
  m_LobbyRoomManager = lobbyRoomManager;
  ButtonJoin->OnClick.Add(this, [this] { m_LobbyRoomManager->ConnectSelectedRoom(true); });
  m_ToggleDisplayFullRooms->Set(DisplayFullRooms, false);
  m_ToggleDisplayFullRooms->OnChanged.Add(this, &LobbyRoomListPanel::SetDisplayFullRooms);
}
BasePanel& LobbyRoomListPanel::Open() {
  BasePanel::Open();
  SetActiveButtonJoin(false);
  return *this;
}
void LobbyRoomListPanel::Close() {
  m_LobbyRoomManager->StopUpdateRooms(false);
  BasePanel::Close();
}
void LobbyRoomListPanel::UpdateRoomListView(std::vector<RoomInfo> roomList) {
  m_LastReceivedRoomList = std::move(roomList);
  // The sort is stable: rooms with equally many players keep the order they came in, so 3, 7, 7
  // becomes 7, 7, 3 with the two sevens unswapped.
  std::ranges::stable_sort(m_LastReceivedRoomList, std::greater<>(), &RoomInfo::PlayerCount);
  RefreshInstances();
}
void LobbyRoomListPanel::SetDisplayFullRooms(bool displayFullRooms) {
  DisplayFullRooms = displayFullRooms;
  RefreshInstances();
}

void LobbyRoomListPanel::RefreshInstances() {
  std::vector<RoomInfo> shown;
  for (const RoomInfo& room : m_LastReceivedRoomList)
    if (DisplayFullRooms || room.PlayerCount < room.MaxPlayers) shown.push_back(room);
  m_EmptyRoomsPanel->SetActive(shown.empty());
  // Tells an empty lobby from one where the toggle hides everything: with only a 10/10 room and
  // full rooms off, shown is empty but the received list isn't.
  m_TextEmpty->ShowTerm(m_LastReceivedRoomList.empty() ? "lobby_nobody" : "lobby_all_full");
  m_TextCount->ShowTerm("lobby_rooms_open", shown.size());
  // Counted in a statement of its own, because the order in which arguments are evaluated isn't
  // fixed, and shown might be moved into the lambda before its size is read.
  int count = int(shown.size());
  // The lambda owns its rows, since the list can call it after this method has returned, as when
  // ShowSelected refreshes it. Rows compare ids because player counts change between updates.
  Content->Fill<RoomViewItem>(count, [this, shown = std::move(shown)](RoomViewItem& row, int index) {
    const RoomInfo& room = shown[size_t(index)];
    const auto& selected = m_LobbyRoomManager->SelectedRoom();
    row.SetData(index + 1, *m_LobbyRoomManager, room, selected && selected->Id == room.Id);
  });
}
void LobbyRoomListPanel::Clear() {
  m_LastReceivedRoomList.clear();
  Content->Fill<RoomViewItem>(0, [](RoomViewItem&, int) {});
}

void LobbyRoomListPanel::SetActiveButtonJoin(bool value) { ButtonJoin->SetInteractable(value); }

void LobbyRoomListPanel::ShowSelected(const RoomInfo* room) {
  SetActiveButtonJoin(room);
  if (room) {
    ButtonJoin->SetTerm("lobby_join", engine::ui::Escaped(room->Name));
    m_TextChosen->ShowTerm("lobby_seats", room->PlayerCount, room->MaxPlayers - room->PlayerCount);
  } else {
    ButtonJoin->SetTerm("lobby_join_chosen");
    m_TextChosen->Show("");
  }
  Content->Refresh();
}

void LobbyStepperMaxPlayers::OnCreate() {
  _buttonIncrease->OnClick.Add(this, [this] { ChangeValue(true); });
  _buttonDecrease->OnClick.Add(this, [this] { ChangeValue(false); });
}
bool LobbyStepperMaxPlayers::IsSingleGame() const {
  return _currentMaxPlayers < Keys::ROOM_MIN_PLAYERS || _currentMaxPlayers > Keys::ROOM_MAX_PLAYERS;
}
// With limits of 2 and 10, going up from 10 gives 11, which is out of range and becomes 0, and the
// next step up starts at 2. Going down from 2 gives 1, then 0, and the next step down starts at
// 10. Without single games, the steps past the ends go straight to 2 and 10.
void LobbyStepperMaxPlayers::ChangeValue(bool increase) {
  const int first = increase ? Keys::ROOM_MIN_PLAYERS : Keys::ROOM_MAX_PLAYERS;
  if (IsSingleGame())
    _currentMaxPlayers = first;
  else
    _currentMaxPlayers += increase ? 1 : -1;
  if (IsSingleGame()) _currentMaxPlayers = _supportSingleGame ? 0 : first;
  UpdateText();
}
void LobbyStepperMaxPlayers::UpdateText() {
  _textValue->Show(IsSingleGame() ? _stringSingleGame.ToString() : std::to_string(_currentMaxPlayers));
}

void LobbyDisplayNicknames::OnStart() {
  Get<engine::ui::Toggle>()->OnChanged.Add(this, [](bool on) { GameSettings::Settings::SetDisplayPlayerNames(on); });
}
void LobbyDisplayNicknames::OnEnable() {
  Get<engine::ui::Toggle>()->Set(GameSettings::Settings::GetDisplayPlayerNames(), false);
}

void LobbySingleGameLoader::LoadSingleGame() { Load().Detach(); }
Task<void> LobbySingleGameLoader::Load() {
  co_await services.ShowInterstitial("load_single_game");
  Mode::ModeManager::ChangeUserLocation(Mode::ModeManager::SINGLE_PLAYER_LOCATION);
  Loader::LoadScene(*_singleLevelData, engine::Translate("key_city"), SceneMode::Single, false, false);
  DataTransfer::SetSelectedLevelData(_singleLevelData.get());
  DataTransfer::SetSceneMode(SceneMode::Single);
}

void LobbyCreateRoomPanel::OnEnable() {
  BasePanel::OnEnable();
  ShowNickname();
}
void LobbyCreateRoomPanel::ShowNickname() {
  // Remembers the text, so that a change of the name from elsewhere can be told from the player's
  // own typing.
  m_ShownNickname = PlayerData::GetNickName();
  m_NicknameInputField->SetValue(m_ShownNickname, false);
}

void LobbyCreateRoomPanel::Init(LobbyRoomManager& roomManager) {
  m_RoomManager = roomManager;
  m_CreateButton->OnClick.Add(this, [this] { TryCreateNewRoom(true); });
  auto limit = [](engine::ui::InputField& input, int length, std::string_view pattern) {
    input.SetLimit(length);
    // Called for later typing, after Init has returned. It holds a view and not a copy, so the
    // pattern's text must outlive the field.
    input.Validate = [pattern](const std::string& text, int position, char32_t typed) {
      return Utility::Validate(text, position, typed, pattern);
    };
  };
  limit(*m_NicknameInputField, GameConstants::PLAYER_NICKNAME_MAX_LENGTH, GameConstants::PLAYER_NICKNAME_PATTERN);
  limit(*m_NameRoomInputField, Keys::ROOM_NAME_MAX_LENGTH, Keys::ROOM_NAME_PATTER);
  m_NicknameInputField->OnSubmit.Add(this, [this](const std::string&) { TakeTypedNickname().Detach(); });
  if (!WebGLStyledInput::WebGLStyledInput::IsMobileWebGL())  // on a phone's page, the field's cross doesn't take it
    m_NicknameInputField->OnEndEdit.Add(this, [this](const std::string&, bool cancelled) {
      if (!cancelled) TakeNicknameOnceReleased().Detach();
    });
  PlayerData::OnNickNameChanged.Add(this, [this](const std::string&) {
    if (m_NicknameInputField->Value() == m_ShownNickname) ShowNickname();  // unless he is typing another name
  });
}

bool LobbyCreateRoomPanel::TryCreateNewRoom(bool isShowAd) {
  if (m_RoomManager->IsOnTheWay() || !Utility::IsCooldownPassed("TryCreateNewRoom", 0.5f, false)) return false;
  if (m_MaxPlayersStepper->IsSingleGame()) {
    _singleGameLoader->LoadSingleGame();
    return true;
  }
  std::string name = m_NameRoomInputField->Value();
  if (engine::IsBlank(name))
    name = MultiplayerUtility::GetRandomRoomName();
  else if (CheckErrorRoomName(name))
    return false;
  m_RoomManager->CreateRoom(std::move(name), m_MaxPlayersStepper->MaxPlayers(), isShowAd);
  return true;
}

// Hands its flag back, so that callers can chain checks with ||: the first that fails shows its
// message, and the rest are neither run nor shown.
static bool Refused(bool refused, const char* term) {
  if (refused) Toast::Show(engine::Translate(term), 2);
  return refused;
}

bool LobbyCreateRoomPanel::CheckErrorRoomName(const std::string& nameRoom) {
  return Refused(engine::UnitCount(nameRoom) < Keys::ROOM_NAME_MIN_LENGTH, "key_toast_room_name_too_short") ||
         Refused(CleanSpeak::CleanSpeakFilter::IsContainsBadWord(nameRoom), "key_toast_room_name_bad_word");
}
bool LobbyCreateRoomPanel::CheckErrorNickname(const std::string& newNickname) {
  // A blank name skips the length test, or it would be called too short instead of empty. A short
  // one keeps its text in the field, while a blank or bad one is replaced by the stored name.
  if (!engine::IsBlank(newNickname) &&
      Refused(engine::UnitCount(newNickname) < GameConstants::PLAYER_NICKNAME_MIN_LENGTH,
              "key_toast_nickname_too_short"))
    return true;  // the panel stays open, so that the player can correct the name
  bool refused = Refused(engine::IsBlank(newNickname), "key_toast_empty_nickname") ||
                 Refused(CleanSpeak::CleanSpeakFilter::IsContainsBadWord(newNickname), "key_toast_nickname_bad_word");
  if (refused) ShowNickname();
  return refused;
}

// The stored name is checked whenever the wait for the lobby ends well. A random replacement goes
// straight to PlayerData, not through ChangeNickname.
void LobbyCreateRoomPanel::CheckPlayerNickName() {
  if (!CheckErrorNickname(PlayerData::GetNickName())) return;
  PlayerData::SetNickName(MultiplayerUtility::GetRandomNickName());
  ShowNickname();
}

// True also when there is nothing to take, since Join, Create and PlayQuickly go on only with
// true. False means a refused name and stops them before the ad.
Task<bool> LobbyCreateRoomPanel::TakeTypedNickname() {
  const std::string name = m_NicknameInputField->Value();
  co_return !Running() || name == PlayerData::GetNickName() || co_await TrySetNicknameAsync(name);
}

// Takes the typed name once the player has released the button. If he has pressed "Back", the panel is closed by then,
// and the unfinished name is dropped.
Task<void> LobbyCreateRoomPanel::TakeNicknameOnceReleased() {
  co_await engine::Until([] { return !engine::input.ButtonHeld(0) && engine::input.Touches().empty(); }, LifeToken());
  // One more frame, so that the click which this release completes is handled first and Running()
  // below can see a closed panel.
  co_await engine::NextFrame(LifeToken());
  const std::string name = m_NicknameInputField->Value();
  if (Running() && name != PlayerData::GetNickName()) TrySetNickname(name);
}

Task<bool> LobbyCreateRoomPanel::TrySetNicknameAsync(std::string newNickname) {
  // While a change runs, a second caller gets its result and its own name is dropped. Pressing
  // Enter and then joining at once thus asks the server only once.
  if (m_Naming.Done()) m_Naming = ChangeNickname(std::move(newNickname));
  return m_Naming;
}

Task<bool> LobbyCreateRoomPanel::ChangeNickname(std::string newNickname) {
  if (CheckErrorNickname(newNickname)) co_return false;
  bool isRefused = false;
  // Assumes failure until the server accepts the name: the text is cleared only after
  // UpdateUserName has returned. Without a chat, or with its server out of reach, it stays, and
  // the old name is kept.
  std::string refusal = engine::Translate("lobby_name_stays");
  if (TesselChat::Chat::IsInitialized) {  // names are checked by the chat's server
    try {
      co_await TesselChat::Chat::UserManager->UpdateUserName(newNickname);
      refusal.clear();
    } catch (const TesselChat::ChatException& refused) {
      refusal = TesselChat::UI::TextOfRefusedName(refused);
      isRefused = true;
    } catch (const TesselChat::ChatUnreachable& error) {
      engine::LogWarning("The name can't be changed: {}", error.what());
    }
  }
  if (refusal.empty())
    PlayerData::SetNickName(newNickname);
  else
    Toast::Show(refusal, 2);
  ShowNickname();
  // An unreachable server is no refusal: the result is true, and the player may enter a room under
  // his old name. After the checks at the top, only a name the server rejects gives false.
  co_return !isRefused;
}

}  // namespace Drav::Garage::Lobby
