#pragma once
// Tells the other clients about the driver's switches. Lights and passive mode are kept in the player's properties; the
// horn and the lowrider's jumps are sent as calls, because they are over in a moment.
#include "engine/core/hook.h"
#include "foundation/audio/audio_wrapper.h"
#include "net/wire/lowrider_type_item.h"
#include "vehicle/net/multiplayer_vehicle_view.h"
#include "vehicle/passive_mode.h"

namespace Multiplayer::Gameplay {

class MultiplayerVehicleLightSync : public BaseVehicleMultiplayerComponent {
  CLASS(MultiplayerVehicleLightSync, BaseVehicleMultiplayerComponent)
 public:
  bool IsHeadLightOn = false, IsLeftLightOn = false, IsRightLightOn = false, IsWarnLightOn = false,
       IsPoliceFlashLightLightOn = false;

 protected:
  void InitOnce() override;
  void InitAsPlayer() override;
  void InitAsClone() override { UpdateWithProperties(); }
  void OnUpdate() override;

 private:
  void SetProperties();
  void UpdateWithProperties();
  bool m_HasChanged = false;
};

class MultiplayerVehicleHornSync : public BaseVehicleMultiplayerComponent {
  CLASS(MultiplayerVehicleHornSync, BaseVehicleMultiplayerComponent)
 public:
  void PlayBeepRPC();

 protected:
  void InitAsPlayer() override;
  void InitAsClone() override;
  void OnDestroy() override { RemoveHorn(); }

 private:
  void RemoveHorn();
  engine::Ref<Drav::AudioSourceWrapper> m_WebAudioSource;  // of a copy
};

class MultiplayerVehicleLowriderSync : public BaseVehicleMultiplayerComponent {
  CLASS(MultiplayerVehicleLowriderSync, BaseVehicleMultiplayerComponent)
 public:
  // Adds the IVehicleLowrider that makes a car hop.
  static inline engine::Hook<engine::Component*(engine::SceneObject&)> AddLowrider{
      "MultiplayerVehicleLowriderSync::AddLowrider"};

  void RPCVehicleJump(Drav::Gameplay::LowriderGame::TypeItem type, float duration);
  void RPCStartGame();
  void RPCConpletedGame();

 protected:
  void InitOnce() override;

 private:
  engine::Ref<engine::Component> m_CloneLowrider;
};

class MultiplayerVehiclePassiveMode : public BaseVehicleMultiplayerComponent {
  CLASS(MultiplayerVehiclePassiveMode, BaseVehicleMultiplayerComponent)
 public:
  using PassiveMode = Drav::VehicleManagment::PassiveMode::VehiclePassiveMode;
  engine::Ref<PassiveMode> VehiclePassiveMode;
  void SetPassiveMode(const std::string& userId, bool isOn, bool transparency, bool transparencyForOthers);
  void PassFor(float seconds);  // a copy that was put somewhere: who stands there isn't hit

 protected:
  void InitOnce() override;
  void InitAsPlayer() override;
  void InitAsClone() override;

 private:
  void Enable(bool transparency, bool transparencyForOthers);
  void Disable(uint8_t waitSeconds);
  void SetProperties(bool passiveMode, bool transparency, uint8_t waitSeconds);
  engine::Task<void> UpdateWithProperties(engine::CancelToken token);
  engine::CancelSource m_SetCts;
  double m_PassesUntil = 0;  // game time; until then a copy is passive, even if its owner isn't
};

}  // namespace Multiplayer::Gameplay
