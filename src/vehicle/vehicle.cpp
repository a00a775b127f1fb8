#include "vehicle/vehicle.h"

#include <algorithm>

#include "app/data_transfer.h"
#include "data/player_data.h"
#include "driver/car_controller_input.h"
#include "vehicle/close_drift.h"
#include "vehicle/damage_tracker.h"
#include "vehicle/distance_trackers.h"
#include "vehicle/fuel.h"
#include "vehicle/gameplay_events.h"
#include "vehicle/vehicle_audio.h"
#include "vehicle/vehicle_bridge_notifier.h"
#include "vehicle/vehicle_lights.h"
#include "vehicle/vehicle_state.h"
#include "vehicle/vehicle_tuning.h"
#include "vehicle/vehicle_upgrade.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/car_detection_trigger.h"
#include "vehicle_sim/vehicle_damage_controller.h"
#include "vehicle_sim/vehicle_vfx.h"

namespace Drav::VehicleManagment {

using Gameplay::VehiclesDistanceTracker;
using Gameplay::Events::GameplayEvents;
using Gameplay::VehicleManagment::VehicleBridgeNotifier;

DESCRIBE(Vehicle) {
  FIELD(Cofiguraton);
  d.Order(-300);  // the car controller asks it for its physics profile
}

bool Vehicle::IsPurchased() const { return Data::PlayerData::IsPurchasedVehicle(Id()); }

const std::string& Vehicle::Id() const { return Cofiguraton->Id; }

void Vehicle::OnCreate() {
  auto link = [this](auto& part) {
    using T = std::remove_cvref_t<decltype(*part)>;
    part = Object().GetInChildren<T>();
    if constexpr (requires { part->Vehicle = this; }) part->Vehicle = this;
  };
  link(CarController);
  link(DamageController);
  link(Tuning);
  link(Lights);
  link(Audio);
  link(VFX);
  link(VehicleState);
  link(VehicleUpgrade);
  link(VehicleHolderCloseDrift);
  link(DamageTracker);
  NitroFuel = Object().GetInChildren<Fuel::NitroFuel>();
  for (auto* tank : Object().GetAllInChildren<Fuel::AbstractFuel>())
    if (tank != NitroFuel.get()) EngineFuel = tank;
}

void Vehicle::FindColliders() {
  for (auto& view : CarController->BaseViews)
    for (engine::Collider* collider : view->Object().GetAllInChildren<engine::Collider>(false))
      VehicleBaseColliders.push_back(collider);
  for (engine::Component* part : Object().Components())  // colliders of the body may sit on the car's own object
    if (auto* collider = dynamic_cast<engine::Collider*>(part)) VehicleBaseColliders.push_back(collider);
  for (engine::Collider* collider : Object().GetAllInChildren<engine::Collider>(false))
    if (!collider->IsTrigger()) VehicleAllColliders.push_back(collider);
}

void Vehicle::OnEnable() {
  if (VehicleAllColliders.empty()) FindColliders();  // by now every part of the car was created
  OnEnabled();
  VehiclesDistanceTracker::Registry(*this);
  if (!m_Level) m_Level = engine::world.FindFirst<ILevelOfVehicles>();
  if (m_Level) m_Level->RegVehicle(*this);
}

void Vehicle::OnDisable() {
  OnDisabled();
  VehiclesDistanceTracker::Unregistry(*this);
  if (m_Level) m_Level->UnregVehicle(*this);
}

void Vehicle::Initialize(bool audio, bool engine, bool insertCarDetectionTrigger) {
  if (insertCarDetectionTrigger) {
    auto* trigger = CarController->Object().GetInChildren<Kiv::CarDetectionTrigger>();
    auto* collider = trigger ? trigger->Get<engine::Collider>() : nullptr;
    if (collider && !IsMyColliderBase(collider)) VehicleBaseColliders.insert(VehicleBaseColliders.begin(), collider);
  }
  VehicleState->Initialize();
  EngineFuel->SetMaxFuel(Cofiguraton->EngineFuelTankCapacity, false);
  EngineFuel->OnFuelEmpty.Add(this, [this] { GameplayEvents::VehicleFuelEmpty(*this); });
  EngineFuel->SetFuel(VehicleState->Data.EngineFuel);
  NitroFuel->SetMaxFuel(Cofiguraton->NitroFuelTankCapacity, true);
  NitroFuel->SetFuel(VehicleState->Data.NitroFuel);
  VehicleState->AddListeners();
  if (audio) Audio->Init();
  Tuning->Initialize();
  VehicleUpgrade->Initialize();
  if (engine) CarController->StartEngine();
  Object().GetOrAdd<VehicleBridgeNotifier>();
}

void Vehicle::SetCanControl(bool canControl, bool enableHandbrake) {
  if (!m_CarControllerInput)
    m_CarControllerInput = dynamic_cast<Kiv::CarControllerInput*>(CarController->CarControl.get());
  if (!m_CarControllerInput) return;
  if (std::exchange(CanControl, canControl) != canControl) m_CarControllerInput->ResetInput();
  m_CarControllerInput->CanReciveKeyInput = canControl;  // the player's former car may have left it false
  CarController->BlockControl = !canControl;
  CarController->ParkingBrake = enableHandbrake;
}

void Vehicle::ResetVehicleTo(const engine::Vec3& position, const engine::Quat& rotation) {
  CarController->MoveTo({position, rotation});
}

void Vehicle::MarkAsDead() {
  if (IsDead) return;
  IsDead = true;
  OnDead(true);
  GameplayEvents::VehicleDestroyed(*this);
}

void Vehicle::MarkAsAlive() {
  if (!IsDead) return;
  IsDead = false;
  OnDead(false);
  GameplayEvents::VehicleRepair(*this);
}

static bool Holds(const std::vector<engine::Ref<engine::Collider>>& list, const engine::Collider* collider) {
  return collider && std::ranges::any_of(list, [&](const auto& known) { return known == collider; });
}
bool Vehicle::IsMyColliderBase(const engine::Collider* collider) const { return Holds(VehicleBaseColliders, collider); }
bool Vehicle::IsMyColliderAll(const engine::Collider* collider) const { return Holds(VehicleAllColliders, collider); }

const Physics::VehiclePhysics* Vehicle::GetPhysicsDefault() const { return Cofiguraton->PhysicsDefault.get(); }
const Physics::VehiclePhysics* Vehicle::GetPhysicsDrift() const { return Cofiguraton->PhysicsDrift.get(); }
Kiv::IFuelTank* Vehicle::GetEngineTank() const { return EngineFuel.get(); }
Kiv::IFuelTank* Vehicle::GetNitroTank() const { return NitroFuel.get(); }
Kiv::IVehicleLights* Vehicle::GetLights() const { return Lights.get(); }
bool Vehicle::IsPoliceVehicle() const { return Tuning->IsIPolice(); }
bool Vehicle::IsAlwaysVisible() const { return DataTransfer::CurrentMode() == SceneMode::Garage; }
AudioClipPointer Vehicle::GetClipBeep() const { return Tuning->SetupService.ClipBeep; }

}  // namespace Drav::VehicleManagment
