#pragma once
// Components that put their object on the maps: places, quest markers, and the cars of players.
#include "engine/core/hook.h"
#include "engine/text/localization.h"
#include "foundation/text_helper.h"
#include "level/map/minimap.h"
#include "vehicle/net/switch_sync.h"

namespace Drav::Gameplay::Minimap {

// A mark that other components switch on and off. Its picture, colour and name may change.
class DynamicMinimapObject : public engine::Component, public IMinimapAgent {
  CLASS(DynamicMinimapObject, engine::Component)
 public:
  engine::Pose Pose() const override { return _pose; }
  engine::ui::Picture MapIcon() const override { return _icon; }
  std::string Name() const override { return _nameWasSet ? _givenName : _name.ToString(); }
  std::string UniqueIdentifier() const override { return _effectiveId; }
  engine::Color IconColor() const override { return _color; }
  int Priority() const override;
  bool CanFlip() const override { return _canFlip; }
  bool CollapseInList() const override { return _collapseInList; }
  bool AddRadarRotation() const override { return _addRadarRotation; }
  bool StickToEdge() const override { return _StickToEdge; }

  void TryRegister() { Request(true); }  // carried out in the next frame; only the last request of a burst counts
  void TryUnregister() { Request(false); }
  virtual void ChangeIcon(engine::ui::Picture icon, bool autoUpdate);
  virtual void ChangeColor(const engine::Color& color, bool autoUpdate);
  virtual void ChangeName(const std::string& name, bool autoUpdate);
  virtual void UpdateUniqueID();
  virtual void UpdatePose() { _pose = {Object().Position(), {}}; }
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

  bool _autoRegister = true;
  engine::ui::Picture _icon;
  Kelto::Utils::UniversalStringFormat _name;
  std::string _uniqueID;
  engine::Color _color{1, 1, 1, 1};
  bool _OverriderPriority = false;
  int _priority = 0;
  bool _canFlip = false, _StickToEdge = false, _collapseInList = false, _addRadarRotation = false;

  bool _initialized = false, _registered = false, _nameWasSet = false;
  engine::CancelSource _request;
  engine::Pose _pose;
  std::string _effectiveId, _givenName;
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
  engine::Pose Pose() const override { return _vehicle ? _vehicle->Object().Pose() : engine::Pose{}; }
  engine::ui::Picture MapIcon() const override { return _icon; }
  std::string Name() const override { return _name; }
  std::string UniqueIdentifier() const override { return _id; }
  engine::Color IconColor() const override;
  int Priority() const override;

 protected:
  void OnDestroy() override;

 private:
  engine::Ref<Drav::VehicleManagment::Vehicle> _vehicle;
  engine::ui::Picture _icon;
  std::string _name, _id;
};

// Any car of a room.
class MultiplayerVehicleMapObject : public ::Multiplayer::Gameplay::BaseVehicleMultiplayerComponent,
                                    public IMinimapAgent {
  CLASS(MultiplayerVehicleMapObject, ::Multiplayer::Gameplay::BaseVehicleMultiplayerComponent)
 public:
  // Whether the player with this id carries cargo in the room's running event.
  static inline engine::Hook<bool(const std::string& userId)> CarriesCargo{"MultiplayerVehicleMapObject::CarriesCargo"};

  engine::Pose Pose() const override;
  engine::ui::Picture MapIcon() const override { return _icon; }
  std::string Name() const override { return _owner->Name; }
  std::string UniqueIdentifier() const override { return _id; }
  engine::Color IconColor() const override;
  int Priority() const override;
  Minimap::Options Options() const override { return IsMine ? Minimap::Options::None : Minimap::Options::KickPlayer; }
  bool CanFlip() const override { return _canFlip; }
  bool AddRadarRotation() const override { return _addRadarRotation; }
  bool StickToEdge() const override { return _StickToEdge; }

  bool IsCourierOnEvent() const { return !IsMine && CarriesCargo(_id); }
  bool IsCourier() const override { return IsCourierOnEvent(); }
  bool IsPoliceFlashingLightsEnabled() const override { return _lights && _lights->IsPoliceFlashLightLightOn; }
  bool IsNetworkedCar() const override { return true; }
  void SetCourierView(bool courier) override;
  void SetCanRotate(bool canRotate) override { CanRotate = canRotate; }
  void SerCanFlip(bool canFlip) override { _canFlip = canFlip; }
  void SetStickToEdge(bool stickToEdge) { _StickToEdge = stickToEdge; }
  void SetaddRadarRotation(bool addRadarRotation) { _addRadarRotation = addRadarRotation; }

 protected:
  void InitOnce() override;
  void OnDestroy() override;

 private:
  engine::Task<void> RegisterAsync();
  ::Multiplayer::Gameplay::PlayerPointer _owner;
  engine::Ref<::Multiplayer::Gameplay::MultiplayerVehicleLightSync> _lights;
  engine::ui::Picture _icon;
  std::string _id;
  bool CanRotate = true, _canFlip = false, _addRadarRotation = false, _StickToEdge = false;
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
