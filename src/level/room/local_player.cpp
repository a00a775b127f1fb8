/*
 * Brings the player's car into the room and controls when it is passive. LocalPlayerCreator finds
 * a place, has the room object made, spawns the chosen vehicle on it and waits until it is loaded.
 * LocalPlayerPassiveMode then takes over that view and reacts to collisions, ads and the lowrider
 * game. Its changes all go out through GameplayEvents, and a new request replaces the one that is
 * still running.
 */
#include "level/room/local_player.h"

#include "app/data_transfer.h"
#include "level/room/spawn_manager.h"
#include "platform/ads_manager.h"
#include "vehicle/collision_tracker.h"
#include "vehicle/lowrider_events.h"
#include "vehicle/net/gameplay_events.h"

namespace Drav::Multiplayer::Client::Gameplay::Room {

using ::Multiplayer::Gameplay::Events::GameplayEvents;

DESCRIBE(LocalPlayerCreator) {}
DESCRIBE(LocalPlayerPassiveMode) {}

engine::Task<void> LocalPlayerCreator::InitializeAsync(LevelRoomManager& manager) {
  co_await engine::Delay(1, engine::Clock::Real);
  // Must come before the player's own view is made. FindSpawnPoint waits until each view in the
  // world has a Vehicle, and an own view without one would hold it up to its time limit.
  engine::Pose start = co_await FindSpawnPoint(manager);
  std::string name(Keys::RESOURCES_NAME_VEHICLE_VIEW);
  auto made =
      co_await manager.Net().InstantiateRoomObjectAsync({name, name, Common::SourcePathType::Resources}, {}, {});
  // When the object couldn't be made, LocalVehicle stays empty and the throw below ends the setup.
  // LevelRoomManager catches it and marks the room as failed.
  if (made.RoomObjectView) LocalVehicle = made.RoomObjectView->Get<MultiplayerVehicleView>();
  if (made.Response.Code == ResponseCode::ClientTimeout && manager.CurrentRoom())
    manager.Net().Disconect(DisconnectCause::ServerTimeout);
  if (!LocalVehicle) throw std::runtime_error("The room gave no place for the player's car");
  SpawnSelectedVehicle(DataTransfer::SelectedVehicleId(), start.Position, start.Rotation);
  // The wait ends when the car is loaded, when loading failed, or when the view itself has been
  // destroyed. The last two become an exception on the next line.
  co_await engine::Until([this] { return !LocalVehicle || LocalVehicle->IsInitialized || LocalVehicle->SpawnFailed; });
  if (!LocalVehicle || !LocalVehicle->IsInitialized) throw std::runtime_error("The player's car can't be loaded");
}

engine::Task<engine::Pose> LocalPlayerCreator::FindSpawnPoint(LevelRoomManager& manager) {
  // This client may still be making the cars of the others. Until a car is there, its place looks free.
  auto othersStand = [end = engine::loop.Time.Real + 3] {
    return engine::loop.Time.Real > end ||
           std::ranges::all_of(engine::world.FindAll<MultiplayerVehicleView>(),
                               [](MultiplayerVehicleView* view) { return bool(view->Vehicle); });
  };
  co_await engine::Until(othersStand);
  engine::SceneObject* point = nullptr;
  // Six tries with half a second after each failed one, so at most three seconds; a free point
  // ends the loop at once.
  for (int attempt = 0; attempt < 6 && !(point = manager.SpawnManager->GetSpawnPoint()); ++attempt)
    co_await engine::Delay(0.5, engine::Clock::Real);
  if (!point) point = manager.SpawnManager->GetAnySpawnPoint();  // passive cars pass through each other
  co_return ::Multiplayer::Gameplay::StartOr(point ? point->Pose() : engine::Pose{});
}

void LocalPlayerCreator::SpawnSelectedVehicle(const std::string& vehicleId, const engine::Vec3& position,
                                              const engine::Quat& rotation) {
  LocalVehicle->SpawnVehicle(vehicleId, position, rotation, RPCTarget::All);
}
void LocalPlayerCreator::SetNewVehicle(VehicleManagment::Vehicle& vehicle) {
  if (LocalVehicle) LocalVehicle->SetNewVehicle(vehicle);
}

engine::Task<void> LocalPlayerPassiveMode::InitializeAsync(LevelRoomManager& manager) {
  auto* creator = manager.TryGetModule<LocalPlayerCreator>();
  // A lacking creator or car is logged, not thrown, so the room is still set up, only without
  // passive mode.
  if (!creator) co_return NetworkLogger::LogError("[LocalPlayerPassiveMode] Failed: LocalPlayerCreator not found");
  if (!creator->LocalVehicle)
    co_return NetworkLogger::LogError("[LocalPlayerPassiveMode] Failed: LocalVehicle is null");
  m_LocalVehicle = creator->LocalVehicle;
  m_CurrentUserId = m_LocalVehicle->OwnerUserId();
  SetPassiveMode(
      {.isOn = true, .disableAfterSeconds = PASSIVE_MODE_SECONDS_OFF_AFTER_LAUNCH, .disableAfterCollision = true});

  auto* tracker = engine::world.FindFirst<VehicleManagment::VehicleCollisionTracker>();
  if (!tracker) co_return NetworkLogger::LogError("[LocalPlayerPassiveMode] Failed: m_CollisionTracker is null");
  tracker->OnCollisionInitiated.Add(this, [this](engine::Collider*) { OnCollision(); });
  using Drav::Gameplay::LowriderGame::LowriderEvents;
  LowriderEvents::OnStartGame.Add(this, &LocalPlayerPassiveMode::LowriderGameStart);
  LowriderEvents::OnCompleteGame.Add(this, &LocalPlayerPassiveMode::LowriderGameEnd);
  const engine::Ref ads = AdsManager::Instance();
  for (auto* opened : {&ads->Interstitial.OnOpen, &ads->Rewarded.OnOpen})
    opened->Add(this, &LocalPlayerPassiveMode::AdShow);
  // If several of these events come for one ad, each restarts the same three seconds instead of
  // adding to them.
  for (auto* closed : {&ads->Interstitial.OnClose, &ads->Interstitial.OnError, &ads->Rewarded.OnRewarded,
                       &ads->Rewarded.OnClose, &ads->Rewarded.OnError})
    closed->Add(this, &LocalPlayerPassiveMode::AdClose);
  co_return;
}

void LocalPlayerPassiveMode::SetPassiveMode(const Request& request) {
  if (!m_LocalVehicle) return;  // it is still being made
  // The time during which a collision can still cut the request short: for "on" the time until it
  // ends, for "off" the delay before it. At launch this is 5, after an ad 3. AdShow gives 0, so a
  // collision doesn't end that one.
  const int seconds = request.isOn ? request.disableAfterSeconds : request.delaySeconds;
  m_EndsAtCollision.reset();
  if (request.disableAfterCollision && seconds > 0) m_EndsAtCollision = request;
  SendEvents(request, m_ActivePassiveModeCts.Restart()).Detach();
}

// The request is taken by value because the coroutine outlives the caller's temporary. At launch
// it raises on, waits 5 seconds and raises off. EndAfter(3) waits 3 seconds, raises off and stops.
// AdShow raises on and stops, so the mode lasts until another request.
engine::Task<void> LocalPlayerPassiveMode::SendEvents(Request request, engine::CancelToken token) {
  if (request.delaySeconds > 0) co_await engine::Delay(request.delaySeconds, engine::Clock::Game, token);
  Raise(request.isOn, request);
  if (request.disableAfterSeconds == 0) co_return;
  co_await engine::Delay(request.disableAfterSeconds, engine::Clock::Game, token);
  Raise(false, request);
}

void LocalPlayerPassiveMode::OnCollision() {
  if (!m_EndsAtCollision) return;
  // Taken out before use, so one request is ended by one collision only. A hit 2 seconds after
  // launch cancels the remaining 3 and raises off at once.
  Request request = *std::exchange(m_EndsAtCollision, {});
  m_ActivePassiveModeCts.Cancel();
  Raise(false, request);
}

void LocalPlayerPassiveMode::Raise(bool isOn, const Request& request) const {
  GameplayEvents::InvokeVehiclePassiveMode(m_CurrentUserId, isOn, request.transparency,
                                           request.transparencyForOtherPlayers);
}

}  // namespace Drav::Multiplayer::Client::Gameplay::Room
