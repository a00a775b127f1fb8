#pragma once
// Names over the cars of other players, while those are near the camera and the player wants to see them.
#include "engine/ui/graphics.h"
#include "foundation/singletons.h"
#include "net/rooms/client/level_room_module.h"
#include "vehicle/net/multiplayer_vehicle_view.h"

namespace Multiplayer::Gameplay::Nickname {

class MultiplayerVehicleNickname;

class MultiplayerNicknameView : public engine::Component {  // one label, from a pool
  CLASS(MultiplayerNicknameView, engine::Component)
 public:
  void SetVehicle(MultiplayerVehicleNickname& vehicle, const engine::SceneObject& cameraTransform);
  void UpdatePosition();
  void Release();

 private:
  engine::Ref<engine::SceneObject> m_Pivot;  // turns to the camera
  engine::Ref<engine::ui::Text> m_Text;
  float m_Height = 0.3f;                                   // of the plate as content makes it, metres
  float m_ShareOfScreen = 0.036f, m_ShareOfPhone = 0.06f;  // the name's height, as a share of the screen's
  engine::Ref<const engine::SceneObject> m_CacheTransformCamera;
  engine::Ref<MultiplayerVehicleNickname> m_Vehicle;
};

class MultiplayerVehicleNickname : public BaseVehicleMultiplayerComponent {
  CLASS(MultiplayerVehicleNickname, BaseVehicleMultiplayerComponent)
 public:
  engine::Ref<MultiplayerNicknameView> objNickName;  // while it is shown
  float OffsetY = 0;                                 // over the car's origin, metres
  const std::string& Nickname() const { return RoomView->Owner()->Name; }
  const std::string& ModifiedNickname() const { return RoomView->Owner()->ModifiedName; }

 protected:
  void InitOnce() override;
  void InitAsPlayer() override { InitAsClone(); }
  void InitAsClone() override;
  void OnDestroy() override;

 private:
  engine::Task<void> Register();
};

class MultiplayerNicknameManager : public Drav::SingletoneNulleble<MultiplayerNicknameManager>,
                                   public Drav::Multiplayer::Client::Gameplay::Room::ILevelRoomModule {
  CLASS(MultiplayerNicknameManager, engine::Component)
 public:
  engine::Task<void> InitializeAsync(Drav::Multiplayer::Client::Gameplay::Room::LevelRoomManager& manager) override;
  void Registry(MultiplayerVehicleNickname& nickname);
  void Unregistry(MultiplayerVehicleNickname& nickname);
  void UpdateCanDisplayNames(bool displayPlayerNames);

 protected:
  void OnLateUpdate() override;

 private:
  void Hide(MultiplayerVehicleNickname& vehicle);
  std::vector<engine::Ref<MultiplayerVehicleNickname>> m_Vehicles;
  bool m_CanDisplayNames = false;
  engine::Ref<const MultiplayerNicknameView> m_ProtoformNicknameView;
};

}  // namespace Multiplayer::Gameplay::Nickname
