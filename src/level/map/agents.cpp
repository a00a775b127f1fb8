#include "level/map/agents.h"

#include "data/player_data.h"
#include "engine/text/localization.h"
#include "foundation/utility.h"
#include "level/map/marks.h"

namespace Drav::Gameplay::Minimap {

DESCRIBE(DynamicMinimapObject) {
  FIELDS(m_AutoRegister, m_Icon, m_Name, m_UniqueID, m_Color, m_OverriderPriority, m_Priority, m_CanFlip, m_StickToEdge,
         m_CollapseInList, m_AddRadarRotation);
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
static void LeaveMap(IMinimapAgent& agent, bool isPlayer) {  // which may have gone first when the level ends
  if (auto* map = MinimapControler::Instance()) map->Unregister(agent, isPlayer);
}

// ---- Switched by others

void DynamicMinimapObject::OnStart() { InitializeAsync(); }

engine::Task<void> DynamicMinimapObject::InitializeAsync() {
  co_await engine::Until(MapIsReady);
  UpdateUniqueID();
  m_Initialized = true;
  Init();
}
void DynamicMinimapObject::Init() {
  if (m_AutoRegister && Object().Active()) Register();
}
void DynamicMinimapObject::UpdateUniqueID() {
  m_EffectiveId = m_UniqueID.empty() ? Utility::GenerateGUID() : m_UniqueID;
}
int DynamicMinimapObject::Priority() const {
  return m_OverriderPriority ? m_Priority : GameConstants::MINIMAP_PRIORITY_QUESTS;
}

void DynamicMinimapObject::OnEnable() {
  if (m_AutoRegister) TryRegister();
}
void DynamicMinimapObject::OnDisable() {
  if (m_AutoRegister) TryUnregister();
}
void DynamicMinimapObject::OnDestroy() {
  m_Request.Cancel();
  Unregister();  // nobody else would take it off the map
}

void DynamicMinimapObject::Request(bool registered) { CarryOut(registered, m_Request.Restart()); }
engine::Task<void> DynamicMinimapObject::CarryOut(bool registered, engine::CancelToken token) {
  co_await engine::NextFrame(token);
  co_await engine::Until([this] { return m_Initialized; }, token);
  if (registered)
    Register();
  else
    Unregister();
}

void DynamicMinimapObject::Register() {
  if (!m_Initialized || m_Registered) return;
  UpdatePose();
  MinimapControler::Instance()->Register(*this, false);
  m_Registered = true;
}
void DynamicMinimapObject::Unregister() {
  if (!m_Initialized || !m_Registered) return;
  LeaveMap(*this, false);
  m_Registered = false;
}
void DynamicMinimapObject::TryAutoUpdate() {
  if (!m_Initialized || !m_Registered) return;
  Unregister();
  Register();
}
void DynamicMinimapObject::ChangeIcon(engine::ui::Picture icon, bool autoUpdate) {
  m_Icon = icon;
  if (autoUpdate) TryAutoUpdate();
}
void DynamicMinimapObject::ChangeColor(const engine::Color& color, bool autoUpdate) {
  m_Color = color;
  if (autoUpdate) TryAutoUpdate();
}
void DynamicMinimapObject::ChangeName(const std::string& name, bool autoUpdate) {
  m_GivenName = name;
  m_NameWasSet = true;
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
  m_Vehicle = vehicle;
  m_Id = PlayerData::GetUserIdentifier();
  m_Name = PlayerData::GetNickName();
  co_await engine::Until(MapIsReady);
  m_Icon = MinimapControler::Instance()->LocalPlayerIcon;
  MinimapControler::Instance()->Register(*this, true);
}
void VehicleMapObject::OnDestroy() { LeaveMap(*this, true); }

void MultiplayerVehicleMapObject::InitOnce() {
  m_Owner = RoomView->Owner();
  m_Id = m_Owner->UserId;
  m_Lights = VehicleView->GetSyncComponent<::Multiplayer::Gameplay::MultiplayerVehicleLightSync>();
  RegisterAsync();
}
engine::Task<void> MultiplayerVehicleMapObject::RegisterAsync() {
  co_await engine::Until(MapIsReady);
  auto* map = MinimapControler::Instance();
  m_Icon = IsMine ? map->LocalPlayerIcon : map->OtherPlayerIcon;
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
