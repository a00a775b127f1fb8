/*
 * Lets a car overlap others by moving it to a different collision layer, with a dither effect if
 * wanted, and brings it back when it stands free. On acts at once and calls off an ending that is
 * under way. Off with a duration either ends the mode directly or leaves it to OffWithDelay, which
 * waits, moves the driver's own car aside if it must, and then calls the plain Off.
 */
#include "vehicle/passive_mode.h"

#include "engine/physics/physics.h"
#include "foundation/layers.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_tuning.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/package_helpers.h"

namespace Drav::VehicleManagment::PassiveMode {

static constexpr int PASSIVE_MODE_IGNORE_LAYERS[] = {Layers::CarDetection};  // they keep their layer

DESCRIBE(VehicleTransparentEffect) {}
DESCRIBE(VehiclePassiveMode) {}

void VehicleTransparentEffect::Init(VehicleManagment::Vehicle& vehicle) {
  if (Vehicle == &vehicle) return;
  Vehicle = vehicle;
  // Without this, tuning the car before would still reset the effect on this one.
  m_TuningListener.Clear();
  m_TuningListener += vehicle.Tuning->OnOverrideTuning.Add(this, &VehicleTransparentEffect::ResetEffect);
}

engine::Task<void> VehicleTransparentEffect::Dithering(bool force) {
  auto isReady = [this] { return Vehicle && Vehicle->Tuning->IsInitialized; };  // it may be destroyed meanwhile
  co_await engine::Until(isReady, m_WaitForParts.Restart());
  co_await Dither::Dithering(force);
}
void VehicleTransparentEffect::Undithering() {
  // The wait has to be cancelled too, or the effect would begin after it was ended.
  m_WaitForParts.Cancel();
  Dither::Undithering();
}

void VehicleTransparentEffect::ResetEffect() {
  if (!IsDithering) return;  // it may still wait for these parts
  Undithering();
  Dithering(false).Detach();
}

void VehiclePassiveMode::Init(VehicleManagment::Vehicle& vehicle) {
  Vehicle = vehicle;
  int layer = vehicle.Object().Layer;
  // A car that is already on the passive layer must not have it remembered as its normal one, or
  // Off would leave it there.
  m_DefaultLayer = layer == GameConstants::LAYER_ONLY_WORLD_COLLISION ? Layers::Default : layer;
}

void VehiclePassiveMode::ReInitialize(VehicleManagment::Vehicle& vehicle) {
  // It also has to run before Vehicle changes, so that the old car gets its layer back.
  Off();  // or On() would do nothing for the new car
  m_Effect = nullptr;
  Vehicle = vehicle;
}

void VehiclePassiveMode::SetLayers(int layer) {
  Kiv::OtherExtentions::SetLayerRecursively(
      Vehicle->Object(), layer, {std::begin(PASSIVE_MODE_IGNORE_LAYERS), std::end(PASSIVE_MODE_IGNORE_LAYERS)});
}

void VehiclePassiveMode::On(bool transparency, bool force) {
  // Cancelled before the early return: a car waiting for its end is still passive, and On must
  // keep it so.
  m_OffWithDelayCts.Cancel();
  if (!Vehicle || (IsPassive && !force)) return;
  if (transparency) {
    if (!m_Effect) m_Effect = Vehicle->Object().GetOrAdd<VehicleTransparentEffect>();
    m_Effect->Init(*Vehicle);
    m_Effect->Dithering(force).Detach();
  }
  SetLayers(GameConstants::LAYER_ONLY_WORLD_COLLISION);
  IsPassive = true;
  OnPassiveMode(true);
}

void VehiclePassiveMode::Off() {
  if (!IsPassive) return;
  m_OffWithDelayCts.Cancel();
  if (m_Effect) m_Effect->Undithering();
  if (Vehicle) SetLayers(m_DefaultLayer);
  IsPassive = false;
  OnPassiveMode(false);
}

void VehiclePassiveMode::Off(float durationInSeconds) {
  if (!IsPassive) return;
  if (durationInSeconds <= 0 && !IsInsideAnother()) return Off();
  // The life token ends the wait together with the car, which isOver uses.
  OffWithDelay(durationInSeconds, m_OffWithDelayCts.Restart(Vehicle ? Vehicle->LifeToken() : engine::CancelToken()))
      .Detach();
}

engine::Task<void> VehiclePassiveMode::OffWithDelay(float seconds, engine::CancelToken token) {
  constexpr double patience = 10;  // seconds that its driver has to leave the others
  if (seconds > 0) co_await engine::Delay(seconds, engine::Clock::Game, token);
  // The limit counts from the end of the delay: Off(3) at time 100 waits until 103, and from 113
  // on the driver's own car no longer has to be free. A copy waits without limit.
  auto isOver = [this, end = engine::loop.Time.Game + patience] {
    if (!IsInsideAnother()) return true;
    return engine::loop.Time.Game > end && Vehicle->CarController->IsLocalVehicle;  // a copy goes where its owner does
  };
  co_await engine::Until(isOver, token);
  if (IsInsideAnother()) StandBeside();
  Off();
}

// Tests the car's box shifted by moved, in world space, without moving the car. Its own body is
// ignored, or it would find itself. One slot is enough, since just hit or no hit matters.
bool VehiclePassiveMode::Touches(uint32_t layers, const engine::Vec3& moved) const {
  const Kiv::CarController& car = *Vehicle->CarController;
  constexpr float beside = 0.95f;  // two that stand side by side don't touch
  engine::Collider* found = nullptr;
  return engine::physics.OverlapBox(
             {Vehicle->Object().ToWorld(car.Bounds.Center()) + moved, Vehicle->Object().Rotation()},
             car.Bounds.Size() * beside, {&found, 1}, {.Layers = layers, .Ignored = car.RB.get()}) > 0;
}

bool VehiclePassiveMode::IsInsideAnother() const {
  // Asks about the layer the car will return to, not the passive one it may be on now. If that
  // layer doesn't collide with cars, overlapping them is no obstacle.
  return Vehicle && engine::physics.LayersCollide(m_DefaultLayer, Layers::Car) &&
         Touches(engine::LayerBit(Layers::Car), {});
}

// Sets the car down at the nearest free place on this side of any wall.
void VehiclePassiveMode::StandBeside() {
  using engine::Vec3;
  constexpr uint32_t world = engine::LayerBit(Layers::Default) | engine::LayerBit(Layers::World);
  const engine::Pose stands = Vehicle->Object().Pose();
  const Vec3 right = stands.Rotation * Vec3::Right, ahead = stands.Rotation * Vec3::Forward;
  std::vector<Vec3> ways{right, -right, -ahead, ahead};
  for (float metres = 0.5f; metres < 10; metres += 0.5f) {
    const Vec3 above = Vec3::Up * 0.5f;  // kerbs
    // A blocked direction is dropped for good: a wall met 2 m to the right also rules out 2.5 m,
    // where the car would end up behind it.
    std::erase_if(ways, [&](const Vec3& way) { return Touches(world, way * metres + above); });
    for (const Vec3& way : ways) {
      engine::RayHit ground;
      // Another car rules out just this distance, not the direction. The ray starts 0.5 above and
      // reaches 1.5 down, so ground more than 1 below the car's position doesn't count. If no
      // place is found up to 9.5 m, the car stays where it is.
      if (Touches(engine::LayerBit(Layers::Car), way * metres) ||
          !engine::physics.Raycast(stands.Position + way * metres + above, -Vec3::Up, 1.5f, ground, {.Layers = world}))
        continue;
      return Vehicle->ResetVehicleTo(ground.Point + Vec3::Up * 0.1f, stands.Rotation);
    }
  }
}

void VehiclePassiveMode::OnDestroy() { engine::world.Destroy(m_Effect.get()); }

}  // namespace Drav::VehicleManagment::PassiveMode
