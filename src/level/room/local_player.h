/*
 * Two modules that work on one car. The creator fills LocalVehicle during its setup and the
 * passive mode copies that reference in its own, so the creator has to come first in the template.
 * The handlers for ads and the lowrider game only build a Request; SetPassiveMode carries it out.
 */
#pragma once
// The local player in a room: his car, and its passive mode while he can't look after it.
#include "level/room/level_room_manager.h"
#include "vehicle/net/multiplayer_vehicle_view.h"

namespace Drav::Multiplayer::Client::Gameplay::Room {

using ::Multiplayer::Gameplay::MultiplayerVehicleView;

// These three end up in uint8_t fields, so they must stay between 0 and 255.
inline constexpr int PASSIVE_MODE_SECONDS_OFF_AFTER_LAUNCH = 5;
inline constexpr int PASSIVE_MODE_SECONDS_OFF_AFTER_EXIT_LOWRIDER = 3;
inline constexpr int PASSIVE_MODE_SECONDS_OFF_AFTER_CLOSE_AD = 3;

class LocalPlayerCreator : public engine::Component, public ILevelRoomModule {
  CLASS(LocalPlayerCreator, engine::Component)
 public:
  // Empty until the room object has been made, and again once the view is destroyed, so test it
  // before use.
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
    bool isOn = true, transparency = true, transparencyForOtherPlayers = true;
    // Zero for disableAfterSeconds means no end by time; delaySeconds puts off the first event.
    uint8_t disableAfterSeconds = 0, delaySeconds = 0;
    bool disableAfterCollision = false;
  };
  engine::Task<void> InitializeAsync(LevelRoomManager& manager) override;
  void SetPassiveMode(const Request& request);  // replaces the one before
  void AdShow() { SetPassiveMode({.isOn = true}); }
  void EndAfter(uint8_t seconds) {
    // The mode isn't switched on here: whatever holds now goes on for the given seconds, or until
    // a collision, and then ends.
    SetPassiveMode({.isOn = false, .delaySeconds = seconds, .disableAfterCollision = true});
  }
  void AdClose() { EndAfter(PASSIVE_MODE_SECONDS_OFF_AFTER_CLOSE_AD); }
  void LowriderGameStart() { SetPassiveMode({.isOn = true, .transparency = false}); }
  void LowriderGameEnd() { EndAfter(PASSIVE_MODE_SECONDS_OFF_AFTER_EXIT_LOWRIDER); }
  void OnCollision();

 private:
  engine::Task<void> SendEvents(Request request, engine::CancelToken token);
  void Raise(bool isOn, const Request& request) const;

  std::string m_CurrentUserId;
  engine::Ref<MultiplayerVehicleView> m_LocalVehicle;
  // Shared by all requests, so no more than one countdown is pending.
  engine::CancelSource m_ActivePassiveModeCts;
  std::optional<Request> m_EndsAtCollision;
};

}  // namespace Drav::Multiplayer::Client::Gameplay::Room
