#pragma once
// The lobby's screen: the rooms, quick play, and a form for a room of one's own.
#include "app/level_data.h"
#include "engine/ui/input_field.h"
#include "engine/ui/ornaments.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/text_helper.h"
#include "garage/choice_panels.h"
#include "garage/lobby/lobby_room_manager.h"
#include "garage/ui_garage_controller.h"

namespace Drav::Garage::Lobby {

using Drav::UI::BasePanel;

class RoomViewItem : public engine::Component {  // a row
  CLASS(RoomViewItem, engine::Component)
 public:
  void SetData(int sequenceNumber, LobbyRoomManager& roomManager, const RoomInfo& roomInfo, bool selected);
  const RoomInfo& Room() const { return m_RoomInfo; }
  void SelectRoom();
  void JoinToRoom();

 private:
  engine::Ref<engine::ui::Button> m_ButtonSelectRoom, m_ButtonConnectToRoom;
  engine::Ref<engine::ui::Text> m_TextSequenceNumber, m_TextName, m_TextPlayers;
  engine::Ref<engine::ui::Stones> m_Players;
  engine::Ref<LobbyRoomManager> m_RoomManager;
  RoomInfo m_RoomInfo;
};

class LobbyRoomListPanel : public BasePanel {
  CLASS(LobbyRoomListPanel, BasePanel)
 public:
  bool DisplayFullRooms = true;
  engine::Ref<engine::ui::Button> ButtonJoin;

  void Init(LobbyRoomManager& lobbyRoomManager);
  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;
  void UpdateRoomListView(std::vector<RoomInfo> roomList);  // the fullest first
  void SetDisplayFullRooms(bool displayFullRooms);
  void RefreshInstances();
  void Clear();
  void SetActiveButtonJoin(bool value);
  void ShowSelected(const RoomInfo* room);

 private:
  engine::Ref<engine::ui::List> Content;
  engine::Ref<engine::ui::Text> m_TextCount, m_TextChosen, m_TextEmpty;
  engine::Ref<engine::ui::Toggle> m_ToggleDisplayFullRooms;
  engine::Ref<engine::SceneObject> m_EmptyRoomsPanel;
  engine::Ref<LobbyRoomManager> m_LobbyRoomManager;
  std::vector<RoomInfo> m_LastReceivedRoomList;
};

// Chooses the number of players: alone, 2, 3, ..., 10, and then alone again.
class LobbyStepperMaxPlayers : public engine::Component {
  CLASS(LobbyStepperMaxPlayers, engine::Component)
 public:
  int MaxPlayers() const { return _currentMaxPlayers; }  // 0: alone
  bool IsSingleGame() const;
  void ChangeValue(bool increase);
  void UpdateText();

 protected:
  void OnCreate() override;
  void OnEnable() override { UpdateText(); }

 private:
  bool _supportSingleGame = true;
  engine::Ref<engine::ui::Text> _textValue;
  engine::Ref<engine::ui::Button> _buttonIncrease, _buttonDecrease;
  UniversalString _stringSingleGame;
  int _currentMaxPlayers = Multiplayer::Keys::ROOM_MAX_PLAYERS;
};

class LobbyDisplayNicknames : public engine::Component {  // whether names are seen over cars
  CLASS(LobbyDisplayNicknames, engine::Component)
 protected:
  void OnStart() override;
  void OnEnable() override;
};

class LobbySingleGameLoader : public engine::Component {
  CLASS(LobbySingleGameLoader, engine::Component)
 public:
  void LoadSingleGame();

 private:
  engine::Task<void> Load();
  engine::Ref<LevelData> _singleLevelData;
};

class LobbyButtonClose : public engine::Component {  // beside a button: back to the modes
  CLASS(LobbyButtonClose, engine::Component)
 protected:
  void OnCreate() override;
};

class LobbyCreateRoomPanel : public BasePanel {
  CLASS(LobbyCreateRoomPanel, BasePanel)
 public:
  void Init(LobbyRoomManager& roomManager);
  bool TryCreateNewRoom(bool isShowAd);
  // True: refused, and the player was told why.
  bool CheckErrorRoomName(const std::string& nameRoom);
  bool CheckErrorNickname(const std::string& newNickname);
  void CheckPlayerNickName();  // replaces one that isn't allowed
  void TrySetNickname(const std::string& newNickname) { TrySetNicknameAsync(newNickname).Detach(); }
  engine::Task<bool> TrySetNicknameAsync(std::string newNickname);  // false: it is refused
  // Takes the name that the player has typed, also if he enters a room without pressing Enter.
  engine::Task<bool> TakeTypedNickname();

 protected:
  void OnEnable() override;

 private:
  void ShowNickname();
  engine::Task<void> TakeNicknameOnceReleased();
  engine::Task<bool> ChangeNickname(std::string newNickname);
  engine::Ref<engine::ui::InputField> m_NicknameInputField, m_NameRoomInputField;
  engine::Ref<LobbyStepperMaxPlayers> m_MaxPlayersStepper;
  engine::Ref<LobbySingleGameLoader> _singleGameLoader;
  engine::Ref<engine::ui::Button> m_CreateButton;
  engine::Task<bool> m_Naming;
  std::string m_ShownNickname;  // the text of the field as long as the player hasn't changed it
  engine::Ref<LobbyRoomManager> m_RoomManager;
};

class LobbyMainPanel : public UI::NavigationPanel, public UI::IGarageLobby {
  CLASS(LobbyMainPanel, NavigationPanel)
 public:
  engine::Ref<engine::SceneObject> GeneralPanel, LoadingPanel;
  engine::Ref<LobbyRoomListPanel> RoomListPanel;
  engine::Ref<LobbyCreateRoomPanel> CreateRoomPanel;

  bool IsOpen() const override { return GeneralPanel->ActiveSelf(); }
  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override { CloseAll(); }
  void CloseAll() override;
  void StartWait();  // shows that the game is connecting; the rooms are hidden meanwhile

  void OpenRooms() override { Open(); }
  bool IsRoomListOpen() const override { return IsOpen(); }
  bool IsRoomInBackground() const override;
  void ReturnAndLoadCurrentRoom() override;

 protected:
  void OnCreate() override;
  void OnStart() override { CloseAll(); }
  void OnLateUpdate() override { ShowWait(); }

 private:
  engine::Task<void> WaitForConnection(engine::CancelToken token);
  void ShowWait();

  engine::Ref<engine::SceneObject> m_Boards;  // what is hidden meanwhile
  engine::Ref<engine::ui::Text> m_TextSearching, m_TextEntering;
  engine::Ref<LobbyController> m_LobbyController;
  engine::Ref<LobbyRoomManager> m_LobbyRoomManager;
  engine::CancelSource m_ClosePanelCts;
};

}  // namespace Drav::Garage::Lobby
