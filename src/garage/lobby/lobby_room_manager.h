#pragma once
// The rooms of the lobby as the server reports them, the room that the player has chosen, and quick play, which takes
// him to the fullest room that accepts him, or to a new one.
#include "engine/scene/scene.h"
#include "garage/lobby/lobby_controller.h"

namespace Drav::Garage::Lobby {

class LobbyRoomManager : public engine::Component {
  CLASS(LobbyRoomManager, engine::Component)
 public:
  void StartUpdateRooms();
  void StopUpdateRooms(bool leavelLobby);
  void SelectRoom(const RoomInfo& room);  // one that the lobby doesn't have any more is ignored
  // Three ways into a room. While one of them runs, the others do nothing.
  void ConnectSelectedRoom(bool isShowAd);
  void QuickPlay(bool isShowAd);
  void CreateRoom(std::string name, int maxPlayers, bool isShowAd);
  bool IsOnTheWay() const { return !m_Way.Done(); }
  void TurnBack() { m_CtsWay.Cancel(); }
  void ClearCachedRooms() { m_CachedRoomList.clear(); }
  const std::optional<RoomInfo>& SelectedRoom() const { return m_SelectedRoomInfo; }
  const std::vector<RoomInfo>& Rooms() const { return m_CachedRoomList; }
  static std::string FirstLevelId();  // where new rooms play

 protected:
  void OnCreate() override;
  void OnStart() override;

 private:
  void UpdateRooms(const std::vector<RoomInfo>& rooms);
  void RefreshSelection();
  const RoomInfo* FindListed(const RoomInfo& room) const;
  engine::Task<void> Join(bool isShowAd, engine::CancelToken token);
  engine::Task<void> Create(std::string name, int maxPlayers, bool isShowAd, engine::CancelToken token);
  engine::Task<void> PlayQuickly(bool isShowAd, engine::CancelToken token);

  engine::Ref<LobbyController> m_LobbyController;
  engine::Ref<LobbyMainPanel> m_LobbyUiController;
  std::vector<RoomInfo> m_CachedRoomList;
  std::optional<RoomInfo> m_SelectedRoomInfo;
  engine::Task<void> m_Way;
  engine::CancelSource m_CtsWay;
  bool m_awaitUpdateRooms = false;  // a list has come
};

// While the player looks at the rooms: tells him that the connection is lost, and offers to try again or to go back.
class DisconectHandler : public engine::Component {
  CLASS(DisconectHandler, engine::Component)
 public:
  void Disconect(DisconnectCause cause);
  void ReConntect();
  void ServerError(const std::string& description, const std::string& textButton, std::function<void()> buttons);

 protected:
  void OnCreate() override;
  void OnStart() override;

 private:
  engine::Ref<LobbyController> m_LobbyController;
  engine::Ref<LobbyMainPanel> m_LobbyUiController;
  engine::Ref<LobbyRoomManager> m_Rooms;
};

}  // namespace Drav::Garage::Lobby
