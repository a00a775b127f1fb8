#pragma once
// One player's car in a room. On the owner's device it is the car that he drives; on all others a copy that follows the
// owner's state, calls and properties. The view spawns and swaps the car and binds the parts that keep the copies
// alike.
#include "engine/core/hook.h"
#include "engine/loop/task.h"
#include "net/rooms/client/networker.h"
#include "vehicle/vehicle.h"

namespace Multiplayer::Gameplay {

using Drav::Multiplayer::Networker;
using Drav::Multiplayer::PropertyContainer;
using Drav::Multiplayer::Value;
using Drav::Multiplayer::Client::PlayerClientView;
using Drav::Multiplayer::Client::PlayerPointer;
using Drav::Multiplayer::Client::RoomObjectView;
using Drav::Multiplayer::Client::RPCTarget;
using Drav::Multiplayer::Common::NetworkStream;
using Drav::Multiplayer::Common::Rooms::INetworkSerialize;
using Drav::VehicleManagment::Vehicle;
using Keys = Drav::Multiplayer::Other::NetworkConstants;

class MultiplayerVehicleView;

// Base of the parts that sit beside the view.
class BaseVehicleMultiplayerComponent : public engine::Component {
  CLASS(BaseVehicleMultiplayerComponent, engine::Component)
 public:
  engine::Ref<MultiplayerVehicleView> VehicleView;
  engine::Ref<Gameplay::Vehicle> Vehicle;  // bound now
  engine::Ref<RoomObjectView> RoomView;
  bool IsMine = false;  // the local player's

  void Initialize(Gameplay::Vehicle& vehicle, MultiplayerVehicleView& vehicleView);
  void ReInitializeWith(Gameplay::Vehicle& vehicle);  // the owner changed his car

 protected:
  // Called for each car, when m_CarListeners no longer hears the former one.
  virtual void InitAsPlayer() {}
  virtual void InitAsClone() {}
  virtual void InitOnce() {}  // before the first of them

  Networker& Net() const { return RoomView->RoomController()->GetNetworker(); }
  PropertyContainer& OwnerProperties() const { return RoomView->Owner()->CustomProperties; }
  const std::string& OwnerId() const { return RoomView->Owner()->UserId; }
  void CallOthers(std::string_view method, std::vector<Value> parameters = {}) {
    RoomView->RPC(method, RPCTarget::Others, std::move(parameters));
  }
  engine::Connections m_CarListeners;

 private:
  void Bind(Gameplay::Vehicle& vehicle);
};

// The level, as far as it decides which cars stay.
struct ILevelOfRoomVehicles {
  virtual ~ILevelOfRoomVehicles() = default;
  virtual bool TryDestroyVehicle(Vehicle* vehicle) = 0;  // false: there was none, or the choice of cars shows it
  virtual void InitVehicle(Vehicle& vehicle) = 0;        // it becomes the player's
};

class MultiplayerVehicleView : public engine::Component, public Drav::VehicleManagment::IMultiplayerVehicleView {
  CLASS(MultiplayerVehicleView, engine::Component)
 public:
  // Adds the car's marker for the level's maps.
  static inline engine::Hook<BaseVehicleMultiplayerComponent*(engine::SceneObject&)> AddMapObject{
      "MultiplayerVehicleView::AddMapObject"};

  bool IsInitialized = false;
  bool SpawnFailed = false;  // the car that was asked for last can't be loaded
  engine::Ref<RoomObjectView> RoomView;
  engine::Ref<Gameplay::Vehicle> Vehicle;
  int MaxStoppedStateCounter = 3;       // checks without news after which a copy stands still
  float CheckStoppedUpdateRate = 0.5f;  // seconds between them

  bool IsMine() const override { return RoomView && RoomView->IsMine(); }
  const std::string& OwnerUserId() const override { return RoomView->Owner()->UserId; }

  // The owner's: announces the car to everybody in the room and to all who come later.
  void SpawnVehicle(std::string vehicleId, engine::Vec3 spawnPosition, engine::Quat spawnRotation, RPCTarget target);
  void SetNewVehicle(Gameplay::Vehicle& vehicle);  // takes over a car that is in the level already
  void RPCSpawnVehicle(std::string vehicleId, engine::Vec3 spawnPosition, engine::Quat spawnRotation);
  void DestroyView() { engine::world.Destroy(&Object()); }

  static MultiplayerVehicleView* Of(const Gameplay::Vehicle& vehicle) {  // none where one plays alone
    return dynamic_cast<MultiplayerVehicleView*>(vehicle.MpView.get());
  }

  template <class T> T* GetSyncComponent() const {
    for (auto& component : m_Component)
      if (T* found = dynamic_cast<T*>(component.get())) return found;
    return nullptr;
  }

  static engine::Task<Gameplay::Vehicle*> InstantiateVehicleByIdAsync(std::string id, engine::Vec3 position,
                                                                      engine::Quat rotation);

 protected:
  void OnCreate() override;
  void OnStart() override;
  void OnDestroy() override;

 private:
  engine::Task<void> SpawnAsOwner(std::string vehicleId, engine::Vec3 position, engine::Quat rotation,
                                  RPCTarget target);
  engine::Task<void> Spawn(std::string vehicleId, engine::Vec3 position, engine::Quat rotation);
  engine::Task<void> SpawnByProperties();
  void SetVehicle(Gameplay::Vehicle& vehicle);
  void Initialize();
  bool MayBuildCopy(bool isNew) const;

  std::vector<engine::Ref<BaseVehicleMultiplayerComponent>> m_Component;
  int m_Spawns = 0;  // only the newest one binds its car
};

}  // namespace Multiplayer::Gameplay
