#pragma once
// The local player in a room: where he starts, his car, and its passive mode while he can't look after it.
#include "foundation/world/physic_trigger.h"
#include "level/room/level_room_manager.h"
#include "vehicle/net/multiplayer_vehicle_view.h"

namespace Multiplayer::Gameplay {

class MultiiplayerSpawnManager : public engine::Component {
  CLASS(MultiiplayerSpawnManager, engine::Component)
 public:
  engine::SceneObject* GetSpawnPoint() const;     // a free one by chance; none when all are taken
  engine::SceneObject* GetAnySpawnPoint() const;  // free or not
  bool IsAvailable(const engine::SceneObject* spawnPoint) const;

 protected:
  void OnStart() override;

 private:
  std::vector<engine::Ref<Drav::PhysicBoxTrigger>> m_SpawnPoints;
};

}  // namespace Multiplayer::Gameplay

namespace Drav::Multiplayer::Client::Gameplay::Room {

using ::Multiplayer::Gameplay::MultiplayerVehicleView;

class LocalPlayerCreator : public engine::Component, public ILevelRoomModule {
  CLASS(LocalPlayerCreator, engine::Component)
 public:
  engine::Ref<MultiplayerVehicleView> LocalVehicle;
  engine::Task<void> InitializeAsync(LevelRoomManager& manager) override;
  void SpawnSelectedVehicle(const std::string& vehicleId, const engine::Vec3& position, const engine::Quat& rotation);
  void SetNewVehicle(VehicleManagment::Vehicle& vehicle);

 private:
  engine::Task<engine::Pose> FindSpawnPoint(LevelRoomManager& manager);
};

class LocalPlayerPassiveMode : public engine::Component, public ILevelRoomModule {
  CLASS(LocalPlayerPassiveMode, engine::Component)
 public:
  struct Request {
    bool IsOn = true, Transparency = true, TransparencyForOtherPlayers = true;
    uint8_t DisableAfterSeconds = 0, DelaySeconds = 0;
    bool DisableAfterCollision = false;
  };
  engine::Task<void> InitializeAsync(LevelRoomManager& manager) override;
  void SetPassiveMode(const Request& request);  // replaces the one before
  void AdShow() { SetPassiveMode({.IsOn = true}); }
  void AdClose() { SetPassiveMode({.IsOn = false, .DelaySeconds = 3, .DisableAfterCollision = true}); }
  void LowriderGameStart() { SetPassiveMode({.IsOn = true, .Transparency = false}); }
  void LowriderGameEnd() { AdClose(); }
  void OnCollision();

 private:
  engine::Task<void> SendEvents(Request request, engine::CancelToken token);
  void Raise(bool isOn, const Request& request) const;

  std::string m_CurrentUserId;
  engine::Ref<MultiplayerVehicleView> m_LocalVehicle;
  engine::CancelSource m_ActivePassiveModeCts;
  std::optional<Request> m_EndsAtCollision;
};

// The administrator's hand: an object that only his client makes, and that all others obey only if their own chat knows
// its owner as administrator.
class RoomPlayerKicker : public engine::Component {
  CLASS(RoomPlayerKicker, engine::Component)
 public:
  void Kick(const std::string& userID);
  void RpcKick(std::string userID);
};

class LocalRoomPlayerKickModule : public engine::Component, public ILevelRoomModule {
  CLASS(LocalRoomPlayerKickModule, engine::Component)
 public:
  engine::Task<void> InitializeAsync(LevelRoomManager& manager) override;
  void Kick(const std::string& userID) {
    if (m_Kicker) m_Kicker->Kick(userID);
  }
  bool IsAdmin() const;

 private:
  engine::Task<void> MakeKicker(LevelRoomManager& manager);

  engine::Ref<LevelRoomManager> m_LevelRoomManager;
  engine::Ref<RoomPlayerKicker> m_Kicker;
};

}  // namespace Drav::Multiplayer::Client::Gameplay::Room

namespace Multiplayer::UtilityScripts {

struct MultiplayerUtility {
  static std::string GetRandomNickName();  // "Player 512"
  static std::string GetRandomRoomName();
};

}  // namespace Multiplayer::UtilityScripts
