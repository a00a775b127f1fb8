#include "level/room/local_player.h"

#include "app/data_transfer.h"
#include "engine/core/random.h"
#include "engine/text/localization.h"
#include "platform/ads_manager.h"
#include "vehicle/lowrider_events.h"
#include "vehicle/net/gameplay_events.h"
#include "vehicle/vehicle_trackers.h"

namespace Multiplayer::Gameplay {

DESCRIBE(MultiiplayerSpawnManager) { FIELDS(m_SpawnPoints); }

void MultiiplayerSpawnManager::OnStart() {
  if (m_SpawnPoints.empty())  // content left the choice to the level: every place made to look for cars
    for (auto* place : engine::world.FindAll<Drav::PhysicBoxTrigger>())
      if (place->Object().Tag == "spawn") m_SpawnPoints.push_back(place);
}

engine::SceneObject* MultiiplayerSpawnManager::GetSpawnPoint() const {
  std::vector<engine::SceneObject*> free;
  for (auto& point : m_SpawnPoints)
    if (point && point->CheckAvailable()) free.push_back(&point->Object());
  return free.empty() ? nullptr : engine::random.Pick(free);
}
engine::SceneObject* MultiiplayerSpawnManager::GetAnySpawnPoint() const {
  return m_SpawnPoints.empty() ? nullptr : &engine::random.Pick(m_SpawnPoints)->Object();
}
bool MultiiplayerSpawnManager::IsAvailable(const engine::SceneObject* spawnPoint) const {
  for (auto& point : m_SpawnPoints)
    if (point && &point->Object() == spawnPoint) return point->CheckAvailable();
  return false;
}

}  // namespace Multiplayer::Gameplay

namespace Drav::Multiplayer::Client::Gameplay::Room {

using ::Multiplayer::Gameplay::Events::GameplayEvents;

DESCRIBE(LocalPlayerCreator) {}
DESCRIBE(LocalPlayerPassiveMode) {}
DESCRIBE(RoomPlayerKicker) { d.Needs<RoomObjectView>(); }
DESCRIBE(LocalRoomPlayerKickModule) {}

static const NetworkRPC s_Kick("RpcKick", &RoomPlayerKicker::RpcKick);

// The car.

engine::Task<void> LocalPlayerCreator::InitializeAsync(LevelRoomManager& manager) {
  co_await engine::Delay(1, engine::Clock::Real);
  engine::Pose start = co_await FindSpawnPoint(manager);
  std::string name(Keys::RESOURCES_NAME_VEHICLE_VIEW);
  auto made =
      co_await manager.Net().InstantiateRoomObjectAsync({name, name, Common::SourcePathType::Resources}, {}, {});
  if (made.RoomObjectView) LocalVehicle = made.RoomObjectView->Get<MultiplayerVehicleView>();
  if (made.Response.Code == ResponseCode::ClientTimeout && manager.CurrentRoom())
    manager.Net().Disconect(DisconnectCause::ServerTimeout);
  if (!LocalVehicle) throw std::runtime_error("The room gave no place for the player's car");
  SpawnSelectedVehicle(DataTransfer::SelectedVehicleId(), start.Position, start.Rotation);
  co_await engine::Until([this] { return !LocalVehicle || LocalVehicle->IsInitialized || LocalVehicle->SpawnFailed; });
  if (!LocalVehicle || !LocalVehicle->IsInitialized) throw std::runtime_error("The player's car can't be loaded");
}

engine::Task<engine::Pose> LocalPlayerCreator::FindSpawnPoint(LevelRoomManager& manager) {
  engine::SceneObject* point = nullptr;
  if (manager.SpawnManager) {
    // Cars that the others have are still being made here; until then their places look free.
    auto othersStand = [end = engine::loop.Time.Real + 3] {
      return engine::loop.Time.Real > end ||
             std::ranges::all_of(engine::world.FindAll<MultiplayerVehicleView>(),
                                 [](MultiplayerVehicleView* view) { return bool(view->Vehicle); });
    };
    co_await engine::Until(othersStand);
    for (int attempt = 0; attempt < 6 && !(point = manager.SpawnManager->GetSpawnPoint()); ++attempt)
      co_await engine::Delay(0.5);
    if (!point) point = manager.SpawnManager->GetAnySpawnPoint();  // passive cars pass through each other
  }
  co_return point ? point->Pose() : engine::Pose{};
}

void LocalPlayerCreator::SpawnSelectedVehicle(const std::string& vehicleId, const engine::Vec3& position,
                                              const engine::Quat& rotation) {
  if (LocalVehicle) LocalVehicle->SpawnVehicle(vehicleId, position, rotation, RPCTarget::All);
}
void LocalPlayerCreator::SetNewVehicle(VehicleManagment::Vehicle& vehicle) {
  if (LocalVehicle) LocalVehicle->SetNewVehicle(vehicle);
}

// Passive mode.

engine::Task<void> LocalPlayerPassiveMode::InitializeAsync(LevelRoomManager& manager) {
  auto* creator = manager.TryGetModule<LocalPlayerCreator>();
  if (!creator) co_return NetworkLogger::LogError("[LocalPlayerPassiveMode] Failed: LocalPlayerCreator not found");
  if (!creator->LocalVehicle)
    co_return NetworkLogger::LogError("[LocalPlayerPassiveMode] Failed: LocalVehicle is null");
  m_LocalVehicle = creator->LocalVehicle;
  co_await engine::Until([this] { return !m_LocalVehicle || m_LocalVehicle->IsInitialized; });
  if (!m_LocalVehicle) co_return;
  m_CurrentUserId = m_LocalVehicle->OwnerUserId();
  SetPassiveMode({.IsOn = true, .DisableAfterSeconds = 5, .DisableAfterCollision = true});

  auto* tracker = engine::world.FindFirst<VehicleManagment::VehicleCollisionTracker>();
  if (!tracker) co_return NetworkLogger::LogError("[LocalPlayerPassiveMode] Failed: m_CollisionTracker is null");
  tracker->OnCollisionInitiated.Add(this, [this](engine::Collider*) { OnCollision(); });
  using Drav::Gameplay::LowriderGame::LowriderEvents;
  LowriderEvents::OnStartGame.Add(this, &LocalPlayerPassiveMode::LowriderGameStart);
  LowriderEvents::OnCompleteGame.Add(this, &LocalPlayerPassiveMode::LowriderGameEnd);
  if (auto* ads = AdsManager::Instance()) {
    for (auto* opened : {&ads->Interstitial.OnOpen, &ads->Rewarded.OnOpen})
      opened->Add(this, &LocalPlayerPassiveMode::AdShow);
    for (auto* closed : {&ads->Interstitial.OnClose, &ads->Interstitial.OnError, &ads->Rewarded.OnRewarded,
                         &ads->Rewarded.OnClose, &ads->Rewarded.OnError})
      closed->Add(this, &LocalPlayerPassiveMode::AdClose);
  }
}

void LocalPlayerPassiveMode::SetPassiveMode(const Request& request) {
  if (!m_LocalVehicle) return;
  const int seconds = request.IsOn ? request.DisableAfterSeconds : request.DelaySeconds;
  m_EndsAtCollision.reset();
  if (request.DisableAfterCollision && seconds > 0) m_EndsAtCollision = request;
  SendEvents(request, m_ActivePassiveModeCts.Restart()).Detach();
}

engine::Task<void> LocalPlayerPassiveMode::SendEvents(Request request, engine::CancelToken token) {
  if (request.DelaySeconds > 0) co_await engine::Delay(request.DelaySeconds, engine::Clock::Game, token);
  Raise(request.IsOn, request);
  if (request.DisableAfterSeconds == 0) co_return;
  co_await engine::Delay(request.DisableAfterSeconds, engine::Clock::Game, token);
  Raise(false, request);
}

void LocalPlayerPassiveMode::OnCollision() {
  if (!m_EndsAtCollision) return;
  Request request = *std::exchange(m_EndsAtCollision, {});
  m_ActivePassiveModeCts.Cancel();
  Raise(false, request);
}

void LocalPlayerPassiveMode::Raise(bool isOn, const Request& request) const {
  GameplayEvents::InvokeVehiclePassiveMode(m_CurrentUserId, isOn, request.Transparency,
                                           request.TransparencyForOtherPlayers);
}

// Kicking.

void RoomPlayerKicker::Kick(const std::string& userID) {
  auto* view = Get<RoomObjectView>();
  if (!view->IsMine()) return NetworkLogger::LogError("RoomPlayerKicker: Admin cant be Kicked!");
  view->RPC("RpcKick", RPCTarget::Others, {userID});
}

void RoomPlayerKicker::RpcKick(std::string userID) {
  auto* view = Get<RoomObjectView>();
  Bootstrap::Networker& net = view->RoomController()->GetNetworker();
  if (!net.Client || !net.Client->InRoom() || net.Client->LocalPlayer->UserId != userID) return;
  if (!RoomServices::IsAdministrator(net.Client->CurrentRoom->Id, view->Owner()->ExtId))
    return NetworkLogger::LogWarning("[RpcKick] {} is no administrator of this room", view->Owner()->UserId);
  for (auto* manager : engine::world.FindAll<LevelRoomManager>(true))
    if (&manager->Net() == &net) manager->KickUser();
}

engine::Task<void> LocalRoomPlayerKickModule::InitializeAsync(LevelRoomManager& manager) {
  m_LevelRoomManager = manager;
  MakeKicker(manager).Detach();  // the room is whole without the chat
  co_return;
}

engine::Task<void> LocalRoomPlayerKickModule::MakeKicker(LevelRoomManager& manager) {
  co_await engine::Until([] { return RoomServices::IsChatReady(); });
  if (!IsAdmin()) co_return;
  std::string name(Keys::RESOURCES_NAME_ROOM_PLAYER_KICKER);
  auto made =
      co_await manager.Net().InstantiateRoomObjectAsync({name, name, Common::SourcePathType::Resources}, {}, {});
  if (made.RoomObjectView) m_Kicker = made.RoomObjectView->Get<RoomPlayerKicker>();
}

bool LocalRoomPlayerKickModule::IsAdmin() const {
  return m_LevelRoomManager && m_LevelRoomManager->CurrentRoom() && m_LevelRoomManager->LocalPlayer() &&
         RoomServices::IsAdministrator(m_LevelRoomManager->CurrentRoom()->Id, m_LevelRoomManager->LocalPlayer()->ExtId);
}

}  // namespace Drav::Multiplayer::Client::Gameplay::Room

namespace Multiplayer::UtilityScripts {

static std::string WithNumber(std::string_view term) {
  return fmt::format("{} {}", engine::Translate(term), engine::random.Range(0, 1000));
}
std::string MultiplayerUtility::GetRandomNickName() { return WithNumber("key_player"); }
std::string MultiplayerUtility::GetRandomRoomName() { return WithNumber("key_room"); }

}  // namespace Multiplayer::UtilityScripts
