/*
 * Puts computer-driven cars into the world while the player is within reach, and takes them out
 * when he is far away. OnUpdate looks twice a second and then starts Come, calls Leave or hands
 * over to LookAfter. Chase, Race, StandAt and GoHome each clear the present driver and route
 * through Dismiss and then set m_Duty, by which LookAfter judges whether the car is stuck, back or
 * lost. DerbyRivals repeats Chase or GoHome for its rivals, depending on whether the player is in
 * the yard.
 */
#include "level/activities/rival_car.h"

#include "engine/render/camera.h"
#include "foundation/ui/toast.h"
#include "level/culling.h"
#include "level/level_manager.h"
#include "level/world/triggers.h"
#include "vehicle/vehicle_audio.h"
#include "vehicle/vehicle_lights.h"
#include "vehicle/vehicle_resource_container.h"
#include "vehicle/vehicle_tuning.h"
#include "vehicle_sim/vehicle_damage_controller.h"

namespace Drav::Gameplay::Rivals {

using engine::Vec3;
using Environment::IsSeen;

DESCRIBE(RivalCar) {
  FIELD(m_Model).Optional();
  FIELDS(m_Paint, m_Battered, m_Near, m_Far);
}
DESCRIBE(DerbyRivals) { FIELDS(m_Title, m_Note, m_NoteInRoom); }

void RivalCar::OnUpdate() {
  constexpr float pause = 0.5f, taken = 3;  // seconds; metres within which the player is in the way
  if ((m_NextLook -= engine::loop.Time.Delta) > 0) return;
  m_NextLook = pause;
  const engine::Ref level = EntryPoint::Get<LevelManager>();
  if (level->CurrentMode != SceneMode::Single || !level->SelectedVehicle) return;
  const float away = Distance(level->SelectedVehicle->Object().Position(), Object().Position());
  // Between m_Near and m_Far nothing new comes, but a car that is there stays. With 170 and 260 m,
  // a player who drives to and fro around 170 m doesn't make it appear and vanish by turns.
  if (away > m_Far) return Leave();
  if (m_Car) return LookAfter(pause);
  // The distances are tested first: a look from out of range would otherwise set m_IsComing with
  // no Come to clear it. While one Come is loading, further looks find the flag set and start no
  // second one.
  if (away > taken && away < m_Near && !std::exchange(m_IsComing, true)) Come(m_Coming.Restart(LifeToken())).Detach();
}

engine::Task<void> RivalCar::Come(engine::CancelToken token) {
  auto* catalogue = co_await Drav::VehicleManagment::VehicleResourceContainer::GetContainerAsync();
  auto* level = EntryPoint::Get<LevelManager>();
  std::string id = m_Model ? m_Model->Id : level->SelectedVehicle->Id();
  Vehicle* prototype = co_await catalogue->GetVehicleProtoformByIdAsync(id, token);
  // Leave clears m_IsComing itself when it cancels, and a newer Come may have set it again by now,
  // so a cancelled call must not touch it.
  if (token.Cancelled()) co_return;
  // Cleared before the null check, so that a later look can try again when no prototype was found.
  m_IsComing = false;
  if (!prototype) co_return;
  engine::Pose place = Object().Pose();
  engine::RayHit ground;
  // The ray starts 3 m above the marker and is 10 m long, so it finds ground down to 7 m below it.
  // Without a hit the marker's own height stays.
  if (engine::physics.Raycast(place.Position + Vec3::Up * 3, -Vec3::Up, 10, ground)) place.Position = ground.Point;
  place.Position += Vec3::Up * 0.3f;
  Vehicle& car = *engine::world.Instantiate(prototype->Object(), place.Position, place.Rotation).Get<Vehicle>();
  if (auto* detail = car.Object().GetInChildren<engine::LevelsOfDetail>()) detail->MakesWay = true;
  m_Car = car;
  m_Duty = Duty::Wait;
  Drav::VehicleManagment::VehicleTuningData look;
  look.ColorBodyIndex = m_Paint;
  car.Tuning->OverrideData(std::move(look), true);
  car.Audio->Init();
  car.CarController->m_UseFuel = false;
  car.CarController->ParkingBrake = true;
  car.CarController->StartEngine();
  if (m_Battered) Batter(car);
}

void RivalCar::Batter(Vehicle& car) const {
  constexpr float force = 24;  // m/s
  const engine::SceneObject& body = car.Object();
  const engine::Bounds& size = car.CarController->Bounds;
  // Each side is a share of the half extents in the car's own axes. On a car 2 m wide and 4 m
  // long, {1, 0, 0.3} lies 1 m to the side and 0.6 m along from the centre. The blow points
  // inwards.
  for (Vec3 side : {Vec3{-0.8f, 0, 1}, Vec3{1, 0, 0.3f}, Vec3{0.5f, 0, -1}, Vec3{-1, 0, -0.4f}}) {
    const Vec3 half = size.Size() * 0.5f, into = body.Rotation() * -Normalized(side);
    const Vec3 place = size.Center() + Vec3{side.x * half.x, 0, side.z * half.z};
    car.DamageController->DoSetDamage({body.ToWorld(place), into * force, into}).Detach();
  }
}

void RivalCar::Leave() {
  // This comes before the check for a car, because a Come that hasn't made one yet must stop too.
  m_Coming.Cancel();
  m_IsComing = false;
  if (!m_Car) return;
  Dismiss();
  engine::world.Destroy(&m_Car->Object());
  m_Car = nullptr;
}

// Also puts the duty back to Wait, so callers set theirs after this call. The car keeps its brake
// and speed.
void RivalCar::Dismiss() {
  if (m_Driver) engine::world.Destroy(m_Driver.get());
  if (m_Route) engine::world.Destroy(&m_Route->Object());
  m_Driver = nullptr;
  m_Route = nullptr;
  m_Duty = Duty::Wait;
  m_OnTheWay = 0;
}

void RivalCar::Chase(engine::RigidBody& target) {
  // DerbyRivals calls this at each update; without the check for the same target the driver would
  // be removed and added anew every time.
  if (!m_Car || (m_Duty == Duty::Chase && m_Target == &target)) return;
  Dismiss();
  m_Duty = Duty::Chase;
  m_Target = target;
  m_Car->CarController->ParkingBrake = false;
  m_Driver = m_Car->CarController->Object().Add<Kiv::PursuitAIControl>([&](Kiv::PursuitAIControl& driver) {
    driver.AIConfigAsset = engine::content.Find<Kiv::BaseAIConfigAsset>("drivers/pursuit"_inContent);
    driver.TargetRB = target;
    driver.InPursuit = true;  // also if he doesn't see the player yet
  });
}

void RivalCar::Race(const std::vector<Kiv::WaypointData>& route, std::optional<float> way, float speed) {
  if (!m_Car) return;
  Follow(route, way);
  m_Duty = Duty::Race;
  if (speed > 0) m_Car->CarController->RB->SetVelocity(m_Car->Object().Forward() * speed);
}
float RivalCar::Progress() const {
  auto* driver = dynamic_cast<Kiv::PositioningAIControl*>(m_Driver.get());
  return driver ? driver->ProgressDistance : 0;
}

void RivalCar::StandAt(const engine::Pose& place) {
  if (!m_Car) return;
  Dismiss();
  // The duty is Race though nobody drives: with Wait, LookAfter would send the car home from a
  // mark that is 10 m or more from its place. IsRacing still answers false, as there is no driver.
  m_Duty = Duty::Race;
  m_Car->CarController->ParkingBrake = true;
  m_Car->ResetVehicleTo({place.Position.x, m_Car->Object().Position().y, place.Position.z}, place.Rotation);
}

void RivalCar::GoHome() {
  constexpr float shoved = 10, rollsOn = 5;  // metres off its place; metres that it rolls without its driver
  if (!m_Car || m_Duty == Duty::GoHome) return;
  const Vec3 from = m_Car->Object().Position(), home = Object().Position();
  const float length = Distance(from, home);
  if (m_Duty == Duty::Wait && (length < shoved || m_Car->IsDead)) return;
  // From 40 m away the share is 1 - 5 / 40 = 0.875, so the route ends after 35 m. From 8 m it
  // would be 0.375 and is raised to 0.5, which gives 4 m. The 0.1 keeps the division valid when
  // the car stands exactly at home.
  const Vec3 end = Lerp(from, home, std::max(1 - rollsOn / std::max(length, 0.1f), 0.5f));
  std::vector<Kiv::WaypointData> way;
  for (auto [share, speed] : {std::pair{0.f, 11.f}, {0.5f, 8.f}, {1.f, 3.f}})
    way.push_back({.Place = Lerp(from, end, share), .SpeedLimit = speed});
  Follow(way);
  m_Duty = Duty::GoHome;
}

void RivalCar::Follow(const std::vector<Kiv::WaypointData>& route, std::optional<float> way) {
  Dismiss();
  m_Route = engine::world.Create("way of a rival").Add<Kiv::AIPath>([&](Kiv::AIPath& path) {
    path.LoopedPath = false;
    path.Waypoints = route;
  });
  m_Car->CarController->ParkingBrake = false;
  m_Driver = m_Car->CarController->Object().Add<Kiv::RaceAIControl>([&](Kiv::RaceAIControl& driver) {
    driver.AIConfigAsset = engine::content.Find<Kiv::BaseAIConfigAsset>("drivers/race"_inContent);
    driver.AIPath = m_Route;
    driver.StartsAt = way;
  });
}

// Removes a wreck or a lost rival while the player doesn't see it, and one that is lost for long in any case.
void RivalCar::LookAfter(float seconds) {
  constexpr float patience = 15;  // seconds
  const Vec3 home = Object().Position(), place = m_Car->Object().Position();
  if (engine::Environment::Current().IsDark()) m_Car->Lights->HeadOn(false);
  if (m_Duty == Duty::GoHome) {
    m_OnTheWay += seconds;
    // The route ends at most 5 m short of home, so a car that stops at its end is within these 6
    // m.
    if (Distance(place, home) < 6 && m_Car->CarController->CurrentSpeed < 2) {
      Dismiss();
      m_Car->CarController->ParkingBrake = true;
    }
  }
  // Others may have turned it over, or shoved it away.
  if (m_Duty == Duty::Wait && !m_Car->IsDead) {
    // Up().y is the cosine of the tilt: below 0.7 the car leans by more than about 46 degrees. One
    // that still moves is left alone until it has slowed down.
    if (m_Car->Object().Up().y < 0.7f && m_Car->CarController->CurrentSpeed < 2) m_Car->CarController->ResetVehicle();
    GoHome();
  }
  // After a hit the rival backs out for a new run-up, instead of shoving the other car along.
  if (m_Duty == Duty::Chase && m_Target) {
    const bool touches = Distance(place, m_Target->Object().Position()) < m_Car->CarController->Size + 0.5f;
    // Grows by 0.5 s a look and starts over without contact, so the limit of 0.6 is passed at the
    // second look in a row that finds them touching.
    m_Touching = touches ? m_Touching + seconds : 0;
    if (m_Touching > 0.6f) {
      m_Driver->BackOut();
      m_Touching = 0;
    }
  }
  const bool isLost = m_Duty == Duty::GoHome && m_OnTheWay > patience;
  const bool isUnseen = !IsSeen(place) && !IsSeen(home);
  // Home must be out of sight as well, because a later look may make the new car there.
  if (m_OnTheWay > 3 * patience || (isUnseen && (isLost || (m_Car->IsDead && m_Duty == Duty::Wait)))) Leave();
}

void DerbyRivals::OnUpdate() {
  const engine::Ref level = EntryPoint::Get<LevelManager>();
  const engine::Ref town = EntryPoint::Get<Environment::Environment>();
  if (!level->SelectedVehicle) return;  // it is still being made
  Vehicle& player = *level->SelectedVehicle;
  const bool isIn = town->DerbyTrigger->InDerby(&player.Object()), isAlone = level->CurrentMode == SceneMode::Single;
  bool isOn = isIn && !isAlone;
  // Both orders are repeated at each update, so a rival whose car arrives while the player is
  // already in the yard still joins the chase.
  for (auto* rival : Object().GetAllInChildren<RivalCar>())
    if (isIn) {
      rival->Chase(*player.CarController->RB);
      isOn |= bool(rival->Car());
    } else {
      rival->GoHome();
    }
  if (isOn && !m_IsTold) Toast::Show(m_Title.ToString(), (isAlone ? m_Note : m_NoteInRoom).ToString(), 5.f);
  // Stays set until the player leaves, so each visit is told once. When he is alone, that waits
  // until at least one rival has its car.
  m_IsTold = isIn && (m_IsTold || isOn);
}

}  // namespace Drav::Gameplay::Rivals
