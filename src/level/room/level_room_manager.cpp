/*
 * Sets up the room part of a level module by module, and handles the ways out of it. m_Stay
 * records whether the player is staying, the setup failed or he is leaving, and lets a leave
 * happen only once. A leave either abandons the room or hands it to BackgroundMultiplayerManager,
 * which stops the message queue. ClinentMessageQueueRunning starts that queue again when a level
 * is set up.
 */
#include "level/room/level_room_manager.h"

#include "app/data_transfer.h"
#include "app/loader.h"
#include "app/services.h"
#include "engine/text/localization.h"
#include "level/room/local_player.h"
#include "level/room/spawn_manager.h"
#include "vehicle/net/gameplay_events.h"

namespace Drav::Multiplayer::Client::Gameplay::Room {

using ::Multiplayer::Gameplay::BackgroundMultiplayerManager;

DESCRIBE(LevelRoomManager) { FIELD(SpawnManager).Optional(); }
DESCRIBE(ClinentMessageQueueRunning) {}
DESCRIBE(LocalPlayerSyncModule) {}
DESCRIBE(LocalRoomSyncModule) {}
DESCRIBE(LocalRoomObjectsCreator) {}

engine::Task<void> LevelRoomManager::InitializeAsync() {
  if (IsInitialized) co_return;
  // First of all, because a leave or a kick may come while the modules are still being set up.
  Net().ClientEvents.OnLeaveRoom.Add(this, [this] { LeaveRoom(false, true); });
  Net().ClientEvents.OnRemovedFromRoom.Add(this, &LevelRoomManager::KickUser);
  // A spawn manager that is already set is kept; the world is searched only when there is none.
  // This has to precede the modules, because LocalPlayerCreator uses it.
  if (!SpawnManager) SpawnManager = engine::world.FindFirst<::Multiplayer::Gameplay::MultiiplayerSpawnManager>();
  try {
    // Each module is awaited before the next one starts, so a module may use what an earlier one
    // made: LocalPlayerPassiveMode reads the LocalVehicle of LocalPlayerCreator. An exception
    // skips the remaining modules and leaves IsInitialized false.
    for (ILevelRoomModule* module : Object().GetAllInChildren<ILevelRoomModule>())
      co_await module->InitializeAsync(*this);
    IsInitialized = true;
  } catch (const std::exception& error) {
    if (m_Stay != Stay::Staying) co_return;  // the player went before all was ready
    NetworkLogger::LogError("[LevelRoomManager] The room can't be set up: {}", error.what());
    m_Stay = Stay::Failed;
  }
}

void LevelRoomManager::LeaveRoom(bool showAd, bool closeSession) {
  // Marks and tests in one step, so a second leave, or a kick during a leave, returns here. A room
  // in the Failed state can still be left.
  if (std::exchange(m_Stay, Stay::Leaving) == Stay::Leaving) return;
  const bool inRoom = Net().IsConnected() && Net().Client->InRoom();
  // The room is kept only if the connection and the room still exist. LeaveRoom(true, false) after
  // a lost connection therefore goes on to AbandonRoom.
  if (inRoom && !closeSession) return LeaveInBackground(showAd).Detach();
  Net().AbandonRoom();
  // A load that failed leads back to the garage by itself.
  if (DataTransfer::CurrentMode() != SceneMode::Garage) Loader::LoadGarage({.ShowAd = showAd, .FadeIn = true});
}

engine::Task<void> LevelRoomManager::LeaveInBackground(bool showAd) {
  // The properties are cleared and the car is removed before SendNow, so that the others hear of
  // both before the garage is loaded. Run comes after that and stops the queue.
  ResetPlayerProperties();
  BackgroundMultiplayerManager& keeper = BackgroundMultiplayerManager::GetOrCreateInstance();
  const engine::Ref objects = TryGetModule<LocalRoomObjectsCreator>();
  const auto& car = engine::Ref(TryGetModule<LocalPlayerCreator>())->LocalVehicle;
  if (car) objects->DestroyRoomObjectView(*car->RoomView, false);  // he may leave before it is made
  co_await engine::NextFrame();
  Net().SendNow();
  keeper.Run({}, Net());
  // The player is still a member of the room, so he stays in its chat too.
  Loader::LoadGarage({.ShowAd = showAd, .FadeIn = true, .LeaveChatOfRoom = false});
}

void LevelRoomManager::ResetPlayerProperties() {
  if (!LocalPlayer()) return;
  for (auto key : Keys::TRANSFER_DATA_CAR) LocalPlayer()->CustomProperties.SetProperty(key, {});
}

void LevelRoomManager::TellOfKick() {
  auto tell = []() -> engine::Task<void> {  // outlives the level
    // Real time, so that a slowed or paused game clock doesn't hold the message back.
    co_await engine::Delay(2, engine::Clock::Real);
    services.ShowInformation(engine::Translate("key_you_have_been_kicked"), engine::Translate("key_ok"), [] {});
  };
  tell().Detach();
}

void LevelRoomManager::KickUser() {
  ::Multiplayer::Gameplay::Events::GameplayEvents::OnCurrentUserKickInvoke();
  // Has to be asked before LeaveRoom, which sets Leaving and would suppress the message every
  // time.
  if (m_Stay != Stay::Leaving) TellOfKick();
  LeaveRoom(false, true);
}

engine::Task<void> ClinentMessageQueueRunning::InitializeAsync(LevelRoomManager& manager) {
  if (manager.Net().Client) manager.Net().Client->IsQueueRunning = true;
  co_return;
}

engine::Task<void> LocalPlayerSyncModule::InitializeAsync(LevelRoomManager& manager) {
  // Without a local player m_Sync stays empty and the setup goes on; LocalRoomSyncModule treats a
  // lacking room in the same way.
  if (manager.LocalPlayer()) m_Sync = std::make_shared<LocalPlayerSync>(manager.Net());
  co_return;
}

engine::Task<void> LocalRoomSyncModule::InitializeAsync(LevelRoomManager& manager) {
  if (manager.CurrentRoom()) m_Sync = std::make_shared<LocalRoomSync>(manager.Net());
  co_return;
}

engine::Task<void> LocalRoomObjectsCreator::InitializeAsync(LevelRoomManager& manager) {
  m_LevelRoomManager = manager;
  co_return;
}
void LocalRoomObjectsCreator::DestroyRoomObjectView(RoomObjectView& view, bool localOnly) {
  m_LevelRoomManager->Net().RoomController.DestroyRoomObjectView(view, localOnly);
}

}  // namespace Drav::Multiplayer::Client::Gameplay::Room

namespace Multiplayer::Gameplay {

using Drav::Multiplayer::DisconnectCause;
using Drav::Multiplayer::Networker;

DESCRIBE(BackgroundMultiplayerManager) {}

void BackgroundMultiplayerManager::Run(const std::vector<engine::Component*>& components, Networker& net) {
  // A second Run while the first still holds is ignored, so the handler isn't added twice and the
  // recorded parents stay true.
  if (std::exchange(IsRunning, true)) return;
  SetDontDestroyOnLoad();
  if (net.Client) net.Client->IsQueueRunning = false;  // until a level is there again
  net.ClientNetworkEvents.OnDisconnected.Add(this, [this](DisconnectCause cause) {
    if (cause == DisconnectCause::None) StopByDisconnect();  // the player has left on purpose
  });
  for (engine::Component* component : components) {
    if (!component) continue;
    // The parent must be noted before SetParent, as afterwards Parent() would give this object.
    m_Components.push_back({component, component->Object().Parent()});
    component->Object().SetParent(&Object());
    component->Object().SetActive(false);
  }
}

void BackgroundMultiplayerManager::Stop() {
  if (!std::exchange(IsRunning, false)) return;
  // The components go back to their parents before this object is destroyed, or they would be
  // destroyed along with it. Those that died in the meantime are skipped. The message queue isn't
  // touched here; ClinentMessageQueueRunning switches it on.
  for (Kept& kept : m_Components) {
    if (!kept.Component) continue;
    kept.Component->Object().SetParent(kept.Parent.get());
    kept.Component->Object().SetActive(true);
  }
  engine::world.Destroy(&Object());
}

void BackgroundMultiplayerManager::StopByDisconnect() {
  if (std::exchange(IsRunning, false)) engine::world.Destroy(&Object());  // with everything that it kept
}

}  // namespace Multiplayer::Gameplay
