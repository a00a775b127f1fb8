#include "vehicle/net/multiplayer_vehicle_view.h"

#include "data/player_data.h"
#include "vehicle/net/damage_sync.h"
#include "vehicle/net/driving_sync.h"
#include "vehicle/net/gameplay_events.h"
#include "vehicle/net/nickname.h"
#include "vehicle/net/race_sync.h"
#include "vehicle/net/switch_sync.h"
#include "vehicle/net/tuning_sync.h"
#include "vehicle/vehicle_resource_container.h"
#include "vehicle/vehicle_tuning.h"
#include "vehicle_sim/car_controller.h"

namespace Multiplayer::Gameplay {

DESCRIBE(BaseVehicleMultiplayerComponent) {}
DESCRIBE(MultiplayerVehicleView) {
  FIELD(RoomView).Optional();
  FIELDS(MaxStoppedStateCounter, CheckStoppedUpdateRate);
  d.Needs<RoomObjectView>();
}

static const Drav::Multiplayer::Client::NetworkRPC s_SpawnVehicle("RPCSpawnVehicle",
                                                                  &MultiplayerVehicleView::RPCSpawnVehicle);

void BaseVehicleMultiplayerComponent::Initialize(Gameplay::Vehicle& vehicle, MultiplayerVehicleView& vehicleView) {
  VehicleView = vehicleView;
  RoomView = vehicleView.RoomView;
  IsMine = vehicleView.IsMine();
  Vehicle = vehicle;
  InitOnce();
  Bind(vehicle);
}
void BaseVehicleMultiplayerComponent::ReInitializeWith(Gameplay::Vehicle& vehicle) { Bind(vehicle); }

void BaseVehicleMultiplayerComponent::Bind(Gameplay::Vehicle& vehicle) {
  m_CarListeners.Clear();
  Vehicle = vehicle;
  if (IsMine)
    InitAsPlayer();
  else
    InitAsClone();
}

void MultiplayerVehicleView::OnCreate() {
  if (!RoomView) RoomView = Get<RoomObjectView>();
}

void MultiplayerVehicleView::OnStart() {
  if (RoomView->IsInitialized() && !IsMine()) SpawnByProperties().Detach();
}

// Calls are gone when somebody joins later, so the car stands in its owner's properties, too.
engine::Task<void> MultiplayerVehicleView::SpawnByProperties() {
  PlayerPointer owner = RoomView->Owner();
  const PropertyContainer& properties = owner->CustomProperties;
  co_await engine::Until([&] { return properties.ContainsProperty(Keys::TRANSFER_DATA_VEHICLE_ID); }, {},
                         engine::Phase::Physics);
  if (Vehicle || m_Spawns > 0) co_return;
  RPCSpawnVehicle(properties.GetPropertyOr<std::string>(Keys::TRANSFER_DATA_VEHICLE_ID),
                  properties.GetPropertyOr<engine::Vec3>(Keys::TRANSFER_DATA_SPAWN_POSITION),
                  properties.GetPropertyOr<engine::Quat>(Keys::TRANSFER_DATA_SPAWN_ROTATION));
}

void MultiplayerVehicleView::SpawnVehicle(std::string vehicleId, engine::Vec3 spawnPosition, engine::Quat spawnRotation,
                                          RPCTarget target) {
  if (IsMine()) SpawnAsOwner(std::move(vehicleId), spawnPosition, spawnRotation, target).Detach();
}

engine::Task<void> MultiplayerVehicleView::SpawnAsOwner(std::string vehicleId, engine::Vec3 position,
                                                        engine::Quat rotation, RPCTarget target) {
  using namespace Drav::VehicleManagment;
  const engine::Ref catalogue = co_await VehicleResourceContainer::GetContainerAsync();
  auto* configuration = co_await catalogue->GetVehicleConfigByIdAsync(vehicleId);
  SpawnFailed = !configuration;
  if (!configuration) co_return Drav::Multiplayer::NetworkLogger::LogError("[SpawnVehicle] No vehicle '{}'", vehicleId);
  Drav::Multiplayer::Hashtables::PropertyMap properties{{std::string(Keys::TRANSFER_DATA_VEHICLE_ID), vehicleId},
                                                        {std::string(Keys::TRANSFER_DATA_SPAWN_POSITION), position},
                                                        {std::string(Keys::TRANSFER_DATA_SPAWN_ROTATION), rotation}};
  const auto tuning = Drav::Data::PlayerData::GetTuningData(*configuration);
  WriteTuning(tuning, properties);
  WriteDecals(tuning, properties);
  RoomView->Owner()->CustomProperties.SetProperties(properties);
  RoomView->RPC("RPCSpawnVehicle", target, {vehicleId, position, rotation});
}

void MultiplayerVehicleView::SetNewVehicle(Gameplay::Vehicle& vehicle) {
  SetVehicle(vehicle);
  SpawnVehicle(vehicle.Id(), vehicle.Object().Position(), vehicle.Object().Rotation(), RPCTarget::Others);
}

void MultiplayerVehicleView::RPCSpawnVehicle(std::string vehicleId, engine::Vec3 spawnPosition,
                                             engine::Quat spawnRotation) {
  using Drav::Multiplayer::Common::NetworkValidator;
  Spawn(std::move(vehicleId), NetworkValidator::Place(spawnPosition), NetworkValidator::Rotation(spawnRotation))
      .Detach();
}

// Building a car is dear: its owner can't ask for many, and neither can a crowd that comes and goes. A new request
// leaves one turn to the cars that wait already. Otherwise a few who change cars all the time could keep everybody
// else's away.
bool MultiplayerVehicleView::MayBuildCopy(bool isNew) const {
  const double now = engine::loop.Time.Real;
  auto& client = RoomView->RoomController()->GetNetworker().Client;
  auto& own = RoomView->Owner()->CarsToBuild;
  if (own.Left(now) < 1) return false;
  if (client && client->InRoom()) {
    auto& ofAll = client->CurrentRoom->CarsToBuild;
    if (ofAll.Left(now) < (isNew ? 2 : 1)) return false;
    ofAll.Take(1, now);
  }
  return own.Take(1, now);
}

static engine::Task<Gameplay::Vehicle*> FindPrototype(std::string id) {
  const engine::Ref catalogue = co_await Drav::VehicleManagment::VehicleResourceContainer::GetContainerAsync();
  co_return co_await catalogue->GetVehicleProtoformByIdAsync(id);
}

engine::Task<void> MultiplayerVehicleView::Spawn(std::string vehicleId, engine::Vec3 position, engine::Quat rotation) {
  const int number = ++m_Spawns;
  if (vehicleId.empty()) co_return;
  if (!IsMine()) {
    bool isNew = true;
    co_await engine::Until([&] { return number != m_Spawns || MayBuildCopy(std::exchange(isNew, false)); },
                           LifeToken());
    if (number != m_Spawns) co_return;
  }
  Gameplay::Vehicle* prototype = co_await FindPrototype(vehicleId);
  if (number != m_Spawns) co_return;  // a later call brings another car
  SpawnFailed = !prototype;
  if (!prototype) co_return;
  SetVehicle(*engine::world.Instantiate(prototype->Object(), position, rotation).Get<Gameplay::Vehicle>());
}

engine::Task<Gameplay::Vehicle*> MultiplayerVehicleView::InstantiateVehicleByIdAsync(std::string id,
                                                                                     engine::Vec3 position,
                                                                                     engine::Quat rotation) {
  Gameplay::Vehicle* prototype = co_await FindPrototype(id);
  co_return prototype ? engine::world.Instantiate(prototype->Object(), position, rotation).Get<Gameplay::Vehicle>()
                      : nullptr;
}

void MultiplayerVehicleView::SetVehicle(Gameplay::Vehicle& vehicle) {
  auto* level = engine::world.FindFirst<ILevelOfRoomVehicles>();
  Gameplay::Vehicle* before = Vehicle.get();
  bool replaced = false;
  if (before && before != &vehicle) {
    replaced = !level || level->TryDestroyVehicle(before);
    if (!level) engine::world.Destroy(&before->Object());
  }
  Vehicle = vehicle;
  vehicle.CarController->IsLocalVehicle = IsMine();
  if (auto* detail = vehicle.Object().GetInChildren<engine::LevelsOfDetail>()) detail->MakesWay = !IsMine();
  vehicle.SetMpView(this);
  if (IsMine()) vehicle.Tuning->Initialize();  // before the components below listen to the parts that it mounts
  if (IsInitialized) {
    for (auto& component : m_Component) component->ReInitializeWith(vehicle);
  } else {
    Initialize();
  }
  if (IsMine()) {
    if (level) level->InitVehicle(vehicle);
  } else if (replaced) {
    Events::GameplayEvents::InvokeOtherPlayerVehicleChange(RoomView->Owner()->UserId);
  }
}

void MultiplayerVehicleView::Initialize() {
  engine::SceneObject& object = Object();
  m_Component = {object.Add<MultiplayerVehicleControlSync>(), object.Add<MultiplayerVehicleDamageSync>(),
                 object.Add<MultiplayerVehicleTuningSync>(),  object.Add<Nickname::MultiplayerVehicleNickname>(),
                 object.Add<MultiplayerVehicleLightSync>(),   object.Add<MultiplayerVehicleStateSync>(),
                 object.Add<MultiplayerVehiclePhysicsSync>()};
  if (auto* marker = AddMapObject(object)) m_Component.push_back(marker);
  m_Component.push_back(object.Add<MultiplayerVehiclePassiveMode>());
  m_Component.push_back(object.Add<MultiplayerVehicleLowriderSync>());
  m_Component.push_back(object.Add<MultiplayerVehicleHornSync>());
  m_Component.push_back(object.Add<MultiplayerVehicleRaceSync>());
  for (auto& component : m_Component) component->Initialize(*Vehicle, *this);

  RoomView->ObservedComponents.clear();
  for (auto& component : m_Component)
    if (dynamic_cast<INetworkSerialize*>(component.get())) RoomView->ObservedComponents.push_back(component.get());
  IsInitialized = true;
}

void MultiplayerVehicleView::OnDestroy() {
  if (Vehicle) engine::world.Destroy(&Vehicle->Object());
}

}  // namespace Multiplayer::Gameplay
