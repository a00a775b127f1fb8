#include "level/map/agents.h"

#include "data/player_data.h"
#include "engine/text/localization.h"
#include "foundation/utility.h"
#include "level/map/marks.h"

namespace Drav::Gameplay::Minimap {

DESCRIBE(DynamicMinimapObject) {
  FIELDS(_autoRegister, _icon, _name, _uniqueID, _color, _OverriderPriority, _priority, _canFlip, _StickToEdge,
         _collapseInList, _addRadarRotation);
}
DESCRIBE(MovingMinimapObject) {}
DESCRIBE(StaticMiniMapObject) {
  FIELDS(m_TermName, m_UniqueIdentifier, m_GenerateUniqueId, m_Sprite, m_Color, m_CanFlip, m_CollapseInList,
         m_StickToEdge, m_AddRadarRotation);
}
DESCRIBE(GasStationMinimapObject) {}
DESCRIBE(GarageMinimapObject) {}
DESCRIBE(VehicleMapObject) {}
DESCRIBE(MultiplayerVehicleMapObject) {}
DESCRIBE(TestMinimapObject) { FIELDS(m_NamePlayer, m_Sprite, m_Color, isPlayer); }

static bool MapIsReady() {  // others' cars may come before the level, or while it is being left
  auto* map = MinimapControler::Instance();
  return map && map->IsReady;
}
static void LeaveMap(IMinimapAgent& agent, bool isPlayer) {  // the map may be gone first when the level ends
  if (auto* map = MinimapControler::Instance()) map->Unregister(agent, isPlayer);
}

// ---- Switched by others

void DynamicMinimapObject::OnStart() { InitializeAsync(); }

engine::Task<void> DynamicMinimapObject::InitializeAsync() {
  co_await engine::Until(MapIsReady);
  UpdateUniqueID();
  _initialized = true;
  Init();
}
void DynamicMinimapObject::Init() {
  if (_autoRegister && Object().Active()) Register();
}
void DynamicMinimapObject::UpdateUniqueID() { _effectiveId = _uniqueID.empty() ? Utility::GenerateGUID() : _uniqueID; }
int DynamicMinimapObject::Priority() const {
  return _OverriderPriority ? _priority : GameConstants::MINIMAP_PRIORITY_QUESTS;
}

void DynamicMinimapObject::OnEnable() {
  if (_autoRegister) TryRegister();
}
void DynamicMinimapObject::OnDisable() {
  if (_autoRegister) TryUnregister();
}
void DynamicMinimapObject::OnDestroy() {
  _request.Cancel();
  Unregister();  // nobody else would take it off the map
}

void DynamicMinimapObject::Request(bool registered) { CarryOut(registered, _request.Restart()); }
engine::Task<void> DynamicMinimapObject::CarryOut(bool registered, engine::CancelToken token) {
  co_await engine::NextFrame(token);
  co_await engine::Until([this] { return _initialized; }, token);
  if (registered)
    Register();
  else
    Unregister();
}

void DynamicMinimapObject::Register() {
  if (!_initialized || _registered) return;
  UpdatePose();
  MinimapControler::Instance()->Register(*this, false);
  _registered = true;
}
void DynamicMinimapObject::Unregister() {
  if (!_initialized || !_registered) return;
  LeaveMap(*this, false);
  _registered = false;
}
void DynamicMinimapObject::TryAutoUpdate() {
  if (!_initialized || !_registered) return;
  Unregister();
  Register();
}
void DynamicMinimapObject::ChangeIcon(engine::ui::Picture icon, bool autoUpdate) {
  _icon = icon;
  if (autoUpdate) TryAutoUpdate();
}
void DynamicMinimapObject::ChangeColor(const engine::Color& color, bool autoUpdate) {
  _color = color;
  if (autoUpdate) TryAutoUpdate();
}
void DynamicMinimapObject::ChangeName(const std::string& name, bool autoUpdate) {
  _givenName = name;
  _nameWasSet = true;
  if (autoUpdate) TryAutoUpdate();
}

// ---- Places

int StaticMiniMapObject::Priority() const { return GameConstants::MINIMAP_PRIORITY_STATIC_OBJECTS; }
std::string StaticMiniMapObject::Name() const { return engine::Translate(m_TermName); }
int GasStationMinimapObject::Priority() const { return GameConstants::MINIMAP_PRIORITY_GAS_STATIONS; }
int GarageMinimapObject::Priority() const { return GameConstants::MINIMAP_PRIORITY_GARAGE_MARKER; }

void StaticMiniMapObject::OnStart() { RegisterAsync(); }
void StaticMiniMapObject::OnDestroy() { LeaveMap(*this, false); }

engine::Task<void> StaticMiniMapObject::RegisterAsync() {
  co_await engine::Until(MapIsReady);
  if (m_TermName.empty()) engine::LogError("MiniMapObject [{}], TermName not set", Object().Name);
  m_Pose = {Object().Position(), {}};
  if (m_GenerateUniqueId) m_UniqueIdentifier = Utility::GenerateGUID();
  MinimapControler::Instance()->Register(*this, false);
}

// ---- Cars

int VehicleMapObject::Priority() const { return GameConstants::MINIMAP_PRIORITY_PLAYER; }
engine::Color VehicleMapObject::IconColor() const { return GameConstants::MINIMAP_PLAYER_ICON_COLOR; }

engine::Task<void> VehicleMapObject::Initialize(engine::Ref<Drav::VehicleManagment::Vehicle> vehicle) {
  if (!vehicle) co_return;  // it is still being made
  _vehicle = vehicle;
  _id = PlayerData::GetUserIdentifier();
  _name = PlayerData::GetNickName();
  co_await engine::Until(MapIsReady);
  _icon = MinimapControler::Instance()->LocalPlayerIcon;
  MinimapControler::Instance()->Register(*this, true);
}
void VehicleMapObject::OnDestroy() { LeaveMap(*this, true); }

void MultiplayerVehicleMapObject::InitOnce() {
  _owner = RoomView->Owner();
  _id = _owner->UserId;
  _lights = VehicleView->GetSyncComponent<::Multiplayer::Gameplay::MultiplayerVehicleLightSync>();
  RegisterAsync();
}
engine::Task<void> MultiplayerVehicleMapObject::RegisterAsync() {
  co_await engine::Until(MapIsReady);
  auto* map = MinimapControler::Instance();
  _icon = IsMine ? map->LocalPlayerIcon : map->OtherPlayerIcon;
  map->Register(*this, IsMine);
}
void MultiplayerVehicleMapObject::OnDestroy() { LeaveMap(*this, IsMine); }

engine::Pose MultiplayerVehicleMapObject::Pose() const {
  if (!Vehicle) return {};
  engine::Pose pose = Vehicle->Object().Pose();
  return CanRotate ? pose : engine::Pose{pose.Position, {}};
}
engine::Color MultiplayerVehicleMapObject::IconColor() const {
  return IsMine ? GameConstants::MINIMAP_PLAYER_ICON_COLOR : GameConstants::MINIMAP_OTHER_PLAYER_ICON_COLOR;
}
int MultiplayerVehicleMapObject::Priority() const {
  return IsMine ? GameConstants::MINIMAP_PRIORITY_PLAYER : GameConstants::MINIMAP_PRIORITY_OTHER_PLAYER;
}
void MultiplayerVehicleMapObject::SetCourierView(bool courier) {
  SetaddRadarRotation(courier);
  SetCanRotate(!courier);
  SetStickToEdge(courier);
}

void TestMinimapObject::OnStart() { RegisterAsync(); }
engine::Task<void> TestMinimapObject::RegisterAsync() {
  co_await engine::Until(MapIsReady);
  MinimapControler::Instance()->Register(*this, isPlayer);
}
void TestMinimapObject::OnDestroy() { LeaveMap(*this, isPlayer); }

}  // namespace Drav::Gameplay::Minimap
