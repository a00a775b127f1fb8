#pragma once
// The session of an open-world level: the player's car, all cars of the level, and requests to the whole level:
// respawn, repair, pause, leave. All code reaches it through EntryPoint::Get<LevelManager>().
#include "app/entry_point.h"
#include "app/loader.h"
#include "driver/level_of_driver.h"
#include "engine/core/hook.h"
#include "foundation/world/grid_area.h"
#include "level/driver_hold.h"
#include "records/scene_mode.h"
#include "vehicle/collision_tracker.h"
#include "vehicle/distance_trackers.h"
#include "vehicle/net/multiplayer_vehicle_view.h"
#include "vehicle/vehicle.h"

namespace Drav::VehicleManagment {
class VehicleResourceContainer;
}
namespace Drav::Multiplayer::Client::Gameplay::Room {
class LevelRoomManager;
}
namespace Drav::Gameplay::Drift {
class VehicleDriftTracker;
}
namespace Drav::UI {
class BasePanel;
}

namespace Drav::Gameplay::VehicleManagment {

using Drav::VehicleManagment::Vehicle;

// The component "VehicleMapObject": the player's car on the maps, where he plays alone.
struct IVehicleMapObject {
  virtual ~IVehicleMapObject() = default;
  virtual engine::Task<void> Initialize(engine::Ref<Vehicle> vehicle) = 0;
};

// How far the player goes away: from his room for good, from the town to visit the workshop, or only from the place
// where he is.
enum class Leaving { Room, Town, Place };

class LevelManager : public engine::Component,
                     public IInitializable,
                     public SceneManagment::IPlayerSpawn,
                     public Drav::VehicleManagment::ILevelOfVehicles,
                     public ::Multiplayer::Gameplay::ILevelOfRoomVehicles,
                     public Kiv::ILevelOfPlayer {
  CLASS(LevelManager, engine::Component)
 public:
  // Adds the player's marker for the maps.
  static inline engine::Hook<IVehicleMapObject*(engine::SceneObject&)> AddMapObject{"LevelManager::AddMapObject"};
  // Names the things that the player would lose by leaving, in his language; "" if he would lose nothing.
  static inline engine::Hook<std::string(Leaving)> LostByLeaving{"LevelManager::LostByLeaving"};

  bool IsFirstLaunch = false;            // the player's first one in this mode
  engine::Ref<Vehicle> SelectedVehicle;  // the player's; none until one has been placed
  engine::Ref<Kiv::CarControllerInput> CarControllerInput;
  engine::Ref<Kiv::PlayerController> PlayerController;
  SceneMode CurrentMode = SceneMode::Single;
  int QuantityPurchasedVehicles = 0;
  std::vector<engine::Ref<Vehicle>> VehiclesOnLevel;
  engine::Ref<Drav::VehicleManagment::VehicleResourceContainer> VehicleContainer;
  engine::Ref<Drav::Multiplayer::Client::Gameplay::Room::LevelRoomManager> LevelRoomManager;  // in a room
  engine::Event<const engine::Vec3&> OnMoveTo;  // before the player's car is moved there within the level
  engine::Event<> OnVanish;  // the player's car leaves its place without driving: to a start, or to the garage

  void Initialize() override;
  bool IsInitialized() const override { return m_IsInitialized; }

  // The player's car.
  void InitVehicle(Vehicle& vehicle) override;  // it becomes the player's
  void SetNewVehicle(Vehicle& vehicle);         // changes cars during play
  bool TryDestroyVehicle(Vehicle* vehicle) override;
  bool HasSelectedVehicle() const override { return bool(SelectedVehicle); }
  bool SpawnFailed() const override;
  bool IsPlayerVehicle(const Vehicle& vehicle) const override { return SelectedVehicle == &vehicle; }
  bool IsPlayerVehicle(const engine::Collider* collider) const {
    return SelectedVehicle && SelectedVehicle->IsMyColliderBase(collider);
  }
  bool IsCanControlVehicle() const { return !IsHeld(DriverHold::Driving); }
  bool IsKeyboardInputUnBlockUI() const { return IsHeld(DriverHold::Shortcuts); }  // true: the shortcuts are off
  DriverHold Take(unsigned parts) { return {*this, parts}; }       // takes them from the driver until the hold ends
  void HoldWhileOpen(Drav::UI::BasePanel& panel, unsigned parts);  // call it once for each panel
  void SetVehicleCanControl(bool canControl, bool enableHandbrake) override;  // by the developers' window
  float* CameraSensitivity(bool vertical) const;  // of the player's input; none before he has one
  void SetCarControllerInput(Kiv::CarControllerInput* input) override;
  void SetPlayerController(Kiv::PlayerController* controller) override;
  Kiv::CarController* GetSelectedCar() const override;

  // Cars of the level.
  void RegVehicle(Vehicle& vehicle) override;
  void UnregVehicle(Vehicle& vehicle) override;
  bool IsVehicleByCollider(const engine::Collider* collider, Vehicle*& vehicle, bool useAllColliders = false) const;
  bool IsVehicleByCollider(const engine::Collider* collider, bool useAllColliders = false) const {
    Vehicle* owner = nullptr;
    return IsVehicleByCollider(collider, owner, useAllColliders);
  }
  bool TryGetVehicleByUserId(const std::string& userId, Vehicle*& vehicle) const;

  // The level.
  void Respawn();
  void VehicleMoveTo(const engine::Vec3& position, const engine::Quat& rotation);
  void Repair(bool smoothMeshRestore, bool moveCarWhileRestoring, bool restoreEngineFuel, bool restoreNitroFuel);
  void LeaveLevel(bool closeSession, bool isCarRepairShop);
  bool IsLeaving() const { return m_IsLeaving; }  // the level goes on for a moment
  // Asks the player first if he would lose something. `way` is the term on the button that leaves.
  void AskToLeave(Leaving what, std::function<void()> leave, const char* way = "level_to_garage");
  void ToggleDriftMode();

  // Trackers that measure the player's car. Each is made when it is first asked for.
  Drav::VehicleManagment::Telemetry::VehicleDistanceTracker& GetOrAddDistanceTracker();
  Drav::VehicleManagment::VehicleCollisionTracker& GetOrAddCollisionTracker();
  Drift::VehicleDriftTracker& GetOrAddDriftTracker();
  VehicleGridTracker& GetOrAddGridTracker();
  IVehicleMapObject& GetOrAddVehicleMapObject();

  // A module of the room, once the room is set up; none when the level isn't played in one.
  template <class T> engine::Task<T*> GetMultiplayerModuleAsync() {
    engine::Component* module = co_await WaitForRoom(
        [](engine::SceneObject& room) -> engine::Component* { return room.GetInChildren<T>(); }, T::StaticType().Name);
    co_return static_cast<T*>(module);
  }

 protected:
  void OnDestroy() override;

 private:
  friend class DriverHold;
  void CountHolds(unsigned parts, int by);
  bool IsHeld(DriverHold::Part part) const;
  void ApplyHolds();
  engine::Task<void> InitializeAsync();
  engine::Task<void> WatchSpawn(engine::Task<void> step);  // if it fails, so has the spawn
  engine::Task<void> SpawnOrFindVehicle();
  engine::Task<engine::Component*> WaitForRoom(engine::Component* (*find)(engine::SceneObject&), std::string name);
  void FollowWithTrackers();
  void RequireLevelMode(const char* operation) const;  // throws std::out_of_range in the garage

  engine::Ref<engine::SceneObject> m_DefaultSpawnPoint;
  int m_Holds[DriverHold::PartCount] = {};
  DriverHold m_HoldOfDevelopers;
  bool m_IsTimeHeld = false, m_IsLeaving = false;
  bool m_IsInitialized = false, m_SpawnFailed = false;
};

}  // namespace Drav::Gameplay::VehicleManagment

namespace Drav {
using Gameplay::VehicleManagment::Leaving;
using Gameplay::VehicleManagment::LevelManager;
}  // namespace Drav
