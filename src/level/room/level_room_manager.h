#pragma once
// The part of a level that only exists in a room: sets its modules up one after another, in the order in which the
// template has them, and leads back to the garage.
#include "foundation/singletons.h"
#include "net/rooms/client/level_room_module.h"
#include "net/rooms/client/property_sync.h"

namespace Multiplayer::Gameplay {
class MultiiplayerSpawnManager;
}

namespace Drav::Multiplayer::Client::Gameplay::Room {

class LevelRoomManager : public engine::Component {
  CLASS(LevelRoomManager, engine::Component)
 public:
  bool IsInitialized = false;
  engine::Ref<::Multiplayer::Gameplay::MultiiplayerSpawnManager> SpawnManager;
  // The game's own; tests set another before InitializeAsync.
  Bootstrap::Networker* Networker = nullptr;

  engine::Task<void> InitializeAsync();
  bool HasFailed() const { return m_Stay == Stay::Failed; }  // a module couldn't be set up: there will be no car
  bool IsPlayerStaying() const { return m_Stay == Stay::Staying; }
  template <class T> T* TryGetModule() const { return Object().GetInChildren<T>(); }
  RoomClientView* CurrentRoom() const { return Net().Client ? Net().Client->CurrentRoom.get() : nullptr; }
  PlayerClientView* LocalPlayer() const { return Net().Client ? Net().Client->LocalPlayer.get() : nullptr; }
  Bootstrap::Networker& Net() const { return Networker ? *Networker : Bootstrap::Networker::Instance(); }

  // To the garage, at once and whatever the server says. Without closeSession the player stays in the room, and comes
  // back to it.
  void LeaveRoom(bool showAd, bool closeSession);
  void ResetPlayerProperties();  // tells the others that he drives no car
  void KickUser();               // he was thrown out
  static void TellOfKick();

 private:
  enum class Stay : uint8_t { Staying, Failed, Leaving };
  engine::Task<void> LeaveInBackground(bool showAd);

  Stay m_Stay = Stay::Staying;
};

class ClinentMessageQueueRunning : public engine::Component, public ILevelRoomModule {
  CLASS(ClinentMessageQueueRunning, engine::Component)
 public:
  // Commands that came while the scene was loading are handled from here on.
  engine::Task<void> InitializeAsync(LevelRoomManager& manager) override;
};

class LocalPlayerSyncModule : public engine::Component, public ILevelRoomModule {
  CLASS(LocalPlayerSyncModule, engine::Component)
 public:
  engine::Task<void> InitializeAsync(LevelRoomManager& manager) override;

 private:
  std::shared_ptr<Client::LocalPlayerSync> m_Sync;
};

class LocalRoomSyncModule : public engine::Component, public ILevelRoomModule {
  CLASS(LocalRoomSyncModule, engine::Component)
 public:
  engine::Task<void> InitializeAsync(LevelRoomManager& manager) override;

 private:
  std::shared_ptr<Client::LocalRoomSync> m_Sync;
};

class LocalRoomObjectsCreator : public engine::Component, public ILevelRoomModule {
  CLASS(LocalRoomObjectsCreator, engine::Component)
 public:
  engine::Task<void> InitializeAsync(LevelRoomManager& manager) override;
  void DestroyRoomObjectView(RoomObjectView& view, bool localOnly);

 private:
  engine::Ref<LevelRoomManager> m_LevelRoomManager;
};

}  // namespace Drav::Multiplayer::Client::Gameplay::Room

namespace Multiplayer::Gameplay {

// Keeps the room while the player visits the garage.
class BackgroundMultiplayerManager : public Drav::SingletoneNulleble<BackgroundMultiplayerManager> {
  CLASS(BackgroundMultiplayerManager, engine::Component)
 public:
  bool IsRunning = false;
  // The components are kept with the room, switched off, until Stop.
  void Run(const std::vector<engine::Component*>& components,
           Drav::Multiplayer::Networker& net = Drav::Multiplayer::Networker::Instance());
  void Stop();  // called when the player is back in the level
  void StopByDisconnect();

 private:
  struct Kept {
    engine::Ref<engine::Component> Component;
    engine::Ref<engine::SceneObject> Parent;
  };

  std::vector<Kept> m_Components;
};

}  // namespace Multiplayer::Gameplay
