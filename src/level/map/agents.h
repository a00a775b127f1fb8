#pragma once
// Components that put their object on the maps: places, quest markers, and the cars of players.
#include "engine/core/hook.h"
#include "engine/text/localization.h"
#include "foundation/text_helper.h"
#include "level/map/minimap.h"
#include "vehicle/net/switch_sync.h"

namespace Drav::Gameplay::Minimap {

// Switched on and off by others, with a picture, colour and name that may change.
class DynamicMinimapObject : public engine::Component, public IMinimapAgent {
  CLASS(DynamicMinimapObject, engine::Component)
 public:
  engine::Pose Pose() const override { return m_Pose; }
  engine::ui::Picture MapIcon() const override { return m_Icon; }
  std::string Name() const override { return m_NameWasSet ? m_GivenName : m_Name.ToString(); }
  std::string UniqueIdentifier() const override { return m_EffectiveId; }
  engine::Color IconColor() const override { return m_Color; }
  int Priority() const override;
  bool CanFlip() const override { return m_CanFlip; }
  bool CollapseInList() const override { return m_CollapseInList; }
  bool AddRadarRotation() const override { return m_AddRadarRotation; }
  bool StickToEdge() const override { return m_StickToEdge; }

  void TryRegister() { Request(true); }  // carried out in the next frame; only the last request of a burst counts
  void TryUnregister() { Request(false); }
  virtual void ChangeIcon(engine::ui::Picture icon, bool autoUpdate);
  virtual void ChangeColor(const engine::Color& color, bool autoUpdate);
  virtual void ChangeName(const std::string& name, bool autoUpdate);
  virtual void UpdateUniqueID();
  virtual void UpdatePose() { m_Pose = {Object().Position(), {}}; }
  virtual void TryAutoUpdate();
  virtual void Register();
  virtual void Unregister();

 protected:
  void OnStart() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  engine::Task<void> InitializeAsync();
  void Init();
  void Request(bool registered);
  engine::Task<void> CarryOut(bool registered, engine::CancelToken token);

  bool m_AutoRegister = true;
  engine::ui::Picture m_Icon;
  Kelto::Utils::UniversalStringFormat m_Name;
  std::string m_UniqueID;
  engine::Color m_Color{1, 1, 1, 1};
  bool m_OverriderPriority = false;
  int m_Priority = 0;
  bool m_CanFlip = false, m_StickToEdge = false, m_CollapseInList = false, m_AddRadarRotation = false;

  bool m_Initialized = false, m_Registered = false, m_NameWasSet = false;
  engine::CancelSource m_Request;
  engine::Pose m_Pose;
  std::string m_EffectiveId, m_GivenName;
};

class MovingMinimapObject : public DynamicMinimapObject {
  CLASS(MovingMinimapObject, DynamicMinimapObject)
 public:
  engine::Pose Pose() const override { return Object().Pose(); }
};

// A place that stays where it is.
class StaticMiniMapObject : public engine::Component, public IMinimapAgent {
  CLASS(StaticMiniMapObject, engine::Component)
 public:
  engine::Pose Pose() const override { return m_Pose; }
  engine::ui::Picture MapIcon() const override { return m_Sprite; }
  std::string Name() const override;
  std::string UniqueIdentifier() const override { return m_UniqueIdentifier; }
  engine::Color IconColor() const override { return m_Color; }
  int Priority() const override;
  bool CanFlip() const override { return m_CanFlip; }
  bool CollapseInList() const override { return m_CollapseInList; }
  bool AddRadarRotation() const override { return m_AddRadarRotation; }
  bool StickToEdge() const override { return m_StickToEdge; }

 protected:
  void OnStart() override;
  void OnDestroy() override;
  bool m_CanFlip = true, m_CollapseInList = false, m_StickToEdge = false, m_AddRadarRotation = true;

 private:
  engine::Task<void> RegisterAsync();
  engine::Term m_TermName;
  std::string m_UniqueIdentifier;
  bool m_GenerateUniqueId = true;
  engine::ui::Picture m_Sprite;
  engine::Color m_Color{1, 1, 1, 1};
  engine::Pose m_Pose;
};
class GasStationMinimapObject : public StaticMiniMapObject {
  CLASS(GasStationMinimapObject, StaticMiniMapObject)
 public:
  int Priority() const override;
};
class GarageMinimapObject : public StaticMiniMapObject {
  CLASS(GarageMinimapObject, StaticMiniMapObject)
 public:
  int Priority() const override;
};

// The player's car where he plays alone.
class VehicleMapObject : public engine::Component, public IMinimapAgent, public VehicleManagment::IVehicleMapObject {
  CLASS(VehicleMapObject, engine::Component)
 public:
  engine::Task<void> Initialize(engine::Ref<Drav::VehicleManagment::Vehicle> vehicle) override;
  engine::Pose Pose() const override { return m_Vehicle ? m_Vehicle->Object().Pose() : engine::Pose{}; }
  engine::ui::Picture MapIcon() const override { return m_Icon; }
  std::string Name() const override { return m_Name; }
  std::string UniqueIdentifier() const override { return m_Id; }
  engine::Color IconColor() const override;
  int Priority() const override;

 protected:
  void OnDestroy() override;

 private:
  engine::Ref<Drav::VehicleManagment::Vehicle> m_Vehicle;
  engine::ui::Picture m_Icon;
  std::string m_Name, m_Id;
};

// Any car of a room.
class MultiplayerVehicleMapObject : public ::Multiplayer::Gameplay::BaseVehicleMultiplayerComponent,
                                    public IMinimapAgent {
  CLASS(MultiplayerVehicleMapObject, ::Multiplayer::Gameplay::BaseVehicleMultiplayerComponent)
 public:
  // Whether the player with this id carries cargo in the room's running event.
  static inline engine::Hook<bool(const std::string& userId)> CarriesCargo{"MultiplayerVehicleMapObject::CarriesCargo"};

  engine::Pose Pose() const override;
  engine::ui::Picture MapIcon() const override { return m_Icon; }
  std::string Name() const override { return m_Owner->Name; }
  std::string UniqueIdentifier() const override { return m_Id; }
  engine::Color IconColor() const override;
  int Priority() const override;
  Minimap::Options Options() const override { return IsMine ? Minimap::Options::None : Minimap::Options::KickPlayer; }
  bool CanFlip() const override { return m_CanFlip; }
  bool AddRadarRotation() const override { return m_AddRadarRotation; }
  bool StickToEdge() const override { return m_StickToEdge; }

  bool IsCourierOnEvent() const { return !IsMine && CarriesCargo(m_Id); }
  bool IsCourier() const override { return IsCourierOnEvent(); }
  bool IsPoliceFlashingLightsEnabled() const override { return m_Lights && m_Lights->IsPoliceFlashLightLightOn; }
  bool IsNetworkedCar() const override { return true; }
  void SetCourierView(bool courier) override;
  void SetCanRotate(bool canRotate) override { CanRotate = canRotate; }
  void SerCanFlip(bool canFlip) override { m_CanFlip = canFlip; }
  void SetStickToEdge(bool stickToEdge) { m_StickToEdge = stickToEdge; }
  void SetaddRadarRotation(bool addRadarRotation) { m_AddRadarRotation = addRadarRotation; }

 protected:
  void InitOnce() override;
  void OnDestroy() override;

 private:
  engine::Task<void> RegisterAsync();
  ::Multiplayer::Gameplay::PlayerPointer m_Owner;
  engine::Ref<::Multiplayer::Gameplay::MultiplayerVehicleLightSync> m_Lights;
  engine::ui::Picture m_Icon;
  std::string m_Id;
  bool CanRotate = true, m_CanFlip = false, m_AddRadarRotation = false, m_StickToEdge = false;
};

// Ready, but no scene has it yet.
class TestMinimapObject : public engine::Component, public IMinimapAgent {
  CLASS(TestMinimapObject, engine::Component)
 public:
  engine::Pose Pose() const override { return Object().Pose(); }
  engine::ui::Picture MapIcon() const override { return m_Sprite; }
  std::string Name() const override { return m_NamePlayer; }
  std::string UniqueIdentifier() const override { return {}; }
  engine::Color IconColor() const override { return m_Color; }
  int Priority() const override { return 0; }

 protected:
  void OnStart() override;
  void OnDestroy() override;

 private:
  engine::Task<void> RegisterAsync();
  std::string m_NamePlayer = "Player";
  engine::ui::Picture m_Sprite;
  engine::Color m_Color{1, 1, 1, 1};
  bool isPlayer = false;
};

}  // namespace Drav::Gameplay::Minimap
